// From the document to the steps of the machine.

#include "cutting/catalogue/cutter_brand.h"
#include "cutting/catalogue/model_class.h"
#include "cutting/catalogue/sheet_placement.h"
#include "geometry/matrix.h"
#include "geometry/units.h"

#include <cmath>
#include <optional>

namespace {

// The transformation that takes the corners of the unit square, in order around it, to the points.
CVX_Matrix3x3 FromUnitSquare(const std::array<Point, 4>& points)
{
    const auto& [a, b, c, d] = points;
    const Point opposite = a - b + c - d;
    const Point side1 = b - c, side2 = d - c;
    const double area = Cross(side1, side2); // zero gives values that aren't finite
    const double g = Cross(opposite, side2) / area;
    const double h = Cross(side1, opposite) / area;
    const Point along = b - a + g * b, across = d - a + h * d;
    return {along.x, along.y, g, across.x, across.y, h, a.x, a.y, 1};
}

CVX_Matrix3x3 Inverse(const CVX_Matrix3x3& m) // but for a factor, which a perspective doesn't see
{
    return {m.m11 * m.m22 - m.m12 * m.m21, m.m02 * m.m21 - m.m01 * m.m22, m.m01 * m.m12 - m.m02 * m.m11,
            m.m12 * m.m20 - m.m10 * m.m22, m.m00 * m.m22 - m.m02 * m.m20, m.m02 * m.m10 - m.m00 * m.m12,
            m.m10 * m.m21 - m.m11 * m.m20, m.m01 * m.m20 - m.m00 * m.m21, m.m00 * m.m11 - m.m01 * m.m10};
}

// In order around it. No three marks of a sheet lie on one line.
bool IsConvex(const std::array<Point, 4>& points)
{
    constexpr double smallest_area = 1e-6;
    int turns_left = 0, turns_right = 0;
    for (size_t i = 0; i < 4; ++i) {
        const double turn = Cross(points[(i + 1) % 4] - points[i], points[(i + 2) % 4] - points[(i + 1) % 4]);
        turns_left += turn < -smallest_area;
        turns_right += turn > smallest_area;
    }
    return turns_left == 4 || turns_right == 4;
}

// Where the four marks say that the point is; nothing when they can't be true.
std::optional<Point> MapByFourMarks(const RegistrationQuad& quad, Point steps)
{
    const auto around = [](const std::array<Point, 4>& marks) {
        return std::array{marks[0], marks[1], marks[3], marks[2]};
    };
    const std::array<Point, 4> source = around(quad.source), target = around(quad.target);
    if (!IsConvex(source) || !IsConvex(target))
        return std::nullopt;
    const CVX_Matrix3x3 matrix = CVX_Matrix3x3::Product(Inverse(FromUnitSquare(source)), FromUnitSquare(target));
    const Point mapped = matrix.MapPerspective(steps / quad.steps_per_inch) * quad.steps_per_inch;
    if (!std::isfinite(mapped.x) || !std::isfinite(mapped.y))
        return std::nullopt;
    return mapped;
}

// Other marks of machines that are corrected by four fill in the common correction alone.
bool ReadsFourMarks(const CVX_VornRegMarks* marks)
{
    return marks && (marks->family == RegMarksFamily::Titan3 || marks->family == RegMarksFamily::FoisonPrinter);
}

} // namespace

bool CVX_VornCutter::UsesFourMarks() const
{
    return brand.more.four_mark_models.Has(current_model_);
}

double CVX_VornCutter::DocToDeviceX(double x) const
{
    const double steps = GetSettings().steps_per_inch_x * (x / InternalUnitsFactor);
    return brand.more.mapping == MatMapping::Pembrolin ? -steps : steps;
}

double CVX_VornCutter::DocToDeviceY(double y) const
{
    return GetSettings().steps_per_inch_y * (y / InternalUnitsFactor);
}

Point CVX_VornCutter::MapPointForDevice(Point point, const SheetPlacement& sheet) const
{
    const Point steps = {DocToDeviceX(point.x), DocToDeviceY(point.y)};
    if (UsesFourMarks()) {
        if (std::optional<Point> mapped = MapByFourMarks(sheet.quad, steps))
            return *mapped;
        if (sheet.quad.source == std::array<Point, 4>() && ReadsFourMarks(GetRegMarks()))
            return steps; // nothing was read yet
    }

    const CVX_VornCutterSettings& settings = GetSettings();
    const auto to_steps = [&](Point inches) {
        return Point{inches.x * settings.steps_per_inch_x, inches.y * settings.steps_per_inch_y};
    };
    const RegistrationCorrection& correction = sheet.correction;
    const Point center = to_steps(correction.center);
    const Point scaled = {(steps.x - center.x) * correction.scale_x, (steps.y - center.y) * correction.scale_y};
    const double angle = correction.rotation * M_PI / 180;
    const Point turned = {scaled.x * std::cos(angle) + scaled.y * std::sin(angle),
                          scaled.y * std::cos(angle) - scaled.x * std::sin(angle)};
    return turned + center + to_steps(correction.offset);
}

Point CVX_VornCutter::MapPoint(Point steps, const SheetPlacement& sheet) const
{
    const CVX_VornCutterSettings& settings = GetSettings();
    const int32_t per_inch_x = settings.steps_per_inch_x, per_inch_y = settings.steps_per_inch_y;
    const double width = sheet.mat_width, height = sheet.mat_height;
    const bool turned = sheet.turned;
    const auto [x, y] = steps;

    const bool made_by_graphtec = settings.model.marks.family == RegMarksFamily::Graphtec; // under any brand
    switch (made_by_graphtec ? MatMapping::Graphtec : brand.more.mapping) {
    case MatMapping::Standard:
        return turned ? Point{width * per_inch_x - y, height * per_inch_y - x} : Point{width * per_inch_x - x, y};
    case MatMapping::ICraft: return turned ? Point{y, x} : Point{x, height * per_inch_y - y};
    case MatMapping::Graphtec:
        return turned ? Point{height * per_inch_x - x, width * per_inch_y - y} : Point{y, width * per_inch_x - x};
    case MatMapping::KnkForce:
        return turned ? Point{height * per_inch_x - x, width * per_inch_y - y} : Point{y, width * per_inch_y - x};
    case MatMapping::Roland:
        if (GetOriginCorner() == OriginCorner::TopLeft)
            break;
        return turned ? Point{x, width * per_inch_y - y} : Point{height * per_inch_x - y, width * per_inch_y - x};
    case MatMapping::Pembrolin: return turned ? Point{y - height * per_inch_y, -x} : steps;
    case MatMapping::Pazzles: return turned ? Point{y, x} : Point{12.0 * per_inch_x - x, y}; // all mats are as wide
    case MatMapping::PazzlesVue: return turned ? Point{y, x} : Point{height * per_inch_x - x, y};
    case MatMapping::Silhouette: break;
    }
    return turned ? steps : Point{height * per_inch_y - y, x};
}

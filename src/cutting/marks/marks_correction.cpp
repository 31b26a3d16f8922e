#include "cutting/marks/marks_correction.h"

#include "cutting/catalogue/cutter.h"
#include "cutting/catalogue/sheet_placement.h"
#include "document/project/project.h"
#include "geometry/plane.h"

#include <algorithm>
#include <numbers>

namespace {

using Positions = CVX_VornRegMarks::Positions;

constexpr double degree = std::numbers::pi / 180;

template<class Map>
Positions Mapped(const Positions& marks, Map map)
{
    return {map(marks.top_left), map(marks.top_right), map(marks.bottom_left), map(marks.bottom_right)};
}

std::array<Point, 4> InTurn(const Positions& marks)
{
    return {marks.top_left, marks.top_right, marks.bottom_right, marks.bottom_left};
}

Positions InInches(const Positions& steps, const CVX_VornCutter& cutter)
{
    const CVX_VornCutterSettings& settings = cutter.GetSettings();
    return Mapped(steps, [&](Point point) {
        return Point{point.x / settings.steps_per_inch_x, point.y / settings.steps_per_inch_y};
    });
}

// In degrees, the short way round
double AngleFromTo(Point from, Point to)
{
    return std::atan2(Cross(from, to), Dot(from, to)) / degree;
}

Point Middle(const Positions& marks)
{
    return (marks.top_left + marks.bottom_right) / 2;
}

Point DiagonalsCrossing(const Positions& marks)
{
    Point center = Middle(marks);
    IntersectSegments(marks.top_left, marks.bottom_right, marks.top_right, marks.bottom_left, &center);
    return center;
}

Point Extent(const Positions& marks)
{
    return {std::max(marks.top_right.x, marks.bottom_right.x) - std::min(marks.top_left.x, marks.bottom_left.x),
            std::max(marks.bottom_left.y, marks.bottom_right.y) - std::min(marks.top_left.y, marks.top_right.y)};
}

RegistrationCorrection ByThreePoints(const Positions& expected, const Positions& measured)
{
    return {
        .scale_x = Distance(measured.top_left, measured.top_right) / Distance(expected.top_left, expected.top_right),
        .scale_y =
            Distance(measured.top_right, measured.bottom_right) / Distance(expected.top_right, expected.bottom_right),
        .rotation = AngleFromTo(measured.top_left - measured.top_right, expected.top_left - expected.top_right),
        .center = Middle(expected),
        .offset = Middle(measured) - Middle(expected),
    };
}

// For marks that needn't form a rectangle: the scales compare what they span once the sheet is turned back.
RegistrationCorrection ByFourPoints(const Positions& expected, const Positions& measured)
{
    RegistrationCorrection correction = ByThreePoints(expected, measured);
    const double cosine = std::cos(correction.rotation * degree), sine = std::sin(correction.rotation * degree);
    const Point extent = Extent(Mapped(measured, [&](Point point) {
        return Point{point.x * cosine - point.y * sine, point.x * sine + point.y * cosine};
    }));
    correction.scale_x = extent.x / Extent(expected).x;
    correction.scale_y = extent.y / Extent(expected).y;
    return correction;
}

RegistrationCorrection ByDiagonals(const Positions& expected, const Positions& measured)
{
    RegistrationCorrection correction = ByThreePoints(expected, measured);
    const double at_bottom =
        AngleFromTo(measured.bottom_left - measured.bottom_right, expected.bottom_left - expected.bottom_right);
    correction.rotation = (correction.rotation + at_bottom) / 2;
    correction.center = expected.top_left;
    correction.offset = DiagonalsCrossing(measured) - DiagonalsCrossing(expected);
    return correction;
}

// The machine finds the sheet by itself, and counts from the mark that it reads first.
RegistrationCorrection FromFirstMark(const Positions& expected, const CVX_VornProject& project)
{
    double width = 0, height = 0;
    project.GetDisplayedMatSize(width, height);
    RegistrationCorrection correction;
    correction.offset = project.mat_orientation == MatOrientation::Vertical
                            ? Point{width, height} - expected.bottom_right
                            : Point{width, 0} - expected.top_right;
    return correction;
}

RegistrationCorrection IfSound(const RegistrationCorrection& correction)
{
    const auto usable = [](double scale) { return std::isfinite(scale) && scale > 0; };
    const bool sound = usable(correction.scale_x) && usable(correction.scale_y);
    return sound ? correction : RegistrationCorrection();
}

RegistrationQuad ToQuad(const CVX_VornRegMarks& marks)
{
    const auto corners = [](const Positions& steps) {
        const Positions inches = Mapped(steps, [](Point point) { return point / RegistrationQuad::steps_per_inch; });
        return std::array{inches.top_left, inches.top_right, inches.bottom_left, inches.bottom_right};
    };
    return {corners(marks.expected), corners(marks.measured)};
}

} // namespace

void ComputeCorrection(const CVX_VornRegMarks& marks, const CVX_VornCutter& cutter, const CVX_VornProject& project,
                       SheetPlacement& sheet)
{
    const Positions expected = InInches(marks.expected, cutter), measured = InInches(marks.measured, cutter);
    const CVX_VornPage* page = project.GetCurrentPage();
    switch (marks.family) {
    case RegMarksFamily::Pazzles:
    case RegMarksFamily::Roland:
    case RegMarksFamily::Silhouette: return;
    case RegMarksFamily::Generic:
    case RegMarksFamily::KnkForce:
    case RegMarksFamily::SkyCut:
        if (page && page->regmark_mode == RegMarkMode::Corners)
            sheet.correction = IfSound(ByFourPoints(expected, measured));
        else if (marks.type != MarkLayout::ThreeTlBlBr)
            sheet.correction = IfSound(ByThreePoints(expected, measured));
        return;
    case RegMarksFamily::Titan3:
    case RegMarksFamily::FoisonPrinter:
        sheet.quad = ToQuad(marks);
        sheet.correction = IfSound(ByDiagonals(expected, measured));
        return;
    case RegMarksFamily::KnkOrbit: sheet.correction = IfSound(FromFirstMark(expected, project)); return;
    default: sheet.correction = IfSound(ByThreePoints(expected, measured));
    }
}

bool LieAsPrinted(std::span<const Point> printed, std::span<const Point> found)
{
    constexpr double tolerance = 0.1;
    const auto turn = [](std::span<const Point> marks, size_t i, size_t j, size_t k) {
        return Cross(marks[j] - marks[i], marks[k] - marks[i]);
    };
    for (size_t i = 0; i < printed.size(); ++i) {
        for (size_t j = 0; j < i; ++j) {
            const double distance = Distance(printed[i], printed[j]);
            if (std::abs(Distance(found[i], found[j]) - distance) > tolerance * distance)
                return false;
            for (size_t k = 0; k < j; ++k) { // the diagonals of a long frame are hardly longer than its sides
                if (turn(printed, i, j, k) * turn(found, i, j, k) < 0)
                    return false;
            }
        }
    }
    return true;
}

bool LieAsPrinted(const CVX_VornRegMarks& marks)
{
    return LieAsPrinted(InTurn(marks.expected), InTurn(marks.measured));
}

bool SortAsPrinted(CVX_VornRegMarks& marks)
{
    constexpr double most_turned = 45;
    const auto by_place = [](Point a, Point b) { return std::pair(a.x, a.y) < std::pair(b.x, b.y); };
    const std::array printed = InTurn(marks.expected);
    std::array found = InTurn(marks.measured);
    std::ranges::sort(found, by_place);
    do {
        const double turned = AngleFromTo(found[1] - found[0], printed[1] - printed[0]);
        if (std::abs(turned) < most_turned && LieAsPrinted(printed, found)) {
            marks.measured = {found[0], found[1], found[3], found[2]};
            return true;
        }
    } while (std::ranges::next_permutation(found, by_place).found);
    return false;
}

void ComputeThreePointCorrection(const CVX_VornRegMarks& marks, const CVX_VornCutter& cutter, SheetPlacement& sheet)
{
    sheet.correction = IfSound(ByThreePoints(InInches(marks.expected, cutter), InInches(marks.measured, cutter)));
}

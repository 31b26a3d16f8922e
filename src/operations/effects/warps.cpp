#include "operations/effects/warps.h"

#include "document/style/line_style.h"
#include "geometry/contour_ruler.h"
#include "geometry/units.h"

#include <numbers>

using std::numbers::pi;

static constexpr double K = InternalUnitsFactor;

// Arch

PointMapping CVX_VornFxArch::MakeMapping()
{
    if (!(settings.x_diameter > 0 && settings.y_diameter > 0))
        return {};
    const double rx = K * settings.x_diameter / 2, ry = K * settings.y_diameter / 2, k = CircleHandle;
    CVX_VornSubpath ellipse; // clockwise from its top
    ellipse.MoveTo({0, -ry});
    ellipse.CurveTo({k * rx, -ry}, {rx, -k * ry}, {rx, 0});
    ellipse.CurveTo({rx, k * ry}, {k * rx, ry}, {0, ry});
    ellipse.CurveTo({-k * rx, ry}, {-rx, k * ry}, {-rx, 0});
    ellipse.CurveTo({-rx, -k * ry}, {-k * rx, -ry}, {0, -ry});
    return [ruler = ContourRuler(ellipse), center = Point{box_.Center().x, box_.bottom}](Point point) {
        const Point offset = point - center;
        Point place, direction;
        ruler.GetPlaceAt(offset.x - std::floor(offset.x / ruler.GetLength()) * ruler.GetLength(), place, direction);
        return center + place + Point{-direction.y, direction.x} * offset.y;
    };
}

ShapePtr CVX_VornFxArch::MakeGuide() const
{
    const Point radii = Point{settings.x_diameter, settings.y_diameter} * K / 2;
    const Point center = {box_.Center().x, box_.bottom}; // where the results stand on it
    auto guide = std::make_unique<CVX_VornObjectShape>();
    guide->Path().AddEllipse(Bounds::Of(center - radii, center + radii));
    return guide;
}

ObjectPtr CVX_VornFxArch::CreateResultGroup() const
{
    ObjectPtr group = CVX_VornFx::CreateResultGroup();
    group->SetFillType(FillType::None);
    return group;
}

// Bulge

void CVX_VornFxBulgeSettings::CoupleEdges()
{
    if (top_bottom != Coupling::Separately)
        bottom = {top_bottom == Coupling::Together ? -top.offset : top.offset, top.curve};
    if (left_right != Coupling::Separately)
        right = {left_right == Coupling::Together ? -left.offset : left.offset, left.curve};
}

namespace {

struct Bow {
    Bow(Point from, Point to, Point direction, CVX_VornFxBulgeSettings::Edge edge)
        : outwards(direction), offset(K * edge.offset)
    {
        const Point along = (to - from) * (edge.curve / 100), out = outwards * (offset * 4 / 3);
        curve = {from, from + along + out, to - along + out, to};
    }

    // Of a point between the center line and this edge, which is as far from the line as the center says
    Point GetShift(Point point, Point center) const
    {
        const double half = Dot(curve.start - center, outwards), distance = Dot(point - center, outwards);
        if (offset == 0 || !(half > 0 && distance > 0))
            return {};
        const Point foot = point - outwards * distance;
        const auto crossings = curve.IntersectLine(foot, foot + outwards * (half + offset + 200));
        return crossings.empty() ? Point()
                                 : outwards * (distance / half * (Dot(crossings[0].point - foot, outwards) - half));
    }

    Point outwards;
    double offset;
    CVX_BezierSegment curve;
};

std::array<Bow, 4> MakeBows(const Bounds& box, const CVX_VornFxBulgeSettings& settings)
{
    return {Bow({box.left, box.top}, {box.right, box.top}, {0, -1}, settings.top),
            Bow({box.right, box.top}, {box.right, box.bottom}, {1, 0}, settings.right),
            Bow({box.left, box.bottom}, {box.right, box.bottom}, {0, 1}, settings.bottom),
            Bow({box.left, box.top}, {box.left, box.bottom}, {-1, 0}, settings.left)};
}

} // namespace

PointMapping CVX_VornFxBulge::MakeMapping()
{
    return [bows = MakeBows(box_, settings), center = box_.Center()](Point point) {
        Point moved = point;
        for (const Bow& bow : bows)
            moved += bow.GetShift(point, center);
        return moved;
    };
}

ShapePtr CVX_VornFxBulge::MakeGuide() const
{
    auto guide = std::make_unique<CVX_VornObjectShape>();
    for (const Bow& bow : MakeBows(box_, settings)) {
        guide->Path().MoveTo(bow.curve.start);
        guide->Path().CurveTo(bow.curve.control1, bow.curve.control2, bow.curve.end);
    }
    guide->Path().EndSubpath();
    return guide;
}

// Bridge warp

struct CVX_VornFxBridgeWarp::Edge {
    bool IsLevel() const { return rise == 0 || half_width == 0; }
    double GetRadius() const { return (half_width * half_width + rise * rise) / (2 * std::abs(rise)); }
    double GetCenterY() const { return level - rise + std::copysign(GetRadius(), rise); }

    double HeightAt(double from_middle) const
    {
        if (IsLevel())
            return level;
        if (straight)
            return level - rise + rise * std::abs(from_middle) / half_width;
        const double square = GetRadius() * GetRadius() - from_middle * from_middle;
        return square >= -1e-6 ? GetCenterY() - std::copysign(std::sqrt(std::max(square, 0.0)), rise) : level;
    }

    // Of an edge with its corners at that level, whose arc has the same center
    double GetParallelRise(double other_level) const
    {
        if (straight || IsLevel())
            return straight ? rise : 0;
        return other_level - GetCenterY() + std::copysign(std::hypot(half_width, other_level - GetCenterY()), rise);
    }

    void AddTo(CVX_VornPathList& guide, double middle) const
    {
        if (IsLevel()) {
            guide.MoveTo({-9999, level});
            guide.LineTo({9999, level});
        } else if (straight) {
            const Point peak = {middle, level - rise}, slope = Normalized({half_width, rise}) * 1000;
            guide.MoveTo(peak + Point{-slope.x, slope.y});
            guide.LineTo(peak);
            guide.LineTo(peak + slope);
        } else {
            const Point center = {middle, GetCenterY()}, radii = {GetRadius(), GetRadius()};
            guide.AddEllipse(Bounds::Of(center - radii, center + radii));
        }
        guide.EndSubpath();
    }

    double level; // of its corners
    double rise, half_width;
    bool straight;
};

CVX_VornFxBridgeWarp::Edge CVX_VornFxBridgeWarp::GetTop() const
{
    return {box_.Center().y - K * settings.height / 2, K * settings.top_offset, box_.Width() / 2, settings.straight};
}

CVX_VornFxBridgeWarp::Edge CVX_VornFxBridgeWarp::GetBottom() const
{
    return {box_.Center().y + K * settings.height / 2, K * settings.bottom_offset, box_.Width() / 2, settings.straight};
}

bool CVX_VornFxBridgeWarp::Prepare(const CVX_VornSelection& selection)
{
    CVX_VornFx::Prepare(selection);
    settings.width = box_.Width() / K;
    settings.height = box_.Height() / K;
    return true;
}

void CVX_VornFxBridgeWarp::SyncBottomOffset()
{
    settings.bottom_offset = GetTop().GetParallelRise(GetBottom().level) / K;
}

void CVX_VornFxBridgeWarp::SyncTopOffset()
{
    settings.top_offset = GetBottom().GetParallelRise(GetTop().level) / K;
}

PointMapping CVX_VornFxBridgeWarp::MakeMapping()
{
    const double scale = box_.Width() > 0 ? K * settings.width / box_.Width() : 1;
    return [scale, box = box_, top = GetTop(), bottom = GetBottom()](Point point) {
        const double x = (point.x - box.Center().x) * scale;
        const double down = box.Height() > 0 ? (point.y - box.top) / box.Height() : 0.5;
        return Point{box.Center().x + x, std::lerp(top.HeightAt(x), bottom.HeightAt(x), down)};
    };
}

ShapePtr CVX_VornFxBridgeWarp::MakeGuide() const
{
    auto guide = std::make_unique<CVX_VornObjectShape>();
    GetTop().AddTo(guide->Path(), box_.Center().x);
    GetBottom().AddTo(guide->Path(), box_.Center().x);
    if (const auto& styles = GetLineStyleList().GetStyles(); styles.size() > 1)
        guide->SetDashStyle(styles[1], false);
    return guide;
}

// Cone wrapper. The apex lies at the origin: below the pattern, or above it when the bottom is the wider end.

bool CVX_VornFxWrapperSettings::ComputeCone()
{
    const double taper = std::abs(top_diameter - bottom_diameter) / 2;
    if (!(top_diameter > 0 && bottom_diameter > 0 && slant_height > 0 && slant_height >= taper))
        return false;
    const bool is_cylinder = taper < 1e-4 * slant_height; // else the apex would lie beyond any page
    sector_angle = is_cylinder ? 0 : 360 * taper / slant_height;
    outer_radius = is_cylinder ? pi * top_diameter : std::max(top_diameter, bottom_diameter) / 2 * slant_height / taper;
    inner_radius = is_cylinder ? outer_radius : outer_radius - slant_height;
    return true;
}

PointMapping CVX_VornFxWrapper::MakeMapping()
{
    if (!settings.ComputeCone())
        return {};
    return [cone = settings, center = box_.Center()](Point point) {
        const Point flat = {(point.x - center.x) * cone.x_scale + K * cone.x_offset,
                            (point.y - center.y) * cone.y_scale + K * cone.y_offset};
        if (cone.sector_angle == 0)
            return flat;
        const double outwards = cone.bottom_diameter > cone.top_diameter ? 1 : -1;
        const double middle = K * (cone.inner_radius + cone.slant_height / 2);
        return (middle + outwards * flat.y) * Point{std::sin(flat.x / middle), outwards * std::cos(flat.x / middle)};
    };
}

ShapePtr CVX_VornFxWrapper::MakeGuide() const
{
    auto pattern = std::make_unique<CVX_VornObjectShape>();
    pattern->SetFillType(FillType::None);
    CVX_VornPathList& path = pattern->Path();
    if (settings.sector_angle == 0) {
        const Point half = Point{pi * settings.top_diameter, settings.slant_height} * K / 2;
        path.AddRectangle(Bounds::Of(-half, half));
        return pattern;
    }
    const double outwards = settings.bottom_diameter > settings.top_diameter ? 1 : -1;
    const auto add_arc = [&](double radius, double from, double to) {
        constexpr int Curves = 4;
        const double step = (to - from) / Curves, handle = radius * std::tan(step / 4) * 4 / 3;
        const auto place = [&](double angle) { return radius * Point{std::sin(angle), outwards * std::cos(angle)}; };
        const auto along = [&](double angle) { return handle * Point{std::cos(angle), -outwards * std::sin(angle)}; };
        path.LineTo(place(from));
        for (int i = 0; i < Curves; ++i) {
            const double a = from + i * step, b = a + step;
            path.CurveTo(place(a) + along(a), place(b) - along(b), place(b));
        }
    };
    const double half = settings.sector_angle * pi / 360;
    add_arc(K * settings.outer_radius, -half, half);
    add_arc(K * settings.inner_radius, half, -half);
    path.EndSubpath(Ending::Close);
    return pattern;
}

ObjectPtr CVX_VornFxWrapper::CreateResultGroup() const
{
    ObjectPtr group = CVX_VornFx::CreateResultGroup();
    const CVX_VornObject* pattern = group->Children().empty() ? nullptr : group->Children().back().get();
    return Centered(std::move(group), pattern);
}

bool CVX_VornFxWrapper::CommitToDocument()
{
    return CommitAsGroup(L"<wrapper>", settings.add_template ? MakeGuide() : nullptr);
}

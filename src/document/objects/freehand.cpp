#include "document/objects/freehand.h"

#include "geometry/curve_fitting.h"
#include "geometry/hull.h"
#include "imaging/graphics_context.h"

#include <numbers>
#include <polyclipping/clipper.hpp>

namespace {

constexpr double ClipScale = 100;     // of the polygon library's whole numbers
constexpr double ArcTolerance = 0.02; // between a round brush and its polygon
constexpr double FitTolerance = 0.2;

std::unique_ptr<CVX_VornObjectShape> MakeShape(std::unique_ptr<CVX_VornSubpath> contour)
{
    auto shape = std::make_unique<CVX_VornObjectShape>();
    shape->Path().AddSubpath(std::move(contour));
    shape->UpdateBoundsFromPath();
    return shape;
}

// Closed, and with points all along its straight sides, which the fitting of curves needs.
std::vector<Point> ToDensePolyline(const std::vector<Point>& polygon)
{
    constexpr double Step = 2;
    std::vector<Point> points = {polygon.back()};
    for (const Point corner : polygon) {
        const Point from = points.back();
        const int steps = std::max(1, static_cast<int>(Distance(from, corner) / Step));
        for (int i = 1; i <= steps; ++i)
            points.push_back(from + double(i) / steps * (corner - from));
    }
    return points;
}

// A fitted curve is held to the points alone: between the two that are left of a straight stretch it would swing out.
std::vector<Point> WithPointsBetween(const std::vector<Point>& line, double allowed_error)
{
    constexpr double MostSteps = 64;
    std::vector<Point> points = {line.front()};
    for (size_t i = 1; i < line.size(); ++i) {
        const Point from = line[i - 1], way = line[i] - from;
        const double steps = std::clamp(std::ceil(Length(way) / (4 * allowed_error)), 1.0, MostSteps);
        for (int step = 1; step <= steps; ++step)
            points.push_back(from + way * (step / steps));
    }
    return points;
}

} // namespace

// The line

void CVX_VornObjectShapeFreehand::AddPoint(double x, double y)
{
    points_.push_back(Point{x, y} * InternalUnitsFactor);
}

std::unique_ptr<CVX_VornObjectShape> CVX_VornObjectShapeFreehand::Finish() const
{
    if (points_.empty())
        return nullptr;
    std::vector<Point> seen = points_;
    for (Point& point : seen)
        point = point * fineness;
    const std::vector<Point> line = SimplifyPolyline(seen, 1);
    auto contour = FitFreehandPoints(smoothing > 0 ? WithPointsBetween(line, std::sqrt(smoothing)) : line, smoothing);
    contour->TransformBake(Scaling(1 / fineness, 1 / fineness));
    return MakeShape(std::move(contour));
}

// The brush

void CVX_VornObjectShapeFreehandBrush::SetBrush(BrushShape shape, double thickness)
{
    shape_ = shape;
    diameter_ = thickness * InternalUnitsFactor;
    const double radius = diameter_ / 2;
    if (shape == BrushShape::Square) {
        stamp_ = {{-radius, -radius}, {radius, -radius}, {radius, radius}, {-radius, radius}};
        return;
    }
    stamp_.clear();
    const double step = std::acos(std::clamp(1 - ArcTolerance / radius, 0.0, 0.9999)) * 2;
    const int corners = std::max(8, static_cast<int>(std::ceil(2 * std::numbers::pi / step)));
    for (int i = 0; i < corners; ++i) {
        const double angle = 2 * std::numbers::pi * i / corners;
        stamp_.push_back({radius * std::cos(angle), radius * std::sin(angle)});
    }
}

void CVX_VornObjectShapeFreehandBrush::AddPoint(double x, double y)
{
    const Point from = Points().empty() ? Point{x, y} * InternalUnitsFactor : Points().back();
    CVX_VornObjectShapeFreehand::AddPoint(x, y);
    // The brush is convex: on a straight way it touches the hull of where it starts and ends.
    std::vector<Point> corners;
    for (const Point center : {from, Points().back()}) {
        for (const Point corner : stamp_)
            corners.push_back((center + corner) * ClipScale); // the hull has whole numbers
    }
    std::vector<Point> hull = ComputeConvexHull(corners);
    for (Point& corner : hull)
        corner = corner / ClipScale;
    Region region = {1, {std::move(hull)}};
    for (; !regions_.empty() && regions_.back().steps == region.steps; regions_.pop_back())
        region = Unite(regions_.back(), region);
    regions_.push_back(std::move(region));
}

CVX_VornObjectShapeFreehandBrush::Region CVX_VornObjectShapeFreehandBrush::Unite(const Region& a, const Region& b)
{
    ClipperLib::Clipper clipper;
    for (const Region* region : {&a, &b}) {
        for (const std::vector<Point>& polygon : region->polygons) {
            ClipperLib::Path path;
            for (const Point point : polygon)
                path.emplace_back(std::llround(point.x * ClipScale), std::llround(point.y * ClipScale));
            clipper.AddPath(path, ClipperLib::ptSubject, true);
        }
    }
    ClipperLib::Paths united;
    clipper.Execute(ClipperLib::ctUnion, united, ClipperLib::pftNonZero, ClipperLib::pftNonZero);

    Region result = {a.steps + b.steps, {}};
    for (const ClipperLib::Path& path : united) {
        std::vector<Point>& polygon = result.polygons.emplace_back();
        for (const ClipperLib::IntPoint& point : path)
            polygon.push_back(Point{double(point.X), double(point.Y)} / ClipScale);
    }
    return result;
}

std::unique_ptr<CVX_VornObjectShape> CVX_VornObjectShapeFreehandBrush::Finish() const
{
    if (Points().empty())
        return nullptr;
    auto shape = std::make_unique<CVX_VornObjectShape>();
    const Point first = Points().front();
    if (std::ranges::all_of(Points(), [&](Point point) { return point == first; })) {
        const double radius = diameter_ / 2;
        const Bounds box = {first.x - radius, first.y - radius, first.x + radius, first.y + radius};
        if (shape_ == BrushShape::Circle)
            shape->Path().AddCircle(box);
        else
            shape->Path().AddRectangle(box);
    } else {
        Region whole = regions_.back();
        for (size_t i = regions_.size() - 1; i > 0; --i)
            whole = Unite(regions_[i - 1], whole);
        for (const std::vector<Point>& polygon : whole.polygons) {
            if (auto contour = CVX_CurveFitter().FitSubpath(ToDensePolyline(polygon), FitTolerance)) {
                contour->Close();
                shape->Path().AddSubpath(std::move(contour));
            }
        }
    }
    if (shape->Path().Subpaths().empty())
        return nullptr; // the brush has no width
    shape->UpdateBoundsFromPath();
    return shape;
}

void CVX_VornObjectShapeFreehandBrush::AddStrokeToPath(CVX_GraphicsContext& context) const
{
    cairo_t* cairo = context.Cairo();
    for (const Region& region : regions_) {
        for (const std::vector<Point>& polygon : region.polygons) {
            cairo_new_sub_path(cairo);
            for (const Point corner : polygon)
                cairo_line_to(cairo, corner.x, corner.y);
            cairo_close_path(cairo);
        }
    }
}

void CVX_VornObjectShapeFreehandBrush::DrawStroke(CVX_GraphicsContext& context) const
{
    cairo_t* cairo = context.Cairo();
    const cairo_fill_rule_t rule = cairo_get_fill_rule(cairo);
    cairo_set_fill_rule(cairo, CAIRO_FILL_RULE_WINDING);
    AddStrokeToPath(context);
    cairo_fill(cairo);
    cairo_set_fill_rule(cairo, rule);
}

// The lasso

std::unique_ptr<CVX_VornObjectShape> CVX_VornObjectShapeFreehandLasso::Finish() const
{
    if (Points().size() < 2)
        return nullptr;
    auto contour = std::make_unique<CVX_VornSubpath>();
    for (const Point point : Points())
        contour->LineTo(point);
    contour->Close();
    return MakeShape(std::move(contour));
}

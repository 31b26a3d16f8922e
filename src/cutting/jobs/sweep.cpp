#include "cutting/jobs/sweep.h"

#include "geometry/box_tree.h"

#include <map>

namespace {

constexpr double mat_surround = 50;    // still counts as on the mat
constexpr double column_tolerance = 2; // points that are nearer in x lie in one column

// The first of the first line of points. Each point that is better becomes the one that the others are measured by.
size_t PickInFirstLine(const std::vector<Point>& points, double Point::*across, double Point::*along, double tolerance,
                       bool lowest)
{
    size_t best = 0;
    for (size_t index = 1; index < points.size(); ++index) {
        const Point step = points[index] - points[best];
        const bool same_line = std::abs(step.*across) < tolerance;
        if (same_line ? (lowest ? step.*along < 0 : step.*along > 0) : step.*across < 0)
            best = index;
    }
    return best;
}

// The nearest to a bottom corner, among those of the lowest bands that hold any
size_t PickNearCorner(const std::vector<Point>& points, const Sweep& sweep)
{
    const Bounds window = Grown(sweep.mat, mat_surround);
    const Point corner = {sweep.reversed ? window.right : window.left, window.bottom};
    const double top = sweep.band > 0 ? window.bottom - sweep.band : window.top;
    const double step = sweep.band > 0 ? sweep.band : 1;
    const double lowest = std::ranges::max(points, {}, &Point::y).y;
    const double threshold = std::min(lowest, top - step * std::max(1.0, std::ceil((top - lowest) / step)));
    const auto distance = [&](Point point) { return point.y >= threshold ? Distance(point, corner) : HUGE_VAL; };
    return std::ranges::min_element(points, {}, distance) - points.begin();
}

size_t PickFirst(const std::vector<Point>& points, const Sweep& sweep)
{
    if (sweep.mode == SortMode::Up)
        return PickNearCorner(points, sweep);
    if (sweep.mode != SortMode::Down)
        return PickInFirstLine(points, &Point::x, &Point::y, column_tolerance, sweep.reversed);
    const double row_tolerance = sweep.band > 0 ? sweep.band : InternalUnitsFactor;
    return PickInFirstLine(points, &Point::y, &Point::x, row_tolerance, !sweep.reversed);
}

// Counted from 1; infinite for a point that no band reaches
double BandOf(Point point, const Sweep& sweep)
{
    Bounds window = Grown(sweep.mat, mat_surround);
    if (sweep.band <= 0)
        return window.Contains(point) ? 1 : HUGE_VAL;

    double way = 0; // from where the bands begin; they go on beyond the mat
    if (sweep.mode == SortMode::Down) {
        way = window.bottom = point.y;
    } else if (sweep.mode == SortMode::Right) {
        way = window.right = point.x;
    } else if (sweep.mode == SortMode::Up) {
        way = window.bottom - point.y;
        window.top = point.y;
    } else {
        way = window.right - point.x;
        window.left = point.x;
    }
    return window.Contains(point) ? std::max(1.0, std::ceil(way / sweep.band)) : HUGE_VAL;
}

} // namespace

std::vector<size_t> OrderBySweep(const std::vector<Point>& points, const Sweep& sweep)
{
    if (points.empty())
        return {};
    std::vector<size_t> order = {PickFirst(points, sweep)};
    std::map<double, std::vector<BoxTree::Item>> bands;
    for (size_t index = 0; index < points.size(); ++index) {
        if (index != order.front())
            bands[BandOf(points[index], sweep)].push_back({Bounds::Of(points[index]), index});
    }
    for (const auto& [number, items] : bands) {
        BoxTree left(items);
        while (const std::optional<BoxTree::Item> nearest = left.TakeNearest(points[order.back()]))
            order.push_back(nearest->id);
    }
    return order;
}

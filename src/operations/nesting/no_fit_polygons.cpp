#include "operations/nesting/no_fit_polygons.h"

#include <unordered_map>

using ClipperLib::cInt;
using ClipperLib::IntPoint;
using ClipperLib::Paths;
using Polygon = ClipperLib::Path;

Bounds GetPolygonBounds(const Polygon& polygon)
{
    Bounds bounds = polygon.empty() ? Bounds() : Bounds::Of({double(polygon[0].X), double(polygon[0].Y)});
    for (const IntPoint corner : polygon)
        bounds.Include(Point{double(corner.X), double(corner.Y)});
    return bounds;
}

Polygon MovePolygon(Polygon polygon, IntPoint offset)
{
    for (IntPoint& corner : polygon)
        corner = {corner.X + offset.X, corner.Y + offset.Y};
    return polygon;
}

Polygon GetLargestPolygon(const Paths& polygons)
{
    const auto largest =
        std::ranges::max_element(polygons, {}, [](const Polygon& each) { return ClipperLib::Area(each); });
    return largest != polygons.end() ? *largest : Polygon();
}

namespace {

Polygon Negated(Polygon polygon)
{
    for (IntPoint& corner : polygon)
        corner = {-corner.X, -corner.Y};
    return polygon;
}

Point EdgeFrom(const Polygon& polygon, size_t index)
{
    const IntPoint from = polygon[index % polygon.size()], to = polygon[(index + 1) % polygon.size()];
    return {double(to.X - from.X), double(to.Y - from.Y)};
}

bool IsConvex(const Polygon& polygon)
{
    for (size_t i = 0; i < polygon.size(); ++i) {
        if (Cross(EdgeFrom(polygon, i), EdgeFrom(polygon, i + 1)) < 0)
            return false;
    }
    return true;
}

// The edges of both, in the order of their directions
Polygon SumOfConvex(Polygon a, Polygon b)
{
    const auto height = [](IntPoint corner) { return std::pair(corner.Y, corner.X); };
    std::ranges::rotate(a, std::ranges::min_element(a, {}, height));
    std::ranges::rotate(b, std::ranges::min_element(b, {}, height));
    Polygon sum;
    for (size_t i = 0, j = 0; i < a.size() || j < b.size();) {
        sum.emplace_back(a[i % a.size()].X + b[j % b.size()].X, a[i % a.size()].Y + b[j % b.size()].Y);
        const double turn = i == a.size() ? -1 : j == b.size() ? 1 : Cross(EdgeFrom(a, i), EdgeFrom(b, j));
        i += turn >= 0;
        j += turn <= 0;
    }
    return sum;
}

// Of a polygon without repeated corners
struct Corners {
    explicit Corners(const Polygon& polygon)
    {
        std::ranges::unique_copy(polygon, std::back_inserter(points));
        if (points.size() > 1 && points.front() == points.back())
            points.pop_back();
        for (size_t i = 0; i < points.size(); ++i)
            leaving.push_back(EdgeFrom(points, i));
    }

    size_t Before(size_t i) const { return (i > 0 ? i : points.size()) - 1; }
    size_t After(size_t i) const { return i + 1 < points.size() ? i + 1 : 0; }

    // Whether the direction of travel passes another one at the corner: 1 when it turns left, -1 when right, else 0
    template<class IsLeftOf>
    int Passes(size_t i, IsLeftOf other_is_left_of) const
    {
        const Point in = leaving[Before(i)], out = leaving[i];
        const int change = int(other_is_left_of(in)) - int(other_is_left_of(out));
        return change == (Cross(in, out) >= 0 ? 1 : -1) ? change : 0;
    }

    Polygon points;
    std::vector<Point> leaving;
};

// Each edge of either polygon, laid at every corner of the other that passes its direction, and backwards where that
// one is hollow. These join up to loops that wind around just the points of the sum, and have far fewer crossings than
// the strips of a sweep.
Paths Convolve(const Corners& a, const Corners& b)
{
    const auto is_left = [](Point of_a, Point of_b) { // as if the first were turned a little to the left
        const double cross = Cross(of_b, of_a);
        return cross != 0 ? cross > 0 : Dot(of_a, of_b) > 0;
    };
    const size_t count = b.points.size();
    std::unordered_multimap<size_t, size_t> edges; // between pairs of corners
    const auto add = [&](int sense, size_t from, size_t to) {
        if (sense != 0)
            edges.emplace(sense > 0 ? from : to, sense > 0 ? to : from);
    };
    for (size_t i = 0; i < a.points.size(); ++i) {
        for (size_t j = 0; j < count; ++j) {
            add(b.Passes(j, [&](Point edge) { return is_left(a.leaving[i], edge); }), i * count + j,
                a.After(i) * count + j);
            add(a.Passes(i, [&](Point edge) { return !is_left(edge, b.leaving[j]); }), i * count + j,
                i * count + b.After(j));
        }
    }

    Paths loops;
    while (!edges.empty()) {
        Polygon& loop = loops.emplace_back();
        for (auto edge = edges.begin(); edge != edges.end();) {
            const size_t to = edges.extract(edge).mapped();
            const IntPoint first = a.points[to / count], second = b.points[to % count];
            loop.emplace_back(first.X + second.X, first.Y + second.Y);
            edge = edges.find(to);
        }
    }
    return loops;
}

Paths SumOf(const Polygon& a, const Polygon& b, ClipperLib::PolyFillType rule)
{
    Paths sum = Simplify(Convolve(Corners(a), Corners(b)), rule);
    ClipperLib::CleanPolygons(sum); // of spikes between edges that lie on each other but for their rounding
    return sum;
}

} // namespace

Polygon GetOuterNoFitPolygon(const Polygon& fixed, const Polygon& part)
{
    const Polygon brush = Negated(part);
    if (IsConvex(fixed) && IsConvex(brush))
        return SumOfConvex(fixed, brush);
    return GetLargestPolygon(SumOf(fixed, brush, ClipperLib::pftNonZero));
}

Paths GetInnerNoFitPolygons(const Polygon& bin, const Polygon& part)
{
    const Bounds room = GetPolygonBounds(bin), size = GetPolygonBounds(part);
    if (size.Width() > room.Width() || size.Height() > room.Height())
        return {};
    if (ClipperLib::Area(bin) == room.Width() * room.Height()) {
        const auto left = cInt(room.left - size.left), right = cInt(room.right - size.right);
        const auto top = cInt(room.top - size.top), bottom = cInt(room.bottom - size.bottom);
        return {{{left, top}, {right, top}, {right, bottom}, {left, bottom}}};
    }

    // All around the bin is an endless polygon with a hole.
    Polygon around = bin;
    ClipperLib::ReversePath(around);
    return SumOf(around, Negated(part), ClipperLib::pftNegative);
}

#include "operations/nesting/no_fit_polygons.h"

#include "operations/sweeping.h"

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

// All that the outline of the brush passes over on its way along the track's
Paths SweepAlong(const Polygon& track, Polygon brush)
{
    brush.push_back(brush.front());
    Paths strips;
    for (size_t i = 0; i < track.size(); ++i)
        AppendSweptStrips(MovePolygon(brush, track[i]), MovePolygon(brush, track[(i + 1) % track.size()]), strips);
    return strips;
}

} // namespace

Polygon GetOuterNoFitPolygon(const Polygon& fixed, const Polygon& part)
{
    const Polygon brush = Negated(part);
    if (IsConvex(fixed) && IsConvex(brush))
        return SumOfConvex(fixed, brush);
    Paths covered = fixed.size() < brush.size() ? SweepAlong(fixed, brush) : SweepAlong(brush, fixed);
    covered.push_back(MovePolygon(fixed, brush.front()));
    covered.push_back(MovePolygon(brush, fixed.front()));
    return GetLargestPolygon(Simplify(covered, ClipperLib::pftNonZero));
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

    // One of its corners lies in the bin, and none of its edges meets the bin's.
    const Polygon brush = Negated(part);
    return ClipPolygons(ClipperLib::ctDifference, {{MovePolygon(bin, brush.front())}, {}}, SweepAlong(bin, brush),
                        ClipperLib::pftNonZero)
        .closed;
}

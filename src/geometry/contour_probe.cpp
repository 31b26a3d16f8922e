/*
 * Tells whether two contours overlap by turning both into closed polygons. The probe's own edges
 * go into a BoxTree once, so a comparison tests just those near the edges of the other polygon.
 * Meets first looks for edges that cross, then for either contour lying inside the other.
 */
#include "geometry/contour_probe.h"

#include "geometry/plane.h"

#include <limits>

namespace {

// Small contours finely
std::vector<Point> FlattenClosed(const CVX_VornSubpath& contour)
{
    const Bounds& box = contour.pointBounds;
    std::vector<Point> corners;
    contour.FlattenByLength(corners, box.Width() < 10 || box.Height() < 10 ? 1 : 5);
    // Edges are made from neighbouring corners, so without this one the closing edge would be
    // missing.
    if (!corners.empty() && corners.back() != corners.front())
        corners.push_back(corners.front());
    return corners;
}

BoxTree IndexEdges(const std::vector<Point>& corners)
{
    std::vector<BoxTree::Item> edges;
    // The id is the index of the edge's end; its start is the corner before.
    for (size_t i = 1; i < corners.size(); ++i)
        edges.push_back({Bounds::Of(corners[i - 1], corners[i]), i});
    return BoxTree(edges);
}

} // namespace

ContourProbe::ContourProbe(const CVX_VornSubpath& contour)
    : box_(contour.pointBounds), corners_(FlattenClosed(contour)), edges_(IndexEdges(corners_))
{
}

bool ContourProbe::Meets(const CVX_VornSubpath& other) const
{
    const std::vector<Point> polygon = FlattenClosed(other);
    if (polygon.empty() || corners_.empty())
        return false;
    // Where no edges meet, one corner tells for all.
    return Crosses(polygon) || Contains(polygon.front()) || PointInPolygon(corners_.front(), polygon);
}

bool ContourProbe::Crosses(const std::vector<Point>& polygon) const
{
    std::vector<size_t> near;
    for (size_t i = 1; i < polygon.size(); ++i) {
        edges_.FindOverlapping(Bounds::Of(polygon[i - 1], polygon[i]), near);
        for (const size_t end : near) {
            const SegmentCrossing crossing =
                IntersectSegments(corners_[end - 1], corners_[end], polygon[i - 1], polygon[i]);
            if (crossing == SegmentCrossing::Crossing || crossing == SegmentCrossing::Collinear)
                return true;
        }
    }
    return false;
}

bool ContourProbe::Contains(Point point) const
{
    std::vector<size_t> beside;
    // A strip without height, from the point to the right, picks the edges that may be crossed; an
    // odd number means inside. In a square from 0 to 10, the point 5, 5 has one edge there, and
    // -5, 5 has two.
    edges_.FindOverlapping({point.x, point.y, std::numeric_limits<double>::max(), point.y}, beside);
    return std::ranges::count_if(beside,
                                 [&](size_t end) { return CrossesEdge(point, corners_[end - 1], corners_[end]); }) %
               2 ==
           1;
}

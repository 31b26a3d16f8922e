#include "geometry/plane.h"
#include "geometry/subpath.h"

namespace {

// How far away the closest point of the segment can be at least; cheap to tell.
double LeastDistance(const PathSegment& segment, Point point)
{
    Bounds hull = Bounds::Of(segment.start->Position(), segment.end->Position());
    hull.Include(segment.control1->Position());
    hull.Include(segment.control2->Position());
    return hull.DistanceTo(point);
}

struct Nearest {
    PathSegment segment;
    Point point;
    double distance;
};

// The nearest segment of a contour, or the first that is closer than the tolerance; none beyond the limit.
Nearest FindNearest(const CVX_VornSubpath& subpath, Point point, double tolerance, double limit, bool skip_last)
{
    Nearest best = {{}, {}, limit};
    for (const PathSegment& segment : subpath.Segments()) {
        if (skip_last && segment.end == subpath.LastPoint())
            continue;
        Point nearest = segment.start->Position();
        double distance;
        if (!segment.IsCurve()) {
            distance = DistancePointToSegment(point, segment.start->Position(), segment.end->Position(), &nearest);
        } else if (LeastDistance(segment, point) < best.distance) {
            nearest = NearestPointOnBezier(segment.Bezier(), point).point;
            distance = Distance(point, nearest);
        } else {
            continue;
        }
        if (distance < best.distance)
            best = {segment, nearest, distance};
        if (distance < tolerance)
            break;
    }
    return best;
}

} // namespace

double CVX_VornSubpath::GetLength() const
{
    double length = 0;
    for (const PathSegment& segment : Segments())
        length += segment.IsCurve() ? segment.Bezier().ComputeLength()
                                    : Distance(segment.start->Position(), segment.end->Position());
    return length;
}

bool CVX_VornSubpath::ContainsPoint(Point point) const
{
    constexpr int Steps = 32;
    if (!FirstNode())
        return false;
    bool inside = CrossesEdge(point, LastNode()->Position(), FirstNode()->Position());
    for (const PathSegment& segment : Segments()) {
        Point before = segment.start->Position();
        // Beside the points of a curve, its ends alone tell on which side it passes.
        if (segment.IsCurve() && LeastDistance(segment, point) == 0) {
            const CVX_BezierSegment curve = segment.Bezier();
            for (int i = 1; i < Steps; ++i) {
                const Point at = curve.PointAt(double(i) / Steps);
                inside ^= CrossesEdge(point, before, at);
                before = at;
            }
        }
        inside ^= CrossesEdge(point, before, segment.end->Position());
    }
    return inside;
}

bool CVX_VornSubpath::IntersectsSubpath(const CVX_VornSubpath& other) const
{
    if (!outlineBounds.Overlaps(other.outlineBounds))
        return false;
    std::vector<Point> mine, theirs;
    FlattenByLength(mine, 5);
    other.FlattenByLength(theirs, 5);
    for (size_t i = 1; i < theirs.size(); ++i) {
        const Bounds box = Bounds::Of(theirs[i - 1], theirs[i]);
        if (!outlineBounds.Overlaps(box))
            continue;
        for (size_t j = 1; j < mine.size(); ++j) {
            // The boxes tell collinear lines that meet from those that are apart.
            if (!box.Overlaps(Bounds::Of(mine[j - 1], mine[j])))
                continue;
            const SegmentCrossing crossing = IntersectSegments(theirs[i - 1], theirs[i], mine[j - 1], mine[j]);
            if (crossing == SegmentCrossing::Crossing || crossing == SegmentCrossing::Collinear)
                return true;
        }
    }
    return false;
}

bool CVX_VornSubpath::FindNearestPoint(Point point, CVX_PathHit* hit, double tolerance, double* distance) const
{
    const Nearest nearest = FindNearest(*this, point, tolerance, 999999999, false);
    if (!nearest.segment.start)
        return false;
    if (hit) {
        hit->segment = nearest.segment;
        hit->nearest = nearest.point;
    }
    if (distance)
        *distance = nearest.distance;
    return true;
}

bool CVX_VornSubpath::HitTest(Point point, double scale, PathSegment* hit, double tolerance, ContourFlags flags) const
{
    if ((flags & SkipInner) && nestingRole == NestingRole::Inner)
        return false;
    const double limit = scale < 1 ? tolerance * (2 - scale) : tolerance;
    const Nearest nearest = FindNearest(*this, point, tolerance, limit, flags.Has(SkipLast));
    if (!nearest.segment.start)
        return false;
    if (hit)
        *hit = nearest.segment;
    return true;
}

// Finding what lies under the pointer.
#include "geometry/path_list.h"
#include "geometry/units.h"

bool CVX_VornPathList::IsLeftOut(const CVX_VornSubpath& subpath, bool skip_inner) const
{
    if (skip_inner)
        ClassifyIfStale();
    return skip_inner && subpath.nestingRole == NestingRole::Inner;
}

bool CVX_VornPathList::HitTestPoint(Point point, ContourFlags flags) const
{
    const double tolerance = flags & WideOutline ? 5 : 4;
    const bool is_filled = owner && owner->IsPathFilled();
    const bool closed_counts = is_filled || !(flags & OutlineIfUnfilled);
    bool inside = false; // in an odd number of contours: a hole is outside
    for (const auto& subpath : subpaths_) {
        if (IsLeftOut(*subpath, flags.Has(SkipInner)))
            continue;
        const bool is_area = subpath->closed ? closed_counts : is_filled; // as it is drawn
        if (!(subpath->closed && is_area) && subpath->HitTest(point, 1, nullptr, tolerance))
            return true;
        if (is_area)
            inside ^= subpath->ContainsPoint(point);
    }
    return inside;
}

bool CVX_VornPathList::HitTestSegment(Point point, double scale, PathSegment* hit, double tolerance,
                                      ContourFlags flags) const
{
    if (flags & SkipInner)
        ClassifyIfStale();
    return std::ranges::any_of(
        subpaths_, [&](const auto& subpath) { return subpath->HitTest(point, scale, hit, tolerance, flags); });
}

bool CVX_VornPathList::FindNearestPoint(Point point, CVX_PathHit* hit, double tolerance, ContourFlags flags,
                                        double* distance) const
{
    double best = 999999999;
    bool found = false;
    for (const auto& subpath : subpaths_) {
        CVX_PathHit own;
        double own_distance = 0;
        if (IsLeftOut(*subpath, flags.Has(SkipInner)) ||
            !subpath->FindNearestPoint(point, &own, tolerance, &own_distance) || own_distance >= best)
            continue;
        found = true;
        best = own_distance;
        if (hit)
            *hit = own;
        if (best <= tolerance) // the first one that is close enough, not the closest
            break;
    }
    if (found && distance)
        *distance = best;
    return found;
}

std::vector<CVX_VornPathPoint*> CVX_VornPathList::NodesIn(const Bounds& box, NodeFilters flags) const
{
    const auto passes = [flags](const CVX_VornPathPoint& point) {
        if (flags & UnselectedNodes)
            return !point.selected && !((flags & NoControlPoints) && point.IsControl());
        return !point.IsControl() || !((flags & NoControlPoints) || ((flags & ShownHandles) && !point.handleShown));
    };
    std::vector<CVX_VornPathPoint*> nodes;
    for (const auto& subpath : subpaths_) {
        if (IsLeftOut(*subpath, flags.Has(SkipInnerNodes)))
            continue;
        for (CVX_VornPathPoint* point : subpath->Points()) {
            const bool repeated = subpath->closed && point == subpath->FirstPoint(); // by the last one
            const bool floating = (flags & SkipLastNodes) && point == subpath->LastPoint();
            if (!repeated && !floating && point->handleVisible && box.Contains(point->Position()) && passes(*point))
                nodes.push_back(point);
        }
    }
    return nodes;
}

std::vector<CVX_VornPathPoint*> CVX_VornPathList::CollectNodesInRect(double x, double y, double width, double height,
                                                                     NodeFilters flags) const
{
    const Point corner = Point{x, y} * InternalUnitsFactor;
    return NodesIn(Bounds::Of(corner, corner + Point{width, height} * InternalUnitsFactor), flags);
}

CVX_VornPathPoint* CVX_VornPathList::HitTestNode(Point point, NodeFilters flags, double* distance) const
{
    const Point at = point * InternalUnitsFactor;
    const Point reach = {7, 7};
    CVX_VornPathPoint* nearest = nullptr;
    double best = 0;
    for (CVX_VornPathPoint* node : NodesIn(Bounds::Of(at - reach, at + reach), flags)) {
        const double own = Distance(node->Position(), at);
        if (!nearest || own < best) {
            nearest = node;
            best = own;
        }
    }
    if (nearest && distance)
        *distance = best;
    return nearest;
}

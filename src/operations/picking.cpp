#include "operations/picking.h"

#include "document/objects/group_path.h"
#include "document/project/page.h"
#include "geometry/units.h"

#include <ranges>

CVX_VornObject* FindObjectAtPoint(double x, double y, CVX_VornObject& object, std::optional<ContourFlags> on_path)
{
    if (!object.IsVisible() || object.IsLocked())
        return nullptr;
    if (object.GetType() != CVX_VornObjectType::Folder && object.GetType() != CVX_VornObjectType::Root)
        return object.HitTest(x, y, 1, 1) && (!on_path || object.IsPointOnPath(x, y, *on_path)) ? &object : nullptr;
    for (const ObjectPtr& child : object.Children() | std::views::reverse) {
        if (CVX_VornObject* found = FindObjectAtPoint(x, y, *child, on_path))
            return found;
    }
    return nullptr;
}

CVX_VornPathPoint* PickNode(const CVX_VornPathList& path, Point at, NodeFilters filters, double least_reach,
                            double* distance)
{
    if (CVX_VornPathPoint* node = path.HitTestNode(at, filters, distance))
        return node;
    const double reach = least_reach / InternalUnitsFactor;
    const auto nodes = path.CollectNodesInRect(at.x - reach, at.y - reach, 2 * reach, 2 * reach, filters);
    if (nodes.empty())
        return nullptr;
    const auto way_to = [&](const CVX_VornPathPoint* node) {
        return Distance(node->Position(), at * InternalUnitsFactor);
    };
    CVX_VornPathPoint* nearest = std::ranges::min(nodes, {}, way_to);
    if (distance)
        *distance = way_to(nearest);
    return nearest;
}

std::optional<CVX_PathPick> PickObjectPath(double x, double y, CVX_VornObject& object, double least_reach)
{
    constexpr double Reach = 4; // so near a node wins over any segment
    if (object.IsLocked() || !object.HasEditableNodes())
        return std::nullopt;
    ObjectStyle style = ObjectStyle::Normal;
    object.GetStyle(style);
    const CVX_VornPathList& path = object.GetOutlinePath();

    CVX_PathPick node;
    node.object = &object;
    CVX_PathPick segment = node;
    node.node =
        PickNode(path, {x, y}, ShownHandles | FlagIf(IsBlackout(style), SkipInnerNodes), least_reach, &node.distance);
    if (node.node && node.distance <= std::max(Reach, least_reach))
        return node;
    const bool on_segment = path.FindNearestPoint(Point{x, y} * InternalUnitsFactor, &segment.segment.emplace(), Reach,
                                                  FlagIf(IsBlackout(style), SkipInner), &segment.distance);
    if (on_segment && (!node.node || segment.distance < node.distance))
        return segment;
    return node.node ? std::optional(node) : std::nullopt;
}

static CVX_VornObject& PathOf(CVX_VornObject& object)
{
    const auto* group = dynamic_cast<const CVX_VornObjectGroupPath*>(&object);
    return group && group->GetSourceChild() ? *group->GetSourceChild() : object;
}

CVX_VornObject* FindOutlineAtPoint(double x, double y, CVX_VornObject& object, double reach)
{
    if (!object.IsVisible() || object.IsLocked())
        return nullptr;
    if (object.GetType() == CVX_VornObjectType::Folder || object.GetType() == CVX_VornObjectType::Root) {
        for (const ObjectPtr& child : object.Children() | std::views::reverse) {
            if (CVX_VornObject* found = FindOutlineAtPoint(x, y, *child, reach))
                return found;
        }
        return nullptr;
    }
    if (!object.HitTest(x, y, reach, reach))
        return nullptr;
    const bool is_near =
        PathOf(object).GetOutlinePath().HitTestSegment(Point{x, y} * InternalUnitsFactor, 1, nullptr, reach, 0);
    return is_near || (object.HasFill() && object.IsPointOnPath(x, y, OutlineIfUnfilled)) ? &object : nullptr;
}

// Of a group, those of its members. Letters and stones keep their form.
static void CollectPaths(CVX_VornObject& object, ObjectLinks& out)
{
    if (object.GetType() != CVX_VornObjectType::Group && object.GetType() != CVX_VornObjectType::Folder)
        return out.push_back(&PathOf(object));
    for (const ObjectPtr& child : object.Children()) {
        if (child->IsVisible() && !child->IsLocked())
            CollectPaths(*child, out);
    }
}

std::optional<CVX_PathPick> FindPathPick(double x, double y, CVX_VornPage& page, double least_reach)
{
    std::optional<CVX_PathPick> best;
    ObjectLinks paths;
    for (CVX_VornObject* selected : page.selection.Objects())
        CollectPaths(*selected, paths);
    for (CVX_VornObject* path : paths) {
        if (!path->HitTest(x, y, least_reach, least_reach))
            continue;
        const std::optional<CVX_PathPick> pick = PickObjectPath(x, y, *path, least_reach);
        if (pick && (!best || pick->distance < best->distance))
            best = pick;
    }
    if (best && best->distance <= least_reach)
        return best;
    CVX_VornObject* under = FindOutlineAtPoint(x, y, page.Root(), std::max(2.0, least_reach));
    const std::optional<CVX_PathPick> pick =
        under ? PickObjectPath(x, y, PathOf(*under), least_reach) : std::optional<CVX_PathPick>();
    return pick && (!best || pick->distance < best->distance) ? pick : best;
}

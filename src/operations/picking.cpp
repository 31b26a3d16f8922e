#include "operations/picking.h"

#include "document/objects/group_path.h"
#include "document/project/page.h"
#include "geometry/units.h"

#include <ranges>

CVX_VornObject* FindObjectAtPoint(double x, double y, CVX_VornObject& object, std::optional<ContourFlags> on_path)
{
    if (!object.IsVisible() || object.IsLocked())
        return nullptr;
    if (object.GetType() != CVX_VornObjectType::Folder && object.GetType() != CVX_VornObjectType::Root) {
        const double reach = on_path ? 5 : 1; // the path itself knows how far a line reaches
        const bool is_hit = object.HitTest(x, y, reach, reach) && (!on_path || object.IsPointOnPath(x, y, *on_path));
        return is_hit ? &object : nullptr;
    }
    for (const ObjectPtr& child : object.Children() | std::views::reverse) {
        if (CVX_VornObject* found = FindObjectAtPoint(x, y, *child, on_path))
            return found;
    }
    return nullptr;
}

CVX_VornPathPoint* PickNode(const CVX_VornPathList& path, Point at, NodeFilters filters, double reach, double* distance)
{
    const double side = reach / InternalUnitsFactor;
    CVX_VornPathPoint* nearest = nullptr;
    for (CVX_VornPathPoint* node : path.CollectNodesInRect(at.x - side, at.y - side, 2 * side, 2 * side, filters)) {
        const double own = Distance(node->Position(), at * InternalUnitsFactor);
        if (own >= reach)
            continue;
        nearest = node;
        reach = own;
    }
    if (nearest && distance)
        *distance = reach;
    return nearest;
}

std::optional<CVX_PathPick> PickObjectPath(double x, double y, CVX_VornObject& object, double reach)
{
    if (object.IsLocked() || !object.HasEditableNodes())
        return std::nullopt;
    ObjectStyle style = ObjectStyle::Normal;
    object.GetStyle(style);
    const CVX_VornPathList& path = object.GetOutlinePath();

    CVX_PathPick pick;
    pick.object = &object;
    pick.node = PickNode(path, {x, y}, ShownHandles | FlagIf(IsBlackout(style), SkipInnerNodes), reach, &pick.distance);
    if (pick.node)
        return pick;
    const bool on_segment = path.FindNearestPoint(Point{x, y} * InternalUnitsFactor, &pick.segment.emplace(), reach,
                                                  FlagIf(IsBlackout(style), SkipInner), &pick.distance);
    return on_segment && pick.distance < reach ? std::optional(pick) : std::nullopt;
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

std::optional<CVX_PathPick> FindPathPick(double x, double y, CVX_VornPage& page, double reach)
{
    std::optional<CVX_PathPick> best;
    ObjectLinks paths;
    for (CVX_VornObject* selected : page.selection.Objects())
        CollectPaths(*selected, paths);
    for (CVX_VornObject* path : paths) {
        if (!path->HitTest(x, y, reach, reach))
            continue;
        const std::optional<CVX_PathPick> pick = PickObjectPath(x, y, *path, reach);
        if (pick && (!best || pick->distance < best->distance))
            best = pick;
    }
    CVX_VornObject* under = best ? nullptr : FindOutlineAtPoint(x, y, page.Root(), reach);
    return under ? PickObjectPath(x, y, PathOf(*under), reach) : best;
}

#include "operations/results.h"

#include "document/objects/group_path.h"
#include "document/objects/object_tree.h"
#include "document/project/page.h"
#include "document/style/gradient.h"

bool HasContours(const CVX_VornObject& object)
{
    return object.GetType() != CVX_VornObjectType::Image && !object.GetEffectivePath().Subpaths().empty();
}

CVX_VornObject* GetTextOfGroupPath(const CVX_VornObject& object)
{
    const auto* group = dynamic_cast<const CVX_VornObjectGroupPath*>(&object);
    return group ? group->GetTextChild() : nullptr;
}

void AppendShownContours(const CVX_VornObject& object, CVX_VornPathList& out)
{
    if (!HasContours(object))
        return;
    for (const CVX_VornSubpath* contour : GetShownContours(object, object.GetEffectivePath()))
        out.AddSubpath(contour->Clone(BakePositions));
    out.UpdateBoundsAndNotify();
}

void AppendPolygon(std::span<const Point> corners, CVX_VornPathList& out)
{
    if (corners.empty())
        return;
    out.MoveTo(corners.front());
    for (const Point corner : corners.subspan(1))
        out.LineTo(corner);
    out.EndSubpath(Ending::Close);
}

void PassOnProperties(const CVX_VornObject& object, CVX_VornObject& result, CopyFlags flags)
{
    object.CopyProperties(result, flags);
    if (CVX_VornGradient* gradient = flags & CopyFill ? result.EditGradient() : nullptr)
        gradient->Transform(object.IsContainer() ? object.GetWorldMatrix() : object.GetAncestorMatrix(), StoreMatrix);
}

ShapePtr MakePlainShape(const CVX_VornObject& object)
{
    auto shape = std::make_unique<CVX_VornObjectShape>();
    AppendShownContours(object, shape->Path());
    PassOnProperties(object, *shape, CopyLookAndName);
    return shape;
}

CVX_VornObject* PutInPlaceOf(CVX_VornObject& object, ObjectPtr result)
{
    CVX_VornObject* placed = result.get();
    return ReplaceObject(object, std::move(result)) ? placed : nullptr;
}

CVX_VornObject* TurnIntoFolder(CVX_VornObject& group)
{
    if (!group.GetParent())
        return nullptr;
    auto folder = std::make_unique<CVX_VornObjectGroupFolder>();
    group.CopyProperties(*folder, CopyLabels);
    for (ObjectPtr& child : group.DetachAllChildren())
        folder->AddChild(std::move(child));
    return PutInPlaceOf(group, std::move(folder));
}

void ReplaceContours(CVX_VornObject& object, const CVX_VornPathList& contours)
{
    if (CVX_VornPage* page = object.GetPage())
        page->selection.nodes.RemoveObjects({&object});
    object.RemoveEffects(RemoveAllEffects);
    object.SetStyle(ObjectStyle::Normal, true);
    object.CommitTopLevel(0);
    object.ApplyIdentity(BakePoints);
    object.Path().Clear();
    object.Path().AppendCopy(&contours, BakePositions);
    object.Path().UpdateBoundsAndNotify();
    object.MarkModified();
}

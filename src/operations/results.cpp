#include "operations/results.h"

#include "document/objects/group_path.h"
#include "document/objects/object_tree.h"
#include "document/pictures/pattern_fill.h"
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
    if (out.owner) { // the bounds have grown with each contour
        out.owner->OnPathChanged();
        out.owner->RefreshTextOnPath();
    }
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

// By its area and its length
static bool IsCrumb(const CVX_VornSubpath& contour)
{
    constexpr double thinnest = 0.002 * InternalUnitsFactor;
    constexpr int steps = 8; // of a curve
    std::vector<Point> corners;
    for (const PathSegment& segment : contour.Segments()) {
        for (int step = 1; segment.IsCurve() && step < steps; ++step)
            corners.push_back(segment.Bezier().PointAt(1.0 * step / steps));
        corners.push_back(segment.end->Position());
    }
    double area = 0, length = 0;
    for (size_t i = 0; i < corners.size(); ++i) {
        const Point from = corners[i ? i - 1 : corners.size() - 1], to = corners[i];
        area += Cross(from, to) / 2;
        length += Distance(from, to);
    }
    return contour.closed && 2 * std::abs(area) < thinnest * length;
}

void RemoveCrumbs(CVX_VornObject& result)
{
    for (CVX_VornObject* piece : ChildrenOf(result)) {
        RemoveCrumbs(*piece);
        if (!piece->IsContainer() && piece->Path().Subpaths().empty())
            result.RemoveChild(piece);
    }
    CVX_VornPathList& path = result.Path();
    for (size_t i = path.Subpaths().size(); i-- > 0;) {
        if (IsCrumb(*path.Subpaths()[i]))
            path.RemoveAt(i);
    }
}

void PassOnProperties(const CVX_VornObject& object, CVX_VornObject& result, CopyFlags flags)
{
    object.CopyProperties(result, flags);
    if (CVX_VornGradient* gradient = flags & CopyFill ? result.EditGradient() : nullptr)
        gradient->Transform(object.IsContainer() ? object.GetWorldMatrix() : object.GetAncestorMatrix(), StoreMatrix);
    const CVX_VornObjectPattern* pattern = flags & CopyFill ? object.GetPatternObject() : nullptr;
    if (pattern && pattern->fill.transform_sync) {
        CVX_VornPatternFill fill = pattern->fill;
        fill.Transform(pattern->GetMatrix());
        result.SetPatternFill(&fill);
    }
}

ObjectPtr SplitOffLines(ShapePtr united, const ObjectLinks& objects)
{
    const auto is_open = [](const auto& contour) { return !contour->closed; };
    const auto& contours = united->Path().Subpaths();
    const auto line = std::ranges::find_if(objects, [](const CVX_VornObject* object) { return !object->HasFill(); });
    if (!united->HasFill() || line == objects.end() || std::ranges::none_of(contours, is_open))
        return united;
    auto lines = std::make_unique<CVX_VornObjectShape>();
    for (size_t i = contours.size(); i-- > 0;) {
        if (!is_open(contours[i]))
            continue;
        lines->Path().AppendCopyAt(&united->Path(), i, BakePositions);
        united->Path().RemoveAt(i);
    }
    PassOnProperties(**line, *lines, CopyLook);
    if (contours.empty())
        return lines;
    auto group = std::make_unique<CVX_VornObjectGroup>();
    group->SetLayerColor(united->GetLayerColor());
    group->AddChild(std::move(united));
    group->AddChild(std::move(lines));
    return group;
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

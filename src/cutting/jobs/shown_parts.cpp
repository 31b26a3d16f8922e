#include "cutting/jobs/shown_parts.h"

#include "document/effects/clipping.h"
#include "document/objects/drawing.h"
#include "document/objects/object_tree.h"
#include "operations/results.h"

#include <ranges>

namespace {

bool Clips(const CVX_VornObject& object)
{
    return object.IsContainer() && object.GetClipMode() != ClipMode::None && !object.Children().empty();
}

// Pictures, and shapes that are only printed
bool IsPrintedOnly(const CVX_VornObject& object)
{
    return object.IsPrintable() && !object.CanBeCut() &&
           (object.GetType() == CVX_VornObjectType::Image || object.CountPoints(true) > 0);
}

// What a container shows, without the child that clips or masks the others
ObjectLinks GetMembers(const CVX_VornObject& object)
{
    ObjectLinks members = ChildrenOf(object);
    if (Clips(object))
        members.pop_back();
    return members;
}

bool HasPrintedOnly(const CVX_VornObject& object)
{
    if (!object.HasChildGeometry())
        return IsPrintedOnly(object);
    return std::ranges::any_of(GetMembers(object),
                               [](const CVX_VornObject* member) { return HasPrintedOnly(*member); });
}

// Removes all others, but for what covers them.
void KeepPrintedOnly(CVX_VornObject& object)
{
    for (CVX_VornObject* member : GetMembers(object)) {
        if (!HasPrintedOnly(*member))
            object.RemoveChild(member);
        else if (member->HasChildGeometry())
            KeepPrintedOnly(*member);
    }
}

bool IsBlack(const CVX_VornObject& object)
{
    const auto color = ValueOf(object, &CVX_VornObject::GetFillColor);
    return ValueOf(object, &CVX_VornObject::GetFillType) == FillType::Color &&
           ValueOf(object, &CVX_VornObject::GetFillOpacity) > 0.99 &&
           GetBrightness(color.red, color.green, color.blue) < 0.01;
}

// What isn't hidden wholly. None when lines or pictures have a part in it.
ShapePtr MakeMaskOutline(const ObjectLinks& members)
{
    const auto has_outline = [](const CVX_VornObject* member) { return member->HasFill() && !member->HasStroke(); };
    if (members.empty() || !std::ranges::all_of(members, has_outline))
        return nullptr;
    auto area = std::make_unique<CVX_VornObjectShape>();
    for (CVX_VornObject* member : members) {
        const ClipOperation way = IsBlack(*member) ? ClipOperation::SecondMinusFirst : ClipOperation::Union;
        area = ClipObjectPair(*member, *area, way, {.FitCurves = false});
        if (!area)
            return nullptr;
        area->SetFillType(FillType::Color);
    }
    return area;
}

// The outline of what covers a group, and what it lets through
class Frame {
public:
    Frame(CVX_VornObject& cover, ClipMode mode)
    {
        const ObjectLinks members = CollectPathBearingObjects(cover);
        if (mode == ClipMode::Mask)
            made_ = MakeMaskOutline(members);
        else if (members.size() != 1)
            made_ = members.empty() ? std::make_unique<CVX_VornObjectShape>() : UnionObjectList(members);
        outline_ = made_ || mode == ClipMode::Mask ? made_.get() : members.front();
    }

    // None when the shape lies inside
    ShapePtr Clip(CVX_VornObject& shape) const
    {
        if (!outline_ || (IsRectangle() && GetBox(*outline_).Contains(GetBox(shape))))
            return nullptr;
        const ClipOperation way = shape.HasFill() ? ClipOperation::Intersection : ClipOperation::SecondOutlineInFirst;
        const ShapePtr clipped = ClipObjectPair(*outline_, shape, way);
        auto part = std::make_unique<CVX_VornObjectShape>();
        if (clipped)
            AppendShownContours(*clipped, part->Path());
        shape.CopyToolSettingsTo(*part); // the preset may have a say in what is drawn, the object the last word
        PassOnProperties(shape, *part, CopyFill | CopyStroke);
        part->name = shape.name;
        return part;
    }

private:
    static const Bounds& GetBox(const CVX_VornObject& object) { return object.GetEffectivePath().outlineBounds; }

    bool IsRectangle() const
    {
        const auto& contours = outline_->GetEffectivePath().Subpaths();
        const Bounds& box = GetBox(*outline_);
        const auto is_corner = [&box](const CVX_VornPathPoint* point) {
            const Point at = point->Position();
            return (at.x == box.left || at.x == box.right) && (at.y == box.top || at.y == box.bottom);
        };
        return contours.size() == 1 && contours[0]->Points().size() >= 4 && contours[0]->Points().size() <= 5 &&
               std::ranges::all_of(contours[0]->Points(), is_corner);
    }

    ShapePtr made_;
    CVX_VornObject* outline_; // none lets everything through
};

// Of a copy that lies nowhere
void AppendParts(CVX_VornObject& group, ObjectLinks& out, std::vector<ObjectPtr>& owned)
{
    CVX_VornObject& cover = *group.Children().back();
    ObjectLinks members, shapes;
    for (CVX_VornObject* member : GetMembers(group))
        member->CollectCuttable(members);
    for (CVX_VornObject* member : members) {
        if (Clips(*member))
            AppendParts(*member, shapes, owned);
        else
            shapes.push_back(member);
    }
    if (!shapes.empty()) {
        const Frame frame(cover, group.GetClipMode());
        for (CVX_VornObject*& shape : shapes) {
            if (ShapePtr part = frame.Clip(*shape))
                shape = owned.emplace_back(std::move(part)).get();
        }
        std::erase_if(shapes, [](const CVX_VornObject* shape) { return !shape->CanBeCut(); });
    }
    out.insert(out.end(), shapes.begin(), shapes.end());
}

ObjectPtr CopyOntoPage(const CVX_VornObject& object)
{
    ObjectPtr copy = object.Clone();
    copy->TransformGeometry(object.GetAncestorMatrix(), StoreMatrix);
    copy->CommitTopLevel(0);
    return copy;
}

} // namespace

void AppendShownParts(CVX_VornObject& group, ObjectLinks& out, std::vector<ObjectPtr>& owned)
{
    const size_t first = out.size();
    CVX_VornObject& copy = *owned.emplace_back(CopyOntoPage(group));
    AppendParts(copy, out, owned);
    if (HasPrintedOnly(copy)) {
        CVX_VornObject* printed = out.emplace_back(owned.emplace_back(CopyOntoPage(group)).get());
        KeepPrintedOnly(*printed);
    }
    for (CVX_VornObject* part : out | std::views::drop(first)) {
        part->SetSelected(group.IsSelected(), false);
        part->order = group.order;
    }
}

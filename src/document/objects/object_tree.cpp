/*
 * Answers questions about object trees and makes small changes to them, going up by parent links
 * or down by child lists. Much of it rests on one convention: a container whose clip mode isn't
 * None uses its last child as the clip. GetClip finds that child, GetMembers leaves it out, and
 * IsPicture and Fade therefore see only real members. Group opacity builds on this too:
 * SetGroupOpacity adds a white mask in that place, and GiveOpacityToMembers removes it and
 * multiplies its opacity into the leaves.
 */
#include "document/objects/object_tree.h"

#include "document/effects/rhinestone.h"

CVX_VornObject* FindObjectById(CVX_VornObject& object, int32_t id)
{
    if (object.GetId() == id)
        return &object;
    // Depth first, with a parent before its children, so the first match in that order wins if an
    // id occurs twice.
    for (const ObjectPtr& child : object.Children()) {
        if (CVX_VornObject* found = FindObjectById(*child, id))
            return found;
    }
    return nullptr;
}

ObjectLinks ChildrenOf(const CVX_VornObject& object)
{
    // The list is a copy, but the pointers in it own nothing: they last only as long as the
    // objects do.
    ObjectLinks children;
    for (const ObjectPtr& child : object.Children())
        children.push_back(child.get());
    return children;
}

CVX_VornObject* GetClip(const CVX_VornObject& group)
{
    const bool clips = group.IsContainer() && group.GetClipMode() != ClipMode::None && !group.Children().empty();
    return clips ? group.Children().back().get() : nullptr;
}

std::span<const ObjectPtr> GetMembers(const CVX_VornObject& container)
{
    // Of four children with a clip, the first three are given. An empty container has no clip, so
    // the size never drops below 0. The span looks into the child list itself and must not be used
    // after that list has changed.
    return std::span(container.Children()).first(container.Children().size() - (GetClip(container) ? 1 : 0));
}

bool IsClip(const CVX_VornObject& object)
{
    return object.GetParent() && GetClip(*object.GetParent()) == &object;
}

CVX_VornObject* FindClippingGroup(const CVX_VornObject& object, const CVX_VornObject* within)
{
    CVX_VornObject* found = nullptr;
    // The walk doesn't stop at the first hit, so a group further out replaces one further in.
    // `within` itself isn't looked at.
    for (CVX_VornObject* group = object.GetParent(); group && group != within; group = group->GetParent()) {
        if (GetClip(*group))
            found = group;
    }
    return found;
}

CVX_VornObject* GetTopLevelObject(CVX_VornObject* object)
{
    // The object must not be null. In a tree without a root, this ends at the topmost ancestor.
    while (object->GetParent() && object->GetParent()->GetType() != CVX_VornObjectType::Root)
        object = object->GetParent();
    return object;
}

CVX_VornObject* FindFirstInOrder(const ObjectLinks& objects)
{
    if (objects.empty())
        return nullptr;
    CVX_VornObject* first = *std::ranges::min_element(objects, {}, &CVX_VornObject::order);
    const auto is_grouped = [](const CVX_VornObject& object) {
        const CVX_VornObject* parent = object.GetParent();
        return parent && parent->GetType() != CVX_VornObjectType::Folder &&
               parent->GetType() != CVX_VornObjectType::Root;
    };
    // Climbs out of nested groups, but stops directly below a layer or the root, so that the
    // result can be moved within its layer.
    while (is_grouped(*first))
        first = first->GetParent();
    return first;
}

bool InsertBehind(ObjectPtr&& object, CVX_VornObject* reference)
{
    if (!reference)
        return false;
    // The root has no parent to insert into, so its own list takes the object, at index 0.
    if (reference->GetType() == CVX_VornObjectType::Root)
        return reference->InsertChild(std::move(object), 0);
    CVX_VornObject* parent = reference->GetParent();
    // The object gets the index that the reference had, which puts it directly behind. Without a
    // parent nothing is moved, and the caller still owns the object.
    return parent && parent->InsertChild(std::move(object), parent->IndexOfChild(reference));
}

CVX_VornObject* OutermostGroup(const CVX_VornObject& object)
{
    CVX_VornObject* outermost = nullptr;
    // Layers and the root are passed over without ending the walk.
    for (CVX_VornObject* above = object.GetParent(); above; above = above->GetParent()) {
        if (above->GetType() != CVX_VornObjectType::Folder && above->GetType() != CVX_VornObjectType::Root)
            outermost = above;
    }
    return outermost;
}

// By LookPart
static constexpr const wchar_t* LookPartNames[] = {L"", L"<opacity>", L"<stroke>", L"<area>"};

void SetLookPart(CVX_VornObject& object, LookPart part)
{
    object.look_part = part;
    object.name = LookPartNames[static_cast<size_t>(part)];
}

LookPart FindLookPart(std::wstring_view name)
{
    const auto found = name.empty() ? std::end(LookPartNames) : std::ranges::find(LookPartNames, name);
    // The position in the table is the enum value, so both must keep the same order: "<stroke>" is
    // at 2, which is ColoredLine. Unknown names give None.
    return found != std::end(LookPartNames) ? static_cast<LookPart>(found - LookPartNames) : LookPart::None;
}

bool IsPicture(const CVX_VornObject& object)
{
    const std::span<const ObjectPtr> members = GetMembers(object);
    if (members.empty())
        return object.GetType() == CVX_VornObjectType::Image;
    // The clip isn't asked, so a picture clipped by a shape still counts. One member that is no
    // picture, at whatever depth, makes the whole group none.
    return std::ranges::all_of(members, [](const ObjectPtr& member) { return IsPicture(*member); });
}

ObjectPtr MakeWhiteArea(LookPart part, const Bounds& box, double opacity)
{
    auto area = std::make_unique<CVX_VornObjectShape>();
    SetLookPart(*area, part);
    area->Path().AddRectangle(box);
    area->SetFillColor(CVX_VornColor::FromColorRef(0xFFFFFF));
    area->SetFillOpacity(opacity);
    area->SetStrokeType(StrokeType::None);
    area->SetCutDrawType(CutDrawType::PrintCutPrint);
    return area;
}

void MultiplyOpacity(CVX_VornObject& object, double opacity)
{
    // The factor applies on top of what is there: 0.5 on a fill of 0.8 leaves 0.4, and calling it
    // twice with 0.5 leaves a quarter.
    object.SetFillOpacity(ValueOf(object, &CVX_VornObject::GetFillOpacity) * opacity);
    object.SetStrokeOpacity(ValueOf(object, &CVX_VornObject::GetStrokeOpacity) * opacity);
}

void SetGroupOpacity(CVX_VornObject& group, double opacity, const Bounds& area)
{
    // The mask has to be the last child, because GetClip looks for it there. Children added behind
    // it later would take its place.
    group.AddChild(MakeWhiteArea(LookPart::OpacityMask, area, opacity));
    group.SetClipMode(ClipMode::Mask);
}

static void Fade(CVX_VornObject& object, double opacity)
{
    // Containers only pass the opacity on to their leaves. Clips and masks of nested groups stay
    // as they are, so a nested mask goes on fading its own group in addition.
    if (object.IsContainer()) {
        for (const ObjectPtr& member : GetMembers(object))
            Fade(*member, opacity);
        return;
    }
    MultiplyOpacity(object, opacity);
}

void GiveOpacityToMembers(CVX_VornObject& group)
{
    const CVX_VornObject* mask = GetClip(group);
    // Other clips stay in place; only a mask that stands for opacity is taken apart.
    if (!mask || mask->look_part != LookPart::OpacityMask)
        return;
    // Read before the removal, after which the mask pointer must not be used.
    const double opacity = ValueOf(*mask, &CVX_VornObject::GetFillOpacity);
    group.RemoveChild(mask);
    for (const ObjectPtr& child : group.Children())
        Fade(*child, opacity);
}

bool HasMaskedGroup(const CVX_VornObject& object)
{
    // Goes by the mode alone, so a group set to Mask counts even without children, unlike with
    // GetClip.
    return object.GetClipMode() == ClipMode::Mask ||
           std::ranges::any_of(object.Children(), [](const ObjectPtr& child) { return HasMaskedGroup(*child); });
}

int CountObjectStones(const CVX_VornObject& object)
{
    // Containers and text give the sum of their children; stones of an effect on the container
    // itself aren't counted. Only leaves are asked for their rhinestone effect, and those without
    // one count as 0.
    if (object.HasChildGeometry() || object.GetType() == CVX_VornObjectType::Text) {
        int count = 0;
        for (const ObjectPtr& child : object.Children())
            count += CountObjectStones(*child);
        return count;
    }
    const auto* rhinestones = static_cast<const CVX_VornObjectRhinestone*>(object.GetEffectChild(RhinestonePath));
    return rhinestones ? static_cast<int>(rhinestones->stones.size()) : 0;
}

#include "operations/grouping.h"

#include "document/objects/object_tree.h"
#include "document/text/text.h"
#include "operations/path_conversion.h"

#include <algorithm>
#include <ranges>

ObjectPtr MakeGroup(const ObjectLinks& objects)
{
    if (objects.empty())
        return nullptr;
    auto group = std::make_unique<CVX_VornObjectGroup>();
    group->name = L"<group>";
    group->SetLayerColor(objects.back()->GetLayerColor());
    std::vector<ObjectPtr> members;
    for (CVX_VornObject* object : objects) // the front-most first, which is the last of many
        members.push_back(object->DetachFromParent());
    for (ObjectPtr& member : members | std::views::reverse)
        group->AddChild(std::move(member));
    return group;
}

// The letters bring their places with them.
static ObjectPtr ConvertTextToFolder(CVX_VornObjectGroupText& text)
{
    auto folder = std::make_unique<CVX_VornObjectGroupFolder>();
    folder->name = L"<Text Folder>";
    folder->SetLayerColor(text.GetLayerColor());
    for (ObjectPtr& glyph : text.DetachAllChildren()) {
        if (auto* letter = dynamic_cast<CVX_VornObjectGlyph*>(glyph.get()))
            letter->line = 1;
        auto single = CVX_VornObjectGroupText::Create(text.GetLayoutKind());
        single->SetLayerColor(text.GetLayerColor());
        single->alignment = text.alignment;
        single->line_spacing = text.line_spacing;
        single->InsertGlyph(std::move(glyph));
        folder->AddChild(std::move(single));
    }
    return folder;
}

static void Ungroup(CVX_VornObject& object, ObjectLinks& out)
{
    CVX_VornObject* parent = object.GetParent();
    auto* text = dynamic_cast<CVX_VornObjectGroupText*>(&object);
    if (!parent || !object.IsContainer() || (text && text->Children().empty()) || IsClip(object)) {
        out.push_back(&object);
        return;
    }
    if (text && (text->GetLayoutKind() == TextLayout::OnPath || text->GetLayoutKind() == TextLayout::Arched)) {
        out.push_back(CVX_VornObjectUtilsPath().ConvertObject(object, GlyphContainer::Folder));
        return;
    }
    GiveOpacityToMembers(object);
    object.CommitTopLevel(0); // or what they come to lie in would move them once more
    object.SetSelected(false, true);
    std::vector<ObjectPtr> freed;
    if (text)
        freed.push_back(ConvertTextToFolder(*text));
    else
        freed = object.DetachAllChildren();
    int place = parent->IndexOfChild(&object); // in front of it they would cover what covered them
    for (ObjectPtr& child : freed) {
        out.push_back(child.get());
        parent->InsertChild(std::move(child), place++);
    }
    parent->RemoveChild(&object);
}

ObjectLinks UngroupObjects(const ObjectLinks& objects)
{
    ObjectLinks successors;
    for (CVX_VornObject* object : objects)
        Ungroup(*object, successors);
    return successors;
}

// Clipping

static const wchar_t* DefaultNameOf(ClipMode mode)
{
    return mode == ClipMode::Path ? L"<ClipPath>" : L"<ClipMask>";
}

static CVX_VornObject* GroupInPlace(ObjectLinks objects)
{
    std::ranges::stable_sort(objects, {}, &CVX_VornObject::order);
    CVX_VornObject* parent = objects.front()->GetParent();
    if (!parent)
        return nullptr;
    objects.front()->CommitTopLevel(0);
    const int index = parent->IndexOfChild(objects.front());
    auto group = std::make_unique<CVX_VornObjectGroup>();
    CVX_VornObject* placed = group.get();
    group->SetLayerColor(objects.front()->GetLayerColor());
    for (CVX_VornObject* object : objects)
        group->AddChild(object->DetachFromParent());
    parent->InsertChild(std::move(group), index);
    return placed;
}

static CVX_VornObject* MakeClipGroup(const ObjectLinks& objects, ClipMode mode)
{
    CVX_VornObject* group = nullptr;
    if (objects.size() > 1)
        group = GroupInPlace(objects);
    else if (!objects.empty() && objects[0]->GetType() == CVX_VornObjectType::Group &&
             objects[0]->Children().size() > 1)
        group = objects[0];
    if (group) {
        group->SetClipMode(mode);
        group->name = DefaultNameOf(mode);
        group->MarkModified();
    }
    return group;
}

CVX_VornObject* MakeClipPathGroup(const ObjectLinks& objects)
{
    return MakeClipGroup(objects, ClipMode::Path);
}

CVX_VornObject* MakeClipMaskGroup(const ObjectLinks& objects)
{
    return MakeClipGroup(objects, ClipMode::Mask);
}

bool ReleaseClipGroups(const ObjectLinks& objects)
{
    bool any = false;
    for (CVX_VornObject* object : objects) {
        if (!GetClip(*object))
            continue;
        if (object->name == DefaultNameOf(object->GetClipMode()))
            object->name = L"<Group>";
        GiveOpacityToMembers(*object);
        object->SetClipMode(ClipMode::None);
        object->MarkModified();
        any = true;
    }
    return any;
}

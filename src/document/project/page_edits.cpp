// How objects come onto a page, leave it and move within it.
#include "document/objects/group_path.h"
#include "document/objects/object_operations.h"
#include "document/objects/object_tree.h"
#include "document/project/project.h"
#include "document/text/font_library.h"
#include "document/text/glyph_attributes.h"
#include "document/text/text.h"
#include "geometry/contour_probe.h"

#include <array>

// Adding

static constexpr std::array<uint32_t, 17> LayerColors = {
    0x4B19E6, 0x4BB43C, 0xC88200, 0x3082F5, 0xB41E91, 0xC8C846, 0xE632F0, 0x1EC8A0, 0x808000,
    0x286EAA, 0x000080, 0x008080, 0x800000, 0x00A0DC, 0xC85A5A, 0x785AC8, 0x6E6E6E,
};

void CVX_VornPage::TakeNextColor(CVX_VornObject& object)
{
    object.SetLayerColor(CVX_VornColor::FromColorRef(LayerColors[layer_color_index_]));
    layer_color_index_ = (layer_color_index_ + 1) % LayerColors.size();
}

bool CVX_VornPage::AddObject(ObjectPtr&& object, bool with_next_color, CVX_UndoRecorder* undo)
{
    if (!object)
        return false;
    if (object->GetType() == CVX_VornObjectType::Glyph)
        return AddGlyph(std::move(object), with_next_color, undo);
    CVX_VornObject& added = *object;
    if (!root_->AddChild(std::move(object)))
        return false;
    if (with_next_color)
        TakeNextColor(added);
    if (undo)
        undo->ObjectAdded(added);
    return true;
}

bool CVX_VornPage::DuplicateObject(CVX_VornObject* object, CVX_UndoRecorder* undo)
{
    if (!object) {
        selection.TakeTextsAlong();
        const ObjectLinks selected = selection.ObjectsInOrder(); // copies lie over each other as these do
        return std::ranges::all_of(selected, [&](CVX_VornObject* each) { return DuplicateObject(each, undo); });
    }
    CVX_VornObject* parent = object->GetParent();
    if (!parent || object->GetPage() != this)
        return false;
    ObjectPtr copy = object->Clone();
    CVX_VornObject& added = *copy;
    if (!parent->InsertChild(std::move(copy), static_cast<int>(GetMembers(*parent).size())))
        return false;
    added.RebuildEffects();
    if (undo)
        undo->ObjectAdded(added);
    return true;
}

static bool TakesGroups(const CVX_VornObject& parent)
{
    const CVX_VornObject* clip = GetClip(parent);
    return parent.GetType() == CVX_VornObjectType::Folder ||
           (parent.GetType() == CVX_VornObjectType::Group && !(clip && clip->IsSelected()));
}

// The group comes to lie where its front-most member lay, and its members as they did: the page looks the same.
bool CVX_VornPage::GroupSelection()
{
    if (selection.IsEmpty())
        return false;
    selection.TakeTextsAlong();
    selection.SortByOrder();
    const ObjectLinks objects(selection.Objects().rbegin(), selection.Objects().rend());
    std::set<CVX_VornObject*> left;
    for (const CVX_VornObject* object : objects)
        left.insert(object->GetParent());
    CVX_VornObject* parent = left.size() == 1 && TakesGroups(**left.begin()) ? *left.begin() : root_.get();
    const CVX_VornObject* front = objects.front();
    while (front->GetParent() != parent)
        front = front->GetParent();
    int place = 0; // among those that stay
    for (int i = 0; i <= parent->IndexOfChild(front); i++)
        place += !selection.Contains(parent->Children()[i].get());

    objects.front()->CommitTopLevel(0); // or what the group comes to lie in would move it once more
    selection.Clear();
    ObjectPtr group = ObjectOperations.MakeGroup(objects);
    CVX_VornObject* added = group.get();
    if (!parent->InsertChild(std::move(group), place))
        return false;
    std::erase_if(left, [](const CVX_VornObject* emptied) { return !emptied->Children().empty(); });
    for (CVX_VornObject* emptied : left)
        DeleteObject(emptied, nullptr, nullptr);
    selection.SelectOnly(added);
    return true;
}

// Deleting

bool CVX_VornPage::DeleteObject(CVX_VornObject* object, CVX_VornFontLibrary* fonts, CVX_UndoRecorder* undo)
{
    if (!object || !object->GetParent() || object->GetPage() != this)
        return false;
    object = WithItsText(object);
    CVX_VornObject* parent = object->GetParent();
    selection.RemoveWithAllBelow(*object);
    project_.tool_state.ForgetObject(*object);
    if (fonts)
        fonts->UnregisterObjectFonts(*object);
    auto* text = dynamic_cast<CVX_VornObjectGroupText*>(parent);
    if (text && object->GetType() == CVX_VornObjectType::Glyph) {
        text->SetCaret(text->IndexOfChild(object));
        text->DeleteAtCaret(CVX_VornObjectGroupText::Delete::After, undo); // the other letters close up
    } else if (undo) {
        if (IsClip(*object)) {
            undo->AppearanceChanges(*parent);
            parent->SetClipMode(ClipMode::None);
        }
        undo->DeleteObject(*object);
    } else {
        parent->RemoveChild(object);
    }
    if (text)
        DeleteEmptyContainers(*text, EmptyTexts, undo);
    else if (parent->HasChildGeometry() && parent->Children().empty())
        DeleteObject(parent, fonts, undo);
    return true;
}

namespace {

class Survivors : public CVX_ObjectObserver {
public:
    explicit Survivors(const ObjectLinks& objects) : objects_(objects.begin(), objects.end()) {}
    void OnObjectDeleted(const CVX_VornObject& object) override { objects_.erase(&object); }

    // Else it is deleted, or the undo history has it.
    bool IsOnPage(CVX_VornObject* object) const
    {
        return objects_.contains(object) && GetTopLevelObject(object)->GetParent();
    }

private:
    std::unordered_set<const CVX_VornObject*> objects_;
};

// Deletes the objects one after the other, but for those that went with others. Returns how many it deleted.
template<class Delete>
int DeleteEach(const ObjectLinks& objects, Delete delete_object)
{
    const Survivors survivors(objects);
    int count = 0;
    for (CVX_VornObject* object : objects) {
        if (!survivors.IsOnPage(object))
            continue;
        delete_object(*object);
        ++count;
    }
    return count;
}

} // namespace

void CVX_VornPage::DeleteSelected(CVX_VornFontLibrary* fonts, CVX_UndoRecorder* undo)
{
    const ObjectLinks objects = selection.Objects();
    selection.Clear();
    selection.nodes.RemoveObjects(objects);
    DeleteEach(objects, [&](CVX_VornObject& object) { DeleteObject(&object, fonts, undo); });
}

static bool IsEmptyContainer(const CVX_VornObject& object, EmptyContainerFlags flags)
{
    if (!object.Children().empty())
        return false;
    switch (object.GetType()) {
    case CVX_VornObjectType::Group: return flags.Has(EmptyGroups);
    case CVX_VornObjectType::Folder: return flags.Has(EmptyFolders);
    case CVX_VornObjectType::Text: return flags.Has(EmptyTexts);
    default: return false;
    }
}

static void CollectEmptyContainers(CVX_VornObject& object, EmptyContainerFlags flags, ObjectLinks& out)
{
    if (IsEmptyContainer(object, flags))
        out.push_back(&object);
    for (const ObjectPtr& child : object.Children())
        CollectEmptyContainers(*child, flags, out);
}

int CVX_VornPage::DeleteEmptyContainers(CVX_VornObject& object, EmptyContainerFlags flags, CVX_UndoRecorder* undo)
{
    ObjectLinks containers;
    CollectEmptyContainers(object, flags, containers);
    return DeleteEach(containers, [&](CVX_VornObject& container) {
        auto* group = dynamic_cast<CVX_VornObjectGroupPath*>(container.GetParent());
        if (group && group->GetTextChild() == &container)
            ReplaceByPath(*group, undo);
        else
            DeleteObject(&container, nullptr, undo);
    });
}

// The text on the path is gone: the path becomes a shape again, which is drawn and cut.
void CVX_VornPage::ReplaceByPath(CVX_VornObjectGroupPath& group, CVX_UndoRecorder* undo)
{
    CVX_VornObject& parent = *group.GetParent();
    ObjectPtr path = group.GetSourceChild()->Clone();
    path->TransformGeometry(group.GetMatrix(), StoreMatrix);
    CVX_VornObject& added = *path;
    parent.InsertChild(std::move(path), parent.IndexOfChild(&group));
    if (undo)
        undo->ObjectAdded(added);
    DeleteObject(&group, nullptr, undo);
}

// Moving

bool CVX_VornPage::MoveObjects(CVX_VornObject* target, const CVX_VornObject* anchor)
{
    if (!target)
        return false;
    ObjectLinks moved;
    for (CVX_VornObject* object : selection.ObjectsInOrder()) {
        if (object != target && !object->ContainsObjectBelow(target) &&
            object != GetClip(*target)) // that one stays last
            moved.push_back(object);
    }
    // What comes into a turned group would turn with it.
    if (std::ranges::any_of(moved, [&](const CVX_VornObject* object) { return object->GetParent() != target; }))
        target->CommitTopLevel(0);
    // The anchor may move as well: then what stays before it counts.
    int index = 0;
    for (int i = anchor ? target->IndexOfChild(anchor) : -1; i >= 0; --i)
        index += !selection.Contains(target->GetChild(i));

    std::vector<ObjectPtr> detached;
    std::set<CVX_VornObject*> left;
    for (CVX_VornObject* object : moved) {
        left.insert(object->GetParent());
        detached.push_back(object->GetParent() == target ? target->TakeChild(object) : object->DetachFromParent());
    }
    index = std::min(index, static_cast<int>(GetMembers(*target).size()));
    for (ObjectPtr& object : detached)
        target->InsertChild(std::move(object), index++);
    for (CVX_VornObject* above = target; above; above = above->GetParent()) {
        if (selection.Contains(above))
            selection.RemoveObjectsBelow(*above);
    }
    // A folder that was made empty waits for its first layer.
    std::erase_if(
        left, [this](const CVX_VornObject* parent) { return parent == root_.get() || !parent->Children().empty(); });
    for (CVX_VornObject* emptied : left)
        emptied->DetachFromParent();
    return true;
}

// The eraser

static constexpr int32_t InFrontOfAll = 9'999'999;

// Pictures can't be cut, nor what the user can't see or may not change.
static bool CanBeErased(const CVX_VornObject& object)
{
    return object.IsVisible() && !object.IsLocked() && !IsPicture(object);
}

static bool Touches(const CVX_VornObject& object, const ContourProbe& contour)
{
    if (!object.GetBounds().Overlaps(contour.GetBox()))
        return false;
    if (!object.Children().empty())
        return std::ranges::any_of(GetMembers(object),
                                   [&](const ObjectPtr& child) { return Touches(*child, contour); });
    return std::ranges::any_of(object.GetOutlinePath().Subpaths(), [&](const auto& own) {
        return own->nestingRole != NestingRole::Inner && contour.Meets(*own);
    });
}

// Texts count as one object, or their letters could no longer be edited together.
static void CollectTouched(CVX_VornObject& object, const ContourProbe& contour, ObjectLinks& out)
{
    if (!CanBeErased(object) || !Touches(object, contour))
        return;
    if (!object.HasChildGeometry())
        out.push_back(&object);
    for (const ObjectPtr& child : GetMembers(object)) {
        if (object.HasChildGeometry())
            CollectTouched(*child, contour, out);
    }
}

int CVX_VornPage::EraseWithOutline(CVX_VornObject& outline, bool keep_closed, CVX_UndoRecorder* undo)
{
    if (outline.Path().Subpaths().empty())
        return 0;
    const ContourProbe contour(*outline.Path().Subpaths().front());
    ObjectLinks touched;
    std::vector<int32_t> containers; // by their ids: one that is erased as a whole goes
    for (const ObjectPtr& layer : root_->Children()) {
        const size_t before = touched.size();
        CollectTouched(*layer, contour, touched);
        if (touched.size() > before && layer->HasChildGeometry())
            containers.push_back(layer->GetId());
    }
    if (touched.empty())
        return 0;
    NumberObjects();
    outline.order = InFrontOfAll;
    const int changed = ObjectOperations.SubtractFromOthers(outline, touched, keep_closed, undo);
    for (const int32_t id : containers) {
        if (CVX_VornObject* container = root_->FindChildById(id))
            DeleteEmptyContainers(*container, EmptyGroups | EmptyFolders, undo);
    }
    return changed;
}

static CVX_VornObject* FindFrontTouched(CVX_VornObject& object, const ContourProbe& contour)
{
    if (!CanBeErased(object) || !object.GetBounds().Overlaps(contour.GetBox()))
        return nullptr;
    if (object.GetType() != CVX_VornObjectType::Folder)
        return Touches(object, contour) ? &object : nullptr;
    for (size_t i = object.Children().size(); i-- > 0;) {
        if (CVX_VornObject* found = FindFrontTouched(*object.Children()[i], contour))
            return found;
    }
    return nullptr;
}

int CVX_VornPage::UniteWithOutline(ObjectPtr&& outline)
{
    if (!outline || outline->Path().Subpaths().empty())
        return 0;
    const ContourProbe contour(*outline->Path().Subpaths().front());
    for (const ObjectPtr& layer : root_->Children()) {
        if (CVX_VornObject* object = FindFrontTouched(*layer, contour)) {
            NumberObjects();
            outline->order = InFrontOfAll;
            return ObjectOperations.Unite(*object, std::move(outline));
        }
    }
    return 0;
}

// Texts

// Into the text that is selected, whatever its layout, or into a new one.
bool CVX_VornPage::AddGlyph(ObjectPtr&& glyph, bool with_next_color, CVX_UndoRecorder* undo)
{
    CVX_VornObject& added = *glyph;
    if (CVX_VornObjectGroupText* text = selection.GetSingleText()) {
        text->InsertGlyphAtCaret(std::move(glyph), undo);
        text->editing = true;
        if (undo)
            undo->GlyphAdded(added);
        return true;
    }
    const TextLayout layout = static_cast<CVX_VornObjectGlyph&>(added).layout_kind;
    ObjectPtr created = CVX_VornObjectGroupText::Create(layout == TextLayout::OnPath ? TextLayout::Horizontal : layout);
    auto& text = static_cast<CVX_VornObjectGroupText&>(*created);
    text.alignment = CurrentGlyphAttributes.alignment;
    AddObject(std::move(created), with_next_color, undo);
    text.InsertGlyphAtCaret(std::move(glyph), undo);
    text.editing = true;
    selection.SelectOnly(&text);
    return true;
}

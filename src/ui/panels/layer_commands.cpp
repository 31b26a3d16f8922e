/*
 * Carries out the layer commands: adding, duplicating and removing layers, and changing their
 * name, colour, visibility and lock. Each change runs inside an EditScope, which supplies page,
 * selection and undo record; if the scope can't be opened, the command does nothing. Commands that
 * change attributes add an undo item for an object before they touch it, and afterwards drop from
 * the selection what has become hidden or locked. The commands for all layers go through
 * ChangeAllLayers to ChangeLabels, while the dialog keeps the user's choices in optionals until it
 * is confirmed.
 */
#include "ui/panels/layer_commands.h"

#include "document/objects/object_tree.h"
#include "foundation/language.h"
#include "resources/dialogs/panels.h"
#include "resources/strings/panels.h"
#include "ui/panels/swatch.h"
#include "ui/toolkit/controls/edit_box.h"
#include "ui/workspace/edit_scope.h"
#include "ui/workspace/workspace.h"
#include "undo/project_action.h"
#include "undo/undo_items.h"

#include <algorithm>

namespace {

namespace item = dialog::layer_properties;

void DeselectUnreachable(CVX_VornSelection& selection)
{
    selection.KeepOnly([](const CVX_VornObject& object) { return object.IsVisible() && !object.IsLocked(); });
}

// Of several objects it shows what they have in common, and changes only what the user has changed.
class CVX_VornLayerPropertiesDialog : public CVX_Dialog {
public:
    CVX_VornLayerPropertiesDialog(CVX_VornWorkspaceUI& workspace, ObjectLinks objects)
        : workspace_(workspace), objects_(std::move(objects))
    {
    }

private:
    void BindControls() override
    {
        name_.Attach(item::Name, *this);
        show_.Attach(item::Show, *this);
        lock_.Attach(item::Lock, *this);
        swatch_.Attach(item::Color, *this);
        swatch_.on_press = [this] {
            // Without a pick color_ stays empty, and the objects keep their own colours.
            if (const std::optional<CVX_VornColor> picked = swatch_.Pick())
                swatch_.ShowColor(*(color_ = picked));
        };
    }

    void DataToControls() override
    {
        // The first object supplies the values shown, and the others are compared with it. The
        // list may not be empty, which ShowLayerProperties sees to.
        const CVX_VornObject& first = *objects_.front();
        const auto show_state = [&](CVX_ControlCheckBox& box, bool (CVX_VornObject::*state)() const) {
            box.SetChecked((first.*state)());
            if (std::ranges::any_of(objects_, [&](auto* object) { return (object->*state)() != (first.*state)(); }))
                box.SetMixed();
        };
        show_state(show_, &CVX_VornObject::IsVisible);
        show_state(lock_, &CVX_VornObject::IsLocked);
        swatch_.ShowColor(first.GetLayerColor(), std::ranges::any_of(objects_, [&](const CVX_VornObject* object) {
                              return !object->GetLayerColor().Equals(first.GetLayerColor());
                          }));
        // A name applies to one object alone, so with several the field is disabled and doesn't
        // get the focus.
        if (objects_.size() > 1) {
            name_.SetTextById(text::Mixed);
            name_.Enable(false);
            return;
        }
        name_.SetText(TranslateName(first.name.ToStdString()));
        name_.Focus();
    }

    bool OnCommand(ItemId id, Notice notice) override
    {
        // Just a click fills visible_ or locked_. A mixed box that is left alone therefore leaves
        // each object's state as it is.
        CVX_ControlCheckBox* box = id == item::Show ? &show_ : id == item::Lock ? &lock_ : nullptr;
        if (!box || notice != Notice::Clicked)
            return CVX_Dialog::OnCommand(id, notice);
        if (box->IsMixed()) // the user can't choose that
            box->SetChecked(false);
        (box == &show_ ? visible_ : locked_) = box->IsChecked();
        return true;
    }

    bool ControlsToData() override
    {
        constexpr size_t longest_name = 511;
        EditScope edit{workspace_, text::LayerProperties, Record::Items};
        if (!edit)
            return false;
        const bool single = objects_.size() == 1;
        for (CVX_VornObject* object : objects_) {
            // The item is made before the object changes. The name is included just for a single
            // object, the one case in which it can be edited.
            edit.Action()->AddItem(std::make_unique<CVX_UndoActionItem_Vorn_EditObjectLayerAttributes>(
                *object, single ? LayerAttributes::All : LayerAttributes::AllButName));
            // The field showed the translated name, so it is compared with the translation.
            // Otherwise pressing OK on an untouched field would replace the stored name with its
            // translation.
            if (single && name_.GetText() != TranslateName(object->name.ToStdString())) {
                // Names are cut to 511 characters.
                object->name = name_.GetText().substr(0, longest_name).c_str();
                edit.MarkChanged();
            }
            if (color_)
                object->SetLayerColor(*color_);
            if (visible_)
                object->SetVisible(*visible_);
            if (locked_)
                object->SetLocked(*locked_);
        }
        DeselectUnreachable(edit.Selection());
        return true;
    }

    CVX_VornWorkspaceUI& workspace_;
    const ObjectLinks objects_;
    CVX_ControlEditBox name_;
    CVX_ControlCheckBox show_, lock_;
    SwatchButton swatch_;
    // Empty as long as the user hasn't touched the control; the same goes for the two below.
    std::optional<CVX_VornColor> color_;
    std::optional<bool> visible_, locked_;
};

// Goes through the whole tree and gathers folders without children. A folder that holds nothing
// but an empty folder isn't empty itself, so just the inner one is listed.
void CollectEmptyFolders(const CVX_VornObject& container, ObjectLinks& folders)
{
    for (const ObjectPtr& child : container.Children()) {
        if (child->GetType() == CVX_VornObjectType::Folder && child->Children().empty())
            folders.push_back(child.get());
        CollectEmptyFolders(*child, folders);
    }
}

void ChangeAllLayers(CVX_VornWorkspaceUI& workspace, TextId name, const std::function<void(CVX_VornObject&)>& change)
{
    workspace.NotifyTools();
    // This covers the objects directly below the page's root, not those nested in them. Without a
    // current page nothing happens.
    if (CVX_VornPage* page = workspace.GetCurrentPage())
        ChangeLabels(workspace, name, ChildrenOf(page->Root()), change);
}

} // namespace

void AddLayerFolder(CVX_VornWorkspaceUI& workspace)
{
    if (EditScope edit{workspace, text::AddLayerFolder, Record::Items}) {
        ObjectPtr folder = std::make_unique<CVX_VornObjectGroupFolder>();
        // The name is stored as text in the language the program has at this moment.
        folder->name = ProgramText(text::Folder).c_str();
        edit.Page().AddObject(std::move(folder), false, edit.Undo());
    }
}

void DuplicateLayer(CVX_VornWorkspaceUI& workspace)
{
    if (EditScope edit{workspace, text::DuplicateLayer, Record::Items}) {
        edit.Page().DuplicateObject(nullptr, edit.Undo());
        edit.MarkChanged();
    }
}

void RemoveEmptyLayers(CVX_VornWorkspaceUI& workspace)
{
    EditScope edit{workspace, text::RemoveEmptyLayers, Record::Items};
    if (!edit)
        return;
    // The folders are gathered first and deleted afterwards, since deleting during the walk would
    // change the lists of children it goes through.
    ObjectLinks folders;
    CollectEmptyFolders(edit.Page().Root(), folders);
    for (CVX_VornObject* folder : folders) {
        // The folder has to leave the selection while it still exists on the page.
        edit.Selection().RemoveWithAllBelow(*folder);
        edit.Undo()->DeleteObject(*folder); // the page's own deleting would take folders along that become empty
        edit.MarkChanged();
    }
}

void ShowLayerProperties(CVX_VornWorkspaceUI& workspace, CVX_VornObject* object)
{
    const CVX_VornSelection* selection = workspace.GetSelection();
    // A given object takes precedence over the selection, which may then be empty. With neither
    // there is nothing to show, and no dialog opens.
    if (selection && (object || !selection->IsEmpty()))
        CVX_VornLayerPropertiesDialog(workspace, object ? ObjectLinks{object} : selection->Objects())
            .DoModal(dialog::layer_properties::Template, workspace);
}

void ChangeLabels(CVX_VornWorkspaceUI& workspace, TextId name, const ObjectLinks& objects,
                  const std::function<void(CVX_VornObject&)>& change)
{
    EditScope edit{workspace, name, Record::Items};
    if (!edit)
        return;
    for (CVX_VornObject* object : objects) {
        // The undo item leaves out the name, so change may alter visibility, lock or colour, but
        // not the name.
        edit.Action()->AddItem(
            std::make_unique<CVX_UndoActionItem_Vorn_EditObjectLayerAttributes>(*object, LayerAttributes::AllButName));
        change(*object);
    }
    // One pass at the end is enough, as it tests each selected object by its new state.
    DeselectUnreachable(edit.Selection());
}

void ShowAllLayers(CVX_VornWorkspaceUI& workspace, bool show)
{
    // Hiding also takes the hidden objects out of the selection; showing them again doesn't put
    // them back.
    ChangeAllLayers(workspace, show ? text::ShowStep : text::HideStep,
                    [show](CVX_VornObject& layer) { layer.SetVisible(show); });
}

void ToggleAllLayersVisible(CVX_VornWorkspaceUI& workspace)
{
    // Each object is flipped by itself, so visible, hidden, visible becomes hidden, visible,
    // hidden. The undo step has the same name whichever way they go.
    ChangeAllLayers(workspace, text::HideStep, &CVX_VornObject::ToggleVisible);
}

void LockAllLayers(CVX_VornWorkspaceUI& workspace, bool lock)
{
    // Locked objects leave the selection as hidden ones do.
    ChangeAllLayers(workspace, lock ? text::LockStep : text::UnlockStep,
                    [lock](CVX_VornObject& layer) { layer.SetLocked(lock); });
}

void ToggleAllLayersLocked(CVX_VornWorkspaceUI& workspace)
{
    // As with visibility, a mixture stays a mixture: what was locked is unlocked, and the rest is
    // locked and deselected.
    ChangeAllLayers(workspace, text::LockStep, &CVX_VornObject::ToggleLocked);
}

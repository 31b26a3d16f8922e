#include "document/objects/object_tree.h"
#include "foundation/settings/preferences.h"
#include "operations/grouping.h"
#include "resources/texts.h"
#include "ui/design_dialogs/objects/object_dialogs.h"
#include "ui/main_window/main_window.h"
#include "ui/panels/layer_commands.h"
#include "ui/workspace/edit_scope.h"

#include <algorithm>

namespace {

// ---- Transforms ----

template<void (CVX_VornSelection::*flip)(double x, double y), TextId name_id>
void OnFlip(MainWindow& window)
{
    EditScope edit{window, name_id, Record::Transforms};
    double x = 0, y = 0;
    edit.Selection().GetCenter(x, y);
    (edit.Selection().*flip)(x, y);
}

// What the cutter reaches of the material, which lies at the edge where the mat goes in.
Bounds GetAutoFitArea(const CVX_VornProject& project)
{
    constexpr double inset = 0.0625;
    double mat_width = 0, mat_height = 0, material_width = 0, material_height = 0;
    project.GetDisplayedMatSize(mat_width, mat_height);
    project.GetMaterialSizeInches(material_width, material_height);
    const Bounds cut = project.GetDisplayedCutArea();
    Bounds area{cut.left + inset, cut.top + inset, cut.right - inset, cut.bottom - inset};
    if (area.right - area.left > material_width)
        area.right -= mat_width - material_width;
    if (area.bottom - area.top > material_height) {
        if (project.mat_orientation == MatOrientation::Vertical)
            area.bottom -= mat_height - material_height;
        else
            area.top += mat_height - material_height;
    }
    return area;
}

void OnAutoFit(MainWindow& window)
{
    const Bounds area = GetAutoFitArea(*window.GetCurrentProject());
    if (area.right <= area.left || area.bottom <= area.top)
        return;
    EditScope edit{window, text::AutoFit, Record::Transforms};
    edit.Selection().Resize(area.right - area.left, area.bottom - area.top, false, GetPreferences().scale_stroke);
    edit.Selection().MoveTo(area.left, area.top);
}

// ---- Stacking order ----

enum Way { Backward = -1, Forward = 1 };

// Whether only selected objects lie beyond it, which it would have to pass
bool IsAtEnd(const CVX_VornObject& object, Way way, const CVX_VornSelection& selection)
{
    const std::vector<ObjectPtr>& siblings = object.GetParent()->Children();
    for (ptrdiff_t i = way == Forward ? std::ssize(siblings) - 1 : 0; siblings[i].get() != &object; i -= way) {
        if (!selection.Contains(siblings[i].get()))
            return false;
    }
    return true;
}

// The selected objects keep their order among themselves, which depends on the one that moves first.
template<void (CVX_VornObject::*move)(), Way way, bool front_first, TextId name_id>
void Restack(MainWindow& window)
{
    window.NotifyTools();
    EditScope edit{window, name_id, Record::Page};
    edit.Page().NumberObjects();
    ObjectLinks objects = edit.Selection().Objects();
    std::ranges::sort(objects, {},
                      [](const CVX_VornObject* object) { return front_first ? -object->order : object->order; });
    const auto stays = [&](const CVX_VornObject* object) { return IsAtEnd(*object, way, edit.Selection()); };
    if (std::ranges::all_of(objects, stays))
        return;
    if (front_first == (way == Forward)) // by one place
        std::erase_if(objects, stays);
    for (CVX_VornObject* object : objects)
        (object->*move)();
}

constexpr auto OnBringToFront = Restack<&CVX_VornObject::BringToFront, Forward, false, text::SendToFront>;
constexpr auto OnBringForward = Restack<&CVX_VornObject::BringForward, Forward, true, text::SendForward>;
constexpr auto OnSendBackward = Restack<&CVX_VornObject::SendBackward, Backward, false, text::SendBackward>;
constexpr auto OnSendToBack = Restack<&CVX_VornObject::SendToBack, Backward, true, text::SendToBack>;

// ---- Lining up and spreading ----

enum DistributeTo : int32_t { ToPage, ToSelection, ToSelectionBelow };

Bounds InUserUnits(const Bounds& bounds)
{
    constexpr double K = InternalUnitsFactor;
    return {bounds.left / K, bounds.top / K, bounds.right / K, bounds.bottom / K};
}

template<void (CVX_VornSelection::*... align)(const Bounds&)>
void Align(MainWindow& window)
{
    EditScope edit{window, text::MoveObject, Record::Transforms};
    const Bounds reference = InUserUnits(edit.Selection().GetBounds());
    ((edit.Selection().*align)(reference), ...);
}

template<void (CVX_VornSelection::*distribute)(const Bounds&, bool leave_out)>
void Distribute(MainWindow& window)
{
    EditScope edit{window, text::MoveObject, Record::Transforms};
    const bool to_lowest = GetPreferences().distribute_to == ToSelectionBelow;
    if (to_lowest)
        edit.Selection().SortByOrder();
    Bounds reference;
    if (GetPreferences().distribute_to == ToPage)
        window.GetCurrentProject()->GetDisplayedMatSize(reference.right, reference.bottom);
    else
        reference = InUserUnits(edit.Selection().GetBounds(to_lowest));
    (edit.Selection().*distribute)(reference, to_lowest);
}

// An item that chooses one value of a preference, and is ticked while it has it.
template<auto preference, auto value>
constexpr Command Choice(int id, when::Condition enabled)
{
    const auto choose = [](MainWindow& window) {
        GetPreferences().*preference = value;
        window.Notify(Change::Switches);
    };
    return {id, choose, enabled, [](const CommandState&) { return GetPreferences().*preference == value; }};
}

// ---- Groups ----

void OnGroup(MainWindow& window)
{
    window.NotifyTools();
    EditScope edit{window, text::Group, Record::Page};
    edit.Page().GroupSelection();
}

void OnUngroup(MainWindow& window)
{
    window.NotifyTools();
    EditScope edit{window, text::Ungroup, Record::Page};
    for (CVX_VornObject* member : UngroupObjects(window.TakeSelection()))
        edit.Selection().AddObject(member);
}

template<CVX_VornObject* (*make)(const ObjectLinks&)>
void SetClip(MainWindow& window)
{
    window.NotifyTools();
    EditScope edit{window, text::Group, Record::Page};
    edit.Selection().SortByOrder();
    CVX_VornObject* group = make(window.TakeSelection());
    if (!group)
        return edit.Discard();
    edit.Selection().AddObject(group);
    edit.MarkChanged();
}

void OnReleaseClip(MainWindow& window)
{
    EditScope edit{window, text::Group, Record::Page};
    edit.Selection().SortByOrder();
    if (ReleaseClipGroups(edit.Selection().Objects()))
        edit.MarkChanged();
    else
        edit.Discard();
}

void OnRemoveEffects(MainWindow& window)
{
    EditScope edit{window, text::RemoveEffects};
    edit.Selection().AddAppearanceUndoItems(*edit.Undo());
    for (CVX_VornObject* object : edit.Selection().Objects())
        object->RemoveEffects(RemoveAllEffects);
}

// ---- Hiding and locking ----

template<void (CVX_VornObject::*set)(bool), bool value, TextId name_id>
void SetForSelected(MainWindow& window)
{
    window.NotifyTools();
    ChangeLabels(window, name_id, window.GetSelection()->Objects(),
                 [](CVX_VornObject& object) { (object.*set)(value); });
}

template<void (CVX_VornObject::*set)(bool), bool value, TextId name_id>
void SetForAll(MainWindow& window)
{
    window.NotifyTools();
    ChangeLabels(window, name_id, ChildrenOf(window.GetCurrentPage()->Root()),
                 [](CVX_VornObject& layer) { (layer.*set)(value); });
}

constexpr auto OnHide = SetForSelected<&CVX_VornObject::SetVisible, false, text::HideStep>;
constexpr auto OnLock = SetForSelected<&CVX_VornObject::SetLocked, true, text::LockStep>;
constexpr auto OnHideAll = SetForAll<&CVX_VornObject::SetVisible, false, text::HideStep>;
constexpr auto OnShowAll = SetForAll<&CVX_VornObject::SetVisible, true, text::ShowStep>;
constexpr auto OnLockAll = SetForAll<&CVX_VornObject::SetLocked, true, text::LockStep>;
constexpr auto OnUnlockAll = SetForAll<&CVX_VornObject::SetLocked, false, text::UnlockStep>;

using S = CVX_VornSelection;
using P = PreferenceValues;
constexpr Command commands[] = {
    {command::Move, Open<OnMoveObjects>},
    {command::Rotate, Open<OnRotateObjects>},
    {command::Scale, Open<OnScaleObjects>},
    {command::Duplicate, Open<OnDuplicate>, when::Selected},
    {command::DuplicateRotated, Open<OnDuplicateRotated>, when::Selected},

    {command::FlipHorizontal, OnFlip<&S::FlipHorizontal, text::FlipHorizontalStep>},
    {command::FlipVertical, OnFlip<&S::FlipVertical, text::FlipVerticalStep>},
    {command::AutoFit, OnAutoFit},

    {command::BringToFront, OnBringToFront},
    {command::BringForward, OnBringForward},
    {command::SendBackward, OnSendBackward},
    {command::SendToBack, OnSendToBack},

    Choice<&P::align_to_page, true>(command::AlignToPage, when::Selected),
    Choice<&P::align_to_page, false>(command::AlignToSelection, when::Selected),
    {command::AlignLeft, Align<&S::AlignLeft>, when::Selected},
    {command::AlignRight, Align<&S::AlignRight>, when::Selected},
    {command::AlignTop, Align<&S::AlignTop>, when::Selected},
    {command::AlignBottom, Align<&S::AlignBottom>, when::Selected},
    {command::AlignCenters, Align<&S::AlignHorizontalCenter, &S::AlignVerticalCenter>, when::Selected},
    {command::AlignHorizontalCenter, Align<&S::AlignHorizontalCenter>, when::Selected},
    {command::AlignVerticalCenter, Align<&S::AlignVerticalCenter>, when::Selected},

    Choice<&P::distribute_to, ToPage>(command::DistributeToPage, when::TwoOrMore),
    Choice<&P::distribute_to, ToSelection>(command::DistributeToSelection, when::TwoOrMore),
    Choice<&P::distribute_to, ToSelectionBelow>(command::DistributeToSelectionBelow, when::TwoOrMore),
    {command::DistributeLeft, Distribute<&S::DistributeLeft>, when::TwoOrMore},
    {command::DistributeCenterHorizontally, Distribute<&S::DistributeCenterHorizontally>, when::TwoOrMore},
    {command::DistributeRight, Distribute<&S::DistributeRight>, when::TwoOrMore},
    {command::DistributeSpaceHorizontally, Distribute<&S::DistributeSpaceHorizontally>, when::TwoOrMore},
    {command::DistributeTop, Distribute<&S::DistributeTop>, when::TwoOrMore},
    {command::DistributeCenterVertically, Distribute<&S::DistributeCenterVertically>, when::TwoOrMore},
    {command::DistributeBottom, Distribute<&S::DistributeBottom>, when::TwoOrMore},
    {command::DistributeSpaceVertically, Distribute<&S::DistributeSpaceVertically>, when::TwoOrMore},

    {command::Group, OnGroup, when::TwoOrMore},
    {command::Ungroup, OnUngroup, [](const CommandState& state) { return state.ungroupable; }},
    {command::SetClipPath, SetClip<MakeClipPathGroup>, when::Combinable},
    {command::SetMask, SetClip<MakeClipMaskGroup>, when::Combinable},
    {command::ReleaseClipPath, OnReleaseClip,
     [](const CommandState& state) { return state.clip_mode == ClipMode::Path; }},
    {command::ReleaseMask, OnReleaseClip, [](const CommandState& state) { return state.clip_mode == ClipMode::Mask; }},

    {command::Hide, OnHide, when::Selected},
    {command::Lock, OnLock, when::Selected},
    {command::HideAll, OnHideAll},
    {command::ShowAll, OnShowAll},
    {command::LockAll, OnLockAll},
    {command::UnlockAll, OnUnlockAll},
    {command::RemoveEffects, OnRemoveEffects, [](const CommandState& state) { return state.effects; }},
};

} // namespace

CommandTable ObjectCommands()
{
    return commands;
}

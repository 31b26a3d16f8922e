#include "document/objects/object_tree.h"
#include "foundation/settings/preferences.h"
#include "operations/grouping.h"
#include "resources/strings/main_window.h"
#include "resources/strings/panels.h"
#include "ui/design_dialogs/objects/object_dialogs.h"
#include "ui/main_window/main_window.h"
#include "ui/panels/layer_commands.h"
#include "ui/workspace/edit_scope.h"
#include "undo/project_action.h"
#include "undo/undo_items.h"

#include <algorithm>
#include <map>
#include <unordered_set>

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

// Selected objects with none but selected ones beyond them, which they would have to pass
std::unordered_set<const CVX_VornObject*> FindThoseAtEnd(const CVX_VornSelection& selection, Way way)
{
    std::unordered_set<const CVX_VornObject*> at_end;
    for (const CVX_VornObject* object : selection.Objects()) {
        const std::span<const ObjectPtr> siblings = GetMembers(*object->GetParent());
        const ptrdiff_t count = std::ssize(siblings);
        for (ptrdiff_t i = way == Forward ? count - 1 : 0; i >= 0 && i < count; i -= way) {
            if (!selection.Contains(siblings[i].get()) || !at_end.insert(siblings[i].get()).second)
                break;
        }
    }
    return at_end;
}

// The selected objects keep their order among themselves.
template<Way way, bool to_end, TextId name_id>
void Restack(MainWindow& window)
{
    window.NotifyTools();
    EditScope edit{window, name_id, Record::Items};
    const std::unordered_set<const CVX_VornObject*> at_end = FindThoseAtEnd(edit.Selection(), way);
    ObjectLinks objects = edit.Selection().Objects();
    std::erase_if(objects, [](const CVX_VornObject* object) { return IsClip(*object); }); // that one stays last
    if (at_end.size() == objects.size())
        return;
    if (!to_end)
        std::erase_if(objects, [&](const CVX_VornObject* object) { return at_end.contains(object); });
    if (objects.size() > 1)
        edit.Page().NumberObjects();
    std::ranges::sort(objects, {}, &CVX_VornObject::order);

    std::map<CVX_VornObject*, ObjectLinks> by_parent;
    for (CVX_VornObject* object : objects)
        by_parent[object->GetParent()].push_back(object);
    for (const auto& [parent, moved] : by_parent) {
        edit.Action()->AddItem(std::make_unique<RestackItem>(*parent, moved));
        const int behind = static_cast<int>(GetMembers(*parent).size() - moved.size());
        std::vector<CVX_VornObject::ChildPlace> places;
        for (int i = 0; i < std::ssize(moved); ++i)
            places.emplace_back(moved[i],
                                to_end ? i + (way == Forward ? behind : 0) : parent->IndexOfChild(moved[i]) + way);
        parent->PlaceChildren(std::move(places));
    }
}

constexpr auto OnBringToFront = Restack<Forward, true, text::SendToFront>;
constexpr auto OnBringForward = Restack<Forward, false, text::SendForward>;
constexpr auto OnSendBackward = Restack<Backward, false, text::SendBackward>;
constexpr auto OnSendToBack = Restack<Backward, true, text::SendToBack>;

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
    if (to_lowest) {
        edit.Selection().SortByOrder();
        window.RedrawOverlays(); // nodes are marked in this order
    }
    Bounds reference;
    if (GetPreferences().distribute_to == ToPage)
        window.GetCurrentProject()->GetDisplayedMatSize(reference.right, reference.bottom);
    else
        reference = InUserUnits(edit.Selection().GetBounds(to_lowest));
    (edit.Selection().*distribute)(reference, to_lowest);
}

// An item that chooses one value of a preference, and is ticked while it has it.
template<auto preference, auto value>
constexpr Command Choice(ItemId id, when::Condition enabled)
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
    if (ReleaseClipGroups(edit.Selection().Objects()))
        edit.MarkChanged();
    else
        edit.Discard();
}

void OnRemoveEffects(MainWindow& window)
{
    EditScope edit{window, text::RemoveEffects, Record::Items};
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

/*
 * Runs a modal dialog on the design from opening to closing: it chooses the place, schedules
 * previews, holds at most one edit and settles it at the end. OnShowWindow notes where the dialog
 * stood at first, and Finish compares with that before it keeps a new place in the registry. OK
 * passes through ControlsToData and Apply to Finish; Cancel and closing the window pass through
 * OnCancel. RequestPreview waits for a timer and UpdatePreview runs at once, but both end in
 * Preview.
 */
#include "ui/design_dialogs/design_dialog.h"

#include "foundation/settings/registry_key.h"
#include "platform/system/format.h"
#include "ui/canvas/control_mat.h"

// ---- Where the user has put each dialog ----

namespace {

constexpr wchar_t places_key[] = L"SOFTWARE\\Tessivane\\Orvelle\\Dialogs";

// A place counts only when both numbers can be read, so half a place is treated as none. For a
// dialog numbered 120 the values are named 120x and 120y.
std::optional<POINT> FindKeptPlace(DialogId dialog)
{
    CVX_RegistryKey key(RegOpenKeyExW(places_key));
    POINT place;
    const bool is_kept = key.key && key.ReadNumber(Format(L"%dx", int{dialog}), place.x) &&
                         key.ReadNumber(Format(L"%dy", int{dialog}), place.y);
    return is_kept ? std::optional(place) : std::nullopt;
}

void KeepPlace(DialogId dialog, POINT place)
{
    CVX_RegistryKey key(RegCreateKeyExW(places_key));
    if (!key.key)
        return;
    key.WriteNumber(Format(L"%dx", int{dialog}), place.x);
    key.WriteNumber(Format(L"%dy", int{dialog}), place.y);
}

} // namespace

POINT FindPlaceBeside(const Bounds& objects, const CVX_VornControlMatUI& canvas, const CVX_Dialog& dialog)
{
    constexpr int gap = 24;
    const CVX_Rect own = dialog.GetScreenRect(), work = dialog.GetWorkArea();
    const Bounds seen = canvas.GetView().MatRectToScreen(objects);
    const POINT corner = canvas.ToScreen(POINT{static_cast<int>(seen.left), static_cast<int>(seen.top)});
    const CVX_Rect selected = {corner.x, corner.y, corner.x + static_cast<int>(seen.Width()),
                               corner.y + static_cast<int>(seen.Height())};
    // The inner max keeps the upper limit from falling below work.top, which std::clamp requires,
    // even for a dialog taller than the work area. With a work area from 0 to 1000 and a dialog
    // 300 high the limit is 676, so objects at 800 put it at 676.
    const int level = std::clamp(selected.top, work.top, std::max(work.bottom - own.Height() - gap, work.top));
    // With a work area from 0 to 1920 and a dialog 400 wide, objects ending at 1400 leave room,
    // since 1400 + 24 + 400 is 1824. Ending at 1500 they would need 1924, and the left side is
    // tried.
    if (selected.right + gap + own.Width() <= work.right)
        return {selected.right + gap, level};
    if (selected.left - gap - own.Width() >= work.left)
        return {selected.left - gap - own.Width(), level};
    return {work.right - own.Width(), level};
}

// ---- Running it ----

DesignDialog::DesignDialog(CVX_VornWorkspaceUI& workspace, DialogId template_id)
    : workspace_(workspace), canvas_preview_(workspace.GetMatUI()), template_id_(template_id)
{
    workspace.NotifyTools();
}

int DesignDialog::Run(CVX_Window owner)
{
    const int result = DoModal(template_id_, owner.HasWindow() ? owner : workspace_);
    // Finish empties edit_, so one that is still here belongs to a modal loop that ended without
    // Finish.
    if (edit_) // the program is ending
        edit_->Revert();
    return result == IDOK ? IDOK : IDCANCEL;
}

void DesignDialog::Finish(int result)
{
    constexpr int title_height = 40; // the desktop may count a window's place with it
    const CVX_Rect place = GetScreenRect();
    // Moving from 100 to 140 keeps nothing, moving to 141 does. This holds for Cancel as well as
    // for OK.
    if (std::abs(place.left - first_place_.x) > title_height || std::abs(place.top - first_place_.y) > title_height)
        KeepPlace(template_id_, {place.left, place.top});
    // The timer is stopped before the edit is settled, because a late preview could begin a new
    // edit through Edit.
    CancelPreview();
    canvas_preview_.Clear();
    if (edit_ && result == IDOK)
        edit_->Commit();
    else if (edit_)
        edit_->Revert();
    edit_.reset();
    EndModal(result);
}

bool DesignDialog::OnShowWindow(bool shown)
{
    if (shown) {
        const auto put = [this](POINT place) { SetPosition(place.x, place.y); };
        if (const std::optional<POINT> kept = FindKeptPlace(template_id_))
            put(*kept);
        else if (GetParentWindow() == workspace_ && workspace_.GetSelection() && !workspace_.GetSelection()->IsEmpty())
            put(FindPlaceBeside(workspace_.GetSelection()->GetBounds(), workspace_.GetMatUI(), *this));
        const CVX_Rect own = GetScreenRect(), work = GetWorkArea(); // a screen may be gone
        // The position is read back after the move, so a place on a screen that is gone gets
        // pulled into the work area. The corrected place is the one remembered, or Finish would
        // take the correction for a move by the user.
        first_place_ = {std::clamp(own.left, work.left, std::max(work.right - own.Width(), work.left)),
                        std::clamp(own.top, work.top, std::max(work.bottom - own.Height(), work.top))};
        put(first_place_);
    }
    return BoundDialog::OnShowWindow(shown);
}

ValueBox& DesignDialog::Length(ItemId id, ValueBox::Binding inches)
{
    const MatUnits units = workspace_.GetUnits();
    return Value(id, std::move(inches), MeasureUnitOf(units), UnitFactor(units), 3);
}

ValueBox& DesignDialog::Length(ItemId id, double& inches)
{
    return Length(id, Bind(inches));
}

// ---- Previews and the document ----

void DesignDialog::RequestPreview()
{
    preview_timer_.Once(1); // timers come after all input
}

void DesignDialog::OnPreviewDue()
{
    // Compute reads this flag to decide whether interrupted work is to be asked for again. It is
    // set for previews from the timer only, so those from a button carry on without that handler.
    makes_way_ = true;
    Preview();
    makes_way_ = false;
}

void DesignDialog::CancelPreview()
{
    preview_timer_.Stop();
}

void DesignDialog::UpdatePreview()
{
    // With a bad value nothing is drawn and a waiting request stays. Otherwise the request is
    // dropped, as this preview already shows the same settings.
    if (!ControlsToData())
        return;
    CancelPreview();
    Preview();
}

bool DesignDialog::Compute(const std::function<void()>& work)
{
    ProgressOptions options{.can_cancel = true};
    if (makes_way_)
        options.on_interrupted = [this] { RequestPreview(); };
    return workspace_.WorkOnDocuments(work, *this, options);
}

EditScope& DesignDialog::Edit(TextId name_id, Record record)
{
    return Edit(ProgramText(name_id), record);
}

EditScope& DesignDialog::Edit(std::wstring_view name, Record record)
{
    // Only the first call's name and record count. Later calls get the same edit, whatever they
    // pass.
    return edit_ ? *edit_ : edit_.emplace(workspace_, name, record);
}

bool DesignDialog::ComputeChange(const std::function<void(CVX_VornSelection&)>& change)
{
    const auto work = [&] { change(Selection()); };
    // Without an edit, as when AppearanceDialog finds the selection empty, the work just runs.
    // Otherwise the edit runs it through Compute, and after Cancel it is dropped, so that the next
    // call of Edit begins a new one.
    if (!edit_)
        return Compute(work);
    const bool finished = edit_->ComputeChange(work, [this](const std::function<void()>& run) { return Compute(run); });
    if (!finished)
        edit_.reset();
    return finished;
}

// ---- What the user does ----

bool DesignDialog::OnCommand(ItemId id, Notice notice)
{
    if (id == IDOK && notice == Notice::Clicked) {
        // A bad value or a failed Apply leaves the dialog open, yet the click still counts as
        // handled.
        if (ControlsToData() && Apply())
            Finish(IDOK);
        return true;
    }
    if (id == IDCANCEL && notice == Notice::Clicked) {
        OnCancel();
        Finish(IDCANCEL);
        return true;
    }
    return BoundDialog::OnCommand(id, notice);
}

bool DesignDialog::OnClose()
{
    return OnCommand(IDCANCEL, Notice::Clicked);
}

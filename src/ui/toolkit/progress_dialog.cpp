/*
 * Runs a function on a worker thread under a modal dialog. Run opens the dialog, OnInitDialog
 * attaches the controls and starts the thread, and the end of the work or a cancel closes it. The
 * setters may be called by the work, as they pass to the user-interface thread before they touch a
 * control.
 */
#include "ui/toolkit/progress_dialog.h"
#include "resources/dialogs/toolkit.h"

namespace {

using enum dialog::progress::Item;

} // namespace

bool CVX_VornPublishProgressDialogBase::Run(CVX_Window owner, std::function<void()> work)
{
    work_ = std::move(work);
    DoModal(dialog::progress::Template, owner);
    // After a cancel the dialog has closed but the work may still be using this object.
    worker_.Wait();
    return has_started_;
}

void CVX_VornPublishProgressDialogBase::OnInitDialog()
{
    text_.Attach(Text, *this);
    bar_.Attach(Bar, *this);
    cancel_.Attach(Cancel, *this);
    cancel_.Enable(cancel_allowed);
    has_started_ = worker_.Start([this] {
        work_();
        RunOnUserInterface([this] { EndModal(IDOK); });
    });
    if (!has_started_)
        EndModal(IDCANCEL);
}

bool CVX_VornPublishProgressDialogBase::OnCommand(ItemId id, Notice)
{
    if (id != Cancel || !cancel_allowed)
        return false;
    // This also clears cancel_allowed, so a second Cancel or a close finds nothing to do.
    EnableCancel(false);
    cancelled = true;
    EndModal(IDCANCEL);
    return true;
}

bool CVX_VornPublishProgressDialogBase::OnClose()
{
    OnCommand(Cancel, Notice::Clicked);
    // True even when cancelling isn't allowed: the close is then swallowed.
    return true;
}

void CVX_VornPublishProgressDialogBase::SetTextById(TextId string_id)
{
    RunOnUserInterface([&] { text_.SetTextById(string_id); });
}

void CVX_VornPublishProgressDialogBase::SetText(std::wstring_view text)
{
    RunOnUserInterface([&] { text_.SetText(text); });
}

void CVX_VornPublishProgressDialogBase::SetRange(int low, int high)
{
    RunOnUserInterface([&] { bar_.SetRange(low, high); });
}

void CVX_VornPublishProgressDialogBase::SetPosition(int position)
{
    position_ = position;
    RunOnUserInterface([&] { bar_.SetPos(position); });
}

void CVX_VornPublishProgressDialogBase::EnableCancel(bool allowed)
{
    cancel_allowed = allowed;
    RunOnUserInterface([&] { cancel_.Enable(allowed); });
}

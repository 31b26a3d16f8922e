/*
 * Runs work on a worker thread and opens a wait window only if the work lasts. RunWorker starts
 * the thread and calls Show, which first waits without a window and then runs the dialog; the
 * worker ends with Close, which releases either wait. Both threads share the atomics position_ and
 * cancelled_, while dialog_ is read and written on the user-interface thread.
 */
#include "ui/toolkit/progress_hud.h"
#include "platform/system/cancel.h"
#include "platform/windows/interruption.h"
#include "resources/dialogs/toolkit.h"
#include "ui/toolkit/cursors.h"

// ---- The window ----

CVX_PleaseWaitDialog::CVX_PleaseWaitDialog(const ProgressOptions& options, int position)
    : options_(options), first_position_(position)
{
}

void CVX_PleaseWaitDialog::BindControls()
{
    text_.Attach(dialog::please_wait::Text, *this);
    bar_.Attach(dialog::please_wait::Bar, *this);
    cancel_.Attach(IDCANCEL, *this);
}

void CVX_PleaseWaitDialog::InitControls()
{
    text_.Clear();
    bar_.SetMarquee(options_.marquee);
    if (!options_.marquee) {
        bar_.SetRange(options_.minimum, options_.maximum);
        bar_.SetPos(first_position_);
    }
    cancel_.Enable(options_.can_cancel);
    bar_.Focus(); // not the button: a key that was meant for the window before mustn't press it
}

bool CVX_PleaseWaitDialog::OnCommand(ItemId id, Notice)
{
    if (id == IDCANCEL)
        EndModal(IDCANCEL);
    return true; // Enter does nothing
}

bool CVX_PleaseWaitDialog::OnClose()
{
    if (options_.can_cancel)
        EndModal(IDCANCEL);
    return true;
}

// ---- The worker's view of it ----

bool CVX_ProgressHUD::IsOverUnnoticed()
{
    constexpr int felt = 200, glance = 20;
    const WaitCursor wait;
    if (!options_.on_interrupted)
        return is_done_.Wait(static_cast<uint32_t>(options_.unnoticed));
    // With 700 ms this is one wait of 200 and then 25 of 20, so an act of the user is noticed
    // after 200 ms at the earliest and within about 20 ms from then on.
    for (int waited = 0, step = felt; waited < options_.unnoticed; waited += step, step = glance) {
        if (is_done_.Wait(static_cast<uint32_t>(step)))
            return true;
        if (HasWaitingAct()) {
            // Show then opens no window and returns at once, but RunWorker still waits for the
            // thread.
            cancelled_ = true;
            options_.on_interrupted();
            return true;
        }
    }
    return false;
}

void CVX_ProgressHUD::Show()
{
    if (IsOverUnnoticed())
        return;
    CVX_PleaseWaitDialog dialog(options_, position_);
    dialog_ = &dialog;
    std::function<void()> make_way;
    if (options_.on_interrupted) {
        // Ending with IDCANCEL makes the DoModal below report a cancel, as the button would.
        make_way = [&] {
            dialog.EndModal(IDCANCEL);
            options_.on_interrupted();
        };
    }
    const Interruption interruption(make_way);
    cancelled_ = dialog.DoModal(dialog::please_wait::Template, options_.parent) == IDCANCEL;
    dialog_ = nullptr;
    position_ = 0;
}

void CVX_ProgressHUD::Close()
{
    // Set first, for a Show that is still waiting without a window; the dialog, if there is one,
    // is closed after that.
    is_done_.Set();
    RunOnUserInterface([&] {
        if (dialog_)
            dialog_->EndModal(IDOK);
    });
}

void CVX_ProgressHUD::SetPos(int position)
{
    if (position_.exchange(position) == position)
        return;
    RunOnUserInterface([&] {
        if (dialog_)
            dialog_->SetPos(position);
    });
}

bool RunWorker(const ProgressOptions& options, const std::function<void(CVX_ProgressHUD&)>& work)
{
    CVX_ProgressHUD window(options);
    bool is_cancelled = false;
    const auto run = [&] {
        const CancelScope scope([&] { return window.WasCancelled(); });
        work(window);
        // Asked while the scope still stands, as that is what links IsCancelled to this window. A
        // cancel that comes later doesn't count.
        is_cancelled = IsCancelled();
        window.Close();
    };
    Thread thread;
    // Without a thread the work runs here, with no window, and its result counts all the same.
    if (thread.Start(run))
        window.Show();
    else
        run();
    // The thread uses the locals above by reference, so they must outlive it.
    thread.Wait();
    return !is_cancelled;
}

bool RunWorker(const ProgressOptions& options, const std::function<void()>& work)
{
    return RunWorker(options, [&](CVX_ProgressHUD&) { work(); });
}

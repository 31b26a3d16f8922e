// The "Please Wait..." window that stands while a worker thread is busy.
#pragma once

#include "foundation/worker_thread.h"
#include "ui/toolkit/controls/button.h"
#include "ui/toolkit/controls/progress_bar.h"
#include "ui/toolkit/controls/static_text.h"
#include "ui/toolkit/dialog.h"

#include <atomic>
#include <functional>

struct ProgressOptions {
    bool marquee = true; // runs without positions
    int minimum = 0, maximum = 100;
    CVX_Window parent{};     // with one, no other window takes input meanwhile
    bool can_cancel = false; // closes the window; the work is still waited for
    int unnoticed = 300;     // milliseconds before the window comes; what the user does meanwhile waits
    // With it, what the user does beside the window cancels the work, and counts. This is called then.
    std::function<void()> on_interrupted{};
};

class CVX_PleaseWaitDialog : public CVX_Dialog {
public:
    CVX_PleaseWaitDialog(const ProgressOptions& options, WaitEvent& is_shown, int position = 0);

    void SetPos(int position) { bar_.SetPos(position); }

protected:
    void BindControls() override;
    void InitControls() override;
    bool OnShowWindow(bool shown) override;
    bool OnCommand(ItemId id, Notice notice) override;
    bool OnClose() override;

private:
    const ProgressOptions options_;
    WaitEvent& is_shown_;
    const int first_position_;
    CVX_ControlStaticText text_;
    CVX_ControlProgressBar bar_;
    CVX_ControlButton cancel_;
};

// Everything but Show may be called on any thread. The window only comes when the work takes long enough to be noticed.
class CVX_ProgressHUD : public ProgressWindow {
public:
    explicit CVX_ProgressHUD(const ProgressOptions& options = {}) : options_(options) {}

    void Show() override;
    void Close() override;
    void SetPos(int position);
    int GetPos() const { return position_; }
    bool WasCancelled() const { return cancelled_; } // for work that can stop

private:
    bool IsOverUnnoticed();

    const ProgressOptions options_;
    CVX_PleaseWaitDialog* dialog_ = nullptr; // for the user-interface thread
    WaitEvent is_done_;
    std::atomic<int> position_ = 0;
    std::atomic<bool> cancelled_ = false;
};

// Runs `work` on a thread of its own while the window is shown, and returns when both are done. After Cancel,
// IsCancelled answers the work with yes (platform/system/cancel.h). False when no thread could start: then nothing was
// done. Work that nobody waits for needs no more than a Thread.
bool RunWorker(const ProgressOptions& options, const std::function<void(CVX_ProgressHUD&)>& work);

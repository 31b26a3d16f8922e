// The "Please Wait..." window that stands while a worker thread is busy.
#pragma once

#include "platform/system/threads.h"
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
    int unnoticed = 700;     // milliseconds before the window comes; what the user does meanwhile waits
    // With it, what the user does beside the window cancels the work, and counts. This is called then.
    std::function<void()> on_interrupted{};
};

class CVX_PleaseWaitDialog : public CVX_Dialog {
public:
    explicit CVX_PleaseWaitDialog(const ProgressOptions& options, int position = 0);

    void SetPos(int position) { bar_.SetPos(position); }

protected:
    void BindControls() override;
    void InitControls() override;
    bool OnCommand(ItemId id, Notice notice) override;
    bool OnClose() override;

private:
    const ProgressOptions options_;
    const int first_position_;
    CVX_ControlStaticText text_;
    CVX_ControlProgressBar bar_;
    CVX_ControlButton cancel_;
};

// What the work is told of the window, which only comes when it takes long enough to be noticed.
class CVX_ProgressHUD {
public:
    explicit CVX_ProgressHUD(const ProgressOptions& options) : options_(options) {}

    void Show(); // on the user-interface thread, until Close; the others on any
    void Close();
    void SetPos(int position);
    int GetPos() const { return position_; }
    bool WasCancelled() const { return cancelled_; }

private:
    bool IsOverUnnoticed();

    const ProgressOptions options_;
    CVX_PleaseWaitDialog* dialog_ = nullptr; // for the user-interface thread
    WaitEvent is_done_;
    std::atomic<int> position_ = 0;
    std::atomic<bool> cancelled_ = false;
};

// Runs `work` on a thread of its own while the window is shown, and returns when both are done: false after Cancel,
// which the work learns of from IsCancelled (platform/system/cancel.h). What nobody waits for is a LateResult.
bool RunWorker(const ProgressOptions& options, const std::function<void(CVX_ProgressHUD&)>& work);
bool RunWorker(const ProgressOptions& options, const std::function<void()>& work);

// The window that stands while a job is sent, with the worker that sends it.
#pragma once

#include "platform/system/threads.h"
#include "ui/cut/device_task.h"
#include "ui/toolkit/controls/button.h"
#include "ui/toolkit/controls/progress_bar.h"
#include "ui/toolkit/controls/static_text.h"
#include "ui/toolkit/dialog.h"

#include <mutex>

// The operations of the progress object only note what is to be shown, and post a message: they never wait.
class CVX_VornProgressDialog : public CVX_Dialog, public CVX_VornProgress {
public:
    using Work = std::function<bool(CVX_VornProgress&)>;

    CVX_VornProgressDialog() { pause_enabled = true; }

    // Cancel closes the window at once; a driver that is slow to stop is waited for behind a please-wait window. With
    // `may_leave`, one that is stuck is left running after some seconds, unless it still reads the page: all that
    // `work` uses must then stay until IsWorking is false. May be called again then.
    TaskResult Run(CVX_Window parent, Work work, bool may_leave = false);
    bool IsWorking() const { return worker_.IsRunning(); }
    void WaitForWorker(CVX_Window parent, bool may_leave = false);

    void SetTextById(TextId text_id) override;
    void SetText(std::wstring_view text) override;
    void SetRange(int32_t low, int32_t high) override;
    int32_t GetPosition() const override { return position_; }
    void SetPosition(int32_t position) override;
    void StepPosition(int32_t delta) override { SetPosition(position_ + delta); }
    void EnableCancel(bool on) override;
    void EnablePause(bool on) override;
    void AcknowledgePause() override { RefreshLater(); }
    void MarkFinished() override;
    void Close() override;

protected:
    void BindControls() override;
    void InitControls() override;
    void OnInitDialog() override;
    bool OnCommand(ItemId id, Notice notice) override;
    bool OnClose() override;

private:
    void Refresh();
    void RefreshLater();

    CVX_ControlStaticText status_;
    CVX_ControlProgressBar bar_;
    CVX_ControlButton cancel_, pause_;
    bool awaits_pause_ = false; // the button was pressed, and the driver hasn't acted yet

    Work work_;                        // set before the worker starts
    std::atomic<CVX_Window> receiver_; // of what the worker posts: this window, or the one that waits in its place
    std::function<void()> on_end_;     // of the worker, while that one waits

    std::mutex text_mutex_;
    std::wstring text_;
    std::atomic<int32_t> low_ = 0, high_ = 0, position_ = 0, shown_position_ = 0;
    std::atomic<bool> result_ = false, has_read_page_ = false;
    Thread worker_; // the last: it waits for its end, before the rest is destroyed
};

// The "Please Wait..." window that stands while a worker thread is busy.
#pragma once

#include "foundation/worker_thread.h"
#include "ui/toolkit/button.h"
#include "ui/toolkit/dialog.h"
#include "ui/toolkit/progress_bar.h"
#include "ui/toolkit/static_text.h"

struct ProgressOptions {
    bool marquee = true; // runs without positions
    int minimum = 0, maximum = 100;
    HWND parent = nullptr; // takes no input meanwhile, nor do the other windows; null: they all do
    bool can_cancel = false;
};

class CVX_PleaseWaitDialog : public CVX_Dialog {
public:
    CVX_PleaseWaitDialog(const ProgressOptions& options, WaitEvent& is_shown);

    void SetCancelEnabled(bool enabled);
    void SetText(std::wstring_view text) { text_.SetText(text); }
    int GetPos() const { return bar_.GetPos(); }
    void SetPos(int position) { bar_.SetPos(position); }

protected:
    bool BindControls() override;
    bool InitControls() override;
    bool OnShowWindow(bool shown) override;
    bool OnCommand(int id, int notification) override;

private:
    ProgressOptions options_;
    WaitEvent& is_shown_;
    CVX_ControlStaticText text_;
    CVX_ControlProgressBar bar_;
    CVX_ControlButton cancel_;
};

// Cancel closes the window and does not end the work. Everything but Show may be called on any thread.
class CVX_ProgressHUD : public ProgressWindow {
public:
    explicit CVX_ProgressHUD(const ProgressOptions& options = {});
    ~CVX_ProgressHUD() override;

    void Show() override;
    void Close() override;
    bool IsShown() const;

    void SetPos(int position);
    int GetPos() const; // 0 when the window is not there
    void SetText(std::wstring_view text);

private:
    struct State; // calls from the worker may still wait when the object is gone
    std::shared_ptr<State> state_;
};

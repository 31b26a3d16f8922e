// The "Progress" window: a text and a bar, for work that says what it is at.
#pragma once

#include "foundation/publish_progress.h"
#include "platform/system/threads.h"
#include "ui/toolkit/controls/button.h"
#include "ui/toolkit/controls/progress_bar.h"
#include "ui/toolkit/controls/static_text.h"
#include "ui/toolkit/dialog.h"

class CVX_VornPublishProgressDialogBase : public CVX_Dialog, public CVX_VornPublishProgress {
public:
    // Runs `work` on a thread of its own, once. The window stands until that ends or the user cancels; the work is
    // waited for in any case. False when it could not start.
    bool Run(CVX_Window owner, std::function<void()> work);

    void SetTextById(TextId string_id) override;
    void SetText(std::wstring_view text) override;
    void SetRange(int low, int high) override;
    int GetPosition() const override { return position_; }
    void SetPosition(int position) override;
    void EnableCancel(bool allowed) override;

private:
    void OnInitDialog() override;
    bool OnCommand(ItemId id, Notice notice) override;
    bool OnClose() override;

    std::function<void()> work_;
    Thread worker_;
    bool has_started_ = false;
    std::atomic<int> position_ = 0;
    CVX_ControlProgressBar bar_;
    CVX_ControlStaticText text_;
    CVX_ControlButton cancel_;
};

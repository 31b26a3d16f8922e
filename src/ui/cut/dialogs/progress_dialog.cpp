#include "ui/cut/dialogs/progress_dialog.h"

#include "platform/system/clock.h"
#include "resources/dialogs/cut.h"
#include "resources/dialogs/toolkit.h"
#include "resources/strings/cutting.h"
#include "ui/toolkit/progress_hud.h"
#include "ui/toolkit/timer.h"

#include <algorithm>

namespace {

using enum dialog::cutting::Item;

constexpr int bar_steps = 200;
constexpr uint32_t unnoticed_wait = 200; // milliseconds
constexpr uint32_t longest_wait = 5000;
constexpr int look_interval = 50;

// Stands until the worker is done, or given up.
class WaitWindow : public CVX_PleaseWaitDialog {
public:
    WaitWindow(CVX_Window parent, std::atomic<CVX_Window>& receiver, std::function<bool()> is_over)
        : CVX_PleaseWaitDialog({.parent = parent}), receiver_(receiver), is_over_(std::move(is_over))
    {
    }
    void Look()
    {
        if (is_over_())
            EndModal(IDOK);
    }

private:
    void InitControls() override
    {
        CVX_PleaseWaitDialog::InitControls();
        look_timer_.Repeat(look_interval);
        receiver_ = *this;
        Later([this] { Look(); }); // it may have ended just now
    }
    bool OnCommand(ItemId, Notice) override { return true; }

    std::atomic<CVX_Window>& receiver_;
    const std::function<bool()> is_over_;
    Timer look_timer_{*this, [this] { Look(); }};
};

} // namespace

TaskResult CVX_VornProgressDialog::Run(CVX_Window parent, Work work, bool may_leave)
{
    work_ = std::move(work);
    cancelled = paused = pause_pending = finished = cancel_enabled = false;
    result_ = has_read_page_ = awaits_pause_ = false;
    position_ = shown_position_ = 0;
    text_.clear();

    const int code = DoModal(dialog::cutting::Template, parent);
    if (code != IDOK) // however the window went
        cancelled = true;
    WaitForWorker(parent, may_leave && code == IDCANCEL);
    if (code == IDCANCEL)
        return TaskResult::Cancelled;
    return result_ ? TaskResult::Done : TaskResult::Failed;
}

void CVX_VornProgressDialog::WaitForWorker(CVX_Window parent, bool may_leave)
{
    const uint64_t start = GetTickCount64();
    const auto gives_up = [&] { return may_leave && has_read_page_ && GetTickCount64() - start >= longest_wait; };
    if (!worker_.Wait(unnoticed_wait)) {
        WaitWindow window(parent, receiver_, [&] { return finished || gives_up(); });
        on_end_ = [&] { window.Look(); };
        window.DoModal(dialog::please_wait::Template, parent);
        on_end_ = nullptr;
    }
    if (finished || !gives_up())
        worker_.Wait();
}

// ---- For the worker ----

void CVX_VornProgressDialog::RefreshLater()
{
    receiver_.load().Later([this] { Refresh(); });
}

void CVX_VornProgressDialog::Close()
{
    receiver_.load().Later([this] { on_end_ ? on_end_() : EndModal(IDOK); });
}

void CVX_VornProgressDialog::SetTextById(TextId text_id)
{
    SetText(ProgramText(text_id));
}

void CVX_VornProgressDialog::SetText(std::wstring_view text)
{
    const std::lock_guard lock(text_mutex_);
    text_ = text;
    RefreshLater();
}

// A driver knows the range once it has made its commands of the page.
void CVX_VornProgressDialog::SetRange(int32_t low, int32_t high)
{
    has_read_page_ = true;
    low_ = low;
    high_ = high;
    SetPosition(position_);
}

void CVX_VornProgressDialog::SetPosition(int32_t position)
{
    position_ = position;
    const int64_t range = int64_t{high_} - low_;
    const int64_t steps = range > 0 ? (int64_t{position} - low_) * bar_steps / range : 0;
    const auto shown = static_cast<int32_t>(std::clamp<int64_t>(steps, 0, bar_steps));
    if (shown_position_.exchange(shown) != shown)
        RefreshLater();
}

void CVX_VornProgressDialog::EnableCancel(bool on)
{
    cancel_enabled = on;
    RefreshLater();
}

void CVX_VornProgressDialog::EnablePause(bool on)
{
    pause_enabled = on;
    RefreshLater();
}

void CVX_VornProgressDialog::MarkFinished()
{
    CVX_VornProgress::MarkFinished();
    RefreshLater();
}

// ---- The window ----

void CVX_VornProgressDialog::BindControls()
{
    status_.Attach(Status, *this);
    bar_.Attach(Bar, *this);
    cancel_.Attach(Cancel, *this);
    pause_.Attach(Pause, *this);
}

void CVX_VornProgressDialog::InitControls()
{
    bar_.SetRange(0, bar_steps);
    pause_.Show(!never_pauses);
    Refresh();
}

void CVX_VornProgressDialog::OnInitDialog()
{
    CVX_Dialog::OnInitDialog();
    receiver_ = *this;
    const bool started = worker_.Start([this] {
        result_ = work_(*this);
        finished = true;
        Close();
    });
    if (!started)
        Close();
}

void CVX_VornProgressDialog::Refresh()
{
    std::unique_lock lock(text_mutex_);
    const std::wstring text = text_;
    lock.unlock();
    if (text != status_.GetText())
        status_.SetText(text);
    bar_.SetPos(shown_position_);
    if (pause_pending.exchange(false))
        awaits_pause_ = false;
    cancel_.Enable(cancel_enabled);
    pause_.Enable(cancel_enabled && pause_enabled && !awaits_pause_);
}

bool CVX_VornProgressDialog::OnCommand(ItemId id, Notice)
{
    if ((id == Cancel || id == IDCANCEL) && cancel_enabled) {
        cancel_enabled = false;
        cancelled = true;
        EndModal(IDCANCEL);
    } else if (id == Pause && pause_enabled && !awaits_pause_) {
        awaits_pause_ = true;
        paused = !paused;
        pause_.SetTextById(paused ? text::Resume : text::Pause);
        Refresh();
    }
    return true;
}

bool CVX_VornProgressDialog::OnClose()
{
    return OnCommand(Cancel, Notice::Clicked);
}

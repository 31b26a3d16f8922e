// Progress bar: how far something is, or only that it goes on.
#include "platform/controls/private/control.h"

#include <algorithm>

namespace {

constexpr uintptr_t marquee_timer = 1;

// With PBS_MARQUEE a timer advances marquee_step_ and the fill follows that; otherwise it follows
// position_, which range and position messages keep between lowest_ and highest_.
class Progress : public Control {
public:
    using Control::Control;
    LRESULT OnMessage(UINT message, WPARAM first, LPARAM second) override;

private:
    int MoveTo(int position);
    void Paint(HDC dc, const RECT& dirty) override;
    RECT FilledPart(const RECT& inside) const;

    int lowest_ = 0, highest_ = 100, position_ = 0;
    int marquee_step_ = 0;
};

constexpr int marquee_steps = 40; // from one end to the other

LRESULT Progress::OnMessage(UINT message, WPARAM first, LPARAM second)
{
    switch (message) {
    case WM_GETDLGCODE: return DLGC_STATIC;
    case WM_MOUSEMOVE: return 0; // looks the same under the mouse
    case PBM_SETRANGE32:
        lowest_ = static_cast<int>(first);
        // An end below the start is raised to it, as std::clamp in MoveTo needs. Redraw is called
        // apart from MoveTo because a new range changes the filled share even where the position
        // stays.
        highest_ = std::max(lowest_, static_cast<int>(second));
        MoveTo(position_);
        Redraw();
        return 0;
    case PBM_SETPOS: return MoveTo(static_cast<int>(first));
    case PBM_GETPOS: return position_;
    case PBM_SETMARQUEE:
        if (first)
            SetTimer(window_, marquee_timer, second > 0 ? static_cast<UINT>(second) : 30);
        else
            KillTimer(window_, marquee_timer);
        return 1;
    case WM_TIMER:
        // The style can go while the timer runs, so the timer ends itself at its next tick.
        if (!(Style() & PBS_MARQUEE))
            KillTimer(window_, marquee_timer);
        marquee_step_ = (marquee_step_ + 1) % marquee_steps;
        Redraw();
        return 0;
    default: return Control::OnMessage(message, first, second);
    }
}

// Hands back the position from before the call, which PBM_SETPOS returns to its sender.
int Progress::MoveTo(int position)
{
    int previous = position_;
    position_ = std::clamp(position, lowest_, highest_);
    if (position_ != previous)
        Redraw();
    return previous;
}

RECT Progress::FilledPart(const RECT& inside) const
{
    if (Style() & PBS_MARQUEE) {
        // The block starts just outside the left end and is cut at both ends. With 200 pixels it
        // is 50 long; step 20 of 40 puts it at -50 + 250 * 20 / 40 = 75, so it fills 75 to 125.
        int length = std::max(20, inside.Width() / 4);
        int left = inside.left - length + (inside.Width() + length) * marquee_step_ / marquee_steps;
        return {std::max(left, inside.left), inside.top, std::min(left + length, inside.right), inside.bottom};
    }
    // An empty range would divide by zero below.
    if (highest_ == lowest_)
        return {};
    // Doubles keep a range wider than an int from overflowing. Position 50 of 0 to 100 in 197
    // pixels gives 98.5, rounded to 99.
    double done = (static_cast<double>(position_) - lowest_) / (static_cast<double>(highest_) - lowest_);
    return {inside.left, inside.top, inside.left + static_cast<int>(inside.Width() * done + 0.5), inside.bottom};
}

void Progress::Paint(HDC dc, const RECT&)
{
    RECT area = GetClientRect(window_);
    DrawGround(dc, area, WM_CTLCOLORSTATIC);
    theme::DrawField(dc, area, {.enabled = IsWindowEnabled(window_), .ground = GetState().ground});
    RECT filled = FilledPart({area.left + 2, area.top + 2, area.right - 2, area.bottom - 2});
    theme::FillRounded(dc, filled, IsWindowEnabled(window_) ? theme::Accent : theme::ScrollThumb, theme::Radius - 1);
}

} // namespace

void RegisterProgress()
{
    RegisterControl<Progress>(PROGRESS_CLASS);
}

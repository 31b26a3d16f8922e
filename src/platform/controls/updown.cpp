// Two small arrows that count up and down.
#include "platform/controls/private/control.h"
#include "platform/windows/wheel.h"

#include <algorithm>

namespace {

// Draws a pair of arrows and turns presses, repeat ticks, arrow keys and wheel notches into steps
// of a number. Those inputs all go through Step, which asks the receiver of UDN_DELTAPOS first and
// then lets SetPosition keep the number within the range. The held arrow and the arrow under the
// mouse are tracked apart, so that a press can pause when the mouse slides off and go on when it
// comes back. Both also decide what PaintArrow highlights.
constexpr uintptr_t repeat_timer = 1;

class UpDown : public Control {
public:
    using Control::Control;
    LRESULT OnMessage(UINT message, WPARAM first, LPARAM second) override;

private:
    enum Arrow { None, Increase, Decrease };

    bool IsHorizontal() const { return Style() & UDS_HORZ; }
    RECT AreaOf(Arrow arrow) const;
    Arrow ArrowAt(LPARAM point) const;
    void Step(Arrow arrow);
    void SetPosition(int position);
    void Release();
    void Paint(HDC dc, const RECT& dirty) override;
    void PaintArrow(HDC dc, Arrow arrow);

    // The two ends may come in either order: with up_end_ 0 and down_end_ 100, Increase counts
    // down.
    int up_end_ = 100, down_end_ = 0, position_ = 0;
    WheelNotches wheel_;
    Arrow held_ = None, under_mouse_ = None;
};

LRESULT UpDown::OnMessage(UINT message, WPARAM first, LPARAM second)
{
    switch (message) {
    case WM_GETDLGCODE: return DLGC_STATIC;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
        held_ = under_mouse_ = ArrowAt(second);
        SetCapture(window_);
        // The first repeat waits 400 ms, so that a short click makes a single step.
        SetTimer(window_, repeat_timer, 400);
        Redraw();
        Step(held_);
        return 0;
    case WM_MOUSEMOVE:
        if (Arrow arrow = ArrowAt(second); arrow != under_mouse_) {
            under_mouse_ = arrow;
            Redraw();
        }
        break;
    case WM_MOUSELEAVE: under_mouse_ = None; break;
    case WM_TIMER:
        // Setting the same timer again replaces its interval, so after the first wait the steps
        // follow every 60 ms.
        SetTimer(window_, repeat_timer, 60);
        if (held_ == under_mouse_)
            Step(held_);
        return 0;
    case WM_KEYDOWN: // from the edit box that they belong to, like the wheel
        Step(first == VK_UP ? Increase : first == VK_DOWN ? Decrease : None);
        return 0;
    case WM_MOUSEWHEEL: {
        if (const HWND focus = GetFocus(); focus != GetParent(window_) && focus != GetWindow(window_, GW_HWNDPREV))
            break; // the edit box isn't in use
        const int notches = wheel_.Add(SignedHighWord(static_cast<intptr_t>(first)));
        // A step notifies other code, which may destroy this window, hence the check before each
        // one.
        for (int i = 0; i < std::abs(notches) && IsWindow(window_); ++i)
            Step(notches > 0 ? Increase : Decrease);
        return 0;
    }
    // held_ and the timer are cleared under WM_CAPTURECHANGED, so losing the capture in another
    // way ends the repeat too.
    case WM_LBUTTONUP: ReleaseCapture(); return 0;
    case WM_CAPTURECHANGED: Release(); return 0;
    case WM_ENABLE: Release(); break;

    case UDM_SETRANGE:
        // Both ends are signed 16-bit halves of one parameter. The position is clamped again
        // afterwards, as it may lie outside the new range.
        up_end_ = SignedLowWord(second);
        down_end_ = SignedHighWord(second);
        SetPosition(position_);
        return 0;
    case UDM_SETPOS: {
        int previous = position_;
        SetPosition(static_cast<int>(second));
        return previous;
    }
    default: break;
    }
    return Control::OnMessage(message, first, second);
}

void UpDown::SetPosition(int position)
{
    position_ = std::clamp(position, std::min(up_end_, down_end_), std::max(up_end_, down_end_));
}

void UpDown::Step(Arrow arrow)
{
    if (arrow == None)
        return;
    // With ends 100 and 0, Increase gives +1; with 0 and 100 the comparison is false, and Increase
    // gives -1.
    bool to_higher = (arrow == Increase) == (up_end_ >= down_end_);
    NMUPDOWN change;
    change.iPos = position_;
    change.iDelta = to_higher ? 1 : -1;
    // A nonzero answer refuses the step and leaves the position as it was.
    if (!SendNotification(change.hdr, UDN_DELTAPOS))
        SetPosition(position_ + change.iDelta);
}

void UpDown::Release()
{
    held_ = None;
    KillTimer(window_, repeat_timer);
    Redraw();
}

RECT UpDown::AreaOf(Arrow arrow) const
{
    RECT area = GetClientRect(window_);
    int middle = (IsHorizontal() ? area.Width() : area.Height()) / 2;
    // Increase is the right or the upper half. An odd pixel goes to the second half: a height of
    // 21 gives 10 rows to Increase and 11 to Decrease.
    if (IsHorizontal())
        (arrow == Decrease ? area.right : area.left) = middle;
    else
        (arrow == Increase ? area.bottom : area.top) = middle;
    return area;
}

UpDown::Arrow UpDown::ArrowAt(LPARAM point) const
{
    for (Arrow arrow : {Increase, Decrease})
        if (AreaOf(arrow).Contains({SignedLowWord(point), SignedHighWord(point)}))
            return arrow;
    return None;
}

void UpDown::Paint(HDC dc, const RECT&)
{
    // One button in two halves; in an edit box a part of it.
    const RECT area = GetClientRect(window_);
    const theme::State state{.enabled = IsWindowEnabled(window_), .ground = GetState().ground};
    if (Style() & UDS_ALIGNRIGHT) {
        theme::FillArea(dc, area, theme::GetFieldColor(state));
    } else {
        DrawGround(dc, area, WM_CTLCOLORBTN);
        theme::DrawButton(dc, area, state);
    }
    PaintArrow(dc, Increase);
    PaintArrow(dc, Decrease);
}

void UpDown::PaintArrow(HDC dc, Arrow arrow)
{
    RECT area = AreaOf(arrow);
    bool enabled = IsWindowEnabled(window_);
    // While one arrow is held the other doesn't light up, even with the mouse over it.
    if (enabled && under_mouse_ == arrow && (held_ == None || held_ == arrow))
        theme::FillRounded(dc, {area.left + 1, area.top + 1, area.right - 1, area.bottom - 1},
                           held_ == arrow ? Colors().pressed_face : Colors().hot_face, theme::Radius - 1);
    theme::Direction direction = IsHorizontal() ? (arrow == Increase ? theme::Direction::Right : theme::Direction::Left)
                                                : (arrow == Increase ? theme::Direction::Up : theme::Direction::Down);
    theme::DrawArrow(dc, area, direction, enabled ? Colors().text : Colors().disabled_text);
}

} // namespace

void RegisterUpDown()
{
    RegisterControl<UpDown>(UPDOWN_CLASS);
}

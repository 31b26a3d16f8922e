// Trackbar: a value chosen by moving a handle.
#include "platform/controls/private/control.h"
#include "platform/windows/wheel.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr int handle_size = 14;

// position_ always lies between lowest_ and highest_. HandleStart() turns it into pixels and
// Follow() turns pixels back into a position. Keys, wheel and mouse go through MoveByUser(), which
// tells the parent, while the TBM_ messages change the value silently. A drag lasts from the
// button press to WM_CAPTURECHANGED.
class Trackbar : public Control {
public:
    using Control::Control;
    LRESULT OnMessage(UINT message, WPARAM first, LPARAM second) override;

private:
    bool IsVertical() const { return Style() & TBS_VERT; }
    // The client length less the handle's own: 214 pixels leave a way of 200.
    int Length() const; // of the handle's way
    int HandleStart() const;
    RECT HandleArea() const;

    void SetRange(int lowest, int highest, bool redraw);
    void SetPosition(int position, bool redraw);
    bool OnKey(UINT key);
    void MoveByUser(int position, UINT request);
    void Follow(LPARAM mouse);

    void Paint(HDC dc, const RECT& dirty) override;
    void PaintTicks(HDC dc, COLORREF color);

    int lowest_ = 0, highest_ = 100, position_ = 0;
    int tick_distance_ = 1;
    WheelNotches wheel_;
    bool dragged_ = false;
    int grip_ = 0; // where the mouse holds the handle, from its middle
};

LRESULT Trackbar::OnMessage(UINT message, WPARAM first, LPARAM second)
{
    switch (message) {
    case WM_GETDLGCODE: return DLGC_WANTARROWS;
    case WM_KEYDOWN:
        if (OnKey(static_cast<UINT>(first)))
            return 0;
        break;
    case WM_LBUTTONDOWN:
    // A quick second press arrives as a double click and must take hold of the handle as well.
    case WM_LBUTTONDBLCLK: {
        SetFocus(window_);
        SetCapture(window_);
        dragged_ = true;
        RECT handle = HandleArea();
        POINT mouse{SignedLowWord(second), SignedHighWord(second)};
        grip_ = 0;
        // A handle from 40 to 54 has its middle at 47, so a press at 50 gives a grip of 3.
        // Follow() takes that off again, and the handle doesn't jump when the drag begins.
        if (handle.Contains(mouse))
            grip_ =
                IsVertical() ? mouse.y - (handle.top + handle.bottom) / 2 : mouse.x - (handle.left + handle.right) / 2;
        else
            Follow(second); // the handle jumps under the mouse
        Redraw();
        return 0;
    }
    case WM_MOUSEMOVE:
        if (dragged_)
            Follow(second);
        break;
    case WM_MOUSEWHEEL:
        // Without the focus the value stays as it is and the message goes on to the base class.
        if (GetFocus() != window_)
            break;
        // An upright bar has its lowest value at the top, so the sign turns: from 50, one positive
        // notch leads to 51 in a level bar and to 49 in an upright one.
        if (const int notches = wheel_.Add(SignedHighWord(static_cast<intptr_t>(first))) * (IsVertical() ? -1 : 1)) {
            MoveByUser(position_ + notches, notches > 0 ? TB_LINEDOWN : TB_LINEUP);
            MoveByUser(position_, TB_ENDTRACK);
        }
        return 0;
    // Releasing the capture brings WM_CAPTURECHANGED. The drag ends there, so it also ends when
    // another window takes the capture away.
    case WM_LBUTTONUP: ReleaseCapture(); return 0;
    case WM_CAPTURECHANGED:
        if (!dragged_)
            return 0;
        // This is cleared before the parent is told, so mouse moves that arrive during its
        // handlers don't continue the drag.
        dragged_ = false;
        Redraw();
        MoveByUser(position_, TB_THUMBPOSITION);
        MoveByUser(position_, TB_ENDTRACK);
        return 0;

    case TBM_GETPOS: return position_;
    // Nothing is sent to the parent from here, so it can set the position inside its own scroll
    // handler without starting a loop.
    case TBM_SETPOS: SetPosition(static_cast<int>(second), first); return 0;
    case TBM_SETRANGEMIN: SetRange(static_cast<int>(second), highest_, first); return 0;
    case TBM_SETRANGEMAX: SetRange(lowest_, static_cast<int>(second), first); return 0;
    case TBM_SETTICFREQ:
        // A distance of 0 would make PaintTicks() divide by zero and its loop run forever.
        tick_distance_ = std::max(1, static_cast<int>(first));
        Redraw();
        return 0;
    default: break;
    }
    return Control::OnMessage(message, first, second);
}

void Trackbar::SetRange(int lowest, int highest, bool redraw)
{
    lowest_ = lowest;
    // std::clamp in SetPosition() needs lowest_ <= highest_. A new lowest value of 150 above a
    // highest of 100 lifts both to 150, and the position follows.
    highest_ = std::max(lowest, highest);
    SetPosition(position_, redraw);
    if (redraw)
        Redraw();
}

void Trackbar::SetPosition(int position, bool redraw)
{
    int previous = std::exchange(position_, std::clamp(position, lowest_, highest_));
    if (redraw && position_ != previous)
        Redraw();
}

// ---- The user ----

bool Trackbar::OnKey(UINT key)
{
    // A page is a fifth of the range but at least 1: 20 for 0 to 100, and 1 for 0 to 3. Steps
    // beyond either end are cut off by SetPosition().
    const int page = std::max(1, (highest_ - lowest_) / 5);
    switch (key) {
    case VK_LEFT: MoveByUser(position_ - 1, TB_LINEUP); return true;
    case VK_RIGHT: MoveByUser(position_ + 1, TB_LINEDOWN); return true;
    // What is higher on the screen is lower in an upright bar, but more to the user of a level one.
    case VK_UP: MoveByUser(position_ + (IsVertical() ? -1 : 1), IsVertical() ? TB_LINEUP : TB_LINEDOWN); return true;
    case VK_DOWN: MoveByUser(position_ + (IsVertical() ? 1 : -1), IsVertical() ? TB_LINEDOWN : TB_LINEUP); return true;
    case VK_PRIOR: MoveByUser(position_ - page, TB_PAGEUP); return true;
    case VK_NEXT: MoveByUser(position_ + page, TB_PAGEDOWN); return true;
    case VK_HOME: MoveByUser(lowest_, TB_TOP); return true;
    case VK_END: MoveByUser(highest_, TB_BOTTOM); return true;
    default: return false;
    }
}

void Trackbar::Follow(LPARAM mouse)
{
    // This undoes HandleStart(). With a way of 200 pixels, a range of 0 to 100 and no grip, a
    // mouse at 57 gives (57 - 7) / 200 = 0.25 and so position 25, whose handle starts at 50 and
    // has its middle at 57. Outside the bar the part is clamped to an end.
    int middle = (IsVertical() ? SignedHighWord(mouse) : SignedLowWord(mouse)) - grip_;
    double part = Length() > 0 ? (middle - handle_size / 2.0) / Length() : 0;
    int position = lowest_ + static_cast<int>(std::lround(std::clamp(part, 0.0, 1.0) * (highest_ - lowest_)));
    // Moves that round to the same position are not reported.
    if (position != position_)
        MoveByUser(position, TB_THUMBTRACK);
}

void Trackbar::MoveByUser(int position, UINT request)
{
    // The position is limited and stored first, so the parent finds the final value whether it
    // reads the message or asks with TBM_GETPOS.
    SetPosition(position, true);
    // Scroll messages carry a position only with the two thumb requests. It has 16 bits there, so
    // a parent with larger values has to ask with TBM_GETPOS.
    bool by_handle = request == TB_THUMBTRACK || request == TB_THUMBPOSITION;
    SendMessageW(Parent(), IsVertical() ? WM_VSCROLL : WM_HSCROLL, MakeLong(request, by_handle ? position_ : 0),
                 reinterpret_cast<LPARAM>(window_));
    SendNotification(TBN_MOVED);
}

// ---- Painting ----

int Trackbar::Length() const
{
    RECT area = GetClientRect(window_);
    return (IsVertical() ? area.Height() : area.Width()) - handle_size;
}

int Trackbar::HandleStart() const
{
    // A range of a single value would divide by zero below.
    if (highest_ == lowest_)
        return 0;
    // The product is formed in floating point, as the way times a large offset could overflow an
    // int.
    return static_cast<int>(std::lround(Length() * (static_cast<double>(position_) - lowest_) / (highest_ - lowest_)));
}

RECT Trackbar::HandleArea() const
{
    RECT area = GetClientRect(window_);
    int start = HandleStart(), across = ((IsVertical() ? area.Width() : area.Height()) - handle_size) / 2;
    if (IsVertical())
        return {across, start, across + handle_size, start + handle_size};
    return {start, across, start + handle_size, across + handle_size};
}

void Trackbar::Paint(HDC dc, const RECT&)
{
    RECT area = GetClientRect(window_);
    DrawGround(dc, area, WM_CTLCOLORSTATIC);
    theme::State state = GetState();
    RECT handle = HandleArea();

    RECT way = area, done;
    if (IsVertical()) {
        // The track is 14 - 5 - 5 = 4 pixels thick. The part from the lowest value to the handle's
        // middle is painted over it, in an enabled bar only, and the handle comes last to cover
        // the joint.
        way = {handle.left + 5, area.top + 3, handle.right - 5, area.bottom - 3};
        done = {way.left, way.top, way.right, handle.top + handle_size / 2};
    } else {
        way = {area.left + 3, handle.top + 5, area.right - 3, handle.bottom - 5};
        done = {way.left, way.top, handle.left + handle_size / 2, way.bottom};
    }
    if (Style() & TBS_AUTOTICKS)
        PaintTicks(dc, state.enabled ? Colors().mark_edge : Colors().disabled_edge);
    theme::FillRounded(dc, way, state.enabled ? Colors().track : Colors().disabled_edge, 2);
    if (state.enabled)
        theme::FillRounded(dc, done, Colors().accent, 2);

    COLORREF edge = !state.enabled ? Colors().disabled_edge : state.focused ? Colors().focus : theme::Edge;
    COLORREF face = !state.enabled ? theme::DisabledText
                    : dragged_     ? theme::Gray(0xFF)
                    : hot_         ? theme::Gray(0xF4)
                                   : theme::Gray(0xDC);
    // The edge is a full disc with the face laid on top: of 14 pixels, a line of 3 leaves a face
    // of 8 and a line of 1 leaves 12.
    theme::FillRounded(dc, handle, edge, handle_size);
    int line = state.focused ? 3 : 1;
    theme::FillRounded(dc, {handle.left + line, handle.top + line, handle.right - line, handle.bottom - line}, face,
                       handle_size);
}

void Trackbar::PaintTicks(HDC dc, COLORREF color)
{
    RECT handle = HandleArea();
    // 64 bits hold the difference between any two ints and keep value from overflowing at the end
    // of the loop.
    int64_t range = static_cast<int64_t>(highest_) - lowest_;
    // Each step needs about three pixels. A way of 200 allows 66 steps, so 0 to 100 gets no ticks
    // at a distance of 1 but does at 2, which makes 50 steps.
    if (range / tick_distance_ > Length() / 3)
        return; // they would run together
    for (int64_t value = 0; value <= range; value += tick_distance_) {
        // Half a handle is added so that a tick meets the handle's middle: value 50 of 100 on a
        // way of 200 lies at 107. An empty range gets one tick at the start.
        int at = handle_size / 2 +
                 (range ? static_cast<int>(std::lround(static_cast<double>(Length()) * value / range)) : 0);
        if (IsVertical())
            theme::FillArea(dc, {handle.right + 1, at, handle.right + 4, at + 1}, color);
        else
            theme::FillArea(dc, {at, handle.bottom + 1, at + 1, handle.bottom + 4}, color);
    }
}

} // namespace

void RegisterTrackbar()
{
    RegisterControl<Trackbar>(TRACKBAR_CLASS);
}

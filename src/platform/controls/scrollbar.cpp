// Scroll bar: says where the user wants to go; its owner moves it there.
#include "platform/controls/private/control.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr uintptr_t repeat_timer = 1;
constexpr int shortest_thumb = 24;

// Message numbers shared by OnMessage and the owner functions at the end; the second follows as
// 0x2901.
enum : UINT { SBM_SETSCROLLINFO = 0x2900, SBM_GETSCROLLINFO };

// position_ changes in SetInfo alone, when the owner answers a request. During a drag the wanted
// place lives in track_, and layout and GetInfo use it as long as held_ is Thumb.
class ScrollBar : public Control {
public:
    using Control::Control;
    LRESULT OnMessage(UINT message, WPARAM first, LPARAM second) override;

private:
    enum Part { None, LineUp, PageUp, Thumb, PageDown, LineDown };
    struct Layout {
        int arrow = 0; // length of an arrow at each end
        int thumb_start = 0, thumb_length = 0;
        int way = 0; // pixels that the thumb can move
        int length = 0;
    };

    bool IsVertical() const { return Style() & SBS_VERT; }
    // The greatest position that still shows a full page: a range of 0 to 99 with a page of 10
    // ends at 90. Pages of 0 and 1 both end at highest_.
    int Last() const { return std::max(lowest_, highest_ - std::max(0, page_ - 1)); }
    Layout GetLayout() const;
    RECT Across(int start, int end, int margin) const;
    int Along(LPARAM point) const { return IsVertical() ? SignedHighWord(point) : SignedLowWord(point); }
    Part PartAt(LPARAM point) const;

    void SetInfo(const SCROLLINFO& info);
    bool GetInfo(SCROLLINFO& info) const;

    void BeginPress(LPARAM point);
    void DragThumb(LPARAM point);
    void EndPress();
    void Ask(UINT request);
    void Paint(HDC dc, const RECT& dirty) override;

    int lowest_ = 0, highest_ = 100, page_ = 0, position_ = 0;
    int track_ = 0; // where the dragged thumb is
    Part held_ = None, under_mouse_ = None;
    LPARAM mouse_ = 0;
    int grip_ = 0;
};

LRESULT ScrollBar::OnMessage(UINT message, WPARAM first, LPARAM second)
{
    switch (message) {
    case WM_GETDLGCODE: return DLGC_WANTARROWS;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK: BeginPress(second); return 0;
    case WM_MOUSEMOVE:
        // Kept for the timer, which has no mouse position of its own.
        mouse_ = second;
        if (held_ == Thumb)
            DragThumb(second);
        if (Part part = PartAt(second); part != under_mouse_) {
            under_mouse_ = part;
            Redraw();
        }
        break;
    case WM_MOUSELEAVE: under_mouse_ = None; break;
    case WM_TIMER:
        // The first tick comes after the 350 ms set in BeginPress; setting the same timer again
        // makes the following ones 50 ms apart. A held thumb starts no timer, so the last case
        // below can only be PageDown.
        SetTimer(window_, repeat_timer, 50);
        if (PartAt(mouse_) == held_) // paging ends where the thumb meets the mouse
            Ask(held_ == LineUp     ? SB_LINEUP
                : held_ == LineDown ? SB_LINEDOWN
                : held_ == PageUp   ? SB_PAGEUP
                                    : SB_PAGEDOWN);
        return 0;
    // Releasing the capture brings WM_CAPTURECHANGED, and the press ends there. A capture lost to
    // another window takes the same path, so timer and held_ are cleared either way.
    case WM_LBUTTONUP: ReleaseCapture(); return 0;
    case WM_CAPTURECHANGED: EndPress(); return 0;
    case WM_KEYDOWN:
        switch (first) {
        case VK_UP:
        case VK_LEFT: Ask(SB_LINEUP); return 0;
        case VK_DOWN:
        case VK_RIGHT: Ask(SB_LINEDOWN); return 0;
        case VK_PRIOR: Ask(SB_PAGEUP); return 0;
        case VK_NEXT: Ask(SB_PAGEDOWN); return 0;
        case VK_HOME: Ask(SB_TOP); return 0;
        case VK_END: Ask(SB_BOTTOM); return 0;
        default: break;
        }
        break;
    case SBM_SETSCROLLINFO:
        SetInfo(*reinterpret_cast<const SCROLLINFO*>(second));
        if (first)
            Redraw();
        // The position after clamping, which may differ from the one that was sent.
        return position_;
    case SBM_GETSCROLLINFO: return GetInfo(*reinterpret_cast<SCROLLINFO*>(second));
    default: break;
    }
    return Control::OnMessage(message, first, second);
}

void ScrollBar::SetInfo(const SCROLLINFO& info)
{
    // Range, page and position build on one another in this order: the page is limited by the new
    // range, and Last() needs both.
    if (info.fMask & SIF_RANGE) {
        lowest_ = info.nMin;
        highest_ = std::max(info.nMin, info.nMax);
    }
    if (info.fMask & SIF_PAGE)
        page_ = static_cast<int>(std::min<int64_t>(info.nPage, static_cast<int64_t>(highest_) - lowest_ + 1));
    if (info.fMask & SIF_POS)
        position_ = info.nPos;
    // Done even without SIF_POS, since a smaller range or larger page can leave the old position
    // behind the end. With 0 to 99 and a page of 10, position 95 becomes 90.
    position_ = std::clamp(position_, lowest_, Last());
}

bool ScrollBar::GetInfo(SCROLLINFO& info) const
{
    // Fills in all values whatever fMask says.
    info.nMin = lowest_;
    info.nMax = highest_;
    info.nPage = page_;
    info.nPos = position_;
    info.nTrackPos = held_ == Thumb ? track_ : position_;
    return true;
}

// ---- The user ----

void ScrollBar::Ask(UINT request)
{
    // A scroll message has 16 bits for the position. An owner with a longer range can read
    // nTrackPos through GetScrollInfo while it handles the request.
    int position = request == SB_THUMBTRACK || request == SB_THUMBPOSITION ? track_ : 0;
    SendMessageW(Parent(), IsVertical() ? WM_VSCROLL : WM_HSCROLL, MakeLong(request, position),
                 reinterpret_cast<LPARAM>(window_));
}

void ScrollBar::BeginPress(LPARAM point)
{
    if (Style() & WS_TABSTOP)
        SetFocus(window_);
    held_ = PartAt(point);
    if (held_ == None)
        return;
    mouse_ = point;
    // Must be set before GetLayout below: held_ may already be Thumb, and the layout then takes
    // the thumb's place from track_. A value left from an earlier drag would give a wrong grip_.
    track_ = position_;
    // The distance from the thumb's start to the mouse, so that the thumb doesn't jump when the
    // drag begins.
    grip_ = Along(point) - GetLayout().thumb_start;
    SetCapture(window_);
    Redraw();
    if (held_ == Thumb)
        return;
    SetTimer(window_, repeat_timer, 350);
    // The first step happens at once; the timer adds the repeats.
    Ask(held_ == LineUp ? SB_LINEUP : held_ == LineDown ? SB_LINEDOWN : held_ == PageUp ? SB_PAGEUP : SB_PAGEDOWN);
}

void ScrollBar::DragThumb(LPARAM point)
{
    Layout layout = GetLayout();
    if (layout.way <= 0)
        return;
    // With an arrow of 10, a way of 100, a grip of 5 and the mouse at 65, the part is 0.5; between
    // 0 and 90 that is position 45. Beyond the ends the clamp holds the thumb at the first or last
    // position.
    double part = static_cast<double>(Along(point) - grip_ - layout.arrow) / layout.way;
    double range = static_cast<double>(Last()) - lowest_;
    int track = lowest_ + static_cast<int>(std::lround(std::clamp(part, 0.0, 1.0) * range));
    // The owner hears of a drag only when it reaches another position, not for every pixel.
    if (track == track_)
        return;
    track_ = track;
    Redraw();
    Ask(SB_THUMBTRACK);
}

void ScrollBar::EndPress()
{
    if (held_ == None)
        return;
    KillTimer(window_, repeat_timer);
    // Asked while held_ is still Thumb, so that GetInfo reports the dragged place to an owner that
    // looks it up. Once held_ is cleared the thumb is drawn at position_, wherever the owner has
    // put that.
    if (held_ == Thumb)
        Ask(SB_THUMBPOSITION);
    held_ = None;
    Redraw();
    Ask(SB_ENDSCROLL);
}

// ---- Place of the parts ----

ScrollBar::Layout ScrollBar::GetLayout() const
{
    RECT area = GetClientRect(window_);
    Layout layout;
    layout.length = IsVertical() ? area.Height() : area.Width();
    // A bar too short for two arrows and as much again between them gives its whole length to the
    // thumb.
    layout.arrow = layout.length >= 3 * theme::ScrollBarWidth ? theme::ScrollBarWidth : 0;
    int room = layout.length - 2 * layout.arrow;
    double range = static_cast<double>(highest_) - lowest_ + 1;
    // The thumb takes the share of the room that the page has of the range, or a quarter if no
    // page is set. In a room of 200 with a range of 0 to 99 and a page of 10 that is 20, raised to
    // 24. The way is then 176, and position 45 of 90 puts the thumb 88 behind the arrow.
    int length = page_ > 0 ? static_cast<int>(room * (page_ / range)) : room / 4;
    layout.thumb_length = std::min(room, std::max(shortest_thumb, length));
    layout.way = room - layout.thumb_length;
    double steps = static_cast<double>(Last()) - lowest_;
    int shown = held_ == Thumb ? track_ : position_;
    layout.thumb_start = layout.arrow;
    if (steps > 0)
        layout.thumb_start +=
            static_cast<int>(std::lround(layout.way * (static_cast<double>(shown) - lowest_) / steps));
    else
        layout.thumb_length = layout.way = 0; // nowhere to go
    return layout;
}

ScrollBar::Part ScrollBar::PartAt(LPARAM point) const
{
    // While the mouse is captured it can be outside the bar. It is then on no part, and the
    // repeats pause until it returns.
    if (!GetClientRect(window_).Contains({SignedLowWord(point), SignedHighWord(point)}))
        return None;
    Layout layout = GetLayout();
    int at = Along(point);
    // With nowhere to go the arrows don't react either.
    if (layout.thumb_length == 0)
        return None;
    if (at < layout.arrow)
        return LineUp;
    if (at >= layout.length - layout.arrow)
        return LineDown;
    if (at < layout.thumb_start)
        return PageUp;
    return at < layout.thumb_start + layout.thumb_length ? Thumb : PageDown;
}

RECT ScrollBar::Across(int start, int end, int margin) const
{
    RECT area = GetClientRect(window_);
    if (IsVertical())
        return {area.left + margin, start, area.right - margin, end};
    return {start, area.top + margin, end, area.bottom - margin};
}

void ScrollBar::Paint(HDC dc, const RECT&)
{
    Layout layout = GetLayout();
    const theme::Palette& colors = Colors();
    const COLORREF thumb = colors.is_light ? colors.mark_edge : theme::ScrollThumb;
    theme::FillArea(dc, GetClientRect(window_), colors.is_light ? colors.header : theme::ScrollGround);
    bool usable = IsWindowEnabled(window_) && layout.thumb_length > 0;
    if (layout.arrow) {
        auto paint_arrow = [&](Part part, int start, theme::Direction direction) {
            RECT area = Across(start, start + layout.arrow, 0);
            // While one part is held, the others don't light up as the mouse passes over them.
            bool bright = usable && (held_ == part || (held_ == None && under_mouse_ == part));
            theme::DrawArrow(dc, area, direction, bright ? colors.text : usable ? thumb : colors.disabled_face);
        };
        paint_arrow(LineUp, 0, IsVertical() ? theme::Direction::Up : theme::Direction::Left);
        paint_arrow(LineDown, layout.length - layout.arrow,
                    IsVertical() ? theme::Direction::Down : theme::Direction::Right);
    }
    if (!usable)
        return;
    COLORREF color = held_ == Thumb ? colors.text : under_mouse_ == Thumb ? colors.quiet_text : thumb;
    theme::FillRounded(dc, Across(layout.thumb_start, layout.thumb_start + layout.thumb_length, 3), color,
                       theme::ScrollBarWidth);
}

} // namespace

void RegisterScrollBar()
{
    RegisterControl<ScrollBar>(WC_SCROLLBAR);
}

// ---- For owners ----

int SetScrollInfo(HWND bar, const SCROLLINFO& info, bool redraw)
{
    // The pointer to `info` travels inside the message, so the bar must belong to this process.
    return static_cast<int>(SendMessageW(bar, SBM_SETSCROLLINFO, redraw, reinterpret_cast<LPARAM>(&info)));
}

bool GetScrollInfo(HWND bar, SCROLLINFO& info)
{
    return SendMessageW(bar, SBM_GETSCROLLINFO, 0, reinterpret_cast<LPARAM>(&info)) != 0;
}

int SetScrollPos(HWND bar, int position, bool redraw)
{
    SCROLLINFO info;
    // Read first, because setting returns the new position and callers want the old one.
    int previous = GetScrollPos(bar);
    info.fMask = SIF_POS;
    info.nPos = position;
    SetScrollInfo(bar, info, redraw);
    return previous;
}

int GetScrollPos(HWND bar)
{
    SCROLLINFO info;
    // A window that doesn't answer the message counts as being at 0.
    return GetScrollInfo(bar, info) ? info.nPos : 0;
}

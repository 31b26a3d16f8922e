#include "platform/controls/private/field.h"
#include "platform/drawing/private/drawing_core.h"

#include <algorithm>
#include <cairo/cairo.h>

LRESULT Field::OnMessage(UINT message, WPARAM first, LPARAM second)
{
    switch (message) {
    case WM_CREATE: // two pixels: what is inside spares the round corners
        SetWindowLongPtrW(window_, GWL_EXSTYLE, GetWindowLongPtrW(window_, GWL_EXSTYLE) | WS_EX_CLIENTEDGE);
        break;
    case WM_SIZE: UpdateBars(); break;
    case WM_NCPAINT: PaintEdge(); return 0;
    case WM_HSCROLL:
    case WM_VSCROLL: OnBar(reinterpret_cast<HWND>(second), LowWord(first)); return 0;
    case WM_MOUSEWHEEL:
    case WM_MOUSEHWHEEL:
        if (OnWheel(message, SignedHighWord(first)))
            return 0;
        break;
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
    case WM_ENABLE: RedrawEdge(); break;
    case WM_MOUSEMOVE: // only the edge shows that the mouse is there
        if (!hot_ && TrackMouseEvent(window_)) {
            hot_ = true;
            RedrawEdge();
        }
        return 0;
    case WM_MOUSELEAVE:
        hot_ = false;
        RedrawEdge();
        return 0;
    default: break;
    }
    return Control::OnMessage(message, first, second);
}

// ---- Painting ----

theme::State Field::GetState() const
{
    theme::State state = Control::GetState();
    state.ground = theme::Ground;
    return state;
}

void Field::DrawFieldGround(HDC dc, const RECT& area)
{
    SelectObject(dc, font_);
    SetBkMode(dc, TRANSPARENT);
    const theme::State state = GetState();
    SetTextColor(dc, state.enabled ? Colors().text : Colors().disabled_text);
    theme::FillArea(dc, area, theme::GetFieldColor(state));
}

void Field::PaintEdge()
{
    HDC dc = GetWindowDC(window_);
    RECT place = GetWindowRect(window_), window{0, 0, place.Width(), place.Height()};
    RECT client = ClientToScreen(window_, GetClientRect(window_));
    cairo_t* cr = DcCairo(dc);
    cairo_rectangle(cr, 0, 0, window.right, window.bottom);
    cairo_rectangle(cr, client.right - place.left, client.top - place.top, -client.Width(), client.Height());
    ClipWholePixels(cr);
    DrawGround(dc, window, WM_CTLCOLORDLG);
    theme::DrawField(dc, window, GetState());
    if (IsWindowVisible(vertical_) && IsWindowVisible(horizontal_)) { // between the bars
        const int right = client.right - place.left, bottom = client.bottom - place.top;
        theme::FillArea(dc, {right, bottom, right + theme::ScrollBarWidth, bottom + theme::ScrollBarWidth},
                        theme::ScrollGround);
    }
    ReleaseDC(window_, dc);
}

void Field::RedrawEdge()
{
    if (IsWindowVisible(window_))
        SendMessageW(window_, WM_NCPAINT);
}

// ---- Scrolling ----

SIZE Field::PageSize() const
{
    RECT client = GetClientRect(window_);
    return {client.Width(), std::max(0, client.Height() - FixedTop())};
}

void Field::SetContentSize(SIZE size)
{
    if (size == content_)
        return;
    content_ = size;
    UpdateBars();
}

void Field::ScrollTo(POINT offset)
{
    SIZE page = PageSize();
    offset = {std::clamp(offset.x, 0, std::max(0, content_.cx - page.cx)),
              std::clamp(offset.y, 0, std::max(0, content_.cy - page.cy))};
    if (offset == offset_)
        return;
    offset_ = offset;
    UpdateBars();
    OnScrolled();
}

void Field::ScrollToShow(const RECT& part)
{
    SIZE page = PageSize();
    POINT offset = offset_;
    // When it doesn't fit, its start is what counts.
    offset.x = std::min(std::max(offset.x, part.right - page.cx), part.left);
    offset.y = std::min(std::max(offset.y, part.bottom - page.cy), part.top);
    ScrollTo(offset);
}

void Field::UpdateBars()
{
    if (updating_)
        return;
    updating_ = true;
    RECT place = GetWindowRect(window_);
    const int edge = 2;
    const int bar = theme::ScrollBarWidth;
    SIZE room{place.Width() - 2 * edge, place.Height() - 2 * edge};
    bool vertical = false, horizontal = false;
    for (int pass = 0; pass < 2; ++pass) { // each bar takes room from the other
        if (!HasBars())
            break;
        vertical = content_.cy + FixedTop() > room.cy - (horizontal ? bar : 0) && room.cy > 2 * bar;
        horizontal = content_.cx > room.cx - (vertical ? bar : 0) && room.cy > 2 * bar;
    }
    SetFrame(window_, {0, 0, vertical ? bar : 0, horizontal ? bar : 0});
    SIZE client{room.cx - (vertical ? bar : 0), room.cy - (horizontal ? bar : 0)};
    ShowBar(vertical_, true, vertical, {edge + client.cx, edge, edge + client.cx + bar, edge + client.cy});
    ShowBar(horizontal_, false, horizontal, {edge, edge + client.cy, edge + client.cx, edge + client.cy + bar});

    SIZE page = PageSize();
    offset_ = {std::clamp(offset_.x, 0, std::max(0, content_.cx - page.cx)),
               std::clamp(offset_.y, 0, std::max(0, content_.cy - page.cy))};
    if (vertical)
        SetBar(vertical_, content_.cy, page.cy, offset_.y);
    if (horizontal)
        SetBar(horizontal_, content_.cx, page.cx, offset_.x);
    updating_ = false;
}

void Field::ShowBar(HWND& bar, bool vertical, bool shown, const RECT& place)
{
    if (shown && !bar)
        bar = CreateWindowExW(WS_EX_FRAMEPART, WC_SCROLLBAR, L"", WS_CHILD | (vertical ? SBS_VERT : SBS_HORZ), 0, 0, 0,
                              0, window_);
    if (!bar)
        return;
    if (shown)
        SetWindowPos(bar, nullptr, place.left, place.top, place.Width(), place.Height(), SWP_NOZORDER | SWP_NOACTIVATE);
    ShowWindow(bar, shown ? SW_SHOWNOACTIVATE : SW_HIDE);
}

void Field::SetBar(HWND bar, int whole, int page, int position)
{
    SCROLLINFO info;
    info.fMask = SIF_RANGE | SIF_PAGE | SIF_POS;
    info.nMax = whole - 1;
    info.nPage = page;
    info.nPos = position;
    SetScrollInfo(bar, info, true);
}

void Field::OnBar(HWND bar, UINT request)
{
    bool vertical = bar == vertical_;
    SIZE page = PageSize(), line = LineSize();
    int& position = vertical ? offset_.y : offset_.x;
    int length = vertical ? page.cy : page.cx, step = vertical ? line.cy : line.cx;
    int target = position;
    SCROLLINFO info;
    switch (request) {
    case SB_LINEUP: target -= step; break;
    case SB_LINEDOWN: target += step; break;
    case SB_PAGEUP: target -= std::max(step, length - step); break;
    case SB_PAGEDOWN: target += std::max(step, length - step); break;
    case SB_TOP: target = 0; break;
    case SB_BOTTOM: target = vertical ? content_.cy : content_.cx; break;
    case SB_THUMBTRACK:
    case SB_THUMBPOSITION:
        if (GetScrollInfo(bar, info))
            target = info.nTrackPos;
        break;
    default: return;
    }
    ScrollTo(vertical ? POINT{offset_.x, target} : POINT{target, offset_.y});
}

bool Field::OnWheel(UINT message, int turn)
{
    SIZE page = PageSize(), line = LineSize();
    bool sideways = message == WM_MOUSEHWHEEL || GetKeyState(VK_SHIFT) < 0;
    if (sideways ? content_.cx <= page.cx : content_.cy <= page.cy)
        return false; // for the window behind
    constexpr int lines_per_notch = 3;
    wheel_rest_ += turn * lines_per_notch * (sideways ? line.cx : line.cy);
    int pixels = wheel_rest_ / WHEEL_DELTA; // fine wheels send parts of a notch
    wheel_rest_ -= pixels * WHEEL_DELTA;
    if (message == WM_MOUSEHWHEEL)
        pixels = -pixels;
    ScrollTo(sideways ? POINT{offset_.x - pixels, offset_.y} : POINT{offset_.x, offset_.y - pixels});
    return true;
}

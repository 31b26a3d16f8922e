/*
 * Shows a popup of rows at an anchor rectangle and lets the mouse pick one. Open creates the
 * window and hands it the Owner, which supplies row count, row height and painting; the Owner must
 * live as long as the window. The list takes the mouse capture, so a press outside reaches it too
 * and ends the choice. The outcome goes to OnListDone as a row or -1; the list doesn't close
 * itself.
 */
#include "platform/controls/private/drop_list.h"

#include <algorithm>
#include <utility>

namespace {

constexpr wchar_t drop_list_class[] = L"DropList";

} // namespace

HWND DropList::Open(Owner& owner, HWND control, const RECT& anchor, int width, int height, int chosen)
{
    RegisterControl<DropList>(drop_list_class);
    MONITORINFO monitor;
    GetMonitorInfoW(MonitorFromRect(anchor, MONITOR_DEFAULTTONEAREST), monitor);
    const int below = monitor.rcWork.bottom - anchor.bottom, above = anchor.top - monitor.rcWork.top;
    // Downwards unless the list doesn't fit there and there is more room above. With a work area
    // from 0 to 1000 and an anchor from 900 to 930, a height of 200 finds 70 below and 900 above,
    // so the list spans 700 to 900.
    const bool upwards = height > below && above > below;
    height = std::min(height, upwards ? above : below);
    const int left = std::max(monitor.rcWork.left, std::min(anchor.left, monitor.rcWork.right - width));
    HWND list = CreateWindowExW(WS_EX_NOACTIVATE | WS_EX_TOPMOST, drop_list_class, L"", WS_POPUP, left,
                                upwards ? anchor.top - height : anchor.bottom, width, height, control, 0, &owner);
    Choose(list, chosen);
    ShowWindow(list, SW_SHOWNOACTIVATE);
    SetCapture(list);
    return list;
}

void DropList::Choose(HWND window, int row)
{
    if (auto* list = GetWindowStateAs<Control>(window))
        static_cast<DropList*>(list)->Mark(row);
}

int DropList::GetChosen(HWND window)
{
    auto* list = GetWindowStateAs<Control>(window);
    return list ? static_cast<DropList*>(list)->chosen_ : -1;
}

LRESULT DropList::OnMessage(UINT message, WPARAM first, LPARAM second)
{
    const POINT point{SignedLowWord(second), SignedHighWord(second)};
    switch (message) {
    case WM_CREATE:
        owner_ = static_cast<Owner*>(reinterpret_cast<const CREATESTRUCTW*>(second)->lpCreateParams);
        SetContentSize({0, owner_->RowCount() * owner_->ListRowHeight()});
        break;
    case WM_MOUSEMOVE:
        if (const int row = RowAt(point); row >= 0 && row != chosen_) {
            Redraw(RowArea(std::exchange(chosen_, row)));
            Redraw(RowArea(row));
        }
        return 0;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK: OnPress(point); return 0;
    case WM_LBUTTONUP: // also of the press that opened the list
        if (const int row = RowAt(point); row >= 0)
            owner_->OnListDone(row);
        return 0;
    case WM_RBUTTONDOWN: owner_->OnListDone(-1); return 0;
    case WM_CAPTURECHANGED:
        if (!IsChild(window_, reinterpret_cast<HWND>(second))) // the scroll bar may have it for a while
            owner_->OnListDone(-1);
        return 0;
    case WM_VSCROLL: {
        LRESULT done = Field::OnMessage(message, first, second);
        // The bar had the capture while it was dragged. Without taking it back, later presses
        // outside wouldn't reach the list.
        if (LowWord(first) == SB_ENDSCROLL)
            SetCapture(window_);
        return done;
    }
    case WM_MOUSEWHEEL: Field::OnMessage(message, first, second); return 0;
    default: break;
    }
    return Field::OnMessage(message, first, second);
}

// Because the list holds the capture, presses on its own scroll bar arrive here and are handed on
// in the bar's coordinates. A press on the border does nothing.
void DropList::OnPress(POINT point)
{
    if (GetClientRect(window_).Contains(point))
        return; // chosen when the button is let go
    const POINT on_screen = ClientToScreen(window_, point);
    const HWND bar = WindowFromPoint(on_screen);
    if (IsChild(window_, bar)) {
        const POINT in_bar = ScreenToClient(bar, on_screen);
        SendMessageW(bar, WM_LBUTTONDOWN, MK_LBUTTON, MakeLong(in_bar.x, in_bar.y));
    } else if (!GetWindowRect(window_).Contains(on_screen)) {
        owner_->OnListDone(-1);
    }
}

void DropList::Mark(int row)
{
    chosen_ = row;
    Redraw();
    const int height = owner_->ListRowHeight();
    if (row >= 0)
        ScrollToShow({0, row * height, 0, (row + 1) * height});
}

RECT DropList::RowArea(int row) const
{
    const int height = owner_->ListRowHeight(), top = row * height - Offset().y;
    return {0, top, GetClientRect(window_).right, top + height};
}

int DropList::RowAt(POINT point) const
{
    if (!GetClientRect(window_).Contains(point))
        return -1;
    // The inverse of RowArea: with rows 20 high and an offset of 40, y = 65 gives 105 / 20 = row
    // 5, which RowArea puts at 60 to 80.
    const int row = (point.y + Offset().y) / owner_->ListRowHeight();
    return row < owner_->RowCount() ? row : -1;
}

void DropList::Paint(HDC dc, const RECT& dirty)
{
    DrawFieldGround(dc, dirty);
    const int height = owner_->ListRowHeight();
    const int first = std::max(0, (dirty.top + Offset().y) / height);
    // The bottom of dirty is exclusive: unscrolled, 0 to 40 with rows of 20 paints rows 0 and 1,
    // not 2.
    const int last = std::min(owner_->RowCount() - 1, (dirty.bottom - 1 + Offset().y) / height);
    for (int row = first; row <= last; ++row)
        owner_->PaintRow(dc, row, RowArea(row), row == chosen_);
}

#include "ui/toolkit/controls/split_bar.h"

#include "platform/drawing/theme.h"

CVX_ControlSplitBar::CVX_ControlSplitBar(Orientation orientation)
    : DrawnControl(L"WNDCLASS_CONTROLSPLITBAR"), orientation_(orientation)
{
    takes_focus_ = false;
}

bool CVX_ControlSplitBar::Create(const CVX_Rect& area, CVX_Window parent)
{
    static int last_id = 0;
    return CreateIn(parent, ItemId(++last_id), area, {}, GetKind());
}

void CVX_ControlSplitBar::OnPaint(HDC dc)
{
    const CVX_Rect area = GetClientRect();
    theme::FillArea(dc, area, GetSysColor(COLOR_MENU));
    const auto draw_line = [&](int at, COLORREF color) {
        const CVX_Rect line = orientation_ == Orientation::Vertical ? CVX_Rect{at, 0, at + 1, area.bottom}
                                                                    : CVX_Rect{0, at, area.right, at + 1};
        theme::FillArea(dc, line, color);
    };
    const int thickness = orientation_ == Orientation::Vertical ? area.right : area.bottom;
    draw_line(0, theme::Gray(0xE3));
    draw_line(1, theme::Gray(0xFF));
    draw_line(thickness - 1, theme::Gray(0x69));
    draw_line(thickness - 2, theme::Gray(0xA0));
}

void CVX_ControlSplitBar::OnLButtonDown(int x, int y, UINT)
{
    drag_start_ = {x, y};
    SetCapture();
    dragging_ = true;
}

void CVX_ControlSplitBar::OnMouseMove(int x, int y, UINT)
{
    if (dragging_)
        OnDrag(x, y);
}

void CVX_ControlSplitBar::OnLButtonUp(int, int, UINT)
{
    ReleaseCapture();
}

void CVX_ControlSplitBar::OnCaptureLost()
{
    dragging_ = false;
}

bool CVX_ControlSplitBar::OnSetCursor()
{
    SetCursor(LoadSystemCursor(orientation_ == Orientation::Vertical ? IDC_SIZEWE : IDC_SIZENS));
    return true;
}

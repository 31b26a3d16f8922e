#include "ui/toolkit/controls/split_bar.h"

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
    theme::FillArea(dc, GetClientRect(), ground);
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

#include "ui/toolkit/controls/menu_button.h"

#include "platform/drawing/theme.h"
#include "platform/windows/menu.h"

void FillTwoTone(HDC dc, const CVX_Rect& area, int upper_gray, int lower_gray)
{
    const int middle = (area.top + area.bottom) / 2;
    theme::FillArea(dc, {area.left, area.top, area.right, middle}, theme::Gray(upper_gray));
    theme::FillArea(dc, {area.left, middle, area.right, area.bottom}, theme::Gray(lower_gray));
}

void CVX_VornMenuButton::SetMenu(const CVX_Menu& menu, bool use_first_sub_menu)
{
    menu_ = use_first_sub_menu ? menu.GetSubMenu(0).GetHandle() : menu.GetHandle();
}

void CVX_VornMenuButton::OnPress()
{
    Click();
}

void CVX_VornMenuButton::Click()
{
    if (before_click && before_click())
        return;
    if (!menu_)
        return click_event.Fire(this);
    const CVX_Rect place = GetScreenRect();
    const int chosen = TrackPopupMenu(menu_, TPM_RETURNCMD, place.left, place.bottom, GetParent().GetWindow());
    command_event.Fire(static_cast<unsigned long>(chosen));
}

void CVX_VornMenuButton::DrawItem(HDC dc) const
{
    const CVX_Rect area = GetClientRect();
    FillTwoTone(dc, area);
    theme::DrawFrame(dc, {area.left - 2, area.top, area.right, area.bottom}, theme::Gray(100));
    const int x = area.Width() / 2 - 8, y = area.Height() / 2 - 8;
    DrawIconEx(dc, x, y, icon_.Get());
    if (hot_)
        DrawIconEx(dc, x, y, hot_icon_.Get());
}

std::optional<LRESULT> CVX_VornMenuButton::OnMessage(UINT message, WPARAM first, LPARAM second)
{
    switch (message) {
    case WM_PAINT: {
        PAINTSTRUCT paint;
        DrawItem(BeginPaint(GetWindow(), paint));
        EndPaint(GetWindow(), paint);
        return 0;
    }
    case WM_MOUSEMOVE:
    case WM_MOUSELEAVE:
        if (const bool hot = message == WM_MOUSEMOVE && TrackMouseEvent(GetWindow()); hot != hot_) {
            hot_ = hot;
            Invalidate();
        }
        return 0;
    default: return ActingButton::OnMessage(message, first, second);
    }
}

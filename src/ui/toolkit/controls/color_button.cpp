#include "ui/toolkit/controls/color_button.h"

#include <utility>

CVX_ControlColorButton::~CVX_ControlColorButton()
{
    DeleteObject(swatch_);
}

bool CVX_ControlColorButton::OnAttach()
{
    ShowSwatch();
    return ActingButton::OnAttach();
}

void CVX_ControlColorButton::SetColor(const CVX_VornColor& color)
{
    color_ = color;
    ShowSwatch();
}

void CVX_ControlColorButton::ShowSwatch()
{
    const SIZE size = GetSize();
    if (size.cx < 1 || size.cy < 1)
        return;
    const HBITMAP before = std::exchange(swatch_, CreateDIBSection(size.cx, size.cy));
    const HDC dc = CreateCompatibleDC();
    SelectObject(dc, swatch_);
    const HBRUSH brush = CreateSolidBrush(color_.ToColorRef());
    FillRect(dc, {0, 0, size.cx, size.cy}, brush);
    DeleteObject(brush);
    DeleteDC(dc);
    SetPicture(swatch_);
    DeleteObject(before);
}

std::optional<LRESULT> CVX_ControlColorButton::OnMessage(UINT message, WPARAM first, LPARAM second)
{
    if (message == WM_SIZE)
        ShowSwatch();
    return ActingButton::OnMessage(message, first, second);
}

void CVX_ControlColorButton::OnPress()
{
    const HWND window = GetWindow(), parent = GetParent().GetWindow();
    CVX_VornColor color = color_;
    const bool picked = PickColor(parent, color);
    if (FindControl(window) != this) // it may have ended with its dialog
        return;
    if (picked)
        SetColor(color);
    PostMessageW(parent, WM_COMMAND, MakeLong(GetId(), BN_CLICKED), reinterpret_cast<LPARAM>(window));
}

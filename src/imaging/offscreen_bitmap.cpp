#include "imaging/offscreen_bitmap.h"

#include "foundation/color.h"
#include "platform/window.h"

#include <algorithm>
#include <utility>

bool CVX_OffscreenBitmap::Create(int width, int height, int bits_per_pixel)
{
    Release();
    width_ = std::max(1, width);
    height_ = std::max(1, height);
    bits_per_pixel_ = bits_per_pixel;
    context_ = CreateCompatibleDC();
    bitmap_ = context_ ? CreateDIBSection(width_, height_) : nullptr;
    if (!bitmap_) {
        Release();
        return false;
    }
    previous_bitmap_ = SelectObject(context_, bitmap_);
    SetBkMode(context_, TRANSPARENT);
    return true;
}

void CVX_OffscreenBitmap::Release()
{
    if (context_ && bitmap_)
        SelectObject(context_, previous_bitmap_);
    if (context_)
        DeleteDC(context_);
    for (HGDIOBJ object : {HGDIOBJ(bitmap_), HGDIOBJ(brush_), HGDIOBJ(pen_)})
        if (object)
            DeleteObject(object);
    context_ = nullptr;
    bitmap_ = previous_bitmap_ = nullptr;
    brush_ = nullptr;
    pen_ = nullptr;
}

void CVX_OffscreenBitmap::SetColor(COLORREF color)
{
    if (!context_ || (brush_ && GetBrushColor(brush_) == color))
        return;
    HBRUSH old_brush = std::exchange(brush_, CreateSolidBrush(color));
    HPEN old_pen = std::exchange(pen_, CreatePen(PS_SOLID, 1, color));
    SelectObject(context_, brush_);
    SelectObject(context_, pen_);
    SetTextColor(context_, color);
    if (old_brush) {
        DeleteObject(old_brush);
        DeleteObject(old_pen);
    }
}

void CVX_OffscreenBitmap::Clear(COLORREF color)
{
    FillRectColor({0, 0, width_, height_}, color);
}

void CVX_OffscreenBitmap::FillRectColor(const CVX_Rect& area, COLORREF color)
{
    if (!context_)
        return;
    HBRUSH brush = CreateSolidBrush(color);
    FillRect(context_, area, brush);
    DeleteObject(brush);
}

void CVX_OffscreenBitmap::FillRectColor(const CVX_Rect& area, const CVX_VornColor& color)
{
    FillRectColor(area, color.ToColorRef());
}

void CVX_OffscreenBitmap::FrameRectColor(const CVX_Rect& area, COLORREF color)
{
    if (!context_)
        return;
    HBRUSH brush = CreateSolidBrush(color);
    FrameRect(context_, area, brush);
    DeleteObject(brush);
}

void CVX_OffscreenBitmap::BlitToWindow(HWND window, const POINT* source, const CVX_Rect* target) const
{
    if (!context_)
        return;
    const POINT from = source ? *source : POINT{};
    const CVX_Rect area = target ? *target : GetClientRect(window);
    HDC dc = GetDC(window);
    BitBlt(dc, area.left, area.top, area.Width(), area.Height(), context_, from.x, from.y);
    ReleaseDC(window, dc);
}

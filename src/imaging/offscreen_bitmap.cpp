/*
 * Sizes an off-screen bitmap and fills areas of it with a color through its context.
 */
#include "imaging/offscreen_bitmap.h"

#include <algorithm>

bool CVX_OffscreenBitmap::Create(int width, int height, int bits_per_pixel)
{
    // CVX_MemoryBitmap refuses sizes below 1, so an empty control still gets a bitmap.
    width_ = std::max(1, width);
    height_ = std::max(1, height);
    bits_per_pixel_ = bits_per_pixel;
    return bitmap_.Create(width_, height_);
}

void CVX_OffscreenBitmap::Clear(COLORREF color)
{
    FillRectColor({0, 0, width_, height_}, color);
}

void CVX_OffscreenBitmap::FillRectColor(const CVX_Rect& area, COLORREF color)
{
    HBRUSH brush = CreateSolidBrush(color);
    FillRect(Context(), area, brush);
    DeleteObject(brush);
}

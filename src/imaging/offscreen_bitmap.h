// A bitmap in memory that controls and panels draw into before it is copied to their window.
#pragma once

#include "imaging/memory_bitmap.h"
#include "platform/drawing/drawing.h"

// Without a bitmap, drawing does nothing.
class CVX_OffscreenBitmap {
public:
    bool Create(int width, int height, int bits_per_pixel); // at least one pixel large
    void Release() { bitmap_.Destroy(); }

    HDC Context() const { return bitmap_.GetContext(); }
    HBITMAP Bitmap() const { return bitmap_.GetBitmap(); }
    int Width() const { return width_; }
    int Height() const { return height_; }
    int BitsPerPixel() const { return bits_per_pixel_; } // as asked for; the bitmap always has 32

    void Clear(COLORREF color);
    void FillRectColor(const CVX_Rect& area, COLORREF color);

private:
    CVX_MemoryBitmap bitmap_;
    int width_ = 0, height_ = 0, bits_per_pixel_ = 24;
};

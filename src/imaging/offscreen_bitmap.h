// A bitmap in memory that controls and panels draw into before it is copied to their window.
#pragma once

#include "platform/drawing.h"

struct CVX_VornColor;

class CVX_OffscreenBitmap {
public:
    CVX_OffscreenBitmap() = default;
    ~CVX_OffscreenBitmap() { Release(); }
    CVX_OffscreenBitmap(const CVX_OffscreenBitmap&) = delete;
    CVX_OffscreenBitmap& operator=(const CVX_OffscreenBitmap&) = delete;

    bool Create(int width, int height, int bits_per_pixel); // at least one pixel large
    void Release();

    HDC Context() const { return context_; } // null before Create
    HBITMAP Bitmap() const { return bitmap_; }
    int Width() const { return width_; }
    int Height() const { return height_; }
    int BitsPerPixel() const { return bits_per_pixel_; } // as asked for; the bitmap always has 32

    void SetColor(COLORREF color); // of brush, pen and text from now on
    void Clear(COLORREF color);
    void FillRectColor(const CVX_Rect& area, COLORREF color);
    void FillRectColor(const CVX_Rect& area, const CVX_VornColor& color);
    void FrameRectColor(const CVX_Rect& area, COLORREF color); // one pixel, inside

    // The area of this size, from the point or the top left corner on, into the window's area or all of the window.
    void BlitToWindow(HWND window, const POINT* source = nullptr, const CVX_Rect* target = nullptr) const;

private:
    HDC context_ = nullptr;
    HBITMAP bitmap_ = nullptr, previous_bitmap_ = nullptr;
    HBRUSH brush_ = nullptr;
    HPEN pen_ = nullptr;
    int width_ = 0, height_ = 0, bits_per_pixel_ = 24;
};

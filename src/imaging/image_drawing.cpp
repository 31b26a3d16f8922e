// Pictures into the bitmaps of device contexts, which hold blue, green, red, alpha.
#include "imaging/image.h"
#include "imaging/offscreen_bitmap.h"

#include <algorithm>
#include <cairo.h>
#include <cmath>

namespace {

// Calls the function for each pixel that lies on the bitmap: from the picture, to the bitmap.
template<class Function>
void ForEachPixel(const CVX_Image& image, HBITMAP bitmap, int x, int y, Function function)
{
    BITMAP target;
    if (image.IsEmpty() || image.bitsPerPixel < 24 || !GetObjectW(bitmap, target))
        return;
    GdiFlush(bitmap, true);
    cairo_surface_t* surface = GetBitmapSurface(bitmap);
    // One variable receives both factors, so the scale is taken to be the same across and down.
    double scale = 1;
    cairo_surface_get_device_scale(surface, &scale, &scale);
    // Turns a coordinate of the drawing into a device pixel, rounded up and kept within the
    // bitmap. Rounding up keeps the divisions below from falling before the picture's first pixel:
    // at scale 1.5, x = 1 starts at column 2, and 2 / 1.5 gives 1 again, which is the picture's
    // column 0.
    const auto fine = [&](int at, int end) {
        return static_cast<int>(std::clamp(std::ceil(at * scale), 0.0, 1.0 * end));
    };
    const int width = cairo_image_surface_get_width(surface), height = cairo_image_surface_get_height(surface);
    const int left = fine(x, width), right = fine(x + image.width, width);
    for (int row = fine(y, height); row < fine(y + image.height, height); ++row) {
        auto* to = static_cast<uint8_t*>(target.bmBits) + size_t(row) * target.bmWidthBytes + size_t(left) * 4;
        const uint8_t* from = image.Row(static_cast<int>(row / scale) - y);
        for (int column = left; column < right; ++column, to += 4)
            function(from + (static_cast<int>(column / scale) - x) * image.BytesPerPixel(), to);
    }
    GdiFlush(bitmap, false);
}

// Swaps red and blue and reads no fourth byte, so that it serves pictures of 24 and of 32 bits.
void CopyPixel(const uint8_t* from, uint8_t* to)
{
    to[0] = from[2];
    to[1] = from[1];
    to[2] = from[0];
    to[3] = 255;
}

} // namespace

void CVX_Image::CopyToDC(CVX_OffscreenBitmap& bitmap, int x, int y) const
{
    ForEachPixel(*this, bitmap.Bitmap(), x, y, CopyPixel);
}

void CVX_Image::AlphaBlendToDC(CVX_OffscreenBitmap& bitmap, int x, int y) const
{
    // With 24 bits, from[3] would belong to the next pixel. The qualified call passes by an
    // override of CopyToDC.
    if (bitsPerPixel != 32) {
        CVX_Image::CopyToDC(bitmap, x, y);
        return;
    }
    ForEachPixel(*this, bitmap.Bitmap(), x, y, [](const uint8_t* from, uint8_t* to) {
        const int alpha = from[3];
        if (alpha == 0)
            return;
        // The colors count as straight: red 200 with alpha 128 over 100 gives (25600 + 12700) /
        // 255 = 150.
        for (int i = 0; i < 3; ++i)
            to[i] = static_cast<uint8_t>((from[2 - i] * alpha + to[i] * (255 - alpha)) / 255);
        to[3] = 255;
    });
}

HBITMAP CVX_Image::CreateDib24(int bitmap_width, int bitmap_height) const
{
    void* bits = nullptr;
    HBITMAP bitmap = CreateDIBSection(bitmap_width, bitmap_height, &bits);
    if (!bitmap)
        return nullptr;
    std::fill_n(static_cast<uint8_t*>(bits), size_t(bitmap_width) * bitmap_height * 4, uint8_t(255));
    GdiFlush(bitmap, false);
    // A picture wider than the bitmap starts at a negative x and loses both sides: 160 in 100
    // starts at -30.
    ForEachPixel(*this, bitmap, (bitmap_width - width) / 2, 0, CopyPixel);
    return bitmap;
}

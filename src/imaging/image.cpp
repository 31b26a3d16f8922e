/*
 * Keeps a picture as one block of pixels with its size and depth, and resizes, flips, blends and
 * masks it. Allocate, CopyFrom and ResizedCopy hand finished pixels to TakeOver, which drops the
 * old ones and the palette first. Resizing computes the new pixels before it gives up the old, so
 * a failure changes nothing. The functions at the end work on bare rows of pixels and convert
 * between straight and premultiplied colors or between 24 and 32 bits.
 */
#include "imaging/image.h"

#include "imaging/resample.h"

#include <algorithm>
#include <cmath>

namespace {

// The picture's proportions inside the box, at least one pixel each way.
SIZE FitInto(SIZE box, SIZE picture)
{
    // Tries the full width of the box first. For a box of 100 by 100, a picture of 200 by 100 gets
    // 100 by 50; one of 100 by 200 would be 200 high, so the height decides and the width becomes
    // 50.
    const double height = std::trunc(double(box.cx) * picture.cy / picture.cx);
    if (height <= box.cy)
        return {box.cx, std::max(1, static_cast<int>(height))};
    return {std::max(1, static_cast<int>(double(picture.cx) / picture.cy * box.cy)), box.cy};
}

// What of the area lies inside a picture of this size.
CVX_Rect Clipped(const CVX_Rect& area, int width, int height)
{
    // For an area entirely outside, right or bottom may come out below left or top. Loops over it
    // then don't run, and Allocate refuses such a size.
    return {std::max(0, area.left), std::max(0, area.top), std::min(width, area.right), std::min(height, area.bottom)};
}

} // namespace

// Reads no format and leaves the picture as it is.
bool CVX_Image::Load(const CVX_FilePath&)
{
    return false;
}

bool CVX_Image::Allocate(int new_width, int new_height, int new_bits_per_pixel)
{
    Clear();
    if (new_width < 1 || new_height < 1)
        return false;
    const uint64_t row = uint64_t(new_width) * (new_bits_per_pixel / 8); // at most 35 bits
    // Checked before the multiplication by the height, which could overflow 64 bits with a longer
    // row. An empty buffer afterwards also counts as failure; the old pixels are gone by then.
    if (row > MaxPixelBytes)
        return false;
    PixelBuffer new_pixels(row * new_height);
    if (new_pixels.empty())
        return false;
    TakeOver(new_width, new_height, new_bits_per_pixel, std::move(new_pixels));
    return true;
}

// The buffer comes by value, so it is complete before Clear drops the old one. The resolution
// stays.
void CVX_Image::TakeOver(int new_width, int new_height, int new_bits_per_pixel, PixelBuffer new_pixels)
{
    Clear();
    width = new_width;
    height = new_height;
    bitsPerPixel = new_bits_per_pixel;
    pixels = std::move(new_pixels);
}

bool CVX_Image::CopyFrom(const CVX_Image& source)
{
    if (this == &source)
        return true;
    TakeOver(source.width, source.height, source.bitsPerPixel, source.pixels);
    dpiX = source.dpiX;
    dpiY = source.dpiY;
    // A copy that didn't get its memory has another size than the source.
    return pixels.size() == source.pixels.size();
}

void CVX_Image::Clear()
{
    // The size, depth and resolution keep their last values.
    pixels = {};
    palette.clear();
}

void CVX_Image::Resize(int new_width, int new_height, bool keep_aspect)
{
    const SIZE size = {width, height};
    SIZE wanted = {new_width, new_height};
    // An empty picture has to leave here, because FitInto divides by the picture's sides.
    if (IsEmpty() || wanted == size)
        return;
    if (keep_aspect)
        wanted = FitInto(wanted, size);
    PixelBuffer resized = ResamplePixels(pixels.data(), size, wanted, bitsPerPixel);
    if (resized.empty())
        return;
    pixels = std::move(resized);
    width = wanted.cx;
    height = wanted.cy;
}

// An empty picture, a box of exactly the picture's size or a failed resampling leaves the target
// untouched.
void CVX_Image::ResizedCopy(CVX_Image& target, int box_width, int box_height) const
{
    const SIZE size = {width, height}, box = {box_width, box_height};
    if (IsEmpty() || box == size)
        return;
    const SIZE fitted = FitInto(box, size);
    PixelBuffer resized = ResamplePixels(pixels.data(), size, fitted, bitsPerPixel);
    if (resized.empty())
        return;
    target.TakeOver(fitted.cx, fitted.cy, bitsPerPixel, std::move(resized));
}

void CVX_Image::FlipVertical()
{
    if (IsEmpty())
        return;
    // Swaps rows from the outside in. Of five, 0 goes with 4 and 1 with 3; the middle one stays.
    for (int top = 0, bottom = height - 1; top < bottom; ++top, --bottom)
        std::swap_ranges(Row(top), Row(top) + Stride(), Row(bottom));
}

void CVX_Image::BlendImage(const CVX_Image& source, const CVX_Rect& target, double opacity)
{
    if (source.IsEmpty() || IsEmpty())
        return;
    if (source.width != target.Width() || source.height != target.Height()) {
        CVX_Image scaled;
        scaled.CopyFrom(source);
        scaled.Resize(target.Width(), target.Height(), false);
        // Resize leaves the size alone when it fails. Without this check, the call would then
        // repeat itself without end.
        if (scaled.width == target.Width() && scaled.height == target.Height())
            BlendImage(scaled, target, opacity);
        return;
    }
    const CVX_Rect area = Clipped(target, width, height);
    for (int y = area.top; y < area.bottom; ++y) {
        // Skips what was cut off: for a target starting at -5, reading begins at the source's
        // column 5.
        const uint8_t* from = source.Row(y - target.top) + (area.left - target.left) * source.BytesPerPixel();
        uint8_t* to = Row(y) + area.left * BytesPerPixel();
        for (int x = area.left; x < area.right; ++x, from += source.BytesPerPixel(), to += BytesPerPixel()) {
            // Opacity goes from 0 to 1. At 0.5 an opaque pixel gets 127, and 200 over 100 gives
            // (200 * 127 + 100 * 128) / 255 = 149. The source's colors have to be straight; an
            // alpha byte in this picture stays as it is.
            const int alpha = static_cast<int>((source.bitsPerPixel == 32 ? from[3] : 255) * opacity);
            for (int i = 0; i < 3; ++i)
                to[i] = static_cast<uint8_t>((from[i] * alpha + to[i] * (255 - alpha)) / 255);
        }
    }
}

void CVX_Image::SetPalette(std::span<const PaletteColor> colors)
{
    palette.clear();
    for (const PaletteColor& color : colors)
        palette.push_back({color.red, color.green, color.blue});
}

// The mask is 0 where the picture is opaque and 255 where it is transparent. The target has to be
// another picture, since Allocate replaces its pixels before the reading starts.
void CVX_Image::ExtractAlphaMask(int bits, CVX_Image& target, const CVX_Rect* area, int threshold) const
{
    const CVX_Rect part = Clipped(area ? *area : CVX_Rect{0, 0, width, height}, width, height);
    if (IsEmpty() || !target.Allocate(part.Width(), part.Height(), bits))
        return;
    // Without an alpha channel everything is opaque, hence 0 throughout.
    if (bitsPerPixel != 32) {
        std::fill(target.pixels.begin(), target.pixels.end(), uint8_t(0));
        return;
    }
    uint8_t* to = target.pixels.data();
    for (int y = part.top; y < part.bottom; ++y) {
        for (int x = part.left; x < part.right; ++x) {
            const int transparency = 255 - Row(y)[4 * x + 3];
            // With a threshold of 200, an alpha of 40 gives 215 and so 255, while an alpha of 100
            // stays at 155. The value fills each byte of the target's pixel; its rows have no
            // gaps, so the pointer simply runs on.
            to = std::fill_n(to, target.BytesPerPixel(), uint8_t(transparency > threshold ? 255 : transparency));
        }
    }
}

void PremultiplyPixels(uint8_t* pixels, size_t count)
{
    for (uint8_t* end = pixels + 4 * count; pixels != end; pixels += 4) {
        if (pixels[3] == 255)
            continue;
        const double alpha = pixels[3] / 255.0;
        // Rounds down: 200 at alpha 128 becomes 100.
        for (int i = 0; i < 3; ++i)
            pixels[i] = static_cast<uint8_t>(pixels[i] * alpha);
    }
}

void UnpremultiplyPixels(uint8_t* pixels, size_t count)
{
    for (uint8_t* end = pixels + 4 * count; pixels != end; pixels += 4) {
        const int alpha = pixels[3];
        // Alpha 0 would divide by zero, and its color is lost anyway.
        if (alpha == 0 || alpha == 255)
            continue;
        for (int i = 0; i < 3; ++i)
            pixels[i] = static_cast<uint8_t>(std::min(255, pixels[i] * 255 / alpha));
    }
}

// Different depths have to be 24 and 32 bits, either way round; alpha is dropped or set to 255,
// and the colors aren't recalculated. The two ranges must not overlap.
void CopyPixels(const uint8_t* from, int from_bits, uint8_t* to, int to_bits, size_t count)
{
    if (from_bits == to_bits) {
        std::memcpy(to, from, count * (from_bits / 8));
        return;
    }
    for (; count > 0; --count, from += from_bits / 8, to += to_bits / 8) {
        std::copy_n(from, 3, to);
        if (to_bits == 32)
            to[3] = 255;
    }
}

// The program's one kind of raster picture: what is shown, stored, filtered or traced.
#pragma once

#include "imaging/pixel_buffer.h"
#include "platform/system/rect.h"
#include "platform/system/types.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

class CVX_FilePath;
class CVX_OffscreenBitmap;

struct PaletteColor {
    uint8_t red = 0, green = 0, blue = 0, unused = 0;
    friend bool operator==(const PaletteColor&, const PaletteColor&) = default;
};

// Rows run from top to bottom without padding. A pixel is one grey byte, or red, green, blue and perhaps alpha.
// Colors are straight, but premultiplied with alpha in pictures that CVX_ImagePng decoded or that CopyToImage took from
// a drawing surface: those want UnpremultiplyPixels before they are saved or drawn with their alpha again.
class CVX_Image {
public:
    CVX_Image() = default;
    CVX_Image(const CVX_Image&) = default;
    CVX_Image(CVX_Image&&) = default;
    CVX_Image& operator=(const CVX_Image&) = default;
    CVX_Image& operator=(CVX_Image&&) = default;
    virtual ~CVX_Image() = default;

    // Filling
    virtual bool Load(const CVX_FilePath& path);                          // by the classes that read a format
    bool Allocate(int new_width, int new_height, int new_bits_per_pixel); // pixels are not cleared; false: no pixels
    void TakeOver(int new_width, int new_height, int new_bits_per_pixel, PixelBuffer new_pixels);
    bool CopyFrom(const CVX_Image& source); // without palette and transparency flag
    virtual void Clear();                   // drops pixels and palette, keeps the size

    // Pixels
    bool IsEmpty() const { return pixels.empty(); }
    int BytesPerPixel() const { return bitsPerPixel / 8; }
    int64_t Stride() const { return int64_t(width) * BytesPerPixel(); }
    uint8_t* Row(int y) { return pixels.data() + y * Stride(); }
    const uint8_t* Row(int y) const { return pixels.data() + y * Stride(); }

    // Changing
    void Resize(int new_width, int new_height, bool keep_aspect);
    void FlipVertical();
    void BlendImage(const CVX_Image& source, const CVX_Rect& target, double opacity);
    void SetPalette(std::span<const PaletteColor> colors);
    bool GetFlag() const { return hasTransparency; }
    void SetFlag(bool has_transparency) { hasTransparency = has_transparency; }

    // Copying
    void ResizedCopy(CVX_Image& target, int box_width, int box_height) const; // untouched where the size is the same
    // 255 - alpha in every byte, or 255 where that exceeds the threshold.
    void ExtractAlphaMask(int bits, CVX_Image& target, const CVX_Rect* area, int threshold) const;

    // Encoding; nothing when it fails
    std::optional<std::string> EncodePng(int compression = 9) const; // 24 or 32 bits, with the resolution
    std::optional<std::string> EncodeJpeg() const;                   // 24 bits

    // Drawing into device bitmaps, cut off at their edges; not with 8 bits
    void AlphaBlendToDC(CVX_OffscreenBitmap& bitmap, int x, int y) const;
    virtual void CopyToDC(CVX_OffscreenBitmap& bitmap, int x, int y) const;
    HBITMAP CreateDib24(int bitmap_width, int bitmap_height) const; // opaque, on white, in the middle of the top edge

    int width = 0, height = 0;
    int dpiX = 72, dpiY = 72;
    int bitsPerPixel = 0; // 8, 24 or 32
    PixelBuffer pixels;
    std::vector<PaletteColor> palette; // colors of a quantized picture; its pixels don't index it
    bool hasTransparency = false;      // the user may want to act on the alpha values
};

// Red, green, blue, alpha: colors to and from the form in which they are already multiplied with alpha.
void PremultiplyPixels(uint8_t* pixels, size_t count);
void UnpremultiplyPixels(uint8_t* pixels, size_t count);

// From 24 or 32 bits to 24 or 32 bits; new alpha is 255.
void CopyPixels(const uint8_t* from, int from_bits, uint8_t* to, int to_bits, size_t count);

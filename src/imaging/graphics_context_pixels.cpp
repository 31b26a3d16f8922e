// The drawing surface's pixels to and from pictures and files.
#include "geometry/point.h"
#include "imaging/codecs/image_png.h"
#include "imaging/graphics_context.h"
#include "imaging/sharpen.h"
#include "platform/drawing/drawing.h"

#include <algorithm>

namespace {

constexpr int ThumbnailWidth = 240;

// The rows of an image surface, null for others. A pixel has 4 bytes (blue, green, red, alpha), 1 on masks.
uint8_t* PixelsOf(cairo_surface_t* surface)
{
    if (!surface || cairo_surface_get_type(surface) != CAIRO_SURFACE_TYPE_IMAGE)
        return nullptr;
    // Finishes pending drawing, so that the memory is up to date before it is read or written
    // directly.
    cairo_surface_flush(surface);
    return cairo_image_surface_get_data(surface);
}

bool IsOpaque(const CVX_PngPixels& surface)
{
    for (int y = 0; y < surface.height; ++y) {
        const uint8_t* row = surface.pixels + size_t(y) * surface.surface_stride;
        // Ands the alpha bytes of a row, which gives 255 only if each one is 255. The check after
        // each row ends the search early.
        uint8_t least = 255;
        for (int x = 0; x < surface.width; ++x)
            least &= row[4 * x + 3];
        if (least != 255)
            return false;
    }
    return true;
}

// Pictures and files have one pixel for one.
bool CopyAtPlainSize(const CVX_GraphicsContext& fine, CVX_GraphicsContext& plain)
{
    if (!plain.Create(fine.Width(), fine.Height(), SurfaceKind::Picture))
        return false;
    fine.PaintRegionTo(plain, 0, 0, 0, 0, fine.Width(), fine.Height());
    // Has to follow Create, which resets the origin. SavePng needs it and the resolution.
    plain.origin = fine.origin;
    plain.dpi_x = fine.dpi_x;
    plain.dpi_y = fine.dpi_y;
    return true;
}

} // namespace

bool CVX_GraphicsContext::CopyToImage(CVX_Image& image) const
{
    // The plain copy has a fineness of 1, so the second call goes straight to the loop below.
    if (Fineness() != 1) {
        CVX_GraphicsContext plain;
        return CopyAtPlainSize(*this, plain) && plain.CopyToImage(image);
    }
    const uint8_t* row = PixelsOf(surface_);
    // The surface is checked first, so without readable pixels the image keeps its content;
    // Allocate would clear it.
    if (!row || !image.Allocate(width_, height_, 32))
        return false;
    for (int y = 0; y < height_; ++y, row += GetStride()) {
        uint8_t* to = image.Row(y);
        for (int x = 0; x < width_; ++x, to += 4) {
            // Turns cairo's blue, green, red into red, green, blue. A mask becomes black with its
            // value as alpha; on an opaque surface the fourth byte has no meaning, so 255 takes
            // its place.
            const uint8_t* from = bits_per_pixel_ == 8 ? row + x : row + 4 * x;
            to[0] = bits_per_pixel_ == 8 ? 0 : from[2];
            to[1] = bits_per_pixel_ == 8 ? 0 : from[1];
            to[2] = bits_per_pixel_ == 8 ? 0 : from[0];
            to[3] = bits_per_pixel_ == 8 ? from[0] : bits_per_pixel_ == 24 ? 255 : from[3];
        }
    }
    return true;
}

std::unique_ptr<CVX_Image> CVX_GraphicsContext::CreateImage() const
{
    auto image = std::make_unique<CVX_Image>();
    if (!CopyToImage(*image))
        return nullptr;
    UnpremultiplyPixels(image->pixels.data(), image->pixels.size() / 4);
    return image;
}

void CVX_GraphicsContext::DrawImage(const CVX_Image& image, int x, int y, bool bottom_up)
{
    // A finer surface has several pixels for one of the picture's, so they can't be written one
    // for one. The picture goes onto a plain surface first, and a device context copies it from
    // there.
    if (CVX_GraphicsContext plain; Fineness() != 1 && plain.Create(image.width, image.height, SurfaceKind::Picture)) {
        plain.DrawImage(image, 0, 0, bottom_up);
        const HDC dc = CreateSurfaceDC(surface_);
        plain.BlitToDC(0, 0, dc, x, y, image.width, image.height);
        DeleteDC(dc);
        return;
    }
    uint8_t* pixels = PixelsOf(surface_);
    if (!pixels || image.IsEmpty() || bits_per_pixel_ == 8)
        return;
    const int bytes = image.BytesPerPixel();
    // Cuts the picture to the surface: at x = -10, a picture 50 wide on a surface 30 wide fills
    // columns 0 to 29, and reading starts at its column 10. Entirely outside, right is not above
    // left and no pixel is written.
    const int left = std::max(0, x), right = std::min(width_, x + image.width);
    for (int row = std::max(0, y); row < std::min(height_, y + image.height); ++row) {
        const uint8_t* from = image.Row(bottom_up ? image.height - 1 - (row - y) : row - y) + (left - x) * bytes;
        uint8_t* to = pixels + size_t(row) * GetStride() + 4 * left;
        for (int column = left; column < right; ++column, from += bytes, to += 4) {
            // One byte is a gray, used for all three colors; otherwise red and blue change places.
            const int last = bytes == 1 ? 0 : 2;
            to[0] = from[last];
            to[1] = from[last / 2];
            to[2] = from[0];
            to[3] = bytes == 4 ? from[3] : 255;
        }
        // Cairo expects premultiplied colors. By now the pointer is behind the row's last pixel,
        // so it goes back by the number written.
        if (bytes == 4 && right > left)
            PremultiplyPixels(to - 4 * (right - left), right - left);
    }
    // Tells cairo that the memory was changed behind its back; it might otherwise go on using
    // older content.
    cairo_surface_mark_dirty(surface_);
}

HBITMAP CVX_GraphicsContext::CreateDib24() const
{
    CVX_Image image;
    return CopyToImage(image) ? image.CreateDib24(width_, height_) : nullptr;
}

bool CVX_GraphicsContext::SavePng(const CVX_FilePath& path) const
{
    if (Fineness() != 1) {
        CVX_GraphicsContext plain;
        return CopyAtPlainSize(*this, plain) && plain.SavePng(path);
    }
    const uint8_t* pixels = PixelsOf(surface_);
    // A negative origin would point to memory before the first pixel.
    if (!pixels || origin.x < 0 || origin.y < 0)
        return false;
    const int surface_bytes = bits_per_pixel_ == 8 ? 1 : 4;
    // Describes the visible part within the surface, without copying: for a width of 100 and an
    // origin at 20, rows are 80 pixels long. The stride remains that of the whole surface, so that
    // each row still leads to the next.
    CVX_PngPixels visible = {.width = width_ - origin.x,
                             .height = height_ - origin.y,
                             .bitsPerPixel = bits_per_pixel_,
                             .pixels = pixels + size_t(origin.y) * GetStride() + surface_bytes * origin.x,
                             .dpiX = static_cast<int>(dpi_x),
                             .dpiY = static_cast<int>(dpi_y),
                             .palette = {},
                             .surface_stride = GetStride()};
    if (int64_t(visible.width) * visible.height > 1'000'000)
        visible.compression = 6; // the highest takes twice as long, and saves hardly anything
    // Leaves out an alpha channel that says nothing. This also covers opaque windows that came
    // through the plain copy, which has 32 bits.
    if (bits_per_pixel_ == 32 && IsOpaque(visible))
        visible.bitsPerPixel = 24;
    return CVX_ImagePng::SaveFile(visible, path);
}

bool CVX_GraphicsContext::CopyToThumbnail(CVX_Image& image) const
{
    if (!CopyToImage(image))
        return false;
    if (width_ > ThumbnailWidth) {
        // 1000 by 500 becomes 240 by 120; a very flat picture keeps one row. Multiplying before
        // dividing keeps the fraction from being lost early.
        image.Resize(ThumbnailWidth, std::max(1, height_ * ThumbnailWidth / width_), false);
        for (int i = 0; i < 3; ++i)
            SharpenImage(image);
    }
    // Comes last, since resizing needs premultiplied colors: there, transparent pixels add no
    // color of their own to their neighbors.
    UnpremultiplyPixels(image.pixels.data(), image.pixels.size() / 4);
    return true;
}

bool CVX_GraphicsContext::SaveThumbnailPng(const CVX_FilePath& path) const
{
    CVX_Image image;
    return CopyToThumbnail(image) && WritePngFile(image, path);
}

#include "imaging/codecs/image_png.h"

#include "foundation/file_path.h"
#include "imaging/codecs/png_decoder.h"
#include "platform/system/cancel.h"
#include "platform/system/files.h"

#include <algorithm>
#include <png.h>

namespace {

void AppendBytes(png_structp png, png_bytep data, size_t count)
{
    static_cast<std::string*>(png_get_io_ptr(png))->append(reinterpret_cast<const char*>(data), count);
}

void Fail(png_structp png, png_const_charp)
{
    png_longjmp(png, 1);
}

void Ignore(png_structp, png_const_charp) {}

enum class ColorOrder { RedFirst, BlueFirst };

// As the file has it. `row` has room for one that is converted.
const uint8_t* GetRow(const CVX_PngPixels& image, int y, uint8_t* row)
{
    const int bytes = image.bitsPerPixel / 8;
    const size_t stride = image.surface_stride > 0 ? image.surface_stride : size_t(image.width) * bytes;
    const uint8_t* source = image.pixels + y * stride;
    if (bytes == 1 && image.palette.empty()) {
        for (int x = 0; x < image.width; ++x)
            std::fill_n(row + 3 * x, 3, source[x]);
        return row;
    }
    if (image.surface_stride == 0 || bytes == 1)
        return source;
    if (bytes == 4) {
        std::copy_n(source, 4 * size_t(image.width), row);
        UnpremultiplyPixels(row, image.width);
        return row;
    }
    for (int x = 0; x < image.width; ++x)
        std::copy_n(source + 4 * x, 3, row + 3 * x);
    return row;
}

// Errors jump out of this function, so nothing in it may need a destructor.
bool Encode(png_structp png, png_infop info, const CVX_PngPixels& image, ColorOrder order, bool with_resolution,
            uint8_t* row)
{
    if (setjmp(png_jmpbuf(png)))
        return false;
    const bool indexed = !image.palette.empty();
    png_set_compression_level(png, image.compression);
    if (!indexed)
        png_set_compression_mem_level(png, 9);
    png_set_IHDR(png, info, image.width, image.height, 8,
                 indexed                    ? PNG_COLOR_TYPE_PALETTE
                 : image.bitsPerPixel == 32 ? PNG_COLOR_TYPE_RGB_ALPHA
                                            : PNG_COLOR_TYPE_RGB,
                 PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
    if (indexed) {
        png_color colors[256];
        const size_t count = std::min<size_t>(image.palette.size(), 256);
        for (size_t i = 0; i < count; ++i)
            colors[i] = {image.palette[i].red, image.palette[i].green, image.palette[i].blue};
        png_set_PLTE(png, info, colors, static_cast<int>(count));
    }
    if (with_resolution)
        png_set_pHYs(png, info, (image.dpiX * 10000u + 127) / 254, (image.dpiY * 10000u + 127) / 254,
                     PNG_RESOLUTION_METER);
    png_write_info(png, info);
    if (order == ColorOrder::BlueFirst && image.bitsPerPixel != 8)
        png_set_bgr(png);

    for (int y = 0; y < image.height; ++y) {
        if (IsCancelled())
            return false;
        png_write_row(png, GetRow(image, y, row));
    }
    png_write_end(png, info);
    return true;
}

std::optional<std::string> Encode(const CVX_PngPixels& image, ColorOrder order, bool with_resolution)
{
    if (!image.pixels || image.width < 1 || image.height < 1)
        return {};
    std::string file;
    std::vector<uint8_t> row(4 * size_t(image.width));
    png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, Fail, Ignore);
    png_infop info = png ? png_create_info_struct(png) : nullptr;
    bool encoded = false;
    if (info) {
        png_set_write_fn(png, &file, AppendBytes, nullptr);
        encoded = Encode(png, info, image, order, with_resolution, row.data());
    }
    png_destroy_write_struct(&png, &info);
    return encoded ? std::optional(std::move(file)) : std::nullopt;
}

CVX_PngPixels PixelsOf(const CVX_Image& image)
{
    return {image.width, image.height, image.bitsPerPixel, image.pixels.data(), image.dpiX, image.dpiY, {}};
}

bool WriteFile(const std::optional<std::string>& file, const CVX_FilePath& path)
{
    return file && !path.IsEmpty() && ReplaceWholeFile(path.GetPath(), *file);
}

} // namespace

bool CVX_ImagePng::LoadFromMemory(std::string_view data)
{
    DecodedPng decoded;
    if (!DecodePng(data, decoded))
        return false;
    TakeOver(decoded.width, decoded.height, decoded.channels * 8, std::move(decoded.pixels));
    dpiX = decoded.dpi_x;
    dpiY = decoded.dpi_y;
    colorType = decoded.color_type;
    interlaceType = decoded.interlace_type;
    compressionType = decoded.compression_type;
    filterType = decoded.filter_type;
    channels = decoded.channels;
    if (channels == 4)
        PremultiplyPixels(pixels.data(), pixels.size() / 4);
    return true;
}

bool CVX_ImagePng::LoadFile(const CVX_FilePath& path)
{
    const std::optional<std::string> file = ReadWholeFile(path.GetPath());
    return file && LoadFromMemory(*file);
}

bool CVX_ImagePng::LoadResource(PictureId id)
{
    const std::span<const std::byte> data = FindResourceData(GetProgramModule(), L"GFXX", id);
    return LoadFromMemory({reinterpret_cast<const char*>(data.data()), data.size()});
}

bool CVX_ImagePng::SaveFile(const CVX_PngPixels& pixels, const CVX_FilePath& path)
{
    return WriteFile(Encode(pixels, ColorOrder::BlueFirst, pixels.dpiX != 72 || pixels.dpiY != pixels.dpiX), path);
}

bool WritePngFile(const CVX_Image& image, const CVX_FilePath& path)
{
    return WriteFile(Encode(PixelsOf(image), ColorOrder::RedFirst, false), path);
}

std::optional<std::string> CVX_Image::EncodePng(int compression) const
{
    if (bitsPerPixel != 24 && bitsPerPixel != 32)
        return {};
    CVX_PngPixels image = PixelsOf(*this);
    image.compression = compression;
    return Encode(image, ColorOrder::RedFirst, true);
}

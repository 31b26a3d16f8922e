/*
 * Turns PNG data, from memory or from a file, into packed rows of three or four 8-bit channels,
 * and can shrink a large picture while reading it. Both entry points go through DecodeFrom, which
 * owns the library's structures and the reducer and frees them whatever the result. Decode works
 * in the order that the library asks for: header, transformations, update, rows, end. An error in
 * the library or a callback jumps back to the start of Decode, which then returns false.
 */
#include "imaging/codecs/png_decoder.h"

#include "imaging/codecs/exif.h"
#include "imaging/codecs/reducing.h"
#include "platform/system/cancel.h"
#include "platform/system/files.h"

#include <cstdio>
#include <png.h>

namespace {

// The view behind the pointer loses its front with each call, so it also keeps the position.
// png_error doesn't return, so nothing is copied from past the end of the data.
void ReadBytes(png_structp png, png_bytep target, size_t count)
{
    auto& rest = *static_cast<std::string_view*>(png_get_io_ptr(png));
    if (count > rest.size())
        png_error(png, "cut off");
    std::memcpy(target, rest.data(), count);
    rest.remove_prefix(count);
}

// The library doesn't allow its error handler to return. This lands at the setjmp in Decode.
void Fail(png_structp png, png_const_charp)
{
    png_longjmp(png, 1);
}

void Ignore(png_structp, png_const_charp) {}

void ReadHeader(png_structp png, png_infop info, DecodedPng& image)
{
    png_read_info(png, info);
    image.interlace_type = png_get_interlace_type(png, info);
    image.compression_type = png_get_compression_type(png, info);
    image.filter_type = png_get_filter_type(png, info);

    png_uint_32 x = 0, y = 0;
    int unit = 0;
    if (png_get_pHYs(png, info, &x, &y, &unit) && unit == PNG_RESOLUTION_METER) { // else only the pixels' shape is told
        // The file counts pixels per meter: 2835 * 0.0254 + 0.5 is about 72.5, which is cut to 72.
        // A zero keeps the default.
        if (x != 0)
            image.dpi_x = static_cast<int>(x * 0.0254 + 0.5);
        if (y != 0)
            image.dpi_y = static_cast<int>(y * 0.0254 + 0.5);
    }
}

// Whatever the file holds becomes red, green, blue and perhaps alpha, 8 bits each.
void SetTransformations(png_structp png, png_infop info)
{
    const int color_type = png_get_color_type(png, info);
    png_set_strip_16(png);
    // Palettes become colors, grey of fewer bits becomes 8 bits, and a transparent color becomes
    // an alpha channel.
    png_set_expand(png);
    if (color_type == PNG_COLOR_TYPE_GRAY || color_type == PNG_COLOR_TYPE_GRAY_ALPHA)
        png_set_gray_to_rgb(png);
    double gamma = 0;
    if (png_get_gAMA(png, info, &gamma))
        png_set_gamma(png, 2.2, gamma);
}

// A file may tell it before or after its pixels.
int FindOrientation(png_structp png, png_infop info)
{
    png_uint_32 size = 0;
    png_bytep exif = nullptr;
    return png_get_eXIf_1(png, info, &size, &exif) ? ReadExifOrientation({reinterpret_cast<char*>(exif), size}) : 1;
}

// Errors jump out of the following functions, so nothing in them may need a destructor.

void StopIfCancelled(png_structp png, int y)
{
    if (y % 64 == 0 && IsCancelled())
        png_error(png, "cancelled");
}

void ReadRows(png_structp png, int passes, DecodedPng& image)
{
    const size_t stride = size_t(image.width) * image.channels;
    // Each pass fills in more pixels of the same rows, so the buffer must keep what earlier passes
    // left there.
    for (int pass = 0; pass < passes; ++pass)
        for (int y = 0; y < image.height; ++y) {
            StopIfCancelled(png, y);
            png_read_row(png, image.pixels.data() + y * stride, nullptr);
        }
}

void ReadReducedRows(png_structp png, const DecodedPng& image, PictureReducer& reducer)
{
    if (image.interlace_type == PNG_INTERLACE_NONE) {
        for (int y = 0; y < image.height; ++y) {
            StopIfCancelled(png, y);
            png_read_row(png, reducer.GetRoomForRow(), nullptr);
            reducer.TakeRow(y);
        }
        return;
    }
    // Interlace handling is off here, so a row holds only the pixels of its pass, side by side. In
    // the first pass these are columns 0, 8, 16 and so on, which the reducer learns from start and
    // step.
    for (int pass = 0; pass < PNG_INTERLACE_ADAM7_PASSES; ++pass) {
        // The library leaves out passes without columns too, and this loop has to keep in step
        // with it. A picture 4 wide has none in the second pass, which starts at column 4.
        if (PNG_PASS_COLS(static_cast<unsigned>(image.width), pass) == 0)
            continue;
        for (int y = PNG_PASS_START_ROW(pass); y < image.height; y += PNG_PASS_ROW_OFFSET(pass)) {
            png_read_row(png, reducer.GetRoomForRow(), nullptr);
            reducer.TakeRow(y, PNG_PASS_START_COL(pass), PNG_PASS_COL_OFFSET(pass));
        }
    }
}

bool Decode(png_structp png, png_infop info, DecodedPng& image, int enough, PictureReducer& reducer)
{
    if (setjmp(png_jmpbuf(png)))
        return false;
    // Nobody reads these, and the library would allocate whatever length they claim.
    static constexpr png_byte skipped[] = "tEXt\0zTXt\0iTXt\0sPLT\0pCAL\0sCAL\0iCCP";
    // Each name takes 5 bytes with its zero, so 35 bytes are 7 names. This has to come before the
    // header is read.
    png_set_keep_unknown_chunks(png, PNG_HANDLE_CHUNK_NEVER, skipped, sizeof skipped / 5);
    ReadHeader(png, info, image);
    SetTransformations(png, info);
    image.width = image.full_width = static_cast<int>(png_get_image_width(png, info));
    image.height = image.full_height = static_cast<int>(png_get_image_height(png, info));
    const int halvings = CountHalvings(image.width, image.height, enough);
    const int passes = halvings ? 1 : png_set_interlace_handling(png);
    png_read_update_info(png, info);

    image.channels = png_get_channels(png, info);
    image.color_type = png_get_color_type(png, info);
    const size_t stride = png_get_rowbytes(png, info);
    // ReadRows and the reducer count on exactly one byte per channel.
    if (stride != size_t(image.width) * image.channels || image.channels < 3)
        return false;
    if (halvings) {
        const bool interlaced = image.interlace_type != PNG_INTERLACE_NONE;
        if (!reducer.Begin({image.width, image.height, image.channels, interlaced}, halvings))
            return false;
        ReadReducedRows(png, image, reducer);
        reducer.Finish(image.width, image.height, image.channels, image.pixels);
    } else {
        image.pixels = PixelBuffer(uint64_t(stride) * image.height);
        if (image.pixels.empty())
            return false;
        ReadRows(png, passes, image);
    }
    png_read_end(png, info);
    image.orientation = FindOrientation(png, info);
    return true;
}

bool DecodeFrom(void* source, png_rw_ptr read, DecodedPng& image, int enough = 0)
{
    // Lives here and not in Decode, since a jump out of there would skip its destructor.
    PictureReducer reducer;
    image = {};
    png_structp png = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, Fail, Ignore);
    png_infop info = png ? png_create_info_struct(png) : nullptr;
    bool decoded = false;
    if (info) {
        png_set_read_fn(png, source, read);
        decoded = Decode(png, info, image, enough, reducer);
    }
    png_destroy_read_struct(&png, &info, nullptr);
    return decoded;
}

} // namespace

bool DecodePng(std::string_view data, DecodedPng& image)
{
    return DecodeFrom(&data, ReadBytes, image);
}

bool DecodePngFile(std::wstring_view path, DecodedPng& image, int enough)
{
    std::FILE* file = std::fopen(NativePath(path).c_str(), "re");
    if (!file)
        return false;
    const bool decoded = DecodeFrom(file, nullptr, image, enough); // the library's own reader
    std::fclose(file);
    return decoded;
}

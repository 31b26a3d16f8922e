/*
 * Gets resolution and orientation out of Exif data with libexif, and turns pictures upright. For a
 * PNG file, ReadOrientation looks up the Exif chunk and hands it to ReadExifOrientation, which
 * puts the "Exif" mark in front and calls ReadOrientation again. That second call no longer sees a
 * PNG signature and goes on to Parse. TurnUpright takes the number these functions return.
 */
#include "imaging/codecs/exif.h"

#include "imaging/image.h"

#include <algorithm>
#include <libexif/exif-data.h>
#include <memory>
#include <string>

namespace {

constexpr size_t SearchedBytes = 128'000;

std::optional<int> ReadResolution(ExifData* data, ExifTag tag)
{
    const ExifEntry* entry = exif_content_get_entry(data->ifd[EXIF_IFD_0], tag);
    if (!entry || entry->format != EXIF_FORMAT_RATIONAL || entry->size < 8)
        return {};
    const ExifRational value = exif_get_rational(entry->data, exif_data_get_byte_order(data));
    if (value.denominator == 0)
        return {};
    // Fractions are dropped, so 1/2 becomes 0 and is then taken as 72. The upper limit keeps the
    // cast from giving a negative number.
    const unsigned resolution = value.numerator / value.denominator;
    return resolution == 0 ? 72 : static_cast<int>(std::min<unsigned>(resolution, INT32_MAX));
}

using Exif = std::unique_ptr<ExifData, decltype(&exif_data_unref)>;

Exif Parse(std::string_view jpeg)
{
    Exif data(exif_data_new(), exif_data_unref);
    if (data) {
        exif_data_unset_option(data.get(), EXIF_DATA_OPTION_FOLLOW_SPECIFICATION); // it would invent a resolution
        exif_data_load_data(data.get(), reinterpret_cast<const unsigned char*>(jpeg.data()),
                            static_cast<unsigned>(std::min(jpeg.size(), SearchedBytes)));
    }
    return data;
}

// How the upright picture walks over the stored one
struct Orientation {
    // The first flag swaps the roles of rows and columns; the other two choose the stored corner
    // where the walk starts.
    bool along_columns, from_right, from_bottom;
};
// Indexed by orientation - 1. Orientation 6 is {true, false, true}: the walk starts at the bottom
// left and goes up the columns, so the stored left column becomes the top row.
constexpr Orientation orientations[] = {{false, false, false}, {false, true, false}, {false, true, true},
                                        {false, false, true},  {true, false, false}, {true, false, true},
                                        {true, true, true},    {true, true, false}};

// Nothing in most files
std::string_view FindPngExif(std::string_view png)
{
    constexpr size_t around = 12; // a length, a type and a checksum
    // Skips the signature of 8 bytes, which the caller has already found there.
    for (png.remove_prefix(8); png.size() >= around;) {
        size_t length = 0;
        for (const char byte : png.substr(0, 4))
            length = length << 8 | static_cast<uint8_t>(byte);
        // The loop's condition guarantees at least 12 bytes, so the subtraction can't wrap, and a
        // huge length can't overflow as it could in a sum.
        if (length > png.size() - around)
            break;
        if (png.substr(4, 4) == "eXIf")
            return png.substr(8, length);
        png.remove_prefix(around + length);
    }
    return {};
}

} // namespace

std::optional<SIZE> ReadJpegExif(std::string_view jpeg)
{
    const Exif data = Parse(jpeg);
    if (!data)
        return {};
    const std::optional<int> x = ReadResolution(data.get(), EXIF_TAG_X_RESOLUTION);
    const std::optional<int> y = ReadResolution(data.get(), EXIF_TAG_Y_RESOLUTION);
    if (!x || !y)
        return {};
    return SIZE{*x, *y};
}

int ReadExifOrientation(std::string_view exif)
{
    return exif.empty() ? 1 : ReadOrientation(std::string("Exif\0\0", 6).append(exif)); // as the library wants it
}

int ReadOrientation(std::string_view file)
{
    if (file.starts_with("\x89PNG\r\n\x1A\n"))
        return ReadExifOrientation(FindPngExif(file));
    const Exif data = Parse(file);
    const ExifEntry* entry = data ? exif_content_get_entry(data->ifd[EXIF_IFD_0], EXIF_TAG_ORIENTATION) : nullptr;
    if (!entry || entry->format != EXIF_FORMAT_SHORT || entry->size < 2)
        return 1;
    const int orientation = exif_get_short(entry->data, exif_data_get_byte_order(data.get()));
    return orientation >= 1 && orientation <= std::ssize(orientations) ? orientation : 1;
}

bool TurnUpright(CVX_Image& picture, int orientation)
{
    if (orientation <= 1 || orientation > std::ssize(orientations))
        return true;
    const auto [along_columns, from_right, from_bottom] = orientations[orientation - 1];
    const int bytes = picture.BytesPerPixel();
    int64_t step_x = from_right ? -bytes : bytes, step_y = from_bottom ? -picture.Stride() : picture.Stride();
    int width = picture.width, height = picture.height;
    // The stored pixel that becomes the upper left one. Stride less one pixel is the last pixel of
    // a row only as long as rows have no padding.
    const uint8_t* corner = picture.Row(from_bottom ? height - 1 : 0) + (from_right ? picture.Stride() - bytes : 0);
    if (along_columns) {
        // From here on step_x leads to the next stored row and step_y to the next stored pixel, so
        // the loops below are the same for turned and mirrored pictures.
        std::swap(step_x, step_y);
        std::swap(width, height);
        std::swap(picture.dpiX, picture.dpiY);
    }
    CVX_Image upright;
    if (!upright.Allocate(width, height, picture.bitsPerPixel))
        return false;
    for (int y = 0; y < height; ++y) {
        uint8_t* target = upright.Row(y);
        for (int x = 0; x < width; ++x)
            target = std::copy_n(corner + y * step_y + x * step_x, bytes, target);
    }
    picture.TakeOver(width, height, picture.bitsPerPixel, std::move(upright.pixels));
    return true;
}

/*
 * Reads the horizontal and vertical resolution from a JPEG file's EXIF data with libexif, and
 * gives a result only when both are there.
 */
#include "imaging/codecs/jpeg_exif.h"

#include <algorithm>
#include <libexif/exif-data.h>
#include <memory>

namespace {

constexpr size_t SearchedBytes = 128'000;

std::optional<int> ReadResolution(ExifData* data, ExifTag tag)
{
    const ExifEntry* entry = exif_content_get_entry(data->ifd[EXIF_IFD_0], tag);
    // A rational is two numbers of 4 bytes each, so a shorter entry cannot be read as one.
    if (!entry || entry->format != EXIF_FORMAT_RATIONAL || entry->size < 8)
        return {};
    const ExifRational value = exif_get_rational(entry->data, exif_data_get_byte_order(data));
    if (value.denominator == 0)
        return {};
    // Whole numbers only: 725/10 gives 72, and 1/2 gives 0, which is replaced by 72.
    const unsigned resolution = value.numerator / value.denominator;
    return resolution == 0 ? 72 : static_cast<int>(std::min<unsigned>(resolution, INT32_MAX));
}

} // namespace

std::optional<SIZE> ReadJpegExif(std::string_view jpeg)
{
    const std::unique_ptr<ExifData, decltype(&exif_data_unref)> data(exif_data_new(), exif_data_unref);
    if (!data)
        return {};
    exif_data_unset_option(data.get(), EXIF_DATA_OPTION_FOLLOW_SPECIFICATION); // it would invent a resolution
    // EXIF data stands near the start, so larger files are searched only up to SearchedBytes.
    exif_data_load_data(data.get(), reinterpret_cast<const unsigned char*>(jpeg.data()),
                        static_cast<unsigned>(std::min(jpeg.size(), SearchedBytes)));
    const std::optional<int> x = ReadResolution(data.get(), EXIF_TAG_X_RESOLUTION);
    const std::optional<int> y = ReadResolution(data.get(), EXIF_TAG_Y_RESOLUTION);
    if (!x || !y)
        return {};
    return SIZE{*x, *y};
}

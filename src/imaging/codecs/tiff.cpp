/*
 * Reads and writes TIFF through the library's client interface, with callbacks in place of its own
 * file access. DecodeTiff loads a file into a FileInMemory and has it converted to four channels.
 * DecodeFaxPage puts a minimal TIFF header before raw fax data in such a FileInMemory and reads it
 * row by row. WriteTiffFile writes into a FileReplacement and commits it only after the library
 * has closed its side. Each way of opening takes its settings from QuietOptions.
 */
#include "imaging/codecs/tiff.h"

#include "foundation/file_path.h"
#include "platform/system/files.h"

#include <algorithm>
#include <cstdio>
#include <memory>
#include <tiffio.h>

namespace {

using Tiff = std::unique_ptr<TIFF, decltype(&TIFFClose)>;
using Options = std::unique_ptr<TIFFOpenOptions, decltype(&TIFFOpenOptionsFree)>;

// Messages go nowhere: results tell what failed.
Options QuietOptions()
{
    Options options(TIFFOpenOptionsAlloc(), TIFFOpenOptionsFree);
    // Returning 1 says that the message is dealt with, so the library doesn't pass it to its
    // global handler.
    const auto ignore = [](TIFF*, void*, const char*, const char*, va_list) { return 1; };
    TIFFOpenOptionsSetErrorHandlerExtR(options.get(), ignore, nullptr);
    TIFFOpenOptionsSetWarningHandlerExtR(options.get(), ignore, nullptr);
    // A file can claim huge sizes, and this limits what the library allocates at once because of
    // them.
    TIFFOpenOptionsSetMaxSingleMemAlloc(options.get(), tmsize_t(MaxPixelBytes));
    return options;
}

FileReplacement& FileOf(thandle_t handle)
{
    return *static_cast<FileReplacement*>(handle);
}

tmsize_t ReadBytes(thandle_t handle, void* data, tmsize_t size)
{
    // All or nothing: a failed read or write counts as 0 bytes, which the library takes for an
    // error.
    return FileOf(handle).Read(data, size) ? size : 0;
}

tmsize_t WriteBytes(thandle_t handle, void* data, tmsize_t size)
{
    return FileOf(handle).Write(data, size) ? size : 0;
}

toff_t SeekTo(thandle_t handle, toff_t offset, int origin)
{
    FileReplacement& file = FileOf(handle);
    const uint64_t base = origin == SEEK_CUR ? file.Position() : origin == SEEK_END ? file.Size() : 0;
    // The offset is unsigned, so a step backwards arrives as a huge number and the sum wraps
    // around to the right place: from 100, an offset of -4 gives 96.
    return file.Seek(base + offset) ? base + offset : toff_t(-1);
}

toff_t SizeOf(thandle_t handle)
{
    return FileOf(handle).Size();
}

// The file belongs to the caller, who still has to commit it after the library is done.
int LeaveOpen(thandle_t)
{
    return 0;
}

// The library refuses some uncompressed tiles unless it can map the file, and a mapped file that shrinks meanwhile
// would end the program. So it maps a copy.
struct FileInMemory {
    static FileInMemory& Of(thandle_t handle) { return *static_cast<FileInMemory*>(handle); }

    // The library keeps a pointer to this object and maps its bytes, so the object must neither
    // move nor change its bytes, and must outlive the result. Callers declare it before the Tiff,
    // which is therefore closed first.
    Tiff Open()
    {
        const auto read = [](thandle_t handle, void* data, tmsize_t size) -> tmsize_t {
            FileInMemory& file = Of(handle);
            // A seek may have gone past the end, where copy would throw.
            if (file.position >= file.bytes.size())
                return 0;
            const size_t count = file.bytes.copy(static_cast<char*>(data), size, file.position);
            file.position += count;
            return count;
        };
        const auto write = [](thandle_t, void*, tmsize_t) -> tmsize_t { return 0; };
        const auto seek = [](thandle_t handle, toff_t offset, int origin) -> toff_t {
            FileInMemory& file = Of(handle);
            return file.position = offset + (origin == SEEK_CUR   ? file.position
                                             : origin == SEEK_END ? file.bytes.size()
                                                                  : 0);
        };
        const auto size = [](thandle_t handle) -> toff_t { return Of(handle).bytes.size(); };
        // Hands out the string's own memory. The string also frees it, so there is no function to
        // unmap.
        const auto map = [](thandle_t handle, void** base, toff_t* length) {
            *base = Of(handle).bytes.data();
            *length = Of(handle).bytes.size();
            return 1;
        };
        return {
            TIFFClientOpenExt("", "r", this, read, write, seek, LeaveOpen, size, map, nullptr, QuietOptions().get()),
            TIFFClose};
    }

    std::string bytes;
    uint64_t position = 0;
};

// The library multiplies the colors by their alpha, but for gray pixels that lie together.
bool StaysStraight(TIFF* tiff)
{
    // These values stand when the file lacks a tag, since TIFFGetField then leaves them alone.
    uint16_t photometric = PHOTOMETRIC_RGB, planes = PLANARCONFIG_CONTIG, extra_count = 0, *extras = nullptr;
    TIFFGetField(tiff, TIFFTAG_PHOTOMETRIC, &photometric);
    TIFFGetField(tiff, TIFFTAG_PLANARCONFIG, &planes);
    TIFFGetField(tiff, TIFFTAG_EXTRASAMPLES, &extra_count, &extras);
    return (photometric == PHOTOMETRIC_MINISBLACK || photometric == PHOTOMETRIC_MINISWHITE) &&
           planes == PLANARCONFIG_CONTIG && extra_count > 0 && extras[0] == EXTRASAMPLE_UNASSALPHA;
}

void SetTags(TIFF* tiff, const CVX_Image& image, int dpi)
{
    TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, image.width);
    TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, image.height);
    TIFFSetField(tiff, TIFFTAG_ORIENTATION, ORIENTATION_TOPLEFT);
    TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, image.BytesPerPixel());
    TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, 8);
    TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_RGB);
    TIFFSetField(tiff, TIFFTAG_RESOLUTIONUNIT, RESUNIT_INCH);
    TIFFSetField(tiff, TIFFTAG_XRESOLUTION, double(dpi));
    TIFFSetField(tiff, TIFFTAG_YRESOLUTION, double(dpi));
    TIFFSetField(tiff, TIFFTAG_SAMPLEFORMAT, SAMPLEFORMAT_UINT);
    // Without this tag a reader couldn't tell what the fourth channel means. Unassociated says
    // that the colors are not multiplied with it.
    if (image.bitsPerPixel == 32) {
        const uint16_t alpha = EXTRASAMPLE_UNASSALPHA;
        TIFFSetField(tiff, TIFFTAG_EXTRASAMPLES, 1, &alpha);
    }
}

} // namespace

bool DecodeTiff(const CVX_FilePath& path, DecodedTiff& image)
{
    // A file that can't be read becomes empty data, which the library refuses to open.
    FileInMemory file = {ReadWholeFile(path.GetPath(), 2 * MaxPixelBytes).value_or("")};
    const Tiff tiff = file.Open();
    if (!tiff)
        return false;
    uint32_t width = 0, height = 0;
    uint16_t unit = RESUNIT_NONE, orientation = ORIENTATION_TOPLEFT;
    TIFFGetField(tiff.get(), TIFFTAG_IMAGEWIDTH, &width);
    TIFFGetField(tiff.get(), TIFFTAG_IMAGELENGTH, &height);
    TIFFGetField(tiff.get(), TIFFTAG_XRESOLUTION, &image.resolution_x);
    TIFFGetField(tiff.get(), TIFFTAG_YRESOLUTION, &image.resolution_y);
    TIFFGetField(tiff.get(), TIFFTAG_RESOLUTIONUNIT, &unit);
    TIFFGetField(tiff.get(), TIFFTAG_ORIENTATION, &orientation);
    // Dividing the limit instead of multiplying the sizes avoids an overflow, and the tests for 0
    // come first because of the division.
    if (width < 1 || height < 1 || width > MaxPixelBytes || height > MaxPixelBytes / 4 / width)
        return false;
    PixelBuffer pixels(uint64_t(4) * width * height);
    // The library packs each pixel into a number with red in its lowest byte, which in
    // little-endian memory gives red, green, blue, alpha. The final 1 makes it stop at the first
    // error, so a damaged picture fails as a whole.
    if (pixels.empty() ||
        !TIFFReadRGBAImageOriented(tiff.get(), width, height, reinterpret_cast<uint32_t*>(pixels.data()), orientation,
                                   1)) // as stored: the library can't turn
        return false;
    if (!StaysStraight(tiff.get()))
        UnpremultiplyPixels(pixels.data(), size_t(width) * height);
    image.width = static_cast<int>(width);
    image.height = static_cast<int>(height);
    image.resolution_unit = unit;
    image.orientation = orientation;
    image.pixels = std::move(pixels);
    return true;
}

// The library reads such data in its own files only, so this builds one around it.
std::string DecodeFaxPage(std::string_view data, const FaxPage& page)
{
    constexpr int tallest = 30'000, widest = 100'000;
    // With the number of rows unknown, the header claims the most that is allowed, and reading
    // ends at the first row that fails.
    const int rows = page.rows > 0 ? std::min(page.rows, tallest) : tallest;
    if (page.columns < 1 || page.columns > widest || data.empty() || data.size() > MaxPixelBytes)
        return {};
    const uint32_t kind = page.kind < 0 ? COMPRESSION_CCITTFAX4 : COMPRESSION_CCITTFAX3;
    const uint32_t options = page.kind > 0 ? GROUP3OPT_2DENCODING : 0;
    // A TIFF directory must be sorted by tag number, so a new tag has to go in its place. The
    // strip's offset is filled in further down.
    const std::pair<uint16_t, uint32_t> tags[] = {
        {TIFFTAG_IMAGEWIDTH, page.columns},
        {TIFFTAG_IMAGELENGTH, rows},
        {TIFFTAG_BITSPERSAMPLE, 1},
        {TIFFTAG_COMPRESSION, page.kind == 0 && page.aligns_rows ? COMPRESSION_CCITTRLE : kind},
        {TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISWHITE},
        {TIFFTAG_STRIPOFFSETS, 0},
        {TIFFTAG_SAMPLESPERPIXEL, 1},
        {TIFFTAG_ROWSPERSTRIP, rows},
        {TIFFTAG_STRIPBYTECOUNTS, data.size()},
        {TIFFTAG_GROUP3OPTIONS, options},
    };
    FileInMemory file;
    // Appends a number with its lowest byte first, as the header announces: 8 in four bytes
    // becomes 8, 0, 0, 0.
    const auto add = [&](uint32_t value, int bytes) {
        for (int i = 0; i < bytes; ++i)
            file.bytes += static_cast<char>(value >> 8 * i);
    };
    constexpr uint32_t header = 8;
    constexpr uint16_t is_long = 4;
    // The header, the number of entries, 10 entries of 12 bytes and the link to a next directory:
    // 8 + 2 + 120 + 4 = 134.
    const uint32_t data_start = header + 2 + 12 * std::size(tags) + 4;
    file.bytes = "II*";
    // The second byte of the format's number 42, whose first is the asterisk. As part of the
    // literal it would end the string.
    add(0, 1);
    add(header, 4);
    add(std::size(tags), 2);
    for (const auto& [tag, value] : tags) {
        // An entry is the tag, its type, how many values it has, and the value itself, which fits
        // in because it has no more than four bytes.
        add(tag, 2);
        add(is_long, 2);
        add(1, 4);
        add(tag == TIFFTAG_STRIPOFFSETS ? data_start : value, 4);
    }
    add(0, 4);
    file.bytes += data;

    const Tiff tiff = file.Open();
    // Rows are filled up to whole bytes: 1728 columns take 216, and 1729 take 217.
    std::string pixels, row((size_t(page.columns) + 7) / 8, 0);
    for (int y = 0; tiff && y < rows && TIFFReadScanline(tiff.get(), row.data(), y, 0) > 0; ++y)
        pixels += row;
    // The header declares 0 as white, so black comes out as 1. Turning all bits round gives black
    // as 0, which also sets the unused bits at the ends of rows.
    if (!page.is_black_1)
        std::ranges::transform(pixels, pixels.begin(), [](char byte) { return static_cast<char>(~byte); });
    return pixels;
}

bool WriteTiffFile(const CVX_Image& image, int dpi, const CVX_FilePath& path)
{
    FileReplacement file;
    if (image.IsEmpty() || image.bitsPerPixel < 24 || path.IsEmpty() || !file.Open(path.GetPath()))
        return false;
    const Options options = QuietOptions();
    Tiff tiff(TIFFClientOpenExt("", "w", &file, ReadBytes, WriteBytes, SeekTo, LeaveOpen, SizeOf, nullptr, nullptr,
                                options.get()),
              TIFFClose);
    if (!tiff)
        return false;
    SetTags(tiff.get(), image, dpi);
    std::string row; // the library may change what it writes
    for (int y = 0; y < image.height; ++y) {
        row.assign(reinterpret_cast<const char*>(image.Row(y)), image.Stride());
        if (TIFFWriteScanline(tiff.get(), row.data(), y, 0) < 0)
            return false;
    }
    // Closing reports no failure, so whatever is still to be written goes out here, where an error
    // can be noticed.
    if (!TIFFFlush(tiff.get()))
        return false;
    // The library may use the file until it is closed, so this has to come before the commit.
    tiff.reset();
    return file.Commit();
}

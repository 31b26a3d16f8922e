#include "imaging/codecs/tiff.h"

#include "foundation/file_path.h"
#include "platform/system/files.h"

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
    const auto ignore = [](TIFF*, void*, const char*, const char*, va_list) { return 1; };
    TIFFOpenOptionsSetErrorHandlerExtR(options.get(), ignore, nullptr);
    TIFFOpenOptionsSetWarningHandlerExtR(options.get(), ignore, nullptr);
    TIFFOpenOptionsSetMaxSingleMemAlloc(options.get(), tmsize_t(MaxPixelBytes));
    return options;
}

FileReplacement& FileOf(thandle_t handle)
{
    return *static_cast<FileReplacement*>(handle);
}

tmsize_t ReadBytes(thandle_t handle, void* data, tmsize_t size)
{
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
    return file.Seek(base + offset) ? base + offset : toff_t(-1);
}

toff_t SizeOf(thandle_t handle)
{
    return FileOf(handle).Size();
}

int LeaveOpen(thandle_t)
{
    return 0;
}

// The library refuses some uncompressed tiles unless it can map the file, and a mapped file that shrinks meanwhile
// would end the program. So it maps a copy.
struct FileInMemory {
    static FileInMemory& Of(thandle_t handle) { return *static_cast<FileInMemory*>(handle); }

    Tiff Open()
    {
        const auto read = [](thandle_t handle, void* data, tmsize_t size) -> tmsize_t {
            FileInMemory& file = Of(handle);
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
    TIFFSetField(tiff, TIFFTAG_FILLORDER, FILLORDER_LSB2MSB);
    TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_RGB);
    TIFFSetField(tiff, TIFFTAG_RESOLUTIONUNIT, RESUNIT_INCH);
    TIFFSetField(tiff, TIFFTAG_XRESOLUTION, double(dpi));
    TIFFSetField(tiff, TIFFTAG_YRESOLUTION, double(dpi));
    TIFFSetField(tiff, TIFFTAG_SAMPLEFORMAT, SAMPLEFORMAT_UINT);
    if (image.bitsPerPixel == 32) {
        const uint16_t alpha = EXTRASAMPLE_UNASSALPHA;
        TIFFSetField(tiff, TIFFTAG_EXTRASAMPLES, 1, &alpha);
    }
}

} // namespace

bool DecodeTiff(const CVX_FilePath& path, DecodedTiff& image)
{
    FileInMemory file = {ReadWholeFile(path.GetPath(), 2 * MaxPixelBytes).value_or("")};
    const Tiff tiff = file.Open();
    if (!tiff)
        return false;
    uint32_t width = 0, height = 0;
    uint16_t unit = RESUNIT_NONE;
    TIFFGetField(tiff.get(), TIFFTAG_IMAGEWIDTH, &width);
    TIFFGetField(tiff.get(), TIFFTAG_IMAGELENGTH, &height);
    TIFFGetField(tiff.get(), TIFFTAG_XRESOLUTION, &image.resolution_x);
    TIFFGetField(tiff.get(), TIFFTAG_YRESOLUTION, &image.resolution_y);
    TIFFGetField(tiff.get(), TIFFTAG_RESOLUTIONUNIT, &unit);
    if (width < 1 || height < 1 || width > MaxPixelBytes || height > MaxPixelBytes / 4 / width)
        return false;
    PixelBuffer pixels(uint64_t(4) * width * height);
    if (pixels.empty() ||
        !TIFFReadRGBAImageOriented(tiff.get(), width, height, reinterpret_cast<uint32_t*>(pixels.data()),
                                   ORIENTATION_TOPLEFT, 1))
        return false;
    if (!StaysStraight(tiff.get()))
        UnpremultiplyPixels(pixels.data(), size_t(width) * height);
    image.width = static_cast<int>(width);
    image.height = static_cast<int>(height);
    image.resolution_unit = unit;
    image.pixels = std::move(pixels);
    return true;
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
    if (!TIFFFlush(tiff.get()))
        return false;
    tiff.reset();
    return file.Commit();
}

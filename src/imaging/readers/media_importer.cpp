/*
 * Recognizes picture files, decodes them into picture_ and hands the pixels out, as a copy or by
 * moving them. Open has to come first: each format's version drops the former picture, calls its
 * decoder and turns the result into a CVX_Image. The shared methods then work on picture_ alone,
 * whatever the format was. ReadImage and TakeImage finish with Describe, which asks the virtual
 * GetResolution, so a format can say that its resolution is unknown. Moving the pixels out empties
 * picture_, and later reads fail until the next Open.
 */
#include "imaging/readers/media_importer.h"

#include "foundation/file_path.h"
#include "imaging/codecs/exif.h"
#include "imaging/codecs/gif_decoder.h"
#include "imaging/codecs/image_bmp.h"
#include "imaging/codecs/jpeg_decoder.h"
#include "imaging/codecs/png_decoder.h"
#include "imaging/codecs/tiff.h"
#include "platform/system/files.h"

#include <algorithm>
#include <fstream>

namespace {

// A file of fewer than 8 bytes is no picture, whatever it begins with.
bool BeginsWith(const CVX_FilePath& path, std::string_view signature)
{
    char bytes[8] = {};
    std::ifstream file(NativePath(path.GetPath()), std::ios::binary);
    return file.read(bytes, sizeof bytes) && std::string_view(bytes, sizeof bytes).starts_with(signature);
}

} // namespace

// ---- What all readers share ----

bool CVX_MediaImporter::GetResolution(int& x, int& y) const
{
    x = picture_.dpiX;
    y = picture_.dpiY;
    return true;
}

bool CVX_MediaImporter::GetInfo(MediaInfo& info) const
{
    if (picture_.IsEmpty())
        return false;
    info = {picture_.width, picture_.height, picture_.bitsPerPixel, FormatName()};
    return true;
}

void CVX_MediaImporter::Describe(CVX_Image& image) const
{
    // The default has to be set first: a reader that doesn't know the resolution may leave both
    // values alone, and those of the image's former picture would stay.
    image.dpiX = image.dpiY = 72;
    GetResolution(image.dpiX, image.dpiY);
    image.SetFlag(picture_.GetFlag());
}

bool CVX_MediaImporter::ReadImage(CVX_Image& image, int bits, const CVX_Rect* area) const
{
    const CVX_Rect part = area ? *area : CVX_Rect{0, 0, picture_.width, picture_.height};
    // The pixels go into a picture of their own first, so a failure leaves the caller's image as
    // it was.
    CVX_Image read;
    if (!read.Allocate(part.Width(), part.Height(), bits) || !ReadPixels(read.pixels.data(), bits, area))
        return false;
    image.TakeOver(read.width, read.height, bits, std::move(read.pixels));
    Describe(image);
    return true;
}

bool CVX_MediaImporter::TakeImage(CVX_Image& image)
{
    if (picture_.IsEmpty())
        return false;
    if (picture_.bitsPerPixel < 24)
        return ReadImage(image, 24);
    // Only the pixels move. Size, resolution and transparency flag stay in picture_, so Describe
    // still finds them; a second call ends at the IsEmpty test above.
    image.TakeOver(picture_.width, picture_.height, picture_.bitsPerPixel, std::move(picture_.pixels));
    Describe(image);
    return true;
}

bool CVX_MediaImporter::ReadPixels(uint8_t* buffer, int bits, const CVX_Rect* area) const
{
    const CVX_Rect whole = {0, 0, picture_.width, picture_.height}, part = area ? *area : whole;
    // An area that reaches over an edge is refused, not cut: with a picture 100 wide, columns 90
    // to 110 give false and the buffer stays untouched.
    if (picture_.IsEmpty() || part.IsEmpty() || part.left < 0 || part.top < 0 || part.right > whole.right ||
        part.bottom > whole.bottom)
        return false;
    for (int y = part.top; y < part.bottom; ++y) {
        CopyPixels(picture_.Row(y) + part.left * picture_.BytesPerPixel(), picture_.bitsPerPixel, buffer, bits,
                   part.Width());
        // The rows follow each other without padding: an area 10 wide at 24 bits takes 30 bytes a
        // row.
        buffer += size_t(part.Width()) * (bits / 8);
    }
    return true;
}

// ---- BMP ----

bool CVX_MediaImporterBmp::CanOpen(const CVX_FilePath& file) const
{
    return BeginsWith(file, "BM");
}

bool CVX_MediaImporterBmp::Open(const CVX_FilePath& file)
{
    // Drops the picture of an earlier file before anything can fail, so that a failed Open doesn't
    // leave it to be read as the new one. The other readers begin in the same way.
    picture_ = {};
    CVX_ImageBmp bitmap;
    if (!bitmap.Load(file))
        return false;
    picture_ = std::move(bitmap);
    if (picture_.dpiX <= 0)
        picture_.dpiX = 72;
    if (picture_.dpiY <= 0)
        picture_.dpiY = 72;
    return true;
}

std::unique_ptr<CVX_MediaImporter> CVX_MediaImporterBmp::Clone() const
{
    return std::make_unique<CVX_MediaImporterBmp>();
}

// ---- GIF ----

bool CVX_MediaImporterGif::CanOpen(const CVX_FilePath& file) const
{
    return CheckGifFile(file);
}

bool CVX_MediaImporterGif::Open(const CVX_FilePath& file)
{
    picture_ = {};
    const std::optional<std::string> data = ReadWholeFile(file.GetPath(), MaxPixelBytes);
    return data && DecodeGif(*data, picture_) == GifError::None;
}

std::unique_ptr<CVX_MediaImporter> CVX_MediaImporterGif::Clone() const
{
    return std::make_unique<CVX_MediaImporterGif>();
}

// ---- PNG ----

bool CVX_MediaImporterPng::CanOpen(const CVX_FilePath& file) const
{
    return BeginsWith(file, "\x89PNG\r\n\x1A\n");
}

bool CVX_MediaImporterPng::Open(const CVX_FilePath& file)
{
    picture_ = {};
    DecodedPng png;
    if (!DecodePngFile(file.GetPath(), png, enough_pixels))
        return false;
    // Both describe the picture as the file stores it. The decoded one may be smaller, and is
    // turned below unless as_stored is set; then the caller has the orientation to go by.
    full_size = {png.full_width, png.full_height};
    orientation = png.orientation;
    picture_.dpiX = png.dpi_x;
    picture_.dpiY = png.dpi_y;
    picture_.SetFlag(png.channels == 4);
    if (png.channels == 4) {
        // Fully transparent pixels become white, so that whatever color the file holds there
        // doesn't show up once the alpha is dropped. This has to happen before TakeOver moves the
        // pixels away.
        for (uint8_t* pixel = png.pixels.begin(); pixel != png.pixels.end(); pixel += 4)
            if (pixel[3] == 0)
                std::fill_n(pixel, 3, uint8_t(255));
    }
    picture_.TakeOver(png.width, png.height, picture_.GetFlag() ? 32 : 24, std::move(png.pixels));
    return as_stored || TurnUpright(picture_, orientation);
}

std::unique_ptr<CVX_MediaImporter> CVX_MediaImporterPng::Clone() const
{
    return std::make_unique<CVX_MediaImporterPng>();
}

// ---- JPEG ----

bool CVX_MediaImporterJpg::CanOpen(const CVX_FilePath& file) const
{
    return HasJpegHeader(file);
}

bool CVX_MediaImporterJpg::Open(const CVX_FilePath& file)
{
    picture_ = {};
    // A reader can open one file after another, so the answer for the last one must not survive,
    // even if this one fails.
    has_resolution_ = false;
    const std::optional<std::string> data = ReadWholeFile(file.GetPath(), MaxPixelBytes);
    DecodedJpeg jpeg;
    if (!data || !DecodeJpeg(*data, jpeg, enough_pixels))
        return false;
    full_size = {jpeg.full_width, jpeg.full_height};
    picture_.TakeOver(jpeg.width, jpeg.height, 24, std::move(jpeg.pixels));

    // A zero in one direction is replaced by 72 by itself, and the resolution still counts as
    // known.
    const auto set_resolution = [&](int x, int y) {
        picture_.dpiX = x == 0 ? 72 : x;
        picture_.dpiY = y == 0 ? 72 : y;
        has_resolution_ = true;
    };
    // JFIF counts dots per inch in unit 1 and per centimeter in unit 2: 118 per centimeter is
    // 299.72 per inch and becomes 300. Other units give no absolute density, so Exif is asked only
    // then.
    if (jpeg.density_unit == 1)
        set_resolution(jpeg.density_x, jpeg.density_y);
    else if (jpeg.density_unit == 2)
        set_resolution(static_cast<int>(jpeg.density_x * 2.54 + 0.5), static_cast<int>(jpeg.density_y * 2.54 + 0.5));
    else if (const std::optional<SIZE> resolution = ReadJpegExif(*data))
        set_resolution(resolution->cx, resolution->cy);
    orientation = ReadOrientation(*data);
    return as_stored || TurnUpright(picture_, orientation);
}

std::unique_ptr<CVX_MediaImporter> CVX_MediaImporterJpg::Clone() const
{
    return std::make_unique<CVX_MediaImporterJpg>();
}

bool CVX_MediaImporterJpg::GetResolution(int& x, int& y) const
{
    // The values are filled in even when the result is false; they are then the 72 of a fresh
    // CVX_Image.
    CVX_MediaImporter::GetResolution(x, y);
    return has_resolution_;
}

bool CVX_MediaImporterJpg::TakePixels(CVX_Image& image)
{
    if (picture_.IsEmpty())
        return false;
    // Unlike TakeImage, this leaves the image's resolution and transparency flag as they were.
    image.TakeOver(picture_.width, picture_.height, 24, std::move(picture_.pixels));
    return true;
}

// ---- TIFF ----

bool CVX_MediaImporterTiff::CanOpen(const CVX_FilePath& file) const
{
    // These are TIFF's two byte order marks. Two letters can begin other files as well, so a yes
    // here doesn't mean that Open succeeds.
    return BeginsWith(file, "II") || BeginsWith(file, "MM");
}

bool CVX_MediaImporterTiff::Open(const CVX_FilePath& file)
{
    picture_ = {};
    DecodedTiff tiff;
    if (!DecodeTiff(file, tiff))
        return false;
    picture_.TakeOver(tiff.width, tiff.height, 32, std::move(tiff.pixels));
    const float x = tiff.resolution_x, y = tiff.resolution_y;
    constexpr float most = 1'000'000;
    // Unit 2 is the inch in TIFF; any other counts as unknown. The bounds keep the casts below
    // within an int, and a NaN fails the comparisons too.
    has_resolution_ = tiff.resolution_unit == 2 && x >= 1 && y >= 1 && x < most && y < most;
    if (has_resolution_) {
        picture_.dpiX = static_cast<int>(x);
        picture_.dpiY = static_cast<int>(y);
    }
    return TurnUpright(picture_, tiff.orientation);
}

std::unique_ptr<CVX_MediaImporter> CVX_MediaImporterTiff::Clone() const
{
    return std::make_unique<CVX_MediaImporterTiff>();
}

bool CVX_MediaImporterTiff::GetResolution(int& x, int& y) const
{
    return has_resolution_ && CVX_MediaImporter::GetResolution(x, y);
}

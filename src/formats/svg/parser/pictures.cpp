#include "formats/svg/parser/pictures.h"

#include "foundation/encodings/base64_codec.h"
#include "foundation/file_path.h"
#include "imaging/codecs/exif.h"
#include "imaging/codecs/gif_decoder.h"
#include "imaging/codecs/jpeg_decoder.h"
#include "imaging/codecs/png_decoder.h"
#include "platform/system/files.h"
#include "platform/system/text.h"

#include <charconv>
#include <strings.h>

namespace vxsvgparser {

namespace {

constexpr uint64_t LargestPictureFile = 200'000'000;

bool TakePrefix(std::string_view& text, std::string_view prefix)
{
    if (text.size() < prefix.size() || strncasecmp(text.data(), prefix.data(), prefix.size()) != 0)
        return false;
    text.remove_prefix(prefix.size());
    return true;
}

bool Widen(int width, int height, int bits, const PixelBuffer& pixels, CVX_Image& out)
{
    if (!out.Allocate(width, height, 32))
        return false;
    CopyPixels(pixels.data(), bits, out.pixels.data(), 32, size_t(width) * height);
    return true;
}

bool ReadPng(std::string_view bytes, CVX_Image& out)
{
    DecodedPng png;
    return DecodePng(bytes, png) && Widen(png.width, png.height, 8 * png.channels, png.pixels, out);
}

bool ReadJpeg(std::string_view bytes, CVX_Image& out)
{
    DecodedJpeg jpeg;
    return DecodeJpeg(bytes, jpeg) && Widen(jpeg.width, jpeg.height, 24, jpeg.pixels, out) &&
           TurnUpright(out, ReadOrientation(bytes));
}

bool ReadGif(std::string_view bytes, CVX_Image& out)
{
    return DecodeGif(bytes, out) == GifError::None;
}

// "my%20photo.png"
std::string DecodeAddress(std::string_view address)
{
    std::string path;
    while (!address.empty()) {
        uint8_t byte = 0;
        const bool is_code = address.size() >= 3 && address[0] == '%' &&
                             std::from_chars(&address[1], &address[1] + 2, byte, 16).ptr == &address[1] + 2;
        path += is_code ? static_cast<char>(byte) : address[0];
        address.remove_prefix(is_code ? 3 : 1);
    }
    return path;
}

std::optional<std::string> ReadLinkedFile(std::string_view reference, const CVX_FilePath& svg_file)
{
    TakePrefix(reference, "file://");
    for (const std::string& path : {std::string(reference), DecodeAddress(reference)}) {
        const std::wstring folder = path.starts_with('/') ? L"" : svg_file.GetFolder(path_slash);
        if (const std::wstring file = folder + FromUtf8(path); IsRegularFile(file))
            return ReadWholeFile(file, LargestPictureFile);
    }
    return std::nullopt;
}

} // namespace

std::optional<LoadedPicture> LoadPicture(std::string_view reference, const CVX_FilePath& svg_file)
{
    std::optional<std::string> bytes;
    if (TakePrefix(reference, "data:")) { // some name a wrong type, or none
        const size_t comma = reference.find(',');
        if (comma == reference.npos || !reference.substr(0, comma).ends_with("base64"))
            return std::nullopt;
        bytes = CVX_Base64Codec::Decode(DecodeAddress(reference.substr(comma + 1)));
    } else {
        bytes = ReadLinkedFile(reference, svg_file);
    }
    CVX_Image picture;
    if (!bytes || !(ReadPng(*bytes, picture) || ReadJpeg(*bytes, picture) || ReadGif(*bytes, picture)))
        return std::nullopt;
    return LoadedPicture{std::move(picture), std::move(*bytes)};
}

} // namespace vxsvgparser

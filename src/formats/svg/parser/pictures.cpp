#include "formats/svg/parser/pictures.h"

#include "foundation/encodings/base64_codec.h"
#include "foundation/file_path.h"
#include "imaging/codecs/gif_decoder.h"
#include "imaging/codecs/jpeg_decoder.h"
#include "imaging/codecs/png_decoder.h"
#include "platform/system/files.h"
#include "platform/system/text.h"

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
    return DecodeJpeg(bytes, jpeg) && Widen(jpeg.width, jpeg.height, 24, jpeg.pixels, out);
}

bool ReadGif(std::string_view bytes, CVX_Image& out)
{
    return DecodeGif(bytes, out) == GifError::None;
}

} // namespace

bool LoadPicture(std::string_view reference, const CVX_FilePath& svg_file, CVX_Image& out)
{
    if (TakePrefix(reference, "data:image/") || TakePrefix(reference, "data:img/")) {
        if (TakePrefix(reference, "png;base64,"))
            return ReadPng(CVX_Base64Codec::Decode(reference), out);
        if (TakePrefix(reference, "jpeg;base64,"))
            return ReadJpeg(CVX_Base64Codec::Decode(reference), out);
        return TakePrefix(reference, "gif;base64,") && ReadGif(CVX_Base64Codec::Decode(reference), out);
    }
    const std::wstring folder = TakePrefix(reference, "file://") ? L"" : svg_file.GetFolder(path_slash);
    const std::wstring path = folder + FromUtf8(reference);
    const std::optional<std::string> bytes =
        IsRegularFile(path) ? ReadWholeFile(path, LargestPictureFile) : std::nullopt;
    return bytes && (ReadPng(*bytes, out) || ReadJpeg(*bytes, out) || ReadGif(*bytes, out));
}

} // namespace vxsvgparser

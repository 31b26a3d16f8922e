#include "imaging/codecs/gif_decoder.h"

#include "foundation/file_path.h"
#include "platform/files.h"

#include <algorithm>
#include <gif_lib.h>

namespace {

int ReadBytes(GifFileType* gif, GifByteType* target, int count)
{
    auto& rest = *static_cast<std::string_view*>(gif->UserData);
    if (count < 0 || size_t(count) > rest.size())
        return 0;
    std::memcpy(target, rest.data(), count);
    rest.remove_prefix(count);
    return count;
}

GifError ErrorOf(int code)
{
    switch (code) {
    case D_GIF_ERR_READ_FAILED:
    case D_GIF_ERR_EOF_TOO_SOON: return GifError::CutOff;
    case D_GIF_ERR_NOT_ENOUGH_MEM: return GifError::NoMemory;
    default: return GifError::Malformed;
    }
}

class Decoder {
public:
    explicit Decoder(std::string_view data) : rest_(data)
    {
        int code = 0;
        gif_ = DGifOpen(&rest_, ReadBytes, &code);
        if (!gif_)
            error_ = ErrorOf(code);
    }
    ~Decoder()
    {
        if (gif_)
            DGifCloseFile(gif_, nullptr);
    }
    Decoder(const Decoder&) = delete;
    Decoder& operator=(const Decoder&) = delete;

    GifError Error() const { return error_; }
    bool ReadFrames();
    bool Finish(CVX_Image& image);

private:
    bool Fail(GifError error)
    {
        error_ = error;
        return false;
    }
    bool FailAsLibrary() { return Fail(ErrorOf(gif_->Error)); }
    bool ReadFrame();
    bool ReadExtension();

    std::string_view rest_;
    GifFileType* gif_ = nullptr;
    GifError error_ = GifError::None;
    PixelBuffer screen_; // one color index a pixel
    int transparent_ = -1;
};

bool Decoder::ReadFrames()
{
    const uint64_t count = uint64_t(gif_->SWidth) * gif_->SHeight;
    if (count / MaxPixelsPerFileByte <= rest_.size())
        screen_ = PixelBuffer(count);
    if (screen_.empty())
        return Fail(GifError::Malformed);
    std::fill(screen_.begin(), screen_.end(), static_cast<uint8_t>(gif_->SBackGroundColor));
    for (;;) {
        GifRecordType type = UNDEFINED_RECORD_TYPE;
        if (DGifGetRecordType(gif_, &type) == GIF_ERROR)
            return FailAsLibrary();
        if (type == TERMINATE_RECORD_TYPE)
            return true;
        if (type == IMAGE_DESC_RECORD_TYPE ? !ReadFrame() : !ReadExtension())
            return false;
    }
}

bool Decoder::ReadFrame()
{
    if (DGifGetImageDesc(gif_) == GIF_ERROR)
        return FailAsLibrary();
    const GifImageDesc& frame = gif_->Image;
    if (frame.Left + frame.Width > gif_->SWidth || frame.Top + frame.Height > gif_->SHeight)
        return Fail(GifError::Refused);
    const auto read_rows = [&](int first, int step) {
        for (int y = first; y < frame.Height; y += step)
            if (DGifGetLine(gif_, &screen_[size_t(frame.Top + y) * gif_->SWidth + frame.Left], frame.Width) ==
                GIF_ERROR)
                return FailAsLibrary();
        return true;
    };
    if (!frame.Interlace)
        return read_rows(0, 1);
    return read_rows(0, 8) && read_rows(4, 8) && read_rows(2, 4) && read_rows(1, 2);
}

bool Decoder::ReadExtension()
{
    int label = 0;
    GifByteType* block = nullptr; // its length, then its bytes
    if (DGifGetExtension(gif_, &label, &block) == GIF_ERROR)
        return FailAsLibrary();
    if (label == GRAPHICS_EXT_FUNC_CODE && block && block[0] >= 4)
        transparent_ = block[1] & 1 ? block[4] : -1;
    while (block)
        if (DGifGetExtensionNext(gif_, &block) == GIF_ERROR)
            return FailAsLibrary();
    return true;
}

bool Decoder::Finish(CVX_Image& image)
{
    const ColorMapObject* colors = gif_->Image.ColorMap ? gif_->Image.ColorMap : gif_->SColorMap;
    if (!colors)
        return Fail(GifError::Refused);
    uint8_t pixels[256][4];
    for (int i = 0; i < 256; ++i) {
        const GifColorType color = i < colors->ColorCount ? colors->Colors[i] : GifColorType{};
        const uint8_t pixel[] = {color.Red, color.Green, color.Blue, uint8_t(i == transparent_ ? 0 : 255)};
        std::copy_n(pixel, 4, pixels[i]);
    }
    CVX_Image picture;
    if (!picture.Allocate(gif_->SWidth, gif_->SHeight, 32))
        return Fail(GifError::NoMemory);
    uint8_t* target = picture.pixels.data();
    for (const uint8_t index : screen_)
        target = std::copy_n(pixels[index], 4, target);
    image.TakeOver(picture.width, picture.height, 32, std::move(picture.pixels));
    return true;
}

} // namespace

GifError DecodeGif(std::string_view data, CVX_Image& image)
{
    Decoder decoder(data);
    if (decoder.Error() == GifError::None && decoder.ReadFrames())
        decoder.Finish(image);
    return decoder.Error();
}

bool CheckGifFile(const CVX_FilePath& path)
{
    GifFileType* gif = DGifOpenFileName(NativePath(path.GetPath()).c_str(), nullptr);
    return gif && DGifCloseFile(gif, nullptr) == GIF_OK;
}

/*
 * Decodes GIF data from memory with giflib and draws its frames onto one picture of red, green,
 * blue and opacity. ReadFrames takes the records in file order: an extension may set the
 * transparent index that later frames use, and the first frame creates the picture at the size of
 * the screen. A failing step stores its reason in error_ and returns false, which ends the
 * reading. DecodeGif hands the picture over only after the terminating record was reached.
 */
#include "imaging/codecs/gif_decoder.h"

#include "foundation/file_path.h"
#include "platform/system/files.h"

#include <algorithm>
#include <gif_lib.h>

namespace {

int ReadBytes(GifFileType* gif, GifByteType* target, int count)
{
    auto& rest = *static_cast<std::string_view*>(gif->UserData);
    // A request for more than is left gets nothing instead of a part; giflib takes the short count
    // as a failed read, which ErrorOf maps to CutOff.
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
        // giflib keeps the address of rest_ and ReadBytes shortens the view through it, so rest_
        // tells how much is still unread.
        gif_ = DGifOpen(&rest_, ReadBytes, &code);
        if (!gif_)
            error_ = ErrorOf(code);
    }
    ~Decoder()
    {
        if (gif_)
            DGifCloseFile(gif_, nullptr);
    }
    // A copy would close the same handle twice, and giflib would go on reading through the first
    // object's rest_.
    Decoder(const Decoder&) = delete;
    Decoder& operator=(const Decoder&) = delete;

    GifError Error() const { return error_; }
    CVX_Image& Picture() { return picture_; }
    // Needs an open handle, so Error() must be None before the call.
    bool ReadFrames();

private:
    bool Fail(GifError error)
    {
        error_ = error;
        return false;
    }
    bool FailAsLibrary() { return Fail(ErrorOf(gif_->Error)); }
    bool ReadFrame();
    bool ReadExtension();
    bool MakePicture(const uint8_t* background);

    std::string_view rest_;
    GifFileType* gif_ = nullptr;
    GifError error_ = GifError::None;
    CVX_Image picture_; // as large as the GIF's screen, from the first frame on
    int transparent_ = -1;
};

bool Decoder::ReadFrames()
{
    for (;;) {
        GifRecordType type = UNDEFINED_RECORD_TYPE;
        if (DGifGetRecordType(gif_, &type) == GIF_ERROR)
            return FailAsLibrary();
        // A file that ends properly but had no frame counts as Refused.
        if (type == TERMINATE_RECORD_TYPE)
            return !picture_.IsEmpty() || Fail(GifError::Refused);
        if (type == IMAGE_DESC_RECORD_TYPE ? !ReadFrame() : !ReadExtension())
            return false;
    }
}

bool Decoder::MakePicture(const uint8_t* background)
{
    const uint64_t count = uint64_t(gif_->SWidth) * gif_->SHeight;
    // Weighs the size of the screen against the bytes still unread, so that a tiny file can't
    // demand a huge picture.
    if (count / MaxPixelsPerFileByte > rest_.size() || !picture_.Allocate(gif_->SWidth, gif_->SHeight, 32))
        return Fail(GifError::NoMemory);
    for (uint8_t* pixel = picture_.pixels.begin(); pixel != picture_.pixels.end(); pixel += 4)
        std::copy_n(background, 4, pixel);
    return true;
}

bool Decoder::ReadFrame()
{
    if (DGifGetImageDesc(gif_) == GIF_ERROR)
        return FailAsLibrary();
    const GifImageDesc& frame = gif_->Image;
    const ColorMapObject* colors = frame.ColorMap ? frame.ColorMap : gif_->SColorMap;
    // Together with the picture having the screen's size, this keeps the rows written below inside
    // its pixels.
    if (!colors || frame.Left + frame.Width > gif_->SWidth || frame.Top + frame.Height > gif_->SHeight)
        return Fail(GifError::Refused);
    uint8_t pixels[256][4] = {};
    // Fills 256 entries whatever the table's length, so that every index byte can be looked up;
    // indexes past the table are opaque black unless transparent.
    for (int i = 0; i < 256; ++i) {
        const GifColorType color = i < colors->ColorCount ? colors->Colors[i] : GifColorType{};
        const uint8_t pixel[] = {color.Red, color.Green, color.Blue, uint8_t(i == transparent_ ? 0 : 255)};
        std::copy_n(pixel, 4, pixels[i]);
    }
    const bool first = picture_.IsEmpty();
    if (first && !MakePicture(pixels[gif_->SBackGroundColor & 255]))
        return false;

    // Later frames hold only what changes: their transparent pixels show what is below.
    std::vector<uint8_t> row(frame.Width);
    const auto read_rows = [&](int top, int step) {
        for (int y = top; y < frame.Height; y += step) {
            if (DGifGetLine(gif_, row.data(), frame.Width) == GIF_ERROR)
                return FailAsLibrary();
            uint8_t* to = picture_.Row(frame.Top + y) + 4 * frame.Left;
            for (const uint8_t index : row) {
                // The first frame also writes its transparent pixels, which replaces the
                // background with opacity 0.
                if (first || index != transparent_)
                    std::copy_n(pixels[index], 4, to);
                to += 4;
            }
        }
        return true;
    };
    if (!frame.Interlace)
        return read_rows(0, 1);
    // Interlaced rows come in four passes, and the order must match the data. For 10 rows it is 0,
    // 8, then 4, then 2, 6, then 1, 3, 5, 7, 9.
    return read_rows(0, 8) && read_rows(4, 8) && read_rows(2, 4) && read_rows(1, 2);
}

bool Decoder::ReadExtension()
{
    int label = 0;
    GifByteType* block = nullptr; // its length, then its bytes
    if (DGifGetExtension(gif_, &label, &block) == GIF_ERROR)
        return FailAsLibrary();
    // The lowest bit of the first byte tells whether there is a transparent index, which is the
    // fourth byte; -1 matches no index.
    if (label == GRAPHICS_EXT_FUNC_CODE && block && block[0] >= 4)
        transparent_ = block[1] & 1 ? block[4] : -1;
    // The remaining blocks must be read up to the null one, or the next record would be looked for
    // in the middle of this extension.
    while (block)
        if (DGifGetExtensionNext(gif_, &block) == GIF_ERROR)
            return FailAsLibrary();
    return true;
}

} // namespace

GifError DecodeGif(std::string_view data, CVX_Image& image)
{
    Decoder decoder(data);
    if (decoder.Error() == GifError::None && decoder.ReadFrames())
        image.TakeOver(decoder.Picture().width, decoder.Picture().height, 32, std::move(decoder.Picture().pixels));
    return decoder.Error();
}

bool CheckGifFile(const CVX_FilePath& path)
{
    GifFileType* gif = DGifOpenFileName(NativePath(path.GetPath()).c_str(), nullptr);
    return gif && DGifCloseFile(gif, nullptr) == GIF_OK;
}

/*
 * Turns the samples of a picture into a CVX_Image. Samples::Load fetches the data and builds a
 * table per component that applies Decode, so Get only has to find a sample and look it up.
 * ConvertSamples writes the three color bytes of each pixel; in images of 32 bits SetAlpha writes
 * the fourth, from a soft mask, a stencil or the tint itself. Get relies on a Load that succeeded.
 */
#include "formats/pdf/reader/image_xobject.h"

#include "imaging/codecs/jpeg_decoder.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace vxpdf {

using Family = CVX_PdfColorSpace::Family;

namespace {

constexpr int64_t MostPixels = 80'000'000;

// The components of a picture as bytes, with its Decode array applied
class Samples {
public:
    bool Load(Value dictionary, const CVX_PdfColorSpace& space)
    {
        width = dictionary["Width"].Integer();
        height = dictionary["Height"].Integer();
        bits_ = dictionary["ImageMask"].IsTrue() ? 1 : dictionary["BitsPerComponent"].Integer(8);
        components_ = space.components;
        if (width <= 0 || height <= 0 || int64_t(width) * height > MostPixels || bits_ < 1 || bits_ > 16)
            return false;
        const Value filter = dictionary["Filter"];
        // Only a lone DCTDecode, given as a name or a list of one, goes to the JPEG decoder here,
        // and not with four components; Stream handles the rest.
        if ((filter.Size() == 1 ? filter.At(0) : filter).Name() == "DCTDecode" && components_ != 4)
            LoadJpeg(dictionary.RawStream());
        else
            data_ = dictionary.Stream().value_or("");
        // Rows start at whole bytes: 10 pixels of one 1-bit component take 2 bytes. It has to
        // follow LoadJpeg, which may change width, components_ and bits_.
        stride_ = (size_t(width) * components_ * bits_ + 7) / 8;
        MakeTables(dictionary["Decode"].Numbers(), space);
        // Half of the data is enough, and Get reads the rest as 0.
        return 2 * data_.size() >= stride_ * height;
    }

    uint8_t Get(int x, int y, size_t component) const
    {
        const size_t start = y * stride_, index = x * components_ + component;
        if (bits_ == 8)
            return tables_[component][start + index < data_.size() ? uint8_t(data_[start + index]) : 0];
        // substr throws when the start lies past the end, hence the min.
        const uint32_t sample = GetSample(std::string_view(data_).substr(std::min(start, data_.size())), index, bits_);
        // Above 8 bits the highest 8 choose the entry: a 12-bit 0xABC looks up 0xAB.
        return tables_[component][sample >> std::max(bits_ - 8, 0)];
    }

    int width = 0, height = 0;

private:
    void LoadJpeg(std::string_view file)
    {
        DecodedJpeg jpeg;
        if (!DecodeJpeg(file, jpeg))
            return;
        // The size in the file counts, not the one in the dictionary.
        width = jpeg.width;
        height = jpeg.height;
        bits_ = 8;
        components_ = 3; // gray too
        data_.assign(reinterpret_cast<const char*>(jpeg.pixels.data()), jpeg.pixels.size());
    }

    void MakeTables(const std::vector<double>& decode, const CVX_PdfColorSpace& space)
    {
        const int highest = (1 << std::min(bits_, 8)) - 1;
        // Decode of an indexed space gives palette indices, not shares of 1, so they are divided
        // by 255 before ToByte.
        const double unit = space.family == Family::Indexed ? 255 : 1;
        for (size_t i = 0; i < space.components; ++i) {
            const bool is_given = decode.size() == 2 * space.components;
            const double low = is_given ? decode[2 * i] : 0;
            // Without a fitting Decode an index stands for itself: the 4-bit sample 7 gives 7 / 15
            // * 15 = 7. Components of other spaces run from 0 to 1.
            const double high = is_given ? decode[2 * i + 1] : space.family == Family::Indexed ? highest : 1;
            for (int sample = 0; sample <= highest; ++sample)
                tables_[i][sample] = ToByte(std::lerp(low, high, double(sample) / highest) / unit);
        }
    }

    std::string data_;
    size_t components_ = 1, stride_ = 0;
    int bits_ = 8;
    // Room for four components, so no space with more may reach Load.
    std::array<std::array<uint8_t, 256>, 4> tables_{};
};

void ConvertSamples(const Samples& samples, const CVX_PdfColorSpace& space, CVX_Image& image)
{
    std::array<uint32_t, 256> palette{};
    std::ranges::transform(space.palette, palette.begin(), ToPacked);
    const auto color_at = [&](int x, int y) -> uint32_t {
        const auto at = [&](size_t component) { return samples.Get(x, y, component); };
        // An index past the palette takes its last color.
        if (space.family == Family::Indexed)
            return palette[std::min<size_t>(at(0), space.palette.size() - 1)];
        if (space.components == 4)
            return ToPacked(CmykToRgb({at(0) / 255.0, at(1) / 255.0, at(2) / 255.0, at(3) / 255.0}));
        // The first component is the lowest byte; the factor repeats a gray, so 0x80 becomes
        // 0x808080.
        return space.components == 3 ? at(0) | at(1) << 8 | at(2) << 16 : at(0) * 0x010101;
    };
    for (int y = 0; y < image.height; ++y) {
        uint8_t* pixel = image.Row(y);
        for (int x = 0; x < image.width; ++x, pixel += image.BytesPerPixel()) {
            const uint32_t color = color_at(x, y);
            for (int i = 0; i < 3; ++i)
                pixel[i] = static_cast<uint8_t>(color >> 8 * i);
        }
    }
}

// The mask may have another size. A stencil paints where it is 0.
void SetAlpha(CVX_Image& image, const Samples& mask, bool is_stencil)
{
    // 64 bits keep x * mask.width from overflowing. Each pixel takes the mask sample at its scaled
    // place, rounded down: x 99 of 100 reads 49 of a mask 50 wide.
    for (int64_t y = 0; y < image.height; ++y) {
        for (int64_t x = 0; x < image.width; ++x) {
            const uint8_t sample = mask.Get(int(x * mask.width / image.width), int(y * mask.height / image.height), 0);
            image.Row(int(y))[4 * x + 3] = is_stencil ? 255 - sample : sample;
        }
    }
}

} // namespace

std::optional<CVX_Image> LoadImageXObject(Value dictionary, const CVX_PdfColorSpace& space)
{
    const bool is_tint = space.family == Family::Separation, is_indexed = space.family == Family::Indexed;
    Samples samples, mask;
    if (!(is_tint || is_indexed || space.family == Family::Device || space.family == Family::IccBased) ||
        !samples.Load(dictionary, space))
        return std::nullopt;
    // The soft mask goes first; one that can't be loaded leaves its place to the stencil.
    const bool has_soft_mask = !is_tint && mask.Load(dictionary["SMask"], CVX_PdfColorSpace(1));
    const bool has_stencil = !is_tint && !has_soft_mask && dictionary["Mask"]["ImageMask"].IsTrue() &&
                             mask.Load(dictionary["Mask"], CVX_PdfColorSpace(1));

    CVX_Image image;
    if (!image.Allocate(samples.width, samples.height, is_tint || has_soft_mask || has_stencil ? 32 : 24))
        return std::nullopt;
    ConvertSamples(samples, space, image);
    // has_stencil is false for a tint, so the full tint is opaque and tint 0 is clear.
    if (image.bitsPerPixel == 32)
        SetAlpha(image, is_tint ? samples : mask, has_stencil);
    return image;
}

std::optional<CVX_Image> LoadStencil(Value dictionary, const RgbColor& color)
{
    Samples samples;
    CVX_Image image;
    if (!samples.Load(dictionary, CVX_PdfColorSpace(1)) || !image.Allocate(samples.width, samples.height, 32))
        return std::nullopt;
    const uint32_t packed = ToPacked(color);
    for (int y = 0; y < image.height; ++y) {
        for (int x = 0; x < image.width; ++x) {
            for (int i = 0; i < 3; ++i)
                image.Row(y)[4 * x + i] = static_cast<uint8_t>(packed >> 8 * i);
        }
    }
    SetAlpha(image, samples, true);
    return image;
}

} // namespace vxpdf

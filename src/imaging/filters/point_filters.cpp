/*
 * Turns the settings into tables of 256 entries or small functions of red, green and blue, and
 * hands these to Dither or ConvertToGrey, which go through the pixels. Brightness has its own
 * loop, because it keeps three separate channels. Halftone sets up a black and white filter for
 * the length of one call and lets it do the dithering.
 */
#include "imaging/filters/point_filters.h"

#include "foundation/xml/attributes.h"
#include "imaging/filters/grey_rows.h"

#include <cmath>

bool CVX_ImageFilterBlackWhite::ApplyTo(const CVX_Image& source, CVX_Image& target) const
{
    GreyMap map;
    for (int grey = 0; grey < 256; ++grey)
        map[grey] = grey > GetThreshold() ? 255 : 0;
    return Dither(source, target, map);
}

// Brightness and contrast

std::unique_ptr<CVX_ImageFilter> CVX_ImageFilterBrightness::Clone() const
{
    auto copy = std::make_unique<CVX_ImageFilterBrightness>();
    // Set directly, past the setter. The midpoint isn't copied, so a clone works around 127.
    copy->brightness_ = brightness_;
    copy->contrast = contrast;
    return copy;
}

bool CVX_ImageFilterBrightness::ApplyTo(const CVX_Image& source, CVX_Image& target) const
{
    // One step moves both pointers below, so the depths must be equal.
    if (!IsTargetFor(source, target) || source.bitsPerPixel != target.bitsPerPixel || source.bitsPerPixel < 24)
        return false;
    // Rounds down for negative values too: with the midpoint 127, 50 percent shifts by 63 and -50
    // percent by -64.
    const double shift = std::floor(brightness_ * 0.01 * midpoint);
    const double factor = (contrast + 100.0) * 0.01;
    GreyMap map;
    // With contrast 100 the factor is 2: 100 becomes 73, and 200 would become 273 and is cut to
    // 255. At -100 all values become the midpoint. The limits must come before the cast, which is
    // undefined for a double out of range.
    for (int value = 0; value < 256; ++value)
        map[value] = uint8_t(std::clamp(std::floor((value + shift - midpoint) * factor) + midpoint, 0.0, 255.0));

    const int step = source.BytesPerPixel();
    uint8_t* to = target.pixels.data();
    // Runs through all rows as one block, which relies on there being no gaps between them.
    for (const uint8_t *from = source.pixels.begin(), *end = source.Row(source.height); from != end;
         from += step, to += step) {
        const uint8_t red = map[from[0]], green = map[from[1]], blue = map[from[2]];
        to[0] = red, to[1] = green, to[2] = blue;
    }
    return true;
}

void CVX_ImageFilterBrightness::ReadXml(const CVX_XmlElement& element)
{
    ReadAttribute(element, "brightness", brightness_);
    ReadAttribute(element, "contrast", contrast);
}

void CVX_ImageFilterBrightness::WriteXml(CVX_XmlWriter& writer) const
{
    writer.AppendRaw("\" brightness=\"").AppendInt(brightness_).AppendRaw("\" contrast=\"").AppendInt(contrast);
}

// Grey

GreyMap CVX_ImageFilterGrayscale::MakeLevelTable()
{
    // Changes the member itself. The lower limit also keeps the next line from dividing by zero.
    levels = std::clamp(levels, 2, 255);
    const int step = 255 / (levels - 1);
    GreyMap table;
    // Rounds to the nearest multiple of the step. Four levels give a step of 85, so 100 becomes 85
    // and 128 becomes 170. From 129 levels on the step is 1 and nothing changes. With a step of 2,
    // 255 would round up to 256, hence the minimum.
    for (int grey = 0; grey < 256; ++grey)
        table[grey] = uint8_t(std::min(step * static_cast<int>(double(grey) / step + 0.5), 255));
    return table;
}

bool CVX_ImageFilterGrayscale::Apply(CVX_Image& image)
{
    return ConvertToGrey(image, image, std::nullopt, [](int r, int g, int b) { return (3 * r + 4 * g + 2 * b) / 9; });
}

bool CVX_ImageFilterGrayscale::ApplyTo(const CVX_Image& source, CVX_Image& target)
{
    const GreyMap table = MakeLevelTable();
    const auto convert = [&](auto to_grey) {
        // The result of each method is an index into the table, so it must lie within 0 to 255.
        return ConvertToGrey(source, target, 0, [&](int r, int g, int b) { return table[to_grey(r, g, b)]; });
    };
    switch (method) {
    case GreyMethod::Mean: return Dither(source, target, table);
    case GreyMethod::Maximum: return convert([](int r, int g, int b) { return std::max({r, g, b}); });
    case GreyMethod::Minimum: return convert([](int r, int g, int b) { return std::min({r, g, b}); });
    case GreyMethod::Lightness:
        return convert([](int r, int g, int b) { return (std::max({r, g, b}) + std::min({r, g, b})) / 2; });
    case GreyMethod::Luma:
        return convert([](float r, float g, float b) { return int(0.299f * r + 0.587f * g + 0.114f * b) & 255; });
    case GreyMethod::Red: return convert([](int r, int, int) { return r; });
    case GreyMethod::Green: return convert([](int, int g, int) { return g; });
    case GreyMethod::Blue: return convert([](int, int, int b) { return b; });
    }
    return false;
}

// Closest color

bool CVX_ImageFilterClosestColor::ApplyTo(const CVX_Image& source, CVX_Image& target) const
{
    static constexpr double weights[] = {0.299, 0.587, 0.114};
    double squares[3][256];
    for (int channel = 0; channel < 3; ++channel) {
        for (int value = 0; value < 256; ++value) {
            const double difference = (value - int(key_color >> 8 * channel & 255)) * weights[channel];
            squares[channel][value] = difference * difference;
        }
    }
    // Squares are compared, which saves a root for each pixel. With a black key and threshold 100,
    // a pure green of 170 (99.8) is black and one of 171 (100.4) white.
    const double limit = double(GetThreshold()) * GetThreshold();
    return ConvertToGrey(source, target, 0, [&squares, limit](int red, int green, int blue) {
        return 255 * (squares[0][red] + squares[1][green] + squares[2][blue] > limit);
    });
}

// Halftone

bool CVX_ImageFilterHalftone::ApplyTo(const CVX_Image& source, CVX_Image& target) const
{
    CVX_ImageFilterBlackWhite filter;
    filter.SetThreshold(GetThreshold());
    if (mode == HalftoneMode::Dithering) {
        filter.SetMode(DitherMode::Ordered);
        filter.SetPatternType(pattern_type);
        filter.SetPatternSize(pattern_size);
        return filter.ApplyTo(source, target);
    }
    if (mode != HalftoneMode::ErrorDiffusion)
        return false;
    if (source.bitsPerPixel == 24 && target.bitsPerPixel == 24) {
        // Any other kernel value counts as Floyd.
        filter.SetMode(kernel == HalftoneKernel::Stucki   ? DitherMode::Stucki
                       : kernel == HalftoneKernel::Jarvis ? DitherMode::Jarvis
                                                          : DitherMode::Floyd);
        return filter.ApplyTo(source, target);
    }
    // An 8-bit source gets here too: it leaves the target untouched, yet returns true if the sizes
    // match.
    return ConvertToGrey(source, target, 0, [threshold = GetThreshold()](int red, int green, int blue) {
        return MeanOf(red, green, blue) > threshold ? 255 : 0;
    });
}

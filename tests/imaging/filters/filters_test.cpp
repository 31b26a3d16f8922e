/*
 * Small pictures made of literal bytes or repeatable noise go through the filters, and the
 * resulting bytes are compared. Expected values are worked out by hand for point filters and by
 * slow, direct loops for error diffusion, blur and median, so that faster code in a filter is held
 * to the plain definition. Convert runs ApplyTo into a separate target, while Apply changes a
 * picture in place.
 */
#include "foundation/xml/reader.h"
#include "foundation/xml/writer.h"
#include "imaging/filters/neighborhood_filters.h"
#include "imaging/filters/point_filters.h"
#include "imaging/filters/quantizer.h"

#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>
#include <random>

namespace {

using Bytes = std::vector<int>;

CVX_Image Filled(int width, int height, int bits, int value)
{
    CVX_Image image;
    image.Allocate(width, height, bits);
    std::ranges::fill(image.pixels, value);
    return image;
}

CVX_Image Row(int bits, const Bytes& bytes)
{
    // The number of bytes must be a multiple of the pixel size; a remainder would be copied past
    // the end.
    CVX_Image image = Filled(static_cast<int>(bytes.size()) / (bits / 8), 1, bits, 0);
    std::ranges::copy(bytes, image.pixels.begin());
    return image;
}

CVX_Image Noise(int width, int height, int bits)
{
    CVX_Image image = Filled(width, height, bits, 0);
    // The fixed seed gives the same noise in every run. Storing into a byte keeps the low 8 bits.
    std::ranges::generate(image.pixels, [random = std::mt19937(1)]() mutable { return random() >> 9; });
    return image;
}

Bytes BytesOf(const CVX_Image& image)
{
    return {image.pixels.begin(), image.pixels.end()};
}

template<class Filter>
Bytes Convert(Filter& filter, const CVX_Image& source, int bits)
{
    // The filling of 7 shows which bytes a filter leaves unwritten, such as alpha in the
    // brightness case.
    CVX_Image target = Filled(source.width, source.height, bits, 7);
    EXPECT_TRUE(filter.ApplyTo(source, target));
    return BytesOf(target);
}

// Each byte from what the function makes of the bytes around it; the border repeats.
template<class Function>
CVX_Image MapWindows(const CVX_Image& source, int channels, Function function)
{
    // Starting from a copy keeps the channels past the given count, such as alpha. Windows read
    // from source, so no result feeds into the next one.
    CVX_Image target = source;
    const int bytes = source.BytesPerPixel();
    for (int y = 0; y < source.height; ++y) {
        for (int x = 0; x < source.width; ++x) {
            for (int channel = 0; channel < channels; ++channel) {
                target.Row(y)[x * bytes + channel] = function([&](int dx, int dy) {
                    return source.Row(std::clamp(
                        y + dy, 0, source.height - 1))[std::clamp(x + dx, 0, source.width - 1) * bytes + channel];
                });
            }
        }
    }
    return target;
}

} // namespace

TEST(Filters, SettingsTellOfChangesAndAreStored)
{
    CVX_ImageFilterClosestColor closest;
    int changes = 0;
    closest.changed.AddHandler([&](CVX_ImageFilter* filter) { changes += filter == &closest; });
    closest.SetThreshold(100);
    closest.SetOption(300);
    // One of the two calls counts as a change, and 300 is limited to 255.
    EXPECT_EQ(changes, 1);
    EXPECT_EQ(closest.Clone()->GetOption()->value, 255);

    CVX_XmlReader reader;
    ASSERT_TRUE(reader.OpenMemory("<f brightness='-0x14'/>"));
    CVX_ImageFilterBrightness brightness;
    // An attribute missing in the XML must leave its setting alone, so 35 has to survive ReadXml,
    // while -0x14 is read as -20.
    brightness.contrast = 35;
    brightness.ReadXml(reader.GetRoot());
    CVX_XmlWriterMemory writer;
    writer.Open({});
    brightness.Clone()->WriteXml(writer);
    EXPECT_TRUE(writer.GetDocument().ends_with("\" brightness=\"-20\" contrast=\"35")) << writer.GetDocument();
}

TEST(Filters, PointFilters)
{
    CVX_ImageFilterBlackWhite black_white;
    EXPECT_EQ(Convert(black_white, Row(24, {127, 127, 129, 128, 128, 128}), 32),
              (Bytes{0, 0, 0, 255, 255, 255, 255, 255}));
    CVX_Image small = Filled(1, 1, 8, 0);
    EXPECT_FALSE(black_white.ApplyTo(Filled(2, 2, 8, 0), small));

    CVX_ImageFilterBrightness brightness;
    brightness.SetBrightness(50);
    EXPECT_EQ(Convert(brightness, Row(32, {0, 100, 250, 9}), 32), (Bytes{63, 163, 255, 7}));
    brightness.SetBrightness(0);
    // Contrast 100 doubles the distance from 127: 100 gives 127 - 2 * 27 = 73, and 10 would fall
    // below 0.
    brightness.contrast = 100;
    EXPECT_EQ(Convert(brightness, Row(24, {10, 100, 130}), 24), (Bytes{0, 73, 133}));

    CVX_ImageFilterGrayscale grey;
    for (int method = 0; const int expected : {80, 200, 10, 105, 123, 10, 200, 30}) {
        grey.method = static_cast<GreyMethod>(method++);
        EXPECT_EQ(Convert(grey, Row(24, {10, 200, 30, 255, 255, 255}), 8), (Bytes{expected, 255})) << method;
    }
    grey.method = GreyMethod::Mean;
    // Three levels lie 127 apart and values go to the nearest: 63 drops to 0, 64 rises to 127, and
    // white ends at 254.
    grey.levels = 3;
    EXPECT_EQ(Convert(grey, Row(8, {63, 64, 255}), 8), (Bytes{0, 127, 254}));

    CVX_ImageFilterClosestColor closest;
    // The key has red in its low byte. Channels weigh differently: a green of 11 is too far away,
    // a blue of 50 is not.
    closest.key_color = 0x0000FF;
    closest.SetThreshold(6);
    EXPECT_EQ(Convert(closest, Row(24, {255, 0, 0, 255, 10, 0, 255, 11, 0, 255, 0, 50}), 8), (Bytes{0, 0, 255, 0}));

    CVX_ImageFilterHalftone halftone;
    halftone.mode = HalftoneMode::ErrorDiffusion;
    EXPECT_EQ(Convert(halftone, Row(32, {101, 101, 101, 9}), 32), (Bytes{255, 255, 255, 0}));
}

TEST(Filters, OrderedDithering)
{
    CVX_ImageFilterBlackWhite filter;
    filter.SetMode(DitherMode::Ordered);
    const auto dither = [&](DitherPattern type, int size, int grey) {
        filter.SetPatternType(type);
        filter.SetPatternSize(size);
        return Convert(filter, Filled(size, size, 8, grey), 8);
    };
    EXPECT_EQ(dither(DitherPattern::Bayer, 2, 128), (Bytes{255, 0, 0, 255}));
    EXPECT_EQ(dither(DitherPattern::Corner, 3, 113), (Bytes{255, 255, 0, 255, 0, 0, 255, 0, 0}));
    EXPECT_EQ(dither(DitherPattern::Dot, 7, 140)[40], 255);
    EXPECT_EQ(dither(DitherPattern::Dot, 7, 150)[40], 0);
    EXPECT_EQ(dither(DitherPattern::Degree45, 3, 128), Bytes(9, 255)); // there is no such pattern

    // White must cover the share of the tile that the gray level asks for: 64 on 4 by 4 gives 16 *
    // 64 / 255, about 4 pixels. Levels 0 and 255 allow no deviation.
    for (int type = 0; type < 4; ++type) {
        for (const int size : type < 3 ? Bytes{2, 3, 4, 5, 6, 7, 8} : Bytes{4, 6, 8, 10}) {
            for (const int grey : {0, 64, 128, 255}) {
                const double white = std::ranges::count(dither(DitherPattern(type), size, grey), 255);
                EXPECT_NEAR(white, size * size * grey / 255.0, grey % 255 ? 1.5 : 0) << type << " " << size;
            }
        }
    }
}

TEST(Filters, ErrorDiffusionIsThatOfThePublishedKernels)
{
    const struct {
        DitherMode mode;
        double divisor;
        Bytes weights; // three rows of five
    } kernels[] = {{DitherMode::Floyd, 16, {0, 0, 0, 7, 0, 0, 3, 5, 1, 0, 0, 0, 0, 0, 0}},
                   {DitherMode::Jarvis, 48, {0, 0, 0, 7, 5, 3, 5, 7, 5, 3, 1, 3, 5, 3, 1}},
                   {DitherMode::Stucki, 42, {0, 0, 0, 8, 4, 2, 4, 8, 4, 2, 1, 2, 4, 2, 1}}};
    for (const auto& kernel : kernels) {
        for (const int width : {1, 37}) {
            const CVX_Image source = Noise(width, 40, 8);
            Bytes expected = BytesOf(source);
            std::vector<float> errors(expected.size());
            for (int at = 0; at < std::ssize(expected); ++at) {
                // Clamping comes before the error is taken, so an overshoot is dropped. A value of
                // 100 turns black, and Floyd passes 100 * 7 / 16 = 43.75 to the right.
                const int value = std::clamp(int(expected[at] + errors[at]), 0, 255);
                expected[at] = value > 127 ? 255 : 0;
                // Cells 0 to 2 are the finished neighbors on the left and the pixel itself. Errors
                // that would leave the picture are lost.
                for (int cell = 3; cell < 15; ++cell) {
                    const int x = at % width + cell % 5 - 2, y = at / width + cell / 5;
                    if (x >= 0 && x < width && y < source.height)
                        errors[y * width + x] += (value - expected[at]) * (kernel.weights[cell] / kernel.divisor);
                }
            }
            CVX_ImageFilterBlackWhite filter;
            filter.SetMode(kernel.mode);
            EXPECT_EQ(Convert(filter, source, 8), expected);
        }
    }
}

TEST(Filters, BlurWeighsByATriangleInEachDirection)
{
    for (const int bits : {24, 32}) {
        for (const int radius : {0, 1, 5, 24}) {
            CVX_Image image = Noise(45, 35, bits), expected = image;
            // The vertical pass works on the rounded-down result of the horizontal one, so their
            // order can change bytes. For radius 1 the weights are 1, 2, 1, divided by 4.
            for (const int down : {0, 1}) {
                expected = MapWindows(expected, 3, [&](auto at) {
                    int sum = 0;
                    for (int i = -radius; i <= radius; ++i)
                        sum += (radius + 1 - std::abs(i)) * at(i * !down, i * down);
                    return sum / ((radius + 1) * (radius + 1));
                });
            }
            CVX_ImageFilterGaussianBlur blur;
            // The fraction is cut off: 5.9 has to blur like 5.
            blur.SetRadius(radius + 0.9);
            blur.Apply(image);
            EXPECT_EQ(BytesOf(image), BytesOf(expected)) << bits << " " << radius;
        }
    }
}

TEST(Filters, MedianIsThatOfTheWindow)
{
    // The last case lays a window of 19 by 19 over 4 by 3 pixels, so nearly all of it comes from
    // the repeated border.
    for (const auto& [width, height, bits, radius] : {std::array{600, 7, 8, 2}, {20, 15, 32, 1}, {4, 3, 24, 9}}) {
        CVX_Image image = Noise(width, height, bits);
        const CVX_Image expected = MapWindows(image, bits / 8, [side = 2 * radius + 1](auto at) {
            Bytes window;
            for (int cell = 0; cell < side * side; ++cell)
                window.push_back(at(cell % side - side / 2, cell / side - side / 2));
            std::ranges::sort(window);
            return window[window.size() / 2];
        });
        CVX_ImageFilterMedian2 median;
        median.radius = radius;
        median.Apply(image);
        EXPECT_EQ(BytesOf(image), BytesOf(expected)) << width;
    }
}

TEST(Filters, HighPassKeepsThinLinesDark)
{
    CVX_Image lined = Filled(100, 100, 8, 255), result;
    for (int y = 0; y < 100; ++y)
        std::fill_n(lined.Row(y) + 48, 4, 0);
    CVX_ImageFilterHighPass filter;
    filter.radius = 10;
    filter.ApplyTo(lined, result);
    EXPECT_EQ(result.Row(50)[50], 0);
    EXPECT_GT(result.Row(50)[45], 140);
    // Flat areas become the middle gray 128, even black ones, whereas radius 0 copies the picture.
    EXPECT_EQ(Convert(filter, Filled(40, 40, 8, 0), 8), Bytes(1600, 128));
    filter.radius = 0;
    EXPECT_EQ(Convert(filter, lined, 8), BytesOf(lined));
}

TEST(Filters, QuantizerKeepsTheLargestAreas)
{
    const PaletteColor colors[] = {{0, 0, 0}, {250, 0, 0}, {0, 251, 0}, {0, 0, 252}, {255, 255, 0}, {255, 255, 255}};
    const int ends[] = {280, 450, 610, 630, 730, 1000}; // blue has least
    CVX_Image picture = Filled(1000, 1000, 32, 0), result;
    for (int y = 0; y < 1000; ++y) {
        // upper_bound finds the first end above y: row 279 is still black, row 280 is red. Copying
        // 3 bytes needs red, green and blue at the start of PaletteColor.
        for (int x = 0; x < 1000; ++x)
            std::memcpy(picture.Row(y) + 4 * x, &colors[std::ranges::upper_bound(ends, y) - ends], 3);
    }
    CVX_ImageFilterQuantize2 filter;
    ASSERT_TRUE(filter.ApplyTo(picture, result));
    ASSERT_EQ(result.palette.size(), 5u);
    // Blue, index 3, has 20 rows and is the color that gets no palette entry. Nine rows before its
    // end, a band is clear of smoothing from the next one.
    for (const int index : {0, 1, 2, 4, 5}) {
        const uint8_t* pixel = result.Row(ends[index] - 9);
        EXPECT_NE(std::ranges::find(result.palette, PaletteColor{pixel[0], pixel[1], pixel[2]}), result.palette.end());
        EXPECT_NEAR(pixel[0] + pixel[1] + pixel[2], colors[index].red + colors[index].green + colors[index].blue, 12);
    }
    EXPECT_LT(result.palette.front().red, 5);
    EXPECT_GT(result.palette.back().blue, 250);

    // A single bright pixel spreads by the kernel; with colors to spare every smoothed one stays.
    picture = Filled(9, 9, 24, 0);
    // The kernel weights add up to 159, so this value spreads as the bare weights: 15 in the
    // middle, 12 beside it and 9 diagonally. Seven distinct values fit into ten colors.
    picture.Row(4)[12] = 159;
    filter.colors = 10;
    ASSERT_TRUE(filter.ApplyTo(picture, result));
    EXPECT_EQ(result.palette, (std::vector<PaletteColor>{{0}, {2}, {4}, {5}, {9}, {12}, {15}}));
    EXPECT_EQ(result.Row(3)[9], 9);
}

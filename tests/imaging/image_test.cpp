/*
 * Checks the arithmetic on pixels in memory: scaling, blending, masks and sharpening. Inputs are
 * either generated pictures, where two ways to the same result are compared, or a few bytes whose
 * results can be worked out on paper. Rounding is part of what is expected, so a change of filter
 * or of integer division shows up here. Several cases also pin down when an operation must leave
 * its target alone.
 */
#include "imaging/image.h"

#include "imaging/fixtures.h"
#include "imaging/resample.h"
#include "imaging/sharpen.h"

#include <gtest/gtest.h>

TEST(Image, ScalesIntoABox)
{
    const struct {
        SIZE picture, box, result;
    } cases[] = {
        {{200, 100}, {50, 50}, {50, 25}},     {{200, 100}, {300, 40}, {80, 40}},
        {{1000, 10}, {50, 50}, {50, 1}},      {{10, 1000}, {50, 50}, {1, 50}},
        {{200, 100}, {400, 500}, {400, 200}}, {{200, 100}, {0, 50}, {200, 100}}, // no box: nothing happens
    };
    for (const auto& [picture, box, result] : cases) {
        CVX_Image image = MakePicture(picture.cx, picture.cy, 24), copy;
        copy.dpiX = 300;
        // Has to come before Resize, which changes the picture itself.
        image.ResizedCopy(copy, box.cx, box.cy);
        image.Resize(box.cx, box.cy, true);
        EXPECT_EQ(SIZE(image.width, image.height), result) << box.cx << " x " << box.cy;
        EXPECT_EQ(image.pixels.size(), size_t(3) * result.cx * result.cy);
        // When the size stays the same, ResizedCopy leaves its target as it was, so there is
        // nothing to compare.
        if (result != picture) {
            EXPECT_EQ(Pixels(copy), Pixels(image));
            // The target keeps its own resolution.
            EXPECT_EQ(copy.dpiX, 300);
        }
    }
    CVX_Image image = MakePicture(200, 100, 24), untouched = MakePicture(3, 3, 8);
    image.ResizedCopy(untouched, 200, 500); // fits at its own size
    EXPECT_EQ(untouched.width, 3);
}

TEST(Image, Resamples)
{
    const auto row = [](Bytes pixels, int width) {
        const PixelBuffer scaled = ResamplePixels(pixels.data(), {int(pixels.size()), 1}, {width, 1}, 8);
        return Bytes(scaled.begin(), scaled.end());
    };
    // Column x reads at x * 2 / 4, so at 0, 0.5, 1 and 1.5; past the last pixel its value is
    // repeated.
    EXPECT_EQ(row({0, 200}, 4), Bytes({0, 100, 200, 200}));
    // Shrinking weighs neighbors by distance: (0 + 100 / 2) / 1.5 = 33 and (200 + 100 / 2 + 100 /
    // 2) / 2 = 150.
    EXPECT_EQ(row({0, 100, 200, 100}, 2), Bytes({33, 150}));
    EXPECT_EQ(row({77}, 3), Bytes({77, 77, 77}));
    // An empty result tells the caller that no scaling was needed.
    EXPECT_EQ(row({1, 2}, 2), Bytes()); // same size

    // Columns are scaled as rows are, every channel on its own.
    const Bytes column = {0, 10, 20, 255, 200, 110, 120, 55};
    const PixelBuffer scaled = ResamplePixels(column.data(), {1, 2}, {1, 4}, 32);
    EXPECT_EQ(Bytes(scaled.begin(), scaled.end()),
              Bytes({0, 10, 20, 255, 100, 60, 70, 155, 200, 110, 120, 55, 200, 110, 120, 55}));
}

TEST(Image, RefusesMorePixelsThanAnIntCanCount)
{
    CVX_Image image;
    // The wrapped count would still be a positive int, so testing for a negative size would not
    // catch it.
    EXPECT_FALSE(image.Allocate(40'000, 40'000, 32)); // 6.4 GB, which 32 bits would count as 2.1
    EXPECT_FALSE(image.Allocate(INT32_MAX, INT32_MAX, 32));
    EXPECT_FALSE(image.Allocate(0, 10, 24));
    EXPECT_TRUE(image.IsEmpty());
}

TEST(Image, BlendsAnotherPicture)
{
    CVX_Image ground, source;
    ground.Allocate(4, 1, 24);
    std::fill(ground.pixels.begin(), ground.pixels.end(), uint8_t(100));
    source.Allocate(2, 1, 32);
    const Bytes colors = {200, 0, 50, 255, 200, 0, 50, 51};
    std::copy(colors.begin(), colors.end(), source.pixels.begin());

    CVX_Image blended = ground;
    blended.BlendImage(source, {1, 0, 3, 1}, 1);
    // The second source pixel has alpha 51, a fifth: 200 / 5 + 100 * 4 / 5 = 120.
    EXPECT_EQ(Pixels(blended), Bytes({100, 100, 100, 200, 0, 50, 120, 80, 90, 100, 100, 100}));
    blended = ground;
    blended.BlendImage(source, {3, 0, 5, 1}, 0.5); // half of it lies outside
    // 149 and not 150 fits an opacity of 127 out of 255 with the fraction dropped: 100 + 100 * 127
    // / 255 = 149.8.
    EXPECT_EQ(Pixel(blended, 3, 0), Bytes({149, 50, 75}));
    blended = ground;
    blended.BlendImage(source, {0, 0, 4, 1}, 0);
    EXPECT_EQ(Pixels(blended), Pixels(ground));
}

TEST(Image, ExtractsTransparency)
{
    CVX_Image image, mask;
    image.Allocate(3, 1, 32);
    const Bytes pixels = {1, 2, 3, 255, 1, 2, 3, 200, 1, 2, 3, 0};
    std::copy(pixels.begin(), pixels.end(), image.pixels.begin());
    image.ExtractAlphaMask(8, mask, nullptr, 0);
    // With 0 as the last argument the mask has two levels: 0 where the picture is opaque, 255
    // elsewhere.
    EXPECT_EQ(Pixels(mask), Bytes({0, 255, 255}));
    const CVX_Rect right = {1, 0, 3, 1};
    image.ExtractAlphaMask(24, mask, &right, 100);
    // With 100 instead, alpha 200 becomes 255 - 200 = 55. A 24-bit mask repeats the value in all
    // three channels, and only the two columns of the area are in it.
    EXPECT_EQ(Pixels(mask), Bytes({55, 55, 55, 255, 255, 255}));
    MakePicture(2, 2, 24).ExtractAlphaMask(8, mask, nullptr, 0);
    // A picture without alpha counts as opaque.
    EXPECT_EQ(Pixels(mask), Bytes({0, 0, 0, 0}));
}

TEST(Image, SharpensEdgesAndLeavesAreasAlone)
{
    for (const int bits : {24, 32}) {
        CVX_Image image;
        image.Allocate(12, 7, bits);
        for (int y = 0; y < 7; ++y)
            for (int x = 0; x < 12; ++x)
                std::fill_n(image.Row(y) + x * image.BytesPerPixel(), image.BytesPerPixel(), uint8_t(x < 6 ? 80 : 160));
        SharpenImage(image);
        EXPECT_EQ(Pixel(image, 0, 0)[0], 80);
        EXPECT_EQ(Pixel(image, 11, 6)[2], 160);
        // The dark side of the edge gets darker and the bright side brighter, while the far
        // corners keep their values.
        EXPECT_LT(Pixel(image, 5, 3)[1], 70);
        EXPECT_GT(Pixel(image, 6, 3)[1], 170);
        if (bits == 32) {
            EXPECT_EQ(Pixel(image, 6, 3)[3], 160);
        }
    }
    // Four columns are too few to sharpen, so nothing may change.
    CVX_Image small = MakePicture(4, 10, 24);
    const Bytes before = Pixels(small);
    SharpenImage(small);
    EXPECT_EQ(Pixels(small), before);
}

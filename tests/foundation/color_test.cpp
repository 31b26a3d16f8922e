#include "foundation/color.h"

#include <gtest/gtest.h>

namespace {

void ExpectRgb(const RgbColor& color, double red, double green, double blue)
{
    EXPECT_NEAR(color.red, red, 1e-12);
    EXPECT_NEAR(color.green, green, 1e-12);
    EXPECT_NEAR(color.blue, blue, 1e-12);
}

} // namespace

TEST(Color, InksMixByTheirTable)
{
    ExpectRgb(CmykToRgb({0.5, 0.5, 0.5, 0.5}), 0.29804375, 0.259325, 0.25073125);
    ExpectRgb(CmykToRgb({0, 1, 1, 0}), 0.9294, 0.1098, 0.1412);
    ExpectRgb(CmykToRgb({1, 0, 0, 0}), 0, 0.6784, 0.9373);
    ExpectRgb(CmykToRgb({0, 0, 1, 1}), 0.1098, 0.102, 0);
}

TEST(Color, SettersKeepBothDescriptions)
{
    CVX_VornColor color;
    color.SetRgb(1.5, -0.2, 0.5);
    EXPECT_EQ(color.red, 1);
    EXPECT_EQ(color.green, 0);
    EXPECT_EQ(color.magenta, 1);
    EXPECT_EQ(color.yellow, 0.5);

    color.SetRgb(0, 0, 0);
    EXPECT_EQ(color.black, 1);
    EXPECT_EQ(color.cyan, 0);
    color.mode = ColorMode::Cmyk;
    EXPECT_EQ(color.ToColorRef(), 35u | 31u << 8 | 32u << 16); // black ink isn't black
    EXPECT_EQ(color.red, 0.1373);

    color.SetHsv(400, 1, 1);
    EXPECT_EQ(color.red, 0);
    EXPECT_EQ(color.black, 1);
    EXPECT_EQ(CVX_VornColor::FromColorRef(0x3280FF).ToColorRef(), 0x3280FFu);
}

TEST(Color, HueRoundTrip)
{
    for (double hue : {0.0, 59.0, 90.0, 150.0, 200.0, 280.0, 359.0}) {
        HsvColor back = RgbToHsv(*HsvToRgb({hue, 0.4, 0.8}));
        EXPECT_NEAR(back.hue, hue, 1e-9);
        EXPECT_NEAR(back.saturation, 0.4, 1e-12);
        EXPECT_NEAR(back.value, 0.8, 1e-12);
    }
    ExpectRgb(*HsvToRgb({360, 1, 1}), 1, 0, 0);
    EXPECT_EQ(RgbToHsv({0.5, 0.5, 0.5}).hue, 0);
}

TEST(Color, ComparesTheComponentsOfTheMode)
{
    CVX_VornColor light, inks;
    inks.mode = ColorMode::Cmyk;
    inks.cyan = 0.5;
    EXPECT_FALSE(light.Equals(inks));
    EXPECT_FALSE(light.IsDifferent(inks)); // red, green and blue are the same
    EXPECT_TRUE(inks.IsDifferent(light));

    CVX_VornColor first, second;
    first.mode = second.mode = ColorMode::Hsv;
    first.SetHsv(10, 1, 1);
    second.SetHsv(20, 1, 1);
    EXPECT_FALSE(first.Equals(second));
    EXPECT_TRUE(first.IsDifferent(second));
}

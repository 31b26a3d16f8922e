/*
 * Checks typed reading and writing of registry values: text, numbers and colors. The common rule
 * is that a value of the wrong type or size makes the read return false and leaves the caller's
 * variable as it was, which is why variables start with recognizable contents.
 */
#include "foundation/settings/registry_key.h"

#include "foundation/color.h"
#include "foundation/wide_buffer.h"

#include <cmath>
#include <gtest/gtest.h>

namespace {

class RegistryKeyTest : public testing::Test {
protected:
    CVX_RegistryKey key{RegCreateKeyExW(L"SOFTWARE\\Tessivane\\Test")};

    // Reads past the typed methods, to see the text as it is stored.
    std::wstring Text(std::wstring_view name)
    {
        auto value = RegQueryValueExW(key.key, name);
        return value ? std::get<std::wstring>(*value) : L"missing";
    }
};

} // namespace

TEST_F(RegistryKeyTest, Texts)
{
    CVX_WideBuffer text(L"x");
    EXPECT_FALSE(key.ReadString(L"missing", text));
    EXPECT_TRUE(key.WriteNumber(L"number", 5));
    EXPECT_FALSE(key.ReadString(L"number", text)) << "no text";
    EXPECT_EQ(text, L"x");
    // A list of texts is appended to the buffer, a line break after each item, so the x stays in
    // front. A plain text, as below, replaces the contents.
    RegSetValueExW(key.key, L"lines", std::vector<std::wstring>{L"a", L"b"});
    EXPECT_TRUE(key.ReadString(L"lines", text));
    EXPECT_EQ(text, L"xa\r\nb\r\n");
    EXPECT_TRUE(key.WriteString(L"empty", L""));
    EXPECT_TRUE(key.ReadString(L"empty", text));
    EXPECT_EQ(text, L"");
}

TEST_F(RegistryKeyTest, NumbersOfTheRightSizeOnly)
{
    double real = 1;
    int32_t number = 1;
    EXPECT_TRUE(key.WriteReal(L"real", -0.1));
    EXPECT_TRUE(key.ReadReal(L"real", real));
    EXPECT_EQ(real, -0.1);
    // Twelve bytes are not a double, and NaN, though it can be written, is refused on reading.
    // After both, the variable still holds -0.1.
    EXPECT_TRUE(key.WriteBytes(L"real", std::string(12, 'x')));
    EXPECT_FALSE(key.ReadReal(L"real", real));
    EXPECT_TRUE(key.WriteReal(L"real", NAN));
    EXPECT_FALSE(key.ReadReal(L"real", real));
    EXPECT_EQ(real, -0.1);
    EXPECT_TRUE(key.WriteNumber(L"number", -7));
    EXPECT_TRUE(key.ReadNumber(L"number", number));
    EXPECT_EQ(number, -7);
    bool flag = false;
    // Any number but 0 is true, even -7.
    EXPECT_TRUE(key.ReadFlag(L"number", flag));
    EXPECT_TRUE(flag);
}

TEST_F(RegistryKeyTest, Colors)
{
    CVX_VornColor red;
    red.SetRgb(1, 0, 0);
    EXPECT_TRUE(key.WriteColor(L"color", red));
    EXPECT_EQ(Text(L"color"), L"r;1.000000;0.000000;0.000000;1.000000;");

    for (ColorMode mode : {ColorMode::Cmyk, ColorMode::Rgb, ColorMode::Hsv, ColorMode::Gray}) {
        CVX_VornColor color, read;
        if (mode == ColorMode::Cmyk)
            color.SetCmyk(0.25, 0.5, 0.75, 0.125);
        else if (mode == ColorMode::Gray)
            color.SetRgb(0.25, 0.25, 0.25);
        else
            color.SetHsv(210, 0.5, 0.75);
        color.mode = mode;
        color.opacity = 0.5;
        EXPECT_TRUE(key.WriteColor(L"color", color));
        EXPECT_TRUE(key.ReadColor(L"color", read));
        EXPECT_EQ(read.mode, mode);
        EXPECT_EQ(read.opacity, 0.5);
        // The text has six decimals, so components come back rounded, by at most half a millionth.
        EXPECT_NEAR(read.red, color.red, 1e-5);
        EXPECT_NEAR(read.green, color.green, 1e-5);
        EXPECT_NEAR(read.cyan, color.cyan, 1e-5);
        EXPECT_NEAR(read.black, color.black, 1e-5);
    }

    CVX_VornColor color = red;
    // An unknown mode letter, no text at all, and separators without a letter.
    for (const wchar_t* bad : {L"x;1;1;1;1;", L"", L";;"}) {
        key.WriteString(L"color", bad);
        EXPECT_FALSE(key.ReadColor(L"color", color));
        EXPECT_TRUE(color.Equals(red));
    }
    color.mode = ColorMode::Cmyk;
    // Two components are too few for this mode. The read still succeeds, but takes over nothing
    // except the mode.
    key.WriteString(L"color", L"r;0.5;0.5;");
    EXPECT_TRUE(key.ReadColor(L"color", color));
    EXPECT_TRUE(color.Equals(red)) << "the mode changes, the components stay";
}

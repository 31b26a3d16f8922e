#include "foundation/color.h"

#include <algorithm>
#include <cmath>

namespace {

// What a full cover of each mixture of inks looks like. Bits of the index: black 1, yellow 2, magenta 4, cyan 8.
constexpr RgbColor ink_mixtures[16] = {
    {1, 1, 1},
    {0.1373, 0.1216, 0.1255},
    {1, 0.949, 0},
    {0.1098, 0.102, 0},
    {0.9255, 0, 0.549},
    {0.1412, 0, 0},
    {0.9294, 0.1098, 0.1412},
    {0.1333, 0, 0},
    {0, 0.6784, 0.9373},
    {0, 0.0588, 0.1412},
    {0, 0.651, 0.3137},
    {0, 0.0745, 0},
    {0.1804, 0.1922, 0.5725},
    {0, 0, 0.0078},
    {0.2118, 0.2119, 0.2235},
    {0, 0, 0},
};

double Limit(double component)
{
    return component > 0 ? std::min(component, 1.0) : 0; // what is not a number becomes 0 too
}

uint32_t ToByte(double component)
{
    return static_cast<uint32_t>(Limit(component) * 255 + 0.5);
}

} // namespace

CmykColor RgbToCmyk(const RgbColor& color)
{
    double cyan = 1 - color.red, magenta = 1 - color.green, yellow = 1 - color.blue;
    double black = std::min({1.0, cyan, magenta, yellow});
    if (black == 1)
        return {0, 0, 0, 1};
    double rest = 1 - black;
    return {(cyan - black) / rest, (magenta - black) / rest, (yellow - black) / rest, black};
}

RgbColor CmykToRgb(const CmykColor& color)
{
    // The share of each mixture: the product of its inks' shares and of the others' absence.
    double shares[16] = {1};
    int known = 1;
    for (double ink : {color.black, color.yellow, color.magenta, color.cyan}) {
        for (int i = 0; i < known; i++) {
            shares[known + i] = shares[i] * ink;
            shares[i] *= 1 - ink;
        }
        known *= 2;
    }
    RgbColor sum;
    for (int i = 0; i < 16; i++) {
        sum.red += shares[i] * ink_mixtures[i].red;
        sum.green += shares[i] * ink_mixtures[i].green;
        sum.blue += shares[i] * ink_mixtures[i].blue;
    }
    return {Limit(sum.red), Limit(sum.green), Limit(sum.blue)};
}

std::optional<RgbColor> HsvToRgb(const HsvColor& color)
{
    auto [hue, saturation, value] = color;
    bool in_range = hue >= 0 && hue <= 360 && saturation >= 0 && saturation <= 1 && value >= 0 && value <= 1;
    if (!in_range)
        return std::nullopt;
    if (saturation == 0)
        return RgbColor{value, value, value};

    double sector = hue == 360 ? 0 : hue / 60;
    double fraction = sector - std::floor(sector);
    double low = value * (1 - saturation);
    double falling = value * (1 - saturation * fraction);
    double rising = value * (1 - saturation * (1 - fraction));
    switch (static_cast<int>(sector)) {
    case 0: return RgbColor{value, rising, low};
    case 1: return RgbColor{falling, value, low};
    case 2: return RgbColor{low, value, rising};
    case 3: return RgbColor{low, falling, value};
    case 4: return RgbColor{rising, low, value};
    default: return RgbColor{value, low, falling};
    }
}

HsvColor RgbToHsv(const RgbColor& color)
{
    auto [red, green, blue] = color;
    double largest = std::max({red, green, blue});
    double range = largest - std::min({red, green, blue});
    if (largest <= 0 || range == 0)
        return {0, 0, largest};
    double sector = red == largest     ? (green - blue) / range
                    : green == largest ? 2 + (blue - red) / range
                                       : 4 + (red - green) / range;
    double hue = sector * 60;
    return {hue < 0 ? hue + 360 : hue, range / largest, largest};
}

CVX_VornColor CVX_VornColor::FromColorRef(uint32_t packed)
{
    CVX_VornColor color;
    color.SetRgb((packed & 255) / 255.0, (packed >> 8 & 255) / 255.0, (packed >> 16 & 255) / 255.0);
    return color;
}

void CVX_VornColor::SetRgb(double r, double g, double b)
{
    red = Limit(r);
    green = Limit(g);
    blue = Limit(b);
    CmykColor inks = RgbToCmyk({red, green, blue});
    cyan = inks.cyan;
    magenta = inks.magenta;
    yellow = inks.yellow;
    black = inks.black;
}

void CVX_VornColor::SetCmyk(double c, double m, double y, double k)
{
    cyan = c;
    magenta = m;
    yellow = y;
    black = k;
    RgbColor light = CmykToRgb({c, m, y, k});
    red = light.red;
    green = light.green;
    blue = light.blue;
}

void CVX_VornColor::SetHsv(double hue, double saturation, double value)
{
    RgbColor light = HsvToRgb({hue, saturation, value}).value_or(RgbColor());
    SetRgb(light.red, light.green, light.blue);
}

bool CVX_VornColor::Equals(const CVX_VornColor& other) const
{
    return mode == other.mode && !IsDifferent(other);
}

bool CVX_VornColor::IsDifferent(const CVX_VornColor& other) const
{
    if (opacity != other.opacity)
        return true;
    if (mode == ColorMode::Cmyk)
        return cyan != other.cyan || magenta != other.magenta || yellow != other.yellow || black != other.black;
    return red != other.red || green != other.green || blue != other.blue;
}

uint32_t CVX_VornColor::ToColorRef()
{
    if (mode == ColorMode::Cmyk)
        SetCmyk(cyan, magenta, yellow, black);
    return ToByte(red) | ToByte(green) << 8 | ToByte(blue) << 16;
}

uint32_t CVX_VornColor::ToColorRef() const
{
    return CVX_VornColor(*this).ToColorRef();
}

CmykColor ToPlainInks(const RgbColor& color)
{
    const double light = std::max({color.red, color.green, color.blue});
    if (light == 0)
        return {0, 0, 0, 1};
    return {1 - color.red / light, 1 - color.green / light, 1 - color.blue / light, 1 - light};
}

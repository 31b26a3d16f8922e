// The one colour value of the program, and the conversions between its descriptions.
#pragma once

#include <cstdint>
#include <optional>

// Components reach from 0 to 1, the hue from 0 to 360 degrees.
struct RgbColor {
    double red = 0, green = 0, blue = 0;
};
struct CmykColor {
    double cyan = 0, magenta = 0, yellow = 0, black = 0;
};
struct HsvColor {
    double hue = 0, saturation = 0, value = 0;
};

// The two are no inverses of each other: inks on paper are duller than light, and their mixtures follow a table.
CmykColor RgbToCmyk(const RgbColor& color);
RgbColor CmykToRgb(const CmykColor& color);
CmykColor ToPlainInks(const RgbColor& color); // by the formula of PostScript and PDF: as much black as can be

std::optional<RgbColor> HsvToRgb(const HsvColor& color); // nothing outside the ranges
HsvColor RgbToHsv(const RgbColor& color);

// How the user chose the colour. Every mode but Cmyk is described by red, green and blue.
enum class ColorMode : int32_t { Cmyk = 0, Rgb = 1, Hsv = 2, Gray = 3 };

// A colour keeps its description as light and as inks side by side. The setters keep both in step and leave mode and
// opacity alone.
struct CVX_VornColor {
    double red = 0, green = 0, blue = 0;
    double cyan = 0, magenta = 0, yellow = 0, black = 0;
    double opacity = 1;
    ColorMode mode = ColorMode::Rgb;

    // An opaque colour in RGB mode from a packed one: red in the lowest byte, then green and blue.
    static CVX_VornColor FromColorRef(uint32_t packed);

    void SetRgb(double r, double g, double b);
    void SetCmyk(double c, double m, double y, double k); // not limited to 0..1
    void SetHsv(double hue, double saturation, double value);

    // Same mode, same components of that mode, same opacity; exactly.
    bool Equals(const CVX_VornColor& other) const;
    // Looks at the components of this colour's mode, whatever mode the other one has.
    bool IsDifferent(const CVX_VornColor& other) const;

    // Packed as above. In CMYK mode red, green and blue are first computed from the inks, and kept.
    uint32_t ToColorRef();
    uint32_t ToColorRef() const;
};

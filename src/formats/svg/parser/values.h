// The small languages of SVG attributes: numbers, lengths, colors, transforms, view boxes and path data.
#pragma once

#include "geometry/matrix.h"

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

namespace vxsvgparser {

enum class Unit : uint8_t { Cm, Em, Ex, In, Mm, Pc, Percent, Pt, Px };

// As it is written: the parser converts no units.
struct CVX_SvgLength {
    double value = 0;
    Unit unit = Unit::Px;
};
inline constexpr CVX_SvgLength Percent(double value)
{
    return {value, Unit::Percent};
}

struct CVX_SvgColor {
    uint32_t rgb = 0; // red in the highest of the three bytes
    double opacity = 1;
    bool is_current_color = false;
};

// preserveAspectRatio
struct CVX_SvgFit {
    Point alignment = {0.5, 0.5}; // from 0 for left or top to 1
    bool slices = false;          // covers the viewport, else it fits in
    bool stretches = false;       // "none"
};

struct CVX_SvgViewBox {
    double x = 0, y = 0, width = 0, height = 0;
    CVX_SvgFit fit = {};
};

// Absolute steps; relative and shorthand commands are resolved.
struct CVX_SvgPathData {
    enum Step : uint8_t {
        Move,      // x, y
        Line,      // x, y
        Cubic,     // x1, y1, x2, y2, x, y
        Quadratic, // x1, y1, x, y
        Arc,       // rx, ry, rotation, large arc, sweep, x, y
        Close,
    };
    std::vector<Step> steps;
    std::vector<double> numbers;
};

// The attributes of an element as the XML parser hands them over: names and values in turn, then a null.
class Attributes {
public:
    explicit Attributes(const char* const* pairs) : pairs_(pairs) {}

    std::optional<std::string_view> Find(const char* name) const;
    // The default stays when the attribute is absent or doesn't begin with a number.
    CVX_SvgLength GetLength(const char* name, CVX_SvgLength fallback = {}) const;
    const char* const* Pairs() const { return pairs_; }

private:
    const char* const* pairs_;
};

inline bool IsSpace(char character)
{
    return character == ' ' || character == '\t' || character == '\n' || character == '\r' || character == '\f';
}
void SkipSpace(std::string_view& text);
void SkipSeparators(std::string_view& text); // white space and commas
std::string_view Trim(std::string_view text);

template<class Function>
void ForEachWord(std::string_view text, Function function)
{
    for (SkipSpace(text); !text.empty(); SkipSpace(text)) {
        const std::string_view word(text.begin(), std::ranges::find_if(text, IsSpace));
        text.remove_prefix(word.size());
        function(word);
    }
}

// Takes a number off the front of the text. Without one, or with one that no drawing can mean, the text stays.
std::optional<double> TakeNumber(std::string_view& text);
std::optional<double> ParseFraction(std::string_view text); // "0.5" or "50%"
std::optional<CVX_SvgLength> ParseLength(std::string_view text);
std::vector<CVX_SvgLength> ParseLengths(std::string_view text); // up to the first fault
std::optional<CVX_SvgColor> ParseColor(std::string_view text);  // what follows a color is passed over
CVX_SvgFit ParseFit(std::string_view text);
CVX_SvgViewBox ParseViewBox(std::string_view text); // without a fit

// From what the view box shows to a viewport of that size
CVX_Matrix3x3 FitInto(const CVX_SvgViewBox& seen, Point size);

// These are false at the first fault and keep what was read before it. Transforms may have the units of style sheets.
bool ParseTransform(std::string_view text, CVX_Matrix3x3& matrix);
bool ParsePathData(std::string_view text, CVX_SvgPathData& path);
bool ParsePoints(std::string_view text, CVX_SvgPathData& path);

} // namespace vxsvgparser

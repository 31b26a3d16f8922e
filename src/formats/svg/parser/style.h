// The style properties of an element, and the class rules of style sheets.
#pragma once

#include "formats/svg/parser/values.h"

#include <functional>
#include <map>
#include <string>

namespace vxsvgparser {

struct CVX_SvgElement;
struct CVX_SvgGradientDef;

struct CVX_SvgPaint {
    enum Kind : uint8_t { None, Color, Gradient, Pattern };

    Kind kind = None;
    CVX_SvgColor color = {};
    const CVX_SvgGradientDef* gradient = nullptr;
};

enum class LineCap : uint8_t { Butt, Round, Square };
enum class LineJoin : uint8_t { Bevel, Miter, Round };
enum class FontStyle : uint8_t { Normal, Italic, Oblique };
enum class TextAnchor : uint8_t { Start, Middle, End };
enum class WindingRule : uint8_t { NonZero, EvenOdd };

// The element of an id, or null
using FindElement = std::function<const CVX_SvgElement*(std::string_view id)>;

// Only what is set on the element itself: inheriting is up to whoever is told of it.
struct CVX_SvgElementStyle {
    void ApplyDefaults(); // of the root
    // "name: value; ...". What is unknown or faulty is passed over.
    void ApplyDeclarations(std::string_view text, const FindElement& find);
    // In a fixed order of the properties. False at the first faulty one; those after it aren't applied.
    bool ApplyPresentationAttributes(Attributes attributes, const FindElement& find);

    std::optional<CVX_SvgPaint> fill, stroke;
    std::optional<CVX_SvgColor> color; // of a stop too, as is the opacity
    double opacity = 1;
    std::optional<double> fill_opacity, stroke_opacity, miter_limit;
    std::optional<CVX_SvgLength> stroke_width, dash_offset, font_size;
    std::optional<std::vector<double>> dashes;
    std::optional<std::string> font_family;
    std::optional<unsigned> font_weight;
    std::optional<WindingRule> fill_rule;
    std::optional<LineCap> line_cap;
    std::optional<LineJoin> line_join;
    std::optional<FontStyle> font_style;
    std::optional<TextAnchor> text_anchor;
    bool is_displayed = true, is_visible = true;
    const CVX_SvgElement* clip_path = nullptr;
    const CVX_SvgElement* mask = nullptr;
};

// Declarations by class. A document has two sheets, which are read and applied differently: rules in plain text go over
// everything else that an element sets, rules in CDATA sections stand in for a missing style attribute.
class CVX_SvgStyleSheet {
public:
    void ParsePlain(std::string_view text); // rules of one class add up
    void ParseCdata(std::string_view text); // the last rule of a class holds

    std::string_view Find(std::string_view key) const;    // empty when there is no rule
    std::string FindEach(std::string_view classes) const; // those of several classes, in their order

private:
    std::map<std::string, std::string, std::less<>> rules_;
};

} // namespace vxsvgparser

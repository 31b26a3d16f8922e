// The style properties of an element, and the rules of style sheets.
#pragma once

#include "document/objects/object_types.h"
#include "formats/svg/parser/values.h"

#include <functional>
#include <map>
#include <string>

namespace vxsvgparser {

struct CVX_SvgElement;

// The element of an id, or null; it may come later in the text than what refers to it.
using CVX_SvgReference = const CVX_SvgElement* const*;
using FindReference = std::function<CVX_SvgReference(std::string_view id)>;

// Neither is "none". The color also stands in for a reference that leads nowhere.
struct CVX_SvgPaint {
    enum class Source : uint8_t { Own, MarkedFill, MarkedStroke }; // the latter of the shape that a marker stands on

    CVX_SvgReference reference = nullptr;
    std::optional<CVX_SvgColor> color;
    Source source = Source::Own;
};

// The words of SVG for what objects keep, in the order of the enums
inline constexpr std::string_view FillRuleWords[] = {"evenodd", "nonzero"};
inline constexpr std::string_view StrokeCapWords[] = {"butt", "round", "square"};
inline constexpr std::string_view StrokeJoinWords[] = {"miter", "round", "bevel"};
inline constexpr std::string_view BlendModeWords[] = {"normal",     "multiply",   "screen",      "overlay",
                                                      "darken",     "lighten",    "color-dodge", "color-burn",
                                                      "hard-light", "soft-light", "difference",  "exclusion"};

struct CVX_SvgDeclaration {
    std::string_view name, value;
};

// Of the sheets and of the element's own style attribute, "name: value; ...". The strongest come last.
std::vector<CVX_SvgDeclaration> ListDeclarations(std::string_view sheets, std::string_view own);

// With what the element and those around it say of each "var(--name, fallback)"; empty if that has no end
std::string ReplaceVariables(std::string_view value, const CVX_SvgElement& element);

// Only what is set on the element itself: inheriting is up to whoever is told of it.
struct CVX_SvgElementStyle {
    void Apply(const CVX_SvgDeclaration& declaration, const FindReference& find); // not if it is unknown or faulty

    // Inherited
    std::optional<CVX_SvgPaint> fill, stroke;
    std::optional<CVX_SvgColor> color;
    std::optional<double> fill_opacity, stroke_opacity, miter_limit;
    std::optional<CVX_SvgLength> stroke_width;
    std::optional<std::vector<CVX_SvgLength>> dashes;
    std::optional<FillRule> fill_rule, clip_rule;
    std::optional<StrokeCap> line_cap;
    std::optional<StrokeJoin> line_join;
    std::optional<bool> has_stroke_below; // the fill
    std::optional<CVX_SvgReference> marker_start, marker_mid, marker_end;
    std::optional<bool> is_visible;
    std::optional<std::string> font_family; // the first of these that there is
    std::optional<CVX_SvgLength> font_size, letter_spacing;
    std::optional<bool> is_bold, is_italic;
    std::optional<double> text_anchor; // the share of a text that lies before its place

    // Of the element alone
    double opacity = 1;
    std::optional<BlendMode> blend_mode;
    std::optional<CVX_SvgColor> stop_color;
    std::optional<double> stop_opacity;
    std::optional<CVX_SvgColor> flood_color;
    std::optional<double> flood_opacity;
    bool has_plain_filters = false; // which take colors by their values
    CVX_SvgReference clip_path = nullptr, mask = nullptr, filter = nullptr;
    bool is_displayed = true;
    bool keeps_stroke_width = false; // whatever the scale
    bool shows_overflow = false;     // of an inner svg element or a symbol
    bool is_alpha_mask = false;      // else its brightness counts too
};

// What the text of all style elements says. Selectors of types, classes and ids count, alone, joined and nested, and
// ":root".
class CVX_SvgStyleSheet {
public:
    explicit CVX_SvgStyleSheet(std::string_view text);

    // What applies to the element, the strongest last. Adds to the load what looking for it cost.
    std::string FindDeclarations(const CVX_SvgElement& element, size_t& load) const;

private:
    struct Step { // one element of a selector
        bool Matches(const CVX_SvgElement& element) const;

        std::string type, id;
        std::vector<std::string> classes;
        bool is_parent = false; // of the next step's element; else it may lie further out
    };
    struct Rule {
        std::vector<Step> steps = {}; // from the outside in
        int weight = 0;
        std::string declarations;
    };

    void AddRule(std::string_view selector, std::string_view declarations);
    static bool Matches(const Rule& rule, const CVX_SvgElement& element, size_t& steps);

    std::vector<Rule> rules_;
    std::map<std::string, std::vector<size_t>, std::less<>> rules_by_key_; // an id, class or type of the last step
};

} // namespace vxsvgparser

#include "formats/svg/parser/style.h"

#include "formats/svg/parser/element.h"

#include <array>

namespace vxsvgparser {

namespace {

using Style = CVX_SvgElementStyle;
constexpr size_t NotFound = std::string_view::npos;

// Rules that repeat a class, or a rule for thousands of classes, would multiply the size of the file.
constexpr size_t LongestRule = 4096;

// The id in "url(#id)"
std::optional<std::string_view> ParseUrl(std::string_view value)
{
    const size_t end = value.starts_with("url(#") ? value.find(')') : NotFound;
    return end == NotFound ? std::nullopt : std::optional(value.substr(5, end - 5));
}

std::optional<double> ParsePlainNumber(std::string_view value)
{
    return TakeNumber(value);
}

// Each property is read by one of the following. They are false for a faulty value, which changes nothing.

template<auto Field, auto Parse>
bool ReadValue(Style& style, std::string_view text, const FindElement&)
{
    const auto value = Parse(text);
    if (value)
        style.*Field = *value;
    return value.has_value();
}

// The words stand for the enum's values from 0 up.
template<auto Field, const auto& Words>
bool ReadKeyword(Style& style, std::string_view text, const FindElement&)
{
    const auto found = std::ranges::find(Words, text);
    if (found == std::end(Words))
        return false;
    style.*Field = static_cast<typename std::remove_reference_t<decltype(style.*Field)>::value_type>(found - Words);
    return true;
}
constexpr std::string_view WindingRules[] = {"nonzero", "evenodd"};
constexpr std::string_view FontStyles[] = {"normal", "italic", "oblique"};
constexpr std::string_view LineCaps[] = {"butt", "round", "square"};
constexpr std::string_view LineJoins[] = {"bevel", "miter", "round"};
constexpr std::string_view TextAnchors[] = {"start", "middle", "end"};

template<auto Field, CVX_SvgElementType Type>
bool ReadReference(Style& style, std::string_view text, const FindElement& find)
{
    if (text == "none")
        style.*Field = nullptr;
    const std::optional<std::string_view> id = ParseUrl(text);
    if (!id)
        return true;
    const CVX_SvgElement* element = find(*id);
    if (!element || element->type != Type)
        return false;
    style.*Field = element;
    return true;
}

template<auto Field>
bool ReadPaint(Style& style, std::string_view text, const FindElement& find)
{
    if (text == "none") {
        style.*Field = CVX_SvgPaint();
    } else if (const std::optional<std::string_view> id = ParseUrl(text)) {
        const CVX_SvgElement* element = find(*id);
        if (element && element->type == CVX_SvgElementType::Gradient)
            style.*Field = {.kind = CVX_SvgPaint::Gradient, .gradient = &std::get<CVX_SvgGradientDef>(element->data)};
        else if (element && element->type == CVX_SvgElementType::Pattern)
            style.*Field = {.kind = CVX_SvgPaint::Pattern};
        else
            return false;
    } else if (const std::optional<CVX_SvgColor> color = ParseColor(text)) {
        style.*Field = {.kind = CVX_SvgPaint::Color, .color = *color};
    } else {
        return false;
    }
    return true;
}

bool ReadColor(Style& style, std::string_view text, const FindElement& find)
{
    return text == "inherit" || ReadValue<&Style::color, ParseColor>(style, text, find);
}

bool ReadDisplay(Style& style, std::string_view text, const FindElement&)
{
    static constexpr std::string_view shown[] = {"inline",
                                                 "block",
                                                 "list-item",
                                                 "run-in",
                                                 "compact",
                                                 "marker",
                                                 "table",
                                                 "inline-table",
                                                 "table-row-group",
                                                 "table-header-group",
                                                 "table-footer-group",
                                                 "table-row",
                                                 "table-column-group",
                                                 "table-column",
                                                 "table-cell",
                                                 "table-caption"};
    if (text != "none" && std::ranges::find(shown, text) == std::end(shown))
        return text == "inherit";
    style.is_displayed = text != "none";
    return true;
}

bool ReadVisibility(Style& style, std::string_view text, const FindElement&)
{
    if (text != "visible" && text != "hidden" && text != "collapse")
        return text == "inherit";
    style.is_visible = text == "visible";
    return true;
}

bool ReadFontFamily(Style& style, std::string_view text, const FindElement&)
{
    style.font_family = text;
    return true;
}

bool ReadFontWeight(Style& style, std::string_view text, const FindElement&)
{
    double weight = 400;
    if (text == "bold")
        weight = 700;
    else if (text == "lighter" || text == "bolder")
        weight = style.font_weight.value_or(400) + (text == "bolder" ? 100.0 : -100.0);
    else if (text != "normal")
        weight = TakeNumber(text).value_or(0);
    style.font_weight = weight <= -1 ? 900 : static_cast<unsigned>(std::clamp(weight, 100.0, 900.0));
    return true;
}

bool ReadDashes(Style& style, std::string_view text, const FindElement&)
{
    std::vector<double>& dashes = style.dashes.emplace();
    while (const std::optional<double> length = TakeNumber(text)) {
        dashes.push_back(*length);
        SkipSeparators(text);
    }
    if (const size_t count = dashes.size(); count % 2 == 1) {
        dashes.resize(2 * count);
        std::copy_n(dashes.data(), count, dashes.data() + count);
    }
    return true;
}

struct Property {
    std::string_view name;
    std::string_view root_default;
    bool (*read)(Style& style, std::string_view text, const FindElement& find);
};

// Presentation attributes are applied in this order.
constexpr Property Properties[] = {
    {"clip-path", "none", ReadReference<&Style::clip_path, CVX_SvgElementType::ClipPath>},
    {"color", "black", ReadColor},
    {"display", "inline", ReadDisplay},
    {"fill-opacity", "1.0", ReadValue<&Style::fill_opacity, ParseFraction>},
    {"fill", "black", ReadPaint<&Style::fill>},
    {"fill-rule", "nonzero", ReadKeyword<&Style::fill_rule, WindingRules>},
    {"font-family", "sans-serif", ReadFontFamily},
    {"font-size", "10.0", ReadValue<&Style::font_size, ParseLength>},
    {"font-style", "normal", ReadKeyword<&Style::font_style, FontStyles>},
    {"font-weight", "normal", ReadFontWeight},
    {"mask", "none", ReadReference<&Style::mask, CVX_SvgElementType::Mask>},
    {"opacity", "1.0", ReadValue<&Style::opacity, ParseFraction>},
    {"stroke-dasharray", "none", ReadDashes},
    {"stroke-dashoffset", "0.0", ReadValue<&Style::dash_offset, ParseLength>},
    {"stroke-linecap", "butt", ReadKeyword<&Style::line_cap, LineCaps>},
    {"stroke-linejoin", "miter", ReadKeyword<&Style::line_join, LineJoins>},
    {"stroke-miterlimit", "4.0", ReadValue<&Style::miter_limit, ParsePlainNumber>},
    {"stroke-opacity", "1.0", ReadValue<&Style::stroke_opacity, ParseFraction>},
    {"stroke", "none", ReadPaint<&Style::stroke>},
    {"stroke-width", "1.0", ReadValue<&Style::stroke_width, ParseLength>},
    {"text-anchor", "start", ReadKeyword<&Style::text_anchor, TextAnchors>},
    {"visibility", "visible", ReadVisibility},
    {"stop-opacity", "1.0", ReadValue<&Style::opacity, ParseFraction>},
    {"stop-color", "#ffffff", ReadValue<&Style::color, ParseColor>},
};

const Property* FindProperty(std::string_view name)
{
    for (const Property& property : Properties) {
        if (property.name.size() == name.size() && property.name[0] == name[0] && property.name == name)
            return &property;
    }
    return nullptr;
}

// Takes what stands before the separator, and the separator.
std::string_view TakeUntil(std::string_view& text, char separator)
{
    const std::string_view piece = text.substr(0, text.find(separator));
    text.remove_prefix(std::min(piece.size() + 1, text.size()));
    return piece;
}

std::string_view TakeWord(std::string_view& text)
{
    SkipSpace(text);
    const std::string_view word(text.begin(), std::ranges::find_if(text, IsSpace));
    text.remove_prefix(word.size());
    return word;
}

// A comment without an end takes the rest of the text along.
std::string WithoutComments(std::string_view text)
{
    std::string kept;
    for (size_t start; (start = text.find("/*")) != NotFound;) {
        kept += text.substr(0, start);
        const size_t end = text.find("*/", start + 2);
        text = end == NotFound ? std::string_view() : text.substr(end + 2);
    }
    return kept += text;
}

std::string_view WithoutDot(std::string_view selector)
{
    return selector.substr(selector.starts_with('.') ? 1 : 0);
}

} // namespace

void CVX_SvgElementStyle::ApplyDefaults()
{
    for (const Property& property : Properties)
        property.read(*this, property.root_default, {});
}

void CVX_SvgElementStyle::ApplyDeclarations(std::string_view text, const FindElement& find)
{
    while (!text.empty()) {
        const std::string_view declaration = TakeUntil(text, ';');
        const size_t colon = declaration.find(':');
        if (const Property* property = colon == NotFound ? nullptr : FindProperty(Trim(declaration.substr(0, colon))))
            property->read(*this, Trim(declaration.substr(colon + 1)), find);
    }
}

bool CVX_SvgElementStyle::ApplyPresentationAttributes(Attributes attributes, const FindElement& find)
{
    std::array<const char*, std::size(Properties)> values = {};
    for (const char* const* pair = attributes.Pairs(); *pair; pair += 2) {
        if (const Property* property = FindProperty(*pair))
            values[property - Properties] = pair[1];
    }
    for (size_t i = 0; i < values.size(); ++i) {
        if (values[i] && !Properties[i].read(*this, values[i], find))
            return false;
    }
    return true;
}

// Style sheets

// Only class selectors count, and of a row of them the last.
void CVX_SvgStyleSheet::ParsePlain(std::string_view text)
{
    const std::string sheet = WithoutComments(text);
    for (std::string_view rest = sheet; rest.find('}') != NotFound;) {
        std::string_view head = TakeUntil(rest, '{');
        std::string declarations(TakeUntil(rest, '}'));
        std::erase_if(declarations, IsSpace);
        while (!head.empty()) {
            std::string_view selector = Trim(TakeUntil(head, ','));
            selector = {std::find_if(selector.rbegin(), selector.rend(), IsSpace).base(), selector.end()};
            const size_t dot = selector.find('.');
            if (dot == NotFound)
                continue;
            std::string& rule = rules_[std::string(selector.substr(dot + 1))];
            if (rule.size() + declarations.size() < LongestRule)
                rule.append(declarations).append(";");
        }
    }
}

void CVX_SvgStyleSheet::ParseCdata(std::string_view text)
{
    const std::string sheet = WithoutComments(text);
    for (std::string_view rest = sheet; rest.find('}') != NotFound;) {
        std::string_view head = TakeUntil(rest, '{');
        const std::string_view declarations = TakeUntil(rest, '}');
        while (!head.empty() && declarations.size() < LongestRule) {
            if (const std::string_view selector = TakeWord(head); !selector.empty())
                rules_[std::string(WithoutDot(selector))] = declarations;
        }
    }
}

std::string_view CVX_SvgStyleSheet::Find(std::string_view key) const
{
    const auto found = rules_.find(key);
    return found == rules_.end() ? std::string_view() : found->second;
}

std::string CVX_SvgStyleSheet::FindEach(std::string_view classes) const
{
    std::string declarations;
    while (!rules_.empty() && !classes.empty() && declarations.size() < LongestRule)
        declarations.append(Find(TakeWord(classes))).append(";");
    return declarations;
}

} // namespace vxsvgparser

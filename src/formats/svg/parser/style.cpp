#include "formats/svg/parser/style.h"

#include "formats/svg/parser/element.h"

namespace vxsvgparser {

namespace {

using Style = CVX_SvgElementStyle;
constexpr size_t NotFound = std::string_view::npos;

std::string_view WithoutQuotes(std::string_view text)
{
    text = Trim(text);
    const bool is_quoted = text.size() >= 2 && (text[0] == '\'' || text[0] == '"') && text.back() == text[0];
    return is_quoted ? text.substr(1, text.size() - 2) : text;
}

// Takes "url(#id)" and gives the id.
std::optional<std::string_view> TakeUrl(std::string_view& text)
{
    const size_t end = text.starts_with("url(") ? text.find(')') : NotFound;
    if (end == NotFound)
        return std::nullopt;
    const std::string_view target = WithoutQuotes(text.substr(4, end - 4));
    text.remove_prefix(end + 1);
    return target.substr(target.starts_with('#') ? 1 : 0);
}

// Each property is read by one of the following. A faulty value changes nothing.

template<auto Field, auto Parse>
void ReadValue(Style& style, std::string_view text, const FindReference&)
{
    if (const auto value = Parse(text))
        style.*Field = *value;
}

// The words stand for the enum's values from 0 up.
template<auto Field, const auto& Words>
void ReadKeyword(Style& style, std::string_view text, const FindReference&)
{
    const auto found = std::ranges::find(Words, text);
    if (found != std::end(Words))
        style.*Field = static_cast<typename std::remove_reference_t<decltype(style.*Field)>::value_type>(
            found - std::begin(Words));
}

// Whether the property has the word
template<auto Field, const auto& Word>
void ReadWord(Style& style, std::string_view text, const FindReference&)
{
    style.*Field = text == Word;
}
constexpr std::string_view NonScalingStroke = "non-scaling-stroke", Alpha = "alpha", PlainColors = "sRGB",
                           Visible = "visible";

template<auto... Fields>
void ReadReference(Style& style, std::string_view text, const FindReference& find)
{
    if (const std::optional<std::string_view> id = TakeUrl(text))
        ((style.*Fields = find(*id)), ...);
    else if (text == "none")
        ((style.*Fields = nullptr), ...);
}

template<auto Field>
void ReadPaint(Style& style, std::string_view text, const FindReference& find)
{
    CVX_SvgPaint paint;
    if (const std::optional<std::string_view> id = TakeUrl(text))
        paint.reference = find(*id);
    text = Trim(text);
    paint.color = ParseColor(text);
    if (text == "context-fill" || text == "context-stroke")
        paint.source = text == "context-fill" ? CVX_SvgPaint::Source::MarkedFill : CVX_SvgPaint::Source::MarkedStroke;
    if (paint.reference || paint.color || text == "none" || paint.source != CVX_SvgPaint::Source::Own)
        style.*Field = paint;
}

void ReadDisplay(Style& style, std::string_view text, const FindReference&)
{
    style.is_displayed = text != "none";
}

void ReadVisibility(Style& style, std::string_view text, const FindReference&)
{
    style.is_visible = text != "hidden" && text != "collapse";
}

void ReadDashes(Style& style, std::string_view text, const FindReference&)
{
    style.dashes = ParseLengths(text);
}

void ReadPaintOrder(Style& style, std::string_view text, const FindReference&)
{
    style.has_stroke_below = text.find("stroke") < text.find("fill");
}

// Names with commas between them, without their quotes
void ReadFontFamily(Style& style, std::string_view text, const FindReference&)
{
    constexpr size_t longest = 200; // each span has a copy
    std::erase_if(style.font_family.emplace(text.substr(0, longest)),
                  [](char character) { return character == '"' || character == '\''; });
}

void ReadFontStyle(Style& style, std::string_view text, const FindReference&)
{
    style.is_italic = text == "italic" || text.starts_with("oblique");
}

bool IsBold(std::string_view weight)
{
    return weight.starts_with("bold") || ParseFraction(weight).value_or(0) >= 600;
}

void ReadFontWeight(Style& style, std::string_view text, const FindReference&)
{
    style.is_bold = IsBold(text);
}

// "italic bold 12px/1.5 Arial, serif": the size is the number with a unit.
void ReadFont(Style& style, std::string_view text, const FindReference& find)
{
    bool is_bold = false, is_italic = false;
    while (!text.empty()) {
        const std::string_view word = text.substr(0, text.find(' ')), size = word.substr(0, word.find('/'));
        text = Trim(text.substr(word.size()));
        if (size.find_first_of(".0123456789") == 0 && size.find_last_of("0123456789") + 1 != size.size()) {
            style.is_bold = is_bold;
            style.is_italic = is_italic;
            style.font_size = ParseLength(size);
            return ReadFontFamily(style, text, find);
        }
        is_bold |= IsBold(word);
        is_italic |= word == "italic" || word == "oblique";
    }
}

void ReadLetterSpacing(Style& style, std::string_view text, const FindReference&)
{
    style.letter_spacing = ParseLength(text).value_or(CVX_SvgLength()); // "normal"
}

void ReadTextAnchor(Style& style, std::string_view text, const FindReference&)
{
    style.text_anchor = text == "middle" ? 0.5 : text == "end" ? 1 : 0;
}

struct Property {
    std::string_view name;
    void (*read)(Style& style, std::string_view text, const FindReference& find);
};

constexpr Property Properties[] = {
    {"clip-path", ReadReference<&Style::clip_path>},
    {"clip-rule", ReadKeyword<&Style::clip_rule, FillRuleWords>},
    {"color", ReadValue<&Style::color, ParseColor>},
    {"color-interpolation-filters", ReadWord<&Style::has_plain_filters, PlainColors>},
    {"display", ReadDisplay},
    {"fill", ReadPaint<&Style::fill>},
    {"fill-opacity", ReadValue<&Style::fill_opacity, ParseFraction>},
    {"fill-rule", ReadKeyword<&Style::fill_rule, FillRuleWords>},
    {"filter", ReadReference<&Style::filter>},
    {"flood-color", ReadValue<&Style::flood_color, ParseColor>},
    {"flood-opacity", ReadValue<&Style::flood_opacity, ParseFraction>},
    {"font", ReadFont},
    {"font-family", ReadFontFamily},
    {"font-size", ReadValue<&Style::font_size, ParseLength>},
    {"font-style", ReadFontStyle},
    {"font-weight", ReadFontWeight},
    {"letter-spacing", ReadLetterSpacing},
    {"marker", ReadReference<&Style::marker_start, &Style::marker_mid, &Style::marker_end>},
    {"marker-end", ReadReference<&Style::marker_end>},
    {"marker-mid", ReadReference<&Style::marker_mid>},
    {"marker-start", ReadReference<&Style::marker_start>},
    {"mask", ReadReference<&Style::mask>},
    {"mask-type", ReadWord<&Style::is_alpha_mask, Alpha>},
    {"mix-blend-mode", ReadKeyword<&Style::blend_mode, BlendModeWords>},
    {"opacity", ReadValue<&Style::opacity, ParseFraction>},
    {"overflow", ReadWord<&Style::shows_overflow, Visible>},
    {"paint-order", ReadPaintOrder},
    {"stop-color", ReadValue<&Style::stop_color, ParseColor>},
    {"stop-opacity", ReadValue<&Style::stop_opacity, ParseFraction>},
    {"stroke", ReadPaint<&Style::stroke>},
    {"stroke-dasharray", ReadDashes},
    {"stroke-linecap", ReadKeyword<&Style::line_cap, StrokeCapWords>},
    {"stroke-linejoin", ReadKeyword<&Style::line_join, StrokeJoinWords>},
    {"stroke-miterlimit", ReadValue<&Style::miter_limit, ParseFraction>},
    {"stroke-opacity", ReadValue<&Style::stroke_opacity, ParseFraction>},
    {"stroke-width", ReadValue<&Style::stroke_width, ParseLength>},
    {"text-anchor", ReadTextAnchor},
    {"vector-effect", ReadWord<&Style::keeps_stroke_width, NonScalingStroke>},
    {"visibility", ReadVisibility},
};

// Takes what stands before the separator, and the separator.
std::string_view TakeUntil(std::string_view& text, char separator)
{
    const std::string_view piece = text.substr(0, text.find(separator));
    text.remove_prefix(std::min(piece.size() + 1, text.size()));
    return piece;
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

bool HasWord(std::string_view words, std::string_view wanted)
{
    for (size_t at = 0; (at = words.find(wanted, at)) != NotFound; at += wanted.size()) {
        const size_t end = at + wanted.size();
        if ((at == 0 || IsSpace(words[at - 1])) && (end == words.size() || IsSpace(words[end])))
            return true;
    }
    return false;
}

} // namespace

std::vector<CVX_SvgDeclaration> ListDeclarations(std::string_view sheets, std::string_view own)
{
    std::vector<CVX_SvgDeclaration> plain, important;
    for (std::string_view text : {sheets, own}) {
        while (!text.empty()) {
            const std::string_view declaration = TakeUntil(text, ';');
            const size_t colon = declaration.find(':'), mark = declaration.find('!'); // "!important"
            if (colon < mark && colon != NotFound)
                (mark == NotFound ? plain : important)
                    .push_back({Trim(declaration.substr(0, colon)),
                                Trim(declaration.substr(colon + 1, mark == NotFound ? mark : mark - colon - 1))});
        }
    }
    plain.insert(plain.end(), important.begin(), important.end());
    return plain;
}

std::string ReplaceVariables(std::string_view value, const CVX_SvgElement& element)
{
    const auto find = [&](std::string_view name) -> std::optional<std::string_view> {
        for (const CVX_SvgElement* holder = &element; holder; holder = holder->parent) {
            for (const auto& [known, text] : holder->variables) {
                if (known == name)
                    return text;
            }
        }
        return std::nullopt;
    };
    constexpr size_t longest = 4096, most = 32; // variables may hold themselves
    std::string text(value);
    for (size_t count = 0, start; (start = text.find("var(")) != NotFound; ++count) {
        size_t end = start + 4;
        for (int depth = 1; end < text.size() && (depth += (text[end] == '(') - (text[end] == ')')) > 0;)
            ++end;
        if (end == text.size() || text.size() > longest || count == most)
            return {};
        std::string_view fallback = std::string_view(text).substr(start + 4, end - start - 4);
        const std::string_view name = Trim(TakeUntil(fallback, ','));
        text = text.substr(0, start).append(find(name).value_or(Trim(fallback))) + text.substr(end + 1);
    }
    return text;
}

void CVX_SvgElementStyle::Apply(const CVX_SvgDeclaration& declaration, const FindReference& find)
{
    const auto& [name, value] = declaration;
    for (const Property& property : Properties) {
        if (property.name.size() != name.size() || property.name[0] != name[0] || property.name != name)
            continue;
        if (const std::string_view text = Trim(value); text != "inherit")
            property.read(*this, text, find);
        return;
    }
}

// Style sheets

// "@media screen", but no rules for printing, dark windows or certain programs
static bool HoldsOnScreens(std::string_view rule)
{
    return rule.starts_with("@media") && rule.find_first_of("(") == NotFound &&
           (rule.find("all") != NotFound || rule.find("screen") != NotFound);
}

static void SkipBlock(std::string_view& text) // whose first bracket has been read
{
    for (int depth = 1; depth > 0 && !text.empty(); text.remove_prefix(1))
        depth += (text.front() == '{') - (text.front() == '}');
}

CVX_SvgStyleSheet::CVX_SvgStyleSheet(std::string_view text)
{
    const std::string sheet = WithoutComments(text);
    for (std::string_view rest = sheet; rest.find('}') != NotFound;) {
        std::string_view selectors = TakeUntil(rest, '{');
        selectors.remove_prefix(selectors.find_last_of(";}") + 1); // what is left of "@import ...;" and "@media {...}"
        if (const size_t at = selectors.find('@'); at != NotFound) {
            if (!HoldsOnScreens(selectors.substr(at)))
                SkipBlock(rest);
            continue;
        }
        const std::string_view declarations = TakeUntil(rest, '}');
        while (!selectors.empty())
            AddRule(TakeUntil(selectors, ','), declarations);
    }
}

// "g > .a path.b#c". Nothing is known of pseudo-classes and attributes, so what asks for them matches nothing.
void CVX_SvgStyleSheet::AddRule(std::string_view selector, std::string_view declarations)
{
    constexpr size_t longest_rule = 4096; // a rule for thousands of selectors would multiply the size of the file
    if (Trim(selector) == ":root")
        selector = "svg";
    if (selector.find_first_of(":[+~") != NotFound || declarations.size() > longest_rule)
        return;
    Rule rule{.declarations = std::string(declarations) + ";"};
    std::string spaced;
    for (const char character : selector)
        character == '>' ? spaced += " > " : spaced += character;
    ForEachWord(spaced, [&](std::string_view word) {
        if (word == ">") {
            if (!rule.steps.empty())
                rule.steps.back().is_parent = true;
            return;
        }
        Step& step = rule.steps.emplace_back();
        while (!word.empty()) {
            const char kind = word[0];
            const bool is_type = kind != '.' && kind != '#';
            const std::string_view name = word.substr(!is_type, word.find_first_of(".#", 1) - !is_type);
            word.remove_prefix(name.size() + !is_type);
            if (kind == '.')
                step.classes.emplace_back(name);
            else if (name != "*")
                (is_type ? step.type : step.id) = name;
            rule.weight += kind == '#' ? 10000 : kind == '.' ? 100 : name != "*";
        }
    });
    if (rule.steps.empty())
        return;
    const Step& last = rule.steps.back();
    const std::string& key = !last.id.empty() ? last.id : !last.classes.empty() ? last.classes[0] : last.type;
    rules_by_key_[key].push_back(rules_.size());
    rules_.push_back(std::move(rule));
}

bool CVX_SvgStyleSheet::Step::Matches(const CVX_SvgElement& element) const
{
    return (type.empty() || type == element.name) && (id.empty() || id == element.id) &&
           std::ranges::all_of(classes, [&](const std::string& name) { return HasWord(element.class_name, name); });
}

bool CVX_SvgStyleSheet::Matches(const Rule& rule, const CVX_SvgElement& element, size_t& steps)
{
    ++steps;
    if (!rule.steps.back().Matches(element))
        return false;
    const CVX_SvgElement* outer = element.parent;
    for (size_t i = rule.steps.size() - 1; i-- > 0; outer = outer->parent) {
        const Step& step = rule.steps[i];
        for (; outer && !step.is_parent && !step.Matches(*outer); outer = outer->parent)
            ++steps;
        ++steps;
        if (!outer || !step.Matches(*outer))
            return false;
    }
    return true;
}

std::string CVX_SvgStyleSheet::FindDeclarations(const CVX_SvgElement& element, size_t& load) const
{
    std::vector<size_t> found;
    const auto look_up = [&](std::string_view key) {
        const auto rules = rules_by_key_.find(key);
        if (rules == rules_by_key_.end())
            return;
        size_t steps = 0;
        std::ranges::copy_if(rules->second, std::back_inserter(found),
                             [&](size_t index) { return Matches(rules_[index], element, steps); });
        load += steps / 8;
    };
    if (rules_.empty())
        return {};
    look_up("");
    look_up(element.name);
    ForEachWord(element.class_name, look_up);
    if (!element.id.empty())
        look_up(element.id);
    std::ranges::sort(found); // one that is found by two keys applies once
    found.erase(std::ranges::unique(found).begin(), found.end());
    std::ranges::stable_sort(found, {}, [&](size_t index) { return rules_[index].weight; });

    std::string declarations;
    for (const size_t index : found)
        declarations += rules_[index].declarations;
    load += declarations.size() / 16;
    return declarations;
}

} // namespace vxsvgparser

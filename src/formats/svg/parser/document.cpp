/*
 * Turns the text of an SVG file into a tree of typed elements with their styles, references and
 * letters. The XML is read twice: first for the style sheets, which may follow what they style,
 * then by the builder, whose expat callbacks open elements, gather text and close them. A stack of
 * open elements and a count of skipped levels keep starts and ends in step. References are slots
 * by id that may be filled later, so gradients take from their bases after the reading. A running
 * load bounds the work.
 */
#include "formats/svg/parser/document.h"

#include "foundation/settings/preferences.h"
#include "platform/system/text.h"

#include <charconv>
#include <expat.h>
#include <memory>
#include <strings.h>

namespace vxsvgparser {

namespace {

using Type = CVX_SvgElementType;

// A gradient is copied into every shape that it fills.
constexpr size_t MostStops = 256;

struct Tag {
    std::string_view name;
    Type type;
};
// Gradient stops and filter steps are handled before this list is searched; other names that it
// lacks are left out with their content. Names that share a type are told apart later by
// element.name, as polygon, which gets closed, from polyline.
constexpr Tag Tags[] = {{"path", Type::Path},
                        {"g", Type::Group},
                        {"a", Type::Group},
                        {"switch", Type::Group},
                        {"rect", Type::Rect},
                        {"circle", Type::Circle},
                        {"ellipse", Type::Ellipse},
                        {"line", Type::Line},
                        {"polygon", Type::Path},
                        {"polyline", Type::Path},
                        {"svg", Type::Svg},
                        {"defs", Type::Defs},
                        {"use", Type::Use},
                        {"symbol", Type::Symbol},
                        {"text", Type::Text},
                        {"tspan", Type::Span},
                        {"textPath", Type::Span},
                        {"flowRoot", Type::Text},
                        {"flowPara", Type::Span},
                        {"flowSpan", Type::Span},
                        {"image", Type::Image},
                        {"linearGradient", Type::Gradient},
                        {"radialGradient", Type::Gradient},
                        {"pattern", Type::Pattern},
                        {"clipPath", Type::ClipPath},
                        {"mask", Type::Mask},
                        {"marker", Type::Marker},
                        {"filter", Type::Filter}};

// Of the names that editors write with the namespace before them
std::string_view WithoutPrefix(std::string_view name, std::string_view prefix)
{
    // With the prefix "ns0:", "ns0:path" becomes "path"; a name that begins otherwise stays whole.
    return !prefix.empty() && name.starts_with(prefix) ? name.substr(prefix.size()) : name;
}

Box ReadBox(Attributes attributes, CVX_SvgLength size = {})
{
    return {attributes.GetLength("x"), attributes.GetLength("y"), attributes.GetLength("width", size),
            attributes.GetLength("height", size)};
}

std::string_view GetTarget(Attributes attributes)
{
    std::string_view target;
    for (const char* const* pair = attributes.Pairs(); *pair; pair += 2) {
        const std::string_view name = *pair;
        // A plain href wins over a prefixed one in whichever order they come; among prefixed ones
        // the first that is not empty counts.
        if (name == "href" || (target.empty() && name.ends_with(":href"))) // the prefix is the file's choice
            target = pair[1];
    }
    return Trim(target);
}

std::optional<bool> FitsBox(Attributes attributes, const char* name)
{
    const std::optional<std::string_view> units = attributes.Find(name);
    // Nothing when the attribute is absent, so that a gradient can still take the value from its
    // base and other callers can put in their own default.
    return units ? std::optional(*units == "objectBoundingBox") : std::nullopt;
}

void ReadGradient(CVX_SvgGradientDef& gradient, Attributes attributes)
{
    // In the order of gradient.lengths. What is absent stays unset, which tells TakeWhatIsMissing
    // to fill it.
    static constexpr const char* names[] = {"x1", "y1", "x2", "y2", "cx", "cy", "r", "fx", "fy", "fr"};
    for (size_t i = 0; i < std::size(names); ++i) {
        if (const auto text = attributes.Find(names[i]))
            gradient.lengths[i] = ParseLength(*text);
    }
    gradient.fits_box = FitsBox(attributes, "gradientUnits");
    if (const auto transform = attributes.Find("gradientTransform"))
        ParseTransform(*transform, gradient.transform.emplace());
    if (const auto spread = attributes.Find("spreadMethod"))
        gradient.spread = *spread == "reflect"  ? CVX_SvgGradientDef::Reflect
                          : *spread == "repeat" ? CVX_SvgGradientDef::Repeat
                                                : CVX_SvgGradientDef::Pad;
}

void TakeWhatIsMissing(CVX_SvgGradientDef& gradient, const CVX_SvgGradientDef& from)
{
    // What is set stays, so calls from the nearest base outwards let the nearest win: with x1
    // unset here, 5 in the first base and 9 in the second, x1 ends as 5. Stops are taken as a
    // whole list, not mixed.
    for (size_t i = 0; i < gradient.lengths.size(); ++i) {
        if (!gradient.lengths[i])
            gradient.lengths[i] = from.lengths[i];
    }
    gradient.fits_box = gradient.fits_box ? gradient.fits_box : from.fits_box;
    gradient.transform = gradient.transform ? gradient.transform : from.transform;
    gradient.spread = gradient.spread ? gradient.spread : from.spread;
    if (gradient.stops.empty())
        gradient.stops = from.stops;
}

// What sheets and style attributes can say in place of an attribute of the same name
constexpr std::string_view Placements[] = {"x",  "y",  "width",     "height",           "cx",           "cy", "r",
                                           "rx", "ry", "transform", "transform-origin", "transform-box"};

// Design programs keep the name that the user gave in an attribute of their own, or write its letters into the id as
// "Layer_x0020_1". An id with a dot also says what is done with the shape.
std::string ReadTitle(Attributes attributes)
{
    std::string_view id = attributes.Find("id").value_or("");
    for (const char* const name : {"inkscape:label", "serif:id", "data-name"}) {
        // The order of the names decides when there are several labels. With a dot in the id they
        // are passed over and the id is decoded below.
        if (const auto label = attributes.Find(name); label && id.find('.') == id.npos)
            return std::string(*label);
    }
    std::string title;
    uint32_t first_half = 0; // emoji are written as two
    for (size_t at; (at = id.find("_x")) != id.npos;) {
        title += id.substr(0, at);
        id.remove_prefix(at);
        uint32_t letter = 0;
        // For "Layer_x0020_1" id is now "_x0020_1": the digits end at offset 6, where '_' stands,
        // so letter is a blank. Seven characters go, "1" is left, and the title becomes "Layer 1".
        // Codes have two to four digits. The length is tested before *end is read, as the digits
        // may reach the end of the id.
        const auto [end, error] = std::from_chars(id.data() + 2, id.data() + id.size(), letter, 16);
        const size_t length = end - id.data();
        const bool is_code = length >= 4 && length <= 6 && length < id.size() && *end == '_' && letter >= ' ';
        id.remove_prefix(is_code ? length + 1 : 2);
        if (is_code && letter >= 0xD800 && letter < 0xDC00) {
            first_half = letter;
            continue;
        }
        // Joins the halves: D83D and DE00 give 0x10000 + 0x3D * 0x400 + 0x200 = 0x1F600.
        if (is_code && first_half && letter >= 0xDC00 && letter < 0xE000)
            letter = 0x10000 + (first_half - 0xD800) * 0x400 + letter - 0xDC00;
        // An "_x" without a code is put back as it stood, and the search goes on behind it.
        title += is_code ? ToUtf8(std::wstring(1, static_cast<wchar_t>(letter))) : std::string("_x");
    }
    return title.append(id);
}

// "center", "0 50%", "bottom right"
std::optional<CVX_SvgOrigin> ReadOrigin(Attributes attributes)
{
    static constexpr std::string_view sides[] = {"left", "center", "right"}, levels[] = {"top", "center", "bottom"};
    const std::string_view text = attributes.Find("transform-origin").value_or("");
    const bool fits_box = attributes.Find("transform-box").value_or("").starts_with("fill-box");
    if (text.empty())
        return std::nullopt;
    // Both begin at the middle, so "center" has nothing to set and merely counts as a word. The
    // index times 50 gives the percentage: in "bottom right", bottom sets y to 100 and right sets
    // x to 100, in either order. Lengths go by position instead, the first to x.
    CVX_SvgOrigin origin = {Percent(50), Percent(50), fits_box};
    bool is_first = true;
    ForEachWord(text, [&](std::string_view word) {
        const auto side = std::ranges::find(sides, word) - sides, level = std::ranges::find(levels, word) - levels;
        if (const std::optional<CVX_SvgLength> length = ParseLength(word))
            (is_first ? origin.x : origin.y) = *length;
        else if (side != 1 && side < std::ssize(sides))
            origin.x = Percent(50.0 * side);
        else if (level != 1 && level < std::ssize(levels))
            origin.y = Percent(50.0 * level);
        is_first = false;
    });
    return origin;
}

// Whether the drawing means the element for this program and its user
bool IsMeantForUser(Attributes attributes)
{
    // Its mere presence is enough, whatever it lists.
    if (attributes.Find("requiredExtensions"))
        return false;
    const std::optional<std::string_view> languages = attributes.Find("systemLanguage");
    if (!languages)
        return true;
    const std::wstring& code = GetPreferences().language_code;
    const std::string wanted = code.empty() ? "en" : ToUtf8(code.substr(0, 2));
    // Compares two letters of each entry, so "en-US" fits "en". The cut stops in front of the
    // comma, which SkipSeparators has to take on the next turn, or the loop would not end. An
    // empty list fits nobody.
    for (std::string_view rest = *languages; !rest.empty();) {
        SkipSeparators(rest);
        if (strncasecmp(std::string(rest.substr(0, 2)).c_str(), wanted.c_str(), 2) == 0)
            return true;
        rest.remove_prefix(std::min(rest.find(','), rest.size()));
    }
    return false;
}

std::vector<double> ReadNumberList(std::string_view text)
{
    constexpr size_t most = 32;
    std::vector<double> numbers;
    // Ends at the first thing that is no number and keeps those before it.
    for (SkipSeparators(text); numbers.size() < most; SkipSeparators(text)) {
        const std::optional<double> number = TakeNumber(text);
        if (!number)
            break;
        numbers.push_back(*number);
    }
    return numbers;
}

CVX_SvgFilterStep ReadFilterStep(std::string_view name, Attributes attributes)
{
    using Step = CVX_SvgFilterStep;
    // With each kind, the attribute read as a list of numbers, then one read as a single number.
    static constexpr std::tuple<std::string_view, Step::Kind, const char*, const char*> kinds[] = {
        {"feGaussianBlur", Step::Blur, "stdDeviation", nullptr},
        {"feOffset", Step::Offset, "dx", "dy"},
        {"feFlood", Step::Flood, nullptr, nullptr},
        {"feColorMatrix", Step::Matrix, "values", nullptr},
        {"feComposite", Step::Composite, nullptr, nullptr},
        {"feMerge", Step::Merge, nullptr, nullptr},
        {"feBlend", Step::Blend, nullptr, nullptr},
        {"feDropShadow", Step::Shadow, "stdDeviation", nullptr},
        {"feMorphology", Step::Morphology, "radius", nullptr}};
    const auto get = [&](const char* key) { return std::string(Trim(attributes.Find(key).value_or(""))); };
    Step step = {.in = get("in"), .in2 = get("in2"), .result = get("result"), .mode = get("mode")};
    for (const auto& [known, kind, first, second] : kinds) {
        if (known != name)
            continue;
        step.kind = kind;
        step.numbers = ReadNumberList(first ? get(first) : "");
        // An offset ends with exactly two numbers, 0 standing for what is absent.
        if (second)
            step.numbers = {step.numbers.empty() ? 0 : step.numbers[0], ParseFraction(get(second)).value_or(0)};
    }
    // Steps name their variant by mode, operator or type. The first that is not empty counts and
    // lands in mode.
    for (const char* key : {"operator", "type"})
        step.mode = step.mode.empty() ? get(key) : step.mode;
    // The list is still empty here, so the four factors stand at 0 to 3, with 0 for an absent one.
    if (step.kind == Step::Composite && step.mode == "arithmetic") {
        for (const char* key : {"k1", "k2", "k3", "k4"})
            step.numbers.push_back(ParseFraction(get(key)).value_or(0));
    } else if (step.kind == Step::Shadow) {
        // Makes sure that there is a first number, 2 if none was given, before it is read. The
        // list is then deviation, dx and dy: a deviation of 4 with dx 1 and no dy gives 4, 1, 2.
        step.numbers.resize(std::max<size_t>(step.numbers.size(), 1), 2);
        const double deviation = step.numbers[0];
        step.numbers = {deviation, ParseFraction(get("dx")).value_or(2), ParseFraction(get("dy")).value_or(2)};
    }
    return step;
}

// The XML parser knows Unicode and Latin-1; editors write a few other names for the same.
int OnUnknownEncoding(void*, const char* name, XML_Encoding* encoding)
{
    // With this result expat ends the parse, so a text in another unknown encoding yields no
    // elements.
    if (strcasecmp(name, "windows-1252") != 0 && strcasecmp(name, "latin1") != 0)
        return XML_STATUS_ERROR;
    // Expat wants the code point that each byte stands for. Zero is set by hand, so that nothing
    // hangs on how FromAnsi converts a string that holds just a zero.
    for (int byte = 0; byte < 256; ++byte)
        encoding->map[byte] = byte == 0 ? 0 : FromAnsi(std::string(1, static_cast<char>(byte)))[0];
    return XML_STATUS_OK;
}

// Tells the reader of each start, end and run of characters, up to the first fault.
template<class Reader>
void ReadXml(std::string_view text, Reader& reader)
{
    // Frees the parser on every way out, so the pointer that the reader gets below is good only
    // while this function runs.
    const std::unique_ptr<XML_ParserStruct, void (*)(XML_Parser)> parser(XML_ParserCreate(nullptr), XML_ParserFree);
    SkipSpace(text); // which many files begin with, though no declaration may stand behind it
    // XML_Parse takes the length as an int; a longer text is not read at all.
    if (!parser || text.size() > INT32_MAX)
        return;
    reader.parser = parser.get();
    XML_SetUserData(parser.get(), &reader);
    XML_SetUnknownEncodingHandler(parser.get(), OnUnknownEncoding, nullptr);
    XML_SetElementHandler(
        parser.get(),
        [](void* data, const char* name, const char** pairs) { static_cast<Reader*>(data)->OnStart(name, pairs); },
        [](void* data, const char*) { static_cast<Reader*>(data)->OnEnd(); });
    XML_SetCharacterDataHandler(parser.get(), [](void* data, const char* characters, int count) {
        static_cast<Reader*>(data)->OnCharacters({characters, static_cast<size_t>(count)});
    });
    // The whole text goes in as the last piece. The result is not needed: after a fault or a stop,
    // the reader keeps what it has gathered.
    XML_Parse(parser.get(), text.data(), static_cast<int>(text.size()), true);
}

// What stands in the style elements, which may come after the elements that they style
struct StyleSheetReader {
    void OnStart(std::string_view name, const char** pairs)
    {
        // A missing type counts as CSS. The name is compared without its prefix; where there is no
        // colon, npos + 1 is 0 and the whole name stays.
        const std::string_view type = Attributes(pairs).Find("type").value_or("text/css");
        is_in_sheet = name.substr(name.rfind(':') + 1) == "style" && type == "text/css";
    }
    void OnEnd() { is_in_sheet = false; }
    void OnCharacters(std::string_view characters)
    {
        // Expat may hand over one text in several pieces, and a file may have several style
        // elements, so the text is appended.
        if (is_in_sheet)
            sheet += characters;
    }

    XML_Parser parser = nullptr;
    bool is_in_sheet = false;
    std::string sheet;
};

std::string CollectStyleSheets(std::string_view text)
{
    StyleSheetReader reader;
    // A cheap test that spares files without a style element the first pass; "</svg:style>" holds
    // these letters too.
    if (text.find("style>") != text.npos) // the end of one
        ReadXml(text, reader);
    return reader.sheet;
}

} // namespace

class CVX_SvgDocument::Builder {
public:
    // sheet_ is built before the body starts the main pass, so that elements can be styled as they
    // open.
    Builder(CVX_SvgDocument& document, std::string_view text) : document_(document), sheet_(CollectStyleSheets(text))
    {
        ReadXml(text, *this);
        // Waits for the end of the file, as a base may stand behind the gradient that names it.
        CompleteGradients();
        // Too large a drawing is dropped as a whole, while a fault in the XML leaves what was read
        // before it.
        if (load_ > LargestLoad)
            document_.root_ = nullptr;
    }

    void OnStart(std::string_view name, const char** pairs)
    {
        // A root "ns0:svg" gives "ns0:"; without a colon rfind + 1 is 0 and the prefix is empty.
        // It stays fixed once there is a root.
        if (!document_.root_)
            prefix_ = name.substr(0, name.rfind(':') + 1);
        name = WithoutPrefix(WithoutPrefix(name, prefix_), "svg:");
        // Without what the document type adds: a few bytes of it could give every element a megabyte of path data.
        pairs_.assign(pairs, pairs + XML_GetSpecifiedAttributeCount(parser));
        // Loops over the pairs stop at this null, which the copied range lacks.
        pairs_.push_back(nullptr);
        // A start either pushes onto open_ or raises skip_depth_, and OnEnd takes back the same,
        // so both stay in step with the tags. Inside something skipped, Open is not called at all.
        if (skip_depth_ > 0 || open_.size() > DeepestElement || !Open(name, Attributes(pairs_.data())))
            ++skip_depth_;
        if (load_ > LargestLoad)
            XML_StopParser(parser, false);
    }

    void OnEnd()
    {
        if (skip_depth_ > 0) {
            --skip_depth_;
            return;
        }
        // Nothing but spans can open inside a text, so the last span belongs to the element that
        // ends. It has to go first, as GetText counts back over both stacks together.
        if (!spans_.empty())
            EndSpan();
        open_.pop_back();
    }

    void OnCharacters(std::string_view characters)
    {
        if (spans_.empty() || skip_depth_ > 0 || !open_.back()->style.is_displayed || load_ > LargestLoad)
            return;
        // Letters anywhere under these two are not kept; the text merely notes that there was
        // something other than blanks.
        const auto has_own_way = [](const CVX_SvgElement* element) {
            return element->name == "textPath" || element->name == "flowRoot";
        };
        if (std::ranges::any_of(open_, has_own_way)) {
            GetText().has_others |= !Trim(characters).empty();
            return;
        }
        // Cuts a piece to as many bytes as there are letters within the limit, so that a huge one
        // is not decoded whole.
        for (const wchar_t character : FromUtf8(characters.substr(0, LargestLoad / LetterLoad)))
            AddLetter(character);
    }

    XML_Parser parser = nullptr;

private:
    // False leaves the element out, with all that lies in it.
    bool Open(std::string_view name, Attributes attributes)
    {
        CVX_SvgElement* parent = open_.empty() ? nullptr : open_.back();
        if (parent && parent->type == Type::Gradient) {
            // The false below skips what lies in the stop, whose own data is taken by then.
            if (name == "stop")
                AddStop(*parent, attributes);
            return false;
        }
        if (parent && parent->type == Type::Filter)
            return AddFilterStep(*parent, name, attributes);
        const Tag* tag = std::ranges::find(Tags, name, &Tag::name);
        // Without a parent the element would be the root, which has to be an svg.
        if (tag == std::end(Tags) || (!parent && (tag->type != Type::Svg || document_.root_)))
            return false;
        // A link inside a text holds letters, elsewhere shapes.
        const Type type = !spans_.empty() && name == "a" ? Type::Span : tag->type;
        // Equal sides mean a span outside a text or something else inside one: a tspan in a group
        // and a rect in a text are both left out.
        if (spans_.empty() == (type == Type::Span))
            return false;
        const bool is_alternative = parent && parent->name == "switch" && IsDrawn(tag->type);
        // An alternative that does not fit is refused before it becomes a child, so it does not
        // keep the next one out.
        if (!IsMeantForUser(attributes) ||
            (is_alternative && std::ranges::any_of(parent->children, IsDrawn, &CVX_SvgElement::type)))
            return false; // of a switch, the first that fits is drawn

        // open_, ids_, parents and children point at the elements, so elements_ must not move them
        // as it grows.
        CVX_SvgElement& element = document_.elements_.emplace_back();
        load_ += ElementLoad;
        element.type = type;
        element.name = tag->name;
        element.parent = parent;
        (parent ? parent->children.emplace_back() : document_.root_) = &element;
        element.id = attributes.Find("id").value_or("");
        element.class_name = attributes.Find("class").value_or("");
        element.title = ReadTitle(attributes);
        element.keeps_blanks = parent && parent->keeps_blanks;
        if (const auto space = attributes.Find("xml:space"))
            element.keeps_blanks = *space == "preserve";
        // LayOutText applies the style of a letter's holder alone, so a nested span has to carry
        // that of the span around it.
        if (parent && parent->type == Type::Span)
            element.style = parent->style;
        // Comes after name, parent, id and class, which the element needs when sheets are searched
        // for it, and before PutPlacementsFirst, which uses the placements gathered here.
        ReadStyle(element, attributes);
        if (parent) // how a page lays out the drawing is none of its sizes
            PutPlacementsFirst();
        // Made anew, because the insertion may have moved the memory of pairs_; attributes must
        // not be used from here on.
        const Attributes all(pairs_.data());
        ParseTransform(all.Find("transform").value_or(""), element.transform);
        element.origin = ReadOrigin(all);
        ReadOwnData(element, all);
        if (!element.id.empty()) {
            // The slot may exist already, still null, if a reference came first; filling it
            // completes that reference. Of several elements with one id the first keeps it.
            const CVX_SvgElement*& known = document_.ids_[element.id];
            known = known ? known : &element;
        }
        // For a text or span, BeginSpan has already pushed onto spans_, so GetText would count one
        // too far back until this line has run.
        open_.push_back(&element);
        return true;
    }

    // What the style attribute says counts most, then the sheets, then attributes of their own.
    void ReadStyle(CVX_SvgElement& element, Attributes attributes)
    {
        const std::string sheets = sheet_.FindDeclarations(element, load_);
        const std::vector<CVX_SvgDeclaration> declarations =
            ListDeclarations(sheets, attributes.Find("style").value_or(""));
        // Variables are gathered before anything is applied, since a declaration may use one that
        // stands behind it. Each goes in front, so the later of two with one name comes first.
        for (const auto& [name, value] : declarations) {
            if (name.starts_with("--"))
                element.variables.emplace(element.variables.begin(), name, value);
        }
        for (auto& [name, value] : element.variables)
            value = ReplaceVariables(value, element);
        std::string replaced;
        // replaced holds the text of a value that had variables, so the returned view lasts only
        // until the next such value. That is why placements_ stores copies.
        const auto apply = [&](CVX_SvgDeclaration declaration) {
            if (declaration.value.find("var(") != std::string_view::npos)
                declaration.value = replaced = ReplaceVariables(declaration.value, element);
            element.style.Apply(declaration, find_);
            return declaration.value;
        };
        for (const char* const* pair = attributes.Pairs(); *pair; pair += 2)
            apply({pair[0], pair[1]});
        placements_.clear();
        for (const CVX_SvgDeclaration& declaration : declarations) {
            const std::string_view value = apply(declaration);
            // Takes the name from Placements rather than from the declaration: its letters are
            // literals that last and end in a zero, as PutPlacementsFirst needs when it passes
            // them on as C strings.
            if (const auto name = std::ranges::find(Placements, declaration.name); name != std::end(Placements))
                placements_.emplace_back(*name, value);
        }
        load_ += element.style.dashes ? element.style.dashes->size() : 0;
    }

    // The first of a name is the one that is found.
    void PutPlacementsFirst()
    {
        // Each pair goes in front of the one before, so of widths 5 and then 8 the 8 is found. The
        // pointers lead into placements_, which must stay as it is until the element has been
        // read.
        for (const auto& [name, value] : placements_)
            pairs_.insert(pairs_.begin(), {name.data(), value.c_str()});
    }

    void ReadOwnData(CVX_SvgElement& element, Attributes attributes)
    {
        const auto length = [&](const char* key, CVX_SvgLength fallback = {}) {
            return attributes.GetLength(key, fallback);
        };
        switch (element.type) {
        case Type::Svg:
        case Type::Symbol:
            element.data = ViewportData{ReadBox(attributes, Percent(100)), ReadViewBox(attributes),
                                        attributes.Find("vorn:dpi").has_value()};
            break;
        // An empty target gives the slot of the empty id, which Open does not fill, so the
        // reference stays null.
        case Type::Use: element.data = UseData{ReadBox(attributes, {OwnSize}), find_(GetTarget(attributes))}; break;
        case Type::Image:
            element.data =
                ImageData{ReadBox(attributes, {OwnSize}), ReadFit(attributes), std::string(GetTarget(attributes))};
            break;
        case Type::Path: ReadPath(element, attributes); break;
        case Type::Circle: element.data = EllipseData{length("cx"), length("cy"), length("r"), length("r")}; break;
        case Type::Ellipse:
            // With one radius given, the other takes its value.
            element.data =
                EllipseData{length("cx"), length("cy"), length("rx", length("ry")), length("ry", length("rx"))};
            break;
        case Type::Line: element.data = LineData{length("x1"), length("y1"), length("x2"), length("y2")}; break;
        case Type::Rect:
            element.data = RectData{ReadBox(attributes), length("rx", length("ry")), length("ry", length("rx"))};
            break;
        // The letters of the spans gather in this list too; a span has no data of its own.
        case Type::Text: element.data = TextData(); [[fallthrough]];
        case Type::Span: BeginSpan(attributes); break;
        case Type::ClipPath: element.data = CoverData{FitsBox(attributes, "clipPathUnits").value_or(false)}; break;
        case Type::Mask:
            // Without attributes the mask reaches a tenth beyond its box on each side: a box from
            // 0 to 200 gives -20 to 220. By default its place goes by the box, but its content
            // does not.
            element.data = CoverData{FitsBox(attributes, "maskContentUnits").value_or(false),
                                     {length("x", Percent(-10)), length("y", Percent(-10)),
                                      length("width", Percent(120)), length("height", Percent(120))},
                                     FitsBox(attributes, "maskUnits").value_or(true)};
            break;
        case Type::Filter:
            // Still without steps; AddFilterStep adds them through this pointer as they open.
            element.data = std::make_shared<CVX_SvgFilterDef>(
                Box{length("x", Percent(-10)), length("y", Percent(-10)), length("width", Percent(120)),
                    length("height", Percent(120))},
                FitsBox(attributes, "filterUnits").value_or(true),
                FitsBox(attributes, "primitiveUnits").value_or(false), std::vector<CVX_SvgFilterStep>());
            break;
        case Type::Pattern: ReadPattern(element, attributes); break;
        case Type::Marker: element.data = ReadMarker(attributes); break;
        case Type::Gradient: {
            CVX_SvgGradientDef& gradient = element.data.emplace<CVX_SvgGradientDef>();
            gradient.is_radial = element.name == "radialGradient";
            // Without a target the base stays unset, which ends the walk in CompleteGradients.
            if (const std::string_view target = GetTarget(attributes); !target.empty())
                gradient.base = find_(target);
            ReadGradient(gradient, attributes);
            break;
        }
        default: break;
        }
    }

    static CVX_SvgFit ReadFit(Attributes attributes)
    {
        return ParseFit(attributes.Find("preserveAspectRatio").value_or(""));
    }

    static std::optional<CVX_SvgViewBox> ReadViewBox(Attributes attributes)
    {
        const auto text = attributes.Find("viewBox");
        if (!text)
            return std::nullopt;
        // The fit comes from an attribute of its own, so it is set after the numbers are parsed.
        CVX_SvgViewBox view_box = ParseViewBox(*text);
        view_box.fit = ReadFit(attributes);
        return view_box;
    }

    static CVX_SvgMarkerDef ReadMarker(Attributes attributes)
    {
        const std::string_view turn = attributes.Find("orient").value_or("");
        const auto length = [&](const char* key, CVX_SvgLength fallback = {}) {
            return attributes.GetLength(key, fallback);
        };
        // "auto-start-reverse" sets both turn flags and "auto" the first; "45" sets neither and
        // gives the angle. Without markerUnits the marker grows with the stroke.
        return {.x = length("refX"),
                .y = length("refY"),
                .width = length("markerWidth", {3}),
                .height = length("markerHeight", {3}),
                .view_box = ReadViewBox(attributes),
                .grows_with_stroke = attributes.Find("markerUnits").value_or("") != "userSpaceOnUse",
                .is_turned = turn.starts_with("auto"),
                .is_turned_back = turn == "auto-start-reverse",
                .angle = ParseFraction(turn).value_or(0)};
    }

    void ReadPath(CVX_SvgElement& element, Attributes attributes)
    {
        path_.steps.clear(); // kept for its memory
        path_.numbers.clear();
        if (element.name == "path")
            ParsePathData(attributes.Find("d").value_or(""), path_);
        else
            ParsePoints(attributes.Find("points").value_or(""), path_);
        // The points are read alike for polygon and polyline; this step is the whole difference.
        if (element.name == "polygon")
            path_.steps.push_back(CVX_SvgPathData::Close);
        load_ += GetLoad(path_);
        element.data = path_;
    }

    // Of the open spans, the first is the text itself.
    TextData& GetText() { return std::get<TextData>(open_[open_.size() - spans_.size()]->data); }

    void BeginSpan(Attributes attributes)
    {
        static constexpr const char* names[] = {"x", "y", "dx", "dy", "rotate"};
        // first is the count of letters so far, and so the index of the next one, which will be
        // the first of this span.
        Span span = {spans_.empty() ? 0 : GetText().letters.size()};
        // The names stand in the order of TextLetter::Place, by which AddLetter and LayOutText
        // pick them.
        for (size_t i = 0; i < span.places.size(); ++i)
            span.places[i] = ParseLengths(attributes.Find(names[i]).value_or(""));
        spans_.push_back(std::move(span));
    }

    void EndSpan()
    {
        std::vector<TextLetter>& letters = GetText().letters;
        // Size 1 means that the text itself ends. A blank at the end of an inner span stays, as
        // letters may follow it.
        if (spans_.size() == 1 && !letters.empty() && letters.back().character == L' ' && !open_.back()->keeps_blanks)
            letters.pop_back();
        spans_.pop_back();
    }

    // Of several blanks one stays, and none at the ends of the text. Line ends are no blanks.
    void AddLetter(wchar_t character)
    {
        std::vector<TextLetter>& letters = GetText().letters;
        // Tabs and other control characters count as blanks. From "a", a line end and two blanks
        // before "b", the line end goes, the first blank stays and the second goes, which gives "a
        // b". The letter before may lie in another span, as they share the list.
        const bool is_blank = character < L' ' || character == L' ';
        if (is_blank && !open_.back()->keeps_blanks &&
            (character == L'\n' || letters.empty() || letters.back().character == L' '))
            return;
        TextLetter& letter = letters.emplace_back(is_blank ? L' ' : character, open_.back());
        load_ += LetterLoad;
        // Goes from the text inwards, so an inner span overwrites what an outer one gave. For a
        // span that began at letter 5, the letter at index 6 takes the second value of its lists.
        // Dropped blanks use up no value. When the rotations run out the last one goes on, while
        // other places stay unset.
        for (size_t i = 0; i < letter.places.size(); ++i) {
            for (const Span& span : spans_) { // the inner ones count most
                const std::vector<CVX_SvgLength>& places = span.places[i];
                const size_t index = letters.size() - 1 - span.first;
                if (index < places.size())
                    letter.places[i] = places[index];
                else if (i == TextLetter::Rotation && !places.empty())
                    letter.places[i] = places.back();
            }
        }
    }

    void AddStop(CVX_SvgElement& gradient, Attributes attributes)
    {
        // A passing element, made so that sheets and style attributes can reach the stop through
        // ReadStyle; it does not join the tree.
        CVX_SvgElement stop;
        stop.name = "stop";
        stop.parent = &gradient;
        stop.id = attributes.Find("id").value_or("");
        stop.class_name = attributes.Find("class").value_or("");
        ReadStyle(stop, attributes);
        CVX_SvgColor color = stop.style.stop_color.value_or(CVX_SvgColor());
        // The current color is looked for in the stop, then in its gradient, and no further up.
        if (color.is_current_color)
            color = stop.style.color.value_or(gradient.style.color.value_or(CVX_SvgColor()));
        // The two opacities multiply: a color at 0.5 with a stop opacity of 0.5 gives 0.25. A stop
        // opacity of 3 counts as 1.
        color.opacity *= std::clamp(stop.style.stop_opacity.value_or(1), 0.0, 1.0);
        std::vector<CVX_SvgStop>& stops = std::get<CVX_SvgGradientDef>(gradient.data).stops;
        if (stops.size() < MostStops)
            stops.push_back({color, ParseFraction(attributes.Find("offset").value_or("")).value_or(0)});
    }

    void ReadPattern(CVX_SvgElement& element, Attributes attributes)
    {
        CVX_SvgPatternDef& pattern = element.data.emplace<CVX_SvgPatternDef>();
        if (const std::string_view target = GetTarget(attributes); !target.empty())
            pattern.base = find_(target);
        static constexpr const char* names[] = {"x", "y", "width", "height"};
        // As with gradients, what is absent stays unset rather than becoming zero.
        for (size_t i = 0; i < std::size(names); ++i) {
            if (const auto text = attributes.Find(names[i]))
                pattern.place[i] = ParseLength(*text);
        }
        pattern.fits_box = FitsBox(attributes, "patternUnits");
        pattern.content_fits_box = FitsBox(attributes, "patternContentUnits");
        if (const auto text = attributes.Find("patternTransform"))
            ParseTransform(*text, pattern.transform.emplace());
        pattern.view_box = ReadViewBox(attributes);
    }

    // What lies in a step belongs to it, so the filter stays open.
    bool AddFilterStep(CVX_SvgElement& filter, std::string_view name, Attributes attributes)
    {
        constexpr size_t most = 64;
        std::vector<CVX_SvgFilterStep>& steps = std::get<CVX_SvgFilterPtr>(filter.data)->steps;
        // A merge node is an input of the step before it, not a step, so the order of the inputs
        // is that of the file.
        if (name == "feMergeNode" && !steps.empty() && steps.back().merged.size() < most) {
            steps.back().merged.emplace_back(Trim(attributes.Find("in").value_or("")));
        } else if (name.starts_with("fe") && !name.starts_with("feFunc") && steps.size() < most) {
            // A passing element as for gradient stops, here for the flood color, its opacity and
            // the choice of color space.
            CVX_SvgElement styled;
            styled.name = name;
            styled.parent = &filter;
            styled.id = attributes.Find("id").value_or("");
            styled.class_name = attributes.Find("class").value_or("");
            ReadStyle(styled, attributes);
            CVX_SvgFilterStep& step = steps.emplace_back(ReadFilterStep(name, attributes));
            step.color = styled.style.flood_color.value_or(CVX_SvgColor());
            step.color.opacity *= std::clamp(styled.style.flood_opacity.value_or(1), 0.0, 1.0);
            // The setting on either the step or its filter is enough to turn this off.
            step.is_linear = !styled.style.has_plain_filters && !filter.style.has_plain_filters;
        }
        // The filter is pushed once more in place of the step. A merge node inside feMerge thus
        // finds the filter as its parent and comes back here, and OnEnd has one entry to pop for
        // each tag.
        open_.push_back(&filter);
        return true;
    }

    void CompleteGradients()
    {
        for (CVX_SvgElement& element : document_.elements_) {
            auto* gradient = std::get_if<CVX_SvgGradientDef>(&element.data);
            // The slot stays null when no element with that id came.
            const CVX_SvgElement* base = gradient && gradient->base ? *gradient->base : nullptr;
            // Bases may name each other in a circle, so the walk is cut after DeepestElement of
            // them. It also ends at a base that is no gradient, whose data must not be read as
            // one.
            for (int depth = 0; depth < DeepestElement && base && base->type == Type::Gradient; ++depth) {
                const auto& from = std::get<CVX_SvgGradientDef>(base->data);
                TakeWhatIsMissing(*gradient, from);
                base = from.base ? *from.base : nullptr;
                load_ += 1;
            }
            // Counted after the walk, since stops taken from a base are copies that cost as much
            // as its own.
            load_ += gradient ? gradient->stops.size() : 0;
            if (load_ > LargestLoad)
                return;
        }
    }

    CVX_SvgDocument& document_;
    const CVX_SvgStyleSheet sheet_;
    std::string prefix_; // of the root's tag, with its colon
    std::vector<CVX_SvgElement*> open_;
    struct Span {
        size_t first = 0;                                      // of the text's letters
        std::array<std::vector<CVX_SvgLength>, 5> places = {}; // of its letters in turn
    };
    std::vector<Span> spans_; // the text that is open, and what is open in it
    int skip_depth_ = 0;      // inside an element that is left out
    // Grows with elements, letters, path data, dashes and stops. Past LargestLoad the parser is
    // stopped and the constructor drops the root.
    size_t load_ = 0;
    // Takes "#a" and "a" alike. An id that has not come yet gets a null slot, which Open fills
    // later, so references may point forwards. The slot's address is handed out, so ids_ must not
    // move its values as it grows.
    const FindReference find_ = [this](std::string_view id) -> CVX_SvgReference {
        return &document_.ids_[std::string(id.substr(id.starts_with('#') ? 1 : 0))];
    };

    // Kept for their memory
    std::vector<const char*> pairs_; // the element's attributes, behind what its style says in place of some
    std::vector<std::pair<std::string_view, std::string>> placements_;
    CVX_SvgPathData path_;
};

// Moves and closes weigh more than the numbers they bring: a triangle with one move, one close and
// 6 numbers counts 6 + 8 + 12 = 26.
size_t GetLoad(const CVX_SvgPathData& path)
{
    return path.numbers.size() + 8 * std::ranges::count(path.steps, CVX_SvgPathData::Move) +
           12 * std::ranges::count(path.steps, CVX_SvgPathData::Close);
}

CVX_SvgDocument::CVX_SvgDocument(std::string_view text)
{
    // The work is done in the constructor of this passing builder. Afterwards a null root_ means
    // that there was no svg root to read or that the drawing was too large.
    Builder(*this, text);
}

} // namespace vxsvgparser

#include "formats/svg/parser/document.h"

#include "platform/system/text.h"

#include <expat.h>
#include <memory>
#include <strings.h>
#include <utility>

namespace vxsvgparser {

namespace {

using Type = CVX_SvgElementType;

// A gradient is copied into every shape that it fills.
constexpr size_t MostStops = 256;

std::optional<Type> FindType(std::string_view name)
{
    static constexpr std::pair<std::string_view, Type> types[] = {{"path", Type::Path},
                                                                  {"g", Type::Group},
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
                                                                  {"image", Type::Image},
                                                                  {"linearGradient", Type::Gradient},
                                                                  {"radialGradient", Type::Gradient},
                                                                  {"pattern", Type::Pattern},
                                                                  {"clipPath", Type::ClipPath},
                                                                  {"mask", Type::Mask},
                                                                  {"marker", Type::Marker},
                                                                  {"style", Type::Style}};
    for (const auto& [known, type] : types) {
        if (known == name)
            return type;
    }
    return std::nullopt;
}

// What is written inside other elements joins their parent.
bool HoldsChildren(Type type)
{
    switch (type) {
    case Type::Use:
    case Type::Path:
    case Type::Circle:
    case Type::Ellipse:
    case Type::Line:
    case Type::Rect:
    case Type::Text:
    case Type::Image: return false;
    default: return true;
    }
}

Box ReadBox(Attributes attributes, CVX_SvgLength size = {})
{
    return {attributes.GetLength("x"), attributes.GetLength("y"), attributes.GetLength("width", size),
            attributes.GetLength("height", size)};
}

std::string_view GetReference(Attributes attributes)
{
    return attributes.Find("xlink:href").value_or("");
}

bool IsAbsentOr(Attributes attributes, const char* name, std::initializer_list<std::string_view> words)
{
    const std::optional<std::string_view> value = attributes.Find(name);
    return !value || std::ranges::find(words, *value) != words.end();
}

bool HasValidUnits(Attributes attributes, const char* name)
{
    return IsAbsentOr(attributes, name, {"userSpaceOnUse", "objectBoundingBox"});
}

// Over what the gradient has by default, or from the one that it refers to
bool ReadGradient(CVX_SvgGradientDef& gradient, Attributes attributes)
{
    if (!HasValidUnits(attributes, "gradientUnits"))
        return false;
    if (const auto transform = attributes.Find("gradientTransform"))
        ParseTransform(*transform, gradient.transform = {});
    if (!IsAbsentOr(attributes, "spreadMethod", {"pad", "reflect", "repeat"}))
        return false;
    LineData& axis = gradient.axis;
    axis = {attributes.GetLength("x1", axis.x1), attributes.GetLength("y1", axis.y1),
            attributes.GetLength("x2", axis.x2), attributes.GetLength("y2", axis.y2)};
    gradient.cx = attributes.GetLength("cx", gradient.cx);
    gradient.cy = attributes.GetLength("cy", gradient.cy);
    gradient.r = attributes.GetLength("r", gradient.r);
    gradient.fx = attributes.GetLength("fx", gradient.cx);
    gradient.fy = attributes.GetLength("fy", gradient.cy);
    return true;
}

void Inherit(CVX_SvgGradientDef& gradient, const CVX_SvgGradientDef& from)
{
    std::vector<CVX_SvgStop> stops = from.stops;
    stops.insert(stops.end(), gradient.stops.begin(), gradient.stops.end());
    stops.resize(std::min(stops.size(), MostStops));
    if (from.is_radial == gradient.is_radial)
        gradient = from;
    gradient.transform = from.transform;
    gradient.stops = std::move(stops);
}

// Each run of blanks and tabs becomes one blank; line feeds are dropped.
void AppendFolded(std::string& text, std::string_view characters)
{
    for (const char character : characters) {
        const bool is_blank = character == ' ' || character == '\t';
        if (character != '\n' && !(is_blank && text.ends_with(' ')))
            text += is_blank ? ' ' : character;
    }
}

// The XML parser knows Unicode and Latin-1; editors write a few other names for the same.
int OnUnknownEncoding(void*, const char* name, XML_Encoding* encoding)
{
    if (strcasecmp(name, "windows-1252") != 0 && strcasecmp(name, "latin1") != 0)
        return XML_STATUS_ERROR;
    for (int byte = 0; byte < 256; ++byte)
        encoding->map[byte] = byte == 0 ? 0 : FromAnsi(std::string(1, static_cast<char>(byte)))[0];
    return XML_STATUS_OK;
}

// Attributes beyond the call that brought them
class SavedAttributes {
public:
    explicit SavedAttributes(Attributes attributes)
    {
        for (const char* const* pair = attributes.Pairs(); *pair; pair += 2) {
            if (std::string_view(*pair) != "d") // large, and never read again
                texts_.insert(texts_.end(), pair, pair + 2);
        }
        for (const std::string& text : texts_)
            pairs_.push_back(text.c_str());
        pairs_.push_back(nullptr);
    }
    SavedAttributes(SavedAttributes&&) = default;

    Attributes Get() const { return Attributes(pairs_.data()); }

private:
    std::vector<std::string> texts_;
    std::vector<const char*> pairs_;
};

} // namespace

// Whatever refers to an element that hasn't come yet is read again when the text has ended.
class CVX_SvgDocument::Builder {
public:
    explicit Builder(CVX_SvgDocument& document) : document_(document) {}

    void Parse(std::string_view text)
    {
        const std::unique_ptr<XML_ParserStruct, void (*)(XML_Parser)> parser(XML_ParserCreate(nullptr), XML_ParserFree);
        if (!parser || text.size() > INT32_MAX)
            return;
        parser_ = parser.get();
        InstallHandlers();
        XML_Parse(parser_, text.data(), static_cast<int>(text.size()), true);
        if (load_ <= LargestLoad)
            Complete();
        if (load_ > LargestLoad)
            document_.root_ = nullptr;
    }

private:
    // An open element of the text
    struct Frame {
        CVX_SvgElement* parent = nullptr; // takes the children
        TextData* text = nullptr;         // takes the characters
    };
    struct PostponedStyle {
        CVX_SvgElement* element;
        SavedAttributes attributes;
        std::string class_rules; // as they were at its place
    };
    enum class Sheet { None, Plain, Cdata };

    static Builder& Of(void* data) { return *static_cast<Builder*>(data); }

    void InstallHandlers()
    {
        XML_SetUserData(parser_, this);
        XML_SetUnknownEncodingHandler(parser_, OnUnknownEncoding, nullptr);
        XML_SetElementHandler(
            parser_, [](void* data, const char* name, const char** pairs) { Of(data).OnStart(name, pairs); },
            [](void* data, const char*) { Of(data).OnEnd(); });
        XML_SetCharacterDataHandler(parser_, [](void* data, const char* characters, int count) {
            Of(data).OnCharacters({characters, static_cast<size_t>(count)});
        });
        XML_SetCdataSectionHandler(
            parser_, [](void* data) { Of(data).OnCdataStart(); }, [](void* data) { Of(data).OnCdataEnd(); });
    }

    // Events of the text

    void OnStart(const char* name, const char** pairs)
    {
        if (std::string_view(name).starts_with("svg:")) // some editors write the namespace out
            name += 4;
        follows_style_ = strcasecmp(name, "style") == 0;
        // Without what the document type adds: a few bytes of it could give every element a megabyte of path data.
        pairs_.assign(pairs, pairs + XML_GetSpecifiedAttributeCount(parser_));
        pairs_.push_back(nullptr);
        if (skip_depth_ > 0 || frames_.size() > DeepestElement || !Open(name, Attributes(pairs_.data())))
            ++skip_depth_;
        if (load_ > LargestLoad)
            XML_StopParser(parser_, false);
    }

    void OnEnd()
    {
        if (skip_depth_ > 0) {
            --skip_depth_;
            return;
        }
        if (std::exchange(sheet_, Sheet::None) == Sheet::Plain)
            plain_sheet_.ParsePlain(sheet_text_);
        frames_.pop_back();
    }

    void OnCharacters(std::string_view characters)
    {
        if (sheet_ != Sheet::None)
            AppendFolded(sheet_text_, characters);
        if (TextData* text = frames_.back().text)
            AppendFolded(text->characters, characters);
    }

    void OnCdataStart()
    {
        if (follows_style_)
            BeginSheet(Sheet::Cdata);
    }

    void OnCdataEnd()
    {
        if (std::exchange(sheet_, Sheet::None) == Sheet::Cdata)
            cdata_sheet_.ParseCdata(sheet_text_);
    }

    void BeginSheet(Sheet sheet)
    {
        sheet_ = sheet;
        sheet_text_.clear();
    }

    // Elements

    // False leaves the element out, with all that lies in it.
    bool Open(std::string_view name, Attributes attributes)
    {
        CVX_SvgElement* parent = frames_.back().parent;
        if (name == "stop" && parent && parent->type == Type::Gradient)
            AddStop(*parent, attributes);
        if (name == "a" || name == "switch" || name == "stop") {
            frames_.push_back({parent});
            return true;
        }
        const std::optional<Type> type = FindType(name);
        const bool has_place =
            parent ? parent->type != Type::Gradient && parent->type != Type::Style : name == "svg" && !document_.root_;
        if (!type || !has_place)
            return false;

        CVX_SvgElement& element = document_.elements_.emplace_back();
        element.type = *type;
        load_ += ElementLoad;
        if (parent)
            parent->children.push_back(&element);
        else
            document_.root_ = &element;
        if (ReadAttributes(element, name, attributes) && !element.id.empty())
            document_.ids_.emplace(element.id, &element);
        frames_.push_back({HoldsChildren(*type) ? &element : parent, std::get_if<TextData>(&element.data)});

        if (*type == Type::Marker || *type == Type::Style) {
            for (size_t i = 1; i < frames_.size(); ++i) {
                if (frames_[i].parent)
                    frames_[i].parent->can_be_used = false;
            }
        }
        if (*type == Type::Style && IsAbsentOr(attributes, "type", {"text/css"}))
            BeginSheet(Sheet::Plain);
        return true;
    }

    // An element with a fault stays in the tree as far as it was read, but nothing can refer to it.
    bool ReadAttributes(CVX_SvgElement& element, std::string_view name, Attributes attributes)
    {
        const bool has_own_data = ReadOwnData(element, name, attributes);
        if (!ParseTransform(attributes.Find("transform").value_or(""), element.transform)) {
            if (&element == document_.root_)
                element.style.ApplyDefaults();
            element.style.is_displayed = name != "path" && name != "use" && name != "image";
            return false;
        }
        element.id = attributes.Find("id").value_or("");
        element.class_name = attributes.Find("class").value_or("");

        has_missed_ = false;
        std::string class_rules = cdata_sheet_.FindEach(element.class_name);
        const bool has_style = ReadStyle(element, attributes, class_rules);
        if (has_missed_) {
            load_ += class_rules.size() / 16;
            postponed_styles_.push_back({&element, SavedAttributes(attributes), std::move(class_rules)});
        }
        switch (element.type) {
        case Type::Group:
        case Type::Defs:
        case Type::Circle:
        case Type::Ellipse:
        case Type::Line:
        case Type::Rect:
        case Type::Marker: return has_own_data && (has_style || has_missed_);
        default: return has_own_data;
        }
    }

    bool ReadStyle(CVX_SvgElement& element, Attributes attributes, std::string_view class_rules)
    {
        if (&element == document_.root_)
            element.style.ApplyDefaults();
        return ReadStyle(element.style, attributes, class_rules);
    }

    bool ReadStyle(CVX_SvgElementStyle& style, Attributes attributes, std::string_view class_rules)
    {
        if (attributes.Find("type") == "text/css")
            return true;
        style.ApplyDeclarations(attributes.Find("style").value_or(class_rules), find_);
        load_ += style.dashes ? style.dashes->size() : 0;
        return style.ApplyPresentationAttributes(attributes, find_);
    }

    bool ReadOwnData(CVX_SvgElement& element, std::string_view name, Attributes attributes)
    {
        const auto length = [&](const char* key, CVX_SvgLength fallback = {}) {
            return attributes.GetLength(key, fallback);
        };
        switch (element.type) {
        case Type::Svg:
        case Type::Symbol: {
            ViewportData viewport = {ReadBox(attributes, Percent(100)), std::nullopt};
            if (const auto box = attributes.Find("viewBox"))
                viewport.view_box = ParseViewBox(*box, attributes.Find("preserveAspectRatio").value_or(""));
            element.data = viewport;
            return true;
        }
        case Type::Use:
        case Type::Image: {
            const Box box = ReadBox(attributes, element.type == Type::Use ? Percent(100) : CVX_SvgLength());
            element.data = LinkData{box, std::string(GetReference(attributes))};
            return true;
        }
        case Type::Path: return ReadPath(element, name, attributes);
        case Type::Circle:
        case Type::Ellipse: {
            const bool is_circle = element.type == Type::Circle;
            const EllipseData ellipse = {length("cx"), length("cy"), length(is_circle ? "r" : "rx", Percent(100)),
                                         length(is_circle ? "r" : "ry", Percent(100))};
            element.data = ellipse;
            return ellipse.rx.value >= 0 && ellipse.ry.value >= 0;
        }
        case Type::Line: element.data = LineData{length("x1"), length("y1"), length("x2"), length("y2")}; return true;
        case Type::Rect:
            element.data = RectData{ReadBox(attributes), length("rx", length("ry")), length("ry", length("rx"))};
            return true;
        case Type::Text: element.data = TextData{length("x"), length("y"), {}}; return true;
        case Type::Gradient: {
            CVX_SvgGradientDef& gradient = element.data.emplace<CVX_SvgGradientDef>();
            gradient.is_radial = name == "radialGradient";
            if (!GetReference(attributes).empty())
                postponed_gradients_.emplace(&element, attributes);
            return ReadGradient(gradient, attributes);
        }
        case Type::Pattern:
            return HasValidUnits(attributes, "patternUnits") && HasValidUnits(attributes, "patternContentUnits");
        default: return element.type != Type::Style;
        }
    }

    bool ReadPath(CVX_SvgElement& element, std::string_view name, Attributes attributes)
    {
        path_.steps.clear();
        path_.numbers.clear();
        const std::optional<std::string_view> text = attributes.Find(name == "path" ? "d" : "points");
        const bool is_whole = text && (name == "path" ? ParsePathData(*text, path_) : ParsePoints(*text, path_));
        if (name == "polygon")
            path_.steps.push_back(CVX_SvgPathData::Close);
        load_ += GetLoad(path_);
        element.data = path_;
        return is_whole;
    }

    void AddStop(CVX_SvgElement& gradient, Attributes attributes)
    {
        CVX_SvgElementStyle style;
        ReadStyle(style, attributes, cdata_sheet_.FindEach(attributes.Find("class").value_or("")));
        CVX_SvgColor color = style.color.value_or(CVX_SvgColor());
        if (color.is_current_color)
            color = gradient.style.color.value_or(CVX_SvgColor());
        std::vector<CVX_SvgStop>& stops = std::get<CVX_SvgGradientDef>(gradient.data).stops;
        if (stops.size() < MostStops)
            stops.push_back({color, ParseFraction(attributes.Find("offset").value_or("")).value_or(0), style.opacity});
    }

    // When all ids and rules are known

    void Complete()
    {
        for (const PostponedStyle& postponed : postponed_styles_) {
            postponed.element->style = {};
            ReadStyle(*postponed.element, postponed.attributes.Get(), postponed.class_rules);
        }
        for (CVX_SvgElement& element : document_.elements_) {
            if (load_ > LargestLoad)
                return;
            if (element.type == Type::Gradient)
                CompleteGradient(element, 0);
            if (!element.class_name.empty()) {
                element.style.ApplyDeclarations(plain_sheet_.Find(element.class_name), find_);
                load_ += element.style.dashes ? element.style.dashes->size() : 0;
            }
        }
    }

    void CompleteGradient(CVX_SvgElement& element, int depth)
    {
        const auto postponed = postponed_gradients_.extract(&element); // which ends a circle of references
        if (!postponed || depth > DeepestElement)
            return;
        const Attributes attributes = postponed.mapped().Get();
        const auto found = document_.ids_.find(GetReference(attributes).substr(1));
        if (found == document_.ids_.end() || found->second->type != Type::Gradient || found->second == &element)
            return;
        CompleteGradient(*found->second, depth + 1);
        auto& gradient = std::get<CVX_SvgGradientDef>(element.data);
        Inherit(gradient, std::get<CVX_SvgGradientDef>(found->second->data));
        ReadGradient(gradient, attributes);
        load_ += gradient.stops.size();
    }

    CVX_SvgDocument& document_;
    XML_Parser parser_ = nullptr;
    std::vector<Frame> frames_ = {Frame()};
    int skip_depth_ = 0; // inside an element that is left out
    size_t load_ = 0;

    CVX_SvgStyleSheet plain_sheet_, cdata_sheet_;
    Sheet sheet_ = Sheet::None; // that is being collected
    std::string sheet_text_;
    bool follows_style_ = false; // the last element that started is a style element

    std::vector<PostponedStyle> postponed_styles_;
    std::map<const CVX_SvgElement*, SavedAttributes> postponed_gradients_;
    bool has_missed_ = false; // an id was asked for that isn't known
    const FindElement find_ = [this](std::string_view id) {
        const CVX_SvgElement* element = document_.Find(id);
        has_missed_ |= !element;
        return element;
    };

    // Kept for their memory
    std::vector<const char*> pairs_;
    CVX_SvgPathData path_;
};

size_t GetLoad(const CVX_SvgPathData& path)
{
    return path.numbers.size() + 8 * std::ranges::count(path.steps, CVX_SvgPathData::Move) +
           12 * std::ranges::count(path.steps, CVX_SvgPathData::Close);
}

CVX_SvgDocument::CVX_SvgDocument(std::string_view text)
{
    Builder(*this).Parse(text);
}

const CVX_SvgElement* CVX_SvgDocument::Find(std::string_view id) const
{
    const auto found = ids_.find(id);
    return found == ids_.end() ? nullptr : found->second;
}

} // namespace vxsvgparser

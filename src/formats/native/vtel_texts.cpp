// Texts and their letters. A letter brings all that it takes to show it, and to lay its text out again, without its
// font.
#include "document/project/data_list.h"
#include "formats/native/elements.h"
#include "formats/native/vtel.h"

namespace {

constexpr const char* TextElements[] = {"group_text", "group_text_vert", "group_text_path", "group_text_arch"};
constexpr const wchar_t* Alignments[] = {L"l", L"c", L"r"};
constexpr const wchar_t* ArchPlacements[] = {L"ob", L"ib", L"ot", L"it"};
constexpr const wchar_t* Sizings[] = {L"n", L"f", L"p"};
constexpr const wchar_t* GlyphTypes[] = {L"h", L"v", L"p", L"a"};
constexpr const wchar_t* FontSources[] = {nullptr, L"sys", L"file", L"digi"};

constexpr size_t LongestGlyphName = 10;

// The numbers of a letter, by the attributes that hold them, in order
struct GlyphNumber {
    const char* name;
    double GlyphData::*value;
};
constexpr GlyphNumber Metrics[] = {
    {"ascent", &GlyphData::ascent},
    {"descent", &GlyphData::descent},
    {"leading", &GlyphData::leading},
    {"left_bearing", &GlyphData::left_bearing},
    {"right_bearing", &GlyphData::right_bearing},
    {"advance_width", &GlyphData::advance_width},
    {"font_size", &GlyphData::size},
    {"font_tracking", &GlyphData::tracking},
    {"font_voffset", &GlyphData::vertical_offset},
    {"font_width", &GlyphData::char_width},
    {"font_rotate", &GlyphData::rotation},
    {"font_skew", &GlyphData::skew},
    {"em", &GlyphData::em},
};
constexpr std::pair<const char*, double Bounds::*> EmBounds[] = {
    {"em_xmin", &Bounds::left},
    {"em_xmax", &Bounds::right},
    {"em_ymin", &Bounds::top},
    {"em_ymax", &Bounds::bottom},
};
constexpr GlyphNumber Justification[] = {{"justx", &GlyphData::justx}, {"justy", &GlyphData::justy}};
constexpr GlyphNumber Fitting[] = {
    {"fixsx", &GlyphData::fixsx}, {"fixsy", &GlyphData::fixsy}, {"fixty", &GlyphData::fixty}};

void WriteNumbers(const GlyphData& glyph, std::span<const GlyphNumber> numbers, CVX_XmlWriter& writer)
{
    for (const GlyphNumber& number : numbers)
        WriteAttribute(writer, number.name, glyph.*number.value);
}

void ReadNumbers(GlyphData& glyph, std::span<const GlyphNumber> numbers, const CVX_XmlElement& element)
{
    for (const GlyphNumber& number : numbers)
        ReadNumber(element, number.name, glyph.*number.value);
}

// Before version 4 the letters of an arch keep their places, in a horizontal text.
TextLayout StoredLayout(TextLayout layout, const VtelDialect& dialect)
{
    return layout == TextLayout::Arched && dialect.version < 4 ? TextLayout::Horizontal : layout;
}

} // namespace

// Fonts

void CVX_VornVtel::WriteFont(const CVX_VornFont& font, CVX_XmlWriter& writer)
{
    writer.AppendRaw("<font");
    WriteAttribute(writer, "src", font.source, FontSources);
    WriteAttribute(writer, "name", std::wstring_view(font.GetFaceName()));
    WriteAttribute(writer, "bold", font.bold);
    WriteAttribute(writer, "italic", font.italic);
    writer.AppendRaw(" >\n</font>\n");
}

// The letters of a document share what is known of their font. A missing one keeps its name; where its letters are
// needed, another font stands in for it.
const CVX_VornFont& CVX_VornVtel::FindFont(const std::wstring& name)
{
    const auto [entry, is_new] = fonts_.try_emplace(name);
    if (is_new) {
        CVX_VornDataList* shared = CVX_VornDataList::GetActive();
        if (const CVX_VornFont* known = shared ? shared->GetFontLibrary().FindSystemFontByName(name) : nullptr)
            entry->second = *known;
        else
            entry->second.CreateByName(name);
    }
    return entry->second;
}

bool CVX_VornVtel::ReadFont(CVX_VornFont& font, const CVX_XmlElement& element)
{
    std::wstring name;
    ReadAttribute(element, "name", name);
    if (!name.empty() || Since(4))
        font = FindFont(name);
    if (font.GetFile().IsEmpty()) // else it is opened as what it is here
        ReadAttribute(element, "src", font.source, FontSources);
    ReadAttribute(element, "bold", font.bold);
    ReadAttribute(element, "italic", font.italic);
    return true;
}

// Letters

void CVX_VornVtel::WriteGlyph(const CVX_VornObjectGlyph& glyph, CVX_XmlWriter& writer)
{
    writer.AppendRaw("<glyph ");
    WriteObjectAttributes(glyph, writer);
    WriteAttribute(writer, "glyph_id", int32_t(glyph.character));
    if (Since(3))
        WriteAttribute(writer, "line", glyph.line);
    WriteNumbers(glyph, Metrics, writer);
    for (const auto& [name, edge] : EmBounds)
        WriteAttribute(writer, name, glyph.em_bounds.*edge);
    if (Since(4))
        WriteNumbers(glyph, Justification, writer);
    if (Since(5)) {
        WriteAttribute(writer, "fixsm", glyph.sizing, Sizings);
        WriteNumbers(glyph, Fitting, writer);
    }
    const TextLayout layout = StoredLayout(glyph.layout_kind, dialect_);
    WriteAttribute(writer, "glyph_type", layout, GlyphTypes);
    writer.AppendRaw(" >\n");

    WriteFont(glyph.font, writer);
    WriteMatrix("transform_glypho", glyph.outline_matrix, writer);
    if (layout == TextLayout::Arched)
        WriteMatrix("transform_pathr", glyph.arc_matrix, writer);
    WriteOwnElements(glyph, writer);
    if (!context.save_flags.Has(WriteSnapshot))
        WriteHiliteBox(glyph, writer);
    writer.AppendRaw("</glyph>\n");
}

// For older programs. Readers needn't look at it, as it follows from the rest.
void CVX_VornVtel::WriteHiliteBox(const CVX_VornObjectGlyph& glyph, CVX_XmlWriter& writer)
{
    CVX_VornObjectHiliteBox box;
    box.SetCell(glyph.advance_width, glyph.ascent, glyph.descent, glyph.outline_matrix);
    box.SetMatrix(glyph.GetMatrix(), StoreMatrix);
    writer.AppendRaw("<hilite_box ");
    WriteObjectAttributes(box, writer);
    writer.AppendRaw(" >\n");
    WriteTransform(box, writer);
    WritePathList(box, writer);
    writer.AppendRaw("</hilite_box>\n");
}

bool CVX_VornVtel::ReadGlyph(CVX_VornObjectGlyph& glyph, const CVX_XmlElement& element)
{
    int32_t character = 0;
    ReadObjectAttributes(glyph, element);
    context.AddGlyphFontName(glyph.GetLibrary());
    if (glyph.name.GetLength() > LongestGlyphName)
        glyph.name = L"";
    if (ReadNumber(element, "glyph_id", character))
        glyph.character = static_cast<uint16_t>(character);
    ReadNumbers(glyph, Metrics, element);
    for (const auto& [name, edge] : EmBounds)
        ReadNumber(element, name, glyph.em_bounds.*edge);
    ReadNumbers(glyph, Justification, element);
    ReadAttribute(element, "fixsm", glyph.sizing, Sizings);
    ReadNumbers(glyph, Fitting, element);
    ReadAttribute(element, "glyph_type", glyph.layout_kind, GlyphTypes);

    glyph.font = FindFont(glyph.GetLibrary().ToStdString()); // unless an element says more
    CVX_Matrix3x3 matrix;
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        if (child.IsNamed("font"))
            ReadFont(glyph.font, child);
        else if (child.IsNamed("transform_glypho"))
            ReadTransformInto(glyph.outline_matrix, child);
        else if (child.IsNamed("transform_pathr"))
            ReadTransformInto(glyph.arc_matrix, child);
        else if (child.IsNamed("transform"))
            ReadTransformInto(matrix, child);
        else if (child.IsNamed(dialect_.outline_element))
            ReadPathList(glyph, child);
        else
            ReadSettingsElement(glyph, child);
    }
    if (glyph.layout_kind == TextLayout::OnPath) { // its bend isn't stored, and only a bent letter keeps its stretch
        glyph.arc_matrix = InverseOf(glyph.GetOutlineScale()).value_or(CVX_Matrix3x3());
        glyph.arc_matrix.Concat(CVX_Matrix3x3::Product(glyph.outline_matrix, matrix));
    }
    glyph.SetMatrix(matrix, StoreMatrix); // now that all is known that the letter's own turn follows from
    ShowObject(glyph);
    return true;
}

// Texts

void CVX_VornVtel::WriteGroupText(const CVX_VornObjectGroupText& text, CVX_XmlWriter& writer)
{
    const char* name = TextElements[static_cast<size_t>(StoredLayout(text.GetLayoutKind(), dialect_))];
    writer.AppendRaw("<").AppendRaw(name).AppendRaw(" ");
    WriteObjectAttributes(text, writer);
    if (Since(4)) {
        WriteAttribute(writer, "justify", text.alignment, Alignments);
        WriteAttribute(writer, "lspace", text.line_spacing);
    }
    if (const auto* arch = dynamic_cast<const CVX_VornObjectGroupTextArch*>(&text); arch && Since(4)) {
        WriteAttribute(writer, "arch_tp", arch->placement, ArchPlacements);
        WriteAttribute(writer, "arch_radius", arch->radius);
        WriteAttribute(writer, "arch_angle", arch->angle);
    }
    if (text.alignment == LineAlignment::Justified && Since(5)) { // older programs pass over it
        const CVX_VornTextJustification& justification = text.GetJustification();
        WriteAttribute(writer, "just_mode", static_cast<int32_t>(justification.adjust));
        WriteAttribute(writer, "just_kind", static_cast<int32_t>(justification.width_kind));
        WriteAttribute(writer, "just_last", static_cast<int32_t>(justification.last_line));
        WriteAttribute(writer, "just_width", justification.width);
    }
    writer.AppendRaw(" >\n");
    WriteTransform(text, writer);
    for (const ObjectPtr& glyph : text.Children())
        WriteObjectElement(*glyph, writer);
    writer.AppendRaw("</").AppendRaw(name).AppendRaw(">\n");
}

static void ReadJustification(CVX_VornObjectGroupText& text, const CVX_XmlElement& element)
{
    CVX_VornTextJustification justification;
    const auto read_code = [&](const char* name, auto& code, int32_t last) {
        int32_t number = 0;
        if (!ReadAttribute(element, name, number))
            return false;
        code = static_cast<std::remove_reference_t<decltype(code)>>(std::clamp(number, 0, last));
        return true;
    };
    if (!read_code("just_mode", justification.adjust, 3))
        return;
    read_code("just_kind", justification.width_kind, 1);
    read_code("just_last", justification.last_line, 3);
    ReadNumber(element, "just_width", justification.width);
    text.SetJustification(justification);
    text.alignment = LineAlignment::Justified;
}

bool CVX_VornVtel::ReadGroupText(CVX_VornObjectGroupText& text, const CVX_XmlElement& element)
{
    ReadObjectAttributes(text, element);
    ReadAttribute(element, "justify", text.alignment, Alignments);
    ReadNumber(element, "lspace", text.line_spacing);
    ReadJustification(text, element);
    auto* arch = dynamic_cast<CVX_VornObjectGroupTextArch*>(&text);
    if (arch) {
        ReadAttribute(element, "arch_tp", arch->placement, ArchPlacements);
        ReadNumber(element, "arch_radius", arch->radius);
        ReadNumber(element, "arch_angle", arch->angle);
    }

    CVX_Matrix3x3 matrix;
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        if (child.IsNamed("transform"))
            ReadTransformInto(matrix, child);
        if (!child.IsNamed("glyph"))
            continue;
        auto glyph = std::make_unique<CVX_VornObjectGlyph>();
        ReadGlyph(*glyph, child);
        text.InsertGlyph(std::move(glyph));
    }
    int32_t line = 1;
    for (const ObjectPtr& child : text.Children()) {
        auto* glyph = dynamic_cast<CVX_VornObjectGlyph*>(child.get());
        if (!glyph)
            continue;
        glyph->line = line;
        line += glyph->character == CVX_VornObjectGlyph::LineBreak;
    }
    const bool may_be_empty = text.GetLayoutKind() == TextLayout::OnPath || context.load_flags.Has(ReadKeepsEmptyTexts);
    if (text.Children().empty() && !may_be_empty) {
        context.error_code = 1;
        return false;
    }
    if (arch && !plain_points_ &&
        (arch->placement == ArchPlacement::Outside || arch->placement == ArchPlacement::Inside))
        arch->Layout();
    text.SetMatrix(matrix, StoreMatrix);
    return true;
}

// Texts, as the outlines of their letters.
#include "formats/svg/object_builder.h"

#include "platform/system/text.h"

using namespace vxsvgparser;

namespace {

struct PlacedLetter {
    const FontLetter* letter;
    CVX_Matrix3x3 place;
    // Owned by a run in LayOutText's list. Growing that list moves the runs but not their
    // outlines, so the pointer holds.
    CVX_VornPathList* outline; // that it joins
};

// Not those of scripts that run from right to left, join their letters or change their places: nothing is better than
// what is cut wrong.
bool IsPlain(wchar_t character)
{
    return character < 0x590 || (character >= 0x10A0 && character < 0xFB1D) || character >= 0xFF00;
}

} // namespace

// The fonts as they are written; the first that is installed counts.
const OpenedFont& SvgObjectBuilder::OpenFont(const std::string& family, bool bold, bool italic)
{
    static constexpr std::wstring_view kinds[] = {L"",        L"sans",      L"sans-serif",
                                                  L"serif",   L"monospace", L"cursive",
                                                  L"fantasy", L"system-ui", CVX_VornFont::StandardName};
    constexpr size_t most = 200;
    // The entry is made before the count is looked at, so the 201st key gets a default OpenedFont,
    // now and later. LayOutText keeps one result while it asks for another, so entries must not
    // move as fonts_ grows.
    const auto [known, is_new] = fonts_.try_emplace({family, bold, italic});
    if (!is_new || fonts_.size() > most)
        return known->second;
    CVX_VornFont font;
    font.CreateByName(FromUtf8(family));
    font.bold = bold;
    font.italic = italic;
    known->second = FontCache.GetFace(font);
    const std::wstring first = FromUtf8(Trim(std::string_view(family).substr(0, family.find(','))));
    const auto is_first = [&](std::wstring_view kind) { return EqualsIgnoreCase(kind, first); };
    // A generic name asks for whatever stands in for it, so a substitute is no loss there. For
    // "Foo, serif" it is "Foo" that is noted.
    if (known->second.is_substitute && std::ranges::none_of(kinds, is_first))
        missing_fonts.insert(first);
    return known->second;
}

std::vector<TextRun> SvgObjectBuilder::LayOutText(const TextData& text)
{
    static const std::string first_family = "serif"; // as browsers begin with
    static const std::string fullest_family = "sans-serif";
    // Changed in place for each run and put back from outer at the end, so a return in between
    // would leave the frame with a span's style.
    StyleLevel& style = frames_.back().style;
    const StyleLevel outer = style;
    const OpenedFont* font = nullptr;
    std::vector<TextRun> runs;
    std::vector<PlacedLetter> letters;

    // Up to the next letter with a place of its own, all are aligned together.
    Point pen, start;
    size_t first = 0;
    double anchor = 0;
    const auto align = [&] {
        // Shifts the letters since the last alignment by their width times the anchor: start 10,
        // pen 70 and anchor 0.5 give -30. first then stands at the end, so no letter is shifted
        // twice.
        for (; first < letters.size(); ++first)
            letters[first].place.Translate((start.x - pen.x) * anchor, 0);
    };
    for (const TextLetter& letter : text.letters) {
        if (runs.empty() || runs.back().holder != letter.holder) {
            runs.push_back({letter.holder});
            // A run begins from the text's style, not from that of the run before.
            style = outer;
            if (letter.holder->type == CVX_SvgElementType::Span)
                OnInheritStyle(letter.holder->style);
            font = &OpenFont(style.font_family ? *style.font_family : first_family, style.is_bold, style.is_italic);
        }
        const auto get = [&](TextLetter::Place which, double whole, double fallback) {
            const std::optional<CVX_SvgLength>& place = letter.places[which];
            return place ? Resolve(*place, whole, style.font_size) : fallback;
        };
        const bool is_placed = letter.places[TextLetter::X] || letter.places[TextLetter::Y];
        if (is_placed) {
            // Before the pen jumps, since align measures up to where it stopped.
            align();
            pen = {get(TextLetter::X, style.viewport.x, pen.x), get(TextLetter::Y, style.viewport.y, pen.y)};
        }
        pen = pen + Point{get(TextLetter::Dx, style.viewport.x, 0), get(TextLetter::Dy, style.viewport.y, 0)};
        if (is_placed || &letter == &text.letters.front()) {
            start = pen;
            anchor = style.text_anchor;
        }

        if (style.font_size <= 0)
            continue;
        const OpenedFont* used = font;
        const auto find = [&] {
            return *used && IsPlain(letter.character) ? used->GetLetter(letter.character) : nullptr;
        };
        const FontLetter* found = find();
        // From here used is the fallback font, whose em has to go with its letter. If that has
        // none either, the pen stays where it is.
        if (!found) {
            used = &OpenFont(fullest_family, style.is_bold, style.is_italic);
            found = find();
        }
        if (!found) {
            left_out |= LeftOut::Texts;
            continue;
        }
        const double scale = style.font_size / used->face->em;
        // Font outlines rise upwards while y grows downwards, hence the negative scale. At size 16
        // and em 1000 an advance of 500 moves the pen by 8. Turning before moving keeps the turn
        // about the letter's own origin.
        CVX_Matrix3x3 place = {scale, 0, 0, 0, -scale};
        place.Rotate(-get(TextLetter::Rotation, 0, 0));
        place.Translate(pen.x, pen.y);
        letters.push_back({found, place, runs.back().outline.get()});
        pen.x += found->advance_width * scale + Resolve(style.letter_spacing, style.font_size, style.font_size);
    }
    align();
    style = outer;
    for (const auto& [letter, place, outline] : letters) {
        for (const auto& contour : letter->outline.Subpaths()) {
            // The font's outline serves other letters too, so a copy is transformed.
            std::unique_ptr<CVX_VornSubpath> placed = contour->Clone(BakePositions);
            placed->TransformBake(place);
            outline->AddSubpath(std::move(placed));
        }
    }
    return runs;
}

void SvgObjectBuilder::OnRenderText(TextRun& run)
{
    GetPath().TakeSubpaths(*run.outline);
    frames_.back().style.fill_rule = frames_.back().style.clip_rule = FillRule::Winding; // letters may overlap
}

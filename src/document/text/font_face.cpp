#include "document/text/font_face.h"

#include "platform/text.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

// The letter as a path

void FontLetter::AddTo(CVX_VornPathList& path, const CVX_Matrix3x3& matrix, bool closed) const
{
    const Ending ending = closed ? Ending::Close : Ending::AsItIs;
    const Point* next = points.data();
    const auto take = [&] { return matrix.Map(*next++); };
    for (const Step step : steps) {
        if (step == Step::Move) {
            path.MoveTo(take(), ending);
        } else if (step == Step::Line) {
            path.LineTo(take());
        } else if (step == Step::Quadratic) {
            const Point control = take();
            path.QuadTo(control, take());
        } else {
            const Point control1 = take(), control2 = take();
            path.CurveTo(control1, control2, take());
        }
    }
    path.EndSubpath(ending);
}

namespace {

// What FreeType tells of an outline, turned into steps.
struct OutlineReader {
    FontLetter& letter;
    double slant;

    void Add(FontLetter::Step step, std::initializer_list<const FT_Vector*> points)
    {
        letter.steps.push_back(step);
        for (const FT_Vector* point : points) {
            const double x = static_cast<double>(point->x), y = static_cast<double>(point->y);
            letter.points.push_back({x + slant * y, y});
        }
    }

    static int Move(const FT_Vector* to, void* self)
    {
        static_cast<OutlineReader*>(self)->Add(FontLetter::Step::Move, {to});
        return 0;
    }
    static int Line(const FT_Vector* to, void* self)
    {
        static_cast<OutlineReader*>(self)->Add(FontLetter::Step::Line, {to});
        return 0;
    }
    static int Quadratic(const FT_Vector* control, const FT_Vector* to, void* self)
    {
        static_cast<OutlineReader*>(self)->Add(FontLetter::Step::Quadratic, {control, to});
        return 0;
    }
    static int Cubic(const FT_Vector* control1, const FT_Vector* control2, const FT_Vector* to, void* self)
    {
        static_cast<OutlineReader*>(self)->Add(FontLetter::Step::Cubic, {control1, control2, to});
        return 0;
    }
};

// Outlines come closed: a line leads back to the start of each contour that doesn't end there. Strokes do without.
void OpenContours(FontLetter& letter)
{
    FontLetter open;
    const Point* next = letter.points.data();
    Point start;
    for (size_t i = 0; i < letter.steps.size(); ++i) {
        const FontLetter::Step step = letter.steps[i];
        const int count = step == FontLetter::Step::Cubic ? 3 : step == FontLetter::Step::Quadratic ? 2 : 1;
        const bool last = i + 1 == letter.steps.size() || letter.steps[i + 1] == FontLetter::Step::Move;
        if (step == FontLetter::Step::Move)
            start = *next;
        if (!(last && step == FontLetter::Step::Line && *next == start)) {
            open.steps.push_back(step);
            open.points.insert(open.points.end(), next, next + count);
        }
        next += count;
    }
    letter.steps = std::move(open.steps);
    letter.points = std::move(open.points);
}

Bounds BoxOf(const FontLetter& letter)
{
    CVX_VornPathList path;
    letter.AddTo(path, {}, false);
    return path.outlineBounds;
}

std::shared_ptr<FT_LibraryRec_> GetLibrary()
{
    static std::weak_ptr<FT_LibraryRec_> shared;
    std::shared_ptr<FT_LibraryRec_> library = shared.lock();
    FT_Library opened = nullptr;
    if (!library && FT_Init_FreeType(&opened) == 0) {
        library.reset(opened, FT_Done_FreeType);
        shared = library;
    }
    return library;
}

} // namespace

// Opening

FontFace::FontFace(std::string bytes) : library_(GetLibrary()), bytes_(std::move(bytes)) {}

FontFace::~FontFace()
{
    if (face_)
        FT_Done_Face(face_);
}

bool FontFace::Accept(FT_FaceRec_* face)
{
    face_ = face;
    if (!FT_IS_SCALABLE(face) || face->units_per_EM == 0)
        return false;
    em = face->units_per_EM;
    ascent = face->ascender;
    descent = -face->descender;
    leading = std::max(face->height - ascent - descent, 0.0);
    // Symbol fonts, and old ones, aren't arranged by Unicode.
    if (!face->charmap && FT_Select_Charmap(face, FT_ENCODING_MS_SYMBOL) != 0 && face->num_charmaps > 0)
        FT_Set_Charmap(face, face->charmaps[0]);
    return true;
}

std::shared_ptr<FontFace> FontFace::Open(const std::string& file, int32_t index)
{
    std::shared_ptr<FontFace> opened(new FontFace({}));
    FT_Face face = nullptr;
    if (!opened->library_ || FT_New_Face(opened->library_.get(), file.c_str(), index, &face) != 0)
        return nullptr;
    return opened->Accept(face) ? opened : nullptr;
}

std::shared_ptr<FontFace> FontFace::OpenBytes(std::string bytes)
{
    std::shared_ptr<FontFace> opened(new FontFace(std::move(bytes)));
    const auto* data = reinterpret_cast<const FT_Byte*>(opened->bytes_.data());
    FT_Face face = nullptr;
    if (!opened->library_ ||
        FT_New_Memory_Face(opened->library_.get(), data, std::ssize(opened->bytes_), 0, &face) != 0)
        return nullptr;
    return opened->Accept(face) ? opened : nullptr;
}

// Names

std::wstring FontFace::GetFamily() const
{
    const std::string family = face_->family_name ? face_->family_name : "";
    return family.find('?') == std::string::npos ? FromUtf8OrAnsi(family) : L""; // one that isn't written in Latin
}

std::wstring FontFace::GetStyle() const
{
    const std::wstring style = FromUtf8OrAnsi(face_->style_name ? face_->style_name : "");
    for (const wchar_t* plain : {L"Regular", L"Book", L"Roman", L"Normal"}) {
        if (EqualsIgnoreCase(style, plain))
            return L"";
    }
    return style;
}

bool FontFace::IsBold() const
{
    return face_->style_flags & FT_STYLE_FLAG_BOLD;
}

bool FontFace::IsItalic() const
{
    return face_->style_flags & FT_STYLE_FLAG_ITALIC;
}

// Letters

const FontLetter* FontFace::GetLetter(uint16_t character, bool embolden, bool slant)
{
    const uint32_t key = character | (embolden ? 0x10000 : 0) | (slant ? 0x20000 : 0);
    const auto [found, is_new] = letters_.try_emplace(key);
    if (is_new)
        found->second = Load(character, embolden, slant);
    return found->second.get();
}

double FontFace::GetCapitalFactor()
{
    const FontLetter* capital = GetLetter(L'H', false, false);
    const double height = capital ? capital->box.Height() : 0;
    return height > 0 ? em / height : ascent > 0 ? em / ascent : 1;
}

// 0 when the font lacks it.
unsigned FontFace::FindCharacter(uint16_t character) const
{
    constexpr unsigned SymbolPage = 0xF000;
    const unsigned index = FT_Get_Char_Index(face_, character);
    return index || character >= 0x100 ? index : FT_Get_Char_Index(face_, SymbolPage + character);
}

std::unique_ptr<const FontLetter> FontFace::Load(uint16_t character, bool embolden, bool slant) const
{
    constexpr uint16_t Tab = 9, Blank = 32;
    if (character == Tab)
        character = Blank;
    auto letter = std::make_unique<FontLetter>();
    const unsigned index = FindCharacter(character);
    if (index == 0) {
        letter->advance_width = em / 4;
        return character == Blank ? std::move(letter) : nullptr;
    }
    if (FT_Load_Glyph(face_, index, FT_LOAD_NO_SCALE) != 0 || face_->glyph->format != FT_GLYPH_FORMAT_OUTLINE)
        return nullptr;

    FT_Outline& outline = face_->glyph->outline;
    letter->advance_width = static_cast<double>(face_->glyph->metrics.horiAdvance);
    if (embolden) {
        const FT_Pos strength = std::lround(em / 48) * 2; // half of it goes to each side
        FT_Outline_Embolden(&outline, strength);
        letter->advance_width += static_cast<double>(strength);
    }
    const FT_Outline_Funcs functions = {
        OutlineReader::Move, OutlineReader::Line, OutlineReader::Quadratic, OutlineReader::Cubic, 0, 0};
    OutlineReader reader{*letter, slant ? 0.2125 : 0};
    if (FT_Outline_Decompose(&outline, &functions, &reader) != 0)
        return nullptr;
    if (single_line)
        OpenContours(*letter);
    letter->box = BoxOf(*letter);
    return letter;
}

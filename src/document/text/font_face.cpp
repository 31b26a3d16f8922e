#include "document/text/font_face.h"

#include "document/effects/clipping.h"
#include "platform/system/fork_lock.h"
#include "platform/system/text.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_MULTIPLE_MASTERS_H
#include FT_OUTLINE_H

namespace {

// Faces share their library, and importers set texts on their own threads.
ForkLock freetype_mutex;

// What FreeType tells of an outline, as a path. Each contour comes back to its start.

Point At(const FT_Vector* point)
{
    return {static_cast<double>(point->x), static_cast<double>(point->y)};
}

int Move(const FT_Vector* to, void* path)
{
    static_cast<CVX_VornPathList*>(path)->MoveTo(At(to), Ending::Close);
    return 0;
}

int Line(const FT_Vector* to, void* path)
{
    static_cast<CVX_VornPathList*>(path)->LineTo(At(to));
    return 0;
}

int Quadratic(const FT_Vector* control, const FT_Vector* to, void* path)
{
    static_cast<CVX_VornPathList*>(path)->QuadTo(At(control), At(to));
    return 0;
}

int Cubic(const FT_Vector* control1, const FT_Vector* control2, const FT_Vector* to, void* path)
{
    static_cast<CVX_VornPathList*>(path)->CurveTo(At(control1), At(control2), At(to));
    return 0;
}

// Strokes do without the line that FreeType adds to close them.
void OpenContours(CVX_VornPathList& path)
{
    for (const auto& contour : path.Subpaths()) {
        contour->closed = false;
        const std::vector<CVX_VornPathPoint*>& points = contour->Points();
        if (points.size() > 2 && !points[points.size() - 2]->IsControl() &&
            points.back()->Position() == points.front()->Position())
            contour->RemoveLastSegment();
    }
    path.RecomputeBounds();
}

std::shared_ptr<FT_LibraryRec_> GetLibrary()
{
    const std::lock_guard lock(freetype_mutex);
    static std::weak_ptr<FT_LibraryRec_> shared;
    std::shared_ptr<FT_LibraryRec_> library = shared.lock();
    FT_Library opened = nullptr;
    if (!library && FT_Init_FreeType(&opened) == 0) {
        library.reset(opened, FT_Done_FreeType);
        shared = library;
    }
    return library;
}

// Of the opened instance of a variable font, whose style flags are those of the default one. 0 without such an axis.
double GetAxis(FT_Face face, FT_ULong tag)
{
    const std::lock_guard lock(freetype_mutex);
    FT_MM_Var* variations = nullptr;
    if (!FT_HAS_MULTIPLE_MASTERS(face) || FT_Get_MM_Var(face, &variations) != 0)
        return 0;
    std::vector<FT_Fixed> coordinates(variations->num_axis);
    FT_Get_Var_Design_Coordinates(face, variations->num_axis, coordinates.data());
    double value = 0;
    for (size_t axis = 0; axis < coordinates.size(); ++axis) {
        if (variations->axis[axis].tag == tag)
            value = static_cast<double>(coordinates[axis]) / 0x10000;
    }
    FT_Done_MM_Var(face->glyph->library, variations);
    return value;
}

} // namespace

// Opening

FontFace::FontFace(std::string bytes) : library_(GetLibrary()), bytes_(std::move(bytes)) {}

FontFace::~FontFace()
{
    const std::lock_guard lock(freetype_mutex);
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
    const std::lock_guard lock(freetype_mutex);
    std::shared_ptr<FontFace> opened(new FontFace({}));
    FT_Face face = nullptr;
    if (!opened->library_ || FT_New_Face(opened->library_.get(), file.c_str(), index, &face) != 0)
        return nullptr;
    return opened->Accept(face) ? opened : nullptr;
}

std::shared_ptr<FontFace> FontFace::OpenBytes(std::string bytes)
{
    const std::lock_guard lock(freetype_mutex);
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
    return face_->style_flags & FT_STYLE_FLAG_BOLD || GetAxis(face_, FT_MAKE_TAG('w', 'g', 'h', 't')) >= 600;
}

bool FontFace::IsItalic() const
{
    return face_->style_flags & FT_STYLE_FLAG_ITALIC || GetAxis(face_, FT_MAKE_TAG('i', 't', 'a', 'l')) > 0 ||
           GetAxis(face_, FT_MAKE_TAG('s', 'l', 'n', 't')) != 0;
}

// Letters

const FontLetter* FontFace::GetLetter(uint16_t character, bool embolden, bool slant)
{
    const uint32_t key = character | (embolden ? 0x10000 : 0) | (slant ? 0x20000 : 0);
    const std::lock_guard lock(freetype_mutex);
    const auto [found, is_new] = letters_.try_emplace(key);
    if (is_new)
        found->second = Load(character, embolden, slant);
    return found->second.get();
}

std::vector<uint16_t> FontFace::ListCharacters(uint16_t first) const
{
    const std::lock_guard lock(freetype_mutex);
    std::vector<uint16_t> characters;
    for (unsigned character = first; character <= UINT16_MAX; ++character) {
        if (FindCharacter(static_cast<uint16_t>(character)) != 0)
            characters.push_back(static_cast<uint16_t>(character));
    }
    return characters;
}

double FontFace::GetCapitalFactor()
{
    const FontLetter* capital = GetLetter(L'H', false, false);
    const double height = capital ? capital->outline.outlineBounds.Height() : 0;
    return height > 0 ? em / height : ascent > 0 ? em / ascent : 1;
}

// 0 when the font lacks it.
unsigned FontFace::FindCharacter(uint16_t character) const
{
    constexpr unsigned SymbolPage = 0xF000;
    const unsigned index = FT_Get_Char_Index(face_, character);
    const bool has_symbols = face_->charmap && face_->charmap->encoding == FT_ENCODING_MS_SYMBOL;
    return index == 0 && has_symbols && character < 0x100 ? FT_Get_Char_Index(face_, SymbolPage + character) : index;
}

std::unique_ptr<const FontLetter> FontFace::Load(uint16_t character, bool embolden, bool slant) const
{
    constexpr uint16_t Tab = 9, Blank = 32;
    if (character == Tab)
        character = Blank;
    if (character < Blank) // some fonts have letters for control characters
        return nullptr;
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
    const FT_Outline_Funcs functions = {Move, Line, Quadratic, Cubic, 0, 0};
    if (FT_Outline_Decompose(&outline, &functions, &letter->outline) != 0)
        return nullptr;
    letter->outline.EndSubpath(Ending::Close);
    if (single_line)
        OpenContours(letter->outline);
    else
        UniteOverlaps(letter->outline, em); // or the bar of an A would be cut through its legs
    if (slant)
        letter->outline.TransformBake({1, 0, 0, 0.2125, 1});
    return letter;
}

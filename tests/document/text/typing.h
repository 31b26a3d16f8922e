// Texts as users type them, and how they look.
#pragma once

#include "document/design.h"
#include "document/text/glyph_attributes.h"
#include "document/text/text.h"
#include "platform/system/text.h"

// The default size of 1 matters to callers: tests take advance_width / em as inches on the
// strength of it.
inline CVX_GlyphAttributes Attributes(double size = 1, const wchar_t* face = L"DejaVu Sans")
{
    CVX_GlyphAttributes attributes;
    attributes.font.CreateByName(face);
    attributes.size = size;
    return attributes;
}

// Gives null when the outline can't be loaded. The std::move is needed because the conditional
// would otherwise copy a unique_ptr, which doesn't compile.
inline std::unique_ptr<CVX_VornObjectGlyph> MakeGlyph(wchar_t character, const CVX_GlyphAttributes& attributes)
{
    auto glyph = std::make_unique<CVX_VornObjectGlyph>(character, TextLayout::Horizontal, attributes);
    return glyph->LoadOutline() ? std::move(glyph) : nullptr;
}

// Inserts one glyph per character at the text's caret, so the result depends on where the caret
// stands. Line breaks go the same way as letters, and a null from MakeGlyph is passed on
// unchecked.
inline void Type(CVX_VornObjectGroupText& text, std::wstring_view characters,
                 const CVX_GlyphAttributes& attributes = Attributes(), CVX_UndoRecorder* undo = nullptr)
{
    for (const wchar_t character : characters)
        text.InsertGlyphAtCaret(MakeGlyph(character, attributes), undo);
}

// Index counts the text's children from 0. A child that is not a glyph makes the cast throw
// std::bad_cast.
inline CVX_VornObjectGlyph& Letter(const CVX_VornObjectGroupText& text, int index)
{
    return dynamic_cast<CVX_VornObjectGlyph&>(*text.GetChild(index));
}

// Where the letter's origin is seen, in inches
inline Point OriginOf(const CVX_VornObjectGlyph& glyph)
{
    // Map({}) sends the point (0, 0) through the outline matrix and the world matrix together, so
    // turned or scaled parents count as well. Dividing by K gives inches.
    return CVX_Matrix3x3::Product(glyph.outline_matrix, glyph.GetWorldMatrix()).Map({}) / K;
}

// Lists the object's own points first, then those of its children, depth first. This fixed order
// lets FarthestApart pair points by index. The positions are not divided by K, so tolerances on
// them are in internal units.
inline std::vector<Point> ShownPoints(const CVX_VornObject& object)
{
    std::vector<Point> points;
    for (const auto& contour : object.Path().Subpaths()) {
        for (const CVX_VornPathPoint* point : contour->Points())
            points.push_back(point->Position());
    }
    for (const ObjectPtr& child : object.Children()) {
        const std::vector<Point> below = ShownPoints(*child);
        points.insert(points.end(), below.begin(), below.end());
    }
    return points;
}

inline double FarthestApart(const std::vector<Point>& a, const std::vector<Point>& b)
{
    // Different counts can't be paired, and two empty lists would agree without showing anything.
    // INFINITY makes an EXPECT_LT fail in both cases.
    if (a.size() != b.size() || a.empty())
        return INFINITY;
    double distance = 0;
    for (size_t i = 0; i < a.size(); ++i)
        distance = std::max(distance, Distance(a[i], b[i]));
    return distance;
}

// The text as it comes back from a document, whose numbers have six digits.
inline std::unique_ptr<CVX_VornObjectGroupText> Reload(const CVX_VornObjectGroupText& text)
{
    // Writes the number with six significant digits and reads it back: 123.45678 becomes 123.457.
    const auto stored = [](double& value) { value = *ParseNumber(Format(L"%.6g", value)); };
    // Takes the matrix by value, so rounding leaves the source letter as it was.
    const auto stored_matrix = [&](CVX_Matrix3x3 matrix) {
        for (double* value : {&matrix.m00, &matrix.m01, &matrix.m10, &matrix.m11, &matrix.m20, &matrix.m21})
            stored(*value);
        return matrix;
    };
    ObjectPtr created = text.NewSameKind();
    // The cast needs a raw pointer, so release hands the ownership over to the typed unique_ptr.
    std::unique_ptr<CVX_VornObjectGroupText> loaded(dynamic_cast<CVX_VornObjectGroupText*>(created.release()));
    loaded->alignment = text.alignment;
    loaded->line_spacing = text.line_spacing;
    if (const auto* arch = dynamic_cast<const CVX_VornObjectGroupTextArch*>(&text)) {
        auto& loaded_arch = dynamic_cast<CVX_VornObjectGroupTextArch&>(*loaded);
        loaded_arch.radius = arch->radius;
        loaded_arch.angle = arch->angle;
        loaded_arch.placement = arch->placement;
    }
    for (const ObjectPtr& child : text.Children()) {
        const auto& letter = dynamic_cast<const CVX_VornObjectGlyph&>(*child);
        auto glyph = std::make_unique<CVX_VornObjectGlyph>();
        // Copies just the GlyphData part of the letter. The font is then created anew from its
        // name, while matrices and contours follow below, rounded.
        static_cast<GlyphData&>(*glyph) = letter;
        glyph->font.CreateByName(letter.GetLibrary());
        for (double* value : {&glyph->size, &glyph->tracking, &glyph->rotation, &glyph->skew, &glyph->justx,
                              &glyph->justy, &glyph->fixsx, &glyph->fixsy})
            stored(*value);
        glyph->outline_matrix = stored_matrix(letter.outline_matrix);
        glyph->arc_matrix = stored_matrix(letter.arc_matrix);
        glyph->Path().AppendCopy(&letter.Path());
        for (const auto& contour : glyph->Path().Subpaths()) {
            for (CVX_VornPathPoint* point : contour->Points()) {
                stored(point->originX);
                stored(point->originY);
            }
        }
        glyph->SetMatrix(stored_matrix(letter.GetMatrix()), StoreMatrix);
        // The move empties glyph, so a reference is kept for the call after the insertion.
        CVX_VornObjectGlyph& added = *glyph;
        loaded->InsertGlyph(std::move(glyph));
        // Uses the rounded rotation and skew, once the glyph is part of the text.
        added.RotateAboutPivot(added.rotation, added.skew, 0);
    }
    loaded->SetMatrix(stored_matrix(text.GetMatrix()), StoreMatrix);
    return loaded;
}

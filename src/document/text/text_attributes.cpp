// Setting attributes on the letters of a text, or on the chosen ones.
#include "document/objects/undo_recorder.h"
#include "document/text/font_cache.h"
#include "document/text/glyph_attributes.h"
#include "document/text/text.h"

void CVX_VornObjectGroupText::GetCaretAttributes(CVX_GlyphAttributes& attributes) const
{
    auto [first, end] = GetChosen();
    // Without chosen letters the one before the caret counts, or the first one when the caret is
    // at the start: a caret at 3 gives letter 2, a caret at 0 gives letter 0. In an empty text the
    // range stays empty.
    if (first == end) {
        first = std::max(first - 1, 0);
        end = std::min(first + 1, GetCount());
    }
    attributes.alignment = alignment;
    bool is_first = true;
    for (int i = first; i < end; ++i) {
        // The flag is used up by the first letter and not by the first child, since other objects
        // are skipped before it is exchanged.
        if (const CVX_VornObjectGlyph* glyph = GlyphAt(i))
            attributes.Collect(*glyph, *this, std::exchange(is_first, false));
    }
}

const CVX_VornObject* CVX_VornObjectGroupText::GetNeighborOfCaret() const
{
    const auto [first, end] = GetChosen();
    // Picks the same letter as GetCaretAttributes, or the first of the chosen ones. The text keeps
    // the object; callers only look at it.
    return GetCount() == 0 ? last_letter_.get() : GetChild(first == end ? std::max(first - 1, 0) : first);
}

// All setters for letters go through here: differs tells whether a letter would change, and set
// changes it. When no letter differs, nothing is recorded, laid out or marked as modified.
template<class Differs, class Set>
bool CVX_VornObjectGroupText::Change(bool whole, CVX_UndoRecorder* undo, Differs differs, Set set)
{
    const auto [first, end] = whole ? std::pair(0, GetCount()) : GetChosen();
    const auto changes = [&](int i) { return GlyphAt(i) && differs(*GlyphAt(i)); };
    int changed = first;
    while (changed < end && !changes(changed))
        ++changed;
    if (changed == end)
        return false;
    // The frame and the recorder both need the text as it was, so they come before the first call
    // of set.
    FindFrame();
    if (undo)
        undo->TextChanges(*this);
    // Asks each letter again, as some behind the first may have the value already. Setting size 10
    // on sizes 10, 12 and 10 changes only the middle one, and the layout starts at 1.
    for (int i = changed; i < end; ++i) {
        if (changes(i))
            set(*GlyphAt(i));
    }
    LayOutFrom(GetFirstChange(changed));
    MarkModified();
    return true;
}

bool CVX_VornObjectGroupText::SetFont(const CVX_VornFont& font, bool whole, CVX_UndoRecorder* undo)
{
    // Opened once for all letters. When the font can't be opened, no letter can take it and the
    // result is false.
    const OpenedFont opened = font.OpenFace();
    const auto can_take = [&](const CVX_VornObjectGlyph& glyph) { // others keep the font that has their character
        // A line break needs no outline, so it takes the font even if that has no letter for it.
        return !glyph.font.Equals(font) && opened &&
               (glyph.character == CVX_VornObjectGlyph::LineBreak || opened.GetLetter(glyph.character));
    };
    return Change(whole, undo, can_take, [&](CVX_VornObjectGlyph& glyph) {
        glyph.font = font;
        glyph.LoadOutline();
    });
}

bool CVX_VornObjectGroupText::SetFontStyle(bool CVX_VornFont::*style, bool on, bool whole, CVX_UndoRecorder* undo)
{
    const auto differs = [=](const CVX_VornObjectGlyph& glyph) { return glyph.font.*style != on; };
    return Change(whole, undo, differs, [=](CVX_VornObjectGlyph& glyph) {
        glyph.font.*style = on;
        // The outline depends on the font with its style, so it is loaded again before Change lays
        // the text out.
        glyph.LoadOutline();
    });
}

// One number of each letter
static auto Differs(double GlyphData::*field, double value)
{
    // The comparison is exact. NaN differs from everything, itself included, so the setters refuse
    // it beforehand; otherwise each call would count as a change.
    return [=](const CVX_VornObjectGlyph& glyph) { return glyph.*field != value; };
}

static auto Put(double GlyphData::*field, double value)
{
    return [=](CVX_VornObjectGlyph& glyph) { glyph.*field = value; };
}

bool CVX_VornObjectGroupText::SetSize(double size, bool whole, CVX_UndoRecorder* undo)
{
    return size > 0 && std::isfinite(size) &&
           Change(whole, undo, Differs(&GlyphData::size, size), Put(&GlyphData::size, size));
}

bool CVX_VornObjectGroupText::SetSizing(TextSizing sizing, double size, bool whole, CVX_UndoRecorder* undo)
{
    // Sizing and size change together, so there is one record for undo and one layout.
    return size > 0 && std::isfinite(size) &&
           Change(
               whole, undo,
               [=](const CVX_VornObjectGlyph& glyph) { return glyph.sizing != sizing || glyph.size != size; },
               [=](CVX_VornObjectGlyph& glyph) {
                   glyph.sizing = sizing;
                   glyph.size = size;
               });
}

bool CVX_VornObjectGroupText::SetCharWidth(double width, bool whole, CVX_UndoRecorder* undo)
{
    return width > 0 && std::isfinite(width) &&
           Change(whole, undo, Differs(&GlyphData::char_width, width), Put(&GlyphData::char_width, width));
}

bool CVX_VornObjectGroupText::SetTracking(double tracking, bool whole, CVX_UndoRecorder* undo)
{
    // Zero and negative values are fine here, unlike for sizes and widths: they bring the letters
    // closer.
    return std::isfinite(tracking) &&
           Change(whole, undo, Differs(&GlyphData::tracking, tracking), Put(&GlyphData::tracking, tracking));
}

bool CVX_VornObjectGroupText::SetVerticalOffset(double offset, bool whole, CVX_UndoRecorder* undo)
{
    return std::isfinite(offset) &&
           Change(whole, undo, Differs(&GlyphData::vertical_offset, offset), Put(&GlyphData::vertical_offset, offset));
}

// Letters that aren't skewed have the same angle twice.

bool CVX_VornObjectGroupText::SetRotateType(RotateType type, bool whole, CVX_UndoRecorder* undo)
{
    return (type == RotateType::Angle || type == RotateType::Skew) &&
           Change(
               whole, undo, [=](const CVX_VornObjectGlyph& glyph) { return glyph.GetRotateType() != type; },
               [=](CVX_VornObjectGlyph& glyph) {
                   glyph.SetRotateType(type);
                   // Gives up the skew: a rotation of 10 with a skew of 30 becomes 10 and 10. The
                   // other way round both angles stay as they are.
                   if (type == RotateType::Angle)
                       glyph.skew = glyph.rotation;
               });
}

bool CVX_VornObjectGroupText::SetRotateAngle(double angle, bool whole, CVX_UndoRecorder* undo)
{
    return std::isfinite(angle) &&
           Change(whole, undo, Differs(&GlyphData::rotation, angle), [=](CVX_VornObjectGlyph& glyph) {
               glyph.rotation = angle;
               // A skewed letter keeps its second angle, and only the rotation changes.
               if (glyph.GetRotateType() == RotateType::Angle)
                   glyph.skew = angle;
           });
}

bool CVX_VornObjectGroupText::SetSkewAngle(double angle, bool whole, CVX_UndoRecorder* undo)
{
    return std::isfinite(angle) &&
           Change(whole, undo, Differs(&GlyphData::skew, angle), [=](CVX_VornObjectGlyph& glyph) {
               glyph.skew = angle;
               // With a rotation of 10, a skew of 25 makes the letter a skewed one. Setting it
               // back to 10 leaves the type as it is.
               if (angle != glyph.rotation)
                   glyph.SetRotateType(RotateType::Skew);
           });
}

// The whole text

bool CVX_VornObjectGroupText::SetLeading(double leading, CVX_UndoRecorder* undo)
{
    // Negative values pass, as they only bring the lines closer together.
    if (leading == line_spacing || !std::isfinite(leading))
        return false;
    FindFrame();
    if (undo)
        undo->TextChanges(*this);
    line_spacing = leading;
    // The spacing concerns all lines, so the layout starts at the first letter whatever is chosen.
    LayOutFrom(0);
    MarkModified();
    return true;
}

bool CVX_VornObjectGroupText::SetAlignment(LineAlignment new_alignment)
{
    // There is no recorder here, so whoever wants to undo this records the text before the call.
    if (new_alignment == alignment)
        return false;
    alignment = new_alignment;
    FindFrame();
    LayOutFrom(0);
    MarkModified();
    return true;
}

void CVX_VornObjectGroupText::SetJustification(const CVX_VornTextJustification& settings)
{
    if (settings == justification_)
        return;
    FindFrame();
    justification_ = settings;
    // AlignLines reads the settings only for justified lines. Under other alignments they are just
    // kept until the text is justified.
    if (alignment == LineAlignment::Justified) {
        LayOutFrom(0);
        MarkModified();
    }
}

void CVX_VornObjectGroupText::RelinkFonts(const CVX_FontSubstitutes& substitutes)
{
    FindFrame();
    bool changed = false;
    for (int i = 0; i < GetCount(); ++i) {
        CVX_VornObjectGlyph* glyph = GlyphAt(i);
        // Other objects get the end of the map and are skipped like letters whose font has no
        // substitute.
        const auto substitute = glyph ? substitutes.find(std::wstring_view(glyph->GetLibrary())) : substitutes.end();
        if (substitute == substitutes.end() || !substitute->second)
            continue;
        CVX_VornFont font = *substitute->second;
        // The substitute replaces the face, while each letter stays as bold or italic as it was.
        font.bold = glyph->font.bold;
        font.italic = glyph->font.italic;
        // LoadOutline works with the font that the letter has, so the new one is put in first. If
        // it fails, the letter gets its old font back and doesn't count as changed.
        const CVX_VornFont missing = std::exchange(glyph->font, font);
        if (glyph->LoadOutline())
            changed = true;
        else
            glyph->font = missing;
    }
    if (changed) {
        LayOutFrom(0);
        MarkModified();
    }
}

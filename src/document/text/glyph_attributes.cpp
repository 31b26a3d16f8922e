/*
 * Sums up several letters in one set of attributes: the first gives the values, and each later one
 * is compared with those and only raises flags.
 */
#include "document/text/glyph_attributes.h"

#include "document/text/text.h"

void CVX_GlyphAttributes::Collect(const CVX_VornObjectGlyph& glyph, const CVX_VornObjectGroupText& text, bool first)
{
    CVX_GlyphAttributes other = *this;
    glyph.GetAttributes(other);
    other.leading = text.line_spacing;
    other.alignment = text.alignment;
    if (first) {
        // The copy brought along the flags of an earlier round.
        other.mixed = {};
        *this = other;
        return;
    }
    // Sizes 1 and 1.000004 count as equal, 1 and 1.00002 don't.
    const auto differ = [](double a, double b) { return std::abs(a - b) >= 0.00001; }; // documents store six digits
    // Or-ing keeps a difference once it is found, even if later letters match the first.
    mixed.font |= !font.Equals(other.font);
    mixed.size |= differ(size, other.size);
    mixed.tracking |= differ(tracking, other.tracking);
    mixed.leading |= differ(leading, other.leading);
    mixed.vertical_offset |= differ(vertical_offset, other.vertical_offset);
    mixed.char_width |= differ(char_width, other.char_width);
    mixed.rotate_type |= rotate_type != other.rotate_type;
    mixed.rotate_angle |= differ(rotate_angle, other.rotate_angle);
    mixed.skew_angle |= differ(skew_angle, other.skew_angle);
    mixed.alignment |= alignment != other.alignment;
    mixed.sizing |= sizing != other.sizing;
}

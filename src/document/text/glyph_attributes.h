// The look of letters, as panels show it and new letters take it.
#pragma once

#include "document/objects/object_types.h"
#include "document/text/font.h"
#include "document/text/text_types.h"

class CVX_VornObjectGlyph;
class CVX_VornObjectGroupText;

struct CVX_GlyphAttributes {
    CVX_GlyphAttributes() { font.CreateSystemFont(); }

    // Takes the values of the first letter of several; of each further one, which of them differ.
    void Collect(const CVX_VornObjectGlyph& glyph, const CVX_VornObjectGroupText& text, bool first);

    CVX_VornFont font;
    double size = 1;                         // in inches, as the next but one and the vertical offset
    double tracking = 0;                     // as a part of the size
    double leading = 0;                      // between lines; of the whole text
    double vertical_offset = 0;              // upwards
    double char_width = 1;                   // as a factor
    double rotate_angle = 0, skew_angle = 0; // in degrees; the same for a letter that is only turned
    RotateType rotate_type = RotateType::Angle;
    LineAlignment alignment = LineAlignment::Left; // of the whole text
    TextSizing sizing = TextSizing::Em;

    struct {
        bool font = false, size = false, tracking = false, leading = false, vertical_offset = false, char_width = false,
             rotate_type = false, rotate_angle = false, skew_angle = false, alignment = false, sizing = false;
    } mixed; // the letters that were collected differ in it
};

inline CVX_GlyphAttributes CurrentGlyphAttributes; // of new letters

// What stands between BT and ET: the text that was shown last, and how it is set.
#pragma once

#include "formats/pdf/reader/content_scanner.h"
#include "formats/pdf/reader/font.h"
#include "foundation/color.h"

namespace vxpdf {

struct CVX_PdfTextObject {
    std::wstring Decode(const Operand& string); // empty for other operands
    std::wstring DecodeHexCodes(std::string_view digits);
    void SetText(std::wstring_view characters); // those that the font names differently become their glyph names

    const CVX_PdfFont* font = nullptr;
    std::wstring text;
    std::wstring codes; // all that went through the font's map
    Point line_position;
    CVX_Matrix3x3 matrix;
    std::optional<RgbColor> fill_color, stroke_color; // when they were set in the text
    int render_mode = 0;
    double font_size = 1, horizontal_scaling = 1;
    int leading = 0, line_count = 0;
    double character_spacing = 0, word_spacing = 0;
};

} // namespace vxpdf

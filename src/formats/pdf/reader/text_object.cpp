/*
 * Turns the strings of a page's content into characters, and characters into the text of the
 * object. Hexadecimal strings go through the font's Unicode map, plain ones byte by byte; both
 * steps also work without a font. The font must be set before, as its map and its differences
 * decide the result.
 */
#include "formats/pdf/reader/text_object.h"

#include <charconv>

namespace vxpdf {

std::wstring CVX_PdfTextObject::Decode(const Operand& string)
{
    if (string.kind == Operand::HexString)
        return DecodeHexCodes(string.bytes);
    std::wstring characters;
    if (string.kind == Operand::String) {
        for (const uint8_t byte : string.bytes)
            characters += static_cast<wchar_t>(byte);
    }
    return characters;
}

std::wstring CVX_PdfTextObject::DecodeHexCodes(std::string_view digits)
{
    const bool maps = font && !font->toUnicode.entries.empty() && font->toUnicode.codeLength > 0;
    const size_t width = maps ? font->toUnicode.codeLength : 2;
    std::wstring characters;
    // With a width of 4, "00480069" gives the codes 0x48 and 0x69. Digits left over at the end are
    // dropped, and so is a code that is 0 or can't be read.
    for (; digits.size() >= width; digits.remove_prefix(width)) {
        int32_t code = 0;
        std::from_chars(digits.data(), digits.data() + width, code, 16);
        if (code <= 0)
            continue;
        uint32_t character = code;
        if (maps) {
            codes += static_cast<wchar_t>(code & 0xFFFF);
            // A code that the map lacks stands for itself.
            if (const auto entry = font->toUnicode.entries.find(code); entry != font->toUnicode.entries.end())
                character = entry->second;
        }
        characters += static_cast<wchar_t>(character & 0xFFFF);
    }
    return characters;
}

void CVX_PdfTextObject::SetText(std::wstring_view characters)
{
    text.clear();
    for (const wchar_t character : characters) {
        const auto code = static_cast<int8_t>(character);
        if (!font || !font->differences.contains(code))
            text += character;
        else if (const std::string& glyph = font->differences.at(code); glyph == "parenleft.case")
            text += L'(';
        else if (glyph == "parenright.case")
            text += L')';
        else
            text.append(glyph.begin(), glyph.end());
    }
}

} // namespace vxpdf

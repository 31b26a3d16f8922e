#include "foundation/xml/escape.h"

#include <charconv>
#include <cstdint>

std::string_view EntityOf(char character)
{
    switch (character) {
    case '"': return "&quot;";
    case '&': return "&amp;";
    case '\'': return "&apos;";
    case '<': return "&lt;";
    case '>': return "&gt;";
    default: return {};
    }
}

void AppendReference(std::string& markup, wchar_t character)
{
    char digits[8];
    char* end = std::to_chars(digits, digits + sizeof digits, static_cast<uint32_t>(character), 16).ptr;
    markup += character < 0x10 ? "&#x0" : "&#x";
    markup.append(digits, end);
    markup += ';';
}

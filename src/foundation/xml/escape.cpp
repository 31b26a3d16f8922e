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

void AppendEscaped(std::string& markup, std::string_view utf8, std::string_view references)
{
    for (size_t i = 0; i < utf8.size(); i++) {
        const char character = utf8[i];
        if (std::string_view entity = EntityOf(character); !entity.empty())
            markup += entity;
        else if (references.find(character) != references.npos)
            AppendReference(markup, character);
        else if (character == '\xEF' && (utf8.substr(i, 3) == "\xEF\xBF\xBE" || utf8.substr(i, 3) == "\xEF\xBF\xBF"))
            i += 2; // U+FFFE and U+FFFF
        else if (static_cast<unsigned char>(character) >= 0x20 || character == '\t' || character == '\n')
            markup += character;
    }
}

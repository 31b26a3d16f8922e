/*
 * Turns file names into text and back, also when they aren't UTF-8. A name that is valid as a
 * whole is simply decoded; otherwise a byte that starts no valid character becomes one character
 * from 0xDC80 to 0xDCFF, which ToFileBytes turns back into that byte.
 */
#include "platform/system/file_bytes.h"

#include "platform/system/text.h"

#include <algorithm>

namespace {

constexpr wchar_t first_strange = 0xDC80, last_strange = 0xDCFF; // halves of UTF-16 pairs, which stand for 0x80 to 0xFF

bool IsStrange(wchar_t character)
{
    return character >= first_strange && character <= last_strange;
}

} // namespace

std::wstring FromFileBytes(std::string_view name)
{
    constexpr size_t longest_character = 4;
    if (IsUtf8(name))
        return FromUtf8(name);
    std::wstring text;
    while (!name.empty()) {
        size_t length = 1;
        // Looks for the shortest valid start of the name, up to 4 bytes. When there is none, the
        // first byte alone is taken as strange.
        while (length <= longest_character && !IsUtf8(name.substr(0, length)))
            ++length;
        if (length <= longest_character) {
            text += FromUtf8(name.substr(0, length));
        } else {
            // The byte 0xE9 becomes 0xDC80 - 0x80 + 0xE9 = 0xDCE9.
            text += static_cast<wchar_t>(first_strange - 0x80 + static_cast<unsigned char>(name[0]));
            length = 1;
        }
        name.remove_prefix(length);
    }
    return text;
}

std::string ToFileBytes(std::wstring_view name)
{
    std::string bytes;
    for (;;) {
        const auto strange = std::ranges::find_if(name, IsStrange);
        const auto length = static_cast<size_t>(strange - name.begin());
        bytes += ToUtf8(name.substr(0, length));
        if (length == name.size())
            return bytes;
        bytes += static_cast<char>(*strange - first_strange + 0x80);
        name.remove_prefix(length + 1);
    }
}

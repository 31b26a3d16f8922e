#include "foundation/encodings/ascii85.h"

#include <cstdint>

int DecodeAscii85(std::string_view digits, std::string& bytes)
{
    bytes.clear();
    if (digits.size() > 0xFFFFFF)
        return ascii85_too_long;
    while (!digits.empty()) {
        if (digits[0] == 'z') {
            bytes.append(4, '\0');
            digits.remove_prefix(1);
            continue;
        }
        std::string_view group = digits.substr(0, 5);
        uint64_t value = 0;
        for (size_t i = 0; i < 5; i++) {
            char digit = i < group.size() ? group[i] : 'u';
            if (digit < '!' || digit > 'u')
                return ascii85_no_digit;
            value = value * 85 + (digit - '!');
        }
        if (value > UINT32_MAX)
            return ascii85_group_too_large;
        for (size_t i = 0; i + 1 < group.size(); i++)
            bytes += static_cast<char>(value >> (24 - 8 * i));
        digits.remove_prefix(group.size());
    }
    return static_cast<int>(bytes.size());
}

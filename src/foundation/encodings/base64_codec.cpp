#include "foundation/encodings/base64_codec.h"

#include <array>
#include <cstdint>

namespace {

constexpr std::string_view digits = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
constexpr uint8_t no_digit = 64;

constexpr std::array<uint8_t, 128> digit_values = [] {
    std::array<uint8_t, 128> values = {};
    values.fill(no_digit);
    for (size_t i = 0; i < digits.size(); i++)
        values[digits[i]] = static_cast<uint8_t>(i);
    return values;
}();

template<class Character>
std::string DecodeText(std::basic_string_view<Character> text)
{
    std::string bytes;
    bytes.reserve(text.size() / 4 * 3 + 2);
    uint32_t group = 0;
    int count = 0;
    for (Character character : text) {
        if (character == '=')
            break;
        auto code = static_cast<uint32_t>(character);
        uint8_t value = code < digit_values.size() ? digit_values[code] : no_digit;
        if (value == no_digit)
            continue;
        group = group << 6 | value;
        if (++count < 4)
            continue;
        const char three[] = {static_cast<char>(group >> 16), static_cast<char>(group >> 8), static_cast<char>(group)};
        bytes.append(three, 3);
        count = 0;
    }
    if (count >= 2)
        bytes += static_cast<char>(group >> (count * 6 - 8));
    if (count == 3)
        bytes += static_cast<char>(group >> 2);
    return bytes;
}

} // namespace

std::string CVX_Base64Codec::Encode(std::string_view bytes)
{
    std::string text;
    text.reserve((bytes.size() + 2) / 3 * 4);
    for (size_t i = 0; i < bytes.size(); i += 3) {
        auto byte = [&](size_t index) { return index < bytes.size() ? static_cast<uint8_t>(bytes[index]) : 0u; };
        uint32_t group = byte(i) << 16 | byte(i + 1) << 8 | byte(i + 2);
        const char four[] = {digits[group >> 18], digits[group >> 12 & 63],
                             i + 1 < bytes.size() ? digits[group >> 6 & 63] : '=',
                             i + 2 < bytes.size() ? digits[group & 63] : '='};
        text.append(four, 4);
    }
    return text;
}

std::string CVX_Base64Codec::Decode(std::string_view text)
{
    return DecodeText(text);
}

std::string CVX_Base64Codec::DecodeWide(std::wstring_view text)
{
    return DecodeText(text);
}

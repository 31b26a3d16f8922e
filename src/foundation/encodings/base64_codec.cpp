#include "foundation/encodings/base64_codec.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <type_traits>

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

// Twelve bits at once: documents hold photographs.
constexpr std::array<std::array<char, 2>, 4096> digit_pairs = [] {
    std::array<std::array<char, 2>, 4096> pairs = {};
    for (size_t i = 0; i < pairs.size(); i++)
        pairs[i] = {digits[i >> 6], digits[i & 63]};
    return pairs;
}();

// The whole groups that the text begins with. How many digits they had.
size_t DecodeGroups(std::string_view text, std::string& bytes)
{
    bytes.resize(text.size() / 4 * 3);
    char* to = bytes.data();
    size_t at = 0;
    for (; text.size() - at >= 4; at += 4) {
        uint32_t group = 0, all = 0;
        for (size_t i = 0; i < 4; i++) {
            const auto code = static_cast<uint8_t>(text[at + i]);
            const uint32_t value = code < digit_values.size() ? digit_values[code] : no_digit;
            group = group << 6 | value;
            all |= value;
        }
        if (all & no_digit)
            break;
        *to++ = static_cast<char>(group >> 16);
        *to++ = static_cast<char>(group >> 8);
        *to++ = static_cast<char>(group);
    }
    bytes.resize(to - bytes.data());
    return at;
}

template<class Character>
std::string DecodeText(std::basic_string_view<Character> text)
{
    std::string bytes;
    if constexpr (std::is_same_v<Character, char>)
        text.remove_prefix(DecodeGroups(text, bytes));
    bytes.reserve(bytes.size() + text.size() / 4 * 3 + 2);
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
    std::string text((bytes.size() + 2) / 3 * 4, '=');
    char* to = text.data();
    for (; bytes.size() >= 3; bytes.remove_prefix(3)) {
        const auto byte = [&](size_t index) { return static_cast<uint8_t>(bytes[index]); };
        const uint32_t group = byte(0) << 16 | byte(1) << 8 | byte(2);
        to = std::ranges::copy(digit_pairs[group >> 12], to).out;
        to = std::ranges::copy(digit_pairs[group & 4095], to).out;
    }
    if (bytes.empty())
        return text;
    const uint32_t group =
        static_cast<uint8_t>(bytes[0]) << 16 | (bytes.size() > 1 ? static_cast<uint8_t>(bytes[1]) << 8 : 0);
    to = std::ranges::copy(digit_pairs[group >> 12], to).out;
    if (bytes.size() > 1)
        *to = digits[group >> 6 & 63];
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

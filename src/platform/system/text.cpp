/*
 * Converts between wide text and UTF-8, UTF-16 and code page 1252, reads numbers, and compares
 * text without regard to case. FromUtf8 and IsUtf8 share one decoder, NextUtf8, and so agree on
 * what is faulty. Conversions replace what they can't represent and go on, while ParseNumber
 * refuses the whole text. Nothing here depends on the language that the user has set.
 */
#include "platform/system/text.h"

#include <algorithm>
#include <charconv>
#include <clocale>
#include <cmath>
#include <cwctype>

namespace {

constexpr wchar_t replacement = 0xFFFD;

// Characters of code page 1252 from 0x80 to 0x9F. Five have no character and stand for themselves.
constexpr wchar_t ansi_upper[32] = {
    0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
    0x2039, 0x0152, 0x008D, 0x017D, 0x008F, 0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178,
};

bool IsCharacter(uint32_t code)
{
    return code <= 0x10FFFF && (code < 0xD800 || code > 0xDFFF);
}

// The character that begins at `position`, which moves behind it; nothing for a faulty byte, which is passed over.
std::optional<wchar_t> NextUtf8(std::string_view bytes, size_t& position)
{
    auto first = static_cast<unsigned char>(bytes[position++]);
    if (first < 0x80)
        return first;
    int following = first >= 0xF0 ? 3 : first >= 0xE0 ? 2 : 1;
    // Below 0xC2 lie continuation bytes and starts of needlessly long forms; above 0xF4 nothing is
    // Unicode. On failure only the first byte is used up, so the next ones are tried as starts: E2
    // 82 41 gives two faults and then "A".
    if (first < 0xC2 || first > 0xF4 || position + following > bytes.size())
        return std::nullopt;
    // Keeps the payload bits of the first byte: for E2 82 AC the mask is 0x0F, and 2, then 0x82,
    // then 0x20AC builds up.
    uint32_t code = first & (0x3F >> following);
    for (int i = 0; i < following; i++) {
        auto next = static_cast<unsigned char>(bytes[position + i]);
        if ((next & 0xC0) != 0x80)
            return std::nullopt;
        code = code << 6 | (next & 0x3F);
    }
    constexpr uint32_t smallest[] = {0, 0x80, 0x800, 0x10000};
    // Refuses characters written with more bytes than they need, such as E0 80 AF for "/", and
    // surrogates.
    if (code < smallest[following] || !IsCharacter(code))
        return std::nullopt;
    position += following;
    return static_cast<wchar_t>(code);
}

// The wide classification functions know only the letters of the current language, so they are asked about UTF-8.
locale_t UnicodeLocale()
{
    static const locale_t unicode = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    return unicode;
}

} // namespace

std::string ToUtf8(std::wstring_view text)
{
    std::string bytes;
    bytes.reserve(text.size());
    for (wchar_t character : text) {
        auto code = static_cast<uint32_t>(character);
        if (!IsCharacter(code))
            code = replacement;
        if (code < 0x80) {
            bytes += static_cast<char>(code);
            continue;
        }
        int following = code < 0x800 ? 1 : code < 0x10000 ? 2 : 3;
        constexpr unsigned char marks[] = {0, 0xC0, 0xE0, 0xF0};
        // The shift takes the bits that the following bytes don't carry: 0x20AC with two following
        // gives E2, then 82 and AC.
        bytes += static_cast<char>(marks[following] | code >> 6 * following);
        while (following-- > 0)
            bytes += static_cast<char>(0x80 | (code >> 6 * following & 0x3F));
    }
    return bytes;
}

std::wstring FromUtf8(std::string_view bytes)
{
    std::wstring text;
    text.reserve(bytes.size());
    for (size_t position = 0; position < bytes.size();)
        text += NextUtf8(bytes, position).value_or(replacement);
    return text;
}

bool IsUtf8(std::string_view bytes)
{
    for (size_t position = 0; position < bytes.size();) {
        if (!NextUtf8(bytes, position))
            return false;
    }
    return true;
}

std::wstring FromAnsi(std::string_view bytes)
{
    std::wstring text;
    text.reserve(bytes.size());
    for (unsigned char byte : bytes)
        text += byte >= 0x80 && byte <= 0x9F ? ansi_upper[byte - 0x80] : static_cast<wchar_t>(byte);
    return text;
}

std::wstring FromUtf8OrAnsi(std::string_view bytes)
{
    // Text in code page 1252 with letters beyond ASCII is seldom valid UTF-8: a lone E9 before a
    // blank fails the test and is read as "é". Pure ASCII is the same in both.
    return IsUtf8(bytes) ? FromUtf8(bytes) : FromAnsi(bytes);
}

std::string ToUtf16(std::wstring_view text)
{
    std::string bytes;
    bytes.reserve(text.size() * 2);
    auto add = [&](uint32_t unit) {
        bytes += static_cast<char>(unit & 0xFF);
        bytes += static_cast<char>(unit >> 8);
    };
    for (wchar_t character : text) {
        auto code = static_cast<uint32_t>(character);
        if (!IsCharacter(code))
            code = replacement;
        if (code < 0x10000) {
            add(code);
        } else {
            // A pair carries 20 bits, ten in each half: 0x1F600 less 0x10000 is 0xF600, which
            // gives D83D and DE00.
            add(0xD800 + ((code - 0x10000) >> 10));
            add(0xDC00 + ((code - 0x10000) & 0x3FF));
        }
    }
    return bytes;
}

std::wstring FromUtf16(std::string_view bytes)
{
    std::wstring text;
    text.reserve(bytes.size() / 2);
    auto unit_at = [&](size_t i) -> uint32_t {
        return static_cast<unsigned char>(bytes[i]) | static_cast<unsigned char>(bytes[i + 1]) << 8;
    };
    for (size_t i = 0; i + 1 < bytes.size(); i += 2) {
        uint32_t code = unit_at(i);
        // A high half without a low one behind it becomes U+FFFD, and the unit after it is read by
        // itself in the next round. An odd last byte is dropped.
        if (code >= 0xD800 && code < 0xDC00 && i + 3 < bytes.size()) {
            uint32_t low = unit_at(i + 2);
            if (low >= 0xDC00 && low < 0xE000) {
                code = 0x10000 + ((code - 0xD800) << 10) + (low - 0xDC00);
                i += 2;
            }
        }
        text += IsCharacter(code) ? static_cast<wchar_t>(code) : replacement;
    }
    return text;
}

std::optional<double> ParseNumber(std::string_view text)
{
    constexpr std::string_view blanks = " \t\r\n\f\v";
    size_t start = text.find_first_not_of(blanks);
    if (start == std::string_view::npos)
        return std::nullopt;
    text = text.substr(start, text.find_last_not_of(blanks) + 1 - start);
    // from_chars takes no plus sign. "+-5" keeps its plus and is therefore refused.
    if (text.front() == '+' && text.size() > 1 && text[1] != '-')
        text.remove_prefix(1);
    double value = 0;
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    // The number must fill the whole text: with "1,5" reading stops at the comma, so there is no
    // result.
    if (end != text.data() + text.size())
        return std::nullopt;
    // Too small to be told from 0 is 0; too large is no number.
    if (error == std::errc::result_out_of_range && !(text.find("e-") == text.npos && text.find("E-") == text.npos))
        return 0.0;
    // from_chars also accepts "inf" and "nan", which are refused here.
    if (error != std::errc() || !std::isfinite(value))
        return std::nullopt;
    return value;
}

std::optional<double> ParseNumber(std::wstring_view text)
{
    // Merely cutting characters to a byte would turn U+0131 into the digit "1"; the question mark
    // makes the parser stop instead.
    std::string plain(text.size(), '\0');
    // Whatever is not ASCII belongs to no number.
    std::transform(text.begin(), text.end(), plain.begin(),
                   [](wchar_t c) { return c > 0 && c < 0x80 ? static_cast<char>(c) : '?'; });
    return ParseNumber(std::string_view(plain));
}

wchar_t ToLower(wchar_t letter)
{
    return static_cast<wchar_t>(towlower_l(static_cast<wint_t>(letter), UnicodeLocale()));
}

wchar_t ToUpper(wchar_t letter)
{
    return static_cast<wchar_t>(towupper_l(static_cast<wint_t>(letter), UnicodeLocale()));
}

bool EqualsIgnoreCase(std::wstring_view a, std::wstring_view b)
{
    // Lengths must match, and letters are compared one by one, so "ß" does not equal "ss".
    return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                      [](wchar_t x, wchar_t y) { return x == y || ToLower(x) == ToLower(y); });
}

int CompareIgnoreCase(std::wstring_view a, std::wstring_view b)
{
    // Orders by the code of the lower-case letter, not by the alphabet of a language. If one text
    // begins the other, the shorter comes first.
    for (size_t i = 0; i < std::min(a.size(), b.size()); ++i)
        if (int order = ToLower(a[i]) - ToLower(b[i]); order != 0)
            return order;
    return a.size() < b.size() ? -1 : a.size() > b.size();
}

bool StartsWithIgnoreCase(std::wstring_view text, std::wstring_view start)
{
    return text.size() >= start.size() && EqualsIgnoreCase(text.substr(0, start.size()), start);
}

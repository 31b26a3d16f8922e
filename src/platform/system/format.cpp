/*
 * Writes printf-like formats into wide text, where the format need not match its values. Build
 * scans the format once, reads each directive into a Directive and hands it to Write with the next
 * argument. Write chooses text, character, integer or decimal output by the letter and by the kind
 * that the value carries; Digits and Decimals give the magnitude, and Padded joins sign, digits
 * and padding. Arguments are used up from left to right, also by a star for width or precision.
 */
#include "platform/system/format.h"

#include "platform/system/text.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace formatting {

namespace {

constexpr int widest = 4096; // formats come from translations: "%999999999d" must not fill the memory

struct Directive {
    bool left = false, plus = false, blank = false, alternate = false, zeros = false;
    int width = 0;
    // -1 means not given: decimals then use 6, texts stay whole and the 0 flag works for integers.
    int precision = -1;
    wchar_t letter = 0;
};

// Fits only ASCII, such as digits, since each byte becomes one wide character.
std::wstring Widen(std::string_view plain)
{
    return std::wstring(plain.begin(), plain.end());
}

int64_t AsInteger(const Argument& value)
{
    if (value.kind != Argument::Kind::Number)
        return value.integer;
    // Casting a double beyond the range of int64_t is undefined. 2^63 is about 9.22e18, so this
    // limit stays just inside; NaN can't be clamped and gives 0.
    constexpr double limit = 9.2e18;
    return std::isnan(value.number) ? 0 : static_cast<int64_t>(std::clamp(value.number, -limit, limit));
}

double AsNumber(const Argument& value)
{
    if (value.kind == Argument::Kind::Number)
        return value.number;
    // The bits are read as uint64_t first, or unsigned values from 2^63 on would come out
    // negative.
    return value.kind == Argument::Kind::Unsigned ? static_cast<double>(static_cast<uint64_t>(value.integer))
                                                  : static_cast<double>(value.integer);
}

std::string Digits(const Directive& directive, const Argument& value, bool& negative)
{
    int64_t integer = AsInteger(value);
    auto bits = static_cast<uint64_t>(integer);
    bool with_sign = directive.letter == L'd' || directive.letter == L'i';
    negative = with_sign && integer < 0 && value.kind != Argument::Kind::Unsigned;
    // Subtracting in uint64_t also works for the smallest int64_t, whose magnitude no int64_t can
    // hold. For unsigned letters, bits above the value's own size are cut: an int of -1 gives
    // eight f for %x, not sixteen.
    if (negative)
        bits = 0 - bits;
    else if (!with_sign && value.size < 8)
        bits &= (uint64_t{1} << 8 * value.size) - 1;

    int base = directive.letter == L'x' || directive.letter == L'X' ? 16 : directive.letter == L'o' ? 8 : 10;
    // The longest case, 64 bits in octal, takes 22 digits.
    char buffer[32];
    auto end = std::to_chars(buffer, buffer + sizeof buffer, bits, base).ptr;
    std::string digits(buffer, end);
    if (directive.precision == 0 && bits == 0)
        digits.clear();
    // Precision is the least number of digits: %.3d of 5 gives 005, and of -5 gives -005, as the
    // sign is added later.
    if (static_cast<int>(digits.size()) < directive.precision)
        digits.insert(0, directive.precision - digits.size(), '0');
    if (directive.alternate && base == 16 && bits != 0)
        digits.insert(0, "0x");
    if (directive.letter == L'X')
        std::transform(digits.begin(), digits.end(), digits.begin(), [](char c) { return c >= 'a' ? c - 32 : c; });
    return digits;
}

std::string Decimals(const Directive& directive, double number, bool& negative)
{
    // signbit also catches -0.0, which a comparison with 0 would miss.
    negative = std::signbit(number) && !std::isnan(number);
    number = std::fabs(number);
    wchar_t letter = ToLower(directive.letter);
    auto style = letter == L'f'   ? std::chars_format::fixed
                 : letter == L'e' ? std::chars_format::scientific
                                  : std::chars_format::general;
    int precision = directive.precision < 0 ? 6 : directive.precision;
    // Fixed style needs up to 309 digits before the point, besides the point and the precision, so
    // 400 more are enough for the largest double.
    std::string buffer(precision + 400, '\0');
    auto end = std::to_chars(buffer.data(), buffer.data() + buffer.size(), number, style, precision).ptr;
    buffer.resize(end - buffer.data());
    if (directive.letter == L'E' || directive.letter == L'G')
        std::replace(buffer.begin(), buffer.end(), 'e', 'E');
    return buffer;
}

std::wstring Padded(const Directive& directive, std::wstring sign, std::wstring body, bool zeros_allowed)
{
    // Zeros go between sign and digits, blanks before the sign: width 6 turns -42 into -00042, or
    // into three blanks and -42.
    int missing = directive.width - static_cast<int>(sign.size() + body.size());
    if (missing <= 0)
        return sign + body;
    if (directive.left)
        return sign + body + std::wstring(missing, L' ');
    if (directive.zeros && zeros_allowed)
        return sign + std::wstring(missing, L'0') + body;
    return std::wstring(missing, L' ') + sign + body;
}

std::wstring Write(Directive directive, const Argument& value)
{
    if (directive.letter == L'c' && value.kind != Argument::Kind::Text) {
        auto character = static_cast<wchar_t>(AsInteger(value));
        return Padded(directive, L"", character ? std::wstring(1, character) : L"", false);
    }
    // Text is written as text whatever the letter is, but precision cuts it only for s.
    if (value.kind == Argument::Kind::Text) {
        size_t length = value.text.size();
        if (directive.letter == L's' && directive.precision >= 0)
            length = std::min<size_t>(length, directive.precision);
        return Padded(directive, L"", value.text.substr(0, length), false);
    }
    if (directive.letter == L's') { // a number where text is asked
        // The precision was meant to cut a text. If it were kept, %.2s of 1234.0 would give
        // 1.2e+03.
        directive.precision = -1;
        directive.letter = value.kind == Argument::Kind::Number     ? L'g'
                           : value.kind == Argument::Kind::Unsigned ? L'u'
                                                                    : L'd';
    }
    bool negative = false;
    bool decimals = std::wstring_view(L"fFeEgG").find(directive.letter) != std::wstring_view::npos;
    std::string digits = decimals ? Decimals(directive, AsNumber(value), negative) : Digits(directive, value, negative);
    bool with_sign = decimals || directive.letter == L'd' || directive.letter == L'i';
    std::wstring sign = negative                       ? L"-"
                        : with_sign && directive.plus  ? L"+"
                        : with_sign && directive.blank ? L" "
                                                       : L"";
    // An integer with a precision ignores the 0 flag, as in C: %06.3d of 5 gives three blanks and
    // 005.
    return Padded(directive, sign, Widen(digits), decimals || directive.precision < 0);
}

} // namespace

Argument::Argument(const char* utf8) : kind(Kind::Text), text(utf8 ? FromUtf8(utf8) : L"(null)") {}
Argument::Argument(const std::string& utf8) : kind(Kind::Text), text(FromUtf8(utf8)) {}

std::wstring Build(std::wstring_view format, const Argument* arguments, size_t count)
{
    std::wstring result;
    size_t next = 0;
    size_t i = 0;
    // Past the end this gives 0, which is no flag, digit or letter, so the scans below stop there
    // by themselves.
    auto at = [&](size_t position) { return position < format.size() ? format[position] : L'\0'; };
    auto read_count = [&]() {
        if (at(i) == L'*') {
            i++;
            // A negative width from an argument means left alignment, a negative precision none
            // given.
            return next < count ? static_cast<int>(std::clamp<int64_t>(AsInteger(arguments[next++]), -widest, widest))
                                : 0;
        }
        int value = 0;
        // The cap at each digit keeps value * 10 from overflowing, however many digits follow.
        for (; at(i) >= L'0' && at(i) <= L'9'; i++)
            value = std::min(widest, value * 10 + static_cast<int>(at(i) - L'0'));
        return value;
    };

    while (i < format.size()) {
        if (format[i] != L'%') {
            result += format[i++];
            continue;
        }
        size_t start = i++;
        if (at(i) == L'%') {
            result += L'%';
            i++;
            continue;
        }
        Directive directive;
        for (bool flag = true; flag;) {
            switch (at(i)) {
            case L'-': directive.left = true; break;
            case L'+': directive.plus = true; break;
            case L' ': directive.blank = true; break;
            case L'#': directive.alternate = true; break;
            case L'0': directive.zeros = true; break;
            default: flag = false;
            }
            i += flag;
        }
        directive.width = read_count();
        if (directive.width < 0) {
            directive.left = true;
            directive.width = -directive.width;
        }
        if (at(i) == L'.') {
            i++;
            directive.precision = read_count();
        }
        if (format.substr(i, 3) == L"I64" || format.substr(i, 3) == L"I32")
            i += 3;
        while (at(i) && std::wstring_view(L"hlLqjztw").find(at(i)) != std::wstring_view::npos)
            i++;
        wchar_t letter = at(i);
        if (letter == L'S')
            letter = L's';
        if (letter == L'p')
            letter = L'x';
        // Also taken when the format ends inside a directive: a text such as 100% keeps its sign.
        if (!letter || std::wstring_view(L"diuxXocsfFeEgG").find(letter) == std::wstring_view::npos) {
            result += format.substr(start, 1); // not a directive: the text as it stands
            i = start + 1;
            continue;
        }
        i++;
        directive.letter = letter;
        if (next < count)
            result += Write(directive, arguments[next++]);
    }
    return result;
}

} // namespace formatting

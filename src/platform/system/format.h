// The one formatter of the program.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>

namespace formatting {

// One value, with the type that it had.
struct Argument {
    enum class Kind { Integer, Unsigned, Number, Text } kind = Kind::Integer;
    int64_t integer = 0; // also the bits of an unsigned value
    unsigned size = 4;   // bytes of the integer's type, for %x and %u of negative values
    double number = 0;
    std::wstring text;

    template<class T>
    requires std::is_integral_v<T> || std::is_enum_v<T> Argument(T value)
        : kind(std::is_unsigned_v<T> ? Kind::Unsigned : Kind::Integer), integer(static_cast<int64_t>(value)),
          size(sizeof(T))
    {
    }
    Argument(double value) : kind(Kind::Number), number(value) {}
    Argument(const wchar_t* value) : kind(Kind::Text), text(value ? value : L"(null)") {}
    Argument(std::wstring_view value) : kind(Kind::Text), text(value) {}
    Argument(const std::wstring& value) : kind(Kind::Text), text(value) {}
    Argument(const char* utf8);
    Argument(const std::string& utf8);
};

std::wstring Build(std::wstring_view format, const Argument* arguments, size_t count);

} // namespace formatting

// Directives as in C, but `%s` takes wide text and numbers never depend on the user's language. `%e` and `%g` write
// at least two digits of exponent. Sizes ("ll", "I64", "h") are accepted and need not match: each value knows its type.
// A directive without a fitting value is harmless: a number where text is asked is written as a number, a missing
// value as nothing.
template<class... Arguments>
std::wstring Format(std::wstring_view format, const Arguments&... arguments)
{
    if constexpr (sizeof...(arguments) == 0) {
        return formatting::Build(format, nullptr, 0);
    } else {
        const formatting::Argument list[] = {formatting::Argument(arguments)...};
        return formatting::Build(format, list, sizeof...(arguments));
    }
}

// Texts inside the program are wide, one character each; bytes that enter or leave it are converted here.
#pragma once

#include <optional>
#include <string>
#include <string_view>

// UTF-8. Faulty bytes become U+FFFD, characters that Unicode does not have as well.
std::string ToUtf8(std::wstring_view text);
std::wstring FromUtf8(std::string_view bytes);
bool IsUtf8(std::string_view bytes);

// Code page 1252, whatever the user's language is.
std::wstring FromAnsi(std::string_view bytes);

// Bytes of unknown origin: UTF-8 when they are valid UTF-8, else code page 1252.
std::wstring FromUtf8OrAnsi(std::string_view bytes);

// UTF-16, lowest byte first, without a mark at the start.
std::string ToUtf16(std::wstring_view text);
std::wstring FromUtf16(std::string_view bytes);

// Numbers as files and machines write them: a point, no grouping, whatever the user's language is.
// Blanks around the number are allowed, anything else is not; neither is a value that is not finite.
std::optional<double> ParseNumber(std::wstring_view text);
std::optional<double> ParseNumber(std::string_view text);

// Letter case of all of Unicode, whatever the user's language is.
wchar_t ToLower(wchar_t letter);
wchar_t ToUpper(wchar_t letter);
bool EqualsIgnoreCase(std::wstring_view a, std::wstring_view b);
int CompareIgnoreCase(std::wstring_view a, std::wstring_view b); // below 0 when `a` comes first
bool StartsWithIgnoreCase(std::wstring_view text, std::wstring_view start);

inline bool IsLessIgnoringCase(std::wstring_view a, std::wstring_view b)
{
    return CompareIgnoreCase(a, b) < 0;
}

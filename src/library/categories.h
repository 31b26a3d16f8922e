// The categories of designs and projects. They are stored by name, and the same in every language.
#pragma once

#include <span>
#include <string_view>

inline constexpr std::wstring_view MiscellaneousCategory = L"Miscellaneous";

std::span<const std::wstring_view> GetContentCategories(); // the first is the prompt "<Select a Category>"
int FindContentCategory(std::wstring_view name);           // its index; that of the prompt when there is none

// File names are bytes, and those of old sticks and archives are often no UTF-8. Such bytes become characters that no
// text has, so that the file is found again; shown, they are signs for what can't be read.
#pragma once

#include <string>
#include <string_view>

std::wstring FromFileBytes(std::string_view name);
std::string ToFileBytes(std::wstring_view name); // the same bytes

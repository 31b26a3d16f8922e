#pragma once

#include <string>
#include <string_view>

// Some programs write an accent behind its letter; fonts have them in one.
std::wstring ComposeLetters(std::wstring_view text);

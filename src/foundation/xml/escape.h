// What stands for a character in XML and HTML.
#pragma once

#include <string>
#include <string_view>

// "&amp;", "&lt;", "&gt;", "&quot;" or "&apos;"; empty for characters that stand for themselves.
std::string_view EntityOf(char character);
void AppendReference(std::string& markup, wchar_t character); // as "&#xe9;"

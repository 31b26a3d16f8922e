// Texts as XML and HTML write them.
#pragma once

#include <string>
#include <string_view>

// "&amp;", "&lt;", "&gt;", "&quot;" or "&apos;"; empty for characters that stand for themselves.
std::string_view EntityOf(char character);
void AppendReference(std::string& markup, wchar_t character); // as "&#xe9;"

// A whole text. White space that a reader would change where the text goes to is named in `references` and written so.
// What no XML file may hold, such as control characters, is left out: a single one makes the whole file unreadable.
void AppendEscaped(std::string& markup, std::string_view utf8, std::string_view references);

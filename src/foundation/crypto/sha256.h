#pragma once

#include <string>
#include <string_view>

std::string Sha256Digest(std::string_view bytes); // 32 bytes

// 64 digits, the letters in upper case.
std::string Sha256HexString(std::string_view text);
std::string Sha256HexWide(std::wstring_view text); // of the text in UTF-8

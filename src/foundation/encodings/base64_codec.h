// Base64 as documents, accounts and sealed buffers use it: no line breaks, "=" at the end.
#pragma once

#include <string>
#include <string_view>

struct CVX_Base64Codec {
    static std::string Encode(std::string_view bytes);

    // Passes over everything that is no digit, such as line breaks, and stops at the first "=".
    static std::string Decode(std::string_view text);
    static std::string DecodeWide(std::wstring_view text);
};

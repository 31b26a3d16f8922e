// The ASCII85 digits of PostScript and PDF streams, without their delimiters and white space.
#pragma once

#include <string>
#include <string_view>

enum Ascii85Error {
    ascii85_group_too_large = -252, // past 32 bits
    ascii85_no_digit = -253,        // something else than "!" to "u", or "z" inside a group
    ascii85_too_long = -254,        // more than 16,777,215 digits
};

// The number of bytes, or an error; the bytes are then those of the groups before it.
int DecodeAscii85(std::string_view digits, std::string& bytes);

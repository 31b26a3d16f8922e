// How the lines of a justified text get one width.
#pragma once

#include <cstdint>

enum class JustifyBy : int32_t { LettersAndWords = 0, Words = 1, LetterWidth = 2, LetterSize = 3 };
enum class JustifyTo : int32_t { Width = 0, LongestLine = 1 };
enum class LastLine : int32_t { Justified = 0, Left = 1, Center = 2, Right = 3 };

struct CVX_VornTextJustification {
    JustifyBy adjust = JustifyBy::Words;
    JustifyTo width_kind = JustifyTo::LongestLine;
    LastLine last_line = LastLine::Justified;
    double width = 1; // in inches

    friend bool operator==(const CVX_VornTextJustification&, const CVX_VornTextJustification&) = default;
};

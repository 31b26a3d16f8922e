// The codes of texts and letters. Their numbers stand in files.
#pragma once

#include <cstdint>

enum class TextLayout : int32_t { Horizontal = 0, Vertical = 1, OnPath = 2, Arched = 3 };

enum class LineAlignment : int32_t { Left = 0, Center = 1, Right = 2, Justified = 3 };

// What the size of a letter measures
enum class TextSizing : int32_t {
    Em = 0,                  // the height of the em, as everywhere
    CapitalHeight = 1,       // the height of a capital; the width stays that of the em
    CapitalProportional = 2, // the same, in proportion
};

// Where an arched text runs along its circle. The last two come from documents and are laid out like the first two.
enum class ArchPlacement : int32_t { Outside = 0, Inside = 1, OutsideTop = 2, InsideTop = 3 };

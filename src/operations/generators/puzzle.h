// The cut lines of a jigsaw puzzle, another each time.
#pragma once

#include "document/effects/refitting.h"

// Lengths are in user units.
struct CVX_PuzzleSettings {
    double width = 1, height = 1;
    double corner_radius = 0;
    int32_t rows = 2, columns = 2;
    double variance = 10;                         // the dialog's; it doesn't change the result
    double column_jitter = 0.5, row_jitter = 0.5; // how far lines may stray, in tenths of a piece
};

// One shape at the origin: the border, then the lines between the columns and between the rows. None for sizes that
// can't be, and for more pieces than anybody can use.
ShapePtr GeneratePuzzle(const CVX_PuzzleSettings& settings);

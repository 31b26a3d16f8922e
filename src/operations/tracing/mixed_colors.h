#pragma once

class CVX_Image;

inline constexpr int MostMixedColors = 16; // with more, true colors lie between others, and all stay

// Where two colors of a scan or a JPEG file meet, pixels have mixed ones, which as layers would be hairlines around all
// shapes. They go to the color that they have more of, and leave the palette. `picture` was reduced to few colors from
// the original. Photographs stay as they are.
void MergeMixedColors(const CVX_Image& original, CVX_Image& picture);

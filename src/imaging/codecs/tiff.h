// TIFF files.
#pragma once

#include "imaging/image.h"

struct DecodedTiff {
    int width = 0, height = 0;
    PixelBuffer pixels; // red, green, blue, alpha; the colors not multiplied with it
    float resolution_x = 0, resolution_y = 0;
    int resolution_unit = 1; // 2: inch, 3: centimeter
};

// False unless the whole picture can be read.
bool DecodeTiff(const CVX_FilePath& path, DecodedTiff& image);

// Uncompressed, 24 or 32 bits.
bool WriteTiffFile(const CVX_Image& image, int dpi, const CVX_FilePath& path);

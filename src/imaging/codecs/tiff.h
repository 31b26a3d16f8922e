// TIFF files.
#pragma once

#include "imaging/image.h"

struct DecodedTiff {
    int width = 0, height = 0;
    PixelBuffer pixels; // red, green, blue, alpha; the colors not multiplied with it
    float resolution_x = 0, resolution_y = 0;
    int resolution_unit = 1; // 2: inch, 3: centimeter
    int orientation = 1;     // of the rows, as in codecs/exif.h
};

// False unless the whole picture can be read.
bool DecodeTiff(const CVX_FilePath& path, DecodedTiff& image);

// How a page was packed for fax machines
struct FaxPage {
    int columns = 1728, rows = 0; // as many as there are, when it's 0
    int kind = 0;                 // below 0: group 4; above: group 3 with lines that refer to each other
    bool is_black_1 = false, aligns_rows = false;
};

// Rows of bits; nothing when not even the first can be read.
std::string DecodeFaxPage(std::string_view data, const FaxPage& page);

// Uncompressed, 24 or 32 bits.
bool WriteTiffFile(const CVX_Image& image, int dpi, const CVX_FilePath& path);

// PNG data to plain pixels, for the picture class and the reader, which treat transparency differently.
#pragma once

#include "imaging/image.h"

#include <string_view>

struct DecodedPng {
    int width = 0, height = 0;
    int full_width = 0, full_height = 0; // in the file
    int channels = 0;                    // 3: red, green, blue; 4: also alpha, the colors not multiplied with it
    PixelBuffer pixels;                  // packed rows
    int dpi_x = 72, dpi_y = 72;
    int color_type = 0; // of the pixels here, the others as in the file
    int interlace_type = 0, compression_type = 0, filter_type = 0;
    int orientation = 1; // of the rows, as in codecs/exif.h
};

// False unless the data is a whole PNG file.
bool DecodePng(std::string_view data, DecodedPng& image);
// Without holding the whole file in memory, nor all pixels of a picture whose longer side has many more than are
// enough. 0 asks for the picture as it is.
bool DecodePngFile(std::wstring_view path, DecodedPng& image, int enough = 0);

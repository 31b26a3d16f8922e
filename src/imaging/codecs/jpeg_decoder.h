// JPEG data to plain pixels, for the picture class and the reader.
#pragma once

#include "imaging/pixel_buffer.h"

#include <string_view>

class CVX_FilePath;

struct DecodedJpeg {
    int width = 0, height = 0;
    int full_width = 0, full_height = 0; // in the file
    PixelBuffer pixels;                  // red, green, blue
    bool from_cmyk = false;              // through the file's color profile when it has a usable one
    int density_unit = 0;                // 0: unknown, 1: dots per inch, 2: per centimeter
    int density_x = 0, density_y = 0;
    int error_code = 0; // the library's number of the error that ended the decoding
};

// A file that ends early gives the part that is there. With `enough`, a picture whose longer side has many more pixels
// is read at down to an eighth of its size.
bool DecodeJpeg(std::string_view data, DecodedJpeg& image, int enough = 0);

// Whether a file begins like a JPEG file, up to its first line of pixels.
bool HasJpegHeader(const CVX_FilePath& path);

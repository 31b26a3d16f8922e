// GIF files.
#pragma once

#include "imaging/image.h"

#include <string_view>

enum class GifError {
    None = 0,
    NotOpened = 1,
    CutOff = 2,
    Malformed = 3,
    NoMemory = 4,
    Refused = 5, // a frame outside the screen, no color table
};

// All frames drawn over each other, to 32 bits with straight colors. On failure the picture stays as it was.
GifError DecodeGif(std::string_view data, CVX_Image& image);

// Whether the file begins with a GIF header, up to its colors.
bool CheckGifFile(const CVX_FilePath& path);

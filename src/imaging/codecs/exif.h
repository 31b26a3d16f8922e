// What cameras write into picture files.
#pragma once

#include "platform/system/rect.h"

#include <optional>
#include <string_view>

class CVX_Image;

// Dots per inch, each way at least 1; nothing unless both are there.
std::optional<SIZE> ReadJpegExif(std::string_view jpeg);

// A camera stores the rows of its sensor, and notes how it was held: 1 is upright, up to 8 are turned or mirrored.
int ReadOrientation(std::string_view file);            // of JPEG and PNG data
int ReadExifOrientation(std::string_view exif);        // of what a PNG file keeps apart
bool TurnUpright(CVX_Image& picture, int orientation); // with its resolution; false without the memory

// What cameras write into JPEG files.
#pragma once

#include "platform/system/rect.h"

#include <optional>
#include <string_view>

class CVX_Image;

// Dots per inch, each way at least 1; nothing unless both are there.
std::optional<SIZE> ReadJpegExif(std::string_view jpeg);

// A camera stores the rows of its sensor, and notes how it was held.
bool IsJpegUpright(std::string_view jpeg);
bool TurnUpright(CVX_Image& picture, std::string_view jpeg); // with its resolution; false without the memory

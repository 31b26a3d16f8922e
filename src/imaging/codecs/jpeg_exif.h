// What cameras write into JPEG files.
#pragma once

#include "platform/rect.h"

#include <optional>
#include <string_view>

// Dots per inch, each way at least 1; nothing unless both are there.
std::optional<SIZE> ReadJpegExif(std::string_view jpeg);

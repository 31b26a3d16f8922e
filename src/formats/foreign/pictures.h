// The plain pixels that GSD and WPC files hold.
#pragma once

#include "imaging/image.h"

#include <string_view>

bool MakeWhitePicture(CVX_Image& picture, uint32_t width, uint32_t height); // of 24 bits
// From pixels that begin with blue, green and red; as many as both have
void SetRow(CVX_Image& picture, int y, std::string_view pixels, size_t bytes_each = 3);

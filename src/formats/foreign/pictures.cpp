/*
 * Fills 24-bit pictures from raw rows, on white, so that pixels a file lacks stay white.
 */
#include "formats/foreign/pictures.h"

#include <algorithm>

bool MakeWhitePicture(CVX_Image& picture, uint32_t width, uint32_t height)
{
    // In 64 bits, as 65536 by 65536 would wrap to 0 in 32.
    const uint64_t pixels = uint64_t{width} * height;
    if (pixels == 0 || pixels > MaxPixelBytes / 3 ||
        !picture.Allocate(static_cast<int>(width), static_cast<int>(height), 24))
        return false;
    std::ranges::fill(picture.pixels, uint8_t{255});
    return true;
}

// Surplus pixels are cut. Copying backwards turns blue, green, red into red, green, blue.
void SetRow(CVX_Image& picture, int y, std::string_view pixels, size_t bytes_each)
{
    for (size_t x = 0; x < std::min<size_t>(picture.width, pixels.size() / bytes_each); ++x)
        std::ranges::reverse_copy(pixels.substr(x * bytes_each, 3), picture.Row(y) + 3 * x);
}

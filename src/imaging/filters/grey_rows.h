// For the filters that make one grey value of each pixel, row by row.
#pragma once

#include "imaging/image.h"

#include <algorithm>

inline bool IsTargetFor(const CVX_Image& source, const CVX_Image& target)
{
    return !source.IsEmpty() && !target.IsEmpty() && source.width == target.width && source.height == target.height;
}

inline int MeanOf(int red, int green, int blue)
{
    return (red + green + blue) / 3;
}

// Of a row with 24 or 32 bits; the function gets red, green and blue.
template<class ToGrey>
void ReadGreyRow(const CVX_Image& image, int y, uint8_t* grey, ToGrey to_grey)
{
    const uint8_t* pixel = image.Row(y);
    const int step = image.BytesPerPixel();
    for (const uint8_t* end = grey + image.width; grey != end; ++grey, pixel += step)
        *grey = static_cast<uint8_t>(to_grey(pixel[0], pixel[1], pixel[2]));
}

// The fourth byte of 32 bits gets `alpha`, or stays.
inline void WriteGreyRow(CVX_Image& image, int y, const uint8_t* grey, std::optional<uint8_t> alpha)
{
    uint8_t* pixel = image.Row(y);
    const int step = image.BytesPerPixel();
    if (step == 1) {
        std::copy_n(grey, image.width, pixel);
        return;
    }
    for (const uint8_t* end = grey + image.width; grey != end; ++grey, pixel += step) {
        pixel[0] = pixel[1] = pixel[2] = *grey;
        if (step == 4 && alpha)
            pixel[3] = *alpha;
    }
}

// The target may be the source.
template<class ToGrey>
bool ConvertToGrey(const CVX_Image& source, CVX_Image& target, std::optional<uint8_t> alpha, ToGrey to_grey)
{
    if (!IsTargetFor(source, target))
        return false;
    std::vector<uint8_t> grey(source.width);
    for (int y = 0; y < source.height && source.bitsPerPixel >= 24; ++y) {
        ReadGreyRow(source, y, grey.data(), to_grey);
        WriteGreyRow(target, y, grey.data(), alpha);
    }
    return true;
}

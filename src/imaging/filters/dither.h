// Dithering, for the filters that reduce a picture to few grey values.
#pragma once

#include "imaging/image.h"

#include <array>

enum class DitherMode : int32_t { None = 0, Ordered = 1, Floyd = 2, Jarvis = 3, Stucki = 4 };
enum class DitherPattern : int32_t { Dot = 0, Bayer = 1, Corner = 2, Degree45 = 3 };

using GreyMap = std::array<uint8_t, 256>;

// Settings for which there is no pattern or kernel convert without dithering.
class CVX_ImageFilterDitherBase {
public:
    void SetMode(DitherMode mode) { mode_ = mode; }
    void SetPatternType(DitherPattern type) { pattern_type_ = type; }
    void SetPatternSize(int size) { pattern_size_ = size; } // 2 to 8; at 45 degrees 4, 6, 8 or 10

protected:
    // Each pixel's mean, dithered, goes through the map. A target of 32 bits becomes opaque.
    bool Dither(const CVX_Image& source, CVX_Image& target, const GreyMap& map) const;

private:
    DitherMode mode_ = DitherMode::None;
    DitherPattern pattern_type_ = DitherPattern::Bayer;
    int pattern_size_ = 8;
};

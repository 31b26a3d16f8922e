// A picture as cameras and scanners deliver it.
#pragma once

#include <cstdint>
#include <vector>

struct CapturedFrame {
    int width = 0, height = 0;
    std::vector<uint8_t> pixels{}; // red, green, blue; rows from the top, without padding
    double dots_per_inch = 0;      // 0: not known
};

// Whole steps of a machine.
#pragma once

#include "geometry/point.h"

#include <cstdint>

// Those of HPGL. A model's settings may have others.
inline constexpr double hpgl_steps_per_inch = 1016, hpgl_steps_per_millimeter = 40;

struct Steps {
    int32_t x = 0, y = 0;

    friend bool operator==(Steps, Steps) = default;
    friend Steps operator+(Steps a, Steps b) { return {a.x + b.x, a.y + b.y}; }
    friend Steps operator-(Steps a, Steps b) { return {a.x - b.x, a.y - b.y}; }
    friend Steps operator-(Steps a) { return {-a.x, -a.y}; }
    Steps& operator+=(Steps other) { return *this = *this + other; }
    Steps& operator-=(Steps other) { return *this = *this - other; }
};

// Towards zero. Whatever a document or a reply holds, a few results can be added without overflow.
inline int32_t Truncate(double value)
{
    constexpr int32_t limit = 200'000'000; // five kilometers
    return value >= limit ? limit : value > -limit ? static_cast<int32_t>(value) : -limit;
}

inline int32_t RoundHalfAway(double value)
{
    return Truncate(value < 0 ? value - 0.5 : value + 0.5);
}

inline Steps Truncate(Point point)
{
    return {Truncate(point.x), Truncate(point.y)};
}

inline Steps RoundHalfAway(Point point)
{
    return {RoundHalfAway(point.x), RoundHalfAway(point.y)};
}

inline Point ToPoint(Steps steps)
{
    return {static_cast<double>(steps.x), static_cast<double>(steps.y)};
}

// How long work takes, whatever else the machine does meanwhile.
#pragma once

#include <algorithm>
#include <chrono>
#include <functional>

// In seconds
inline double BestOfFive(const std::function<void()>& work)
{
    double best = 1e9;
    for (int i = 0; i < 5; ++i) {
        const auto start = std::chrono::steady_clock::now();
        work();
        best = std::min(best, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    }
    return best;
}

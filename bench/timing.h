// How long work takes, whatever else the machine does meanwhile.
#pragma once

#include <algorithm>
#include <ctime>
#include <functional>

// Of the processor, for this thread
inline double GetThreadSeconds()
{
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
}

inline double BestOfFive(const std::function<void()>& work)
{
    double best = 1e9;
    for (int i = 0; i < 5; ++i) {
        const double start = GetThreadSeconds();
        work();
        best = std::min(best, GetThreadSeconds() - start);
    }
    return best;
}

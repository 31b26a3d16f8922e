// Numbers that only have to look random.
#pragma once

#include <cstdint>

// The same seed gives the same numbers everywhere.
struct RandomSequence {
    int Next() // 0 to 32767
    {
        state = state * 214013 + 2531011;
        return state >> 16 & 0x7FFF;
    }
    int Below(int count) { return Next() % count; }

    uint32_t state = 1;
};

inline thread_local RandomSequence thread_random; // the program seeds that of its main thread from the clock

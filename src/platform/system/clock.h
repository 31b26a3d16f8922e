// The one clock of the program. Everything that measures time, pauses or runs into a time-out asks it, so that tests
// needn't wait.
#pragma once

#include <cstdint>

// Milliseconds since some moment in the past; never runs backwards. Timers are due by it.
uint64_t GetTickCount64();
uint32_t GetTickCount(); // the lower half, which starts again after 49 days

// Pauses the calling thread.
void Sleep(uint32_t milliseconds);

struct LocalTime {
    int year = 1970, month = 1, day = 1, hour = 0, minute = 0, second = 0;
    friend bool operator==(const LocalTime&, const LocalTime&) = default;
};
LocalTime GetLocalTime();
int64_t GetUnixTime(); // seconds since 1970
LocalTime ToLocalTime(int64_t unix_time);

// A stopped clock, for tests and for windows without a display: time stands still, and only Sleep, AdvanceClock and
// waits that end without an event move it on. Code that watches the clock in a loop has to Sleep there.
void StopClock();
void StopClock(const LocalTime& now);
void StartClock();
bool IsClockStopped();
void AdvanceClock(uint32_t milliseconds);

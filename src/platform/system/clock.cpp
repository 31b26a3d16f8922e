/*
 * Tells the time as a tick count and as a date, from the system's clocks or from a stopped one. A
 * stopped_at of 0 or more means stopped: ticks then come from it alone, and dates are unix_base
 * plus those ticks. Starting again keeps the ticks continuous through skipped, while dates go back
 * to the system's clock.
 */
#include "platform/system/clock.h"

#include <atomic>
#include <chrono>
#include <ctime>
#include <thread>

namespace {

std::atomic<int64_t> stopped_at = -1; // ticks of the stopped clock; -1 while it runs
std::atomic<int64_t> skipped = 0;     // how far the running clock is ahead of the system's
std::atomic<int64_t> unix_base = 0;   // of the stopped clock: milliseconds since 1970 at tick 0

int64_t SystemTicks()
{
    using namespace std::chrono;
    return duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
}

int64_t SystemUnixMilliseconds()
{
    using namespace std::chrono;
    return duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
}

} // namespace

uint64_t GetTickCount64()
{
    // Read once, so that a clock started meanwhile can't turn the checked value into -1.
    int64_t stopped = stopped_at;
    return static_cast<uint64_t>(stopped >= 0 ? stopped : SystemTicks() + skipped);
}

uint32_t GetTickCount()
{
    return static_cast<uint32_t>(GetTickCount64());
}

void Sleep(uint32_t milliseconds)
{
    if (IsClockStopped()) {
        AdvanceClock(milliseconds);
        std::this_thread::yield();
    } else {
        std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
    }
}

int64_t GetUnixTime()
{
    int64_t stopped = stopped_at;
    return (stopped >= 0 ? unix_base + stopped : SystemUnixMilliseconds()) / 1000;
}

LocalTime ToLocalTime(int64_t unix_time)
{
    time_t seconds = unix_time;
    tm local = {};
    localtime_r(&seconds, &local);
    return {local.tm_year + 1900, local.tm_mon + 1, local.tm_mday, local.tm_hour, local.tm_min, local.tm_sec};
}

LocalTime GetLocalTime()
{
    return ToLocalTime(GetUnixTime());
}

void StopClock()
{
    int64_t now = static_cast<int64_t>(GetTickCount64());
    // Set before stopped_at, so that a thread that sees the clock stopped finds a base that fits.
    unix_base = SystemUnixMilliseconds() - now;
    stopped_at = now;
}

void StopClock(const LocalTime& now)
{
    StopClock();
    tm local = {};
    local.tm_year = now.year - 1900;
    local.tm_mon = now.month - 1;
    local.tm_mday = now.day;
    local.tm_hour = now.hour;
    local.tm_min = now.minute;
    local.tm_sec = now.second;
    // Lets mktime find out whether summer time holds on that date.
    local.tm_isdst = -1;
    unix_base = static_cast<int64_t>(mktime(&local)) * 1000 - stopped_at;
}

void StartClock()
{
    if (!IsClockStopped())
        return;
    // Stopped at 5000 with the system at 3000, this gives 2000, and the clock runs on from 5000.
    skipped = stopped_at - SystemTicks();
    stopped_at = -1;
}

bool IsClockStopped()
{
    return stopped_at >= 0;
}

void AdvanceClock(uint32_t milliseconds)
{
    if (IsClockStopped())
        stopped_at += milliseconds;
}

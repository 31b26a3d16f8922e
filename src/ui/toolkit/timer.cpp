/*
 * Runs a function from a window timer whose id is the Timer's own address, by which the static
 * OnTick finds the object again.
 */
#include "ui/toolkit/timer.h"

#include "platform/windows/window.h"

#include <utility>

void Timer::Start(int milliseconds, bool repeats)
{
    Stop();
    repeats_ = repeats;
    if (SetTimer(owner_.GetWindow(), reinterpret_cast<uintptr_t>(this), static_cast<UINT>(milliseconds), OnTick))
        window_ = owner_.GetWindow();
}

void Timer::Stop()
{
    if (window_)
        KillTimer(std::exchange(window_, nullptr), reinterpret_cast<uintptr_t>(this));
}

void Timer::OnTick(HWND, UINT, uintptr_t id, uint32_t)
{
    auto& timer = *reinterpret_cast<Timer*>(id);
    // Stopped before the work runs, so that the work can start it anew.
    if (!timer.repeats_)
        timer.Stop();
    const std::function<void()> work = timer.work_; // which may end the timer
    work();
}

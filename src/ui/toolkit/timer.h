// Calls a function after a while, once or again and again.
#pragma once

#include "ui/toolkit/window.h"

// A member of a dialog or control. It ends with its owner, and stops when that loses its window:
//
//     Timer search_timer_{*this, [this] { Search(); }};
class Timer {
public:
    Timer(const CVX_Window& owner, std::function<void()> work) : owner_(owner), work_(std::move(work)) {}
    ~Timer() { Stop(); }
    Timer(const Timer&) = delete;
    Timer& operator=(const Timer&) = delete;

    // Each starts anew what was running. After 1 ms means: once all input that waits has been handled.
    void Once(int milliseconds) { Start(milliseconds, false); }
    void Repeat(int milliseconds) { Start(milliseconds, true); }
    void Stop();
    bool IsRunning() const { return window_; }

private:
    void Start(int milliseconds, bool repeats);
    static void OnTick(HWND window, UINT message, uintptr_t id, uint32_t time);

    const CVX_Window& owner_;
    const std::function<void()> work_;
    HWND window_ = nullptr; // the owner's while it runs
    bool repeats_ = false;
};

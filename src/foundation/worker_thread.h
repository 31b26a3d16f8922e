// Long work on a thread of its own, while a progress window keeps the program alive.
#pragma once

#include "platform/system/threads.h"

#include <functional>

// What the user sees meanwhile.
class ProgressWindow {
public:
    virtual ~ProgressWindow() = default;
    virtual void Show() = 0;  // on the user-interface thread; returns when the window is closed
    virtual void Close() = 0; // on any thread; nothing when it isn't there

    WaitEvent is_shown; // Show sets it as soon as Close can be called
};

// Runs `work` on a new thread while the window is shown, and returns when both are done. The work begins when the
// window is there, or has gone. Without a window only the work is waited for. False when no thread could start.
bool RunWithProgress(ProgressWindow* window, const std::function<void()>& work);

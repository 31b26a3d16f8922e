// Long work on a thread of its own, while a progress window keeps the program alive.
#pragma once

#include "foundation/event.h"
#include "platform/threads.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>

// What the user sees meanwhile.
class ProgressWindow {
public:
    virtual ~ProgressWindow() = default;
    virtual void Show() = 0;  // on the user-interface thread; returns when the window is closed
    virtual void Close() = 0; // on any thread; nothing when it isn't there

    WaitEvent is_shown; // Show sets it as soon as the window can be seen
};

// Runs `work` on a new thread while the window is shown, and returns when both are done. The work begins when the
// window can be seen, or has gone. Without a window only the work is waited for. False when no thread could start.
bool RunWithProgress(ProgressWindow* window, const std::function<void()>& work);

// What a worker gets. The starter leaves it alone until the completion event.
class CVX_WorkerThreadParams {
public:
    virtual ~CVX_WorkerThreadParams() = default;
    virtual void Reset(); // as new, for another run

    int32_t argument = 0;
    void* owner = nullptr;
    std::array<intptr_t, 5> user_words = {};
    std::unique_ptr<ProgressWindow> progress_window; // gone after the run
    std::unique_ptr<std::byte[]> scratch_buffer;     // gone after the completion event
    bool has_failed = false;                         // no thread could start: nothing was done

    TVX_Event<CVX_WorkerThreadParams*> progress_event;   // for the work's own reports
    TVX_Event<CVX_WorkerThreadParams*> work_event;       // on the worker thread: its handlers do the work
    TVX_Event<CVX_WorkerThreadParams*> completion_event; // on the starting thread, after work that has run
};

// Called on the user-interface thread; returns after the completion event.
void RunWorkerThread(CVX_WorkerThreadParams& params);

#include "foundation/worker_thread.h"

bool RunWithProgress(ProgressWindow* window, const std::function<void()>& work)
{
    Thread thread;
    bool started = thread.Start([window, &work] {
        if (window)
            window->is_shown.Wait();
        work();
        if (window)
            window->Close();
    });
    if (!started)
        return false;
    if (window) {
        window->Show();
        window->is_shown.Set(); // also when it never was
    }
    return thread.Wait();
}

void CVX_WorkerThreadParams::Reset()
{
    argument = 0;
    owner = nullptr;
    user_words = {};
    progress_window.reset();
    scratch_buffer.reset();
    has_failed = false;
    progress_event.Clear();
    work_event.Clear();
    completion_event.Clear();
}

void RunWorkerThread(CVX_WorkerThreadParams& params)
{
    params.has_failed = !RunWithProgress(params.progress_window.get(), [&params] { params.work_event.Fire(&params); });
    params.progress_window.reset();
    // The handlers may start the next run with the same block.
    auto scratch_buffer = std::move(params.scratch_buffer);
    if (!params.has_failed)
        params.completion_event.Fire(&params);
}

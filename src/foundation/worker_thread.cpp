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

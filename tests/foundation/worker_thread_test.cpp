/*
 * Checks that RunWithProgress does its work on another thread, whether the window is absent, shown
 * or refuses to show, and that it reports failure when no thread can start.
 */
#include "foundation/worker_thread.h"

#include "foundation/system_info.h"

#include <gtest/gtest.h>
#include <pthread.h>

namespace {

// Show blocks like a modal window until Close sets the event, so the test hangs if nobody calls
// Close. A refusing window returns without setting is_shown.
struct Window : ProgressWindow {
    explicit Window(bool can_show) : can_be_shown(can_show) {}
    void Show() override
    {
        if (!can_be_shown)
            return;
        is_shown.Set();
        closed.Wait();
    }
    void Close() override { closed.Set(); }

    bool can_be_shown;
    WaitEvent closed;
};

} // namespace

TEST(WorkerThread, WorkIsDoneWithOrWithoutAWindow)
{
    Window shown(true), refused(false);
    for (Window* window : {static_cast<Window*>(nullptr), &shown, &refused}) {
        // Starts as the caller's own id, so the check below also fails if the work never ran.
        uint32_t worker = GetCurrentThreadId();
        EXPECT_TRUE(RunWithProgress(window, [&] { worker = GetCurrentThreadId(); }));
        EXPECT_NE(worker, GetCurrentThreadId());
    }
}

TEST(WorkerThread, WorkThatDidNotStartIsAFailure)
{
    pthread_attr_t usual, huge; // no machine has room for such a stack
    pthread_getattr_default_np(&usual);
    pthread_getattr_default_np(&huge);
    ASSERT_EQ(pthread_attr_setstacksize(&huge, size_t{1} << 50), 0);
    Window window(true);
    int called = 0;
    ASSERT_EQ(pthread_setattr_default_np(&huge), 0);
    const bool done = RunWithProgress(&window, [&] { called++; });
    // The default applies to the whole process, so it is put back before anything else needs a
    // thread.
    pthread_setattr_default_np(&usual);
    EXPECT_FALSE(done);
    EXPECT_EQ(called, 0);
}

TEST(SystemInfo, NamesTheSystem)
{
    EXPECT_TRUE(GetWindowsVersionName().ends_with(L", 64\n"));
    EXPECT_GT(GetWindowsMajorVersion(), 0);
    EXPECT_GT(GetCpuSpeedMHz(), 0);
}

#include "foundation/worker_thread.h"

#include "foundation/system_info.h"

#include <gtest/gtest.h>
#include <pthread.h>

namespace {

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

TEST(WorkerThread, CompletionFollowsTheWork)
{
    for (int window = 0; window < 3; window++) {
        CVX_WorkerThreadParams params;
        uint32_t starter = GetCurrentThreadId();
        std::string order;
        params.scratch_buffer = std::make_unique<std::byte[]>(8);
        if (window > 0)
            params.progress_window = std::make_unique<Window>(window == 1);
        params.work_event.AddHandler([&](CVX_WorkerThreadParams* block) {
            EXPECT_NE(GetCurrentThreadId(), starter);
            block->progress_event.Fire(block);
            order += "work ";
        });
        params.progress_event.AddHandler([&](CVX_WorkerThreadParams*) { order += "progress "; });
        params.completion_event.AddHandler([&](CVX_WorkerThreadParams* block) {
            EXPECT_EQ(GetCurrentThreadId(), starter);
            EXPECT_EQ(block->progress_window, nullptr);
            order += "done";
        });
        RunWorkerThread(params);
        EXPECT_EQ(order, "progress work done") << window;
        EXPECT_FALSE(params.has_failed);
        params.Reset();
        EXPECT_TRUE(params.completion_event.IsEmpty());
    }
}

TEST(WorkerThread, WorkThatDidNotStartIsNotCompleted)
{
    pthread_attr_t usual, huge; // no machine has room for such a stack
    pthread_getattr_default_np(&usual);
    pthread_getattr_default_np(&huge);
    ASSERT_EQ(pthread_attr_setstacksize(&huge, size_t{1} << 50), 0);
    CVX_WorkerThreadParams params;
    int called = 0;
    params.progress_window = std::make_unique<Window>(true);
    params.work_event.AddHandler([&](CVX_WorkerThreadParams*) { called++; });
    params.completion_event.AddHandler([&](CVX_WorkerThreadParams*) { called++; });
    ASSERT_EQ(pthread_setattr_default_np(&huge), 0);
    RunWorkerThread(params);
    pthread_setattr_default_np(&usual);
    EXPECT_TRUE(params.has_failed);
    EXPECT_EQ(called, 0);
}

TEST(SystemInfo, NamesTheSystem)
{
    EXPECT_TRUE(GetWindowsVersionName().ends_with(L", 64\n"));
    EXPECT_EQ(GetWindowsVersion() >> 16, GetWindowsMajorVersion());
    EXPECT_GT(GetCpuSpeedMHz(), 0);
}

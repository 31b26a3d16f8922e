/*
 * Checks the clock that tests can stop and the waiting of threads for each other. While the clock
 * is stopped, Sleep moves it forward instead of taking time. A thread registered as the
 * user-interface thread waits through its own wait function, so it can serve calls from the worker
 * it is waiting for.
 */
#include "platform/system/threads.h"

#include "platform/system/clock.h"

#include <atomic>
#include <condition_variable>
#include <gtest/gtest.h>
#include <mutex>

TEST(Clock, StoppedClockMovesOnlyWhenItIsTold)
{
    StopClock({2024, 5, 17, 9, 3, 7});
    uint64_t start = GetTickCount64();
    EXPECT_EQ(GetLocalTime(), (LocalTime{2024, 5, 17, 9, 3, 7}));
    Sleep(3'600'000);
    AdvanceClock(500);
    // The hour slept and the 500 advanced add up to 3,600,500; the local time shows whole seconds
    // and drops the half.
    EXPECT_EQ(GetTickCount64() - start, 3'600'500u);
    EXPECT_EQ(GetLocalTime(), (LocalTime{2024, 5, 17, 10, 3, 7}));

    StartClock();
    EXPECT_GE(GetTickCount64() - start, 3'600'500u) << "never runs backwards";
    uint64_t before = GetTickCount64();
    Sleep(5);
    EXPECT_GE(GetTickCount64() - before, 5u);
}

TEST(Threads, WaitEndsWithTheWorkOrTheTime)
{
    WaitEvent may_end;
    Thread thread;
    EXPECT_TRUE(thread.Wait()) << "nothing was started";
    uint32_t seen_id = 0;
    ASSERT_TRUE(thread.Start([&] {
        seen_id = GetCurrentThreadId();
        may_end.Wait();
    }));
    // The worker is blocked until may_end is set, so this wait has to run out of time.
    EXPECT_FALSE(thread.Wait(1));
    EXPECT_FALSE(thread.Start([] {})) << "still busy";
    may_end.Set();
    EXPECT_TRUE(thread.Wait());
    EXPECT_FALSE(thread.IsRunning());
    // seen_id is written by the worker and may be read only after the wait for its end.
    EXPECT_EQ(seen_id, thread.GetId());
    EXPECT_NE(seen_id, GetCurrentThreadId());
}

// The user-interface thread waits for a worker that in turn needs an answer from it.
TEST(Threads, UserInterfaceThreadServesCallsWhileItWaits)
{
    std::mutex mutex;
    std::condition_variable changed;
    std::function<void()> call;
    SetUserInterfaceThread({
        .wait =
            [&](const std::function<bool()>& is_done, uint32_t) {
                std::unique_lock lock(mutex);
                while (!is_done()) {
                    changed.wait(lock, [&] { return call || is_done(); });
                    // The call is taken out under the lock, so it runs once. It then runs
                    // unlocked, because what it sets off may take the same mutex.
                    if (auto now = std::exchange(call, nullptr)) {
                        lock.unlock();
                        now();
                        lock.lock();
                    }
                }
                return true;
            },
        .wake =
            [&] {
                // Taking the mutex first keeps the signal from falling between the waiter's check
                // and its sleep, where it would be lost.
                std::lock_guard lock(mutex);
                changed.notify_all();
            },
    });

    int answer = 0;
    Thread worker;
    ASSERT_TRUE(worker.Start([&] {
        EXPECT_FALSE(IsUserInterfaceThread());
        WaitEvent answered;
        {
            std::lock_guard lock(mutex);
            // The event is captured as a copy, yet setting it ends the wait on the original:
            // copies share one state.
            call = [&, answered]() mutable {
                EXPECT_TRUE(IsUserInterfaceThread());
                answer = 42;
                answered.Set();
            };
        }
        changed.notify_all();
        answered.Wait();
    }));
    EXPECT_TRUE(worker.Wait());
    EXPECT_EQ(answer, 42);
    // The registered functions refer to local variables and must be gone before these are.
    ClearUserInterfaceThread();
}

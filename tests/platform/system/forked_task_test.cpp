#include "platform/system/forked_task.h"

#include "platform/system/clock.h"

#include <gtest/gtest.h>
#include <semaphore>

// As a lock does that another thread of the program held at the start: nobody opens it there.
TEST(ForkedSteps, EndWithoutTheOneThatWaitsForever)
{
    constexpr size_t stuck = 5, count = 8;
    std::binary_semaphore never(0);
    ForkedSteps steps;
    ASSERT_TRUE(steps.Start(count, count, [&](size_t step, std::byte* results) {
        if (step == stuck)
            never.acquire();
        results[step] = std::byte(step + 1);
    }));
    const uint64_t latest = GetTickCount64() + 60'000;
    while (!steps.HasEnded() && GetTickCount64() < latest)
        Sleep(20);
    ASSERT_TRUE(steps.HasEnded());
    EXPECT_FALSE(steps.IsDone(stuck));
    EXPECT_TRUE(steps.IsDone(0));
    EXPECT_EQ(steps.Results()[0], std::byte(1));
}

#include "platform/system/apart.h"

#include "platform/system/cancel.h"

#include <gtest/gtest.h>
#include <semaphore>
#include <unistd.h>

// As a lock does that another thread of the program held at the start: nobody opens it there. A slow disk answers.
TEST(Apart, EndsWhatWaitsForeverAndNotWhatIsSlow)
{
    Apart::patience = std::chrono::milliseconds(400);
    constexpr size_t stuck = 5, slow = 6, count = 8;
    std::binary_semaphore never(0);
    Apart steps;
    ASSERT_TRUE(steps.Start(count, count, [&](size_t step, std::byte* results) {
        if (step == stuck)
            never.acquire();
        for (int call = 0; step == slow && call < 20; ++call) {
            usleep(50'000);
            IsCancelled();
        }
        results[step] = std::byte(step + 1);
    }));
    while (!steps.HasEnded())
        usleep(20'000);
    EXPECT_FALSE(steps.IsDone(stuck));
    EXPECT_TRUE(steps.IsDone(0) && steps.IsDone(slow));
    EXPECT_EQ(steps.Results()[0], std::byte(1));
    Apart::patience = std::chrono::seconds(10);
}

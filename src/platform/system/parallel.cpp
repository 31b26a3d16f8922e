/*
 * Shares the steps of a loop between the calling thread and helpers. All draw step numbers from
 * one atomic counter, so no step runs twice. Helpers get the caller's cancel question and are
 * joined before the return.
 */
#include "platform/system/parallel.h"

#include "platform/system/cancel.h"
#include "platform/system/system.h"

#include <algorithm>
#include <atomic>
#include <system_error>
#include <thread>
#include <vector>

void ForEachInParallel(size_t count, const std::function<void(size_t)>& work, size_t most)
{
    std::atomic<size_t> next = 0;
    const auto take_steps = [&] {
        for (size_t step = next++; step < count; step = next++)
            work(step);
    };
    std::vector<std::thread> helpers;
    const size_t wanted = std::min<size_t>({count, most, size_t(GetProcessorCount())});
    const std::function<bool()> question = GetCancelQuestion();
    // The caller is one of the wanted threads, so 4 processors get at most 3 helpers.
    while (helpers.size() + 1 < wanted) {
        try {
            helpers.emplace_back([&] {
                const CancelScope scope(question);
                take_steps();
            });
        } catch (const std::system_error&) { // the others do it
            break;
        }
    }
    take_steps();
    for (std::thread& helper : helpers)
        helper.join();
}

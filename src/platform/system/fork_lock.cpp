#include "platform/system/fork_lock.h"

#include <chrono>
#include <new>
#include <thread>
#include <unistd.h>
#include <vector>

namespace {

struct List {
    std::mutex mutex;
    std::vector<ForkLock*> locks;
};
List& GetList()
{
    static List& list = *new List;
    return list;
}

// Threads may wait for one lock while they hold another, so nothing is held while waiting here. A thread that keeps one
// for long has to be put up with: the new process ends by itself when it needs that.
bool TakeAll(const std::vector<ForkLock*>& locks)
{
    constexpr std::chrono::milliseconds patience(100);
    const auto end = std::chrono::steady_clock::now() + patience;
    do {
        size_t taken = 0;
        while (taken < locks.size() && locks[taken]->try_lock())
            ++taken;
        if (taken == locks.size())
            return true;
        while (taken > 0)
            locks[--taken]->unlock();
        std::this_thread::yield(); // others may open it for a moment only
    } while (std::chrono::steady_clock::now() < end);
    return false;
}

} // namespace

ForkLock::ForkLock()
{
    List& list = GetList();
    const std::lock_guard lock(list.mutex);
    list.locks.push_back(this);
}

pid_t ForkWithOpenLocks()
{
    List& list = GetList();
    const std::lock_guard lock(list.mutex);
    const bool are_taken = TakeAll(list.locks);
    const pid_t process = fork();
    for (ForkLock* each : list.locks) {
        if (!are_taken)
            break;
        if (process == 0)
            new (static_cast<std::recursive_mutex*>(each))
                std::recursive_mutex; // the thread has another number now, and can't unlock it
        else
            each->unlock();
    }
    return process;
}

// A lock for what processes of their own (platform/system/apart.h) use too. They have the locks as they were when
// they began, and nobody there to open them.
#pragma once

#include <mutex>
#include <sys/types.h>

// No other thread holds it when such a process begins, which finds it open. Lives as long as the program.
class ForkLock : public std::recursive_mutex {
public:
    ForkLock();
};

pid_t ForkWithOpenLocks(); // what fork() returns

// A lock for what processes of their own (platform/system/apart.h) use too. They have the locks as they were when
// they began, and nobody there to open them.
#pragma once

#include <mutex>
#include <sys/types.h>

// A process of its own finds it open, unless another thread has kept it for long. Lives as long as the program.
class ForkLock : public std::recursive_mutex {
public:
    ForkLock();
};

pid_t ForkWithOpenLocks(); // what fork() returns

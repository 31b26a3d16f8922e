// Writes files from the memory as it is now, while the program goes on and changes it: in a process of its own, which
// costs a few milliseconds whatever there is to write.
#pragma once

#include <functional>
#include <optional>
#include <sys/types.h>

class ForkedTask {
public:
    ForkedTask() = default;
    ~ForkedTask() { Cancel(); }
    ForkedTask(const ForkedTask&) = delete;
    ForkedTask& operator=(const ForkedTask&) = delete;

    // `write` says whether it succeeded. No thread, window or open file of the program is there when it runs. False
    // when there is no process to be had.
    bool Start(const std::function<bool()>& write);
    bool IsRunning() const { return process_ > 0; } // until its result is taken
    std::optional<bool> TakeResult();               // nothing before the end
    void Cancel();

private:
    pid_t process_ = 0;
};

// Work in a process of its own, which has the memory as it is now and costs a few milliseconds whatever there is to do.
// No thread, window or open file of the program is there when it runs.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <sys/types.h>

// Writes files while the program goes on and changes what they are made of.
class ForkedTask {
public:
    ForkedTask() = default;
    ~ForkedTask() { Cancel(); }
    ForkedTask(const ForkedTask&) = delete;
    ForkedTask& operator=(const ForkedTask&) = delete;

    // `write` says whether it succeeded. False when there is no process to be had.
    bool Start(const std::function<bool()>& write);
    bool IsRunning() const { return process_ > 0; } // until its result is taken
    std::optional<bool> TakeResult();               // nothing before the end
    void Cancel();

private:
    pid_t process_ = 0;
};

// What `compute` returns, for libraries that can't be interrupted: the process ends when the user cancels
// (platform/system/cancel.h). Nothing then, or when it fails.
std::optional<std::string> ComputeApart(const std::function<std::string()>& compute);

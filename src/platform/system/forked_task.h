// Work in a process of its own, which has the memory as it is now and costs a few milliseconds whatever there is to do.
// No thread, window or open file of the program is there when it runs.
#pragma once

#include <cstddef>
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

// Steps that several such processes share, with one for each processor at most. They write what they find into memory
// that the program sees too.
class ForkedSteps {
public:
    static constexpr size_t MostSteps = 64;

    ForkedSteps() = default;
    ~ForkedSteps() { Cancel(); }

    // False when there is no process or memory to be had.
    bool Start(size_t count, size_t bytes, const std::function<void(size_t step, std::byte* results)>& work);
    bool HasStarted() const { return shared_; } // until it is cancelled
    bool HasEnded();                            // with or without all steps
    bool IsDone(size_t step) const;
    std::byte* Results() const;
    void Cancel(); // the results go too

private:
    struct Shared;

    ForkedTask task_;
    Shared* shared_ = nullptr;
    size_t size_ = 0;
};

// What `compute` returns, for libraries that can't be interrupted: the process ends when the user cancels
// (platform/system/cancel.h). Nothing then, or when it fails.
std::optional<std::string> ComputeApart(const std::function<std::string()>& compute);

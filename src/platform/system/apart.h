// Work in a process of its own, which has the memory as it is now: for drawing, and for recovery copies. It costs a few
// milliseconds whatever there is to do. No thread, window or open file of the program is there when it runs.
#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <sys/types.h>

// Steps that several processes share, with one for each processor at most. They write what they find into memory that
// the program sees too.
class Apart {
public:
    static constexpr size_t MostSteps = 64;

    Apart() = default;
    ~Apart() { Cancel(); }
    Apart(const Apart&) = delete;
    Apart& operator=(const Apart&) = delete;

    // False when there is no process or memory to be had.
    bool Start(size_t steps, size_t bytes, const std::function<void(size_t step, std::byte* results)>& work);
    bool HasStarted() const { return shared_; } // until it is cancelled
    bool HasEnded();                            // with or without all steps; to be asked now and then
    bool IsDone(size_t step) const;
    std::byte* Results() const;
    void Cancel(); // the results go too

    // A lock of a library that another thread of the program held stays locked there, and who waits for it waits for
    // ever. So work that neither ends a step nor asks IsCancelled for this long is ended.
    static inline std::chrono::milliseconds patience{10'000};

private:
    using Clock = std::chrono::steady_clock;
    struct Shared;

    void End();

    pid_t process_ = 0;
    Shared* shared_ = nullptr;
    size_t size_ = 0;
    uint32_t seen_signs_ = 0; // of life
    Clock::time_point last_sign_;
};

// How the user stops work that takes long.
#pragma once

#include <atomic>
#include <cstdint>
#include <functional>

// While it lives, long work on this thread asks its question now and then, and gives up with nothing at a yes. No file
// is replaced any more then (platform/system/files.h).
class CancelScope {
public:
    explicit CancelScope(std::function<bool()> is_cancelled);
    explicit CancelScope(uint32_t patience); // for what isn't worth more milliseconds
    ~CancelScope();
    CancelScope(const CancelScope&) = delete;
    CancelScope& operator=(const CancelScope&) = delete;

private:
    std::function<bool()> outer_;
};

bool IsCancelled();
inline std::atomic<uint32_t>* signs_of_life = nullptr; // counts the questions in a process of its own (apart.h)
std::function<bool()> GetCancelQuestion();             // for threads that help this one; may be empty

// For a call that may take long and can't ask, as of a library or a disk. After Cancel it is left behind: it must own all
// that it uses. False then.
bool CallOrLeave(const std::function<void()>& call);

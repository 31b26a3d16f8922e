// How edits compute what may take long while a window goes on.
#pragma once

#include "platform/system/cancel.h"

#include <functional>
#include <utility>

// While it lives, DoLongWork of this thread goes through `run`, which says whether the work came to its end.
class LongWorkScope {
public:
    using Run = std::function<bool(const std::function<void()>& work)>;

    explicit LongWorkScope(Run run) : outer_(std::exchange(current_, std::move(run))) {}
    ~LongWorkScope() { current_ = std::move(outer_); }
    LongWorkScope(const LongWorkScope&) = delete;
    LongWorkScope& operator=(const LongWorkScope&) = delete;

private:
    friend bool DoLongWork(const std::function<void()>& work);

    inline static thread_local Run current_;
    Run outer_;
};

// False when the user has cancelled it. The work changes nothing that a window shows.
inline bool DoLongWork(const std::function<void()>& work)
{
    if (LongWorkScope::current_)
        return LongWorkScope::current_(work);
    work();
    return !IsCancelled();
}

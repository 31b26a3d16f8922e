// How an edit computes in its middle what may take long.
#pragma once

#include "platform/system/cancel.h"

#include <functional>

inline bool DoAtOnce(const std::function<void()>& work)
{
    work();
    return !IsCancelled();
}

// What operations call; the workspace fills it, so that its window goes on meanwhile and offers Cancel. False after
// that. The work changes nothing that a window shows.
inline std::function<bool(const std::function<void()>& work)> DoLongWork = DoAtOnce;

// Loops whose steps the processors share.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>

// Calls `work` with each number below `count`, on several threads at once, and returns when all are done. The steps
// must not depend on each other, nor call windows. They are cancelled with the caller (platform/system/cancel.h).
// `most` is for steps that take much memory.
void ForEachInParallel(size_t count, const std::function<void(size_t)>& work, size_t most = SIZE_MAX);

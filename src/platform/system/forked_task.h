// One result of a process of its own.
#pragma once

#include <functional>
#include <optional>
#include <string>

// What `compute` returns, for libraries that can't be interrupted: the process ends when the user cancels
// (platform/system/cancel.h). Nothing then, or when it fails.
std::optional<std::string> ComputeApart(const std::function<std::string()>& compute);

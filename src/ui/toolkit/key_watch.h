// Keys, whichever window of the program they go to.
#pragma once

#include "platform/system/types.h"

#include <functional>

// While it lives, it hears of each key before the window that has the focus does. `VK_EXECUTE` counts as Enter. There
// is one at a time.
class KeyReleaseWatch {
public:
    explicit KeyReleaseWatch(std::function<void(UINT key)> on_release);
    ~KeyReleaseWatch();
    KeyReleaseWatch(const KeyReleaseWatch&) = delete;
    KeyReleaseWatch& operator=(const KeyReleaseWatch&) = delete;
};

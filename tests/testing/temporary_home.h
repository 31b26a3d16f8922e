// A home folder in place of the user's own, whose settings would change and whose crashed projects would be offered.
#pragma once

#include "testing/disk.h"

#include <cstdlib>

struct TemporaryHome : TemporaryFolder {
    TemporaryHome()
    {
        setenv("HOME", NativePath(Path()).c_str(), 1);
        for (const char* name :
             {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_STATE_HOME", "XDG_CACHE_HOME", "XDG_RUNTIME_DIR"})
            unsetenv(name);
    }
};

// The mouse cursor.
#pragma once

#include "platform/drawing/drawing.h"
#include "platform/windows/window.h"

// The wait cursor for as long as it lives, then the one before.
class WaitCursor {
public:
    WaitCursor() : before_(SetCursor(LoadSystemCursor(IDC_WAIT))) {}
    ~WaitCursor() { SetCursor(before_); }
    WaitCursor(const WaitCursor&) = delete;
    WaitCursor& operator=(const WaitCursor&) = delete;

private:
    HCURSOR before_;
};

// Finds the items of windows for tests.
#pragma once

#include "platform/windows/dialog.h"

// Also in the pages and panes that the holder has.
inline HWND FindItem(HWND holder, int id)
{
    HWND found = GetDlgItem(holder, id);
    for (HWND item = GetWindow(holder, GW_CHILD); item && !found; item = GetWindow(item, GW_HWNDNEXT))
        found = FindItem(item, id);
    return found;
}

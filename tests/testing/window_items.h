// Finds the items of windows for tests.
#pragma once

#include "platform/windows/dialog.h"
#include "ui/toolkit/controls/list_view.h"

// Also in the pages and panes that the holder has.
inline HWND FindItem(HWND holder, int id)
{
    HWND found = GetDlgItem(holder, id);
    for (HWND item = GetWindow(holder, GW_CHILD); item && !found; item = GetWindow(item, GW_HWNDNEXT))
        found = FindItem(item, id);
    return found;
}

inline CVX_ControlListView& ListOf(HWND item)
{
    return dynamic_cast<CVX_ControlListView&>(*FindControl(item));
}

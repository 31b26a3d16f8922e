// What menus and preferences show of the online accounts, and do with them. The kind is 0 or 1.
#pragma once

#include "foundation/hook.h"
#include "platform/system/types.h"
#include "ui/toolkit/window.h"

#include <optional>
#include <string>

class CVX_VornWorkspaceUI;

inline Hook<std::optional<std::wstring>(CVX_VornWorkspaceUI&, int kind)> GetSignedInUser{"GetSignedInUser"};
inline Hook<void(CVX_VornWorkspaceUI&, int kind, CVX_Window owner)> ToggleLogin{
    "ToggleLogin"}; // logs out, or asks to log in

std::wstring GetLoginCaption(CVX_VornWorkspaceUI& workspace, int kind); // "Login..." or "Logout (name)"

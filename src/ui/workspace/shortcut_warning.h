// Tells the user that what is deleted in a shortcut folder of the library is deleted where it really lies.
#pragma once

#include "platform/system/types.h"
#include "ui/toolkit/window.h"

void ShowShortcutWarning(CVX_Window parent); // unless the user doesn't want to see it again

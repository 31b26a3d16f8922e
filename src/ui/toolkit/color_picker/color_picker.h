// The program's one window for choosing a colour. Callers reach it through the hook PickColor.
#pragma once

#include "foundation/color.h"
#include "ui/toolkit/window.h"

// False, and the colour as it was, when the user cancels. It opens in the colour model that was used last.
bool RunColorPicker(CVX_Window parent, CVX_VornColor& color);

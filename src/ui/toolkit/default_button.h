// The marked button of a dialog, which Enter presses. The template names the first one.
#pragma once

#include "ui/toolkit/window.h"

void SetDefaultButton(CVX_Window dialog, ItemId item);

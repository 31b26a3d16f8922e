// "Tablet Server": starts and stops the service through which phones send cut jobs.
#pragma once

#include "platform/windows/window.h"

void ShowTabletServer(HWND owner);

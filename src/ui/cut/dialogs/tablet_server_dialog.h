// "Tablet Server": starts and stops the service through which phones send cut jobs.
#pragma once

#include "ui/toolkit/window.h"

void ShowTabletServer(CVX_Window owner);

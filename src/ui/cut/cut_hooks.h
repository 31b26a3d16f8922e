// Windows of other libraries that open over those of a cut. They open and close the port themselves.
#pragma once

#include "foundation/hook.h"
#include "ui/cut/cut_context.h"

inline Hook<void(const CutContext& cut, CVX_Window owner, int32_t speed, int32_t pressure)> RunSilhouetteTestCut{
    "RunSilhouetteTestCut"};
inline Hook<void(const CutContext& cut, CVX_Window owner)> RunFirmwareUpdate{"RunFirmwareUpdate"};

// Naming a new preset. True: it is to be kept, in place of the user's preset of that name when there is one.
#pragma once

#include "cutting/catalogue/cutter.h"
#include "ui/toolkit/window.h"

// The user also chooses which of the values that the preset carries it keeps.
bool RunAddPresetDialog(CVX_Window owner, const CVX_VornCutter& cutter, CVX_VornCutMaterialPresetManager& presets,
                        CVX_VornCutMaterialPreset& preset);
bool RunAddBladePresetDialog(CVX_Window owner, CVX_VornCutterSettings& settings, CVX_VornBladePreset& preset);

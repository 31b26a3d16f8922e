// Naming a new preset. True: it is to be kept, in place of the user's preset of that name when there is one.
#pragma once

#include "cutting/catalogue/cutter.h"
#include "platform/windows/window.h"

// The user also chooses which of the values that the preset carries it keeps.
bool RunAddPresetDialog(HWND owner, const CVX_VornCutter& cutter, CVX_VornCutMaterialPresetManager& presets,
                        CVX_VornCutMaterialPreset& preset);
bool RunAddBladePresetDialog(HWND owner, CVX_VornCutterSettings& settings, CVX_VornBladePreset& preset);

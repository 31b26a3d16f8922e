// The tools of a model as a window tries them, with what is set by hand and chosen for them there. The model's saved
// settings stay as they are.
#pragma once

#include "cutting/catalogue/cutter_settings.h"

#include <array>

// For one cut, or one window. Jobs take copies of the tools, whose presets are known as long as the trial lives.
class ToolTrial {
public:
    explicit ToolTrial(CVX_VornCutterSettings& settings); // with the tools that its holders use

    void TakeTools(const CVX_VornCutterSettingsToolData& first, const CVX_VornCutterSettingsToolData& second);
    // What the model has set by hand is set by hand here.
    void TakeOwnPresets(CVX_VornCutterSettingsToolData& tool);
    void Keep();                                                          // as the model's settings
    int32_t FindHolder(const CVX_VornCutterSettingsToolData& tool) const; // -1: the tool isn't the trial's

    std::array<CVX_VornCutterSettingsToolData, 2> tools; // by holder
    std::array<CVX_VornCutMaterialPresetManager, 2> materials;
    std::array<CVX_VornBladePresetManagerRef, 2> blades;

private:
    CVX_VornCutterSettings& settings_;
};

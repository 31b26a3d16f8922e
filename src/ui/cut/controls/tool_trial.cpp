#include "ui/cut/controls/tool_trial.h"

#include <algorithm>

namespace {

using Tool = CVX_VornCutterSettingsToolData;

template<class Presets>
void TakeCustomPresets(Presets& own, const Presets& saved)
{
    own.custom_cut = saved.custom_cut;
    own.custom_draw = saved.custom_draw;
}

} // namespace

ToolTrial::ToolTrial(CVX_VornCutterSettings& settings)
    : blades{CVX_VornBladePresetManagerRef(settings.GetBladePresets(0).GetOwner()),
             CVX_VornBladePresetManagerRef(settings.GetBladePresets(1).GetOwner())},
      settings_(settings)
{
    for (const int32_t holder : {0, 1}) {
        TakeCustomPresets(materials[holder], settings.GetMaterialPresets(holder));
        TakeCustomPresets<CVX_VornBladePresetManager>(blades[holder], settings.GetBladePresets(holder));
    }
    const Tool* first = settings.GetActiveTool(0);
    const Tool* second = settings.GetActiveTool(1);
    if (first)
        TakeTools(*first, second ? *second : *first);
}

void ToolTrial::TakeTools(const Tool& first, const Tool& second)
{
    tools = {first, second};
    for (Tool& tool : tools)
        TakeOwnPresets(tool);
}

void ToolTrial::TakeOwnPresets(Tool& tool) const
{
    const int32_t holder = std::clamp(tool.tool_index, 0, 1);
    const CVX_VornCutMaterialPresetManager& saved_materials = settings_.GetMaterialPresets(holder);
    if (tool.GetMaterialPreset() == &saved_materials.custom_cut)
        tool.RememberMaterialPreset(&materials[holder].custom_cut);
    else if (tool.GetMaterialPreset() == &saved_materials.custom_draw)
        tool.RememberMaterialPreset(&materials[holder].custom_draw);
    const CVX_VornBladePresetManager& saved_blades = settings_.GetBladePresets(holder);
    if (tool.GetBladePreset() == &saved_blades.custom_cut)
        tool.RememberBladePreset(&blades[holder].custom_cut);
    else if (tool.GetBladePreset() == &saved_blades.custom_draw)
        tool.RememberBladePreset(&blades[holder].custom_draw);
}

int32_t ToolTrial::FindHolder(const Tool& tool) const
{
    return &tool == &tools[0] ? 0 : &tool == &tools[1] ? 1 : -1;
}

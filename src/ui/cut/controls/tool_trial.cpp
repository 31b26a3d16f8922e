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

// What was set by hand for the tool in one place is set by hand in the other.
void ExchangePresets(Tool& tool, const CVX_VornCutMaterialPresetManager& materials,
                     const CVX_VornBladePresetManager& blades, CVX_VornCutMaterialPresetManager& new_materials,
                     CVX_VornBladePresetManager& new_blades)
{
    if (tool.GetMaterialPreset() == &materials.custom_cut)
        tool.RememberMaterialPreset(&new_materials.custom_cut);
    else if (tool.GetMaterialPreset() == &materials.custom_draw)
        tool.RememberMaterialPreset(&new_materials.custom_draw);
    if (tool.GetBladePreset() == &blades.custom_cut)
        tool.RememberBladePreset(&new_blades.custom_cut);
    else if (tool.GetBladePreset() == &blades.custom_draw)
        tool.RememberBladePreset(&new_blades.custom_draw);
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

void ToolTrial::TakeOwnPresets(Tool& tool)
{
    const int32_t holder = std::clamp(tool.holder, 0, 1);
    ExchangePresets(tool, settings_.GetMaterialPresets(holder), settings_.GetBladePresets(holder), materials[holder],
                    blades[holder]);
}

void ToolTrial::Keep()
{
    for (int32_t holder = 0; holder < std::min(settings_.GetToolCount(), 2); ++holder) {
        CVX_VornCutMaterialPresetManager& saved_materials = settings_.GetMaterialPresets(holder);
        CVX_VornBladePresetManager& saved_blades = settings_.GetBladePresets(holder);
        TakeCustomPresets(saved_materials, materials[holder]);
        TakeCustomPresets<CVX_VornBladePresetManager>(saved_blades, blades[holder]);
        settings_.SetActiveTool(holder, tools[holder].GetHolderKind());
        Tool& saved = *settings_.GetActiveTool(holder);
        saved = tools[holder];
        ExchangePresets(saved, materials[holder], blades[holder], saved_materials, saved_blades);
    }
}

int32_t ToolTrial::FindHolder(const Tool& tool) const
{
    return &tool == &tools[0] ? 0 : &tool == &tools[1] ? 1 : -1;
}

#include "cutting/catalogue/tool_data.h"

#include "cutting/catalogue/cutter_settings.h"

namespace {

using Blade = CVX_VornBladePreset;
using Material = CVX_VornCutMaterialPreset;
using Tool = CVX_VornCutterSettingsToolData;

// Values that a tool and a material preset have in common
constexpr struct {
    Material::Field field;
    int32_t Tool::*tool;
    int32_t Material::*preset;
} shared_values[] = {
    {Material::Speed, &Tool::speed, &Material::speed},
    {Material::Pressure, &Tool::pressure, &Material::pressure},
    {Material::Passes, &Tool::passes, &Material::passes},
    {Material::Quality, &Tool::quality, &Material::quality},
    {Material::BladeDepth, &Tool::blade_depth, &Material::blade_depth},
    {Material::StartDepth, &Tool::start_depth, &Material::start_depth},
    {Material::EndDepth, &Tool::end_depth, &Material::end_depth},
    {Material::UpSpeed, &Tool::up_speed, &Material::up_speed},
    {Material::PlungeSpeed, &Tool::plunge_speed, &Material::plunge_speed},
    {Material::LiftSpeed, &Tool::lift_speed, &Material::lift_speed},
};

// The blade preset that a material preset names, else one of the tool's values, else the default of its type. None when
// the one that it names is gone, and it has an offset of its own.
Blade* FindBlade(const Tool& tool, const Material& material)
{
    CVX_VornBladePresetManager& blades = tool.settings->GetBladePresets(tool.holder);
    Blade* found = material.blade_locked ? blades.FindByName(material.blade) : nullptr;
    if (!found)
        found = blades.FindUserByName(material.blade);
    if (!found) {
        const bool in_lists = material.fields.Has(Material::OffsetIndex | Material::OvercutIndex);
        const Blade probe = in_lists ? Blade({}, tool.offset_index, tool.overcut_index,
                                             Blade::OffsetIndex | Blade::OvercutIndex, material.type)
                                     : Blade({}, static_cast<int32_t>(tool.offset), static_cast<int32_t>(tool.overcut),
                                             Blade::Offset | Blade::Overcut, material.type);
        found = blades.FindMatching(&probe);
    }
    if (found && found->type == material.type)
        return found;
    if (material.type == PresetType::Draw)
        return &blades.GetDefaultDrawOrCustom();
    if (!material.blade.empty() && material.fields & (Material::Offset | Material::OffsetIndex))
        return nullptr;
    return blades.GetDefaultCut() ? blades.GetDefaultCut() : &blades.custom_cut;
}

} // namespace

std::unique_ptr<Tool> CVX_VornCutterSettingsToolData::Clone() const
{
    return std::make_unique<Tool>(*this);
}

// The presets that the values come from

void CVX_VornCutterSettingsToolData::SetMaterialPreset(Material* preset)
{
    RememberMaterialPreset(preset);
    ApplyMaterialPreset(preset);
}

void CVX_VornCutterSettingsToolData::SetBladePreset(Blade* preset)
{
    RememberBladePreset(preset);
    ApplyBladePreset(preset);
}

void CVX_VornCutterSettingsToolData::TakeCustomPresets(CVX_VornCutMaterialPresetManager& materials,
                                                       CVX_VornBladePresetManager& blades)
{
    const bool draws = holder_kind == HolderKind::Pen;
    if (blade_preset_.WasDeleted()) {
        RememberBladePreset(draws ? &blades.custom_draw : &blades.custom_cut);
        StoreToBladePreset(GetBladePreset());
    }
    if (material_preset_.WasDeleted()) {
        RememberMaterialPreset(draws ? &materials.custom_draw : &materials.custom_cut);
        StoreToMaterialPreset(GetMaterialPreset(), false);
        GetMaterialPreset()->SetHolder(GetBladePreset());
    }
}

// Values between a preset and this record

void CVX_VornCutterSettingsToolData::ApplyBladePreset(const Blade* preset)
{
    if (!preset)
        return;
    holder_kind = preset->type == PresetType::Draw ? HolderKind::Pen : HolderKind::Blade;
    if (preset->fields & Blade::Offset)
        offset = preset->offset;
    else if (preset->fields & Blade::OffsetIndex)
        offset_index = preset->offset_index;
    if (preset->fields & Blade::Overcut)
        overcut = preset->overcut;
    else if (preset->fields & Blade::OvercutIndex)
        overcut_index = preset->overcut_index;
    auto_blade = preset->fields.Has(Blade::AutoBlade);
}

void CVX_VornCutterSettingsToolData::StoreToBladePreset(Blade* preset) const
{
    if (!preset)
        return;
    preset->type = holder_kind == HolderKind::Pen ? PresetType::Draw : PresetType::Cut;
    if (preset->fields & Blade::Offset)
        preset->offset = static_cast<int32_t>(offset);
    else if (preset->fields & Blade::OffsetIndex)
        preset->offset_index = offset_index;
    if (preset->fields & Blade::Overcut)
        preset->overcut = static_cast<int32_t>(overcut);
    else if (preset->fields & Blade::OvercutIndex)
        preset->overcut_index = overcut_index;
}

void CVX_VornCutterSettingsToolData::ApplyMaterialPreset(const Material* preset)
{
    if (!preset)
        return;
    for (const auto& value : shared_values) {
        if (preset->fields & value.field)
            this->*value.tool = preset->*value.preset;
    }
    if (preset->fields & Material::Offset)
        offset = preset->offset;
    else if (preset->fields & Material::OffsetIndex)
        offset_index = preset->offset_index;
    if (preset->fields & Material::Overcut)
        overcut = preset->overcut;
    else if (preset->fields & Material::OvercutIndex)
        overcut_index = preset->overcut_index;
    if (!(preset->fields & Material::Blade) || !settings)
        return;
    if (Blade* blade = FindBlade(*this, *preset))
        return SetBladePreset(blade);
    holder_kind = HolderKind::Blade;
    auto_blade = false;
    RememberBladePreset(&settings->GetBladePresets(holder).custom_cut);
}

void CVX_VornCutterSettingsToolData::StoreToMaterialPreset(Material* preset, bool all_fields) const
{
    if (!preset)
        return;
    for (const auto& value : shared_values) {
        if (all_fields || preset->fields & value.field)
            preset->*value.preset = this->*value.tool;
    }
    if (all_fields || preset->fields & Material::Offset)
        preset->offset = static_cast<int32_t>(offset);
    else if (preset->fields & Material::OffsetIndex)
        preset->offset_index = offset_index;
    if (all_fields || preset->fields & Material::Overcut)
        preset->overcut = static_cast<int32_t>(overcut);
    else if (preset->fields & Material::OvercutIndex)
        preset->overcut_index = overcut_index;
}

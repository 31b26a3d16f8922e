// The presets of a model: built-in ones, and the user's in two files.

#include "cutting/catalogue/cutter_settings.h"
#include "cutting/catalogue/model_class.h"
#include "foundation/file_path.h"
#include "foundation/wide_buffer.h"
#include "platform/system/format.h"

namespace {

std::wstring GetPresetName(const wchar_t* name, TextId text_id)
{
    CVX_WideBuffer text(name);
    if (text_id)
        text.LoadResource(text_id);
    return text.ToStdString();
}

template<class Value>
void Carry(CVX_VornCutMaterialPreset& preset, CVX_VornCutMaterialPreset::Field field, Value& value, int32_t row_value)
{
    if (row_value == keep)
        return;
    value = row_value;
    preset.fields |= field;
}

CVX_FilePath GetPresetPath(const CVX_FilePath& folder, const wchar_t* pattern, const std::wstring& key)
{
    CVX_FilePath path;
    path.CombineFolder(Format(pattern, key), folder);
    return path;
}

// The older file serves until there is one of the newer name.
CVX_FilePath FindPresetFile(const CVX_FilePath& folder, const wchar_t* pattern, const std::wstring& key,
                            const std::wstring& older_key)
{
    const CVX_FilePath path = GetPresetPath(folder, pattern, key);
    return path.Exists() ? path : GetPresetPath(folder, pattern, older_key);
}

constexpr const wchar_t* blade_file = L"Blade_%s.xml";
constexpr const wchar_t* material_file = L"Cut_%s.xml";

} // namespace

CVX_VornBladePresetManager& CVX_VornCutterSettings::GetBladePresets(int32_t holder)
{
    return holder == 1 && second_blade_presets_ ? *second_blade_presets_ : blade_presets_;
}

CVX_VornCutMaterialPresetManager& CVX_VornCutterSettings::GetMaterialPresets(int32_t holder)
{
    return holder == 1 && second_material_presets_ ? *second_material_presets_ : material_presets_;
}

// What the custom presets carry: places in lists where the model has such lists.
void CVX_VornCutterSettings::PrepareCustomPresets()
{
    if (model.more.offsets.empty())
        return;
    using Blade = CVX_VornBladePreset;
    using Material = CVX_VornCutMaterialPreset;
    for (int32_t holder : {0, 1}) {
        GetBladePresets(holder).SetFieldFlags(Blade::OffsetIndex | Blade::OvercutIndex);
        CVX_VornCutMaterialPresetManager& materials = GetMaterialPresets(holder);
        for (Material* preset : {&materials.custom_cut, &materials.custom_draw}) {
            preset->fields &= ~(Material::Offset | Material::Overcut);
            preset->fields |= Material::OffsetIndex | Material::OvercutIndex;
        }
    }
}

// Built-in presets

void CVX_VornCutterSettings::AddDefaultBladePresets()
{
    if (model.more.blades.empty()) {
        constexpr CVX_VornBladePreset::Fields in_steps = CVX_VornBladePreset::Offset | CVX_VornBladePreset::Overcut;
        blade_presets_.AddBuiltIn(
            {L"Blade", model.more.blade.offset, model.more.blade.overcut, in_steps, PresetType::Cut}, true);
        blade_presets_.AddBuiltIn({L"Pen", 0, 0, in_steps, PresetType::Draw}, false);
    }
    for (const BladeRow& row : model.more.blades) {
        blade_presets_.AddBuiltIn({GetPresetName(row.name, row.text_id), row.offset, row.overcut, row.fields, row.type},
                                  row.selected);
    }
}

void CVX_VornCutterSettings::AddBuiltInMaterialPresets()
{
    const auto& values = model.more.material;
    if (model.more.materials.empty()) {
        AddMaterial(0, {L"Cut", values.cut_speed, values.cut_pressure, MaterialRow::Selected});
        AddMaterial(0, {L"Pen", values.pen_speed, values.pen_pressure, MaterialRow::Pen});
    }
    for (const MaterialRow& row : model.more.materials)
        AddMaterial(0, row);
    for (const MaterialRow& row : model.more.second_materials)
        AddMaterial(1, row);
}

void CVX_VornCutterSettings::AddMaterial(int32_t holder, const MaterialRow& row)
{
    using Preset = CVX_VornCutMaterialPreset;
    const bool draw = row.role == MaterialRow::Pen || row.role == MaterialRow::SelectedPen;
    Preset preset(GetPresetName(row.name, row.more.text_id), row.speed, row.pressure,
                  draw ? PresetType::Draw : PresetType::Cut);
    Carry(preset, Preset::Passes, preset.passes, row.more.passes);
    Carry(preset, Preset::UpSpeed, preset.up_speed, row.more.up_speed);
    Carry(preset, Preset::PlungeSpeed, preset.plunge_speed, row.more.head_speed);
    Carry(preset, Preset::LiftSpeed, preset.lift_speed, row.more.head_speed);
    Carry(preset, Preset::StartDepth, preset.start_depth, row.more.start_depth);
    Carry(preset, Preset::EndDepth, preset.end_depth, row.more.end_depth);
    Carry(preset, Preset::OffsetIndex, preset.offset_index, row.more.offset_index);
    if (row.more.offset_index != keep)
        preset.fields |= Preset::OvercutIndex;
    if (row.more.creasing) {
        preset.creasing = true;
        preset.fields |= Preset::Creasing;
    }
    if (draw || row.role == MaterialRow::CuttingPen) {
        const bool by_hand = row.role != MaterialRow::SelectedPen && !row.more.creasing;
        preset.SetHolder(by_hand ? &blade_presets_.custom_draw : &blade_presets_.GetDefaultDrawOrCustom());
    }
    const bool selected = row.role == MaterialRow::Selected || row.role == MaterialRow::SelectedPen;
    GetMaterialPresets(holder).AddBuiltIn(preset, selected);
}

void CVX_VornCutterSettings::SetCustomMaterialPresetValues()
{
    using Preset = CVX_VornCutMaterialPreset;
    const auto set = [&](Preset& preset, int32_t speed, int32_t pressure, const CVX_VornBladePreset& blade) {
        preset.speed = speed;
        preset.pressure = pressure;
        preset.fields |= Preset::Speed | Preset::Pressure;
        if (HasOption(ModelOption::UpSpeedFollows)) {
            preset.up_speed = speed;
            preset.fields |= Preset::UpSpeed;
        }
        preset.SetHolder(&blade);
    };
    const auto& values = model.more.material;
    const CVX_VornBladePreset* blade = blade_presets_.GetDefaultCut();
    for (int32_t holder : {0, 1}) {
        CVX_VornCutMaterialPresetManager& manager = GetMaterialPresets(holder);
        set(manager.custom_cut, values.cut_speed, values.cut_pressure, blade ? *blade : blade_presets_.custom_cut);
        manager.custom_cut.blade_depth = model.more.blade_depth;
        set(manager.custom_draw, values.pen_speed, values.pen_pressure, blade_presets_.GetDefaultDrawOrCustom());
    }
}

// Files

void CVX_VornCutterSettings::SetPresetFileNames(std::wstring_view key, std::wstring_view older_key)
{
    preset_file_key_ = key;
    older_preset_file_key_ = older_key;
}

void CVX_VornCutterSettings::LoadPresets(const CVX_FilePath& folder)
{
    const CVX_FilePath blades = FindPresetFile(folder, blade_file, preset_file_key_, older_preset_file_key_);
    const CVX_FilePath materials = FindPresetFile(folder, material_file, preset_file_key_, older_preset_file_key_);
    if (!holders_.empty()) {
        blade_presets_.Update(blades);
        material_presets_.Update(materials);
        for (Holder& holder : holders_) {
            for (CVX_VornCutterSettingsToolData* tool : {&holder.cut, &holder.draw})
                tool->TakeCustomPresets(GetMaterialPresets(tool->holder), GetBladePresets(tool->holder));
        }
        return;
    }
    AddDefaultBladePresets();
    blade_presets_.Load(blades, false);
    AddBuiltInMaterialPresets();
    SetCustomMaterialPresetValues();
    material_presets_.Load(materials, false);
    material_presets_.RefreshLists();
    BuildToolRecords();
}

bool CVX_VornCutterSettings::SavePresets(const CVX_FilePath& folder)
{
    const bool blades_saved = SaveBladePresets(folder);
    return SaveMaterialPresets(folder) && blades_saved;
}

bool CVX_VornCutterSettings::SaveBladePresets(const CVX_FilePath& folder)
{
    return blade_presets_.Save(GetPresetPath(folder, blade_file, preset_file_key_), false);
}

bool CVX_VornCutterSettings::SaveMaterialPresets(const CVX_FilePath& folder)
{
    return material_presets_.Save(GetPresetPath(folder, material_file, preset_file_key_), false);
}

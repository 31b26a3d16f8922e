// The values with which one holder of a machine cuts or draws.
#pragma once

#include "cutting/catalogue/blade_preset.h"
#include "cutting/catalogue/material_preset.h"

#include <cstdint>
#include <memory>

class CVX_VornBladePresetManager;
class CVX_VornCutMaterialPresetManager;
class CVX_VornCutterSettings;

enum class HolderKind : int32_t { Blade = 0, Pen = 1 }; // what a holder carries

// Copies are as good as the original: jobs and objects keep their own. A copy must not outlive the machine's settings;
// presets may be deleted at any time, the record then has none.
class CVX_VornCutterSettingsToolData {
public:
    CVX_VornCutterSettingsToolData() = default;
    CVX_VornCutterSettingsToolData(CVX_VornCutterSettings* owner, HolderKind kind, int32_t index)
        : settings(owner), holder(index), holder_kind(kind)
    {
    }

    void CopyFrom(const CVX_VornCutterSettingsToolData& other) { *this = other; }
    std::unique_ptr<CVX_VornCutterSettingsToolData> Clone() const;
    void SetHolderKind(HolderKind kind) { holder_kind = kind; }
    HolderKind GetHolderKind() const { return holder_kind; }

    // The presets that the values come from. Setting one applies it, remembering doesn't; null is none.
    CVX_VornCutMaterialPreset* GetMaterialPreset() const { return material_preset_.Get(); }
    void SetMaterialPreset(CVX_VornCutMaterialPreset* preset);
    void RememberMaterialPreset(CVX_VornCutMaterialPreset* preset) { material_preset_ = preset; }
    CVX_VornBladePreset* GetBladePreset() const { return blade_preset_.Get(); }
    void SetBladePreset(CVX_VornBladePreset* preset);
    void RememberBladePreset(CVX_VornBladePreset* preset) { blade_preset_ = preset; }
    // In the place of those that were deleted: the values stay, as if they were set by hand.
    void TakeCustomPresets(CVX_VornCutMaterialPresetManager& materials, CVX_VornBladePresetManager& blades);

    // Values between a preset and this record, those that the preset carries. Null changes nothing.
    void ApplyBladePreset(const CVX_VornBladePreset* preset);
    void ApplyMaterialPreset(const CVX_VornCutMaterialPreset* preset);
    void StoreToBladePreset(CVX_VornBladePreset* preset) const;
    void StoreToMaterialPreset(CVX_VornCutMaterialPreset* preset, bool all_fields) const;

    CVX_VornCutterSettings* settings = nullptr;
    int32_t holder = 0;
    HolderKind holder_kind = HolderKind::Blade;
    bool force_cut_draw = false;    // a blade cuts lines that are to be drawn too, a pen draws those to be cut
    bool prompt = false;            // before the tool is used
    bool auto_blade = false;        // it sets its depth by itself
    double offset = 0, overcut = 0; // steps
    int32_t offset_index = 0, overcut_index = 0; // where the model has lists of them
    int32_t speed = 0, pressure = 0;             // levels, as the user chooses them
    int32_t quality = 0;
    int32_t passes = 1;
    int32_t blade_depth = 1;
    int32_t start_depth = 0, end_depth = 0;
    int32_t up_speed = 0, plunge_speed = 0, lift_speed = 0;

private:
    PresetReference<CVX_VornCutMaterialPreset> material_preset_;
    PresetReference<CVX_VornBladePreset> blade_preset_;
};

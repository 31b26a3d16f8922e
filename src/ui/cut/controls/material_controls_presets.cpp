// The buttons that add and delete the user's presets. Each change is written to the model's files at once.

#include "document/project/project.h"
#include "foundation/app_folders.h"
#include "foundation/language.h"
#include "resources/strings/cut_panes.h"
#include "ui/cut/controls/material_controls.h"
#include "ui/cut/dialogs/preset_dialogs.h"
#include "ui/toolkit/dialog.h"
#include "ui/toolkit/message_box.h"

namespace {

using Controls = CVX_VornCutSettingsMaterialControls4;
using Materials = CVX_VornCutMaterialPresetManager;

// Before each change: another copy of the program may have saved its own since this window was opened.
void UpdatePresets(CVX_VornCutterSettings& settings)
{
    settings.LoadPresets(GetAppFolderSet().presets);
}

void SavePresets(CVX_VornCutterSettings& settings, CVX_Window owner)
{
    if (!settings.SavePresets(GetAppFolderSet().presets))
        ShowErrorMessageById(owner, text::Error, text::ThePresetsCouldNotBeSaved);
}

} // namespace

std::vector<Controls::Tool*> Controls::GetAllTools()
{
    std::vector<Tool*> tools;
    for (int32_t holder = 0; holder < GetSettings().GetToolCount(); ++holder)
        tools.insert(tools.end(), {GetSettings().GetCutTool(holder), GetSettings().GetDrawTool(holder)});
    if (trial) {
        for (Tool& tool : trial->tools)
            tools.push_back(&tool);
    }
    return tools;
}

void Controls::AddMaterialPreset()
{
    SaveControls();
    Material preset = DescribeMaterial();
    if (!RunAddPresetDialog(host_, cutter_, GetSavedMaterials(), preset))
        return;
    UpdatePresets(GetSettings());
    Materials& all = GetSavedMaterials().GetOwner();
    if (const Material* old = all.FindInLists(preset.name, Materials::user_list)) {
        project_.ApplyMaterialPresetChange(*old, preset);
        all.ReplaceUser(*old, preset);
    } else {
        all.AddUser(preset, Materials::for_all_holders | Materials::mark_modified);
    }
    all.RefreshLists();
    SavePresets(GetSettings(), host_);
    tool_->SetMaterialPreset(GetSavedMaterials().FindInLists(preset.name, Materials::user_list));
    ShowToolData(tool_);
}

void Controls::DeleteMaterialPreset()
{
    const Material* chosen = GetChosenMaterial();
    if (!chosen || chosen->locked)
        return;
    UpdatePresets(GetSettings());
    const Material gone = *chosen;
    for (Tool* tool : GetAllTools()) {
        if (const Material* preset = tool->GetMaterialPreset(); !preset || preset->locked || !preset->IsSame(gone))
            continue;
        Materials& own = GetMaterials(tool->tool_index, trial && trial->FindHolder(*tool) >= 0);
        Material& custom = gone.type == PresetType::Draw ? own.custom_draw : own.custom_cut;
        tool->StoreToMaterialPreset(&custom, false);
        custom.SetHolder(tool->GetBladePreset());
        tool->RememberMaterialPreset(&custom);
    }
    Materials& all = GetSavedMaterials().GetOwner();
    all.RemoveUserAt(all.IndexOf(all.FindInLists(gone.name, Materials::user_list)) - all.GetFirstUserIndex());
    SavePresets(GetSettings(), host_);
    ShowToolData(tool_);
}

void Controls::AddBladePreset()
{
    SaveControls();
    CVX_VornBladePresetManager& blades = GetBlades();
    const Blade* chosen = blades.GetAt(blades_.list.GetCurSel());
    if (!chosen)
        return;
    Blade preset(TranslateName(chosen->name), 0, 0, 0, chosen->type);
    if (Has(Capability::OffsetBox) || Has(Capability::OffsetList))
        preset.fields |= Has(Capability::OffsetBox) ? Blade::Offset : Blade::OffsetIndex;
    if (Has(Capability::OvercutBox) || Has(Capability::OvercutList))
        preset.fields |= Has(Capability::OvercutBox) ? Blade::Overcut : Blade::OvercutIndex;
    tool_->StoreToBladePreset(&preset);
    if (!RunAddBladePresetDialog(host_, GetSettings(), preset))
        return;

    UpdatePresets(GetSettings());
    Blade* kept = blades.FindUserByName(preset.name);
    if (kept) {
        kept->type = preset.type;
        tool_->StoreToBladePreset(kept);
    } else {
        kept = &blades.AddUser(preset);
    }
    blades.GetOwner().SetModified(true);
    SavePresets(GetSettings(), host_);
    tool_->SetBladePreset(kept);
    const Material* material = tool_->GetMaterialPreset();
    FollowEdit(Material::Holder, material && material->holder == kept->name);
    ShowToolData(tool_);
}

void Controls::DeleteBladePreset()
{
    const Blade* chosen = GetBlades().GetAt(blades_.list.GetCurSel());
    if (!chosen || chosen->locked)
        return;
    UpdatePresets(GetSettings());
    for (Tool* tool : GetAllTools()) {
        if (tool->GetBladePreset() != chosen)
            continue;
        CVX_VornBladePresetManager& own = GetBlades(tool->tool_index, trial && trial->FindHolder(*tool) >= 0);
        Blade& custom = chosen->type == PresetType::Draw ? own.custom_draw : own.custom_cut;
        tool->StoreToBladePreset(&custom);
        tool->RememberBladePreset(&custom);
    }
    GetBlades().RemoveUser(chosen);
    SavePresets(GetSettings(), host_);
    FollowEdit(Material::Holder, false);
    ShowToolData(tool_);
}

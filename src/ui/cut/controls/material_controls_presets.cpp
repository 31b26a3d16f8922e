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

void SavePresets(CVX_VornCutterSettings& settings, CVX_Window owner)
{
    if (!settings.SavePresets(GetAppFolderSet().presets))
        ShowErrorMessageById(owner, text::Error, text::ThePresetsCouldNotBeSaved);
}

} // namespace

// Before and after each change: another copy of the program may have saved its own since this window was opened.
void Controls::UpdatePresets()
{
    GetSettings().LoadPresets(GetAppFolderSet().presets);
    if (!trial)
        return;
    for (Tool& tool : trial->tools)
        tool.TakeCustomPresets(GetMaterials(tool.holder, true), GetBlades(tool.holder, true));
}

void Controls::AddMaterialPreset()
{
    SaveControls();
    Material preset = DescribeMaterial();
    if (!RunAddPresetDialog(host_, cutter_, GetSavedMaterials(), preset))
        return;
    UpdatePresets();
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
    const std::wstring name = chosen->name;
    UpdatePresets();
    Materials& all = GetSavedMaterials().GetOwner();
    all.RemoveUserAt(all.IndexOf(all.FindInLists(name, Materials::user_list)) - all.GetFirstUserIndex());
    SavePresets(GetSettings(), host_);
    UpdatePresets();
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

    UpdatePresets();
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
    FollowEdit(Material::Blade, material && material->blade == kept->name);
    ShowToolData(tool_);
}

void Controls::DeleteBladePreset()
{
    const Blade* chosen = GetBlades().GetAt(blades_.list.GetCurSel());
    if (!chosen || chosen->locked)
        return;
    const std::wstring name = chosen->name;
    UpdatePresets();
    GetBlades().RemoveUser(GetBlades().FindUserByName(name));
    SavePresets(GetSettings(), host_);
    UpdatePresets();
    FollowEdit(Material::Blade, false);
    ShowToolData(tool_);
}

#include "ui/cut/machine_families.h"

#include "cutting/catalogue/cutter_brand.h"
#include "ui/cut/dialogs/cutter_settings_dialog.h"
#include "ui/cut/dialogs/test_cut_dialog.h"
#include "ui/cut/window/cut_settings_dialog.h"
#include "ui/toolkit/dialog.h"

#include <algorithm>
#include <map>
#include <vector>

namespace {

using enum CutDialog;

constexpr int32_t last_cutter_id = 121;
constexpr int32_t without_windows[] = {22, 33, 34, 40, 92, 119};

struct FamilyRow {
    std::vector<int32_t> cutter_ids; // none: all others
    MachineFamily family;
};

const FamilyRow families[] = {
    {{27}, {.cut_window = CutSettings}},
    {{35, 39, 86, 105},
     {.cut_window = CutSettings, .cutter_settings = CutterSettings, .auto_print_cut = AutoPrintToCut}},
    {{56},
     {CutSettings, CutterSettings, TestCut, KnkForcePrintToCut, KnkForceAutoPrintToCut, Calibrate, CalibrateEdit,
      AutoMarkCalibrateEdit, SetOrigin, ReplaceTool}},
    {{57},
     {CutSettings, CutterSettings, TestCut, PrintToCut, AutoPrintToCut, Calibrate, KnkOrbitCalibrateEdit,
      AutoMarkCalibrateEdit, SetOrigin, ReplaceTool}},
    {{71},
     {CutSettings, CutterSettings, TestCut, PrintToCut, PazzlesAutoPrintToCut, Calibrate, CalibrateEdit,
      AutoMarkCalibrateEdit, SetOrigin, ReplaceTool}},
    {{93, 94, 95, 96, 97, 98, 118},
     {.cut_window = CutSettings, .auto_print_cut = SilhouettePrintToCut, .calibration_edit = SilhouetteCalibrateEdit}},
    {{99, 100, 101}, {.cutter_settings = CutterSettings}},
    {{},
     {CutSettings, CutterSettings, TestCut, PrintToCut, AutoPrintToCut, Calibrate, CalibrateEdit, AutoMarkCalibrateEdit,
      SetOrigin, ReplaceTool}},
};

constexpr int32_t any_cutter = 0;

std::map<std::pair<CutDialog, int32_t>, CutDialogFactory>& Factories()
{
    static std::map<std::pair<CutDialog, int32_t>, CutDialogFactory> factories;
    return factories;
}

CutDialogFactory FindFactory(CutDialog kind, int32_t cutter_id)
{
    for (const int32_t id : {cutter_id, any_cutter}) {
        if (const auto found = Factories().find({kind, id}); found != Factories().end())
            return found->second;
    }
    return nullptr;
}

} // namespace

const MachineFamily* FindMachineFamily(int32_t cutter_id)
{
    if (cutter_id < 1 || cutter_id > last_cutter_id || std::ranges::count(without_windows, cutter_id))
        return nullptr;
    const auto serves = [&](const FamilyRow& row) {
        return row.cutter_ids.empty() || std::ranges::count(row.cutter_ids, cutter_id);
    };
    return &std::ranges::find_if(families, serves)->family;
}

int GetDialogTemplate(CutDialog kind, int32_t cutter_id)
{
    switch (kind) {
    case None: return 0;
    case CutSettings: return 612;
    case CutterSettings: return cutter_id == 99 ? 630 : cutter_id == 100 ? 642 : cutter_id == 32 ? 846 : 589;
    case TestCut: return 850;
    case PrintToCut:
    case AutoPrintToCut: return 864;
    case KnkForcePrintToCut:
    case KnkForceAutoPrintToCut: return 928;
    case PazzlesAutoPrintToCut: return 860;
    case SilhouettePrintToCut: return 556;
    case Calibrate: return 455;
    case CalibrateEdit:
    case SilhouetteCalibrateEdit:
    case AutoMarkCalibrateEdit: return 461;
    case KnkOrbitCalibrateEdit: return 938;
    case SetOrigin: return 886;
    case ReplaceTool: return 911;
    }
    return 0;
}

void SetCutDialogFactory(CutDialog kind, std::initializer_list<int32_t> cutter_ids, CutDialogFactory factory)
{
    for (const int32_t id : cutter_ids)
        Factories()[{kind, id}] = factory;
}

void SetCutDialogFactory(CutDialog kind, CutDialogFactory factory)
{
    SetCutDialogFactory(kind, {any_cutter}, factory);
}

std::unique_ptr<CVX_Dialog> CreateCutDialog(CutDialog kind, const CutContext& cut)
{
    const CutDialogFactory factory = FindFactory(kind, cut.GetCutter().brand.id);
    return factory ? factory(cut) : nullptr;
}

bool HasCutDialog(CutDialog kind, int32_t cutter_id)
{
    return FindFactory(kind, cutter_id) != nullptr;
}

CutDialog FindPrintCutDialog(CVX_VornCutter& cutter)
{
    const MachineFamily* family = FindMachineFamily(cutter.brand.id);
    if (!family || !cutter.GetRegMarks())
        return None;
    const bool automatic = cutter.GetSettings().GetPrintCutMode() == PrintCutMode::Automatic;
    const CutDialog kind = automatic ? family->auto_print_cut : family->print_cut;
    return HasCutDialog(kind, cutter.brand.id) ? kind : None;
}

void RegisterCutDialogs()
{
    constexpr int32_t gcc = 32;
    SetCutDialogFactory(CutSettings, CreateCutSettingsDialog);
    SetCutDialogFactory(CutterSettings, CreateCutterSettingsDialog);
    SetCutDialogFactory(TestCut, {gcc}, CreateTestCutDialog);
}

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

using enum Brand;
using enum CutDialog;

struct FamilyRow {
    std::vector<Brand> brands; // none: all others
    MachineFamily family;
};

const FamilyRow families[] = {
    {{Pembrolin}, {.cut_window = CutSettings}},
    {{Gerber, Graphtec, Roland, Ssk},
     {.cut_window = CutSettings, .cutter_settings = CutterSettings, .auto_print_cut = AutoPrintToCut}},
    {{KnkForce},
     {CutSettings, CutterSettings, TestCut, KnkForcePrintToCut, KnkForceAutoPrintToCut, Calibrate, CalibrateEdit,
      AutoMarkCalibrateEdit, SetOrigin, ReplaceTool}},
    {{KnkOrbit},
     {CutSettings, CutterSettings, TestCut, PrintToCut, AutoPrintToCut, Calibrate, KnkOrbitCalibrateEdit,
      AutoMarkCalibrateEdit, SetOrigin, ReplaceTool}},
    {{PazzlesVue},
     {CutSettings, CutterSettings, TestCut, PrintToCut, PazzlesAutoPrintToCut, Calibrate, CalibrateEdit,
      AutoMarkCalibrateEdit, SetOrigin, ReplaceTool}},
    {{Silhouette, SilhouetteCameo3, SilhouetteCameo4, SilhouetteCurio, SilhouettePortrait2, SilhouettePortrait3, Xyron},
     {.cut_window = CutSettings, .auto_print_cut = SilhouettePrintToCut, .calibration_edit = SilhouetteCalibrateEdit}},
    {{},
     {CutSettings, CutterSettings, TestCut, PrintToCut, AutoPrintToCut, Calibrate, CalibrateEdit, AutoMarkCalibrateEdit,
      SetOrigin, ReplaceTool}},
};

constexpr Brand any_brand{};

std::map<std::pair<CutDialog, Brand>, CutDialogFactory>& Factories()
{
    static std::map<std::pair<CutDialog, Brand>, CutDialogFactory> factories;
    return factories;
}

CutDialogFactory FindFactory(CutDialog kind, Brand brand)
{
    for (const Brand key : {brand, any_brand}) {
        if (const auto found = Factories().find({kind, key}); found != Factories().end())
            return found->second;
    }
    return nullptr;
}

} // namespace

const MachineFamily& GetMachineFamily(Brand brand)
{
    const auto serves = [&](const FamilyRow& row) {
        return row.brands.empty() || std::ranges::count(row.brands, brand);
    };
    return std::ranges::find_if(families, serves)->family;
}

int GetDialogTemplate(CutDialog kind, Brand brand)
{
    switch (kind) {
    case None: return 0;
    case CutSettings: return 612;
    case CutterSettings: return brand == Gcc ? 846 : 589;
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

void SetCutDialogFactory(CutDialog kind, std::initializer_list<Brand> brands, CutDialogFactory factory)
{
    for (const Brand brand : brands)
        Factories()[{kind, brand}] = factory;
}

void SetCutDialogFactory(CutDialog kind, CutDialogFactory factory)
{
    SetCutDialogFactory(kind, {any_brand}, factory);
}

std::unique_ptr<CVX_Dialog> CreateCutDialog(CutDialog kind, const CutContext& cut)
{
    const CutDialogFactory factory = FindFactory(kind, cut.GetCutter().brand.id);
    return factory ? factory(cut) : nullptr;
}

bool HasCutDialog(CutDialog kind, Brand brand)
{
    return FindFactory(kind, brand) != nullptr;
}

CutDialog FindPrintCutDialog(CVX_VornCutter& cutter)
{
    if (!cutter.GetRegMarks())
        return None;
    const MachineFamily& family = GetMachineFamily(cutter.brand.id);
    const bool automatic = cutter.GetSettings().GetPrintCutMode() == PrintCutMode::Automatic;
    const CutDialog kind = automatic ? family.auto_print_cut : family.print_cut;
    return HasCutDialog(kind, cutter.brand.id) ? kind : None;
}

void RegisterCutDialogs()
{
    SetCutDialogFactory(CutSettings, CreateCutSettingsDialog);
    SetCutDialogFactory(CutterSettings, CreateCutterSettingsDialog);
    SetCutDialogFactory(TestCut, {Gcc}, CreateTestCutDialog);
}

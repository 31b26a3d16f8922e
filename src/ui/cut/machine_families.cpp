#include "ui/cut/machine_families.h"

#include "cutting/catalogue/cutter_brand.h"
#include "resources/dialogs/cut.h"
#include "resources/dialogs/cut_panes.h"
#include "resources/dialogs/machine_control.h"
#include "ui/cut/dialogs/cutter_settings_dialog.h"
#include "ui/cut/dialogs/test_cut_dialog.h"
#include "ui/cut/window/cut_settings_dialog.h"
#include "ui/toolkit/dialog.h"

#include <algorithm>
#include <map>

namespace {

using enum Brand;
using enum CutDialog;

struct FamilyRow {
    std::initializer_list<Brand> brands;
    MachineFamily family;
};

// Brands that aren't here have the usual windows.
constexpr FamilyRow families[] = {
    {{BlackCat, Foison, Knk, Koala, MyDigiDi, OmniSignPlus, SilverBullet},
     {.print_cut = FoisonPrintToCut,
      .calibration = FoisonCalibrate,
      .auto_mark_calibration_edit = FoisonAutoMarkCalibrateEdit}},
    {{GotaDeTinta, Saga}, {.auto_mark_calibration_edit = FoisonAutoMarkCalibrateEdit}},
    {{HefeiKaxing, HoustonInstrument, MyCut, Summa, Teneth},
     {.auto_mark_calibration_edit = HobbyCutAutoMarkCalibrateEdit}},
    {{USCutter},
     {.print_cut = USCutterPrintToCut,
      .calibration = USCutterCalibrate,
      .auto_mark_calibration_edit = HobbyCutAutoMarkCalibrateEdit}},
    {{BossKut}, {.print_cut = GazellePrintToCut, .calibration = FoisonCalibrate}},
    {{Janome}, {.print_cut = JanomePrintToCut, .calibration = JanomeCalibrate}},
    {{Rheinstern}, {.print_cut = PrintToCut, .calibration = RheinsternCalibrate}},
    {{KnkForce},
     {.print_cut = KnkForcePrintToCut, .auto_print_cut = KnkForceAutoPrintToCut, .calibration = FoisonCalibrate}},
    {{KnkOrbit},
     {.auto_print_cut = KnkOrbitAutoPrintToCut,
      .calibration = KnkOrbitCalibrate,
      .calibration_edit = KnkOrbitCalibrateEdit}},
    {{Gcc},
     {.auto_print_cut = GccAutoPrintToCut,
      .auto_mark_calibration_edit = FoisonAutoMarkCalibrateEdit,
      .cutter_settings = GccCutterSettings,
      .test_cut = GccTestCut}},
    {{Graphtec, Ssk, VinylExpress}, {.auto_print_cut = GraphtecAutoPrintToCut}},
    {{PazzlesVue}, {.auto_print_cut = PazzlesAutoPrintToCut}},
    {{Pembrolin}, {.cutter_settings = None}},
    {{Silhouette, SilhouetteCameo3, SilhouetteCameo4, SilhouetteCurio, SilhouettePortrait2, SilhouettePortrait3, Xyron},
     {.auto_print_cut = SilhouettePrintToCut, .calibration_edit = SilhouetteCalibrateEdit, .cutter_settings = None}},
};

constexpr const FamilyRow* FindRow(Brand brand)
{
    return std::ranges::find_if(families, [&](const FamilyRow& row) { return std::ranges::count(row.brands, brand); });
}

static_assert([] {
    for (const FamilyRow& row : families) {
        for (const Brand brand : row.brands) {
            if (FindRow(brand) != &row)
                return false; // it stands in two rows
        }
    }
    return true;
}());

std::map<CutDialog, CutDialogFactory>& Factories()
{
    static std::map<CutDialog, CutDialogFactory> factories;
    return factories;
}

} // namespace

const MachineFamily& GetMachineFamily(Brand brand)
{
    static constexpr MachineFamily usual;
    const FamilyRow* row = FindRow(brand);
    return row == std::end(families) ? usual : row->family;
}

DialogId GetDialogTemplate(CutDialog kind)
{
    switch (kind) {
    case None: return DialogId{};
    case CutSettings: return dialog::cut_settings::Template;
    case CutterSettings: return dialog::cutter_settings::Template;
    case GccCutterSettings: return dialog::settings_of_gcc::Template;
    case GccTestCut: return dialog::test_cut_of_gcc::Template;
    case SetOrigin: return dialog::set_origin::Template;
    case ReplaceTool: return dialog::replace_tool::Template;
    case PrintToCut:
    case FoisonPrintToCut:
    case GazellePrintToCut:
    case JanomePrintToCut:
    case USCutterPrintToCut:
    case AutoPrintToCut:
    case GccAutoPrintToCut:
    case GraphtecAutoPrintToCut:
    case KnkOrbitAutoPrintToCut: return dialog::print_and_cut::Template;
    case KnkForcePrintToCut:
    case KnkForceAutoPrintToCut: return dialog::print_and_cut_of_knk_force::Template;
    case PazzlesAutoPrintToCut: return dialog::print_and_cut_of_pazzles::Template;
    case SilhouettePrintToCut: return dialog::silhouette_print_and_cut::Template;
    case FoisonCalibrate:
    case JanomeCalibrate:
    case KnkOrbitCalibrate:
    case RheinsternCalibrate:
    case USCutterCalibrate: return dialog::calibrate_laser::Template;
    case CalibrateEdit:
    case SilhouetteCalibrateEdit:
    case FoisonAutoMarkCalibrateEdit:
    case HobbyCutAutoMarkCalibrateEdit: return dialog::calibrate_laser_values::Template;
    case KnkOrbitCalibrateEdit: return dialog::calibrate::Template;
    }
    return DialogId{};
}

void SetCutDialogFactory(CutDialog kind, CutDialogFactory factory)
{
    Factories()[kind] = factory;
}

std::unique_ptr<CVX_Dialog> CreateCutDialog(CutDialog kind, const CutContext& cut)
{
    const auto found = Factories().find(kind);
    return found == Factories().end() ? nullptr : found->second(cut);
}

CutDialog FindPrintCutDialog(CVX_VornCutter& cutter)
{
    if (!cutter.GetRegMarks())
        return None;
    const MachineFamily& family = GetMachineFamily(cutter.brand.id);
    const bool automatic = cutter.GetSettings().GetPrintCutMode() == PrintCutMode::Automatic;
    return automatic ? family.auto_print_cut : family.print_cut;
}

void RegisterCutDialogs()
{
    SetCutDialogFactory(CutSettings, CreateCutSettingsDialog);
    SetCutDialogFactory(CutterSettings, CreateCutterSettingsDialog);
    SetCutDialogFactory(GccCutterSettings, CreateCutterSettingsDialog);
    SetCutDialogFactory(GccTestCut, CreateTestCutDialog);
}

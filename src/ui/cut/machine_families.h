// Which windows the machines of a family have, by the brand, and who makes them.
#pragma once

#include "cutting/catalogue/brand.h"
#include "ui/cut/cut_context.h"

#include <initializer_list>

class CVX_Dialog;

enum class CutDialog {
    None,
    CutSettings,
    CutterSettings,
    TestCut,
    PrintToCut,
    AutoPrintToCut,
    KnkForcePrintToCut,
    KnkForceAutoPrintToCut,
    PazzlesAutoPrintToCut,
    SilhouettePrintToCut,
    Calibrate,
    CalibrateEdit,
    KnkOrbitCalibrateEdit,
    SilhouetteCalibrateEdit,
    AutoMarkCalibrateEdit,
    SetOrigin,
    ReplaceTool,
};

// The window for each occasion
struct MachineFamily {
    CutDialog cut_window = CutDialog::None;
    CutDialog cutter_settings = CutDialog::None;
    CutDialog test_cut = CutDialog::None;
    CutDialog print_cut = CutDialog::None, auto_print_cut = CutDialog::None;
    CutDialog calibration = CutDialog::None;
    CutDialog calibration_edit = CutDialog::None, auto_mark_calibration_edit = CutDialog::None;
    CutDialog set_origin = CutDialog::None;
    CutDialog replace_tool = CutDialog::None;
};
const MachineFamily& GetMachineFamily(Brand brand);

int GetDialogTemplate(CutDialog kind, Brand brand);

// The controller runs what a factory makes from the template of its kind, over the main window, and acts on the
// end_code once the dialog is deleted. A factory may make none.
using CutDialogFactory = std::unique_ptr<CVX_Dialog> (*)(const CutContext& cut);
void SetCutDialogFactory(CutDialog kind, std::initializer_list<Brand> brands, CutDialogFactory factory);
void SetCutDialogFactory(CutDialog kind, CutDialogFactory factory); // for the brands that have none of their own
std::unique_ptr<CVX_Dialog> CreateCutDialog(CutDialog kind, const CutContext& cut);
bool HasCutDialog(CutDialog kind, Brand brand);

// For the cutter's current model. None: it has no marks, or there is no window for them.
CutDialog FindPrintCutDialog(CVX_VornCutter& cutter);

void RegisterCutDialogs(); // those of this library

// Which windows lead the user of a machine, and who makes them.
#pragma once

#include "cutting/catalogue/brand.h"
#include "platform/system/resource_ids.h"
#include "ui/cut/cut_context.h"

class CVX_Dialog;

enum class CutDialog {
    None,
    CutSettings,
    CutterSettings,
    GccCutterSettings,
    GccTestCut,
    SetOrigin,
    ReplaceTool,

    // Print and cut: the user leads the head to the marks
    PrintToCut,
    FoisonPrintToCut,
    GazellePrintToCut,
    JanomePrintToCut,
    KnkForcePrintToCut,
    USCutterPrintToCut,

    // The machine finds them
    AutoPrintToCut,
    GccAutoPrintToCut,
    GraphtecAutoPrintToCut,
    KnkForceAutoPrintToCut,
    KnkOrbitAutoPrintToCut,
    PazzlesAutoPrintToCut,
    SilhouettePrintToCut,

    // Where the laser pointer or the sensor stands from the blade: measured, or set by hand
    FoisonCalibrate,
    JanomeCalibrate,
    KnkOrbitCalibrate,
    RheinsternCalibrate,
    USCutterCalibrate,
    CalibrateEdit,
    KnkOrbitCalibrateEdit,
    SilhouetteCalibrateEdit,
    FoisonAutoMarkCalibrateEdit,
    HobbyCutAutoMarkCalibrateEdit,
};

// The window for each occasion on which machines differ
struct MachineFamily {
    CutDialog print_cut = CutDialog::None;
    CutDialog auto_print_cut = CutDialog::AutoPrintToCut;
    CutDialog calibration = CutDialog::None;
    CutDialog calibration_edit = CutDialog::CalibrateEdit;
    CutDialog auto_mark_calibration_edit = CutDialog::None;
    CutDialog cutter_settings = CutDialog::CutterSettings;
    CutDialog test_cut = CutDialog::None;
};
const MachineFamily& GetMachineFamily(Brand brand);

DialogId GetDialogTemplate(CutDialog kind);

// The controller runs what a factory makes from the template of its kind, over the main window, and acts on the
// end_code once the dialog is deleted.
using CutDialogFactory = std::unique_ptr<CVX_Dialog> (*)(const CutContext& cut);
void SetCutDialogFactory(CutDialog kind, CutDialogFactory factory);
std::unique_ptr<CVX_Dialog> CreateCutDialog(CutDialog kind, const CutContext& cut); // null for None

// For the cutter's current model. None: it has no marks, or there is no window for them.
CutDialog FindPrintCutDialog(CVX_VornCutter& cutter);

void RegisterCutDialogs(); // those of this library

// The windows in which the user drives a machine by hand: print and cut, calibration, origin, tool change, firmware.
#pragma once

#include "ui/cut/machine_families.h"
#include "ui/toolkit/dialog.h"

#include <memory>

void RegisterMachineDialogs(); // for the cut controller: all of the below

// Each file enters its own, for the brands that have them.
void RegisterManualPrintCutDialogs();
void RegisterAutoPrintCutDialogs();
void RegisterKnkForceDialogs();
void RegisterSilhouetteDialogs();
void RegisterCalibrationDialogs();
void RegisterCalibrationEditors();

template<class Dialog>
std::unique_ptr<CVX_Dialog> MakeCutDialog(const CutContext& cut)
{
    return std::make_unique<Dialog>(cut);
}

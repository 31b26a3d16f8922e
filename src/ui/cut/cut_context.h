// What every window of a cut works with, and how it tells the controller what comes next.
#pragma once

#include "devices/device.h"
#include "resources/dialogs/cut.h"
#include "resources/dialogs/cut_panes.h"
#include "resources/dialogs/machine_control.h"
#include "ui/toolkit/window.h"

#include <any>

class CVX_VornCutJobList;
class CVX_VornWorkspaceUI;

// What EndModal is given besides IDOK and IDCANCEL: mostly the number of the button that was pressed.
namespace end_code {
enum : int {
    // The cut window
    PrintAndCut = dialog::cut_settings::PrintAndCut,
    SaveToFile = dialog::cut_settings::SaveToFile,
    SetOrigin = dialog::cut_settings::SetOrigin,
    EditCalibration = dialog::cut_settings::EditCalibration,
    CutterSettings = dialog::general_pane::CutterSettings,
    TestCut = dialog::general_pane::TestCut,
    ReplaceTool = dialog::general_pane_of_knk_force::ReplaceTool,

    // The window before each job
    CutJob = dialog::job_of_knk_force::CutJob,
    Stop = dialog::job_of_knk_force::Stop,
    SkipJob = dialog::job_of_knk_force::SkipJob,

    // Print and cut, and the calibration
    Calibrate = dialog::print_and_cut::Calibrate,
    MarksDetected = dialog::print_and_cut::Next,
    EditValues = dialog::calibrate_laser::EditValues,
};
void NamesItem(decltype(Calibrate));
} // namespace end_code

// Lasts from one print-and-cut window of a cut to the next.
struct PrintCutState {
    bool has_run = false;           // a print-and-cut job was traced with the laser; no CutRoad leads there
    bool was_in_cut_window = false; // what was chosen there holds for print and cut, too
    int32_t sheet = 1;              // the one that is being cut, of the model's copies
    std::any marks;                 // the windows' own: where the marks were found
};

// All of it outlives the window.
struct CutContext {
    CVX_VornWorkspaceUI& workspace;
    CVX_VornProject& project;
    CVX_VornCutJobList& jobs; // built from the current page, except in windows that only set up the machine
    CVX_VornDevice& device;
    JobRecord& record; // what all jobs of the cut have in common
    PrintCutState& print_cut;

    CVX_VornCutter& GetCutter() const { return device.GetCutter(); }
    CVX_VornCutterSettings& GetSettings() const { return device.GetSettings(); } // of the model that is chosen now
};

// The cut controller: leads from "Cut with..." through the windows of the machine's family to the last job.
//
// A cut is a walk through steps. Each shows at most one modal window or runs one job, and names the step that follows;
// every walk ends in FinishCut.
#pragma once

#include "cutting/jobs/cut_job_list.h"
#include "foundation/log_file.h"
#include "ui/cut/controls/tool_trial.h"
#include "ui/cut/device_task.h"
#include "ui/cut/machine_families.h"

class CVX_VornProgressDialog;
struct CVX_VornLocalNetworkCommand_CutJob;

enum class CutRoad : uint32_t { // without any: the cut window
    PrintAndCut = 1,
    LaserPreview = 2,
    Calibration = 0x100,    // nothing follows its windows
    CutterSettings = 0x800, // likewise
    SentJob = 0x1000,       // of another device: the open project's choices don't count, and stay
};

// The operations return when all is over; false when nothing could begin. All but SendJob need a current page.
class CVX_VornCutUI {
public:
    explicit CVX_VornCutUI(CVX_VornWorkspaceUI& workspace);
    ~CVX_VornCutUI();

    bool RunCutJob(CVX_VornCutter& cutter, Flags<CutRoad> road = 0);
    bool LaserCalibrationSetup(CVX_VornCutter& cutter);
    bool RunMatJob(CVX_VornCutter& cutter, MatAction action);
    bool SendJob(const CVX_VornLocalNetworkCommand_CutJob& job); // of a phone; refused while the machine is in use

    // A cancelled cut whose driver is stuck goes on in the background, and no other begins until it has ended.
    bool IsBusy();
    void WaitForCancelledCut(); // before its project is deleted

private:
    enum class Step {
        CutWindow, // of the road
        CutterSettings,
        TestCut,
        SetOrigin,
        ReplaceTool,
        Calibration,
        CalibrationEdit,
        AutoMarkCalibrationEdit,
        ComputeJobs,
        NextJob,
        RunJob, // the current one, perhaps again
        End,
    };

    // Beginning and end
    bool Begin(CVX_VornCutter& cutter, Flags<CutRoad> road);
    void RenewDevice();
    bool StartCut(); // false when the user has cancelled it
    void Walk(Step step);
    Step Take(Step step);
    void FinishCut();

    // Windows
    std::optional<int> RunDialog(CutDialog kind);  // its end code; none when the family has no such window
    std::optional<int> RunAndSave(CutDialog kind); // the cutter's settings, when it ends with OK
    void FollowRoad();                             // what its windows will offer
    Step ShowCutWindow();
    Step ShowPrintToCut();
    Step StartLaserPreview();
    Step OnCutDialogClosed(int code);
    Step OnPrintToCutClosed(int code);
    Step RunSetupDialog(CutDialog kind);
    Step RunCalibration();
    Step RunCalibrationEdit(CutDialog kind);
    Step ReturnTo(Flags<CutRoad> road);

    // Jobs
    Step ComputeJobs();
    bool CheckTiles(); // false after a message
    Step RunNextJob();
    bool NeedsJobDialog();
    Step RunJob();
    bool NameJobFile(CVX_FilePath& file);
    Step OnJobDone(bool was_laser_preview);
    Step AskToLoadMat(bool was_laser_preview);

    void TakePhoneJob(const std::string& session);
    std::optional<bool> MayPhoneCut(const std::string& address);
    CutContext GetContext() { return {workspace_, *cut_.project, jobs_, *device_, cut_.record, cut_.print_cut}; }
    CVX_VornCutterSettings& GetSettings() const { return device_->GetSettings(); }
    Brand GetBrand() const;
    CVX_Window GetOwner() const;
    void LayOutMarks();
    bool ChooseSheet(); // the printed one, or a new one; false when the user wants neither

    CVX_VornWorkspaceUI& workspace_;
    CVX_LogFile log_;
    CVX_VornCutJobList jobs_;
    std::unique_ptr<CVX_VornDevice> device_; // from Begin to FinishCut
    bool asking_about_phone_ = false;

    struct Cut {
        CVX_VornProject* project = nullptr; // a job that was sent needs none
        const MachineFamily* family = nullptr;
        Flags<CutRoad> road;
        JobRecord record; // what all its jobs have in common
        PrintCutState print_cut;
        std::unique_ptr<CVX_VornProgressDialog> progress;
        bool left_behind = false; // FinishCut is still to come
    } cut_;

    struct Run {                             // through the jobs, once they are computed
        std::unique_ptr<ToolTrial> trial;    // in which the dialogs before the jobs edit
        int run_count = 0;                   // as Compute of the job list counts them
        int position = 0, next_position = 0; // in the list
        int jobs_done = 0;
        bool after_pen = false;
        bool may_replace_files = false;
    } run_;
};

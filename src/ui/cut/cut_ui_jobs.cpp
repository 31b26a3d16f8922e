// How the cut controller runs the jobs, one after the other.

#include "document/project/project.h"
#include "resources/strings/cutting.h"
#include "ui/cut/cut_errors.h"
#include "ui/cut/cut_ui.h"
#include "ui/cut/device_task.h"
#include "ui/cut/dialogs/job_dialog.h"
#include "ui/cut/dialogs/progress_dialog.h"
#include "ui/cut/dialogs/save_cut_dialog.h"
#include "ui/toolkit/message_box.h"
#include "ui/workspace/workspace.h"

#include <utility>

namespace {

constexpr Brand with_sheet_feeder = Brand::GotaDeTinta, repeats_print_and_cut = Brand::MyDigiDi;

} // namespace

CVX_VornCutUI::Step CVX_VornCutUI::ComputeJobs()
{
    const auto complete = [this] {
        if (jobs_.choices.selection_only)
            jobs_.KeepSelectedOnly();
        if (jobs_.choices.tiles)
            jobs_.SplitJobsIntoTiles(cut_.project->GetCurrentPage()->tiling);
        jobs_.RemoveEmptyJobs();
    };
    if (!workspace_.WorkOnDocuments(complete, GetOwner()))
        return cut_.road.Has(CutRoad::LaserPreview) ? Step::End : Step::CutWindow;
    if (!jobs_.IsClipped() && !CheckTiles())
        return Step::CutWindow;
    run_ = {};
    run_.run_count = jobs_.Compute();
    run_.trial = std::make_unique<ToolTrial>(GetSettings());
    return Step::NextJob;
}

// Jobs that no chosen tile meets have stayed whole.
bool CVX_VornCutUI::CheckTiles()
{
    const bool has_tiles = !jobs_.jobs.empty() && jobs_.jobs.front()->tiled;
    if (has_tiles && jobs_.LiesOnMat())
        return true;
    ShowErrorMessageById(GetOwner(), text::Error, has_tiles ? text::ATileIsLargerThanThe : text::ThereAreNoShapesToCut);
    return false;
}

CVX_VornCutUI::Step CVX_VornCutUI::RunNextJob()
{
    if (run_.next_position >= std::ssize(jobs_.jobs)) {
        if (cut_.record.output && run_.jobs_done > 0)
            ShowMessageBoxById({GetOwner(), MB_ICONINFORMATION}, text::CutSession, text::FileHasBeenSaved);
        return Step::End;
    }
    run_.position = run_.next_position;
    const CVX_VornCutJob& job = *jobs_.jobs[run_.position];
    run_.next_position += 1 + job.CountJoinedJobs();

    if (run_.after_pen && !job.pen) // what was set by hand for the pen is none of the blade's
        run_.trial = std::make_unique<ToolTrial>(GetSettings());
    run_.after_pen = run_.after_pen || job.pen;

    if (!NeedsJobDialog())
        return Step::RunJob;
    switch (RunJobDialog(GetContext(), run_.position, *run_.trial)) {
    case end_code::CutJob: return Step::RunJob;
    case end_code::Stop: return Step::End;
    default: return Step::NextJob;
    }
}

// The user may have to change the tool or the material.
bool CVX_VornCutUI::NeedsJobDialog()
{
    const bool saves = cut_.record.output.has_value();
    if (run_.after_pen)
        return !saves;
    return run_.run_count >= 2 && (!saves || GetBrand() == Brand::KnkForce);
}

// Each of several jobs has one of its own. False: the user keeps a file of that name.
bool CVX_VornCutUI::NameJobFile(CVX_FilePath& file)
{
    if (jobs_.jobs.size() < 2)
        return true;
    file.SetFileName(Format(L"%s_J%d%s.%s", file.GetFileName(path_no_extension), run_.next_position,
                            MakeSafeJobName(jobs_.jobs[run_.position]->name), file.GetExtension()));
    if (run_.may_replace_files || !file.Exists())
        return true;
    run_.may_replace_files = AskToReplaceFile(file, GetOwner());
    return run_.may_replace_files;
}

CVX_VornCutUI::Step CVX_VornCutUI::RunJob()
{
    CVX_VornCutJob& job = *jobs_.jobs[run_.position];
    JobRecord record = cut_.record;
    record.project = cut_.project;
    record.job = &job;
    record.list = &jobs_;
    if (record.output && !NameJobFile(*record.output))
        return Step::End;
    const auto send = [&device = *device_, record](CVX_VornProgress& progress) {
        return device.StartJob(record, &progress);
    };
    // The search for marks reads the page at any time.
    const TaskResult end = cut_.progress->Run(GetOwner(), send, record.mode == JobMode::Plain);
    if (end == TaskResult::Cancelled) { // the driver may still be at work
        ReportJobEnd(end, *device_, GetOwner());
        return Step::End;
    }

    const bool was_laser_preview = std::exchange(cut_.record.laser_preview, false);
    if (device_->error_code == DeviceError::MatNotLoaded)
        return AskToLoadMat(was_laser_preview);
    if (end == TaskResult::Done)
        return OnJobDone(was_laser_preview);
    ReportJobEnd(end, *device_, GetOwner());
    return cut_.road.Has(CutRoad::LaserPreview) ? Step::End : Step::CutWindow;
}

CVX_VornCutUI::Step CVX_VornCutUI::OnJobDone(bool was_laser_preview)
{
    CVX_VornCutterSettings& settings = GetSettings();
    ++run_.jobs_done;
    if (was_laser_preview && !jobs_.IsCutInPlace())
        return ReturnTo(0);
    if (run_.run_count >= 2 || cut_.record.output)
        return Step::NextJob;

    if (GetBrand() == with_sheet_feeder && cut_.record.mode == JobMode::PrintAndCut) {
        const bool sheet_is_done = run_.next_position >= std::ssize(jobs_.jobs);
        if (sheet_is_done && ++cut_.print_cut.sheet <= settings.copies)
            return ReturnTo(CutRoad::PrintAndCut);
    } else if (GetBrand() == repeats_print_and_cut) {
        if (cut_.record.mode == JobMode::Plain)
            return Step::NextJob;
        const CVX_MessageBox box = {.owner = GetOwner(),
                                    .style = MB_OKCANCEL | MB_ICONINFORMATION,
                                    .cancel_text = ProgramText(text::RepeatCut),
                                    .default_button = MB_DEFBUTTON1};
        if (ShowMessageBoxById(box, text::CutSession, text::CuttingDataWasSentToThe) == IDCANCEL)
            return Step::RunJob;
    } else if (was_laser_preview && cut_.road.Has(CutRoad::PrintAndCut)) {
        cut_.print_cut.has_run = true;
        return Step::CutWindow;
    }
    return Step::NextJob;
}

CVX_VornCutUI::Step CVX_VornCutUI::AskToLoadMat(bool was_laser_preview)
{
    device_->error_code = DeviceError::None;
    const CVX_MessageBox box = {.owner = GetOwner(),
                                .style = MB_YESNOCANCEL | MB_ICONWARNING,
                                .yes_text = ProgramText(text::Continue),
                                .no_text = ProgramText(text::LoadMat)};
    switch (ShowMessageBoxById(box, text::LoadMat, text::PleaseLoadTheMat)) {
    case IDYES:
        cut_.record.laser_preview = was_laser_preview;
        device_->SetMatLoaded(true);
        return Step::RunJob;
    case IDNO: RunMatTask(GetContext(), MatAction::Load, GetOwner()); return Step::CutWindow;
    default: ReportJobEnd(TaskResult::Cancelled, *device_, GetOwner()); return Step::End;
    }
}

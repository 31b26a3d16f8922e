// The beginning and the end of a cut, and its windows. The jobs run in cut_ui_jobs.cpp.

#include "ui/cut/cut_ui.h"

#include "cutting/catalogue/cutter_brand.h"
#include "cutting/marks/marks_layout.h"
#include "devices/network/commands.h"
#include "devices/network/mobile_service.h"
#include "devices/network/network_server.h"
#include "document/project/project.h"
#include "foundation/app_folders.h"
#include "resources/strings/cut_window.h"
#include "ui/cut/cut_errors.h"
#include "ui/cut/cut_preparation.h"
#include "ui/cut/device_task.h"
#include "ui/cut/dialogs/progress_dialog.h"
#include "ui/toolkit/message_box.h"
#include "ui/toolkit/progress_hud.h"
#include "ui/workspace/unsaved.h"
#include "ui/workspace/workspace.h"

#include <utility>

namespace {

// A saved peer is known by its name, which only a browser can resolve.
void StartBrowserFor(ConnectionKind connection)
{
    if (connection != ConnectionKind::LocalNetwork && connection != ConnectionKind::AirPrint)
        return;
    CVX_LocalNetworkServer& browser =
        connection == ConnectionKind::AirPrint ? CreatePrintServerBrowser() : CreatePeerBrowser();
    if (!browser.IsStarted())
        browser.Start(CVX_LocalNetworkServer::Mode::Browse);
}

} // namespace

CVX_VornCutUI::CVX_VornCutUI(CVX_VornWorkspaceUI& workspace) : workspace_(workspace)
{
    SetMobileJobHandler([this](const std::string& session) { TakePhoneJob(session); },
                        [this](const std::string& address) { return MayPhoneCut(address); });
}

CVX_VornCutUI::~CVX_VornCutUI()
{
    SetMobileJobHandler(nullptr);
}

Brand CVX_VornCutUI::GetBrand() const
{
    return device_->GetCutter().brand.id;
}

CVX_Window CVX_VornCutUI::GetOwner() const
{
    return workspace_;
}

bool CVX_VornCutUI::IsBusy()
{
    if (cut_.left_behind && !cut_.progress->IsWorking())
        FinishCut();
    return device_ != nullptr;
}

void CVX_VornCutUI::WaitForCancelledCut()
{
    if (!std::exchange(cut_.left_behind, false))
        return;
    cut_.progress->WaitForWorker(GetOwner());
    FinishCut();
}

// ---- Entries ----

bool CVX_VornCutUI::RunCutJob(CVX_VornCutter& cutter, Flags<CutRoad> road)
{
    if (!Begin(cutter, road))
        return false;
    if (road.Has(CutRoad::CutterSettings) && cut_.family->cutter_settings != CutDialog::None) {
        Walk(Step::CutterSettings);
        return true;
    }
    if (StartCut())
        Walk(Step::CutWindow);
    else
        FinishCut();
    return true;
}

bool CVX_VornCutUI::LaserCalibrationSetup(CVX_VornCutter& cutter)
{
    if (!Begin(cutter, CutRoad::Calibration))
        return false;
    Walk(GetSettings().GetPrintCutMode() == PrintCutMode::Automatic ? Step::AutoMarkCalibrationEdit
                                                                    : Step::Calibration);
    return true;
}

bool CVX_VornCutUI::RunMatJob(CVX_VornCutter& cutter, MatAction action)
{
    if (!Begin(cutter, 0))
        return false;
    RunMatTask(GetContext(), action, GetOwner());
    FinishCut();
    return true;
}

bool CVX_VornCutUI::SendJob(const CVX_VornLocalNetworkCommand_CutJob& job)
{
    if (IsBusy() || !job.cutter)
        return false;
    CVX_VornCutter& cutter = *job.cutter;
    if (!job.model.empty())
        cutter.SelectModelForJob(job.model);
    const bool begun = Begin(cutter, CutRoad::SentJob);
    if (begun) {
        CVX_VornProject blank; // a driver wants one, though the job comes from none
        const JobRecord record = {.project = cut_.project ? cut_.project : &blank,
                                  .prepared = std::make_shared<PreparedJob>(job)};
        const TaskResult end = cut_.progress->Run(
            GetOwner(), [&](CVX_VornProgress& progress) { return device_->SendPreparedJob(record, &progress); });
        if (end == TaskResult::Done)
            ShowMessageBoxById({GetOwner(), MB_ICONINFORMATION}, text::CutSession, text::CuttingDataWasSentToThe);
        else
            ReportJobEnd(end, *device_, GetOwner());
        FinishCut();
    }
    cutter.RestoreUsersModel();
    return begun;
}

void CVX_VornCutUI::TakePhoneJob(const std::string& session)
{
    if (IsBusy())
        return;
    CVX_VornLocalNetworkCommand_CutJob job;
    bool is_whole = false;
    RunWorker({.parent = GetOwner()}, [&] { is_whole = job.Parse(session); });
    if (is_whole)
        SendJob(job);
}

std::optional<bool> CVX_VornCutUI::MayPhoneCut(const std::string& address)
{
    if (IsBusy() || asking_about_phone_)
        return std::nullopt;
    asking_about_phone_ = true;
    const int answer = ShowMessageBoxById({GetOwner(), MB_YESNO | MB_ICONQUESTION | MB_STRANGER}, text::CutSession,
                                          text::ADeviceOnTheNetworkHas, FromUtf8(address));
    asking_about_phone_ = false;
    return answer == IDYES;
}

// ---- Beginning and end ----

bool CVX_VornCutUI::Begin(CVX_VornCutter& cutter, Flags<CutRoad> road)
{
    if (IsBusy()) {
        if (cut_.left_behind)
            ShowMessageBoxById({GetOwner(), MB_ICONINFORMATION}, text::CutSession, text::TheCuttingMachineHasNotYet);
        return false;
    }
    cutter.LoadPresets(GetAppFolderSet().presets, true); // another copy of the program may have set it up since
    cutter.LoadPrefs(GetAppFolderSet().prefs);
    device_ = cutter.CreateDevice();
    if (!device_)
        return false;
    device_->log = &log_;
    cut_.project = workspace_.GetCurrentProject();
    cut_.family = &GetMachineFamily(cutter.brand.id);
    cut_.road = road;
    if (cut_.project)
        cut_.record.sheet = PlaceSheet(*cut_.project, cutter);
    FollowRoad();
    jobs_.choices = road.Has(CutRoad::SentJob) ? CutChoices() : GetCutChoices(GetContext());
    cut_.progress = std::make_unique<CVX_VornProgressDialog>();
    StartBrowserFor(GetSettings().connection);
    return true;
}

bool CVX_VornCutUI::StartCut()
{
    workspace_.NotifyTools();
    return workspace_.WorkOnDocuments([this] { BuildCutJobs(GetContext()); }, GetOwner());
}

void CVX_VornCutUI::Walk(Step step)
{
    while (step != Step::End)
        step = Take(step);
    cut_.left_behind = cut_.progress->IsWorking();
    if (!cut_.left_behind)
        FinishCut();
    // The windows may have changed the model, its marks and its presets, and given pens to objects.
    workspace_.OnCutterChanged();
    workspace_.RefreshPropertySections();
}

CVX_VornCutUI::Step CVX_VornCutUI::Take(Step step)
{
    const MachineFamily& family = *cut_.family;
    switch (step) {
    case Step::CutWindow: return ShowCutWindow();
    case Step::CutterSettings: return RunSetupDialog(family.cutter_settings);
    case Step::TestCut: return RunSetupDialog(family.test_cut);
    case Step::SetOrigin: return RunSetupDialog(CutDialog::SetOrigin);
    case Step::ReplaceTool: return RunSetupDialog(CutDialog::ReplaceTool);
    case Step::Calibration: return RunCalibration();
    case Step::CalibrationEdit: return RunCalibrationEdit(family.calibration_edit);
    case Step::AutoMarkCalibrationEdit: return RunCalibrationEdit(family.auto_mark_calibration_edit);
    case Step::ComputeJobs: return ComputeJobs();
    case Step::NextJob: return RunNextJob();
    case Step::RunJob: return RunJob();
    case Step::End: break;
    }
    return Step::End;
}

void CVX_VornCutUI::FinishCut()
{
    device_->Close();
    run_ = {};
    if (CVX_VornRegMarks* marks = GetSettings().GetRegMarks(); marks && cut_.road.Has(CutRoad::PrintAndCut)) {
        marks->shown = false; // or the next plain cut would count from a mark
        marks->printed_area.reset();
    }
    device_.reset();
    const bool had_jobs = !jobs_.jobs.empty();
    jobs_.Clear();
    if (CVX_VornPage* page = workspace_.GetCurrentPage(); page && had_jobs)
        page->Root().ClearToolData();
    cut_ = {};
}

// ---- Windows ----

std::optional<int> CVX_VornCutUI::RunDialog(CutDialog kind)
{
    const std::unique_ptr<CVX_Dialog> dialog = CreateCutDialog(kind, GetContext());
    if (!dialog)
        return std::nullopt;
    device_->choices = jobs_.choices;
    return dialog->DoModal(GetDialogTemplate(kind), GetOwner());
}

// What can't be written now is tried again when the program ends.
std::optional<int> CVX_VornCutUI::RunAndSave(CutDialog kind)
{
    const std::optional<int> code = RunDialog(kind);
    if (code == IDOK)
        device_->GetCutter().SavePrefs(GetAppFolderSet().prefs);
    return code;
}

void CVX_VornCutUI::LayOutMarks()
{
    if (CVX_VornRegMarks* marks = GetSettings().GetRegMarks())
        LayoutRegMarks(*marks, device_->GetCutter(), *cut_.project, *cut_.project->GetCurrentPage());
}

bool CVX_VornCutUI::ChooseSheet()
{
    LayOutMarks();
    CVX_VornRegMarks* marks = GetSettings().GetRegMarks();
    CVX_VornPage& page = *cut_.project->GetCurrentPage();
    const auto ask = [&](TextId question, TextId cut_it, UINT default_button) { // cut the printed sheet, or a new one?
        const CVX_MessageBox box = {.owner = GetOwner(),
                                    .style = MB_YESNOCANCEL | MB_ICONWARNING,
                                    .yes_text = ProgramText(cut_it),
                                    .no_text = ProgramText(text::PrintAgain),
                                    .default_button = default_button};
        const int answer = ShowMessageBoxById(box, text::CutSession, question);
        if (answer == IDNO) {
            page.printed_marks.reset();
            page.printed_objects.clear();
            marks->printed_area.reset();
            LayOutMarks();
            MarkUnsaved(workspace_); // the file names the sheet that is given up
        }
        return answer;
    };
    if (marks && !MeetPrintedSheet(*marks, page)) {
        const int answer = ask(text::TheRegistrationMarksNoLongerLie, text::CutPrintedSheet, MB_DEFBUTTON1);
        if (answer != IDYES)
            return answer == IDNO;
        marks->printed_area = page.printed_marks;
        LayOutMarks();
    }
    return !marks || DesignLiesAsPrinted(*marks, page, jobs_.choices.selection_only) ||
           ask(text::PartOfTheDesignNoLonger, text::CutAnyway, MB_DEFBUTTON2) != IDCANCEL;
}

CVX_VornCutUI::Step CVX_VornCutUI::ReturnTo(Flags<CutRoad> road)
{
    cut_.road = road;
    return Step::CutWindow;
}

void CVX_VornCutUI::FollowRoad()
{
    const bool printed = cut_.road.Has(CutRoad::PrintAndCut);
    cut_.record.mode = printed ? JobMode::PrintAndCut : JobMode::Plain;
    cut_.record.laser_preview = !printed && cut_.road.Has(CutRoad::LaserPreview);
    cut_.print_cut.was_in_cut_window |= !printed;
}

CVX_VornCutUI::Step CVX_VornCutUI::ShowCutWindow()
{
    cut_.record.output.reset();
    FollowRoad();
    UpdateCutJobs(GetContext());
    if (cut_.road.Has(CutRoad::PrintAndCut))
        return ShowPrintToCut();
    if (cut_.road.Has(CutRoad::LaserPreview))
        return StartLaserPreview();
    const CVX_VornCutterSettings* model = &GetSettings();
    const int code = RunDialog(CutDialog::CutSettings).value_or(IDCANCEL);
    if (model != &GetSettings())
        RenewDevice();
    return OnCutDialogClosed(code);
}

// The models of one brand may have drivers of different classes.
void CVX_VornCutUI::RenewDevice()
{
    std::unique_ptr<CVX_VornDevice> device = device_->GetCutter().CreateDevice();
    if (!device)
        return;
    device->log = &log_;
    device_ = std::move(device);
}

CVX_VornCutUI::Step CVX_VornCutUI::OnCutDialogClosed(int code)
{
    switch (code) {
    case IDOK: cut_.record.sheet.ForgetMarks(); return Step::ComputeJobs;
    case end_code::SaveToFile:
        LayOutMarks();
        cut_.record.sheet.ForgetMarks();
        return Step::ComputeJobs;
    case end_code::PrintAndCut: cut_.print_cut.sheet = 1; return ReturnTo(cut_.road | CutRoad::PrintAndCut);
    case end_code::CutterSettings: return Step::CutterSettings;
    case end_code::TestCut: return Step::TestCut;
    case end_code::SetOrigin: return Step::SetOrigin;
    case end_code::ReplaceTool: return Step::ReplaceTool;
    case end_code::EditCalibration: return Step::CalibrationEdit;
    default: return Step::End;
    }
}

CVX_VornCutUI::Step CVX_VornCutUI::StartLaserPreview()
{
    cut_.road = CutRoad::LaserPreview;
    jobs_.ClearJobs();
    CVX_VornCutJob& job = jobs_.AddJob(std::make_unique<CVX_VornCutJob>());
    jobs_.color_groups.CollectEnabledPaths(job.objects);
    for (const int32_t holder : {0, 1}) {
        if (const CVX_VornCutterSettingsToolData* tool = GetSettings().GetCutTool(holder))
            job.tool_data[holder] = *tool;
    }
    return OnCutDialogClosed(IDOK);
}

CVX_VornCutUI::Step CVX_VornCutUI::ShowPrintToCut()
{
    const CutDialog kind = FindPrintCutDialog(device_->GetCutter());
    if (kind == CutDialog::None) {
        ShowMessageBoxById({GetOwner(), MB_ICONINFORMATION}, text::CutSession, text::PrintAndCutIsNotAvailable);
        return Step::End;
    }
    if (!ChooseSheet())
        return Step::End;
    const CVX_VornPage& page = *cut_.project->GetCurrentPage();
    const std::vector<PrintedObject> printed = page.printed_objects;
    const int code = RunDialog(kind).value_or(IDCANCEL);
    const bool goes_on = code == IDOK || code == end_code::MarksDetected;
    if (goes_on && page.printed_objects != printed) { // in that window, and perhaps only a part of it
        const Step next = !ChooseSheet() ? Step::End : page.printed_marks ? Step::ComputeJobs : Step::CutWindow;
        if (next != Step::ComputeJobs) {
            device_->EndSession(SessionEnd::ReturnToOrigin); // the head stands over a mark
            device_->Close();
            return next;
        }
    }
    return OnPrintToCutClosed(code);
}

CVX_VornCutUI::Step CVX_VornCutUI::OnPrintToCutClosed(int code)
{
    if (code == end_code::Calibrate) {
        if (GetBrand() == Brand::KnkForce)
            return Step::CalibrationEdit;
        const bool automatic = GetSettings().GetPrintCutMode() == PrintCutMode::Automatic;
        return automatic && GetBrand() != Brand::KnkOrbit ? Step::AutoMarkCalibrationEdit : Step::Calibration;
    }
    if (code != IDOK && code != end_code::MarksDetected)
        return Step::End;
    if (jobs_.jobs.empty() && !FormCutJobs(GetContext(), GetOwner()))
        return Step::End;
    return Step::ComputeJobs;
}

CVX_VornCutUI::Step CVX_VornCutUI::RunSetupDialog(CutDialog kind)
{
    RunDialog(kind);
    if (cut_.road.Has(CutRoad::CutterSettings) && cut_.family->cutter_settings != CutDialog::None)
        return Step::End;
    return ReturnTo(0);
}

CVX_VornCutUI::Step CVX_VornCutUI::RunCalibration()
{
    if (RunAndSave(cut_.family->calibration) == end_code::EditValues)
        return Step::CalibrationEdit;
    return cut_.road.Has(CutRoad::Calibration) ? Step::End : ReturnTo(cut_.road | CutRoad::PrintAndCut);
}

CVX_VornCutUI::Step CVX_VornCutUI::RunCalibrationEdit(CutDialog kind)
{
    RunAndSave(kind);
    if (cut_.road.Has(CutRoad::Calibration)) // no jobs were built on this road
        return Step::End;
    return ReturnTo(cut_.road | FlagIf(GetBrand() != Brand::Silhouette, CutRoad::PrintAndCut));
}

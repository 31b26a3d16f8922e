// Projects and their pages: opening, saving, closing, and finding them again after a crash.
#include "cutting/catalogue/cutter_brand.h"
#include "document/objects/object_tree.h"
#include "document/style/default_style.h"
#include "formats/native/vtel_versions.h"
#include "foundation/app_folders.h"
#include "foundation/file_types.h"
#include "foundation/language.h"
#include "foundation/log_file.h"
#include "foundation/settings/preferences.h"
#include "foundation/user_folders.h"
#include "platform/system/cancel.h"
#include "platform/system/clock.h"
#include "platform/system/disk_call.h"
#include "platform/system/files.h"
#include "resources/strings/main_window.h"
#include "ui/canvas/control_mat.h"
#include "ui/cut/cut_ui.h"
#include "ui/file_dialogs/missing_dialogs.h"
#include "ui/library/account/online_services.h"
#include "ui/main_window/main_window.h"
#include "ui/toolkit/file_dialog.h"
#include "ui/toolkit/message_box.h"
#include "ui/toolkit/progress_hud.h"
#include "ui/workspace/edit_scope.h"
#include "ui/workspace/unreadable_file.h"
#include "ui/workspace/unsaved.h"
#include "undo/project_history.h"

#include <algorithm>

// ---- The current project ----

void MainWindow::LeaveProject()
{
    NotifyTools();
    SaveViewState();
}

void MainWindow::FitProjectToCutter()
{
    if (CVX_VornProject* project = GetCurrentProject())
        project->UpdateCutArea();
}

void MainWindow::OnProjectChanged(View view)
{
    CVX_VornProject* project = GetCurrentProject();
    GetFontLibrary().ClearFileFonts();
    Notify(Change::Project);
    SetWelcomeMode(!project);
    FitProjectToCutter();
    if (project && GetPreferences().FitGridToUnits(project->mat_units))
        ApplySnapPreferences();
    OnMatChanged();
    if (!project)
        return;
    project->CollectFonts(GetFontLibrary());
    SetTool(CVX_VornToolType::Arrow);
    if (!GetPreferences().auto_scale_mat_to_fit_window)
        project->mat_zoom = canvas_->GetZoom();
    else if (view == View::Own)
        SetZoom(project->mat_zoom, project->view_point.x, project->view_point.y);
    else
        OnFitToWindow();
}

CVX_VornProject& MainWindow::AddProject(std::unique_ptr<CVX_VornProject> project)
{
    LeaveProject();
    GetDefaultStyle().PutPenAway();
    if (project->Pages().empty())
        project->AddPage(std::make_unique<CVX_VornPage>(*project));
    if (!project->GetCurrentPage())
        project->SetCurrentPage(project->Pages().front().get());
    CVX_VornProject& added = *GetDataList().AddProject(std::move(project));
    OnProjectChanged(View::Fit);
    return added;
}

void MainWindow::ActivateProject(int index)
{
    const auto& projects = GetDataList().Projects();
    if (index < 0 || index >= std::ssize(projects) || projects[index].get() == GetCurrentProject())
        return;
    LeaveProject();
    GetDataList().SetCurrentProject(projects[index].get());
    OnProjectChanged(View::Own);
}

void MainWindow::MoveProject(int from, int to)
{
    if (GetDataList().MoveProject(from, to))
        Notify(Change::Projects);
}

// ---- Its pages ----

void MainWindow::SelectPage(int index)
{
    CVX_VornProject* project = GetCurrentProject();
    if (!project)
        return;
    if (index >= 0 && index < std::ssize(project->Pages()) && index != project->GetCurrentPageIndex()) {
        NotifyTools();
        canvas_->SetBlinkTimer(false);
        project->SetCurrentPage(project->Pages()[index].get());
    }
    OnPagesChanged();
}

bool MainWindow::MovePage(int from, int to)
{
    if (!GetCurrentProject() || !GetCurrentProject()->MovePage(from, to))
        return false;
    MarkUnsaved(*this);
    Notify(Change::Pages);
    return true;
}

void MainWindow::OnPagesChanged()
{
    RedrawMat(RedrawFlag::Mat);
    Notify(Change::Pages | Change::Page);
}

// ---- Opening ----

bool MainWindow::OpenProjectFile(const CVX_FilePath& file, Flags<OpenFlag> flags)
{
    if (!flags.Has(OpenFlag::AskToSave))
        return OpenDocument(CVX_FilePath(file), flags); // it may be an entry of the recent list
    AskToSave(PendingAction::Open, file, flags);
    return true;
}

// On a drive that may not answer: nothing when the user doesn't wait for it any longer.
std::optional<FileStamp> MainWindow::LookAtFile(const CVX_FilePath& file)
{
    FileStamp stamp;
    const bool has_answered = RunWorker({.parent = *this, .can_cancel = true}, [&] { stamp = FileStamp::Of(file); });
    return has_answered ? std::optional(stamp) : std::nullopt;
}

bool MainWindow::OpenDocument(const CVX_FilePath& file, Flags<OpenFlag> flags)
{
    const std::optional<FileStamp> stamp = LookAtFile(file);
    if (!stamp)
        return true; // nothing is wrong with the file
    const auto& projects = GetDataList().Projects();
    const auto open = std::ranges::find_if(
        projects, [&](const std::unique_ptr<CVX_VornProject>& project) { return project->IsIn(file, *stamp); });
    if (open != projects.end()) {
        ActivateProject(static_cast<int>(open - projects.begin()));
        const CVX_UndoManager_Vorn& history = HistoryOf(**open);
        if (history.GetUndoAction() || history.HasUnsavedChanges())
            OnRevertAnswer(ShowMessageBoxById({*this, MB_YESNO | MB_ICONWARNING}, text::ProjectAlreadyOpen,
                                              text::ThisProjectIsAlreadyOpen));
        else if ((*open)->WasFileChanged(*stamp))
            OnRevertAnswer(IDYES);
        return true;
    }
    bool is_cancelled = false;
    std::unique_ptr<CVX_VornProject> project = ReadDocument(file, &is_cancelled);
    if (!project)
        return is_cancelled; // nothing is wrong with the file
    FinishOpen(std::move(project), file, *stamp, flags);
    const bool can_cancel = !flags.Has(OpenFlag::Recovered); // the file of a recovered one has gone
    if (!ReadPictures(can_cancel) && can_cancel)             // the end of the session stops it too
        RemoveCurrentProject();
    return true;
}

// Photographs take as long as their document. False when the user has cancelled.
bool MainWindow::ReadPictures(bool can_cancel)
{
    return WorkOnDocuments([this] { canvas_->ReadPictures(); }, *this, {.can_cancel = can_cancel});
}

// The project stays as it is unless its file can be read.
void MainWindow::OnRevertAnswer(int answer)
{
    if (answer != IDYES)
        return;
    CVX_VornProject& old = *GetCurrentProject();
    const CVX_FilePath file = old.GetPath();
    const std::optional<FileStamp> stamp = LookAtFile(file);
    std::unique_ptr<CVX_VornProject> project = stamp ? ReadDocument(file) : nullptr;
    if (!project)
        return;
    const auto& projects = GetDataList().Projects();
    const auto index = std::ranges::find(projects, &old, &std::unique_ptr<CVX_VornProject>::get) - projects.begin();
    RemoveCurrentProject();
    FinishOpen(std::move(project), file, *stamp, 0);
    MoveProject(static_cast<int>(projects.size()) - 1, static_cast<int>(index));
    ReadPictures(false);
}

std::unique_ptr<CVX_VornProject> MainWindow::ReadDocument(const CVX_FilePath& file, bool* is_cancelled)
{
    auto project = std::make_unique<CVX_VornProject>();
    CVX_VornVtelReader reader;
    bool read = false;
    const bool finished =
        WorkOnDocuments([&] { read = AwaitFile(file.GetPath()) && reader.Load(file, *project, 0); }, *this);
    if (read) {
        AskForWhatIsMissing(*reader.vtel, *project);
        return project;
    }
    HistoryOf(*project).DeleteUndoFiles(true);
    const Flags<FileUse> uses = GetFileType(file).uses;
    if (finished && uses.Has(FileUse::Import) && !uses.Has(FileUse::Open))
        ShowErrorMessageById(*this, text::Error, text::IsNoProject, file.GetFileName());
    else if (finished)
        ShowUnreadableFile(*this, file);
    else if (is_cancelled)
        *is_cancelled = true;
    return nullptr;
}

void MainWindow::AskForWhatIsMissing(CVX_VornVtel& read, CVX_VornProject& project)
{
    CVX_VornVtelContext& context = read.context;
    if (!context.missing_designs.empty())
        online_->AskForMissingDesigns(project.info.online_id, context.missing_designs);
    CVX_FilePath folder; // where one of them was found, the others may be
    for (auto& [name, image] : context.missing_images) {
        const bool is_there = !folder.IsEmpty() &&
                              image.replacement.CombineFolder(name.substr(name.find_last_of(L"/\\") + 1), folder) &&
                              image.replacement.Exists();
        if (!is_there)
            image.replacement = AskForMissingImage(*this, name).value_or(CVX_FilePath());
        if (!image.replacement.IsEmpty())
            folder.SetPath(image.replacement.GetFolder());
    }
    for (auto& [name, substitute] : context.missing_fonts) {
        if (name != CVX_VornFont::StandardName &&
            !GetFontLibrary().FindSystemFontByName(name)) // that one has a stand-in
            substitute = AskForMissingFont(*this, name);
    }
    if (std::ranges::any_of(context.missing_images,
                            [](const auto& image) { return !image.second.replacement.IsEmpty(); })) {
        ApplyImageReplacements(context.missing_images);
        HistoryOf(project).MarkUnsaved(); // or the next opening would ask again
    }
    if (!context.missing_fonts.empty())
        project.RelinkFonts(context.missing_fonts);
}

void MainWindow::FinishOpen(std::unique_ptr<CVX_VornProject> read, const CVX_FilePath& file, const FileStamp& stamp,
                            Flags<OpenFlag> flags)
{
    const bool recovered = flags.Has(OpenFlag::Recovered);
    read->SetPath(file, stamp);
    if (recovered) {
        const CVX_WideBuffer name = read->title;
        read->SetUntitled();
        read->title = name;
    }
    for (const std::unique_ptr<CVX_VornPage>& page : read->Pages()) // paths without letters are neither seen nor cut
        page->DeleteEmptyContainers(page->Root(), EmptyTexts, nullptr);
    CVX_VornProject& project = AddProject(std::move(read));
    if (!GetPreferences().auto_scale_mat_to_fit_window)
        SetScrollPosition(0, 0);

    CVX_UndoManager_Vorn& history = HistoryOf(project);
    history.Clear();
    if (!recovered)
        return AddRecentProject(file);
    history.MarkUnsaved();
    bool is_kept = false;
    WorkOnDocuments([&] { is_kept = history.autosave.Save(project, CVX_VornAutoSave::AllPages); }, *this, {});
    if (is_kept)
        file.Delete();
}

// Pages that come in are one step of the history; an only page that is empty makes way for them.
bool MainWindow::OpenLibraryProject(const CVX_FilePath& file, bool into_current)
{
    if (!into_current || !GetCurrentPage())
        return OpenProjectFile(file);
    NotifyTools();
    CVX_VornProject& project = *GetCurrentProject();
    CVX_VornPage& shown = *GetCurrentPage();
    const size_t old_count = project.Pages().size();
    EditScope edit{*this, text::Import, Record::Items};

    CVX_VornVtelReader reader;
    bool read = false;
    const auto load = [&] {
        read = AwaitFile(file.GetPath()) && reader.Load(file, project, InsertDocument | AppendPages);
    };
    const bool finished = WorkOnDocuments(load, *this);
    if (!read || project.Pages().size() == old_count) {
        while (project.Pages().size() > old_count)
            project.DeletePageAt(static_cast<int>(old_count));
        project.SetCurrentPage(&shown);
        edit.Discard();
        if (finished)
            ShowUnreadableFile(*this, file);
        return false;
    }
    AskForWhatIsMissing(*reader.vtel, project);
    for (size_t i = old_count; i < project.Pages().size(); i++)
        edit.Undo()->PageAdded(*project.Pages()[i]);
    CVX_VornPage* first_new = project.Pages()[old_count].get();
    if (old_count == 1 && shown.Root().Children().empty())
        project.DeletePage(&shown, edit.Undo());
    project.SetCurrentPage(first_new);
    edit.MarkChanged();
    edit.Commit();

    project.CollectFonts(GetFontLibrary());
    RefreshFontLists();
    OnPagesChanged();
    return true;
}

void MainWindow::AddRecentProject(const CVX_FilePath& file)
{
    CVX_VornRecentEntries& recent = GetPreferences().recent_projects;
    recent.Update();
    recent.Add(file);
    recent.Save();
    Notify(Change::RecentProjects | Change::Projects);
}

// ---- Saving ----

// Its file may hold what somebody else has done since.
bool MainWindow::MayReplace(const CVX_VornProject& project, const FileStamp& now)
{
    return !project.WasFileChanged(now) ||
           ShowMessageBoxById({*this, MB_YESNO | MB_ICONWARNING}, text::SaveChanges, text::FileWasChanged,
                              project.GetPath().GetFileName()) == IDYES;
}

bool MainWindow::OnSaveProject()
{
    const CVX_VornProject* project = GetCurrentProject();
    if (!project)
        return false;
    const CVX_FilePath file = project->GetPath();
    const std::optional<FileStamp> now = LookAtFile(file);
    if (!now)
        return FinishSave(CloseState::Cancelled);
    if (*now != FileStamp() && GetFileType(file).uses.Has(FileUse::Resave) && MayReplace(*project, *now))
        return FinishSave(WriteProjectFile(file) ? CloseState::MayProceed : CloseState::Unsaved);
    std::wstring name = project->title.IsEmpty() ? TranslateName(L"Untitled") : project->title.ToStdString();
    std::ranges::replace(name, L'/', L'-');
    return ShowSaveDialog(name + L".plenar");
}

bool MainWindow::OnSaveProjectAs()
{
    constexpr size_t longest_name = 61;
    if (!GetCurrentProject())
        return false;
    const CVX_FilePath& file = GetCurrentProject()->GetPath();
    CVX_FilePath proposal(file.GetFileName(path_of_local_copy));
    if (!GetFileType(proposal).uses.Has(
            FileUse::Resave)) // an older one can't hold all: it is written only for who types its extension
        proposal.SetExtension(L"plenar");
    const std::wstring name = proposal.GetFileName();
    const bool is_there = [&] {
        const CancelScope brief(300); // who saves elsewhere may do so because a drive has gone
        return file.Exists() || IsCancelled();
    }();
    return ShowSaveDialog(is_there && name.size() <= longest_name ? name : TranslateName(L"Untitled") + L".plenar");
}

bool MainWindow::ShowSaveDialog(const std::wstring& name)
{
    CVX_FileDialogParams params{
        .default_extension = L"plenar", .folder = GetAppFolderSet().my_projects.GetPath(), .name = name};
    params.filters.AddFileType(L"*.plenar");
    params.can_write = [](const CVX_FilePath& file) { return NewVtelWriterForFile(file) != nullptr; };
    const std::optional<CVX_FileDialogResult> chosen = ChooseFileToSave(params, *this);
    if (!chosen)
        return FinishSave(CloseState::Cancelled);
    const CVX_FilePath& file = chosen->paths.front();
    const std::optional<FileStamp> old = LookAtFile(file);
    if (!old)
        return FinishSave(CloseState::Cancelled);
    // Two tabs for one file would write over each other's work.
    for (const auto& other : GetDataList().Projects()) {
        if (other.get() != GetCurrentProject() && other->IsIn(file, *old)) {
            ShowErrorMessageById(*this, text::Error, text::AProjectWithThisFileIs);
            return FinishSave(CloseState::Unsaved);
        }
    }
    return FinishSave(WriteProjectFile(file) ? CloseState::MayProceed : CloseState::Unsaved);
}

// Files hold whole paths only, so the pen leaves its own for a moment.
class PenPause {
public:
    explicit PenPause(CVX_VornProject& project) : project_(project)
    {
        if (CVX_VornObject* path = project.tool_state.pen_path) {
            id_ = path->GetId();
            contour_ = path->Path().Current();
        }
    }
    ~PenPause()
    {
        CVX_VornPage* page = project_.GetCurrentPage();
        CVX_VornObject* path = id_ && page ? FindObjectById(page->Root(), id_) : nullptr;
        const auto is_same = [this](const auto& contour) { return contour.get() == contour_; };
        if (id_ && !path)
            HistoryOf(project_).Redo(); // a single node is no path, and went with its step
        if (!path || !std::ranges::any_of(path->Path().Subpaths(), is_same) || contour_->closed)
            return;
        path->Path().BeginPenEdit(*contour_->LastPoint(), false);
        project_.tool_state.pen_path = path;
        project_.tool_state.pen_clicks = 1;
    }

private:
    CVX_VornProject& project_;
    int32_t id_ = 0;
    CVX_VornSubpath* contour_ = nullptr;
};

bool MainWindow::WriteProjectFile(const CVX_FilePath& file)
{
    CVX_VornProject* project = GetCurrentProject();
    if (!project)
        return false;
    const PenPause pause(*project);
    PrepareForEdit();
    CVX_VornVtelWriter writer;
    const VtelSaveOptions options = PreviewFirstPage | FlagIf(!GetPreferences().embed_image_vtel, RelativeImages);
    bool written = false;
    std::wstring reason;
    FileStamp stamp;
    const auto save = [&] {
        written = writer.Save(file, *project, options);
        reason = TakeWriteError();
        stamp = FileStamp::Of(file);
    };
    if (const bool finished = WorkOnDocuments(save, *this); !written && !finished)
        return false;
    const VtelError error = writer.vtel ? writer.vtel->last_error : VtelError::NotWritten;
    if (error == VtelError::PictureMissing)
        ShowErrorMessageById(*this, text::Error,
                             written ? text::TheProjectWasSavedButOne : text::TheProjectWasNotSavedOne);
    else if (!written)
        ShowErrorMessageById(*this, text::Error, text::UnableToWrite, file.GetPath(), reason);
    if (!written)
        return false;

    HistoryOf(*project).MarkSaved();
    HistoryOf(*project).autosave.Clear(); // what is offered after a crash is never older than the file
    project->SetPath(file, stamp);
    AddRecentProject(file);
    return true;
}

// What waited for the save runs now, or never.
bool MainWindow::FinishSave(CloseState result)
{
    close_state_ = result;
    if (result == CloseState::MayProceed)
        RunPendingAction();
    else
        pending_ = {};
    return result == CloseState::MayProceed;
}

// ---- The question whether to save ----

bool MainWindow::AskToSave(PendingAction action, const CVX_FilePath& file, Flags<OpenFlag> flags)
{
    PrepareForEdit();
    close_state_ = CloseState::Unsaved;
    pending_ = {action, file, flags};
    const bool asks = GetCurrentProject() && HistoryOf(*GetCurrentProject()).HasUnsavedChanges();
    if (asks)
        BringToTop();
    const CVX_MessageBox box{.owner = *this, .style = MB_YESNOCANCEL | MB_ICONWARNING, .default_button = MB_DEFBUTTON1};
    OnAskToSaveAnswer(asks ? ShowMessageBoxById(box, text::SaveChanges, text::SaveTheChangesInBeforeClosing,
                                                GetCurrentProject()->title.ToStdString())
                           : IDNO);
    return asks;
}

void MainWindow::OnAskToSaveAnswer(int answer)
{
    if (answer == IDYES)
        OnSaveProject();
    else
        FinishSave(answer == IDNO ? CloseState::MayProceed : CloseState::Cancelled);
}

void MainWindow::RunPendingAction()
{
    const auto pending = std::exchange(pending_, {});
    switch (pending.action) {
    case PendingAction::Open: OpenDocument(pending.file, pending.flags); break;
    case PendingAction::Close: CloseCurrentProject(); break;
    case PendingAction::CloseAll:
        CloseCurrentProject();
        if (GetCurrentProject())
            AskToSave(pending.action);
        break;
    case PendingAction::None: break;
    }
}

// ---- Closing ----

void MainWindow::RememberMat()
{
    const CVX_VornProject* project = GetCurrentProject();
    if (!project)
        return;
    CVX_VornPreferences& preferences = GetPreferences();
    preferences.last_mat_xu = project->mat_wu / 10;
    preferences.last_mat_yu = project->mat_hu / 10;
    preferences.last_material_wu = project->material_wu;
    preferences.last_material_hu = project->material_hu;
    preferences.last_mat_orientation = project->mat_orientation != MatOrientation::Vertical;
    preferences.last_mat_units = project->mat_units;
    preferences.last_mat_zoom = project->mat_zoom;
}

void MainWindow::RemoveCurrentProject()
{
    CVX_VornProject* project = GetCurrentProject();
    if (!project)
        return;
    NotifyTools();
    GetCutUI().WaitForCancelledCut();
    HistoryOf(*project).Clear();
    HistoryOf(*project).DeleteUndoFiles(true);
    GetDataList().RemoveProject(project->GetId());
    OnProjectChanged(View::Own);
}

void MainWindow::CloseCurrentProject()
{
    RememberMat();
    RemoveCurrentProject();
}

// ---- For the start after a crash ----

// Twice a second, until all is on the disk.
void MainWindow::WriteRecoveryCopies()
{
    bool is_disk_full = false, goes_on = false;
    for (const std::unique_ptr<CVX_VornProject>& project : GetDataList().Projects()) {
        CVX_UndoManager_Vorn& history = HistoryOf(*project);
        if (!history.HasUnsavedChanges()) {
            history.autosave.Clear();
            continue;
        }
        if (!history.autosave.IsWriting() && history.autosave.IsDue())
            history.autosave.StartSave(*project, CVX_VornAutoSave::CurrentPage);
        is_disk_full |= history.IsDiskFull();
        goes_on |= history.autosave.IsWriting();
    }
    if (!goes_on && !is_disk_full)
        recovery_timer_.Stop();
    if (is_disk_full && !IsBusy() && !std::exchange(told_of_full_disk_, true))
        ShowErrorMessageById(*this, text::Error, text::TheDiskIsFullOrIt);
    told_of_full_disk_ &= is_disk_full;
}

// ---- After a crash ----

namespace {

CVX_FilePath NewRecoveryFile(std::wstring name)
{
    const LocalTime now = GetLocalTime();
    if (name.empty())
        name = Format(L"%04d_%02d_%02d_%02d_%02d_%02d", now.year, now.month, now.day, now.hour, now.minute, now.second);
    name.resize(std::min<size_t>(name.size(), 60)); // room for a number
    CVX_FilePath file;
    file.CombineFolder(name + L".vtel5", GetAppFolderSet().recovery);
    for (int number = 2; file.Exists(); number++)
        file.SetFileName(Format(L"%s-%d.vtel5", name, number));
    return file;
}

void DeleteRecord(const CVX_FilePath& record)
{
    const CVX_FilePath project_folder(record.GetFolder());
    for (const CVX_FilePath& folder : {project_folder, CVX_FilePath(project_folder.GetFolder())}) {
        folder.DeleteFolderContents(false);
        folder.RemoveFolder();
    }
}

} // namespace

bool MainWindow::CheckRecovery()
{
    const InstanceTurn turn; // of two copies that start together, one asks
    CVX_FilePathList records;
    const bool found = turn && CVX_VornAutoSave::FindFiles(records);
    if (debug_log)
        debug_log->Write("Check Has Rec %d", found);
    const CVX_MessageBox box{.owner = *this, .style = MB_YESNO | MB_ICONWARNING, .default_button = MB_DEFBUTTON1};
    if (found)
        OnRecoveryAnswer(ShowMessageBoxById(box, text::RecoverLastProject, text::ThisSoftwareDidNotPreviouslyClose),
                         records);
    return found;
}

// Yes shows them; after No they wait among the recovered projects of the welcome screen. Without an answer the records
// stay for the next start, and so do those for which the disk has no room. After No, damaged ones go.
void MainWindow::OnRecoveryAnswer(int answer, const CVX_FilePathList& records)
{
    int saved = 0;
    RunWorker({.parent = *this}, [&] {
        for (const CVX_FilePath& record : records) {
            if (answer != IDYES && answer != IDNO)
                return;
            if (SaveBackupCopy(record, NewRecoveryFile(ReadProjectName(record))))
                ++saved;
            else if (TakeWriteError().empty() && answer == IDNO)
                DeleteRecord(record);
        }
    });
    recovered_count_ = answer == IDYES ? saved : 0;
    if (const int failed = static_cast<int>(records.size()) - saved; answer == IDYES && failed > 0)
        ShowErrorMessageById(*this, text::Error, text::OfTheProjectsCouldNotBe, failed);
    if (debug_log && answer == IDYES)
        debug_log->Write("Build Rec");
}

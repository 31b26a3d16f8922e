#include "foundation/settings/preferences.h"
#include "library/online/online_service.h"
#include "ui/file_dialogs/file_dialogs.h"
#include "ui/file_dialogs/open_dialogs.h"
#include "ui/library/account/online_services.h"
#include "ui/main_window/dialogs/mat_dialogs.h"
#include "ui/main_window/main_window.h"
#include "ui/main_window/older_program.h"
#include "ui/main_window/printing.h"
#include "ui/main_window/web_addresses.h"
#include "ui/printcut/scanned_sheets.h"
#include "ui/toolkit/file_dialog.h"

namespace {

void OnNewProject(MainWindow& window)
{
    AskForNewProject(window);
}

void OnOpenProject(MainWindow& window)
{
    if (const std::optional<CVX_FilePath> file = ChooseProjectToOpen(window))
        window.OpenProjectFile(*file);
}

// It is open already, so the user is asked whether to read it again.
void OnRevert(MainWindow& window)
{
    if (const CVX_FilePath& file = window.GetCurrentProject()->GetPath(); !file.IsEmpty() && file.Exists())
        window.OpenProjectFile(file);
}

void OnImport(MainWindow& window)
{
    window.NotifyTools();
    if (const std::optional<CVX_FilePath> file = ChooseFileToImport(window))
        window.ImportByType(*file);
}

void OnPlaceImage(MainWindow& window)
{
    CVX_FileDialogParams params;
    const auto kinds = {std::wstring_view(L"*.bmp"), {L"*.gif"}, {L"*.jpg"}, {L"*.png"}, {L"*.tiff"}};
    params.filters.AddFilter(L"All Images", kinds);
    for (const std::wstring_view kind : kinds)
        params.filters.AddFileType(kind);
    params.filters.AddAllFiles();
    if (const auto chosen = ChooseFilesToOpen(params, window))
        window.ImportImageFile(chosen->paths.front());
}

void ToggleDialogPreview(MainWindow& window)
{
    GetPreferences().disable_open_preview ^= true;
    window.Notify(Change::Switches);
}

// Without a service to hand orders to, the store is a page for the user's browser.
void OnGetShapes(MainWindow& window)
{
    if (GetOnlineService().address.empty())
        OpenInBrowser(window, web_address::marketplace);
    else
        window.GetOnline().OpenStore();
}

constexpr Command commands[] = {
    {command::NewProject, OnNewProject, when::Always},
    {command::OpenProject, OnOpenProject, when::Always},
    {command::CloseProject, [](MainWindow& window) { window.AskToSave(PendingAction::Close); }},
    {command::CloseAllProjects, [](MainWindow& window) { window.AskToSave(PendingAction::CloseAll); }},
    {command::SaveProject, [](MainWindow& window) { window.OnSaveProject(); }},
    {command::SaveProjectAs, [](MainWindow& window) { window.OnSaveProjectAs(); }},
    {command::Revert, OnRevert},
    {command::Import, OnImport},
    {command::Export, Open<OnExport>},

    {command::TraceImage, [](MainWindow& window) { OnTraceImage(window, window.trace_settings); }},
    {command::PlaceImage, OnPlaceImage},
    {command::Scan2Cut, Open<OnScan2Cut>},

    {command::SendToVornatel2, [](MainWindow& window) { SendToOlderProgram(window); }},
    {command::FcmBatchConvert, Open<OnFcmBatchConvert>, when::Always},

    {command::GetShapes, OnGetShapes, when::Always},
    {command::ShareProject, [](MainWindow& window) { window.GetOnline().OnShareProject(); }},
    {command::PublishContentOnline, [](MainWindow& window) { window.GetOnline().OnPublish(); }, when::Always},
    {command::SyncPurchases, [](MainWindow& window) { window.GetOnline().ShowSyncLibraryDialog(); }, when::Always},
    {command::Downloads, [](MainWindow& window) { window.GetOnline().ShowDownloads(); }, when::Always},
    {command::Login, [](MainWindow& window) { window.GetOnline().ToggleLogin(SharingAccount, window); }, when::Always},

    {command::PrintSetup, [](MainWindow& window) { window.GetPrinting().OnPrintSetup(); }},
    {command::Print, [](MainWindow& window) { window.GetPrinting().OnPrint(); }},

    {command::ToggleDialogPreview, ToggleDialogPreview, when::Always},
    {command::Exit, [](MainWindow& window) { window.OnExit(); }, when::Always},
};

} // namespace

CommandTable FileCommands()
{
    return commands;
}

bool OnRecentMenuCommand(MainWindow& window, int id)
{
    CVX_VornRecentEntries& entries = GetPreferences().recent_projects;
    const auto index = static_cast<size_t>(id - command::FirstRecentProject);
    if (index >= entries.GetShownCount())
        return false;
    const CVX_FilePath file = entries[index];
    if (!window.OpenProjectFile(file)) {
        entries.Update();
        entries.Add(file); // wherever it lies there
        entries.RemoveAt(0);
        entries.Save();
        window.Notify(Change::RecentProjects);
    }
    return true;
}

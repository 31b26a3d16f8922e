#include "app/application.h"

#include "app/command_line.h"
#include "app/start_files.h"
#include "cutting/catalogue/cutter_brand.h"
#include "cutting/catalogue/cutter_list.h"
#include "devices/network/network_server.h"
#include "document/text/installed_fonts.h"
#include "foundation/app_folders.h"
#include "foundation/language.h"
#include "foundation/settings/preferences.h"
#include "foundation/user_folders.h"
#include "foundation/version.h"
#include "library/online/update_check.h"
#include "platform/system/files.h"
#include "platform/system/threads.h"
#include "resources/strings/online.h"
#include "ui/library/account/online_services.h"
#include "ui/main_window/dialogs/splash_screen.h"
#include "ui/main_window/main_window.h"
#include "ui/main_window/updates.h"
#include "ui/toolkit/cursors.h"
#include "ui/toolkit/message_box.h"

#include <algorithm>

// ---- Before there is a window ----

namespace {

CVX_FilePath SetupFile(std::wstring_view name)
{
    return CVX_FilePath(GetAppFolderSet().vendor.GetPath() + L"/Setup/" + std::wstring(name));
}

void LoadLanguage(CVX_VornPreferences& preferences)
{
    if (!preferences.LoadLanguageCode())
        preferences.language_code = FindDesktopLanguage();
    if (auto chosen = ReadSetupLanguageFile(SetupFile(L"Setup_Lang.xml"))) {
        preferences.language_code = *chosen;
        preferences.language_is_chosen = true;
    }
    LoadLanguageModule(preferences.language_code);
}

// All cutters that there are, and the user's own: at first the one that this edition is made for.
void CreateCutterLists(CVX_VornPreferences& preferences)
{
    CVX_VornCutterList& catalogue = *CVX_VornCutterList::Create(CVX_VornCutterList::catalogue);
    CVX_VornCutterList& users = *CVX_VornCutterList::Create(CVX_VornCutterList::user_list);
    catalogue.BuildCatalogue(preferences.edition_bundle);
    const auto own = std::ranges::find_if(
        catalogue.GetCutters(), [](const CVX_VornCutter* cutter) { return cutter->brand.id == Brand::Quorvanta; });
    if (own != catalogue.GetCutters().end()) {
        users.Add(*own);
        users.SetCurrent(*own);
    }

    preferences.load_cutters = [&users](CVX_RegistryKey& key) { users.LoadFromRegistry(key); };
    preferences.save_cutters = [&users](CVX_RegistryKey& key) {
        bool saved = true;
        for (CVX_VornCutter* cutter : users.GetCutters())
            saved &= !cutter->GetSettings().GetCutTool(0) || cutter->SavePrefs(GetAppFolderSet().prefs);
        users.SaveToRegistry(key);
        return saved;
    };
}

// Dialogs are measured by it, and not every computer has it.
void AddOwnFont()
{
    if (!FindInstalledFont(L"Liberation Sans", false, false).is_substitute)
        return;
    for (const CVX_FilePath& file : ListFilesOfKind(GetAppFolderFile(L"Fonts"), L"ttf"))
        AddFontFile(NativePath(file.GetPath()));
}

} // namespace

void CVX_Application::OnAppInit()
{
    const WaitCursor wait;
    AddOwnFont();
    RegisterDefaultWindowClass();
    CVX_VornPreferences& preferences = GetPreferences();
    if (!CreateProductTempFolder())
        ShowErrorMessage(nullptr, ProgramText(text::Error), L"%s\n%s",
                         Format(ProgramText(text::UnableToCreateTheTempFolder), last_file_error.load()),
                         ProgramText(text::TheDiskIsFullOrIt));

    const std::optional<Edition> edition = ReadInstallerXml(GetAppFolderFile(L"Installer.xml"));
    preferences.edition_bundle = edition.value_or(Edition()).bundle;
    LoadLanguage(preferences);
    CreateCutterLists(preferences);
    preferences.Load();
    if (preferences.first_run)
        preferences.last_mat_units = edition ? edition->units : GetDesktopUnits();
    if (edition)
        ApplyEditionDefaults(*edition);
    FindCutterList(CVX_VornCutterList::user_list)->ImportCutterListFile(SetupFile(L"Init_Cutter.xml"));
}

// ---- The windows ----

namespace {

void TellOfUpdate(const std::optional<ProgramVersion>& newest)
{
    if (newest && newest->major == program_version_major && newest->minor > program_version_minor)
        ShowMessageBoxById({nullptr, MB_ICONINFORMATION}, text::SoftwareUpdate, text::AMoreRecentVersionOfThe,
                           MAKER_WEB_ADDRESS); // cmake/Settings.cmake
}

} // namespace

void CVX_Application::OnAppRun(const std::vector<std::wstring>& arguments)
{
    CVX_VornWorkspaceDialog main_window;
    {
        const WaitCursor wait;
        CVX_XAppSplashScreen splash;
        splash.Show();
        if (!main_window.Create(&splash))
            return;
    }
    main_window.Show();
    main_window.GetOnline().ResumeDownloads();
    if (GetPreferences().check_software_updates) {
        Thread check;
        check.Start([window = CVX_Window(main_window), feed = GetUpdateFeedAddress()] {
            window.Later([newest = std::max(CheckForUpdate(), ReadUpdateFeed(feed, 5))] { TellOfUpdate(newest); });
        });
        check.Detach(); // nobody waits for a server that keeps silent, at the end neither
    }
    const std::optional<StartRequest> request = ReadCommandLine(arguments);
    if (request && request->kind == StartRequest::Kind::Open)
        main_window.OpenProjectFile(request->file);
    else if (request)
        main_window.ImportFileByType(request->file, L"*.svg");
    RunMessageLoop(main_window.GetWindow());
}

// ---- The end ----

void CVX_Application::OnAppExit()
{
    CVX_VornPreferences& preferences = GetPreferences();
    preferences.recent_projects.clear();
    preferences.workspace_layouts.clear();
    preferences.mat_sizes.clear();
    preferences.load_cutters = nullptr;
    preferences.save_cutters = nullptr;
    DestroyLocalNetworkServers();
    DestroyAllCutterLists();
}

// How the main window comes to be, and how the program ends.
#include "cutting/catalogue/cutter_list.h"
#include "devices/network/mobile_service.h"
#include "document/effects/effect_settings.h"
#include "document/effects/stone_shapes.h"
#include "document/objects/drawing.h"
#include "document/pictures/picture_files.h"
#include "document/style/default_style.h"
#include "document/style/line_style.h"
#include "document/text/glyph_attributes.h"
#include "formats/import/import_formats.h"
#include "foundation/app_folders.h"
#include "foundation/file_names.h"
#include "foundation/language.h"
#include "foundation/log_file.h"
#include "foundation/settings/preferences.h"
#include "foundation/system_info.h"
#include "foundation/user_folders.h"
#include "foundation/version.h"
#include "platform/ports/hand_over.h"
#include "platform/system/clock.h"
#include "platform/system/system.h"
#include "resources/dialogs/main_window.h"
#include "resources/icons.h"
#include "resources/strings/main_window.h"
#include "ui/canvas/control_mat.h"
#include "ui/library/account/online_services.h"
#include "ui/library/library_window.h"
#include "ui/main_window/dialogs/splash_screen.h"
#include "ui/main_window/dialogs/welcome.h"
#include "ui/main_window/layouts.h"
#include "ui/main_window/main_menu.h"
#include "ui/main_window/main_window.h"
#include "ui/main_window/printing.h"
#include "ui/toolkit/color_picker/palettes.h"
#include "ui/toolkit/message_box.h"
#include "undo/project_history.h"

#include <algorithm>

// ---- The log of the start ----

namespace {

void LogTimed(std::string_view step)
{
    if (debug_log)
        debug_log->WriteElapsed(false);
    DebugLog(step);
}

void BeginLog()
{
    if (!StartLog(GetDesktopFilePath(L"VORNLog.txt")))
        return;
    debug_log = &process_log;
    debug_log->tickStart = GetTickCount();
    DebugLog("VORN %d;%d", program_version_major, program_version_minor);
    DebugLog("System: %s; %d;%d", GetWindowsVersionName(), GetWindowsMajorVersion(), GetWindowsMinorVersion());
    DebugLog("HW: %f, %d", GetCpuSpeedMHz() / 1000.0, static_cast<int>(GetMemoryStatus().total >> 20));
    DebugLog("User: %s", GetUserNameW());
    DebugLog("App: %s", ReadLink(L"/proc/self/exe").value_or(L""));
    DebugLog("Dir: %s", GetAppFolder().GetPath());
    DebugLog("---------------------");
}

} // namespace

// ---- Start ----

bool MainWindow::Create(CVX_XAppSplashScreen* splash)
{
    splash_ = splash;
    const bool created = CreateModeless(dialog::workspace::Template, nullptr);
    splash_ = nullptr;
    return created;
}

void MainWindow::SetStartupProgress(TextId string_id)
{
    if (splash_)
        splash_->SetProgressTextById(string_id);
}

void MainWindow::OnInitDialog()
{
    CheckStartupSwitches();
    InitUserPaths();
    SetProgramIcon(icon::Program);
    DebugLog("Set Title");
    ShowTitle();
    LogTimed("Get Menus");
    menus_ = std::make_unique<MainMenu>(*this);
    InitImportManager();

    SetStartupProgress(text::InitInterface);
    LogTimed("Prop init");
    BindControls();
    library_window_->Create();
    clipboard.RegisterFormat(L"com.tessivane.vorn.obj");
    clipboard.StartListening(*this);
    hand_over_listener_ = ListenForOthers(std::to_wstring(GetInstanceNumber()));
    DebugLog("InitDone");
    InitMenus();
}

// For a program that doesn't start: a key that is held, or a file on the desktop.
void MainWindow::CheckStartupSwitches()
{
    const auto is_asked_for = [](UINT key, UINT letter, std::wstring_view marker_name) {
        const CVX_FilePath marker = GetDesktopFilePath(marker_name);
        const bool is_marked = marker.Exists();
        marker.Delete();
        return is_marked || IsKeyHeld(key) || IsKeyHeld(letter);
    };
    if (is_asked_for(VK_F1 + 6, 'L', L"DoVornLog.txt")) {
        ShowMessageBox({nullptr, MB_ICONINFORMATION}, TranslateName(L"Init Log"),
                       TranslateName(L"A file called VORNLog.txt will be created on your Desktop"));
        BeginLog();
    }
    if (is_asked_for(VK_F1 + 7, 'D', L"DoVornReset.txt") &&
        ShowMessageBox({nullptr, MB_YESNO | MB_ICONWARNING}, TranslateName(L"Load Defaults"),
                       TranslateName(L"Are you sure you want to load the default settings")) == IDYES) {
        GetPreferences().SetDefaults();
        DeleteUndoFolders();
    }
}

void MainWindow::InitUserPaths()
{
    const CVX_VornAppFolderSet& folders = GetAppFolderSet();
    DebugLog("user path: %s", folders.user.GetPath());
    DebugLog("Init Paths");
    folders.CreateFolders();
    DebugLog("Paths ok");
    folders.RemoveStaleAssetFolders();
    DebugLog("DB List");
    if (library_->databases.OpenAll())
        DebugLog("List ok");
    online_->LoadSavedLogins();
    GetDefaultStyle().fill_color = GetPreferences().last_fillcolor;
    GetDefaultStyle().stroke_color = GetPreferences().last_strokecolor;
}

namespace {

// Of what crashed copies have left. Not while any of their work may still be recovered.
void CleanWorkFolder()
{
    RemoveStaleTempFolders();
    if (HasProductTempFolder() && !IsAnotherInstanceRunning())
        PictureFiles::RemoveLeftOvers();
}

// Earlier versions kept them for all users.
void MoveOldPresets(const CVX_VornAppFolderSet& folders)
{
    const CVX_FilePath old_folder = PathInside(folders.shared, L"Presets");
    CVX_FilePathList files;
    if (!old_folder.IsFolder() || !old_folder.ListFolder(files))
        return;
    DebugLog("moving old presets");
    int moved = 0;
    for (CVX_FilePath& file : files) {
        if (!file.IsFolder() && file.GetExtension() == L"xml")
            moved += file.MoveTo(PathInside(folders.presets, file.GetFileName()), false);
    }
    if (moved)
        DebugLog("Moved %d", moved);
    old_folder.RemoveFolder();
}

} // namespace

// The lists belong to the program and not to its window: those that are filled stay so.
void MainWindow::InitImportManager()
{
    const CVX_VornAppFolderSet& folders = GetAppFolderSet();
    PathInside(folders.shared, L"Setup/Init_Gcc.xml").Delete();
    DebugLog("Import Manager");
    SetStartupProgress(text::InitImporters);

    DebugLog("Strokes");
    SetStartupProgress(text::LoadingStrokes);
    if (GetLineStyleList().GetStyles().empty())
        GetLineStyleList().AddBuiltInStyles();
    GetLineStyleList().folder = folders.line_styles;
    GetLineStyleList().Load();

    DebugLog("Rhinestones");
    SetStartupProgress(text::LoadingRhinestones);
    if (const ImportFormat* svg = FindImportFormat(L"svg"); svg && GetStoneShapes().shapes.empty()) {
        GetStoneShapes().LoadFolder(GetAppFolderFile(L"Rhinestones"),
                                    [svg](const CVX_FilePath& file) { return svg->read(file, 0).object; });
    }

    DebugLog("Patterns");
    SetStartupProgress(text::LoadingPatterns);
    library_->patterns.Init();
    library_->mats.Init();

    DebugLog("Import Pens");
    SetStartupProgress(text::LoadingPens);
    CVX_VornPenLibrary& pens = GetDefaultPenLibrary();
    pens.LoadFolder(GetAppFolderFile(L"Pens"));
    pens.folder = folders.pens;
    pens.LoadFolder(folders.pens);

    CVX_VornGradientList& gradients = GetActiveGradientList();
    gradients.Clear();
    gradients.AddPresets();
    gradients.LoadFolder(folders.gradients);

    DebugLog("Library");
    SetStartupProgress(text::LoadingLibrary);
    library_->designs.Init();
    DebugLog("Projects");
    library_->projects.Init();

    DebugLog("Fonts");
    SetStartupProgress(text::LoadingFonts);
    library_->fonts.Init();
    ReloadFonts();

    DebugLog("Presets");
    SetStartupProgress(text::LoadingPresets);
    LoadCustomColors(PathInside(folders.prefs, L"ColorPicker.dat"));
    MoveOldPresets(folders);
    LogTimed("Load Master Presets");
    FindCutterList(CVX_VornCutterList::catalogue)->LoadPresetsOfAll(folders.presets);
    LogTimed("_Loaddone");
}

void MainWindow::InitMenus()
{
    CVX_VornPreferences& preferences = GetPreferences();
    LogTimed("Init Menus");
    ApplyPreferences();
    OnCutterChanged();
    LogTimed("Init RecentMenus");
    preferences.recent_projects.clear();
    preferences.recent_projects.Load(); // once its folder is there
    Notify(Change::RecentProjects);
    LogTimed("Init Font Menus");
    SetStartupProgress(text::InitFontMenu);
    DeliverChanges(); // they fill the menus

    LogTimed("Show Work");
    SetStartupProgress(text::InitWorkspace);
    ApplyCurrentLayout(*this);
    DebugLog("Default font: %d", GetFontLibrary().FindFont(CurrentGlyphAttributes.font, FontView::All));
    preferences.first_run = false;
}

void MainWindow::Show()
{
    told_of_lost_preferences_ = !HasProductTempFolder(); // the start has said so
    LogTimed("Check Recov");
    if (GetPreferences().main_window_maximized)
        Maximize();
    else
        CVX_Window::Show();
    if (CVX_FilePathList records; !CheckRecovery() || !CVX_VornAutoSave::FindFiles(records))
        CleanWorkFolder();
    OnProjectChanged(View::Own);
    if (GetPreferences().shapes_window_shown && welcome_mode_)
        hidden_floating_windows_.push_back(*library_window_);
    else if (GetPreferences().shapes_window_shown)
        library_window_->ShowInactive();
    DeliverChanges();
    printing_->FindDefaultPrinter();
    if (GetPreferences().autostart_server)
        StartMobileService();
    // Many are set without a word to anybody.
    constexpr int preferences_at_risk = 5000;
    preferences_timer_.Repeat(preferences_at_risk);
    DebugLog("Init Done");
    debug_log = nullptr;
    if (std::exchange(recovered_count_, 0) > 0)
        ShowRecoveredProjects(*this);
}

void MainWindow::ApplyPreferences()
{
    const CVX_VornPreferences& preferences = GetPreferences();
    DefaultGuidelinesShown = preferences.show_guidelines;
    DefaultShadowSize = preferences.default_shadow_size;
    DefaultKeepAspectRatio = preferences.keep_proportions_by_default;
    ObjectDrawTranslucency = std::clamp(preferences.workspace_alpha_fill / 100.0, 0.0, 1.0);

    CVX_LineFillSettings& line_fill = CurrentLineFillSettings;
    line_fill.Angle = preferences.linefill_angle;
    if (preferences.linefill_spacing > 0)
        line_fill.Spacing = preferences.linefill_spacing;
    if (preferences.linefill_crosshatch >= 0)
        line_fill.CrosshatchCount = preferences.linefill_crosshatch;
    line_fill.Alternate = preferences.linefill_alternate;
    line_fill.KeepOriginal = preferences.linefill_original;

    ApplySnapPreferences();
    if (CVX_VornProject* project = GetCurrentProject())
        project->mat_units = preferences.last_mat_units;
    OnMatChanged();
    Notify(Change::Preferences | Change::Switches);
}

void MainWindow::ApplySnapPreferences()
{
    const CVX_VornPreferences& preferences = GetPreferences();
    SnapOptions.grid_step = preferences.user_grid_hdistance / std::max(preferences.user_grid_hsubdivisions, 1);
    SnapOptions.to_grid = preferences.snap_grid;
    SnapOptions.to_guidelines = preferences.snap_guide;
    SnapOptions.to_object_centers = preferences.snap_objc;
    SnapOptions.to_sub_layers = preferences.snap_objl;
    Notify(Change::Switches);
}

void MainWindow::OnCutterChanged()
{
    if (CVX_VornCutter* cutter = GetCurrentCutter())
        cutter->LoadPrefs(GetAppFolderSet().prefs);
    FitProjectToCutter();
    RedrawMat(RedrawFlag::Mat);
    Notify(Change::Cutter);
}

// ---- End ----

bool MainWindow::OnClose()
{
    if (!canvas_->IsDragging())
        OnExit();
    return true;
}

// Nothing is closed before the last question is answered.
void MainWindow::OnExit()
{
    if (AskForAllProjects())
        CloseAllAndExit();
}

bool MainWindow::AskForAllProjects()
{
    PrepareForEdit();
    for (int index = 0; index < std::ssize(GetDataList().Projects()); index++) {
        if (!HistoryOf(*GetDataList().Projects()[index]).HasUnsavedChanges())
            continue;
        ActivateProject(index);
        AskToSave(PendingAction::None);
        if (close_state_ != CloseState::MayProceed)
            return false;
    }
    return true;
}

void MainWindow::CloseAllAndExit()
{
    while (GetCurrentProject())
        CloseCurrentProject();
    SaveStateOnExit();
}

// Nobody can be asked: the next start offers what was not saved.
bool MainWindow::OnEndSession()
{
    if (StopWork())
        return false;
    PrepareForEdit();
    for (const std::unique_ptr<CVX_VornProject>& project : GetDataList().Projects()) {
        CVX_UndoManager_Vorn& history = HistoryOf(*project);
        if (history.HasUnsavedChanges())
            history.autosave.Save(*project, CVX_VornAutoSave::AllPages);
        else
            history.DeleteUndoFiles(true);
    }
    hand_over_listener_.reset();
    SavePreferences();
    return true;
}

bool MainWindow::OnUpdaterCanShutdown()
{
    bool may_proceed = false;
    RunOnUserInterface([&] {
        may_proceed = AskForAllProjects();
        DeliverChanges();
        may_shut_down_ = may_proceed;
    });
    return may_proceed;
}

void MainWindow::OnUpdaterShutdownRequest()
{
    Later([this] { ShutDownForUpdate(); });
}

void MainWindow::ShutDownForUpdate()
{
    DeliverChanges();
    if (may_shut_down_)
        CloseAllAndExit();
    else
        OnExit();
}

bool MainWindow::SavePreferences()
{
    CVX_VornPreferences& preferences = GetPreferences();
    preferences.last_fillcolor = GetDefaultStyle().fill_color;
    preferences.last_strokecolor = GetDefaultStyle().stroke_color;
    RememberMat();
    preferences.main_window = GetNormalRect();
    preferences.main_window_maximized = IsMaximized();
    preferences.shapes_window = library_window_->GetNormalRect();
    preferences.recover_crash = false;
    bool saved = true;
    for (CVX_VornCutter* cutter : FindCutterList(CVX_VornCutterList::user_list)->GetCutters())
        saved &= cutter->SavePresets(GetAppFolderSet().presets, true);
    saved &= SaveCustomColors(PathInside(GetAppFolderSet().prefs, L"ColorPicker.dat"));
    return preferences.Save() && saved;
}

void MainWindow::KeepPreferences()
{
    if (SavePreferences())
        told_of_lost_preferences_ = false;
    else if (!IsBusy() && !told_of_full_disk_ && !std::exchange(told_of_lost_preferences_, true))
        ShowErrorMessageById(*this, text::Error, text::TheDiskIsFullOrIt);
}

void MainWindow::SaveStateOnExit()
{
    clipboard.StopListening(*this);
    hand_over_listener_.reset();
    preferences_timer_.Stop();
    KeepPreferences();
    DeleteUndoFolders();
    GetAppFolderSet().RemoveOwnAssetFolder();
    DestroyWindow();
    PostQuitMessage(0);
}

#include "ui/workspace/workspace_dialog.h"

#include "cutting/catalogue/cutter_list.h"
#include "foundation/app_folders.h"
#include "foundation/language.h"
#include "foundation/memory_bitmap.h"
#include "foundation/settings/preferences.h"
#include "platform/system/system.h"
#include "platform/system/text.h"
#include "platform/windows/resource.h"
#include "ui/command_ids.h"
#include "ui/toolkit/message_box.h"
#include "ui/workspace/about_box.h"
#include "ui/workspace/splash_screen.h"

#include <algorithm>

// ---- Start ----

bool CVX_VornWorkspaceDialog::Create(CVX_XAppSplashScreen& splash)
{
    splash_ = &splash;
    const bool created = CreateModeless(750, nullptr);
    splash_ = nullptr;
    return created;
}

void CVX_VornWorkspaceDialog::OnInitDialog()
{
    GetAppFolderSet().CreateFolders();
    GetAppFolderSet().RemoveStaleAssetFolders();
    SetClassLongPtrW(GetWindow(), GCLP_HICON, reinterpret_cast<intptr_t>(LoadIconW(GetProgramModule(), 128)));
    SetTitleById(1228);

    splash_->SetProgressTextById(440);
    FindCutterList(CVX_VornCutterList::catalogue)->LoadPresetsOfAll(GetAppFolderSet().presets);
    if (CVX_VornCutter* cutter = FindCutterList(CVX_VornCutterList::user_list)->GetCurrent())
        cutter->LoadPrefs(GetAppFolderSet().prefs);

    splash_->SetProgressTextById(441);
    template_size_ = GetClientSize();
    GetPreferences().recent_projects.Load(); // once its folder is there
    LoadMenus();
    BindControls();
    PlaceWindow();
    GetPreferences().first_run = false;
}

void CVX_VornWorkspaceDialog::LoadMenus()
{
    CVX_Menu bar;
    bar.Load(657);
    bar.SetItemTextById(1235, command::About); // by this edition's name
    bar.GiveToWindow(GetWindow());
}

void CVX_VornWorkspaceDialog::BindControls()
{
    using namespace anchor;
    struct Follower {
        int item;
        unsigned kind;
    };
    constexpr Follower followers[] = {
        {1920, GrowWidth},              // quick bar
        {1899, GrowWidth},              // tool options
        {1898, GrowHeight},             // tools
        {2244, GrowWidth},              // project bar
        {1131, MoveX},                  // menu button
        {1079, GrowWidth | GrowHeight}, // mat view
        {1680, MoveX | GrowHeight},     // its scroll bars
        {1689, MoveY | GrowWidth},      //
        {1106, MoveY | GrowWidth},      // page bar
        {1901, MoveX | GrowHeight},     // split bar
        {1902, MoveX | GrowHeight},     // properties
        {1900, MoveX | GrowHeight},     // their side bar
        {1939, MoveY | GrowWidth},      // status bar
    };
    for (const auto& [item, kind] : followers)
        anchors_.AddWindowAnchor(GetDlgItem(GetWindow(), item), kind);
}

// Where the user left the window; the first time in the middle of the screen.
void CVX_VornWorkspaceDialog::PlaceWindow()
{
    CVX_Rect place = GetPreferences().main_window;
    if (place.IsEmpty()) {
        const CVX_Rect work = GetMonitorWorkArea(GetWindow());
        const int width = std::clamp(work.Width(), 680, 1400), height = std::clamp(work.Height(), 480, 1400);
        place.left = work.left + work.Width() / 2 - width / 2;
        place.top = work.top + work.Height() / 2 - height / 2;
        place.right = place.left + width;
        place.bottom = place.top + height;
    }
    FitRectToMonitor(place, true);
}

void CVX_VornWorkspaceDialog::Show()
{
    ShowWindow(GetWindow(), GetPreferences().main_window_maximized ? SW_MAXIMIZE : SW_SHOW);
}

void CVX_VornWorkspaceDialog::OnSize(int width, int height)
{
    anchors_.ApplyControlAnchors(width - template_size_.cx, height - template_size_.cy);
}

// ---- Commands ----

bool CVX_VornWorkspaceDialog::OnCommand(int id, int)
{
    switch (id) {
    case command::Exit: OnExit(); return true;
    case command::About: CVX_XAppAboutBox().Run(GetWindow()); return true;
    default: return OnLanguageCommand(id);
    }
}

bool CVX_VornWorkspaceDialog::OnLanguageCommand(int id)
{
    struct Language {
        int command;
        const wchar_t* code;
    };
    constexpr Language languages[] = {
        {command::LanguageEnglish, L"EN"},    {command::LanguageSpanish, L"ES"},
        {command::LanguagePortuguese, L"PT"}, {command::LanguageFrench, L"FR"},
        {command::LanguageGerman, L"DE"},     {command::LanguageChinese, L"ZH"},
        {command::LanguageDutch, L"NL"},      {command::LanguageItalian, L"IT"},
        {command::LanguageJapanese, L"JA"},   {command::LanguageChineseTraditional, L"ZH-HANT"},
    };
    std::wstring code;
    if (id == command::LanguageDefault) {
        const std::wstring language = GetUserLanguage();
        for (const wchar_t* known : {L"EN", L"ES", L"PT"}) {
            if (EqualsIgnoreCase(language, known))
                code = known;
        }
    } else {
        const auto chosen = std::ranges::find(languages, id, &Language::command);
        if (chosen == std::end(languages))
            return false;
        code = chosen->code;
    }
    if (LoadLanguageModule(code)) {
        GetPreferences().language_code = code;
        ShowMessageBoxById({GetWindow(), MB_ICONINFORMATION}, 801, 802);
    }
    return true;
}

// ---- End ----

bool CVX_VornWorkspaceDialog::OnClose()
{
    OnExit();
    return true;
}

void CVX_VornWorkspaceDialog::OnExit()
{
    SaveStateOnExit();
    DestroyWindow();
    PostQuitMessage(0);
}

void CVX_VornWorkspaceDialog::SaveStateOnExit()
{
    CVX_VornPreferences& preferences = GetPreferences();
    preferences.main_window = GetNormalRect();
    preferences.main_window_maximized = IsZoomed(GetWindow());
    for (CVX_VornCutter* cutter : FindCutterList(CVX_VornCutterList::user_list)->GetCutters())
        cutter->SavePresets(GetAppFolderSet().presets, true);
    GetAppFolderSet().RemoveOwnAssetFolder();
    preferences.Save();
}

#include "app/application.h"

#include "app/wiring.h"
#include "cutting/catalogue/cutter_list.h"
#include "document/text/installed_fonts.h"
#include "formats/import/import_formats.h"
#include "foundation/app_folders.h"
#include "foundation/file_types.h"
#include "foundation/settings/preferences.h"
#include "platform/system/files.h"
#include "platform/system/resource.h"
#include "platform/windows/dialog.h"
#include "platform/windows/menu.h"
#include "platform/windows/testing.h"
#include "testing/disk.h"
#include "ui/command_ids.h"

#include <gtest/gtest.h>

namespace {

// The whole program, without a display. The user's part begins when the main window is there, and has to end it.
void RunProgram(const std::function<void(HWND main_window)>& use)
{
    const HeadlessPlatform platform;
    WireLayers();
    CVX_Application application;
    application.OnAppInit();
    WhenIdle([&] { use(GetActiveWindow()); });
    application.OnAppRun({});
    application.OnAppExit();
    GetPreferences().SetDefaults(); // nothing is left but what was saved
    GetPreferences().language_code.clear();
    FreeResourceModule();
}

std::wstring TextOf(HMENU menu, int position)
{
    MENUITEMINFOW item;
    item.fMask = MIIM_STRING;
    GetMenuItemInfoW(menu, static_cast<UINT>(position), true, item);
    return item.text.substr(0, item.text.find(L'\t'));
}

} // namespace

// Before others, which give the program fonts of the system
TEST(Application, BringsItsFontToComputersWithoutIt)
{
    const TemporaryFolder folder;
    const std::string fonts = NativePath(folder.Path(L"fonts.conf")), usual = std::getenv("FONTCONFIG_FILE");
    ReplaceWholeFile(folder.Path(L"fonts.conf"),
                     "<fontconfig><dir>/usr/share/fonts/truetype/dejavu</dir></fontconfig>");
    setenv("FONTCONFIG_FILE", fonts.c_str(), 1);
    RefreshInstalledFonts();
    EXPECT_TRUE(FindInstalledFont(L"Liberation Sans", true, false).is_substitute);
    RunProgram([](HWND window) {
        EXPECT_FALSE(FindInstalledFont(L"Liberation Sans", true, false).is_substitute);
        Choose(window, command::Exit);
    });
    setenv("FONTCONFIG_FILE", usual.c_str(), 1);
    RefreshInstalledFonts();
}

TEST(Application, StartsAsItWasLeft)
{
    const CVX_Rect place{200, 150, 1100, 850};
    const TemporaryFolder folder;
    ReplaceWholeFile(folder.Path(L"card.vtel5"), ""); // what is gone leaves the recent projects
    RunProgram([&](HWND window) {
        EXPECT_EQ(GetWindowTextW(window), L"Quorvanta PLENAR");
        EXPECT_EQ(GetWindowRect(window).Width(), 1400) << "the first time";
        EXPECT_TRUE(GetPreferences().show_grid);
        GetPreferences().show_grid = false;
        GetPreferences().recent_projects.Add(CVX_FilePath(folder.Path(L"card.vtel5")));
        GetPreferences().recent_projects.Save();
        MoveWindow(window, place.left, place.top, place.Width(), place.Height());
        NextMessageBox(IDOK); // "Please restart"
        Choose(window, command::LanguageGerman);
        Choose(window, command::Exit);
    });
    RunProgram([&](HWND window) {
        EXPECT_EQ(GetWindowRect(window), place);
        EXPECT_EQ(TextOf(GetMenu(window), 0), L"Datei");
        EXPECT_FALSE(GetPreferences().show_grid);
        EXPECT_EQ(GetPreferences().recent_projects.size(), 1u);
        ShowWindow(window, SW_MAXIMIZE);
        SendMessageW(window, WM_CLOSE);
    });
    RunProgram([&](HWND window) {
        EXPECT_TRUE(IsZoomed(window));
        EXPECT_EQ(GetPreferences().recent_projects.size(), 1u);
        WhenIdle([] { // in the about box
            EXPECT_EQ(GetWindowTextW(GetActiveWindow()), L"Über Quorvanta PLENAR...");
            Click(GetActiveWindow(), 5, 5);
        });
        Choose(window, command::About);
        EXPECT_EQ(GetActiveWindow(), window);
        ShowWindow(window, SW_RESTORE);
        EXPECT_EQ(GetWindowRect(window), place);
        NextMessageBox(IDOK);
        Choose(window, command::LanguageEnglish);
        Press('Q', MOD_CONTROL);
    });
    GetPreferences().Save(); // for the tests that follow
}

TEST(Application, SpeaksTheDesktopsLanguageUntilAnotherIsChosen)
{
    struct Start {
        const char* locale;
        const wchar_t* file_menu;
        int chosen; // Exit for none
    };
    for (const Start& start : {
             Start{"de_DE.UTF-8", L"Datei", command::Exit},
             {"en_US.UTF-8", L"File", command::Exit},
             {"de_DE.UTF-8", L"Datei", command::LanguageEnglish},
             {"en_US.UTF-8", L"File", command::Exit}, // where it is the desktop's too, it stays chosen
             {"de_DE.UTF-8", L"File", command::LanguageDefault},
             {"en_US.UTF-8", L"File", command::Exit},
         }) {
        setenv("LANG", start.locale, true);
        RunProgram([&](HWND window) {
            EXPECT_EQ(TextOf(GetMenu(window), 0), start.file_menu);
            if (start.chosen != command::Exit) {
                NextMessageBox(IDOK); // "Please restart"
                Choose(window, start.chosen);
            }
            Choose(window, command::Exit);
        });
    }
    unsetenv("LANG");
}

TEST(Application, KnowsTheUsersCutters)
{
    RunProgram([](HWND window) {
        CVX_VornCutterList& users = *FindCutterList(CVX_VornCutterList::user_list);
        ASSERT_EQ(users.GetCutters().size(), 1u);
        EXPECT_EQ(users.GetCurrent()->GetBrandName(), L"Quorvanta RILO");
        users.Add(FindCutterList(CVX_VornCutterList::catalogue)->FindByKey(L"pazzles"));
        users.SetCurrent(users.FindByKey(L"pazzles"));
        users.GetCurrent()->GetSettings().laser_offset_x = 55;
        Choose(window, command::Exit);
    });
    RunProgram([](HWND window) {
        const CVX_VornCutterList& users = *FindCutterList(CVX_VornCutterList::user_list);
        EXPECT_EQ(users.GetCutters().size(), 2u);
        ASSERT_TRUE(users.GetCurrent());
        EXPECT_EQ(users.GetCurrent()->GetBrandName(), L"Pazzles Inspiration");
        EXPECT_EQ(users.GetCurrent()->GetSettings().laser_offset_x, 55);
        Choose(window, command::Exit);
    });
}

namespace {

std::vector<UINT> commands;

LRESULT RecordCommands(HWND window, UINT message, WPARAM first, LPARAM second)
{
    if (message == WM_COMMAND && !second)
        commands.push_back(LowWord(static_cast<intptr_t>(first)));
    return DefWindowProcW(window, message, first, second);
}

} // namespace

TEST(Application, EditBoxesKeepTheirKeys)
{
    const HeadlessPlatform platform;
    WNDCLASSEXW plain;
    plain.lpfnWndProc = RecordCommands;
    plain.lpszClassName = L"MAIN";
    RegisterClassExW(plain);
    const HWND window = CreateWindowExW(0, L"MAIN", L"", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 0, 0, 300, 200);
    const HWND edit = CreateWindowExW(0, L"EDIT", L"abc", WS_CHILD | WS_VISIBLE, 0, 0, 100, 20, window, 7);
    const auto commands_of = [](UINT key, UINT modifiers) {
        commands.clear();
        Press(key, modifiers);
        return commands;
    };
    using Commands = std::vector<UINT>;
    WhenIdle([&] {
        SetFocus(window);
        EXPECT_EQ(commands_of('C', MOD_CONTROL), Commands{command::Copy});
        EXPECT_EQ(commands_of(VK_F1, 0), Commands{command::Help});
        EXPECT_EQ(commands_of('U', MOD_ALT), Commands{command::Union});

        SetFocus(edit);
        for (const UINT key : {'A', 'C', 'V', 'X'})
            EXPECT_EQ(commands_of(key, MOD_CONTROL), Commands{}) << key;
        EXPECT_EQ(commands_of(VK_INSERT, MOD_SHIFT), Commands{});
        EXPECT_EQ(commands_of(VK_F1, 0), Commands{});
        EXPECT_EQ(commands_of('S', MOD_CONTROL), Commands{command::SaveProject});
        EXPECT_EQ(commands_of('Z', MOD_CONTROL), Commands{command::Undo});
        EXPECT_EQ(commands_of(VK_DOWN, MOD_CONTROL), Commands{command::SendBackward});
        EXPECT_EQ(commands_of(VK_INSERT, MOD_CONTROL), Commands{command::Copy});
        PostQuitMessage(0);
    });
    RunMessageLoop(window);
}

TEST(Application, ReadsEveryDrawingThatItKnows)
{
    WireLayers();
    for (const FileType& type : GetFileTypes()) {
        const bool needs_reader = type.kind == FileKind::Drawing;
        EXPECT_EQ(FindImportFormat(type.extensions[0]) != nullptr, needs_reader) << ToUtf8(type.extensions[0]);
    }
}

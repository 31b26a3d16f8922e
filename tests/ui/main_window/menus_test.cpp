/*
 * Drives a running program through its commands and checks what the user then finds: which items
 * are enabled, checked or present, how they are worded, and what reaches the options, the layout,
 * the disk and the registry. Most tests use the window of a shared fixture; the ones about
 * starting build a RunningProgram of their own, because preferences, marker files and environment
 * must be in place before it starts. Answers to message boxes are lined up before the command that
 * opens the box. Tests that change the environment, registry or language put that back at their
 * end.
 */
#include "cutting/catalogue/cutter_list.h"
#include "document/objects/drawing.h"
#include "foundation/app_folders.h"
#include "foundation/settings/registry_key.h"
#include "foundation/user_folders.h"
#include "resources/strings/general.h"
#include "testing/cutting_user.h"
#include "testing/fake_ports.h"
#include "ui/main_window/commands/commands.h"
#include "ui/main_window/updates.h"
#include "ui/main_window/window.h"

using Menus = Window;

TEST_F(Menus, FollowTheSelection)
{
    using namespace command;
    auto two = std::make_unique<CVX_VornObjectGroup>();
    auto layers = std::make_unique<CVX_VornObjectGroupFolder>();
    // The containers are filled through plain pointers while the unique_ptrs still own them;
    // ownership passes to the window further down.
    for (CVX_VornObject* container : ObjectLinks{two.get(), layers.get()}) {
        Add(*container, MakeRectangle(1, 1, 1, 1));
        Add(*container, MakeRectangle(2, 2, 1, 1));
    }
    // Checked before the first object is added: with nothing on the page there is no layer to
    // delete.
    EXPECT_FALSE(IsEnabled(DeleteCurrentLayer));
    CVX_VornObject *group = window.AddObject(std::move(two)), *layer_folder = window.AddObject(std::move(layers));
    CVX_VornObject *one = &AddRectangle(1, 1, 1, 1), *other = &AddRectangle(2, 2, 1, 1);
    EXPECT_TRUE(IsEnabled(DeleteCurrentLayer));

    CVX_VornObject* empty_folder = window.AddObject(std::make_unique<CVX_VornObjectGroupFolder>());

    // The order counts. copy_if keeps it and EXPECT_EQ compares item by item, so every row below
    // must name its commands in this same order.
    const std::vector<int> items = {Copy,         Group,   Ungroup,     Merge,   Union,
                                    Intersection, SetMask, ReleaseMask, AutoFit, LayerProperties};
    // One group of two shapes is enough for Merge and Union but not for Group or Intersection,
    // while a folder of two allows those as well. Adding a loose object to the folder takes
    // Ungroup and Intersection away again. ReleaseMask is in no row, since nothing is masked yet.
    const std::pair<ObjectLinks, std::vector<int>> cases[] = {
        {{}, {AutoFit}},
        {{empty_folder}, {Ungroup, AutoFit}},
        {{one}, {Copy, AutoFit, LayerProperties}},
        {{one, other}, {Copy, Group, Merge, Union, Intersection, SetMask, AutoFit, LayerProperties}},
        {{group}, {Copy, Ungroup, Merge, Union, SetMask, AutoFit, LayerProperties}},
        {{layer_folder}, {Copy, Group, Ungroup, Merge, Union, Intersection, SetMask, AutoFit, LayerProperties}},
        {{layer_folder, one}, {Copy, Group, Merge, Union, SetMask, AutoFit, LayerProperties}},
    };
    for (const auto& [selected, expected] : cases) {
        Select(selected);
        std::vector<int> enabled;
        std::ranges::copy_if(items, std::back_inserter(enabled), [&](int id) { return IsEnabled(id); });
        EXPECT_EQ(enabled, expected);
    }
    // Works on the selection of the last case, the folder with the rectangle, so that row has to
    // stay last or at least allow SetMask. A mask must not pass for a clip path.
    Command(SetMask);
    EXPECT_TRUE(IsEnabled(ReleaseMask));
    EXPECT_FALSE(IsEnabled(ReleaseClipPath));
}

TEST(Commands, HaveNumbersOfTheirOwn)
{
    // Addresses are compared, not contents: if two entries shared a number, the lookup would
    // return one of them and the check would fail for the other.
    for (const CommandTable table : CommandTables()) {
        for (const Command& command : table)
            EXPECT_EQ(FindCommand(command.id), &command) << int{command.id};
    }
}

TEST_F(Menus, NameTheStepsAndTheCutter)
{
    AddRectangle(1, 1, 1, 1);
    Command(command::Cut);
    EXPECT_EQ(TextOf(command::Undo), L"Undo (Cut)");
    // Undone by keyboard rather than by Command, so the shortcut is covered too.
    Press('Z', MOD_CONTROL);
    EXPECT_EQ(TextOf(command::Redo), L"Redo (Cut)");
    // A new edit drops what could be redone, so the item loses both the step's name and its
    // enabled state.
    AddRectangle(1, 1, 1, 1);
    EXPECT_EQ(TextOf(command::Redo), L"Redo");
    EXPECT_FALSE(IsEnabled(command::Redo));

    CVX_VornCutterList& cutters = *FindCutterList(CVX_VornCutterList::user_list);
    cutters.Add(FindCutterList(CVX_VornCutterList::catalogue)->FindByKey(L"pazzles"));
    // The list was changed directly, so the window is told by hand before its menu is read.
    window.OnCutterChanged();
    // The comparison adds 0 or 1: the cutter is expected in the first place or, if another name
    // stands there, in the second.
    const int pazzles = command::FirstCutter + (TextOf(command::FirstCutter) != L"Pazzles Inspiration");
    Command(pazzles);
    EXPECT_TRUE(IsChecked(pazzles));
    EXPECT_EQ(TextOf(command::CutWith), L"Cut with Pazzles Inspiration");
}

TEST_F(Menus, SwitchesReachWhatTheySwitch)
{
    Command(command::SnapToGrid);
    EXPECT_TRUE(IsChecked(command::SnapToGrid) && SnapOptions.to_grid);
    // Snapping to bounds greys the item for the centre but leaves its check mark, so the two
    // states are tested apart.
    Command(command::SnapToObjectBounds);
    EXPECT_FALSE(IsEnabled(command::SnapToObjectCenter));
    EXPECT_TRUE(IsChecked(command::SnapToObjectCenter));

    // Values at or past the edge: no subdivisions must still give a usable grid step, and a fill
    // of 150 must end at 1.
    GetPreferences().user_grid_hsubdivisions = 0;
    GetPreferences().workspace_alpha_fill = 150;
    window.ApplyPreferences();
    EXPECT_EQ(SnapOptions.grid_step, 6);
    EXPECT_EQ(ObjectDrawTranslucency, 1);

    const CVX_Rect before = canvas.GetRectInParent();
    Command(command::ToggleToolbar);
    Command(command::ToggleStatusBar);
    // The wording offers the opposite of the present state. With both bars hidden the canvas grows
    // at both ends, and since y runs downwards its top gets smaller and its bottom larger.
    EXPECT_EQ(TextOf(command::ToggleToolbar), L"Show Toolbar");
    EXPECT_LT(canvas.GetRectInParent().top, before.top);
    EXPECT_GT(canvas.GetRectInParent().bottom, before.bottom);
    Command(command::ToggleToolbar);
    Command(command::ToggleStatusBar);
    EXPECT_EQ(canvas.GetRectInParent(), before);
}

TEST(Edition, TakesItemsOutUnlessAllAreAskedFor)
{
    using namespace command;
    const auto has = [](const RunningProgram& program, int id) {
        MENUITEMINFOW item;
        // The false asks for a command number instead of a position, so the call succeeds just
        // when the menu or a submenu has the item.
        return GetMenuItemInfoW(GetMenu(program.window.GetWindow()), static_cast<UINT>(id), false, item);
    };
    const auto taken_out = {Weeding, Sepia,  SendToVornatel2, Login,         Scan2Cut,
                            LoadMat, Tiling, MaterialSizeA4,  InstallDriver, LanguageGerman};
    // Both bundles lose the same items; FcmBatchConvert is what tells them apart, being there for
    // 0 and not for 7.
    for (const int bundle : {0, 7}) {
        RunningProgram program([&] { GetPreferences().edition_bundle = bundle; });
        for (const int id : taken_out)
            EXPECT_FALSE(has(program, id)) << id;
        EXPECT_TRUE(has(program, GetShapes) && has(program, Wave) && has(program, Help) && has(program, PrintSetup));
        EXPECT_EQ(has(program, FcmBatchConvert), bundle == 0);
    }
    // Needed only while the program is constructed. It is unset straight after, so later tests in
    // this process start with the usual menus.
    setenv("ORVELLE_ALL_COMMANDS", "1", 1);
    const RunningProgram program;
    unsetenv("ORVELLE_ALL_COMMANDS");
    for (const int id : taken_out)
        EXPECT_TRUE(has(program, id)) << id;
}

TEST(Start, FollowsTheMarksOnTheDesktop)
{
    const CVX_FilePath log_mark = GetDesktopFilePath(L"DoVornLog.txt"),
                       reset_mark = GetDesktopFilePath(L"DoVornReset.txt");
    // A folder from which the start is expected to move mine.xml to the present presets folder,
    // removing the old one.
    const CVX_FilePath old_presets(GetAppFolderSet().shared.GetPath() + L"/Presets");
    const RunningProgram program([&] {
        GetAppFolderSet().CreateFolders();
        old_presets.CreateFolder();
        CVX_FilePath(old_presets.GetPath() + L"/mine.xml").WriteAll("<xml/>", true);
        log_mark.CreateEmptyFile(true);
        reset_mark.CreateEmptyFile(true);
        // Set to the opposite of what is expected later, so that finding it true shows the reset
        // took place.
        GetPreferences().show_grid = false;
        NextMessageBox(IDOK);
        NextMessageBox(IDYES);
    });
    EXPECT_TRUE(GetPreferences().show_grid);
    EXPECT_FALSE(log_mark.Exists() || reset_mark.Exists() || old_presets.Exists());
    EXPECT_TRUE(CVX_FilePath(GetAppFolderSet().presets.GetPath() + L"/mine.xml").Exists());
    // A log that can't be read becomes an empty text, and each line below then reports itself as
    // missing.
    const std::string log = GetDesktopFilePath(L"VORNLog.txt").ReadAll().value_or("");
    for (const char* line : {"VORN 1;1", "Fonts", "Moved 1", "Check Has Rec 0", "Init Done"})
        EXPECT_NE(log.find(line), log.npos) << line;
}

// ---- Help ----

TEST_F(Menus, TheSystemReportTellsOfMachineAndMat)
{
    const FakePorts ports;
    Command(command::MatSize12x24);
    NextMessageBox(IDOK);
    Command(command::SystemInformation);
    const std::string report = GetDesktopFilePath(L"PLENAR_SysInfo.txt").ReadAll().value_or("");
    // The leading line breaks tie a text to the start of a line. The mat's line repeats the 12 by
    // 24 chosen above.
    for (const char* line : {"PLENAR: 1;1\n", "\nProcessors: ", "\nScreen Count: 1, (1920, 1080)\n", "\n0: /",
                             "\nCUTTER: Quorvanta RILO, ", "\nMAT: 12.000000 x 24.000000, V\n", "\nDevices Found: 0\n"})
        EXPECT_NE(report.find(line), report.npos) << line << report;
    EXPECT_EQ(TakeOpenedAddresses().size(), 1u);
}

TEST(Updates, TheFeedsHighestVersionCounts)
{
    // 1.10 beats 1.2 because the parts are compared as whole numbers, 10 against 2. The 2.0 of the
    // rss element isn't an item's version, and "soon" is passed over without spoiling the rest.
    const auto newest = ReadNewestVersion(R"(<rss version="2.0" xmlns:s="s"><channel><item version="1.2"/>
        <item><enclosure s:version="1.10"/></item><item version="soon"/></channel></rss>)");
    EXPECT_EQ(newest, (ProgramVersion{1, 10}));
    EXPECT_FALSE(ReadNewestVersion("<html>Not found</html>"));
    EXPECT_FALSE(ReadNewestVersion("{"));
}

TEST_F(Menus, TheOlderProgramIsMissedOrGetsThePage)
{
    AddRectangle(1, 1, 2, 2);
    ExpectBox(L"Error", IDOK);
    Command(command::SendToVornatel2);

    CVX_RegistryKey key(RegCreateKeyExW(L"Software\\Tessivane\\Vornatel2"));
    key.WriteString(L"app_path", folder.Path());
    key.WriteString(L"import_path", folder.Path(L"import"));
    ExpectBox(L"Error", IDOK); // it isn't there to be started
    Command(command::SendToVornatel2);
    // The page is written before the start is tried, so it is there although the program could not
    // be run.
    EXPECT_NE(ReadWholeFile(folder.Path(L"import/vorn2.vtel2")).value_or("").find("<layers_data"), std::string::npos);
    RegDeleteValueW(key.key, L"app_path");
}

TEST_F(Menus, HelpSpeaksTheChosenLanguageAndAMissingOneChangesNothing)
{
    // Gives the file name after the last slash, or an empty text unless exactly one address was
    // opened.
    const auto open_help = [&] {
        Command(command::Help);
        const std::vector<std::string> opened = TakeOpenedAddresses();
        return opened.size() == 1 ? opened[0].substr(opened[0].rfind('/') + 1) : "";
    };
    EXPECT_EQ(open_help(), "Orvelle%20Help.html");
    EXPECT_TRUE(GetAppFolderFile(L"Orvelle Help.html").Exists());

    NextMessageBox(IDOK);
    Command(command::LanguageGerman);
    std::wstring said;
    // Runs while the box of the next command is open: it keeps the text, then closes the box with
    // Return. Without it that command would wait for an answer.
    WhenIdle([&] {
        said = CuttingUserTest::ReadAll(GetActiveWindow());
        Press(VK_RETURN);
    });
    Command(command::LanguageFrench);
    // The refusal is itself in German, which shows that the failed change left the language alone.
    EXPECT_NE(said.find(L"Diese Sprache ist nicht installiert."), said.npos);
    EXPECT_EQ(open_help(), "Orvelle%20Help%20DE.html");

    // Back to English, since other tests compare English wording.
    NextMessageBox(IDOK);
    Command(command::LanguageEnglish);
    EXPECT_EQ(LoadText(text::Error), L"Error");
}

#include "formats/native/vtel_versions.h"
#include "foundation/app_folders.h"
#include "foundation/user_folders.h"
#include "platform/system/cancel.h"
#include "ui/main_window/window.h"

#include <filesystem>

using Projects = Window;

TEST_F(Projects, AreSavedAndFoundAgain)
{
    AddRectangle(1, 2, 3, 4);
    window.PasteText(L"Hi");
    const Design design = DescribeProject();
    NextFile(folder.Path(L"card"));
    Press('S', MOD_CONTROL);
    const CVX_FilePath file(folder.Path(L"card.plenar"));
    EXPECT_TRUE(file.Exists());
    EXPECT_EQ(GetWindowTextW(window.GetWindow()), L"Quorvanta PLENAR: card");

    Press('W', MOD_CONTROL); // without a question
    EXPECT_TRUE(window.IsInWelcomeMode());
    EXPECT_FALSE(IsEnabled(command::SaveProject));
    EXPECT_TRUE(IsEnabled(command::OpenProject));
    EXPECT_EQ(TextOf(command::FirstRecentProject), file.GetPath());

    Command(command::FirstRecentProject);
    ASSERT_EQ(CountProjects(), 1u);
    EXPECT_FALSE(window.IsInWelcomeMode());
    EXPECT_EQ(DescribeProject(), design);
    EXPECT_FALSE(IsEnabled(command::Undo));

    Command(command::CloseProject);
    file.Delete();
    ExpectBox(L"Error", IDOK);
    Command(command::FirstRecentProject);
    EXPECT_FALSE(Item(command::FirstRecentProject));
}

TEST_F(Projects, OfAnotherCopyOfTheProgramStayAmongTheRecentOnes)
{
    window.ClearRecentList();
    const std::wstring first = SaveAs(L"first.plenar").GetPath(), theirs = folder.Path(L"theirs.plenar");
    CVX_VornRecentEntries other;
    ASSERT_TRUE(other.Load());
    other.Add(CVX_FilePath(theirs));
    ASSERT_TRUE(other.Save() && GetPreferences().Save());
    const std::wstring last = SaveAs(L"last.plenar").GetPath();
    other.Update();
    for (const CVX_VornRecentEntries& entries : {other, GetPreferences().recent_projects})
        EXPECT_TRUE(std::ranges::equal(entries, std::array{last, theirs, first}, {}, &CVX_FilePath::GetPath));
    window.ClearRecentList();
    other.Update();
    EXPECT_TRUE(other.empty());
}

TEST_F(Projects, CountAsChangedWheneverTheyDifferFromTheirFile)
{
    AddRectangle(1, 1, 1, 1);
    SaveAs(L"a.plenar");
    EXPECT_FALSE(History().HasUnsavedChanges());
    Command(command::Undo);
    EXPECT_TRUE(History().HasUnsavedChanges());
    Command(command::Redo);
    EXPECT_FALSE(History().HasUnsavedChanges());
    Command(command::Undo);
    AddRectangle(2, 2, 2, 2); // as many steps as at the save, but others
    ExpectBox(L"Save Changes", IDCANCEL);
    Command(command::CloseProject);
    EXPECT_EQ(CountProjects(), 1u);
}

TEST_F(Projects, CloseAllAsksForEachAndStopsAtCancel)
{
    for (int i = 0; i < 3; i++) {
        if (i > 0)
            NewProject();
        AddRectangle(1, 1, 1, 1);
    }
    EXPECT_TRUE(IsChecked(command::FirstOpenProject + 2));
    NextMessageBox(IDYES);
    NextFile(folder.Path(L"third.plenar"));
    NextMessageBox(IDCANCEL);
    Command(command::CloseAllProjects);
    EXPECT_EQ(CountProjects(), 2u);
    EXPECT_EQ(folder.Count(), 1);
    EXPECT_FALSE(Item(command::FirstOpenProject + 2));
    EXPECT_TRUE(IsChecked(command::FirstOpenProject + 1));
}

TEST_F(Projects, AnExitThatWasCalledOffStaysSo)
{
    AddRectangle(1, 1, 1, 1);
    const std::function<void()> ways_to_call_it_off[] = {
        [] { NextMessageBox(IDCANCEL); },
        [] {
            NextMessageBox(IDYES);
            NextFile(L"");
        },
        [&] {
            NextMessageBox(IDYES);
            NextFile(folder.Path(L"no such folder/a.plenar"));
            ExpectBox(L"Error", IDOK);
        },
    };
    for (const auto& prepare : ways_to_call_it_off) {
        prepare();
        Command(command::Exit);
        const CVX_FilePath file = SaveAs(L"a.plenar");
        ASSERT_EQ(CountProjects(), 1u);
        file.Delete();
        AddRectangle(1, 1, 1, 1);
    }
}

TEST_F(Projects, EnterInTheQuestionSaves)
{
    const CVX_FilePath file = SaveAs(L"a.plenar");
    AddRectangle(1, 1, 1, 1);
    WhenIdle([] { Press(VK_RETURN); });
    Command(command::CloseProject);
    Open(file);
    EXPECT_EQ(Layers().size(), 1u);
}

TEST_F(Projects, AreNotSavedOverOneThatIsOpen)
{
    AddRectangle(1, 1, 1, 1);
    const CVX_FilePath file = SaveAs(L"a.plenar");
    const std::optional<std::string> saved = file.ReadAll();
    NewProject();
    NextMessageBox(IDOK);
    SaveAs(L"a.plenar");
    EXPECT_EQ(file.ReadAll(), saved);
    EXPECT_TRUE(Project().GetPath().IsEmpty());
}

TEST_F(Projects, OfOlderVersionsAreNotSavedOverUnasked)
{
    AddRectangle(1, 1, 1, 1);
    const CVX_FilePath file = SaveAs(L"a.vtel3");
    const std::optional<std::string> saved = file.ReadAll();
    Command(command::CloseProject);
    Open(file);
    AddRectangle(2, 2, 1, 1);
    NextFile(folder.Path(L"a.plenar"));
    Command(command::SaveProject);
    EXPECT_EQ(file.ReadAll(), saved);
    EXPECT_EQ(Project().GetPath().GetFileName(), L"a.plenar");
    EXPECT_EQ(Layers().size(), 2u);
}

TEST_F(Projects, AFailedWriteKeepsFileAndChanges)
{
    AddRectangle(1, 1, 1, 1);
    const CVX_FilePath file = SaveAs(L"a.plenar");
    const std::optional<std::string> saved = file.ReadAll();
    AddRectangle(2, 2, 1, 1);
    const FullDisk disk(200);
    ExpectBox(L"Error", IDOK);
    Command(command::SaveProject);
    EXPECT_EQ(file.ReadAll(), saved);
    EXPECT_TRUE(History().HasUnsavedChanges());
}

TEST_F(Projects, AreNotSavedOverAnothersWorkUnasked)
{
    AddRectangle(1, 1, 1, 1);
    const CVX_FilePath file = SaveAs(L"a.plenar"), copy(folder.Path(L"b.plenar"));
    for (const int answer : {IDNO, IDYES}) {
        AddRectangle(2, 2, 1, 1);
        const CVX_FilePath old = Project().GetPath();
        old.WriteAll("another's", true);
        ExpectBox(L"Save Changes", answer);
        if (answer == IDNO)
            NextFile(copy.GetPath());
        Command(command::SaveProject);
        EXPECT_EQ(old.ReadAll() == "another's", answer == IDNO);
        EXPECT_EQ(Project().GetPath().GetPath(), copy.GetPath());
        EXPECT_FALSE(History().HasUnsavedChanges());
    }
}

TEST_F(Projects, LongReadingAndWritingCanBeCancelled)
{
    for (int line = 0; line < 1500; line++) {
        auto shape = std::make_unique<CVX_VornObjectShape>();
        for (int i = 0; i < 2000; i++)
            shape->Path().LineTo({10 + i * 0.3, 10 + line + 9 * std::sin(i * 0.1)});
        shape->Path().EndSubpath();
        Page().Root().AddChild(std::move(shape));
    }
    const CVX_FilePath file = SaveAs(L"large.plenar");
    const std::optional<std::string> saved = file.ReadAll();
    AddRectangle(2, 2, 1, 1);
    const auto cancel_soon = [&] {
        WhenIdle([&] { // the window that tells of the work
            EXPECT_FALSE(IsWindowEnabled(window.GetWindow()));
            Press(VK_ESCAPE);
        });
    };
    cancel_soon();
    Command(command::SaveProject);
    EXPECT_EQ(file.ReadAll(), saved);
    EXPECT_TRUE(History().HasUnsavedChanges());

    NextMessageBox(IDNO);
    Command(command::CloseProject);
    cancel_soon();
    Open(file);
    EXPECT_EQ(CountProjects(), 0u);
    EXPECT_TRUE(Item(command::FirstRecentProject));
    Open(file);
    EXPECT_EQ(Layers().size(), 1500u);
}

TEST_F(Projects, AreReadByOneThreadWhenTheSessionEndsDuringLongWork)
{
    AddRectangle(1, 1, 1, 1);
    const auto is_busy = [&] { return SendMessageW(window.GetWindow(), WM_ENDSESSION) != 0; };
    WhenIdle([&] { EXPECT_TRUE(is_busy()); });
    EXPECT_FALSE(window.WorkOnDocuments(
        [] {
            while (!IsCancelled())
                usleep(1000);
        },
        window));
    EXPECT_FALSE(is_busy());
    EXPECT_FALSE(History().autosave.IsDue());
}

TEST_F(Projects, RevertReadsBeforeItThrowsAway)
{
    AddRectangle(1, 1, 1, 1);
    const CVX_FilePath file = SaveAs(L"a.plenar");
    AddRectangle(2, 2, 1, 1);
    NewProject();
    Command(command::Revert); // it has no file

    ExpectBox(L"Project already open", IDNO);
    Open(file);
    EXPECT_EQ(Layers().size(), 2u);

    const std::string saved = *file.ReadAll();
    file.WriteAll("damaged", true);
    NextMessageBox(IDYES);
    ExpectBox(L"Error", IDOK);
    Command(command::Revert);
    EXPECT_EQ(Layers().size(), 2u);

    file.WriteAll(saved, true);
    NextMessageBox(IDYES);
    Command(command::Revert);
    EXPECT_EQ(Layers().size(), 1u);
    EXPECT_EQ(CountProjects(), 2u);
    EXPECT_TRUE(IsChecked(command::FirstOpenProject)) << "it keeps its place";
}

TEST_F(Projects, ADrawingIsNoneAndIsToBeImported)
{
    const CVX_FilePath file(folder.Path(L"logo.svg"));
    file.WriteAll("<svg/>", true);
    WhenIdle([] {
        constexpr int message = 0xFFF1;
        EXPECT_NE(GetWindowTextW(GetDlgItem(GetActiveWindow(), message)).find(L"File > Import"), std::wstring::npos);
        ClickItem(GetActiveWindow(), IDOK);
    });
    Open(file);
    EXPECT_EQ(CountProjects(), 1u);
}

TEST_F(Projects, AreReadAgainWhenOthersHaveChangedTheirFile)
{
    AddRectangle(1, 1, 1, 1);
    const CVX_FilePath file = SaveAs(L"a.plenar"), other = SaveAs(L"b.plenar");
    AddRectangle(2, 2, 1, 1);
    Command(command::SaveProject);
    Open(file);
    EXPECT_EQ(Layers().size(), 1u);
    NewProject();
    file.WriteAll(*other.ReadAll(), true);
    Open(file);
    EXPECT_EQ(Layers().size(), 2u);
    EXPECT_EQ(CountProjects(), 3u);
}

TEST_F(Projects, BringTheGridOfTheirUnits)
{
    NewProject().mat_units = MatUnits::Millimeters;
    Command(command::FirstOpenProject);
    EXPECT_NEAR(SnapOptions.grid_step, 1, 1e-9);
    Command(ItemId(command::FirstOpenProject + 1));
    EXPECT_NEAR(SnapOptions.grid_step * 2.54, 2, 1e-9);
}

TEST_F(Projects, KeepTheirOwnView)
{
    NewProject();
    for (const int pixel : {0, 1}) { // in the middle of the window, or beside it
        window.SetSize(window.GetWidth() + pixel, window.GetHeight() + pixel);
        Command(command::FirstOpenProject);
        window.SetZoom(3, 7, 8);
        const POINT scrolled = window.GetScrollPosition();
        Command(ItemId(command::FirstOpenProject + 1));
        EXPECT_LT(canvas.GetZoom(), 1);
        Command(command::FirstOpenProject);
        EXPECT_EQ(canvas.GetZoom(), 3);
        EXPECT_EQ(window.GetScrollPosition(), scrolled);
    }
}

TEST_F(Projects, AMatThatIsSeenWholeStaysSoWhateverTheWindowDoes)
{
    Project().SetMatOrientation(MatOrientation::Horizontal, false);
    window.OnMatChanged();
    window.OnFitToWindow();
    History().MarkSaved();
    const double zoom = canvas.GetZoom();
    window.SetSize(window.GetWidth() + 300, window.GetHeight() + 300);
    EXPECT_GT(canvas.GetZoom(), zoom);
    for (const int layout : {command::WorkspaceBasic, command::WorkspaceAdvanced}) {
        Command(layout);
        EXPECT_EQ(canvas.GetZoom(), canvas.GetFitZoom());
        EXPECT_LT(window.GetScreenRect().bottom, window.GetWorkArea().bottom) << "there is room for a title";
    }
    EXPECT_EQ(Project().mat_orientation, MatOrientation::Horizontal);
    EXPECT_FALSE(History().HasUnsavedChanges());
}

TEST_F(Projects, ImportedOnesBringTheirPagesAsOneStep)
{
    AddRectangle(1, 1, 1, 1);
    AddPage();
    const CVX_FilePath file = SaveAs(L"two.plenar");
    Command(command::CloseProject);
    NewProject();
    for (const size_t pages : {2, 4}) { // at first in the place of the empty page
        ExpectUndoable([&] {
            NextFile(file.GetPath());
            Command(command::Import);
        });
        EXPECT_EQ(Project().Pages().size(), pages);
        EXPECT_EQ(CountProjects(), 1u);
    }
}

TEST_F(Projects, PagesAreChosenAndDeleted)
{
    for (int i = 0; i < 101; i++)
        AddPage();
    window.OnPagesChanged();
    const CVX_VornCutter* cutter = GetCurrentCutter();
    Command(command::pages.IdOf(100));
    EXPECT_EQ(Project().GetCurrentPageIndex(), 100);
    EXPECT_TRUE(IsChecked(command::pages.IdOf(100)));
    EXPECT_EQ(GetCurrentCutter(), cutter);
    EXPECT_FALSE(window.RunCommand(ItemId(command::pages.IdOf(102))));

    AddRectangle(1, 1, 1, 1);
    ExpectUndoable([&] {
        ExpectBox(L"Delete Page", IDYES);
        Command(command::DeletePage);
    });
    EXPECT_EQ(Project().GetCurrentPageIndex(), 99);
}

TEST_F(Projects, ExitAndUpdatesAskForEachThatHasChangesAndCloseNoneBefore)
{
    AddRectangle(1, 1, 1, 1);
    NewProject();
    NewProject();
    AddRectangle(1, 1, 1, 1);
    NextMessageBox(IDNO);
    NextMessageBox(IDCANCEL);
    EXPECT_FALSE(window.OnUpdaterCanShutdown());

    NextMessageBox(IDNO);
    NextMessageBox(IDCANCEL);
    window.OnUpdaterShutdownRequest(); // as Exit
    RunMessages();
    EXPECT_EQ(CountProjects(), 3u);

    NextMessageBox(IDNO);
    NextMessageBox(IDNO);
    EXPECT_TRUE(window.OnUpdaterCanShutdown());
    window.OnUpdaterShutdownRequest();
    RunMessages();
    EXPECT_FALSE(window.GetWindow());
}

// ---- After a crash ----

namespace {

// Leaves what a copy of the program with two projects leaves that no longer runs.
void AwaitCopy(RunningProgram& program)
{
    while (program.History().autosave.IsWriting())
        usleep(1000);
}

void Crash()
{
    RunningProgram program;
    const std::filesystem::path dead_copy = NativePath(GetUndoRoot().GetPath()) + "/9999";
    std::filesystem::create_directories(dead_copy);
    for (const char* name : {"1", "2"}) {
        program.NewProject();
        program.window.AddObject(MakeRectangle(1, 1, 2, 2));
        AwaitCopy(program);
        std::filesystem::copy(NativePath(program.History().GetUndoFolder().GetPath()), dead_copy / name);
    }
}

size_t CountRecords()
{
    CVX_FilePathList records;
    CVX_VornAutoSave::FindFiles(records);
    return records.size();
}

} // namespace

TEST(Recovery, EveryEditIsSafeASecondLater)
{
    RunningProgram program;
    program.NewProject();
    CVX_VornAutoSave& copies = program.History().autosave;
    program.window.AddObject(MakeRectangle(1, 1, 2, 2));
    AwaitCopy(program);
    program.window.AddObject(MakeRectangle(4, 1, 2, 2));
    EXPECT_TRUE(copies.IsDue()) << "written since the first edit, not since the second";
    Advance(1000);
    AwaitCopy(program);
    EXPECT_FALSE(copies.IsDue() || copies.HasFailed());

    program.Command(command::Undo);
    program.Command(command::Undo);
    Advance(1000);
    CVX_FilePathList files;
    program.History().GetUndoFolder().ListFolder(files);
    EXPECT_TRUE(std::ranges::none_of(files, [](const CVX_FilePath& file) {
        return file.GetFileName().starts_with(L"_vornauto");
    })) << "nothing is offered where nothing is unsaved";
}

TEST(Recovery, AfterNoTheWorkWaitsAmongTheRecoveredProjects)
{
    Crash();
    const CVX_FilePath picture = GetTempFilePath(L"img_1_2.png", true);
    picture.CreateEmptyFile(true);
    RunningProgram([] { WhenIdle([] { DestroyWindow(GetActiveWindow()); }); });
    EXPECT_EQ(CountRecords(), 2u);
    EXPECT_TRUE(picture.Exists());
    RunningProgram([] { NextMessageBox(IDNO); });
    EXPECT_FALSE(picture.Exists());
    EXPECT_EQ(CountRecords(), 0u);
    const CVX_FilePathList files = ListFilesOfKind(GetAppFolderSet().recovery, L"vtel5");
    EXPECT_EQ(files.size(), 2u);
    files.DeleteAll();
}

TEST(Recovery, SaysWhenItFails)
{
    Crash();
    bool was_told = false;
    {
        const FullDisk disk(100);
        RunningProgram([&] {
            NextMessageBox(IDYES);
            WhenIdle([&] {
                was_told = GetWindowTextW(GetActiveWindow()) == L"Error";
                Press(VK_ESCAPE);
            });
        });
        RunningProgram([] { NextMessageBox(IDNO); });
    }
    EXPECT_TRUE(was_told);
    EXPECT_EQ(CountRecords(), 2u) << "nothing is deleted that has no copy yet";
    RunningProgram([] { NextMessageBox(IDNO); });
    ListFilesOfKind(GetAppFolderSet().recovery, L"vtel5").DeleteAll();
}

TEST(Recovery, MakesProjectsThatAreSafeUntilTheyAreSaved)
{
    Crash();
    RunningProgram program([] {
        NextMessageBox(IDYES);
        WhenIdle([] { ClickItem(GetActiveWindow(), IDCANCEL); }); // their thumbnails
    });
    EXPECT_EQ(CountRecords(), 0u);
    const CVX_FilePathList files = ListFilesOfKind(GetAppFolderSet().recovery, L"vtel5");
    ASSERT_EQ(files.size(), 2u) << "within one second";
    {
        const FullDisk disk(100);
        ASSERT_TRUE(program.window.OpenProjectFile(files[0], OpenFlag::Recovered));
        EXPECT_TRUE(files[0].Exists()) << "nothing else has the project";
    }
    ASSERT_TRUE(program.window.OpenProjectFile(files[1], OpenFlag::Recovered));
    EXPECT_FALSE(files[1].Exists());
    EXPECT_EQ(program.Layers().size(), 1u);
    EXPECT_TRUE(program.Project().GetPath().IsEmpty());
    EXPECT_TRUE(program.History().HasUnsavedChanges());
    EXPECT_TRUE(GetPreferences().recent_projects.empty());
    files.DeleteAll();
}

TEST_F(Projects, AreSavedInOlderVersionsByTheirNamesAndComeBack)
{
    AddRectangle(1, 2, 3, 4);
    for (const wchar_t* name : {L"a.vtel2", L"a.vtel3", L"a.vtel4"}) {
        const CVX_FilePath file = SaveAs(name);
        ASSERT_TRUE(file.Exists());
        Command(command::CloseProject);
        DropFiles(window.GetWindow(), 300, 300, {file.GetPath()});
        ASSERT_EQ(CountProjects(), 1u);
        ASSERT_EQ(Layers().size(), 1u);
        ExpectBounds(*Layers()[0], {1, 2, 4, 6});

        window.ImportByType(file);
        EXPECT_EQ(Project().Pages().size(), 2u);
        Command(command::Undo);
        EXPECT_EQ(Project().Pages().size(), 1u);
    }

    const CVX_FilePath oldest(folder.Path(L"b.vtel"));
    oldest.WriteAll("<xml><vornatel><cricut_data><group_data><shape/></group_data></cricut_data></vornatel></xml>",
                    true);
    Command(command::CloseProject);
    DropFiles(window.GetWindow(), 300, 300, {oldest.GetPath()});
    ASSERT_EQ(CountProjects(), 1u);
    NextFile(oldest.GetPath());
    Command(command::SaveProject); // nothing writes that version
    EXPECT_EQ(Project().GetPath().GetFileName(), L"b.vtel.plenar");
}

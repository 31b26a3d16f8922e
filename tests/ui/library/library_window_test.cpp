/*
 * Drives the library window with simulated mouse, keyboard, drop and dialog input, then checks
 * what reaches the page, the grids and the disk. The fixture opens the window before each test and
 * lends helpers that click cells, wait for pictures and operate modal dialogs. Time is moved by
 * hand with Advance, so delayed searches, double clicks and late pictures happen when a test lets
 * them. A modal dialog blocks its caller, so whatever should happen inside it is queued before it
 * is opened. Tests write real files into the user's library folders, which have to be emptied
 * again before the next test counts entries.
 */
#include "document/objects/canvas.h"
#include "foundation/encodings/zip_writer.h"
#include "imaging/graphics_context.h"
#include "library/content.h"
#include "library/managers.h"
#include "platform/web/web_view.h"
#include "resources/dialogs/panels.h"
#include "resources/strings/general.h"
#include "testing/disk.h"
#include "testing/main_window.h"
#include "testing/window_items.h"
#include "ui/library/entry_view.h"
#include "ui/library/font_view.h"
#include "ui/library/library_window.h"
#include "ui/main_window/layouts.h"
#include "ui/workspace/edit_scope.h"
#include "ui/workspace/panel_dialogs.h"

#include <cstring>

namespace {

using Titles = std::vector<std::wstring>;

// The middle is rounded to whole pixels, in the coordinates the grid gives its cells: a cell from
// 10 to 31 gives 20. The click helpers pass the point straight on to the grid's window.
POINT MiddleOf(const PictureGrid& grid, int index)
{
    const CVX_Rect cell = grid.GetCellRect(index);
    return {(cell.left + cell.right) / 2, (cell.top + cell.bottom) / 2};
}

struct LibraryWindow : MainWindowTest {
    LibraryWindow() { Command(command::Library); }
    // The idle callback goes first, as a test can leave one behind that refers to its own local
    // variables. Only the folders for designs and projects are emptied here; a test that fills
    // another one, such as that for patterns, empties it itself.
    ~LibraryWindow() override
    {
        WheneverIdle({});
        for (const CVX_FilePath* folder : {&mine, &folders.my_projects})
            folder->DeleteFolderContents(true);
    }

    EntryView& View(LibraryKind kind = LibraryKind::Designs) { return *library.GetEntryView(kind); }
    EntryGrid& Grid() { return View().GetGrid(); }
    // Captions come in the order of the grid, so a comparison with a list checks the sorting as
    // well as the contents.
    static Titles Shown(const EntryGrid& grid)
    {
        Titles titles;
        for (const CVX_VornFileEntry* entry : grid.GetEntries())
            titles.push_back(GetCaption(*entry));
        return titles;
    }
    // With MOD_SHIFT a click extends the selection and with MOD_CONTROL it toggles one cell, as
    // the test for dragging several designs relies on.
    static void ClickCell(const PictureGrid& grid, int index, UINT modifiers = 0)
    {
        Advance(1000); // no double click
        Click(grid.GetWindow(), MiddleOf(grid, index).x, MiddleOf(grid, index).y, MK_LBUTTON, modifiers);
    }
    // Each round first waits a moment, in which a worker can finish, then moves the clock by 30 so
    // that timers can take up the result. After 5000 rounds it gives up and reports the index, but
    // the test goes on.
    static void AwaitPicture(const PictureGrid& grid, int index) // which may come from a worker
    {
        for (int tries = 0; tries < 5000 && !grid.HasPicture(index); ++tries) {
            WaitEvent().Wait(1);
            Advance(30);
        }
        EXPECT_TRUE(grid.HasPicture(index)) << index;
    }
    static void DoubleClickCell(const PictureGrid& grid, int index)
    {
        Advance(1000);
        DoubleClick(grid.GetWindow(), MiddleOf(grid, index).x, MiddleOf(grid, index).y);
    }

    // Runs `use` in the dialog that opens, and cancels it when it is still open. Message boxes are noted and closed.
    void InDialog(const std::function<void()>& open, const std::function<void()>& use)
    {
        // Both callbacks must be in place before `open` is called, because a modal dialog keeps
        // `open` from returning until it is closed. `messages` is not cleared here: captions add
        // up over several calls unless a test takes them out.
        dialog = nullptr;
        // This one runs again and again, since `use` may cause several message boxes in a row. A
        // window that FindDialog doesn't know counts as a message box; without this it would stay
        // open and block the click that caused it.
        WheneverIdle([this] {
            if (const HWND box = GetActiveWindow(); box && !FindDialog(box)) {
                messages.push_back(GetWindowTextW(box));
                EndDialog(box, IDOK);
            }
        });
        // Runs once, when the new dialog is idle and thus the active window. Capturing `use` by
        // reference holds because the dialog is finished before this function returns.
        WhenIdle([&] {
            dialog = GetActiveWindow();
            Advance(100);
            use();
            // When `use` has already closed the dialog, for instance with OK, the handle is no
            // longer found and nothing is clicked. Tests of cancelling simply leave the dialog
            // open.
            if (FindDialog(dialog))
                ClickItem(dialog, IDCANCEL);
        });
        open();
        RunMessages();
        // Otherwise the watcher would also close message boxes that later steps of the test want
        // to answer themselves with NextMessageBox.
        WheneverIdle({});
    }
    void InDialog(EntryView::Command command, const std::function<void()>& use)
    {
        InDialog([&] { View().RunCommand(command); }, use);
    }
    // Setting the text alone is not what a user does: the focus enters the field and leaves it
    // again, so that code waiting for the end of the input runs too. Cancel only receives the
    // focus and is not pressed.
    void Enter(int id, std::wstring_view text)
    {
        SetFocus(GetDlgItem(dialog, id));
        SetWindowTextW(GetDlgItem(dialog, id), text);
        SetFocus(GetDlgItem(dialog, IDCANCEL));
        Advance(1);
    }
    // CB_SETCURSEL changes the selection without telling the parent, so the notification is sent
    // by hand, with the control's id in the low word and the code in the high word.
    static void Pick(HWND holder, int id, int index)
    {
        SendMessageW(GetDlgItem(holder, id), CB_SETCURSEL, index);
        SendMessageW(holder, WM_COMMAND, MakeLong(id, CBN_SELCHANGE));
        RunMessages();
    }
    // Only usable inside InDialog, while `dialog` is open and contains an entry view; the cast is
    // not checked.
    EntryGrid& GridOfDialog() { return static_cast<EntryGrid&>(*FindControl(FindItem(dialog, EntryView::Grid))); }
    // Does nothing unless TEST_PICTURES names a folder. With it the clock also moves by 1000, so a
    // test must not depend on the time that passes around this call.
    static void Look(HWND shown, std::wstring_view name) // for people
    {
        if (const char* folder = std::getenv("TEST_PICTURES")) {
            Advance(1000);
            SavePicture(shown, FromUtf8(folder) + L"/" + std::wstring(name) + L".png");
        }
    }

    // The order of these members matters: `mine` is a reference into `folders` and is initialized
    // from it.
    CVX_VornMyLibraryDialog& library = window.GetMyLibraryDialog();
    const CVX_VornAppFolderSet& folders = GetAppFolderSet();
    const CVX_FilePath& mine = folders.my_designs;
    HWND dialog = nullptr;
    Titles messages; // their captions
};

TEST_F(LibraryWindow, ABasicShapeComesOntoThePage)
{
    ASSERT_GE(Grid().GetCount(), 40);
    ExpectUndoable([&] { DoubleClickCell(Grid(), 0); });
    ASSERT_EQ(Layers().size(), 1u);
    EXPECT_EQ(Layers()[0]->name, L"Circle");
    EXPECT_NEAR(Layers()[0]->GetWidth(), 2, 0.01);

    // With the focus in the grid, Delete must not remove the new layer. Right moves from cell 0 to
    // cell 1, whose design Return then adds as the second layer.
    SetFocus(Grid().GetWindow());
    const Design before = DescribeProject();
    Press(VK_DELETE);
    Press(VK_RIGHT);
    EXPECT_EQ(DescribeProject(), before) << "the keys are the library's";
    Press(VK_RETURN);
    ASSERT_EQ(Layers().size(), 2u);
    EXPECT_EQ(Layers()[1]->name, L"Oval");
    Look(library.GetWindow(), L"designs");
    MoveWindow(library.GetWindow(), 0, 0, 1100, 720);
    Look(library.GetWindow(), L"designs-large");
    MoveWindow(library.GetWindow(), 0, 0, 400, 300);
    Look(library.GetWindow(), L"designs-small");
    RunMessages();
    // Three pixels to the left of the grid there must be plain background after shrinking from
    // 1100 to 400. Remains of the wider tree would show up there.
    EXPECT_EQ(PixelAt(View().GetWindow(), Grid().GetLeft() - 3, 100), theme::Ground) << "the tree was wider before";
}

TEST_F(LibraryWindow, WhatIsDraggedOntoItGoesBackToItsPlace)
{
    window.SetTool(CVX_VornToolType::Arrow);
    const CVX_VornObject& box = AddRectangle(1, 1, 1, 1);
    const size_t steps = History().GetIndex();
    const POINT corner = canvas.ToScreen(PixelOf(3, 3));
    // The window's upper left corner lies on the page's point (3, 3), so a drag that ends at (4,
    // 4) ends over the library.
    MoveWindow(library.GetWindow(), corner.x, corner.y, 400, 300);
    Drag(canvas.GetWindow(), PixelOf(1.5, 1.5), PixelOf(4, 4));
    ExpectBounds(box, {1, 1, 2, 2});
    // The refused drag must not leave a step in the history either.
    EXPECT_EQ(History().GetIndex(), steps);
    Advance(1000);
    // The same grip moved by 0.5 and ending clear of the window does count: the left edge goes
    // from 1 to 1.5.
    Drag(canvas.GetWindow(), PixelOf(1.5, 1.5), PixelOf(2, 2));
    EXPECT_NEAR(box.GetLeft(), 1.5, 0.02);

    library.Show(false);
    // A different window in the same place doesn't stop the drag. From (2, 2) to (4, 4) the box
    // moves by 2, from 1.5 to 3.5.
    CVX_Dialog other; // as a floating panel, below which things may lie
    other.CreateModeless(dialog::floating_section::Template, window);
    MoveWindow(other.GetWindow(), corner.x, corner.y, 400, 300);
    other.Show();
    Advance(1000);
    Drag(canvas.GetWindow(), PixelOf(2, 2), PixelOf(4, 4));
    EXPECT_NEAR(box.GetLeft(), 3.5, 0.02);
}

TEST_F(LibraryWindow, TheKeyForCuttingWorksInIt)
{
    AddRectangle(1, 1, 2, 2);
    // The search box is the harder case, as an edit control has a use of its own for Ctrl+C.
    for (const HWND focus : {Grid().GetWindow(), GetDlgItem(View().GetWindow(), EntryView::SearchBox)}) {
        SetFocus(focus);
        std::wstring opened;
        // Press returns only after the dialog is closed, so the callback has to be set before it.
        // It notes the title and cancels, and is replaced in the next round because `opened` is a
        // new variable then.
        WheneverIdle([&] {
            opened = GetWindowTextW(GetActiveWindow());
            ClickItem(GetActiveWindow(), IDCANCEL);
        });
        Press('C', MOD_CONTROL | MOD_SHIFT);
        EXPECT_EQ(opened, L"Cut Settings");
    }
}

TEST_F(LibraryWindow, DraggedDesignsLieSideBySide)
{
    // Cell 0, then Shift to cell 3 selects 0 to 3; Control takes out cell 1. The three designs 0,
    // 2 and 3 remain.
    ClickCell(Grid(), 0);
    ClickCell(Grid(), 3, MOD_SHIFT);
    ClickCell(Grid(), 1, MOD_CONTROL);
    const HWND grid = Grid().GetWindow();
    // The mouse messages go to the grid from beginning to end, so the page's point (1, 2) is
    // converted to the grid's coordinates, even though it lies outside of it.
    const POINT from = MiddleOf(Grid(), 0),
                to = ScreenToClient(grid, ClientToScreen(canvas.GetWindow(), PixelOf(1, 2)));
    Advance(1000);
    // Two drags that must add nothing: one that ends within the grid, and one given up with Escape
    // before the button is released.
    Drag(grid, from, MiddleOf(Grid(), 2));
    Advance(1000);
    PressMouse(grid, from.x, from.y);
    MoveMouse(grid, to.x, to.y);
    Press(VK_ESCAPE);
    ReleaseMouse(grid, to.x, to.y);
    EXPECT_TRUE(Layers().empty());

    Advance(1000);
    Drag(grid, from, to);
    ASSERT_EQ(Layers().size(), 3u);
    for (int index = 0; index < 3; ++index) {
        // The drop at x = 1 centres a first design 2 wide, so its left edge is 0; the next ones
        // start at 2 and 4 without a gap. All share the top edge of the first, which is centred on
        // y = 2.
        EXPECT_NEAR(Layers()[index]->GetLeft(), 2 * index, 0.05); // the first one's middle is where it was dropped
        EXPECT_NEAR(Layers()[index]->GetTop(), 2 - Layers()[0]->GetHeight() / 2, 0.05);
    }
}

TEST_F(LibraryWindow, PicturesAreMadeLaterAndOnlyInView)
{
    // Numbers of three digits keep the order by name the same as the order by number, so index 0
    // is 100 and index 99 is 199.
    for (int number = 100; number < 200; ++number)
        WriteDrawing(mine, Format(L"%d.svg", number));
    library.ShowFolder(mine);
    RunMessages();
    ASSERT_EQ(Grid().GetCount(), 100);
    EXPECT_FALSE(Grid().HasPicture(0));
    AwaitPicture(Grid(), 0);
    // While the first picture was awaited, entries further down had time to get theirs as well,
    // but must not.
    EXPECT_FALSE(Grid().HasPicture(50) || Grid().HasPicture(99));
    // Scrolls to the end in one go. Entry 50 is passed without coming to rest in view and stays
    // without a picture, while entry 0 keeps the one it has.
    TurnWheel(Grid().GetWindow(), 20, 20, -200);
    AwaitPicture(Grid(), 99);
    EXPECT_TRUE(Grid().HasPicture(0));
    EXPECT_FALSE(Grid().HasPicture(50));
}

TEST_F(LibraryWindow, SearchTagsFavoritesAndDeleting)
{
    const CVX_FilePath file = WriteDrawing(mine, L"Deep/tulip.svg");
    SetFocus(GetDlgItem(View().GetWindow(), EntryView::SearchBox));
    Type(L"tul");
    // The search starts 300 after the last key: at 299 the grid still shows the unfiltered
    // entries, and one more step leaves just the match.
    Advance(299);
    EXPECT_GT(Grid().GetCount(), 1);
    Advance(1);
    ASSERT_EQ(Shown(Grid()), Titles{L"tulip"});
    ClickCell(Grid(), 0);
    View().RunCommand(EntryView::AddFavorite);
    // The selected entry is a favorite now, so the command has nothing left to do.
    EXPECT_FALSE(View().IsCommandEnabled(EntryView::AddFavorite));
    InDialog(EntryView::Tags, [&] {
        // A title of blanks is refused with a message and the dialog stays open, so the next
        // entries go into the same one.
        Enter(3101, L" ");
        ClickItem(dialog, IDOK);
        EXPECT_EQ(messages, Titles{L"Invalid Input"});
        Enter(3101, L"Red Tulip");
        Enter(3102, L"Ann");
        Look(dialog, L"tags");
        ClickItem(dialog, IDOK);
    });
    // The tags are written into the drawing itself, not just kept in the library's memory.
    EXPECT_NE(file.ReadAll()->find("artist=\"Ann\""), std::string::npos);
    Look(library.GetWindow(), L"search");

    // The folder lists the design under its new title, though the file is still called tulip.
    View().ShowFolder(*GetContentLibrary()->designs.GetRoot().Subfolders().front());
    ASSERT_EQ(Shown(Grid()), Titles{L"Red Tulip"});
    ClickCell(Grid(), 0);
    // The answer has to be set before the command, which asks while it runs. No keeps the file,
    // Yes deletes it from the disk.
    NextMessageBox(IDNO);
    View().RunCommand(EntryView::DeleteFile);
    EXPECT_TRUE(file.Exists());
    NextMessageBox(IDYES);
    View().RunCommand(EntryView::DeleteFile);
    EXPECT_FALSE(file.Exists());
    EXPECT_EQ(Grid().GetCount(), 0);
    Look(library.GetWindow(), L"empty");
}

TEST_F(LibraryWindow, FoldersAndImportsReplaceNothing)
{
    InDialog(EntryView::AddFolder, [&] {
        // The empty name, the parent folder and the name with a slash are each refused with a
        // message, which makes three; the dialog stays open until the fourth name is accepted and
        // closes it.
        for (const wchar_t* name : {L"", L"..", L"a/b", L"Mine"}) {
            Enter(3101, name);
            Look(dialog, L"add-folder");
            ClickItem(dialog, IDOK);
        }
    });
    // The messages are taken out, so that the import below can compare its own alone.
    EXPECT_EQ(std::exchange(messages, {}).size(), 3u);
    const CVX_FilePath folder = PathInside(mine, L"Mine");
    ASSERT_EQ(View().GetFolder()->file.GetPath(), folder.GetPath());

    const TemporaryFolder outside;
    // Two packages already use the name a-b with different extensions. The grid shows their
    // titles, Other and Another, instead of the file names.
    const CVX_FilePath other = Write(folder, L"a-b.vorn2", MakePackage(L"Other"));
    Write(folder, L"a-b.vorn", MakePackage(L"Another"));
    const CVX_FilePath source(outside.Path());
    const Titles files = {WriteDrawing(source, L"one.svg").GetPath(), WriteDrawing(source, L"two.svg").GetPath(),
                          outside.Path(L"missing.svg")};
    InDialog(EntryView::Import, [&] {
        NextFiles(files);
        ClickItem(dialog, 3102);
        // The missing file causes one error, and the other two stay in the dialog.
        EXPECT_EQ(messages, Titles{L"Error"});
        Enter(3105, L"a/b");
        Enter(3106, L"red wide");
        Look(dialog, L"import");
        ClickItem(dialog, IDOK);
    });
    // The name typed goes to two.svg, as one.svg keeps its own. The slash becomes a dash, and
    // since a-b is taken the import becomes "a-b 2" instead of replacing a file. The sorting
    // ignores case: one comes before Other.
    ASSERT_EQ(Shown(Grid()), (Titles{L"a-b 2", L"Another", L"one", L"Other"}));
    EXPECT_EQ(Grid().GetEntries()[0]->GetKeywordsText(), L"red wide");
    EXPECT_EQ(Grid().GetEntries()[0]->category, L"Miscellaneous");
    // A folder that still holds designs can't be removed, which is why it is emptied and the view
    // refreshed before the command is tried.
    EXPECT_FALSE(View().IsCommandEnabled(EntryView::RemoveFolder));

    folder.DeleteFolderContents(false);
    library.RefreshCurrentView();
    NextMessageBox(IDYES);
    View().RunCommand(EntryView::RemoveFolder);
    EXPECT_FALSE(folder.Exists());
    // After the removal the view falls back to the user's own folder.
    EXPECT_EQ(View().GetFolder()->file.GetPath(), mine.GetPath());
}

TEST_F(LibraryWindow, PicturesDroppedOnThePatternsAreImported)
{
    const TemporaryFolder outside;
    CVX_GraphicsContext picture;
    // Twice as wide as high, which the tile of the fill has to keep at the end of the test.
    picture.Create(40, 20, SurfaceKind::Picture);
    picture.FillAll(RGB(0, 0, 255));
    const CVX_FilePath source(outside.Path()), deep = PathInside(source, L"Set/Deep");
    // The drawing dropped by itself is reported as an error, while the one inside the folder is
    // passed over silently. So one message is expected, not two.
    const Titles files = {outside.Path(L"blue.png"), WriteDrawing(source, L"no.svg").GetPath(), outside.Path(L"Set")};
    WriteDrawing(deep, L"no.svg"); // of a folder only what fits is taken
    ASSERT_TRUE(picture.SavePng(CVX_FilePath(files[0])) && picture.SavePng(PathInside(deep, L"sea.png")));
    library.OnManagerChanged(LibraryKind::Patterns);
    EntryGrid& grid = View(LibraryKind::Patterns).GetGrid();
    DropFiles(grid.GetWindow(), 20, 20, files);
    // The drop doesn't open the dialog at once; it appears when the clock moves on. Advancing the
    // time is therefore all that `open` does.
    InDialog([] { Advance(100); }, [&] { ClickItem(dialog, IDOK); });
    EXPECT_EQ(messages, Titles{L"Error"});
    ASSERT_EQ(Shown(grid), (Titles{L"blue", L"sea"}));
    EXPECT_TRUE(Layers().empty());

    Select({&AddRectangle(1, 1, 4, 3)});
    DoubleClickCell(grid, 0);
    const CVX_VornPatternFill* fill = nullptr;
    Layers()[0]->GetPatternFill(fill);
    ASSERT_TRUE(fill);
    EXPECT_NEAR(fill->tile_width, 2 * fill->tile_height, 1e-6);
    // The fixture's destructor leaves this folder alone.
    folders.my_patterns.DeleteFolderContents(false);
}

TEST_F(LibraryWindow, AShortcutIsMadeAndRemovedWithoutItsFolder)
{
    const TemporaryFolder outside;
    const CVX_FilePath file = WriteDrawing(CVX_FilePath(outside.Path()), L"Garden/rose.svg");
    GetPreferences().shortcut_warn = false;
    InDialog(EntryView::AddFolder, [&] {
        ClickItem(dialog, 3102);
        // The answer for the file dialog must be waiting before the button that opens it is
        // clicked.
        NextFile(file.GetFolder());
        ClickItem(dialog, 3104);
        ClickItem(dialog, IDOK);
    });
    EXPECT_EQ(View().GetFolder()->title, L"Garden");
    EXPECT_EQ(Shown(Grid()), Titles{L"rose"});
    // Removing a shortcut takes the folder out of the tree only; the drawing in it stays on the
    // disk.
    NextMessageBox(IDYES);
    View().RunCommand(EntryView::RemoveFolder);
    EXPECT_FALSE(GetContentLibrary()->designs.GetRoot().FindFolder(CVX_FilePath(file.GetFolder())));
    EXPECT_TRUE(file.Exists());
}

TEST_F(LibraryWindow, APartnersArchiveIsShown)
{
    const TemporaryFolder outside;
    const CVX_FilePath source(outside.Path());
    // The archive is named after the design site's folder, with an ending of its own.
    const CVX_FilePath archive = PathInside(source, folders.design_site.GetFileName(path_no_extension) + L"-owls.zip");
    CVX_FilePathList drawings;
    drawings.Add(WriteDrawing(source, L"barn owl.svg"));
    drawings.Add(WriteDrawing(source, L"snowy owl.svg"));
    ASSERT_TRUE(ZipFiles(drawings, archive));
    // The library shows another kind and is hidden, so the drop on the main window has to switch
    // it to the designs as well as bring it up.
    library.OnManagerChanged(LibraryKind::Fonts);
    library.Show(false);
    DropFiles(window.GetWindow(), 300, 300, {archive.GetPath()});
    EXPECT_TRUE(IsWindowVisible(Grid().GetWindow()));
    EXPECT_EQ(Shown(Grid()), (Titles{L"barn owl", L"snowy owl"}));
    // The drop filled a folder that the fixture doesn't empty.
    folders.design_site.DeleteFolderContents(true);
}

TEST_F(LibraryWindow, AShownBundleFollowsItsFile)
{
    const CVX_FilePath file = WriteBundle(mine, L"set.vorn2", L"Set", {MakePackage(L"One")});
    // The file already lies in the user's folder; what ImportFile returns is shown like a folder,
    // with the bundle's designs as entries.
    View().ShowFolder(*GetContentLibrary()->designs.ImportFile(file));
    ClickCell(Grid(), 0);
    // The same path gets other contents. The refresh must drop the selection too, because the
    // entry it pointed to is gone.
    WriteBundle(mine, L"set.vorn2", L"Set", {MakePackage(L"Two"), MakePackage(L"Three")});
    library.RefreshViews(true);
    EXPECT_EQ(Shown(Grid()), (Titles{L"Two", L"Three"}));
    EXPECT_TRUE(Grid().GetSelected().empty());
    file.Delete();
    library.RefreshViews(true);
    EXPECT_EQ(Grid().GetCount(), 0);
    // Without its file the bundle can't stay open, so the view returns to the user's folder.
    EXPECT_EQ(View().GetFolder(), GetContentLibrary()->designs.GetUserFolder());
}

TEST_F(LibraryWindow, AFolderRenamedOutsideIsntShownAsEmpty)
{
    WriteDrawing(mine, L"Garden/Roses/a.svg");
    library.ShowFolder(PathInside(mine, L"Garden/Roses"));
    ASSERT_EQ(Shown(Grid()), Titles{L"a"});
    // The parent is renamed, so the path of the shown folder no longer exists. The view has to
    // leave it, and the tree must have been read anew to know the new name.
    ASSERT_TRUE(PathInside(mine, L"Garden").Rename(L"Orchard"));
    library.RefreshCurrentView();
    ASSERT_EQ(View().GetFolder()->file.GetPath(), mine.GetPath());
    EXPECT_TRUE(View().GetFolder()->FindSubfolderByPath(PathInside(mine, L"Orchard")));
}

TEST_F(LibraryWindow, DetailsOfferTheExtraDesigns)
{
    CVX_VornDigiFile package = MakePackage(L"Box", 7);
    package.header->artist = L"Ann";
    package.extra_contents.emplace_back().AddObject(MakeRectangle(0, 0, 3, 1).get())->name = L"Lid";
    library.ShowFolder(Write(mine, L"box.vorn", package));
    ClickCell(Grid(), 0);
    InDialog(EntryView::Details, [&] {
        Look(dialog, L"details");
        // A double click in the dialog's grid puts the extra design on the page. Its width of 3
        // tells it from the package's main design.
        DoubleClickCell(static_cast<PictureGrid&>(*FindControl(GetDlgItem(dialog, 3106))), 0);
    });
    ASSERT_EQ(Layers().size(), 1u);
    EXPECT_NEAR(Layers()[0]->GetWidth(), 3, 1e-3);
}

TEST_F(LibraryWindow, DetailsShowTheInstructions)
{
    const TemporaryFolder outside;
    CVX_VornDigiFile package = MakePackage(L"Box", 7);
    package.instructions.emplace();
    for (const wchar_t* name : {L"folding.html", L"index.html"}) {
        // Each page contains its own name, so the text read later tells which one was opened:
        // index.html, although it comes second.
        ReplaceWholeFile(outside.Path(name), ToUtf8(name));
        package.instructions->files.emplace_back(CVX_FilePath(outside.Path(name)));
    }
    library.ShowFolder(Write(mine, L"box.vorn", package));
    ClickCell(Grid(), 0);
    CVX_FilePath page;
    InDialog(EntryView::Details, [&] {
        // Queued before the click below, because that click opens a second modal dialog on top of
        // the first and doesn't return until it is closed.
        WhenIdle([&] {
            const HWND instructions = GetActiveWindow();
            const std::string address = RecordedWebView::Over(GetDlgItem(instructions, 3101))->GetAddress();
            // Cuts off the seven characters of the scheme; what is left is the path of the page on
            // the disk.
            page.SetPath(FromUtf8(address.substr(std::strlen("file://"))));
            EXPECT_EQ(page.ReadAll(), "index.html");
            ClickItem(instructions, IDCANCEL);
        });
        ClickItem(dialog, 3105);
    });
    // The page was unpacked for showing and must be gone after closing. The check for an empty
    // path catches the case that the inner callback never ran, in which nothing would exist
    // either.
    EXPECT_FALSE(page.IsEmpty() || page.Exists());
}

TEST_F(LibraryWindow, ASavedProjectIsListedAndOpens)
{
    // The list of projects is open before anything is saved, so it has to take up the new file by
    // itself.
    library.OnManagerChanged(LibraryKind::Projects);
    AddRectangle(1, 1, 4, 3);
    NextFile(PathInside(folders.my_projects, L"Card.plenar").GetPath());
    window.OnSaveProjectAs();
    RunMessages();
    EntryGrid& grid = View(LibraryKind::Projects).GetGrid();
    ASSERT_EQ(Shown(grid), Titles{L"Card"});
    // The page is exchanged for an empty one, so the single layer at the end can only come from
    // the opened file.
    Command(command::CloseProject);
    NewProject();
    Advance(100);
    AwaitPicture(grid, 0);
    Look(library.GetWindow(), L"projects");
    DoubleClickCell(grid, 0);
    EXPECT_EQ(Layers().size(), 1u);
}

TEST_F(LibraryWindow, PatternsFillTheSelection)
{
    AddRectangle(1, 1, 4, 3);
    // Asks the layer again each time, as the fill is replaced by edits and by Undo and an older
    // pointer could be stale. The result is null as long as there is no pattern.
    const auto pattern = [&] {
        const CVX_VornPatternFill* fill = nullptr;
        Layers()[0]->GetPatternFill(fill);
        return fill;
    };
    const auto browse = [&] {
        EditScope edit{window, text::Fill, Record::Appearance};
        RunPatternBrowser(window, edit);
    };
    InDialog(browse, [&] {
        // OK stays disabled until a pattern is chosen. This first round picks one but leaves the
        // dialog to be cancelled, after which the layer must have no pattern.
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, IDOK)));
        ASSERT_GE(GridOfDialog().GetCount(), 12);
        ClickCell(GridOfDialog(), 1);
    });
    EXPECT_FALSE(pattern());
    InDialog(browse, [&] {
        ClickCell(GridOfDialog(), 1);
        Look(dialog, L"pattern-fill");
        Enter(3105, L"0.5");
        ClickItem(dialog, IDOK);
    });
    ASSERT_TRUE(pattern());
    EXPECT_EQ(pattern()->source, PatternSource::Package);
    EXPECT_DOUBLE_EQ(pattern()->tile_height, 0.5);

    library.OnManagerChanged(LibraryKind::Patterns);
    // The double click applies a pattern with its own tile width of 1. Undo brings back the 0.5
    // from the dialog, so the two fills are separate steps.
    DoubleClickCell(View(LibraryKind::Patterns).GetGrid(), 0);
    EXPECT_DOUBLE_EQ(pattern()->tile_width, 1);
    Look(window.GetWindow(), L"filled");
    Command(command::Undo);
    EXPECT_DOUBLE_EQ(pattern()->tile_width, 0.5);
}

TEST_F(LibraryWindow, MatTemplatesHaveVariantsAndSizes)
{
    // Adds a mat with one size, 9 wide and 4 high, in a variant of its own, so that the browser
    // has a second variant to offer.
    for (const char* statement :
         {"CREATE TABLE mats(mat_id, name)", "CREATE TABLE mat_sz(mat_id, sz, w, h, v)",
          "INSERT INTO mats VALUES(1, 'Mug')", "INSERT INTO mat_sz VALUES(1, 'L', 9, 4, 'Wrap')"})
        ASSERT_TRUE(GetContentLibrary()->mats.sizes.Change(statement));
    const auto browse = [&] { RunMatTemplateBrowser(window); };
    // The choice shows on the page while the dialog is still open, which is what the assertion
    // checks. When it fails it leaves only this lambda.
    const auto choose = [&](const wchar_t* title) {
        const Titles mats = Shown(GridOfDialog());
        ClickCell(GridOfDialog(), static_cast<int>(std::ranges::find(mats, title) - mats.begin()));
        ASSERT_TRUE(Page().GetCanvas());
    };
    InDialog(browse, [&] { choose(L"Mug"); });
    // Cancelling takes the preview away again and must not mark the project as changed.
    EXPECT_FALSE(Page().GetCanvas());
    EXPECT_FALSE(History().HasUnsavedChanges());

    InDialog(browse, [&] {
        choose(L"Mug");
        EXPECT_NEAR(Page().GetCanvas()->GetWidth(), 4.6, 0.01);
        Pick(dialog, 3102, 1);
        EXPECT_NEAR(Page().GetCanvas()->GetHeight(), 4, 0.01);
        Pick(dialog, 3102, 0);
        // Twice the former width of 4.6. Only the width is entered; that the height follows is
        // seen from the 7.6 checked after OK.
        Enter(3106, L"9.2");
        Enter(3104, L"1");
        ClickItem(dialog, 3110);
        Look(dialog, L"mat-template");
        ClickItem(dialog, IDOK);
    });
    EXPECT_TRUE(History().HasUnsavedChanges());
    EXPECT_NEAR(Page().GetCanvas()->GetHeight(), 7.6, 0.01);
    Look(window.GetWindow(), L"templated");
    // Looks up the canvas on each call, since changing the template can put another object in its
    // place.
    const auto handle_left = [&] { return Page().GetCanvas()->GetChild(0)->GetChild(0)->GetLeft(); };
    EXPECT_NEAR(handle_left(), 1, 0.01);

    // Without an entry the page's own template is changed, and Cancel brings it back.
    const CVX_VornObject* kept = Page().GetCanvas();
    InDialog(browse, [&] {
        Enter(3104, L"2");
        EXPECT_NEAR(handle_left(), 2, 0.01);
        ClickItem(dialog, 3110);
        EXPECT_NEAR(handle_left(), 2 + 6.4, 0.01);
    });
    // The same object has to come back, not just an equal one, which is why the addresses are
    // compared.
    EXPECT_EQ(Page().GetCanvas(), kept);

    const CVX_FilePath file = PathInside(folders.my_projects, L"Mug.plenar");
    NextFile(file.GetPath());
    window.OnSaveProjectAs();
    Command(command::CloseProject);
    // Saved and read again, the template keeps the entered width and the position of its handle.
    ASSERT_TRUE(window.OpenProjectFile(file) && Page().GetCanvas());
    EXPECT_NEAR(Page().GetCanvas()->GetWidth(), 9.2, 0.01);
    EXPECT_NEAR(handle_left(), 1, 0.01);
}

TEST_F(LibraryWindow, AClickOnACharacterTypesIt)
{
    library.OnManagerChanged(LibraryKind::Fonts);
    const HWND view = library.GetFontView()->GetWindow();
    Click(GetDlgItem(view, LibraryFontView::Fonts), 20, 10);
    const CVX_VornFont& first = *window.GetFontLibrary().GetList(FontView::All).front();
    EXPECT_TRUE(CurrentGlyphAttributes.font.SameFace(first));
    const auto& characters = static_cast<PictureGrid&>(*FindControl(GetDlgItem(view, LibraryFontView::Characters)));
    ClickCell(characters, 2);
    ClickCell(characters, 3);
    // The characters are in code order from the exclamation mark on, so cells 2 and 3 are # and $.
    // Both clicks type into one text.
    EXPECT_EQ(Selection().GetSingleText()->GetString(), L"#$");
    Look(library.GetWindow(), L"fonts");

    ClickItem(view, LibraryFontView::Favorite);
    EXPECT_EQ(GetPreferences().favorite_fonts, Titles{first.GetFaceName().ToStdString()});
    // The same button adds and removes. With the list of favorites shown, removing the only one
    // leaves no font, and so no characters either.
    Pick(view, LibraryFontView::Lists, 1);
    ClickItem(view, LibraryFontView::Favorite);
    EXPECT_TRUE(GetPreferences().favorite_fonts.empty());
    EXPECT_EQ(characters.GetCount(), 0);
}

TEST_F(LibraryWindow, BelongsToTheLayouts)
{
    MoveWindow(library.GetWindow(), 30, 40, 500, 320);
    // The reference stays valid only while no further layout is added to the list; it is used
    // again at the end.
    CVX_VornWorkspaceLayout& layout = GetPreferences().workspace_layouts.emplace_back();
    FillLayoutRecord(window, layout);
    Command(command::WorkspaceBasic);
    // The basic layout moves the library to a place of its own, which also proves that the later
    // return to the saved place is a real change.
    const CVX_Rect place = library.GetNormalRect(), mat = canvas.GetScreenRect();
    EXPECT_LE(place.right, mat.right) << "it covers no panel";
    EXPECT_GE(place.top, (mat.top + mat.bottom) / 2) << "nor the middle of the mat";
    // Closing only hides the window, and the preference follows. The saved layout then shows it
    // again at its place: 30 + 500 = 530 and 40 + 320 = 360.
    SendMessageW(library.GetWindow(), WM_CLOSE);
    EXPECT_FALSE(library.IsShown() || GetPreferences().shapes_window_shown);
    Command(command::FirstWorkspaceLayout);
    EXPECT_TRUE(library.IsShown());
    EXPECT_EQ(library.GetNormalRect(), (CVX_Rect{30, 40, 530, 360}));

    // A place that begins 300 to the left of the screen is corrected when the layout is applied,
    // so the window starts at 0.
    layout.library_window = {-300, 40, 200, 360};
    Command(command::FirstWorkspaceLayout);
    EXPECT_EQ(library.GetNormalRect().left, 0);
}

} // namespace

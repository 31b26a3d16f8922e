#include "foundation/app_folders.h"
#include "imaging/graphics_context.h"
#include "resources/dialogs/main_window.h"
#include "ui/file_dialogs/missing_dialogs.h"
#include "ui/toolkit/color_picker/palettes.h"
#include "ui/toolkit/controls/list_view.h"
#include "ui/workspace/shortcut_warning.h"
#include "window.h"

namespace {

struct Dialogs : Window {
    ~Dialogs() override
    {
        GetPreferences().mat_sizes.clear();
        GetPreferences().workspace_layouts.clear();
    }

    // Items of the dialog that is open
    static HWND At(int item) { return GetDlgItem(GetActiveWindow(), item); }
    static std::wstring Shown(int item) { return GetWindowTextW(At(item)); }
    static void Push(int item) { ClickItem(GetActiveWindow(), item); }
    static void Write(int item, std::wstring_view text)
    {
        SetFocus(At(item));
        Press('A', MOD_CONTROL);
        Type(text);
    }
    static void Step(int list, int rows)
    {
        SetFocus(At(list));
        while (rows-- > 0)
            Press(VK_DOWN);
    }
    static void SelectRow(int list, int row)
    {
        static_cast<CVX_ControlListView*>(FindControl(At(list)))->SelectItem(row);
    }

    void Run(int id, std::function<void()> in_dialog)
    {
        WhenIdle(std::move(in_dialog));
        Command(id);
    }
    std::pair<int, int> MatSize() const { return {Project().mat_hu, Project().mat_wu}; }
};

// Though nobody says that they have changed
TEST_F(Dialogs, LeaveChangedPreferencesAndOwnColorsOnTheDiskSoon)
{
    const auto is_saved = [](bool scales) {
        CVX_VornPreferences saved;
        saved.Load();
        return saved.scale_stroke == scales;
    };
    bool& setting = GetPreferences().scale_stroke;
    setting = !setting;
    GetCustomColors()[3] = CVX_VornColor::FromColorRef(0x123456);
    EXPECT_FALSE(is_saved(setting));
    Advance(5000);
    EXPECT_TRUE(is_saved(setting));
    GetCustomColors()[3] = {};
    EXPECT_TRUE(LoadCustomColors(CVX_FilePath(GetAppFolderSet().prefs.GetPath() + L"/ColorPicker.dat")));
    EXPECT_EQ(GetCustomColors()[3].ToColorRef(), 0x123456u);

    setting = !setting;
    {
        const FullDisk disk(100);
        ExpectBox(L"Error", IDOK);
        Advance(15'000); // once is enough
    }
    Advance(5000);
    EXPECT_TRUE(is_saved(setting));
}

} // namespace

TEST_F(Dialogs, NewProjectTakesPresetsAndTypedSizes)
{
    Run(command::NewProject, [] {
        EXPECT_EQ(Shown(2326), L"Untitled-2");
        Step(1807, 5);
        Step(1809, 1);
        EXPECT_EQ(Shown(2327), L"210.06 mm");
        EXPECT_EQ(SendMessageW(At(1807), CB_GETCURSEL), 5);
        Push(IDOK);
    });
    EXPECT_EQ(MatSize(), std::pair(8270, 11690));
    EXPECT_EQ(Project().mat_units, MatUnits::Millimeters);
    EXPECT_NEAR(GetPreferences().user_grid_hdistance * 2.54, 10, 1e-9);

    Run(command::NewProject, [] {
        Write(2327, L"20");
        EXPECT_EQ(SendMessageW(At(1807), CB_GETCURSEL), 7);
        NextMessageBox(IDOK);
        Push(IDOK);
        Write(2327, L"304.8");
        Push(IDOK);
    });
    EXPECT_EQ(MatSize(), std::pair(12000, 11690));
    Run(command::NewProject, [] { Push(IDCANCEL); });
    EXPECT_EQ(CountProjects(), 3u);
}

TEST_F(Dialogs, TheFirstProjectGetsTheLastMatOnlyIfThatIsRemembered)
{
    for (const bool remembers : {false, true}) {
        GetPreferences().remember_last_mat_size = remembers;
        Command(command::MatSizeA4);
        Command(command::MatHorizontal);
        History().MarkSaved();
        Command(command::CloseProject);
        Run(command::NewProject, [] { Push(IDOK); });
        EXPECT_EQ(MatSize(), remembers ? std::pair(8270, 11690) : std::pair(12000, 12000));
        EXPECT_EQ(Project().mat_orientation, remembers ? MatOrientation::Horizontal : MatOrientation::Vertical);
    }
    GetPreferences().mat_sizes.push_back({L"Roll", MatUnits::Millimeters, 24016, 39373}); // 610 mm wide
    Command(command::custom_mat_sizes.IdOf(0));
    History().MarkSaved();
    Command(command::CloseProject);
    Run(command::NewProject, [] {
        EXPECT_TRUE(GetWindowTextW(At(1807)).starts_with(L"Roll"));
        Push(IDOK);
    });
    EXPECT_EQ(MatSize(), std::pair(24016, 39373));
}

TEST_F(Dialogs, MatSizesAreNamedReplacedAndRemoved)
{
    for (const int width : {7, 9}) {
        Run(command::MatSizeCustom, [=] {
            Write(1385, std::to_wstring(width));
            Push(1169);
            Write(1599, width == 7 ? L"Card" : L"card");
            if (width == 9)
                NextMessageBox(IDYES);
            Push(IDOK);
        });
        EXPECT_EQ(MatSize(), std::pair(width * 1000, 12000));
        ASSERT_EQ(GetPreferences().mat_sizes.size(), 1u);
        EXPECT_EQ(GetPreferences().mat_sizes[0].width, width * 1000);
    }
    EXPECT_TRUE(Item(command::custom_mat_sizes.IdOf(0)));
    Run(command::MatSizeCustom, [] {
        SelectRow(1600, 0);
        Push(1885);
        Push(IDCANCEL);
    });
    EXPECT_FALSE(Item(command::custom_mat_sizes.IdOf(0)));

    Run(command::MaterialSizeCustom, [] {
        Write(1419, L"1.5");
        Push(IDOK);
        Write(1419, L"5");
        Write(1420, L"40");
        Push(IDOK);
    });
    EXPECT_EQ(std::pair(Project().material_hu, Project().material_wu), std::pair(5000, 12000));
}

TEST_F(Dialogs, DeletingALayoutKeepsTheOneInForce)
{
    for (const wchar_t* name : {L"One", L"Two"}) {
        Run(command::SaveWorkspace, [=] {
            Write(1158, name);
            Push(IDOK);
        });
    }
    EXPECT_EQ(GetPreferences().current_workspace, 101);
    Run(command::ManageWorkspaces, [] {
        SelectRow(1161, 0);
        NextMessageBox(IDYES);
        Push(1160);
        EXPECT_FALSE(IsWindowEnabled(At(1160)));
        Push(IDOK);
    });
    EXPECT_EQ(TextOf(command::FirstWorkspaceLayout), L"Two");
    EXPECT_EQ(GetPreferences().current_workspace, 100);
}

TEST_F(Dialogs, WelcomeScreenOpensTheNewestFirstAndForgetsWhatIsGone)
{
    const CVX_FilePath gone = SaveAs(L"gone.plenar"), older = SaveAs(L"older.plenar"), newest = SaveAs(L"new.plenar");
    gone.Delete();
    Command(command::CloseProject);
    GetPreferences().recent_projects.Update();
    EXPECT_EQ(GetPreferences().recent_projects.size(), 2u);
    const HWND screen = GetParent(GetFocus()), thumbnails = GetDlgItem(screen, 2329);
    MoveMouse(thumbnails, 140, 30);
    EXPECT_EQ(GetWindowTextW(GetDlgItem(screen, 2325)), L"older.plenar");
    Click(thumbnails, 120, 30); // the gap behind the first
    ASSERT_EQ(CountProjects(), 1u);
    EXPECT_EQ(Project().GetPath().GetPath(), newest.GetPath());
    EXPECT_FALSE(IsWindowVisible(screen));

    Command(command::CloseProject);
    CVX_FilePath recovered;
    ASSERT_TRUE(older.CopyTo(GetAppFolderSet().recovery, L"left.VTEL5", true, &recovered));
    WhenIdle([this] {
        EXPECT_EQ(GetWindowTextW(At(dialog::recovered_projects::FileName)), L"left");
        ExpectBox(L"Remove All", IDNO);
        ClickItem(GetActiveWindow(), dialog::recovered_projects::RemoveAll);
        Click(At(2396), 30, 30);
    });
    ClickItem(screen, 2394);
    ASSERT_EQ(CountProjects(), 1u);
    EXPECT_TRUE(Project().GetPath().IsEmpty());
    EXPECT_FALSE(recovered.Exists());
}

TEST_F(Dialogs, OpeningAsksForFontsThatAreNotThere)
{
    CurrentGlyphAttributes.font.CreateByName(L"No Such Face");
    window.AddGlyph(L'a', CVX_VornToolType::Text);
    const CVX_FilePath file = SaveAs(L"text.plenar");
    Command(command::CloseProject);
    ExpectBox(L"Missing Font", IDOK);
    Open(file);
    const CVX_FontList& used = window.GetFontLibrary().GetList(FontView::Project);
    ASSERT_EQ(used.size(), 1u);
    EXPECT_TRUE(window.GetFontLibrary().FindSystemFontByName(used[0]->GetFaceName().ToStdString()));
}

TEST_F(Dialogs, OnlyAPictureReplacesAMissingOne)
{
    const CVX_FilePath picture(folder.Path(L"a.png")), other = SaveAs(L"other.plenar");
    CVX_GraphicsContext surface;
    surface.Create(8, 8, SurfaceKind::Picture);
    ASSERT_TRUE(surface.SavePng(picture));
    WhenIdle([&] {
        NextFile(other.GetPath());
        NextMessageBox(IDOK);
        Push(102);
        EXPECT_FALSE(IsWindowEnabled(At(IDOK)));
        NextFile(picture.GetPath());
        Push(102);
        Push(IDOK);
    });
    EXPECT_EQ(AskForMissingImage(window, L"lost.png").value_or(CVX_FilePath()).GetPath(), picture.GetPath());
}

TEST_F(Dialogs, ShortcutWarningCanBeSilenced)
{
    WhenIdle([] {
        Push(1169);
        Push(IDOK);
    });
    ShowShortcutWarning(window.GetWindow());
    EXPECT_FALSE(GetPreferences().shortcut_warn);
}

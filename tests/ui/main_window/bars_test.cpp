#include "document/text/text.h"
#include "testing/text_room.h"
#include "ui/library/library_window.h"
#include "ui/main_window/bars/bars.h"
#include "ui/panels/panel.h"
#include "window.h"

namespace {

using enum CVX_VornToolType;

struct BarsTest : Window {
    HWND ToolButton(int item) const { return GetDlgItem(bars.tools.GetWindow(), item); }
    HWND Flyout() const { return GetDlgItem(window.GetWindow(), palette_item::Flyout); }
    HWND Option(int item) const { return GetDlgItem(bars.tool_options.GetCurrentSection()->GetWindow(), item); }
    HWND Status(int item) const { return GetDlgItem(bars.status_bar.GetWindow(), item); }

    void Use(CVX_VornToolType tool)
    {
        window.SetTool(tool);
        RunMessages();
    }
    std::wstring Enter(HWND box, std::wstring_view text) const // what the box shows afterwards
    {
        SetFocus(box);
        Press('A', MOD_CONTROL);
        Type(text);
        Press(VK_RETURN);
        EXPECT_TRUE(canvas.HasFocus());
        return GetWindowTextW(box);
    }
    std::wstring PageNames() const
    {
        std::wstring names;
        for (const auto& page : Project().Pages())
            names += page->GetName().ToStdString();
        return names;
    }

    Bars& bars = window.GetBars();
};

constexpr int shapes_button = 1090, hand_button = 1079;

} // namespace

TEST_F(BarsTest, GroupsOfToolsFlyOutAndRememberTheirChoice)
{
    Click(ToolButton(shapes_button));
    Advance(300);
    EXPECT_EQ(window.GetToolType(), ShapeRect);
    EXPECT_FALSE(IsWindowVisible(Flyout()));

    PressMouse(ToolButton(shapes_button), 5, 5);
    Advance(300);
    ASSERT_TRUE(IsWindowVisible(Flyout()));
    ReleaseMouse(Flyout(), 50, 2 * 28 + 5);
    EXPECT_EQ(window.GetToolType(), ShapeCircle);
    EXPECT_EQ(GetFocus(), canvas.GetWindow());

    PressMouse(ToolButton(shapes_button), 5, 5);
    Advance(300);
    ReleaseMouse(ToolButton(shapes_button), 5, 5);
    EXPECT_TRUE(IsWindowVisible(Flyout())) << "for a click";
    Click(Flyout(), 50, 3 * 28 + 5);
    EXPECT_EQ(window.GetToolType(), ShapeTriangle);
    Use(ShapeCircle);

    Click(ToolButton(hand_button));
    for (const bool is_open : {true, false}) {
        Click(ToolButton(shapes_button), 5, 5, MK_RBUTTON);
        EXPECT_EQ(IsWindowVisible(Flyout()), is_open);
    }
    EXPECT_EQ(window.GetToolType(), Hand);
    Click(ToolButton(shapes_button));
    EXPECT_EQ(window.GetToolType(), ShapeCircle);
}

TEST_F(BarsTest, KeysLeadFromTheCanvasThroughPanelAndBarsAndBack)
{
    CVX_VornPropertiesUI4& panel = window.GetPanel();
    canvas.Focus();
    Press(VK_TAB);
    EXPECT_TRUE(panel.GetSection(SectionId::Document).HoldsFocus());
    const CVX_Window* const passed[] = {&panel.GetSection(SectionId::Layers),
                                        &panel.GetSideBar(),
                                        &bars.status_bar,
                                        &bars.quick_bar,
                                        &bars.tool_options,
                                        &bars.tools};
    for (const CVX_Window* pane : passed) {
        Command(command::NextPane);
        EXPECT_TRUE(pane->HoldsFocus());
    }
    for (const UINT key : {VK_DOWN, VK_DOWN, VK_RETURN})
        Press(key);
    EXPECT_EQ(window.GetToolType(), ArrowNode);
    EXPECT_TRUE(canvas.HasFocus());

    Command(command::PreviousPane);
    Command(command::PreviousPane);
    EXPECT_TRUE(window.LeavePane());
    EXPECT_TRUE(canvas.HasFocus());
    EXPECT_FALSE(window.LeavePane());
    window.GetMyLibraryDialog().Show(true);
    window.GetMyLibraryDialog().Focus();
    EXPECT_TRUE(window.LeavePane());
    EXPECT_TRUE(canvas.HasFocus());

    panel.GetSideBar().Focus();
    for (const UINT key : {VK_DOWN, VK_DOWN, VK_RETURN})
        Press(key);
    EXPECT_TRUE(panel.GetSection(SectionId::Appearance).HoldsFocus());
    std::wstring opened;
    WhenIdle([&] {
        opened = GetWindowTextW(GetActiveWindow());
        ClickItem(GetActiveWindow(), IDCANCEL);
    });
    for (const UINT key : {VK_TAB, VK_RETURN})
        Press(key);
    EXPECT_EQ(opened, L"Color Picker");

    AddRectangle(1, 1, 1, 1);
    CVX_VornObject& second = AddRectangle(3, 1, 1, 1);
    Use(Arrow);
    Select({Layers().front().get()});
    canvas.Focus();
    Press(VK_TAB);
    EXPECT_TRUE(second.IsSelected()) << "first from object to object";
    Press(VK_TAB);
    EXPECT_FALSE(canvas.HasFocus());
}

TEST_F(BarsTest, KeysAreTheCanvassAgainAfterAClickInThePanel)
{
    constexpr int x_box = 1063, nudge_right = 1096, alignment_list = 1807;
    const CVX_VornObject& shape = AddRectangle(1, 1, 2, 1);
    Use(Arrow);
    window.GetPanel().ShowSection(SectionId::PosSize);
    RunMessages();
    const HWND section = window.GetPanel().GetSection(SectionId::PosSize).GetWindow();
    Click(GetDlgItem(section, nudge_right));
    const double left = shape.GetLeft();
    Press(VK_LEFT);
    EXPECT_LT(shape.GetLeft(), left);

    Click(GetDlgItem(section, x_box));
    EXPECT_EQ(GetFocus(), GetDlgItem(section, x_box));
    Type(L"3");
    Press(VK_RETURN);
    EXPECT_EQ(shape.GetLeft(), 3);
    EXPECT_TRUE(canvas.HasFocus());
    SetFocus(GetDlgItem(section, nudge_right)); // as Tab does
    Press(VK_LEFT);
    EXPECT_LT(shape.GetLeft(), 3);
    EXPECT_TRUE(canvas.HasFocus());

    Click(GetDlgItem(section, alignment_list));
    Press(VK_DOWN);
    EXPECT_FALSE(canvas.HasFocus());
    Press(VK_RETURN);
    EXPECT_TRUE(canvas.HasFocus()) << "after choosing from a list";
}

TEST_F(BarsTest, EveryToolIsInReachInALowWindow)
{
    MoveWindow(window.GetWindow(), 0, 0, 1000, 600);
    EXPECT_LE(GetWindowRect(ToolButton(hand_button)).bottom, GetWindowRect(bars.status_bar.GetWindow()).top);
}

TEST_F(BarsTest, TheQuickBarLeavesTheMenuBarInSight)
{
    EXPECT_EQ(PixelAt(window.GetWindow(), 2, -2), theme::Menu);
}

TEST_F(BarsTest, QuickButtonsFollowAndRunTheirCommands)
{
    const HWND undo = GetDlgItem(bars.quick_bar.GetWindow(), command::Undo);
    EXPECT_FALSE(IsWindowEnabled(undo));
    AddRectangle(1, 1, 2, 2);
    Click(undo);
    EXPECT_TRUE(Layers().empty());
    EXPECT_FALSE(IsWindowEnabled(undo));
    EXPECT_EQ(GetFocus(), canvas.GetWindow());
}

TEST_F(BarsTest, ZoomIsTypedAndChosen)
{
    EXPECT_EQ(Enter(Status(2017), L"5"), L"10%");
    EXPECT_EQ(Enter(Status(2017), L"29"), L"29%");
    Enter(Status(2017), L"0");
    EXPECT_DOUBLE_EQ(canvas.GetZoom(), 0.29);

    Use(Zoom);
    EXPECT_EQ(Enter(Option(1935), L"250"), L"250 %");
    EXPECT_EQ(GetWindowTextW(Status(2017)), L"250%");
    SetFocus(Status(1807));
    Press(VK_DOWN);
    EXPECT_DOUBLE_EQ(canvas.GetZoom(), canvas.GetFitZoom());
}

TEST_F(BarsTest, TabsSelectMoveAndDelete)
{
    Page().SetName(L"A");
    AddPage().SetName(L"B");
    AddPage().SetName(L"C");
    window.OnPagesChanged();
    RunMessages();
    const HWND bar = bars.page_bar.GetWindow();
    const auto tab = [&](int index) { return bars.page_bar.GetTabRect(index); };
    Drag(bar, {5, 8}, {tab(2).left + 3, 8});
    EXPECT_EQ(PageNames(), L"BAC");
    Drag(bar, {20, 8}, {tab(2).right - 3, 8});
    EXPECT_EQ(PageNames(), L"ACB");
    NextMessageBox(IDYES);
    Click(bar, tab(1).right - 5, 8);
    EXPECT_EQ(PageNames(), L"AB");

    CVX_VornProject& first = Project();
    for (int count = 0; count < 19; count++)
        NewProject();
    RunMessages();
    EXPECT_LE(bars.project_bar.GetTabRect(19).right, bars.project_bar.GetWidth());
    TurnWheel(bars.project_bar.GetWindow(), 5, 8, 100);
    Click(bars.project_bar.GetWindow(), 5, 8);
    EXPECT_EQ(&Project(), &first);
}

TEST_F(BarsTest, OfManyPagesTheCurrentOneAndNewPageAreInSight)
{
    while (Project().Pages().size() < 20)
        AddPage();
    const auto& bar = bars.page_bar;
    for (const int page : {19, 0, 12}) {
        window.SelectPage(page);
        RunMessages();
        EXPECT_GE(bar.GetTabRect(page).left, 0);
        EXPECT_LT(bar.GetTabRect(page).right, bar.GetWidth());
    }
    const size_t pages = Project().Pages().size();
    WhenIdle([] { ClickItem(GetActiveWindow(), IDOK); });
    Click(bar.GetWindow(), bar.GetWidth() - 5, 8);
    EXPECT_EQ(Project().Pages().size(), pages + 1);
}

TEST_F(BarsTest, OptionsAreShownInTheProjectsUnitsAndKeptWithinBounds)
{
    const CVX_VornPreferences& preferences = GetPreferences();
    Project().mat_units = MatUnits::Millimeters;
    Use(DrawBrush);
    EXPECT_EQ(GetWindowTextW(Option(1926)), L"6.350 mm");
    EXPECT_EQ(Enter(Option(1926), L"12.7"), L"12.700 mm");
    EXPECT_EQ(Enter(Option(1926), L"0"), L"12.700 mm");
    EXPECT_DOUBLE_EQ(preferences.brush_thick, 0.5);
    Use(ShapeRectRounded); // whose options are one box
    EXPECT_EQ(Enter(Option(1932), L"5"), L"5.000 mm");

    Use(ShapeStar);
    Drag(canvas.GetWindow(), PixelOf(4, 4), PixelOf(7, 7));
    const int nodes = Layers().at(0)->Path().CountNodes();
    EXPECT_EQ(Enter(Option(1933), L"1000000000"), L"50");
    EXPECT_EQ(Layers()[0]->Path().CountNodes(), nodes + 90);
    Enter(Option(1934), L"75");
    EXPECT_DOUBLE_EQ(preferences.shape_star_radius, 0.75);
    EXPECT_EQ(SendMessageW(Option(1805), TBM_GETPOS), 75);

    Use(Ruler);
    canvas.on_measurement({1, 1}, {4, 5});
    EXPECT_EQ(GetWindowTextW(Option(1942)), L"76.20 x 101.60 mm");
    EXPECT_EQ(GetWindowTextW(Option(1944)), L"53.13");
}

TEST_F(BarsTest, ArchOptionsAreUndoSteps)
{
    Use(TextArch);
    Enter(Option(2018), L"2");
    EXPECT_EQ(UndoName(), L"");
    Click(canvas.GetWindow(), PixelOf(5, 5).x, PixelOf(5, 5).y);
    Type(L"Arch");
    ExpectUndoable([&] { Enter(Option(2018), L"4"); });
    EXPECT_EQ(UndoName(), L"Arch Radius");
    ExpectUndoable([&] { Enter(Option(2019), L"-45"); });
    DefaultArchRadius = 3;
}

TEST_F(BarsTest, NodeKindsLeaveThePenDrawing)
{
    Use(Draw);
    for (const POINT at : {PixelOf(2, 2), PixelOf(5, 2)})
        Click(canvas.GetWindow(), at.x, at.y);
    Click(Option(1929));
    ASSERT_TRUE(Project().tool_state.pen_path);
    EXPECT_EQ(Project().tool_state.pen_path->Path().Current()->activeNode->nodeMode, NodeMode::Smooth);
}

TEST_F(BarsTest, FontMenuListsTheFonts)
{
    const CVX_FontList& fonts = window.GetFontLibrary().GetList(FontView::All);
    ASSERT_FALSE(fonts.empty());
    EXPECT_TRUE(Item(command::FirstFont + static_cast<int>(fonts.size()) - 1));
    EXPECT_FALSE(Item(command::FirstFont + static_cast<int>(fonts.size())));
}

TEST(MainWindowInGerman, BarsAndPanelsHaveRoomForTheirTexts)
{
    std::optional<InGerman> german;
    RunningProgram program([&] { german.emplace(); });
    EXPECT_EQ(program.NewProject().title.ToStdString(), L"Unbenannt-1");
    EXPECT_EQ(program.NewProject().title.ToStdString(), L"Unbenannt-2");
    program.window.AddObject(MakeRectangle(1, 1, 2, 2));
    std::set<std::string> cut_off;
    for (int tool = 0; tool <= static_cast<int>(ShapeSpiral); tool++) {
        program.window.SetTool(static_cast<CVX_VornToolType>(tool));
        RunMessages();
        FindCutOffTexts(program.window.GetWindow(), cut_off);
    }
    for (const SectionId section : {SectionId::Document, SectionId::Appearance, SectionId::Style, SectionId::Text}) {
        program.window.GetPanel().ShowSection(section);
        RunMessages();
        FindCutOffTexts(program.window.GetWindow(), cut_off);
    }
    EXPECT_EQ(cut_off, std::set<std::string>());
}

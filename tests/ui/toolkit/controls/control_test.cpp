/*
 * Tests the toolkit's controls as real windows inside a visible dialog, driving them with
 * simulated mouse and keyboard input. What a control does is observed through its event handlers,
 * through the commands, scrolls and steps the dialog records, or through pixels read back from the
 * screen. The fixture builds the dialog before each test, and controls are then created in it or
 * attached to its items. Input that must reach a menu is queued before the click that opens it.
 */
#include "resources/dialogs/main_window.h"
#include "resources/dialogs/tool_options.h"
#include "resources/strings/general.h"
#include "ui/toolkit/controls/button.h"
#include "ui/toolkit/controls/color_button.h"
#include "ui/toolkit/controls/slider.h"
#include "ui/toolkit/controls/split_bar.h"
#include "ui/toolkit/controls/static_text.h"
#include "ui/toolkit/controls/tab.h"
#include "ui/toolkit/controls/tooltips.h"
#include "ui/toolkit/drawn_control.h"
#include "ui/toolkit/fixture.h"
#include "ui/toolkit/menu.h"

namespace {

struct ControlTest : ToolkitTest {
    TestDialog dialog;

    ControlTest()
    {
        dialog.CreateModeless(dialog::save_workspace::Template, main_window);
        // A fixed size leaves room for the rectangles used below. The two zeros are ignored
        // because of SWP_NOMOVE.
        SetWindowPos(dialog.GetWindow(), nullptr, 0, 0, 400, 300, SWP_NOMOVE | SWP_NOZORDER);
        ShowWindow(dialog.GetWindow(), SW_SHOW);
    }
};

} // namespace

TEST_F(ControlTest, KeepsWhatItMadeAndBorrowsWhatItFound)
{
    HWND made = nullptr, found = nullptr;
    {
        CVX_ControlStaticText text, item;
        // The dialog has no item 4711, so attaching fails and the control stays without a window.
        EXPECT_FALSE(item.Attach(ItemId(4711), dialog));
        EXPECT_EQ(item.GetWindow(), nullptr);
        EXPECT_TRUE(item.Attach(ItemId(1158), dialog));
        EXPECT_TRUE(text.Create(dialog, ItemId(9), {10, 200, 60, 220}, L"Ready"));
        // A control that already has a window refuses to create another and keeps its first text.
        EXPECT_FALSE(text.Create(dialog, ItemId(9), {10, 200, 60, 220}, L"Again"));
        EXPECT_EQ(text.GetText(), L"Ready");
        made = text.GetWindow();
        found = item.GetWindow();
        EXPECT_EQ(FindControl(found), &item);
    }
    // Leaving the scope destroys the window the control created but spares the one it only
    // attached to. That one must also be forgotten by FindControl, which would otherwise return a
    // pointer to a dead object.
    EXPECT_FALSE(IsWindow(made));
    EXPECT_TRUE(IsWindow(found));
    EXPECT_EQ(FindControl(found), nullptr);
}

TEST_F(ControlTest, StaticTextsShowNumbers)
{
    CVX_ControlStaticText text;
    // Without a window there is nothing to write to, so the call reports failure.
    EXPECT_FALSE(text.SetNumber(1));
    text.Create(dialog, ItemId(9), {10, 200, 60, 220});
    text.SetNumber(-7);
    EXPECT_EQ(text.GetText(), L"-7");
    // 400 letters, a colon with a space and one digit make 403 characters, so long text must come
    // through uncut.
    text.SetTextFormat(L"%s: %d", std::wstring(400, L'ü'), 3);
    EXPECT_EQ(text.GetText().size(), 403U);
    // An unknown text id clears the text instead of leaving the old one standing.
    text.SetTextById(TextId{4711});
    EXPECT_EQ(text.GetText(), L"");
}

TEST_F(ControlTest, LinksOpenTheirAddressOrTellTheirOwner)
{
    CVX_ControlStaticLink link;
    int clicks = 0;
    link.click_event.AddHandler([&](CVX_ControlStaticLink*) { clicks++; });
    link.Create(dialog, ItemId(9), {10, 200, 100, 220}, L"Manual");
    Click(link.GetWindow());
    EXPECT_EQ(clicks, 1);
    // Once an address is set, a click opens it and no longer raises click_event, so the count
    // stays at 1.
    link.SetUrl(L"https://example.org/manual");
    Click(link.GetWindow());
    EXPECT_EQ(clicks, 1);
    EXPECT_EQ(TakeOpenedAddresses(), std::vector<std::string>{"https://example.org/manual"});
}

TEST_F(ControlTest, TipsAppearWhereTheMouseRests)
{
    // Looks for a visible tooltip among the windows of this thread. Returning true keeps the
    // enumeration going.
    const auto shown = [] {
        bool found = false;
        EnumThreadWindows([&](HWND window) {
            found |= GetClassNameW(window) == TOOLTIPS_CLASS && IsWindowVisible(window);
            return true;
        });
        return found;
    };
    const HWND name = GetDlgItem(dialog.GetWindow(), 1158);
    Tooltips tips;
    // Tips can be added only after the tooltip window exists.
    EXPECT_FALSE(tips.AddTooltipById(name, TextId{61002}));
    tips.CreateTooltipWindow(dialog.GetWindow());
    EXPECT_TRUE(tips.AddTooltipById(name, TextId{61002}));
    MoveMouse(name, 10, 10);
    EXPECT_FALSE(shown());
    // The tip must not show as soon as the mouse arrives, only after it has rested for a while.
    Advance(2000);
    EXPECT_TRUE(shown());
    tips.DestroyTooltipWindow();
    // Destroying twice must do no harm.
    tips.DestroyTooltipWindow();
    EXPECT_FALSE(shown());
}

TEST_F(ControlTest, MenuButtonsShowTheirMenuBelow)
{
    CVX_Menu menu;
    menu.CreateEmpty();
    CVX_ControlButtonMenu button;
    std::vector<unsigned long> commands;
    // The menu is filled anew at each opening. Emptying it first keeps the second opening from
    // listing the item twice.
    button.opening_event.AddHandler([&](CVX_ControlButtonMenu*) {
        menu.RemoveAllItems();
        menu.AppendItem(ItemId(77), L"Sort");
    });
    button.command_event.AddHandler([&](unsigned long command) { commands.push_back(command); });
    button.Create(dialog, ItemId(9), {10, 200, 100, 222}, L"More");
    button.SetMenu(menu);
    // The keys are queued before the click because the open menu handles input until it is closed.
    WhenIdle([] {
        Press(VK_DOWN);
        Press(VK_RETURN);
    });
    Click(button.GetWindow());
    WhenIdle([] { Press(VK_ESCAPE); });
    Click(button.GetWindow());
    // Choosing the item reports its id 77, while closing the menu with Escape still raises the
    // event, with 0.
    EXPECT_EQ(commands, (std::vector<unsigned long>{77, 0}));
}

TEST_F(ControlTest, ColorButtonsReportEveryPick)
{
    CVX_ControlColorButton button;
    std::vector<int> commands;
    dialog.command = [&](ItemId id, Notice) {
        commands.push_back(id);
        return true;
    };
    button.Create(dialog, ItemId(31), {10, 200, 31, 222});
    button.SetColor(CVX_VornColor::FromColorRef(RGB(10, 200, 30)));
    // The button is 21 wide and 22 high, so this point lies in its color area, away from the
    // border.
    const POINT middle{10, 11};
    EXPECT_EQ(PixelAt(button.GetWindow(), middle.x, middle.y), RGB(10, 200, 30));

    bool accept = false;
    // Replaces the real picker. It writes blue even when it returns false, so the button must
    // ignore the written color after a refusal.
    PickColor = [&](CVX_Window parent, CVX_VornColor& color) {
        EXPECT_EQ(parent, dialog.GetWindow());
        color = CVX_VornColor::FromColorRef(RGB(0, 0, 255));
        return accept;
    };
    Click(button.GetWindow());
    EXPECT_EQ(button.GetColor().ToColorRef(), RGB(10, 200, 30));
    accept = true;
    Click(button.GetWindow());
    EXPECT_EQ(PixelAt(button.GetWindow(), middle.x, middle.y), RGB(0, 0, 255));
    // Two clicks leave two commands, although the first pick was refused and did not change the
    // color.
    EXPECT_EQ(commands, (std::vector<int>{31, 31}));
    // PickColor is declared outside this test body, and its handler refers to locals that are
    // about to go away.
    PickColor = nullptr;
}

TEST_F(ControlTest, SlidersAndSteppersReachTheDialog)
{
    CVX_ControlSlider slider;
    slider.Create(dialog, ItemId(21), {10, 200, 200, 222});
    slider.SetRange(-50, 50);
    slider.SetPos(10);
    // 10 - 30 gives -20. The next move would lead to -320 and is held at the lower end, -50.
    slider.MoveBy(-30);
    EXPECT_EQ(slider.GetPos(), -20);
    slider.MoveBy(-300);
    EXPECT_EQ(slider.GetPos(), -50);
    slider.Focus();
    Press(VK_RIGHT);
    ASSERT_FALSE(dialog.scrolled.empty());
    EXPECT_EQ(dialog.scrolled.front(), 21);

    struct : CVX_ControlStepper {
        Kind GetKind() const override { return {UPDOWN_CLASS}; }
    } stepper;
    stepper.Create(dialog, ItemId(22), {220, 200, 236, 224});
    // The stepper is 24 high: y = 3 falls in the upper arrow and counts 1, y = 20 in the lower one
    // and counts -1.
    Click(stepper.GetWindow(), 8, 3);
    Click(stepper.GetWindow(), 8, 20);
    Click(stepper.GetWindow(), 8, 20);
    EXPECT_EQ(dialog.steps, (std::vector<std::pair<int, int>>{{22, 1}, {22, -1}, {22, -1}}));
}

TEST_F(ControlTest, SplitBarsDragUntilTheyAreLetGo)
{
    struct Bar : CVX_ControlSplitBar {
        using CVX_ControlSplitBar::CVX_ControlSplitBar;
        std::vector<int> dragged;
        // Records the distance from where the drag began, not from the previous move, so the last
        // entry is the whole way: 43 - 3 = 40.
        void OnDrag(int x, int) override { dragged.push_back(x - GetDragStart().x); }
    } bar(CVX_ControlSplitBar::Orientation::Vertical), second(CVX_ControlSplitBar::Orientation::Vertical);
    bar.Create({100, 0, 108, 200}, main_window);
    second.Create({200, 0, 208, 200}, main_window);
    // Bars created without an id get consecutive ones.
    EXPECT_EQ(second.GetId(), ItemId(bar.GetId() + 1));
    MoveMouse(bar.GetWindow(), 3, 10);
    EXPECT_TRUE(bar.dragged.empty());
    Drag(bar.GetWindow(), {3, 10}, {43, 12});
    ASSERT_FALSE(bar.dragged.empty());
    EXPECT_EQ(bar.dragged.back(), 40);
    // After the button is released, moving over the bar must add no further entries.
    const size_t moves = bar.dragged.size();
    MoveMouse(bar.GetWindow(), 5, 10);
    EXPECT_EQ(bar.dragged.size(), moves);
    EXPECT_EQ(PixelAt(bar.GetWindow(), 1, 50), bar.ground);
}

TEST_F(ControlTest, TabsShowOnePageAndLetTheFocusIntoIt)
{
    struct : CVX_ControlTab {
        // WS_TABSTOP lets the Tab key stop at the tabs, which the walk at the end of this test
        // relies on.
        Kind GetKind() const override { return {WC_TABCONTROL, WS_TABSTOP}; }
    } tab;
    tab.Create(dialog, ItemId(40), {10, 60, 390, 200});
    int selections = 0;
    tab.selection_event.AddHandler([&](CVX_ControlTab&) { selections++; });
    TestDialog pages[2]; // options of the polygon and the star tool
    pages[0].CreateChild(dialog::polygon_options::Template, nullptr, dialog, false);
    pages[1].CreateChild(dialog::star_options::Template, nullptr, dialog, false);
    EXPECT_EQ(tab.AddPage(pages[0].GetWindow(), L"Polygon"), 0);
    EXPECT_EQ(tab.AddDialogPageById(pages[1], TextId{684}), 1);
    // With no text for the id, the page is refused with -1 and selection_event is not raised, so
    // two accepted pages leave the count at 2.
    EXPECT_EQ(tab.AddDialogPageById(pages[1], TextId{4711}), -1);
    EXPECT_EQ(selections, 2);
    EXPECT_TRUE(IsWindowVisible(pages[0].GetWindow()));
    EXPECT_FALSE(IsWindowVisible(pages[1].GetWindow()));

    tab.Focus();
    Press(VK_RIGHT);
    EXPECT_EQ(tab.GetSelectedPage(), 1);
    EXPECT_FALSE(IsWindowVisible(pages[0].GetWindow()));
    EXPECT_TRUE(IsWindowVisible(pages[1].GetWindow()));

    // The walk starts on the tabs, so the seventh Tab comes back to 40. The hidden first page must
    // add no stops.
    std::vector<int> visited;
    for (int i = 0; i < 7; i++) {
        Press(VK_TAB);
        visited.push_back(GetDlgCtrlID(GetFocus()));
    }
    // The page's two boxes and its slider, then the dialog's own items, and the tabs again.
    EXPECT_EQ(visited, (std::vector<int>{1933, 1934, 1805, 1158, IDCANCEL, IDOK, 40}));
}

TEST_F(ControlTest, DrawnControlsLeaveTheDialogItsKeys)
{
    struct Canvas : DrawnControl {
        Canvas() : DrawnControl(L"WNDCLASS_TEST_CANVAS") {}
        std::vector<UINT> keys;
        std::vector<POINT> presses;
        void OnPaint(HDC dc) override { FillRect(dc, GetClientRect(), GetSysColorBrush(COLOR_HIGHLIGHT)); }
        void OnLButtonDown(int x, int y, UINT) override { presses.push_back({x, y}); }
        // Claims every key it is given, so the checks below show which keys the dialog keeps for
        // itself.
        bool OnKeyDown(UINT key) override
        {
            keys.push_back(key);
            return true;
        }
    } canvas;
    canvas.Create(dialog, ItemId(50), {10, 100, 110, 200});
    // The press arrives in the canvas's own coordinates and also gives it the focus, which the key
    // presses below need.
    Click(canvas.GetWindow(), 7, 9);
    EXPECT_EQ(canvas.presses, (std::vector<POINT>{{7, 9}}));
    EXPECT_TRUE(canvas.HasFocus());
    EXPECT_EQ(PixelAt(canvas.GetWindow(), 50, 50), GetSysColor(COLOR_HIGHLIGHT));
    Press(VK_DELETE);
    Press(VK_DOWN);
    EXPECT_EQ(canvas.keys, (std::vector<UINT>{VK_DELETE, VK_DOWN}));
    std::vector<int> commands;
    dialog.command = [&](ItemId id, Notice) {
        commands.push_back(id);
        return true;
    };
    // Escape and Return become the dialog's cancel and OK commands although the canvas has the
    // focus, and Tab moves on to another control.
    Press(VK_ESCAPE);
    Press(VK_RETURN);
    EXPECT_EQ(commands, (std::vector<int>{IDCANCEL, IDOK}));
    Press(VK_TAB);
    EXPECT_FALSE(canvas.HasFocus());
}

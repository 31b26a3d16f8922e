/*
 * Plays a user at menu bars and pop-ups on a headless platform and checks which command comes out.
 * Opening a menu blocks until it closes, so a test first hands its input to WhenIdle and then
 * makes the call that opens the menu; the input runs while the menu is up. A choice from the bar
 * arrives as WM_COMMAND and is collected in a global list, while a tracked pop-up returns the id
 * to its caller. Most positions in pop-ups are counted in rows of fixed height, so they depend on
 * the menu's layout.
 */
#include "platform/windows/menu.h"

#include "platform/controls/controls.h"
#include "platform/drawing/theme.h"
#include "platform/windows/private/backend.h"
#include "platform/windows/testing.h"

#include <gtest/gtest.h>

namespace {

// Global because the window procedure cannot reach the fixture, and therefore cleared in the
// fixture's constructor. Within one test the ids add up, so later checks list the earlier ones
// too.
std::vector<int> commands;

LRESULT RecordCommands(HWND window, UINT message, WPARAM first, LPARAM second)
{
    if (message == WM_COMMAND)
        commands.push_back(static_cast<int>(first));
    return DefWindowProcW(window, message, first, second);
}

struct MenuTest : testing::Test {
    HeadlessPlatform platform;
    HWND window = nullptr;

    MenuTest()
    {
        commands.clear();
        RegisterClassExW({.lpfnWndProc = RecordCommands, .lpszClassName = L"Owner"});
        window = CreateWindowExW(0, L"Owner", L"", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 100, 100, 600, 400);
    }
};

constexpr MenuId main_menu{10}; // a menu of the test's resources

// "(none)" tells a missing item from one that exists with an empty text, such as the item at
// position 2 of the first menu.
std::wstring TextOf(HMENU menu, UINT item, bool by_position)
{
    MENUITEMINFOW info;
    info.fMask = MIIM_STRING;
    return GetMenuItemInfoW(menu, item, by_position, info) ? info.text : L"(none)";
}

void Append(HMENU menu, UINT id, const std::wstring& text, HMENU submenu = nullptr)
{
    MENUITEMINFOW info;
    info.fMask = MIIM_ID | MIIM_STRING | MIIM_SUBMENU;
    info.wID = id;
    info.text = text;
    info.hSubMenu = submenu;
    // A position past the end appends.
    InsertMenuItemW(menu, UINT_MAX, true, info);
}

// The pop-ups that are open, the first one first.
std::vector<HWND> OpenPopups()
{
    std::vector<HWND> popups;
    EnumThreadWindows([&](HWND popup) {
        // Pop-ups are told from other windows by their class. Hidden ones do not count, so an
        // empty result means that no menu is showing.
        if (GetClassNameW(popup) == L"MENU" && IsWindowVisible(popup))
            popups.push_back(popup);
        return true;
    });
    return popups;
}

// The middle of the first row, and the height of all but separators.
constexpr int first_row = 5 + 12, row = 24;

} // namespace

TEST_F(MenuTest, ItemsAreFoundByPositionAndId)
{
    const HMENU menu = LoadMenuW(GetProgramModule(), main_menu), file = GetSubMenu(menu, 0);
    EXPECT_EQ(GetMenuItemCount(menu), 3);
    EXPECT_EQ(GetMenuItemCount(file), 6);
    // A search by id goes down into submenus: 104 is an item of Recent, two levels below the bar.
    EXPECT_EQ(TextOf(menu, 104, false), L"Second");
    EXPECT_EQ(TextOf(file, 2, true), L"");
    // An item that opens a submenu has no id to report.
    EXPECT_EQ(GetMenuItemID(file, 3), UINT_MAX);

    // A new text keeps the shortcut; one with a tab brings its own.
    MENUITEMINFOW info;
    info.fMask = MIIM_STRING;
    info.text = L"New Page";
    SetMenuItemInfoW(menu, 101, false, info);
    EXPECT_EQ(TextOf(menu, 101, false), L"New Page\tCtrl+N");
    info.text = L"New Mat\tF2";
    SetMenuItemInfoW(menu, 101, false, info);
    EXPECT_EQ(TextOf(menu, 101, false), L"New Mat\tF2");

    // Both calls return the state from before the change: 102 was enabled and unchecked. Enabling
    // it again reports it as disabled, and only the check mark is left in its state. An unknown id
    // gives -1.
    EXPECT_EQ(EnableMenuItem(menu, 102, false, false), MFS_ENABLED);
    EXPECT_EQ(CheckMenuItem(menu, 102, false, true), 0);
    EXPECT_EQ(EnableMenuItem(menu, 102, false, true), MFS_DISABLED);
    info.fMask = MIIM_STATE;
    GetMenuItemInfoW(menu, 102, false, info);
    EXPECT_EQ(info.fState, MFS_CHECKED);
    EXPECT_EQ(CheckMenuItem(menu, 999, false, true), -1);

    // Handles of what is gone do nothing, also when other menus were made since.
    const HMENU recent = GetSubMenu(file, 3);
    EXPECT_TRUE(DeleteMenu(file, 3, true));
    // Made after the deletion on purpose: if the old handle could come to mean this new menu, the
    // count would be 1 instead of -1.
    const HMENU other = CreatePopupMenu();
    Append(other, 1, L"One");
    EXPECT_EQ(GetMenuItemCount(recent), -1);
    EXPECT_FALSE(DeleteMenu(recent, 0, true));
    // Takes the submenus along, so the handle of File is dead as well.
    EXPECT_TRUE(DestroyMenu(menu));
    EXPECT_EQ(GetMenuItemCount(file), -1);
}

TEST_F(MenuTest, BarOpensByMouseAndSendsTheCommand)
{
    const int height = GetClientRect(window).bottom;
    SetMenu(window, LoadMenuW(GetProgramModule(), main_menu));
    // The bar is a child window that takes its height from the client area of its owner.
    EXPECT_LT(GetClientRect(window).bottom, height);
    const HWND bar = GetWindow(window, GW_CHILD);
    WhenIdle([&] {
        ASSERT_EQ(OpenPopups().size(), 1u);
        // With one menu open, moving along the bar is enough to change to the next. There is still
        // one pop-up because the first has closed.
        MoveMouse(bar, 60, 10); // over to "Edit"
        ASSERT_EQ(OpenPopups().size(), 1u);
        // 17 + 24 = 41 is the middle of the second row.
        Click(OpenPopups().front(), 40, first_row + row);
    });
    Click(bar, 20, 10);
    EXPECT_EQ(commands, std::vector{107});
    EXPECT_TRUE(OpenPopups().empty());

    WhenIdle([] { Press(VK_ESCAPE); }); // once is enough
    Click(bar, 20, 10);
    // If the bar were still marked after Escape, this letter would open Edit.
    Type(L"e");
    EXPECT_TRUE(OpenPopups().empty());

    // The bar grows with its window.
    SetWindowPos(window, nullptr, 0, 0, 900, 400, SWP_NOMOVE | SWP_NOZORDER);
    EXPECT_EQ(GetClientRect(bar).right, 900);
    const int one_row = GetClientRect(bar).bottom;
    SetWindowPos(window, nullptr, 0, 0, 100, 400, SWP_NOMOVE | SWP_NOZORDER); // too narrow for all three
    EXPECT_EQ(GetClientRect(bar).bottom, 2 * one_row);
    // The window's own height has not changed, so exactly the second row of the bar is lost as
    // well.
    EXPECT_EQ(GetClientRect(window).bottom, height - 2 * one_row);
    EXPECT_EQ(PixelAt(bar, 2, 2), theme::Menu);
    // The bar has to be painted again after a change of scale; its background shows that it was.
    QueueInput({.kind = InputEvent::Kind::ScaleChanged, .window = window});
    EXPECT_EQ(PixelAt(bar, 2, 2), theme::Menu);
    SetMenu(window, nullptr);
    EXPECT_EQ(GetClientRect(window).bottom, height);
}

TEST_F(MenuTest, BarWorksByKeys)
{
    SetMenu(window, LoadMenuW(GetProgramModule(), main_menu));
    WhenIdle([] { // File opens on its first item: down to Recent, into it, its second item
        // Down goes from position 0 to 1 and then to 3, since the separator at 2 is skipped. Right
        // opens Recent with its first item selected.
        for (const UINT key : {VK_DOWN, VK_DOWN, VK_RIGHT, VK_DOWN, VK_RETURN})
            Press(key);
    });
    Press('F', MOD_ALT);
    EXPECT_EQ(commands, std::vector{104});

    WhenIdle([] { // one menu further, its last item
        for (const UINT key : {VK_RIGHT, VK_RETURN, VK_END, VK_RETURN})
            Press(key);
    });
    // F10 marks the first menu on the bar without opening it. Right then moves on to Edit, and
    // Return opens it.
    Press(VK_F1 + 9);
    EXPECT_EQ(commands, (std::vector{104, 107}));

    WhenIdle([] { // by letters, first on the bar
        Type(L"eb");
    });
    Press(VK_F1 + 9);
    EXPECT_EQ(commands, (std::vector{104, 107, 107}));

    WhenIdle([] { Type(L"o"); }); // "Z" begins two items: the second has another letter
    Press('V', MOD_ALT);
    EXPECT_EQ(commands, (std::vector{104, 107, 107, 109}));

    WhenIdle([] {
        // Opened by key, the menu closes in two steps: the first Escape shuts the pop-up but
        // leaves the bar marked, the second lets go of the bar. After opening by mouse, one is
        // enough.
        Press(VK_ESCAPE);
        EXPECT_TRUE(OpenPopups().empty());
        Press(VK_ESCAPE);
    });
    Press('F', MOD_ALT);
    EXPECT_EQ(commands.size(), 4u);
}

TEST_F(MenuTest, AMarkedBarLetsGoWhenItsWindowIsLeftOrEnds)
{
    SetMenu(window, LoadMenuW(GetProgramModule(), main_menu));
    const HWND other = CreateWindowExW(0, L"Owner", L"", WS_POPUP | WS_CAPTION | WS_VISIBLE, 0, 0, 50, 50);
    SetForegroundWindow(window);
    // Runs while the bar is marked. Activating another window has to end that state, or Press
    // would not return.
    WhenIdle([&] { SetForegroundWindow(other); });
    Press(VK_F1 + 9); // returns when the menus are done
    EXPECT_EQ(GetActiveWindow(), other);
    SetForegroundWindow(window);
    // The owner disappears while its bar is still handling keys, so the menu loop must finish
    // without its window.
    WhenIdle([&] { DestroyWindow(window); });
    Press(VK_F1 + 9);
    EXPECT_FALSE(IsWindow(window));
}

TEST_F(MenuTest, PopupReturnsTheChoice)
{
    const HMENU menu = CreatePopupMenu(), more = CreatePopupMenu();
    Append(more, 31, L"Inner");
    Append(menu, 11, L"One");
    Append(menu, 12, L"Two");
    Append(menu, 0, L"More", more);
    EnableMenuItem(menu, 12, false, false);
    // Opens the menu, lets the given user act on the first pop-up and returns the chosen id, or 0
    // if nothing was chosen. The references captured by the inner function stay valid because it
    // runs before TrackPopupMenu returns.
    const auto track = [&](const std::function<void(HWND)>& user) {
        WhenIdle([&] { user(OpenPopups().front()); });
        return TrackPopupMenu(menu, TPM_RETURNCMD, 300, 200, window);
    };
    EXPECT_EQ(track([](HWND popup) { Click(popup, 30, first_row); }), 11);
    EXPECT_EQ(track([&](HWND) { Click(window, 5, 5); }), 0); // elsewhere
    EXPECT_EQ(track([](HWND) { Press(VK_ESCAPE); }), 0);
    EXPECT_EQ(track([](HWND popup) {
                  Click(popup, 30, first_row + row); // disabled: the menu stays
                  // Resting on an item with a submenu opens it only after a delay: one pop-up
                  // right after the move, two once the time has advanced. The row is the third, 17
                  // + 48 = 65.
                  MoveMouse(popup, 30, first_row + 2 * row);
                  EXPECT_EQ(OpenPopups().size(), 1u);
                  Advance(300);
                  ASSERT_EQ(OpenPopups().size(), 2u);
                  Click(OpenPopups()[1], 30, first_row);
              }),
              31);
    // Has to come last, since the calls above need the window as owner.
    EXPECT_EQ(track([&](HWND) { DestroyWindow(window); }), 0); // with its owner
    // TPM_RETURNCMD hands the id to the caller, so the owner gets no WM_COMMAND.
    EXPECT_TRUE(commands.empty());
}

TEST_F(MenuTest, PopupStaysOnTheScreenAndScrolls)
{
    SetScreen({800, 600});
    const HMENU menu = CreatePopupMenu();
    // 300 rows of 24 would be 7200 high on a screen of 600, so the menu has to scroll.
    for (UINT id = 1; id <= 300; id++)
        Append(menu, id, L"Font " + std::to_wstring(id));
    WhenIdle([] {
        const HWND popup = OpenPopups().front();
        const RECT place = GetWindowRect(popup);
        EXPECT_GE(place.left, 0);
        EXPECT_LE(place.right, 800);
        EXPECT_LE(place.Height(), 600);
        Press(VK_END);
        // End scrolls the last item into view at the lower edge. A point 30 above that edge lies
        // on it, which the returned 300 confirms.
        const int selected_row = GetClientRect(popup).bottom - 30;
        Click(popup, 30, selected_row);
    });
    // Opened 10 from the right edge of the screen, so the pop-up has to move left to fit.
    EXPECT_EQ(TrackPopupMenu(menu, TPM_RETURNCMD, 790, 500, window), 300);

    const HMENU names = CreatePopupMenu();
    Append(names, 0, L"Font", menu);
    SetMenu(window, names);
    const HWND bar = GetWindow(window, GW_CHILD);
    WhenIdle([&] { // the press that opened it ends there
        // Even a menu too tall for the screen must start below the bar. If it covered the bar,
        // letting go of the button would hit an item.
        EXPECT_GE(GetWindowRect(OpenPopups().front()).top, GetWindowRect(bar).bottom);
        Press(VK_ESCAPE);
        Press(VK_ESCAPE);
    });
    Click(bar, 20, 10);
    SetScreen({1920, 1080});
}

TEST_F(MenuTest, OwnerMeasuresAndDrawsItsItems)
{
    SetWindowLongPtrW(window, GWLP_WNDPROC,
                      reinterpret_cast<intptr_t>(+[](HWND owner, UINT message, WPARAM first, LPARAM second) -> LRESULT {
                          if (message == WM_MEASUREITEM) {
                              // The answer goes back through the structure, so this must be a
                              // reference and not a copy. The height comes from the data stored
                              // with the item, here 40.
                              auto& measure = *reinterpret_cast<MEASUREITEMSTRUCT*>(second);
                              measure.itemWidth = 200;
                              measure.itemHeight = static_cast<UINT>(measure.itemData);
                          }
                          if (message == WM_DRAWITEM) {
                              const auto& draw = *reinterpret_cast<const DRAWITEMSTRUCT*>(second);
                              const HBRUSH brush =
                                  CreateSolidBrush(draw.itemState & ODS_SELECTED ? RGB(255, 0, 0) : RGB(0, 255, 0));
                              FillRect(draw.hDC, draw.rcItem, brush);
                              DeleteObject(brush);
                          }
                          return DefWindowProcW(owner, message, first, second);
                      }));
    const HMENU menu = CreatePopupMenu();
    for (UINT id = 1; id <= 2; id++) {
        MENUITEMINFOW info;
        // The text is not needed for drawing, as the owner paints the item, but letters typed by
        // the user are still matched against it.
        info.fMask = MIIM_ID | MIIM_FTYPE | MIIM_DATA | MIIM_STRING;
        info.fType = MFT_OWNERDRAW;
        info.wID = id;
        info.text = id == 1 ? L"Large" : L"Little";
        info.dwItemData = 40;
        InsertMenuItemW(menu, id, true, info);
    }
    WhenIdle([] {
        const HWND popup = OpenPopups().front();
        EXPECT_GE(GetClientRect(popup).right, 200);
        // With rows of 40 below a margin of 5, the first covers 5 to 45 and the second 45 to 85.
        // So 5 + 20 and 5 + 60 are their middles, and the move selects the second, which turns
        // red.
        MoveMouse(popup, 100, 5 + 60);
        EXPECT_EQ(PixelAt(popup, 100, 5 + 20), RGB(0, 255, 0));
        EXPECT_EQ(PixelAt(popup, 100, 5 + 60), RGB(255, 0, 0));
        Press(VK_RETURN);
    });
    EXPECT_EQ(TrackPopupMenu(menu, TPM_RETURNCMD, 300, 200, window), 2);

    // "Large" already has the L, so "Little" answers to its next letter, which chooses it at once.
    WhenIdle([] { Type(L"i"); }); // the first free letter of the second
    EXPECT_EQ(TrackPopupMenu(menu, TPM_RETURNCMD, 300, 200, window), 2);
    // From here on letters form a search text instead of choosing directly: "li" only selects
    // "Little", and Return is needed to take it.
    SetMenuSearched(menu);
    WhenIdle([] {
        Type(L"li");
        Press(VK_RETURN);
    });
    EXPECT_EQ(TrackPopupMenu(menu, TPM_RETURNCMD, 300, 200, window), 2);
}

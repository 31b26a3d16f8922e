// Menus and dialogs on a real display: their own loops, the grabbed mouse, and who is active afterwards.
#include "desktop/hands.h"
#include "platform/controls/controls.h"
#include "platform/windows/dialog.h"
#include "platform/windows/menu.h"

#include <X11/Xlib.h>
#include <gtest/gtest.h>

namespace {

// These tests play a person's input at menus and message boxes and check what reaches the window
// procedure and which window is active afterwards. In the first test, a chosen menu item arrives
// at Procedure as WM_COMMAND, and Procedure runs a dialog from inside that handler.
// DialogProcedure ends the dialog, and its answer comes back through the shared result, which the
// test waits on to leave zero. The second test has a window procedure of its own, which shows
// three message boxes in a row and notes when each was answered.
std::vector<int> commands;
intptr_t result = 0;

LRESULT DialogProcedure(HWND dialog, UINT message, WPARAM wParam, LPARAM)
{
    // Only the OK command gets past this line. WM_INITDIALOG is answered with 1, which by Win32
    // convention lets the dialog give the focus to its first tab stop, here the edit box that the
    // test types into.
    if (message != WM_COMMAND || LowWord(static_cast<intptr_t>(wParam)) != IDOK)
        return message == WM_INITDIALOG;
    // The answer is the length of the typed text, so "abc" gives 3. An empty box would give 0,
    // which the waiting test takes for no answer yet.
    return EndDialog(dialog, static_cast<intptr_t>(GetWindowTextW(GetDlgItem(dialog, 5)).size()));
}

LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message == WM_COMMAND) {
        commands.push_back(static_cast<int>(wParam));
        DialogTemplate dialog{L"Rename", UINT{WS_POPUP} | WS_CAPTION | DS_CENTER, 0, 0, 0, 200, 100, true, {}};
        // The button's id 1 is IDOK and it is the default button, so Return in the edit box
        // becomes the command that DialogProcedure waits for.
        dialog.items = {{5, WC_EDIT, L"", UINT{WS_VISIBLE} | WS_TABSTOP | ES_AUTOHSCROLL, 0, 10, 10, 100, 22},
                        {1, WC_BUTTON, L"OK", UINT{WS_VISIBLE} | WS_TABSTOP | BS_DEFPUSHBUTTON, 0, 10, 60, 75, 22}};
        result = DialogBoxIndirectParamW(dialog, window, DialogProcedure, 0);
    }
    return DefWindowProcW(window, message, wParam, lParam);
}

void AddItem(HMENU menu, UINT id, const wchar_t* text, HMENU submenu = nullptr)
{
    MENUITEMINFOW item;
    item.fMask = MIIM_ID | MIIM_STRING | MIIM_SUBMENU;
    item.wID = id;
    item.text = text;
    item.hSubMenu = submenu;
    // A position beyond the end appends, so items stand in the order of the calls.
    InsertMenuItemW(menu, UINT_MAX, true, item);
}

} // namespace

TEST(RealMenus, ChosenByMouseAndFollowedByADialog)
{
    commands.clear();
    ASSERT_TRUE(OpenPlatform(false));
    RegisterClassExW({.lpfnWndProc = Procedure, .lpszClassName = L"RealMenus"});
    const HWND top = CreateWindowExW(0, L"RealMenus", L"Menus", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 200, 150, 400, 300);
    const HMENU bar = CreatePopupMenu(), file = CreatePopupMenu();
    AddItem(file, 11, L"New");
    AddItem(file, 12, L"Rename...");
    AddItem(bar, 0, L"File", file);
    SetMenu(top, bar);
    ASSERT_TRUE(RunUntil([&] { return GetActiveWindow() == top; }));

    const POINT corner = ClientToScreen(top, POINT{}); // below the bar
    // Offsets count from the client area's corner: -12 lies up in the menu bar, positive values
    // lie below it.
    const auto move = [&](int x, int y) {
        return "mousemove " + std::to_string(corner.x + x) + " " + std::to_string(corner.y + y) + " sleep 0.2 ";
    };
    // Outside the menu first: it only closes.
    Do(move(20, -12) + "click 1 sleep 0.3 mousemove 900 600 click 1 sleep 0.2 " + move(20, -12) + "click 1 sleep 0.3 " +
       move(40, 5 + 24 + 12) + "click 1 sleep 0.5 key a b c Return");
    EXPECT_TRUE(RunUntil([] { return result != 0; }));
    // The first opening, closed by the click at 900, 600, must leave no command. The click 41
    // below the bar falls on the second item, hence 12 alone.
    EXPECT_EQ(commands, std::vector{12});
    EXPECT_EQ(result, 3);
    EXPECT_TRUE(RunUntil([&] { return GetActiveWindow() == top; }));
    ClosePlatform();
}

TEST(RealDialogs, AHeldEnterAnswersOnlyTheFirst)
{
    // Static, because a lambda without captures is needed for the window procedure and it can
    // still reach this.
    static std::vector<uint64_t> answered;
    answered.clear();
    Display* display = XOpenDisplay(nullptr);
    XAutoRepeatOn(display);
    // Xlib only queues the request; without the flush it could stay unsent while the keys are
    // played.
    XFlush(display);
    ASSERT_TRUE(OpenPlatform(false));
    const auto ask = [](HWND window, UINT message, WPARAM first, LPARAM second) -> LRESULT {
        // VK_F1 + 1 is F2. All three boxes come from one key message, so the next one opens while
        // the Return that answered the last may still be held.
        for (int i = 0; message == WM_KEYDOWN && first == VK_F1 + 1 && i < 3; i++) {
            MessageBoxW(window, L"Change the sheet.", L"Next Color", MB_OK);
            answered.push_back(GetTickCount64());
        }
        return DefWindowProcW(window, message, first, second);
    };
    RegisterClassExW({.lpfnWndProc = ask, .lpszClassName = L"RealDialogs"});
    const HWND top = CreateWindowExW(0, L"RealDialogs", L"", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 200, 150, 400, 300);
    ASSERT_TRUE(RunUntil([&] { return GetActiveWindow() == top; }));
    Do("key F2 sleep 1 keydown Return sleep 2.5 keyup Return sleep 1 key Return sleep 1.5 key Return sleep 0.5");
    ASSERT_EQ(answered.size(), 3u);
    // Return is held for 2.5 seconds, released, and pressed again a second later, so the second
    // answer is due about 3.5 seconds after the first. A repeat of the held key would have
    // answered sooner than 2500 ms.
    EXPECT_GT(answered[1] - answered[0], 2500u);
    ClosePlatform();
    XAutoRepeatOff(display);
    XCloseDisplay(display);
}

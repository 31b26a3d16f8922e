// The small ones: scroll bar, trackbar, up-down arrows, progress bar, tabs, labels and tooltips.
#include "control_fixture.h"

#include "platform/drawing/theme.h"

using Notes = std::vector<int>;
class ControlsTest : public ControlTest {};

// As its owner, the toolkit's scroll bar, does it
TEST_F(ControlsTest, AScrollBarAsksAndItsOwnerMovesIt)
{
    const HWND bar = Make(WC_SCROLLBAR, SBS_VERT, L"", {10, 10, 24, 210});
    on_message = [&](UINT message, WPARAM first, LPARAM) -> LRESULT {
        SCROLLINFO info;
        // The position comes from nTrackPos because the message itself has just 16 bits for it.
        // Other requests are left unanswered, which is why the arrow and page clicks below leave
        // the bar at 0.
        if (message == WM_VSCROLL && GetScrollInfo(bar, info) && LowWord(static_cast<LPARAM>(first)) == SB_THUMBTRACK)
            SetScrollPos(bar, info.nTrackPos, true);
        return 0;
    };
    SetScrollInfo(bar, {.fMask = SIF_RANGE, .nMax = 1000}, true);
    // The bar is 200 high: y 195 is on the lower arrow, and 150 is in the track below the thumb.
    Click(bar, 7, 195);
    EXPECT_EQ(TakeNotes(), (Notes{SB_LINEDOWN, SB_ENDSCROLL}));
    Click(bar, 7, 150);
    EXPECT_EQ(TakeNotes(), (Notes{SB_PAGEDOWN, SB_ENDSCROLL}));
    EXPECT_EQ(GetScrollPos(bar), 0);

    // The thumb starts just below the upper arrow, and 65 pixels are about half its way, so the
    // position ends near 500 of 1000.
    Drag(bar, {7, 20}, {7, 85});
    EXPECT_NEAR(GetScrollPos(bar), 500, 20);
    const Notes dragged = TakeNotes();
    EXPECT_EQ(dragged.front(), SB_THUMBTRACK);
    EXPECT_EQ(Notes(dragged.end() - 2, dragged.end()), (Notes{SB_THUMBPOSITION, SB_ENDSCROLL}));

    // A position past the range is cut to its end.
    SetScrollPos(bar, 5000, true);
    EXPECT_EQ(GetScrollPos(bar), 1000);
}

TEST_F(ControlsTest, AHeldArrowGoesOn)
{
    const HWND bar = Make(WC_SCROLLBAR, SBS_HORZ, L"", {10, 10, 210, 24});
    PressMouse(bar, 195, 7);
    // While the arrow is held its request repeats with time, so one press gives more than ten
    // notes in a second.
    Advance(1000);
    ReleaseMouse(bar, 195, 7);
    EXPECT_GT(TakeNotes().size(), 10u);
}

TEST_F(ControlsTest, ATrackbarFollowsTheMouseAndTheKeys)
{
    // The handle's middle runs from 7 to 207 for a range of 100, so two pixels make one step.
    const HWND bar = Make(TRACKBAR_CLASS, TBS_HORZ, L"", {10, 10, 224, 32}); // 200 pixels of way
    SendMessageW(bar, TBM_SETRANGEMIN, 0, -50);
    SendMessageW(bar, TBM_SETRANGEMAX, 0, 50);
    const auto position = [&] { return static_cast<int>(Send(bar, TBM_GETPOS)); };
    EXPECT_EQ(position(), 0);
    // 40 pixels are 20 steps from the left end, and -50 + 20 gives -30.
    PressMouse(bar, 7 + 40, 11); // the handle comes at once
    EXPECT_EQ(position(), -30);
    EXPECT_EQ(TakeNotes(), (Notes{TB_THUMBTRACK, TBN_MOVED}));
    // The mouse stays with the bar while the button is down, and a place far beyond it stops at
    // the end, 50.
    MoveMouse(bar, 900, 11);
    EXPECT_EQ(position(), 50);
    ReleaseMouse(bar, 900, 11);
    Press(VK_LEFT);
    // From 50 the left arrow takes 1 and Page Up takes a page of 20, a fifth of the range, which
    // leaves 29.
    Press(VK_PRIOR);
    EXPECT_EQ(position(), 29);
    notes.clear();
    SendMessageW(bar, TBM_SETPOS, 1, 1000);
    EXPECT_EQ(position(), 50);
    EXPECT_EQ(TakeNotes(), Notes{}); // only the user's moves are told
}

// The two ways in which the toolkit uses them: 0 to 32000 in an edit box, and a reversed range of one step.
TEST_F(ControlsTest, UpDownArrowsTellEachStep)
{
    std::vector<int> changes;
    on_message = [&](UINT message, WPARAM, LPARAM second) -> LRESULT {
        if (message == WM_NOTIFY && reinterpret_cast<const NMHDR*>(second)->code == UDN_DELTAPOS)
            changes.push_back(reinterpret_cast<const NMUPDOWN*>(second)->iDelta);
        return 0;
    };
    const HWND arrows = Make(UPDOWN_CLASS, 0, L"", {10, 10, 26, 34});
    // The low word is the upper end and the high word the lower one: here 0 to 32000.
    SendMessageW(arrows, UDM_SETRANGE, 0, MakeLong(32000, 0));
    Click(arrows, 8, 4);
    Click(arrows, 8, 20);
    Click(arrows, 8, 20); // also at the end of the range
    EXPECT_EQ(changes, (std::vector{1, -1, -1}));
    changes.clear();
    // The low word 0 is the upper end and the high word 1 the lower, so the range is reversed and
    // the upper arrow now counts down.
    SendMessageW(arrows, UDM_SETRANGE, 0, 0x10000);
    SendMessageW(arrows, UDM_SETPOS, 0, 0);
    Click(arrows, 8, 4);
    Click(arrows, 8, 20);
    EXPECT_EQ(changes, (std::vector{-1, 1}));
}

TEST_F(ControlsTest, AProgressBarFillsOrRuns)
{
    const HWND bar = Make(PROGRESS_CLASS, 0, L"", {10, 10, 210, 22});
    SendMessageW(bar, PBM_SETRANGE32, 0, 4);
    // Setting the position returns the previous one: 0 first, then 1. The 99 is cut to 4, the end
    // of the range.
    EXPECT_EQ(Send(bar, PBM_SETPOS, 1), 0);
    EXPECT_EQ(Send(bar, PBM_SETPOS, 99), 1);
    EXPECT_EQ(Send(bar, PBM_GETPOS), 4);
    Send(bar, PBM_SETPOS, 2);
    // Half of the range fills half of the 200 pixels, so the edge lies between 90 and 110.
    EXPECT_EQ(PixelAt(bar, 90, 6), theme::Accent);
    EXPECT_EQ(PixelAt(bar, 110, 6), theme::Field);

    SetWindowLongPtrW(bar, GWL_STYLE, GetWindowLongPtrW(bar, GWL_STYLE) | PBS_MARQUEE);
    SendMessageW(bar, PBM_SETMARQUEE, 1, 50);
    int changes = 0;
    // The vector just makes the loop run a hundred times, for five seconds in steps of 50 ms. The
    // moving block changes the pixel once on arriving and once on leaving, so four changes mean
    // that it came by twice.
    for (COLORREF last = PixelAt(bar, 100, 6); COLORREF now : std::vector<COLORREF>(100)) {
        Advance(50);
        now = PixelAt(bar, 100, 6);
        changes += now != std::exchange(last, now);
    }
    EXPECT_GE(changes, 4);
}

TEST_F(ControlsTest, TabsTellWhenTheUserTurnsToAnother)
{
    const HWND tabs = Make(WC_TABCONTROL, 0, L"", {10, 10, 410, 110});
    // Taken by value, since pszText wants text it could write to.
    for (std::wstring title : {L"General", L"Palettes", L"More"}) {
        TCITEMW item;
        item.mask = TCIF_TEXT | TCIF_PARAM;
        item.pszText = title.data();
        item.lParam = static_cast<LPARAM>(title.size());
        // Using the current count as the index adds the tab at the end.
        Send(tabs, TCM_INSERTITEMW, static_cast<WPARAM>(Send(tabs, TCM_GETITEMCOUNT)), &item);
    }
    EXPECT_EQ(Send(tabs, TCM_GETCURSEL), 0);
    RECT area;
    Send(tabs, TCM_GETITEMRECT, 1, &area);
    Click(tabs, area.left + 5, area.top + 5);
    EXPECT_EQ(TakeNotes(), (Notes{TCN_SELCHANGING, TCN_SELCHANGE}));
    EXPECT_EQ(Send(tabs, TCM_GETCURSEL), 1);
    // Turning to a tab by message is not told, unlike the click above.
    Send(tabs, TCM_SETCURSEL, 2);
    EXPECT_EQ(TakeNotes(), Notes{});
    TCITEMW item;
    item.mask = TCIF_PARAM;
    EXPECT_TRUE(Send(tabs, TCM_GETITEMW, 2, &item));
    // Each tab carries the length of its title, and "More" has 4 letters. Index 3 is past the last
    // tab and is refused.
    EXPECT_EQ(item.lParam, 4);
    EXPECT_FALSE(Send(tabs, TCM_GETITEMW, 3, &item));
}

TEST_F(ControlsTest, TheOwnerColoursLabels)
{
    const HBRUSH brush = CreateSolidBrush(RGB(0xAC, 0xAC, 0xAC));
    on_message = [&](UINT message, WPARAM, LPARAM) {
        return message == WM_CTLCOLORSTATIC ? reinterpret_cast<LRESULT>(brush) : 0;
    };
    EXPECT_EQ(PixelAt(Make(WC_STATIC, 0, L""), 3, 3), RGB(0xAC, 0xAC, 0xAC));
    // A check box asks for its background with the same message as a label. With no text, x 100 is
    // clear of the mark and shows the brush.
    EXPECT_EQ(PixelAt(Make(WC_BUTTON, BS_AUTOCHECKBOX, L""), 100, 3), RGB(0xAC, 0xAC, 0xAC));
    // The brush is still the owner's and is needed until the last painting is done.
    DeleteObject(brush);
}

TEST_F(ControlsTest, ATooltipAppearsWhereTheMouseRests)
{
    const HWND button = Make(WC_BUTTON, BS_PUSHBUTTON, L"Cut");
    const HWND other = Make(WC_BUTTON, BS_PUSHBUTTON, L"Copy", {250, 10, 350, 32});
    const HWND tip = CreateWindowExW(WS_EX_TOPMOST, TOOLTIPS_CLASS, L"", WS_POPUP | TTS_ALWAYSTIP, CW_USEDEFAULT,
                                     CW_USEDEFAULT, CW_USEDEFAULT, CW_USEDEFAULT, owner);
    on_message = [&](UINT message, WPARAM, LPARAM second) -> LRESULT {
        if (message == WM_NOTIFY && reinterpret_cast<const NMHDR*>(second)->code == TTN_GETDISPINFOW)
            reinterpret_cast<NMTTDISPINFOW*>(second)->lpszText = const_cast<wchar_t*>(L"Asked");
        return 0;
    };
    TOOLINFOW tool;
    // The tool is named by its window handle, and the tip watches that window's mouse messages by
    // itself.
    tool.uFlags = TTF_IDISHWND | TTF_SUBCLASS;
    tool.hwnd = owner;
    tool.uId = reinterpret_cast<uintptr_t>(button);
    tool.lpszText = const_cast<wchar_t*>(L"Sends the design to the cutter");
    EXPECT_TRUE(Send(tip, TTM_ADDTOOLW, 0, &tool));
    tool.uId = reinterpret_cast<uintptr_t>(other);
    // No fixed text: the tip asks the owner when it is about to show. The same structure is used
    // for both tools, so the tip has to keep its own copy of the first.
    tool.lpszText = LPSTR_TEXTCALLBACKW;
    EXPECT_TRUE(Send(tip, TTM_ADDTOOLW, 0, &tool));

    MoveMouse(button, 10, 10);
    // Nothing shows at once; the mouse has to rest for a while first.
    EXPECT_FALSE(IsWindowVisible(tip));
    Advance(600);
    EXPECT_TRUE(IsWindowVisible(tip));
    EXPECT_EQ(GetWindowTextW(tip), L"Sends the design to the cutter");
    EXPECT_EQ(GetFocus(), owner);
    // Going to another tool hides the tip and starts the wait anew.
    MoveMouse(other, 10, 10);
    EXPECT_FALSE(IsWindowVisible(tip));
    Advance(600);
    EXPECT_EQ(GetWindowTextW(tip), L"Asked");
    Click(other, 12, 10);
    EXPECT_FALSE(IsWindowVisible(tip));
    MoveMouse(button, 10, 10);
    // Switched off during the wait, the tip must not appear when the time is up.
    Send(tip, TTM_ACTIVATE, false);
    Advance(600);
    EXPECT_FALSE(IsWindowVisible(tip));
}

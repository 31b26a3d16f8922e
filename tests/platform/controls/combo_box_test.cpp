/*
 * Checks combo boxes by their messages, the mouse and the keys. MakeCombo fills a box with four
 * rows and gives it the focus, and OpenList finds the dropped list on the screen, since it is a
 * window of its own. The notes show which events the owner hears and in what order: changes made
 * by message are silent, while the user's choices are told.
 */
#include "control_fixture.h"

#include "platform/windows/dialog.h"

using Notes = std::vector<int>;

class ComboBoxTest : public ControlTest {
protected:
    // The rows are 0 Millimetres, 1 Inches, 2 Points and 3 Metres unless the style sorts them; the
    // tests count on these indexes.
    HWND MakeCombo(UINT style, RECT place = {10, 10, 160, 32})
    {
        HWND combo = Make(WC_COMBOBOX, style, L"", place);
        for (const wchar_t* row : {L"Millimetres", L"Inches", L"Points", L"Metres"})
            Send(combo, CB_ADDSTRING, 0, row);
        SetFocus(combo);
        // Taking the focus is noted too, so the notes are cleared after it.
        notes.clear();
        return combo;
    }
    // If no list is open this finds whatever else lies below the box, such as the owner.
    static HWND OpenList(HWND combo) // found as the user finds it: below the box
    {
        const RECT place = GetWindowRect(combo);
        return WindowFromPoint({place.left + 10, place.bottom + 10});
    }
};

TEST_F(ComboBoxTest, KeepsItsRowsInOrder)
{
    const HWND combo = MakeCombo(CBS_DROPDOWNLIST);
    EXPECT_EQ(Send(combo, CB_GETCOUNT), 4);
    // A start of -1 searches from the first row. Case is ignored, but the whole text has to match,
    // so "inch" finds nothing.
    EXPECT_EQ(Send(combo, CB_FINDSTRINGEXACT, static_cast<WPARAM>(-1), L"inches"), 1);
    EXPECT_EQ(Send(combo, CB_FINDSTRINGEXACT, static_cast<WPARAM>(-1), L"inch"), CB_ERR);
    Send(combo, CB_SETCURSEL, 1);
    EXPECT_EQ(Send(combo, CB_INSERTSTRING, 0, L"Feet"), 0);
    EXPECT_EQ(Send(combo, CB_GETCURSEL), 2); // still the same row
    EXPECT_EQ(GetWindowTextW(combo), L"Inches");
    // Returns how many rows are left, 4 of 5. The deleted row was the chosen one, so nothing is
    // chosen afterwards.
    EXPECT_EQ(Send(combo, CB_DELETESTRING, 2), 4);
    EXPECT_EQ(Send(combo, CB_GETCURSEL), -1);
    EXPECT_EQ(Send(combo, CB_DELETESTRING, 9), CB_ERR);
    Send(combo, CB_RESETCONTENT);
    EXPECT_EQ(Send(combo, CB_GETCOUNT), 0);
    EXPECT_EQ(TakeNotes(), Notes{}); // only the user's choices are told

    const HWND sorted = MakeCombo(CBS_DROPDOWNLIST | CBS_SORT);
    // Sorted, the rows run Inches, Metres, Millimetres, Points, which puts Points last at 3.
    EXPECT_EQ(Send(sorted, CB_FINDSTRINGEXACT, 0, L"Points"), 3);
}

TEST_F(ComboBoxTest, ChoosesFromTheListByMouse)
{
    const HWND combo = MakeCombo(CBS_DROPDOWNLIST);
    Click(combo);
    const HWND list = OpenList(combo);
    // Shows that a real list was found and not the owner behind it.
    ASSERT_NE(GetAncestor(list, GA_ROOT), owner);
    EXPECT_EQ(TakeNotes(), Notes{CBN_DROPDOWN});
    Click(list, 10, 50); // the third row
    // The choice is confirmed and the list closed before the owner hears of the change.
    EXPECT_EQ(TakeNotes(), (Notes{CBN_SELENDOK, CBN_CLOSEUP, CBN_SELCHANGE}));
    EXPECT_EQ(GetWindowTextW(combo), L"Points");
    EXPECT_FALSE(IsWindow(list));

    Click(combo);
    // A click elsewhere cancels: no change is told and row 2 stays chosen.
    Click(owner, 400, 300); // elsewhere
    EXPECT_EQ(TakeNotes(), (Notes{CBN_DROPDOWN, CBN_SELENDCANCEL, CBN_CLOSEUP}));
    EXPECT_EQ(Send(combo, CB_GETCURSEL), 2);

    // Pressed on the box, let go on a row
    const RECT box = GetClientRect(combo);
    // The coordinates stay relative to the box even below its edge. One press, move and release
    // picks the first row without a second click.
    PressMouse(combo, 20, 10);
    MoveMouse(combo, 20, box.bottom + 10);
    ReleaseMouse(combo, 20, box.bottom + 10);
    EXPECT_EQ(GetWindowTextW(combo), L"Millimetres");
}

TEST_F(ComboBoxTest, AnOpenListEndsWhenItIsDisabledOrAModalWindowComes)
{
    const HWND combo = MakeCombo(CBS_DROPDOWNLIST);
    Click(combo);
    const HWND list = OpenList(combo);
    EnableWindow(list, false);
    EXPECT_FALSE(IsWindow(list));
    Click(combo);
    EXPECT_TRUE(Send(combo, CB_GETDROPPEDSTATE));
    // Lives to the end of the test, so the list is checked while the modal run is still on.
    const ModalRun others_wait(GetTopLevelWindows());
    EXPECT_FALSE(Send(combo, CB_GETDROPPEDSTATE));
}

TEST_F(ComboBoxTest, ChoosesByKeys)
{
    const HWND combo = MakeCombo(CBS_DROPDOWNLIST);
    // With nothing chosen yet, the first press takes row 0 and the second row 1, without opening
    // the list.
    Press(VK_DOWN);
    Press(VK_DOWN);
    EXPECT_EQ(GetWindowTextW(combo), L"Inches");
    EXPECT_EQ(TakeNotes(), (Notes{CBN_SELCHANGE, CBN_SELCHANGE}));
    // The search starts after the chosen row: from Inches it reaches Metres, and the same letter
    // again wraps round to Millimetres instead of looking for "mm".
    Type(L"m");
    EXPECT_EQ(GetWindowTextW(combo), L"Metres"); // the next one
    Type(L"m");
    EXPECT_EQ(GetWindowTextW(combo), L"Millimetres");
    // The pause makes the box forget the letters typed so far; "me" then counts as one new search.
    Advance(2000);
    Type(L"me");
    EXPECT_EQ(GetWindowTextW(combo), L"Metres");
    notes.clear();

    Press(VK_DOWN, MOD_ALT);
    EXPECT_TRUE(Send(combo, CB_GETDROPPEDSTATE));
    // In an open list the keys move a mark, and the box keeps its text until Enter. Escape drops
    // the mark.
    Press(VK_HOME);
    EXPECT_EQ(GetWindowTextW(combo), L"Metres"); // until it is chosen
    Press(VK_ESCAPE);
    EXPECT_EQ(GetWindowTextW(combo), L"Metres");
    Press(VK_DOWN, MOD_ALT);
    Press(VK_HOME);
    Press(VK_RETURN);
    EXPECT_EQ(GetWindowTextW(combo), L"Millimetres");
}

TEST_F(ComboBoxTest, ALongListScrolls)
{
    const HWND combo = MakeCombo(CBS_DROPDOWNLIST);
    for (int i = 0; i < 200; ++i)
        Send(combo, CB_ADDSTRING, 0, std::to_wstring(i).c_str());
    Click(combo);
    const HWND list = OpenList(combo);
    const RECT client = GetClientRect(list);
    EXPECT_LT(client.Height(), 300);
    TurnWheel(list, 10, 10, -3);
    // The scroll bar lies outside the client area, hence x beyond its right edge. The drag ends
    // below the list, which takes the thumb to the end and must not count as a click elsewhere
    // that closes it.
    Drag(list, {client.right + 5, client.top + 30}, {client.right + 5, client.bottom + 50}); // its scroll bar
    ASSERT_TRUE(IsWindow(list));
    // Scrolled to the end, the lowest row in view is the last one added.
    Click(list, 10, client.bottom - 5);
    EXPECT_EQ(GetWindowTextW(combo), L"199");
}

TEST_F(ComboBoxTest, AlsoTakesTypedText)
{
    const HWND combo = MakeCombo(CBS_DROPDOWN);
    // A box that can be typed in passes the focus on to its edit field.
    EXPECT_NE(GetFocus(), combo);
    Type(L"Inch");
    EXPECT_EQ(GetWindowTextW(combo), L"Inch");
    EXPECT_EQ(Send(combo, CB_GETCURSEL), -1);
    Type(L"es");
    // "Inch" matches no row, but once the text is a whole row that row counts as chosen. Each of
    // the six letters gives one note.
    EXPECT_EQ(Send(combo, CB_GETCURSEL), 1);
    EXPECT_EQ(TakeNotes(), Notes(6, CBN_EDITCHANGE));
    Press(VK_DOWN);
    EXPECT_EQ(GetWindowTextW(combo), L"Points");
    EXPECT_EQ(TakeNotes(), Notes{CBN_SELCHANGE});
    SetFocus(owner);
    EXPECT_EQ(TakeNotes().back(), CBN_KILLFOCUS);
}

TEST_F(ComboBoxTest, AGreatHeightIsTheLists)
{
    const HWND combo = MakeCombo(CBS_DROPDOWNLIST, {10, 10, 160, 300});
    // The height given at creation covers the box and its list together. The box takes less than
    // 30 of the 300, which leaves about 270 for the list, and the added rows are enough to fill
    // it.
    EXPECT_LT(GetClientRect(combo).Height(), 30);
    for (int i = 0; i < 100; ++i)
        Send(combo, CB_ADDSTRING, 0, L"row");
    Click(combo);
    EXPECT_NEAR(GetWindowRect(OpenList(combo)).Height(), 270, 15);
}

TEST_F(ComboBoxTest, LetsItsOwnerDrawTheRows)
{
    std::vector<UINT> drawn;
    // Set before the box is made, because it asks for the height of its rows early on.
    on_message = [&](UINT message, WPARAM, LPARAM second) -> LRESULT {
        if (message == WM_MEASUREITEM)
            reinterpret_cast<MEASUREITEMSTRUCT*>(second)->itemHeight = 33;
        if (message != WM_DRAWITEM)
            return message == WM_MEASUREITEM;
        const auto& item = *reinterpret_cast<const DRAWITEMSTRUCT*>(second);
        // The chosen row shown in the box itself is drawn by the same message with this flag; it
        // is left out so that just the list's rows are counted.
        if (!(item.itemState & ODS_COMBOBOXEDIT)) {
            drawn.push_back(item.itemID);
            EXPECT_EQ(item.rcItem.Height(), 33);
        }
        return 1;
    };
    const HWND combo = MakeCombo(CBS_DROPDOWNLIST | CBS_OWNERDRAWFIXED);
    Click(combo);
    EXPECT_EQ(drawn, (std::vector<UINT>{0, 1, 2, 3}));
}

/*
 * Drives an edit control by keys, mouse, clipboard and input method and checks the text, the
 * selection and the places of characters it reports. The tests make their edits with MakeEdit,
 * which also sets the focus, because Type and Press name no window. Selection and PlaceOf ask the
 * control by messages, so the checks don't depend on how it keeps its text. Notifications gather
 * in the fixture's notes, and time passes when a test calls Advance.
 */
#include "control_fixture.h"

#include "platform/system/clock.h"

using Notes = std::vector<int>;

class EditTest : public ControlTest {
protected:
    HWND MakeEdit(UINT style, std::wstring_view text = L"", RECT place = {10, 10, 210, 32})
    {
        HWND edit = Make(WC_EDIT, style, text, place);
        SetFocus(edit);
        // Emptied after the focus is set, so that a test counts what its own input caused and
        // nothing from the making of the window.
        notes.clear();
        return edit;
    }
    static std::pair<int, int> Selection(HWND edit)
    {
        int from = 0, to = 0;
        // The pointers bring back whole ints, while the message's result has room for 16 bits a
        // position. The lower end comes first, whichever way the selection was made.
        SendMessageW(edit, EM_GETSEL, reinterpret_cast<WPARAM>(&from), reinterpret_cast<LPARAM>(&to));
        return {from, to};
    }
    static void Select(HWND edit, int from, int to) { SendMessageW(edit, EM_SETSEL, from, to); }
    static POINT PlaceOf(HWND edit, int position)
    {
        const LRESULT place = SendMessageW(edit, EM_POSFROMCHAR, position);
        // Both halves are read as signed, since a character scrolled out to the left has a
        // negative x. The 4 moves the point from the top edge of the character into its line, so
        // that a click there hits it.
        return {SignedLowWord(place), SignedHighWord(place) + 4};
    }
};

TEST_F(EditTest, WritesAndDeletesAtTheCaret)
{
    const HWND edit = MakeEdit(ES_AUTOHSCROLL);
    Type(L"Schnitt");
    EXPECT_EQ(GetWindowTextW(edit), L"Schnitt");
    // Round brackets matter: this is seven times EN_CHANGE, one for each letter, while braces
    // would make a list of two numbers.
    EXPECT_EQ(TakeNotes(), Notes(7, EN_CHANGE));
    // The caret goes to 1, and after "-é" it is at 3. Backspace then takes the é before it and
    // Delete the c behind it, which leaves the caret at 2 in the seven characters of "S-hnitt".
    Press(VK_HOME);
    Press(VK_RIGHT);
    Type(L"-é\n"); // Enter writes nothing in one line
    EXPECT_EQ(GetWindowTextW(edit), L"S-échnitt");
    Press(VK_BACK);
    Press(VK_DELETE);
    EXPECT_EQ(GetWindowTextW(edit), L"S-hnitt");
    Press(VK_END, MOD_SHIFT);
    EXPECT_EQ(Selection(edit), std::pair(2, 7));
    Type(L"x");
    EXPECT_EQ(GetWindowTextW(edit), L"S-x");
}

TEST_F(EditTest, MovesByWords)
{
    const HWND edit = MakeEdit(ES_AUTOHSCROLL, L"one two, three");
    Press(VK_RIGHT, MOD_CONTROL);
    EXPECT_EQ(Selection(edit), std::pair(4, 4));
    // The words begin at 0, 4 and 9. The comma belongs to "two", so the step from 4 passes it and
    // the space and ends at 9.
    Press(VK_RIGHT, MOD_CONTROL | MOD_SHIFT);
    EXPECT_EQ(Selection(edit), std::pair(4, 9));
    Press(VK_RIGHT); // to the end of what was selected
    EXPECT_EQ(Selection(edit), std::pair(9, 9));
    // Deletes back to the start of the word, from 9 to 4, and takes "two, " with its comma and
    // space.
    Press(VK_BACK, MOD_CONTROL);
    EXPECT_EQ(GetWindowTextW(edit), L"one three");
}

TEST_F(EditTest, SelectsByMouse)
{
    const HWND edit = MakeEdit(ES_AUTOHSCROLL, L"one two three");
    // Position 5 is inside "two", which reaches from 4 to 7. Position 13 is the length of the
    // text, so the control has to give a place for the end too, where no character stands.
    const POINT two = PlaceOf(edit, 5), end = PlaceOf(edit, 13);
    Drag(edit, PlaceOf(edit, 2), PlaceOf(edit, 6));
    EXPECT_EQ(Selection(edit), std::pair(2, 6));
    DoubleClick(edit, two.x, two.y);
    EXPECT_EQ(Selection(edit), std::pair(4, 7));
    // Time must pass here, or the next click could be counted together with the double click
    // before it.
    Advance(1000);
    Click(edit, end.x + 30, end.y);
    EXPECT_EQ(Selection(edit), std::pair(13, 13));
    // Extends from the caret at 13 back to 5, and the answer is still in ascending order.
    Click(edit, two.x, two.y, MK_LBUTTON, MOD_SHIFT);
    EXPECT_EQ(Selection(edit), std::pair(5, 13));
}

TEST_F(EditTest, TakesChangesBackStepByStep)
{
    const HWND edit = MakeEdit(ES_AUTOHSCROLL);
    Type(L"red green");
    Press(VK_BACK);
    Press(VK_BACK);
    // Ctrl+Z takes a step back and Ctrl+Shift+Z does it again. The text after the step is
    // returned.
    const auto undo = [&](UINT modifiers = 0) {
        Press('Z', MOD_CONTROL | modifiers);
        return GetWindowTextW(edit);
    };
    // Typing is split into steps at the word, "red " and "green", while the two Backspaces in a
    // row count as one. So "red gre" goes back to "red green", "red " and "", and a further undo
    // changes nothing.
    EXPECT_EQ(undo(), L"red green");
    EXPECT_EQ(undo(), L"red ");
    EXPECT_EQ(undo(), L"");
    EXPECT_EQ(undo(), L"");
    EXPECT_EQ(undo(MOD_SHIFT), L"red ");
    Type(L"x");
    EXPECT_EQ(undo(MOD_SHIFT), L"red x"); // nothing is left to do again
}

TEST_F(EditTest, SharesTheClipboard)
{
    const HWND first = MakeEdit(ES_AUTOHSCROLL, L"12.5 мм");
    Press('A', MOD_CONTROL);
    Press('X', MOD_CONTROL);
    EXPECT_EQ(GetWindowTextW(first), L"");
    const HWND second = MakeEdit(ES_AUTOHSCROLL, L"ab", {10, 50, 210, 72});
    // Puts the caret between the two letters, so the paste shows that it inserts there and keeps
    // what is on both sides.
    Select(second, 1, 1);
    Press('V', MOD_CONTROL);
    EXPECT_EQ(GetWindowTextW(second), L"a12.5 ммb");

    const HWND secret = MakeEdit(ES_PASSWORD, L"secret", {10, 90, 210, 112});
    Press('A', MOD_CONTROL);
    Press('C', MOD_CONTROL);
    // All is still selected, so the paste replaces it. Had Ctrl+C copied, "secret" would stand
    // here again instead of the text cut from the first edit.
    Press('V', MOD_CONTROL);
    EXPECT_EQ(GetWindowTextW(secret), L"12.5 мм"); // what was hidden isn't copied
}

TEST_F(EditTest, AcceptsWhatItsStyleAllows)
{
    struct {
        UINT style;
        const wchar_t *typed, *result;
    } const cases[] = {
        {ES_NUMBER, L"1a2-3", L"123"},
        {ES_UPPERCASE, L"Zoë", L"ZOË"},
        {ES_LOWERCASE, L"ABc", L"abc"},
        {ES_READONLY, L"x", L""},
    };
    // Refused characters are dropped one by one and the rest still goes in: "1a2-3" loses the a
    // and the hyphen and gives "123".
    for (const auto& [style, typed, result] : cases) {
        const HWND edit = MakeEdit(style);
        Type(typed);
        EXPECT_EQ(GetWindowTextW(edit), result);
        DestroyWindow(edit);
    }
    const HWND edit = MakeEdit(ES_AUTOHSCROLL);
    Send(edit, EM_SETLIMITTEXT, 3);
    Type(L"12345");
    EXPECT_EQ(GetWindowTextW(edit), L"123");
}

TEST_F(EditTest, FollowsTheCaretThroughALongText)
{
    const HWND edit = MakeEdit(ES_AUTOHSCROLL, std::wstring(200, L'm'), {10, 10, 100, 32});
    // With nothing scrolled the text begins 4 pixels in, and Home has to come back to just this.
    EXPECT_EQ(PlaceOf(edit, 0).x, 4);
    Press(VK_END);
    EXPECT_LT(PlaceOf(edit, 0).x, 0);
    // The box is 90 pixels wide, so the end of the text must be in sight and near the right edge,
    // not scrolled further than needed.
    const int end = PlaceOf(edit, 200).x;
    EXPECT_GT(end, 60);
    EXPECT_LT(end, 90);
    Press(VK_HOME);
    EXPECT_EQ(PlaceOf(edit, 0).x, 4);
}

TEST_F(EditTest, SeveralLinesWrapAndScroll)
{
    const HWND edit = MakeEdit(ES_MULTILINE | ES_WANTRETURN, L"", {10, 10, 160, 70});
    Type(L"first\nsecond");
    EXPECT_EQ(GetWindowTextW(edit), L"first\nsecond");
    EXPECT_EQ(Send(edit, EM_GETLINECOUNT), 2);
    // From the end of "second" up into the first line, then to its start. Down leads to 6, because
    // "first" and its line break take six positions.
    Press(VK_UP);
    Press(VK_HOME);
    EXPECT_EQ(Selection(edit), std::pair(0, 0));
    Press(VK_DOWN);
    EXPECT_EQ(Selection(edit), std::pair(6, 6));

    SetWindowTextW(edit, L"a line that is much longer than the box is wide\r\n" + std::wstring(20, L'\n') + L"end");
    // The 21 line breaks alone make 22 lines. More than that proves that the long first line was
    // wrapped.
    EXPECT_GT(Send(edit, EM_GETLINECOUNT), 22);
    // The lines no longer fit the height, so a vertical scroll bar has taken its width from the
    // client area.
    EXPECT_EQ(GetClientRect(edit).Width(), 150 - 4 - GetSystemMetrics(SM_CXVSCROLL));
    const int top = PlaceOf(edit, 0).y;
    TurnWheel(edit, 10, 10, -2);
    EXPECT_LT(PlaceOf(edit, 0).y, top);
    Press(VK_END, MOD_CONTROL);
    const int last = static_cast<int>(GetWindowTextW(edit).size());
    EXPECT_GT(PlaceOf(edit, last).y, 0);
    EXPECT_LT(PlaceOf(edit, last).y, 60);
}

TEST_F(EditTest, TextThatRunsToTheLeftStandsRight)
{
    const HWND edit = MakeEdit(ES_AUTOHSCROLL, L"שלום");
    // The box is 200 pixels wide. The first letter stands at its right edge, and position 4, the
    // end of the word, lies to the left of it.
    EXPECT_GT(PlaceOf(edit, 0).x, 180);
    EXPECT_LT(PlaceOf(edit, 4).x, PlaceOf(edit, 0).x);
    Press(VK_LEFT); // as it is seen
    // The caret began at 0, the right end, so a step to the left goes forward in the text.
    EXPECT_EQ(Selection(edit), std::pair(1, 1));
}

TEST_F(EditTest, ShowsWhatAnInputMethodIsAt)
{
    const HWND edit = MakeEdit(ES_AUTOHSCROLL, L"ab");
    Select(edit, 1, 1);
    const int before = PlaceOf(edit, 1).x;
    Compose(L"にほ", 2);
    EXPECT_EQ(GetWindowTextW(edit), L"ab"); // not text yet
    // The composition is ended before the finished character arrives. Were any of it still shown,
    // the place of position 1 checked below could be shifted.
    Compose(L"", 0);
    Type(L"日");
    EXPECT_EQ(GetWindowTextW(edit), L"a日b");
    EXPECT_EQ(PlaceOf(edit, 1).x, before);
}

// The blinking caret is all that is drawn again, and it doesn't keep an idle program awake for ever.
TEST_F(EditTest, ABlinkingCaretDrawsOnlyItself)
{
    // Static, because the spy must be a plain function pointer and so can't capture locals.
    static std::vector<RECT> painted;
    static WNDPROC previous;
    const HWND edit = MakeEdit(ES_AUTOHSCROLL, L"12.5 mm");
    // Lets the first painting of the whole control happen before the spy is in place, as it would
    // be wider than the caret.
    RunMessages();
    painted.clear();
    previous = reinterpret_cast<WNDPROC>(GetWindowLongPtrW(edit, GWLP_WNDPROC));
    const WNDPROC spy = [](HWND window, UINT message, WPARAM first, LPARAM second) {
        // The area must be asked for before the message is passed on, since painting clears it.
        if (RECT area; message == WM_PAINT && GetUpdateRect(window, area))
            painted.push_back(area);
        return previous(window, message, first, second);
    };
    SetWindowLongPtrW(edit, GWLP_WNDPROC, reinterpret_cast<intptr_t>(spy));
    Advance(2000);
    // Without this the loop below would pass on an empty list.
    ASSERT_GE(painted.size(), 3u);
    for (const RECT& area : painted)
        EXPECT_EQ(area.Width(), 1);
    // Blinks are still allowed in this first stretch and are thrown away. In the second one the
    // caret must be at rest.
    Advance(60000);
    painted.clear();
    Advance(60000);
    EXPECT_TRUE(painted.empty());
}

TEST_F(EditTest, ARightClickOffersTheClipboard)
{
    const HWND edit = MakeEdit(ES_AUTOHSCROLL, L"12.5");
    Press('A', MOD_CONTROL);
    // The keys are queued before the click, for the menu is served while Click is still running.
    // As two entries share the letter, "c" marks the first, Cut, and Return carries it out. Below,
    // "p" fits Paste alone and needs no Return.
    WhenIdle([] { Type(L"c"); }); // Cut and Copy begin with it
    WhenIdle([] { Press(VK_RETURN); });
    Click(edit, 20, 10, MK_RBUTTON);
    EXPECT_EQ(GetWindowTextW(edit), L"");
    WhenIdle([] { Type(L"p"); });
    Press(VK_APPS);
    EXPECT_EQ(GetWindowTextW(edit), L"12.5");
}

/*
 * Works buttons of several kinds with a simulated mouse and keyboard and compares their state with
 * what their owner is told. Make clears the notes, so a test starts empty, and each TakeNotes sees
 * what came since the last one. Where the owner has a part to play, by painting the button or
 * destroying it, the test sets on_message.
 */
#include "control_fixture.h"

#include "platform/drawing/theme.h"

using Notes = std::vector<int>;
class ButtonTest : public ControlTest {};

TEST_F(ButtonTest, ReportsAClickWhenTheButtonIsLetGoOverIt)
{
    const HWND button = Make(WC_BUTTON, BS_PUSHBUTTON, L"Cut");
    PressMouse(button, 20, 10);
    EXPECT_TRUE(Send(button, BM_GETSTATE) & BST_PUSHED);
    EXPECT_EQ(TakeNotes(), Notes{});
    ReleaseMouse(button, 20, 10);
    EXPECT_EQ(TakeNotes(), Notes{BN_CLICKED});

    PressMouse(button, 20, 10);
    // The button is 22 high, so y 200 is far below it. It no longer looks pushed, and letting go
    // there cancels the click.
    MoveMouse(button, 20, 200);
    EXPECT_FALSE(Send(button, BM_GETSTATE) & BST_PUSHED);
    ReleaseMouse(button, 20, 200);
    EXPECT_EQ(TakeNotes(), Notes{});

    // The test never sets the focus; the mouse press has to have given it to the button for the
    // space bar to arrive.
    Press(VK_SPACE);
    EXPECT_EQ(TakeNotes(), Notes{BN_CLICKED});

    EnableWindow(button, false);
    Click(button);
    EXPECT_EQ(TakeNotes(), Notes{});
}

TEST_F(ButtonTest, MarksChangeAsTheirKindSays)
{
    // Kinds without AUTO report the click but leave the mark to their owner, so they stay at 0.
    // The one with three states goes through checked and indeterminate back to 0, and a radio
    // button once chosen stays so.
    struct {
        UINT kind;
        std::vector<LRESULT> checks; // after each of three clicks
    } const cases[] = {
        {BS_CHECKBOX, {0, 0, 0}},    {BS_AUTOCHECKBOX, {1, 0, 1}},    {BS_AUTO3STATE, {1, 2, 0}},
        {BS_RADIOBUTTON, {0, 0, 0}}, {BS_AUTORADIOBUTTON, {1, 1, 1}},
    };
    for (const auto& [kind, checks] : cases) {
        // WS_GROUP makes each button a group of its own.
        const HWND button = Make(WC_BUTTON, kind | WS_GROUP, L"Mark");
        for (LRESULT check : checks) {
            Click(button, 5, 10);
            EXPECT_EQ(Send(button, BM_GETCHECK), check) << "kind " << kind;
        }
        EXPECT_EQ(TakeNotes().size(), 3u);
        DestroyWindow(button);
    }
}

TEST_F(ButtonTest, OneRadioButtonOfAGroupIsChosen)
{
    std::vector<HWND> buttons;
    // WS_GROUP on the first and the fourth starts two groups, 0 to 2 and 3 to 4. Choosing 2
    // therefore clears 1 but leaves 4 alone.
    for (int i = 0; i < 5; ++i) {
        const RECT place{10, 10 + 25 * i, 100, 30 + 25 * i};
        buttons.push_back(Make(WC_BUTTON, BS_AUTORADIOBUTTON | (i == 0 || i == 3 ? WS_GROUP : 0u), L"Choice", place));
    }
    const auto chosen = [&] {
        std::string marks;
        for (HWND button : buttons)
            marks += Send(button, BM_GETCHECK) ? 'x' : '-';
        return marks;
    };
    Click(buttons[1]);
    Click(buttons[4]);
    EXPECT_EQ(chosen(), "-x--x");
    Click(buttons[2]);
    EXPECT_EQ(chosen(), "--x-x");
}

TEST_F(ButtonTest, LetsItsOwnerDraw)
{
    DRAWITEMSTRUCT seen;
    // Set before the button is made, so that its very first painting already reaches the handler.
    on_message = [&](UINT message, WPARAM, LPARAM second) -> LRESULT {
        if (message != WM_DRAWITEM)
            return 0;
        // Copied, because the structure belongs to the sender and is good just for the length of
        // the message.
        seen = *reinterpret_cast<const DRAWITEMSTRUCT*>(second);
        theme::FillArea(seen.hDC, seen.rcItem, RGB(200, 10, 20));
        return 1;
    };
    const HWND button = Make(WC_BUTTON, BS_OWNERDRAW);
    EXPECT_EQ(PixelAt(button, 3, 3), RGB(200, 10, 20));
    EXPECT_EQ(seen.itemState & ODS_SELECTED, 0u);
    PressMouse(button, 5, 5);
    EXPECT_TRUE(seen.itemState & ODS_SELECTED);
    EXPECT_EQ(seen.CtlID, static_cast<UINT>(last_id));
    // The rectangle is in the button's own coordinates: 10 to 160 by 10 to 32 becomes 150 by 22
    // from zero.
    EXPECT_EQ(seen.rcItem, (RECT{0, 0, 150, 22}));
}

TEST_F(ButtonTest, ShowsABitmapAndGivesBackThePreviousOne)
{
    const HWND button = Make(WC_BUTTON, BS_BITMAP, L"", {10, 10, 40, 30});
    const HBITMAP swatch = CreateCompatibleBitmap(nullptr, 30, 20);
    const HDC dc = CreateCompatibleDC();
    SelectObject(dc, swatch);
    theme::FillArea(dc, {0, 0, 30, 20}, RGB(0, 200, 0));
    // A bitmap can be selected into one device context at a time, so this one is let go before the
    // button has to draw it.
    DeleteDC(dc);
    EXPECT_EQ(Send(button, BM_SETIMAGE, IMAGE_BITMAP, swatch), 0);
    EXPECT_EQ(PixelAt(button, 15, 10), RGB(0, 200, 0));
    EXPECT_EQ(Send(button, BM_SETIMAGE, IMAGE_BITMAP, nullptr), reinterpret_cast<LRESULT>(swatch));
    EXPECT_NE(PixelAt(button, 15, 10), RGB(0, 200, 0));
}

// What a group box surrounds may be made before it; it neither hides that nor takes its clicks.
TEST_F(ButtonTest, AGroupBoxLeavesItsContentsAlone)
{
    const HWND inside = Make(WC_BUTTON, BS_DEFPUSHBUTTON, L"", {30, 40, 130, 62});
    // Remembered before the group box exists, to show that its painting does not cover the button.
    const COLORREF face = PixelAt(inside, 10, 5);
    Make(WC_BUTTON, BS_GROUPBOX, L"Passes", {10, 10, 200, 100});
    EXPECT_EQ(PixelAt(inside, 10, 5), face);
    Click(inside);
    EXPECT_EQ(TakeNotes(), Notes{BN_CLICKED});
}

TEST_F(ButtonTest, MayBeDestroyedByWhoeverHearsOfItsClick)
{
    const HWND button = Make(WC_BUTTON, BS_AUTOCHECKBOX, L"Close");
    // The button is destroyed while it is still in the middle of reporting its own click, so it
    // must not rely on its window once the owner has answered.
    on_message = [&](UINT message, WPARAM, LPARAM) -> LRESULT {
        if (message == WM_COMMAND)
            DestroyWindow(button);
        return 0;
    };
    Click(button, 5, 5);
    EXPECT_FALSE(IsWindow(button));
}

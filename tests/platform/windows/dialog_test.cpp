/*
 * Operates dialogs, message boxes and accelerators on a platform without a screen, with simulated
 * keys, clicks and timers. A modal call returns only when its window has ended, so a test first
 * queues what is to happen with WhenIdle or After, and the loop inside the call runs it. Most
 * dialogs use Record as their procedure, which gets the fixture as its creation parameter and
 * notes the commands there. The tests on stray input compare how long a box has stood, in ticks,
 * with the moment of the first input it accepted.
 */
#include "platform/windows/dialog.h"

#include "platform/controls/controls.h"
#include "platform/system/clock.h"
#include "platform/windows/menu.h"
#include "platform/windows/private/backend.h"
#include "platform/windows/testing.h"

#include <algorithm>
#include <functional>
#include <gtest/gtest.h>

namespace {

// The platform comes first among the members because the constructor already creates a window on
// it. The owner spans 100 to 700 from left to right, which the check of the centering uses.
struct DialogTest : testing::Test {
    HeadlessPlatform platform;
    std::vector<int> commands; // what the dialogs got
    HWND owner = nullptr;

    DialogTest()
    {
        RegisterClassExW({.lpszClassName = L"Owner"});
        owner = CreateWindowExW(0, L"Owner", L"", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 100, 100, 600, 400);
    }
};

// WM_INITDIALOG brings the fixture in its last parameter, and it is kept with the window for later
// messages. The pointer is null before that, so it is used only for commands.
LRESULT Record(HWND dialog, UINT message, WPARAM first, LPARAM second)
{
    if (message == WM_INITDIALOG)
        SetWindowLongPtrW(dialog, GWLP_USERDATA, second);
    const auto test = reinterpret_cast<DialogTest*>(GetWindowLongPtrW(dialog, GWLP_USERDATA));
    // The high word is 0 for a click; larger notification codes, such as those of an edit whose
    // text changes, would only clutter the list.
    if (message == WM_COMMAND && HighWord(static_cast<intptr_t>(first)) <= 1) {
        test->commands.push_back(static_cast<int>(LowWord(static_cast<intptr_t>(first))));
        // The number of the button becomes the result of the dialog: 1 for OK, 2 for Cancel.
        if (test->commands.back() == IDOK || test->commands.back() == IDCANCEL)
            EndDialog(dialog, test->commands.back());
        return true;
    }
    return message == WM_INITDIALOG;
}

constexpr DialogId path_offset{20}; // a dialog of the test's resources
// round, bevel and miter are one group of radio buttons in this order, which decides where the
// arrow keys lead.
constexpr int type = 1807, offset = 1599, round = 31, bevel = 32, miter = 33, inset = 1169;

int FocusedItem()
{
    return GetDlgCtrlID(GetFocus());
}

// Each key starts from where the one before has left the focus, so an expected list is a path and
// not a set of separate cases.
std::vector<int> FocusedAfterEach(const std::vector<std::pair<UINT, UINT>>& keys)
{
    std::vector<int> items;
    for (const auto& [key, modifiers] : keys) {
        Press(key, modifiers);
        items.push_back(FocusedItem());
    }
    return items;
}

} // namespace

TEST_F(DialogTest, ModalDialogReturnsItsResultAndGivesTheFocusBack)
{
    const HWND edit = CreateWindowExW(0, WC_EDIT, L"", WS_CHILD | WS_VISIBLE, 0, 0, 50, 20, owner, 5);
    // Was disabled before the dialog came and has to stay so afterwards: the end of a dialog may
    // enable only what the dialog has disabled.
    const HWND disabled = CreateWindowExW(0, L"Owner", L"", WS_POPUP | WS_VISIBLE | WS_DISABLED, 0, 0, 10, 10, owner);
    const HWND tool = CreateWindowExW(0, L"Owner", L"", WS_POPUP | WS_VISIBLE, 0, 0, 10, 10, owner);
    SetFocus(edit);
    // Queued before the modal call below, which would otherwise wait for ever.
    WhenIdle([&] {
        const HWND dialog = GetActiveWindow();
        EXPECT_FALSE(IsWindowEnabled(owner));
        EXPECT_FALSE(IsWindowEnabled(tool));
        const RECT place = GetWindowRect(dialog);
        // The sum of both edges is twice the middle: the owner's is 400, so 800 is expected, with
        // 2 allowed for rounding.
        EXPECT_NEAR(place.left + place.right, 2 * 100 + 600, 2); // in its owner's middle
        WhenIdle([&] { // one in the other: the end of the inner one leaves the outer one modal
            EXPECT_FALSE(IsWindowEnabled(dialog));
            Press(VK_ESCAPE);
        });
        // Escape ends the inner dialog as Cancel, hence 2.
        EXPECT_EQ(DialogBoxParamW(GetProgramModule(), path_offset, dialog, Record, reinterpret_cast<LPARAM>(this)), 2);
        EXPECT_TRUE(IsWindowEnabled(dialog));
        EXPECT_EQ(GetActiveWindow(), dialog);
        EXPECT_FALSE(IsWindowEnabled(owner));
        ClickItem(dialog, IDOK);
    });
    // The last argument names further windows to disable, which is how the tool window gets locked
    // though it isn't the owner.
    EXPECT_EQ(DialogBoxParamW(GetProgramModule(), path_offset, owner, Record, reinterpret_cast<LPARAM>(this),
                              GetTopLevelWindows()),
              1);
    EXPECT_TRUE(IsWindowEnabled(owner));
    EXPECT_TRUE(IsWindowEnabled(tool));
    EXPECT_FALSE(IsWindowEnabled(disabled));
    EXPECT_EQ(GetFocus(), edit);
    // An unknown template gives -1 without a window, so Record doesn't meet the zero passed in
    // place of the fixture.
    EXPECT_EQ(DialogBoxParamW(GetProgramModule(), DialogId{9999}, owner, Record, 0), -1);
}

TEST_F(DialogTest, TheOwnerWaitsForTheLastOneThoughTheOneBelowEndsFirst)
{
    WhenIdle([&] {
        const HWND below = GetActiveWindow();
        WhenIdle([&] {
            // The box below has its result now, but its call can't return before the one on top of
            // it, which runs inside its loop. Until then the owner belongs to the upper box and
            // stays disabled.
            EndDialog(below, IDOK);
            EXPECT_FALSE(IsWindowEnabled(owner));
            Press(VK_ESCAPE);
        });
        MessageBoxW(owner, L"May a phone cut?", L"", MB_YESNO | MB_TASKMODAL);
    });
    MessageBoxW(owner, L"Please wait", L"", MB_OK);
    EXPECT_TRUE(IsWindowEnabled(owner));
}

TEST_F(DialogTest, DialogMayEndWhileItIsSetUp)
{
    // The result is set before the modal loop has begun. It has to be kept, and the loop mustn't
    // wait for an end that has already come.
    const auto end_at_once = [](HWND dialog, UINT message, WPARAM, LPARAM) -> LRESULT {
        return message == WM_INITDIALOG && EndDialog(dialog, 7);
    };
    EXPECT_EQ(DialogBoxIndirectParamW({}, owner, end_at_once, 0), 7);
    EXPECT_TRUE(IsWindowEnabled(owner));
}

TEST_F(DialogTest, KeysWalkThroughTheItems)
{
    const HWND dialog =
        CreateDialogParamW(GetProgramModule(), path_offset, owner, Record, reinterpret_cast<LPARAM>(this));
    // Tab stops once in a group of radio buttons, at the checked one. That is why the path below
    // has bevel but neither round nor miter.
    SendMessageW(GetDlgItem(dialog, bevel), BM_SETCHECK, BST_CHECKED);
    ShowWindow(dialog, SW_SHOW);
    EXPECT_EQ(FocusedItem(), type);
    EXPECT_EQ(FocusedAfterEach({{VK_TAB, 0}, {VK_TAB, 0}, {VK_TAB, 0}, {VK_TAB, 0}, {VK_TAB, 0}, {VK_TAB, 0}}),
              (std::vector{offset, bevel, inset, 2, 1, type}));
    // Going back from the first item leads to the last, then on to the one before it.
    EXPECT_EQ(FocusedAfterEach({{VK_TAB, MOD_SHIFT}, {VK_TAB, MOD_SHIFT}}), (std::vector{1, 2}));

    // Arrows choose among radio buttons and go round.
    SetFocus(GetDlgItem(dialog, bevel));
    // From bevel, Down leads to miter, Right goes round the end to round, and Up goes back over
    // the same edge to miter.
    EXPECT_EQ(FocusedAfterEach({{VK_DOWN, 0}, {VK_RIGHT, 0}, {VK_UP, 0}}), (std::vector{miter, round, miter}));
    // The check mark moves with the focus, and the button left behind loses it.
    EXPECT_EQ(SendMessageW(GetDlgItem(dialog, miter), BM_GETCHECK), BST_CHECKED);
    EXPECT_EQ(SendMessageW(GetDlgItem(dialog, bevel), BM_GETCHECK), BST_UNCHECKED);

    // Alt with the letter marked in its text works an item without the focus being there first.
    Press('I', MOD_ALT);
    EXPECT_EQ(SendMessageW(GetDlgItem(dialog, inset), BM_GETCHECK), BST_CHECKED);

    // What is hidden or disabled is left out.
    EnableWindow(GetDlgItem(dialog, 2), false);
    ShowWindow(GetDlgItem(dialog, 1), SW_HIDE);
    SetFocus(GetDlgItem(dialog, inset));
    // Without 2 and 1 the next stop after inset is the first item again.
    EXPECT_EQ(FocusedAfterEach({{VK_TAB, 0}}), (std::vector{type}));
}

TEST_F(DialogTest, EnterAndEscapePressButtons)
{
    const HWND dialog =
        CreateDialogParamW(GetProgramModule(), path_offset, owner, Record, reinterpret_cast<LPARAM>(this));
    ShowWindow(dialog, SW_SHOW);
    // Setting up and showing the dialog may have left commands that aren't meant here.
    commands.clear();
    SetFocus(GetDlgItem(dialog, offset));
    // In an edit, Enter stands for the default button, 1.
    Press(VK_RETURN);
    SetFocus(GetDlgItem(dialog, 2)); // a focused button is what Enter presses
    RunMessages();
    // Now 2 has the focus and is pressed in place of the default button.
    Press(VK_RETURN);
    SetFocus(GetDlgItem(dialog, offset));
    Press(VK_ESCAPE);
    EnableWindow(GetDlgItem(dialog, 1), false);
    // The default button is disabled and the focus is in an edit, so this Enter adds nothing: the
    // list stays at 1, 2, 2.
    Press(VK_RETURN);
    EXPECT_EQ(commands, (std::vector{1, 2, 2}));

    SetFocus(GetDlgItem(dialog, 2));
    // The second call is the repetition of a key that is still down.
    HoldKey(VK_RETURN);
    HoldKey(VK_RETURN);
    ReleaseKey(VK_RETURN);
    EXPECT_EQ(commands, (std::vector{1, 2, 2, 2})) << "once, however long it is held";
}

TEST_F(DialogTest, ControlsCanKeepKeysForThemselves)
{
    const HWND dialog =
        CreateDialogParamW(GetProgramModule(), path_offset, owner, Record, reinterpret_cast<LPARAM>(this));
    ShowWindow(dialog, SW_SHOW);
    const HWND edit = GetDlgItem(dialog, offset);
    // Both are static because a lambda turned into a window procedure can't capture anything.
    static WNDPROC previous;
    static std::vector<UINT> keys;
    keys.clear();
    previous = reinterpret_cast<WNDPROC>(SetWindowLongPtrW(
        edit, GWLP_WNDPROC,
        reinterpret_cast<intptr_t>(+[](HWND window, UINT message, WPARAM first, LPARAM second) -> LRESULT {
            if (message == WM_GETDLGCODE)
                return CallWindowProcW(previous, window, message, first, second) | DLGC_WANTALLKEYS;
            if (message == WM_KEYDOWN)
                keys.push_back(static_cast<UINT>(first));
            return CallWindowProcW(previous, window, message, first, second);
        })));
    SetFocus(edit);
    Press(VK_TAB);
    Press(VK_RETURN);
    EXPECT_EQ(keys, (std::vector<UINT>{VK_TAB, VK_RETURN}));
    // Tab has gone to the control as a plain key and didn't move the focus.
    EXPECT_EQ(GetFocus(), edit);
    EXPECT_TRUE(commands.empty());
    // Escape still cancels, even from a control that wants all keys.
    Press(VK_ESCAPE);
    EXPECT_EQ(commands, std::vector<int>{IDCANCEL});
    // With zeros the message asks for the next stop after the current one. Nothing has checked
    // bevel in this test, so the group is entered at round.
    PostMessageW(dialog, WM_NEXTDLGCTL, 0, 0);
    RunMessages();
    EXPECT_EQ(FocusedItem(), round);
}

TEST_F(DialogTest, OpenListsAndTextsOfSeveralLinesUseEnterAndEscapeThemselves)
{
    DialogTemplate boxes{L"Boxes", WS_POPUP, 0, 0, 0, 300, 200, true, {}};
    // The first list comes first so that it has the focus when the dialog appears; the keys below
    // go to it without a click.
    boxes.items = {{5, WC_COMBOBOX, L"", UINT{WS_VISIBLE} | WS_TABSTOP | CBS_DROPDOWNLIST, 0, 0, 0, 100, 22},
                   {7, WC_COMBOBOX, L"", UINT{WS_VISIBLE} | WS_TABSTOP | CBS_DROPDOWN, 0, 120, 0, 100, 22},
                   {6, WC_EDIT, L"", UINT{WS_VISIBLE} | WS_TABSTOP | ES_MULTILINE | ES_WANTRETURN, 0, 0, 40, 100, 60},
                   {1, WC_BUTTON, L"OK", UINT{WS_VISIBLE} | WS_TABSTOP | BS_DEFPUSHBUTTON, 0, 0, 120, 50, 20}};
    const HWND dialog = CreateDialogIndirectParamW(boxes, owner, Record, reinterpret_cast<LPARAM>(this));
    const HWND list = GetDlgItem(dialog, 5);
    for (const wchar_t* text : {L"One", L"Two"})
        SendMessageW(list, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(text));
    ShowWindow(dialog, SW_SHOW);
    const auto is_open = [&] { return SendMessageW(list, CB_GETDROPPEDSTATE) != 0; };
    SendMessageW(list, CB_SHOWDROPDOWN, true);
    Press(VK_DOWN);
    // An open list takes Enter as its choice and closes. Had the key reached the dialog, it would
    // count as OK further down.
    Press(VK_RETURN);
    EXPECT_FALSE(is_open());
    SendMessageW(list, CB_SHOWDROPDOWN, true);
    Press(VK_ESCAPE);
    EXPECT_FALSE(is_open());
    const HWND writable = GetDlgItem(dialog, 7);
    // This kind of box has an edit inside it that takes the typing, so Escape comes from a child
    // of the box and must still close the list.
    SetFocus(writable);
    SendMessageW(writable, CB_SHOWDROPDOWN, true);
    Press(VK_ESCAPE);
    EXPECT_FALSE(SendMessageW(writable, CB_GETDROPPEDSTATE));
    EXPECT_EQ(std::count(commands.begin(), commands.end(), IDCANCEL), 0);
    SetFocus(GetDlgItem(dialog, 6));
    Type(L"a\nb");
    // The line end counts as one character: a, the break and b.
    EXPECT_EQ(GetWindowTextW(GetDlgItem(dialog, 6)).size(), 3u);
    EXPECT_EQ(std::count(commands.begin(), commands.end(), IDOK), 0);
    SetFocus(list);
    // The list is closed now, so Enter goes to the default button, exactly once.
    Press(VK_RETURN);
    EXPECT_EQ(std::count(commands.begin(), commands.end(), IDOK), 1);
}

TEST_F(DialogTest, PagesArePartsOfTheDialogRoundThem)
{
    DialogTemplate outer{L"Outer", WS_POPUP, 0, 0, 0, 300, 200, true, {}};
    outer.items = {{11, WC_EDIT, L"", WS_VISIBLE | WS_TABSTOP, 0, 0, 0, 50, 20},
                   {1, WC_BUTTON, L"OK", UINT{WS_VISIBLE} | WS_TABSTOP | BS_DEFPUSHBUTTON, 0, 0, 100, 50, 20}};
    // WS_EX_CONTROLPARENT lets Tab enter the page instead of taking it for a single item.
    DialogTemplate page{L"", UINT{WS_CHILD} | WS_VISIBLE | DS_CONTROL, WS_EX_CONTROLPARENT, 0, 30, 300, 60, true, {}};
    page.items = {{21, WC_EDIT, L"", WS_VISIBLE | WS_TABSTOP, 0, 0, 0, 50, 20},
                  {22, WC_EDIT, L"", WS_VISIBLE | WS_TABSTOP, 0, 60, 0, 50, 20}};
    const HWND dialog = CreateDialogIndirectParamW(outer, owner, Record, reinterpret_cast<LPARAM>(this));
    const HWND inner = CreateDialogIndirectParamW(page, dialog, Record, reinterpret_cast<LPARAM>(this));
    ShowWindow(dialog, SW_SHOW);
    // Starting from 11, the path leaves the outer items after 1, runs through both edits of the
    // page and comes back to 11.
    EXPECT_EQ(FocusedAfterEach({{VK_TAB, 0}, {VK_TAB, 0}, {VK_TAB, 0}, {VK_TAB, 0}}), (std::vector{1, 21, 22, 11}));
    SetFocus(GetDlgItem(inner, 22));
    // The page has no default button of its own, so Enter in it presses the OK of the dialog round
    // it.
    Press(VK_RETURN);
    EXPECT_EQ(commands, (std::vector{1}));
}

// ---- Message boxes ----

TEST_F(DialogTest, MessageBoxAnswersByButtonKeyAndLetter)
{
    // Each case opens a box with the style, lets the action run inside it and expects the answer.
    // Escape means Cancel where there is one, OK where that is the only button, and No for Yes and
    // No. A default button beyond the last one, as MB_DEFBUTTON4 with three buttons, falls back to
    // the first.
    const struct {
        UINT style;
        std::function<void()> action;
        int answer;
    } cases[] = {
        {MB_OK, [] { Press(VK_ESCAPE); }, IDOK},
        {MB_YESNOCANCEL, [] { Press(VK_ESCAPE); }, IDCANCEL},
        {MB_YESNOCANCEL | MB_DEFBUTTON2, [] { Press(VK_RETURN); }, IDNO},
        {MB_YESNOCANCEL | MB_DEFBUTTON4, [] { Press(VK_RETURN); }, IDYES},
        {MB_YESNO, [] { Press('N', MOD_ALT); }, IDNO},
        {MB_YESNO, [] { Press('Y'); }, IDYES},
        {MB_YESNO, [] { Press(VK_ESCAPE); }, IDNO},
        {MB_OKCANCEL, [] { ClickItem(GetActiveWindow(), IDCANCEL); }, IDCANCEL},
        {MB_ABORTRETRYIGNORE,
         [] {
             // None of Abort, Retry and Ignore stands for Cancel, so the box stays. Tab then moves
             // from Abort to Retry, and Space presses it.
             Press(VK_ESCAPE); // no answer
             Press(VK_TAB);
             Press(VK_SPACE);
         },
         IDRETRY},
    };
    for (const auto& [style, action, answer] : cases) {
        WhenIdle(action);
        EXPECT_EQ(MessageBoxW(owner, L"Save changes before closing?", L"Save Changes", style), answer) << style;
    }
    // Sets the answer in advance; nothing is queued to operate this box.
    NextMessageBox(IDNO);
    EXPECT_EQ(MessageBoxW(owner, L"", L"", MB_YESNO), IDNO);
}

namespace {

// Kept outside the tests because the window procedure that calls it can't capture.
std::function<void()> on_key; // of the owner

// Runs it when a modal window has been there for so long.
void After(UINT milliseconds, TIMERPROC act)
{
    // A timer without a window calls its function from whatever message loop is running, here that
    // of the modal box. It repeats until it is killed, so each of the functions below first kills
    // its own.
    SetTimer(nullptr, 0, milliseconds, act);
}

void PressEnter(HWND, UINT, uintptr_t timer, uint32_t)
{
    KillTimer(nullptr, timer);
    Press(VK_RETURN);
}

void ClickOk(HWND, UINT, uintptr_t timer, uint32_t)
{
    KillTimer(nullptr, timer);
    ClickItem(GetActiveWindow(), IDOK);
}

void Close(HWND, UINT, uintptr_t timer, uint32_t)
{
    KillTimer(nullptr, timer);
    // Ends the box directly and not by input, so the time in which input is ignored doesn't matter
    // to it.
    EndDialog(GetActiveWindow(), IDOK);
}

// How long it stands
uint64_t ShowBox(HWND owner, UINT style = MB_OK)
{
    // Timers set just before the call count from nearly the same tick as this start. So a result
    // of 1900 names the tap at 1900 as the one that closed the box.
    const uint64_t start = GetTickCount64();
    MessageBoxW(owner, L"The next color", L"Cut Session", style);
    return GetTickCount64() - start;
}

} // namespace

TEST_F(DialogTest, ThatComesByItselfTakesNothingInTheTimeItTakesToSeeIt)
{
    SetWindowLongPtrW(owner, GWLP_WNDPROC,
                      reinterpret_cast<intptr_t>(+[](HWND window, UINT message, WPARAM first, LPARAM second) {
                          if (message == WM_KEYDOWN)
                              on_key();
                          return DefWindowProcW(window, message, first, second);
                      }));
    // The function runs while the owner handles the key, so a box it opens is an answer to what
    // the user did.
    const auto press_key = [](std::function<void()> then) {
        on_key = std::move(then);
        Press(VK_F1);
    };
    // All times count from this call and not from one another.
    const auto tap = [](std::initializer_list<UINT> times) {
        for (const UINT time : times)
            After(time, PressEnter);
    };

    press_key([&] {
        tap({10});
        // The box answers a key, so even an Enter after 10 ticks is meant for it.
        EXPECT_EQ(ShowBox(owner), 10) << "the user has opened it";
        After(10, ClickOk);
        EXPECT_EQ(ShowBox(owner), 10) << "and this one";
    });
    // Lets the handling of the key finish, so the next box comes without the user's doing.
    RunMessages();
    // The pauses before the later taps are 400, 600 and 800. The tap at 1100 is refused although
    // the box has stood longer than 800 by then: for keys the pause since the last one decides.
    tap({100, 500, 1100, 1900}); // who taps on hasn't looked up
    EXPECT_EQ(ShowBox(owner), 1900);
    RunMessages();
    // A click at 600 is too early and one at 800 is taken, though just 200 after the other: clicks
    // go by how long the box has stood.
    After(600, ClickOk);
    After(800, ClickOk);
    EXPECT_EQ(ShowBox(owner), 800);
    RunMessages();
    // A box with MB_STRANGER asks for a longer pause: 1900 isn't enough, twice, and the 2100
    // before the last tap is.
    tap({1900, 3800, 5900});
    EXPECT_EQ(ShowBox(owner, MB_STRANGER), 5900);
    press_key([&] {
        // After 5000 ticks the key that began it all is too long ago. The second box counts as one
        // that comes by itself, so the click at 10 is ignored and the one at 900 works.
        After(5000, Close); // as at the end of a job
        ShowBox(owner);
        After(10, ClickOk);
        After(900, ClickOk);
        EXPECT_EQ(ShowBox(owner), 900);
    });
}

TEST_F(DialogTest, AKeyThatIsHeldSinceTheWindowBeforePressesNothing)
{
    // Static and without captures, as a timer takes a plain function.
    static const auto repeat = [](HWND, UINT, uintptr_t timer, uint32_t) {
        KillTimer(nullptr, timer);
        // Losing and regaining the activation mustn't make the held key look like a new one.
        for (const auto kind : {InputEvent::Kind::Deactivated, InputEvent::Kind::Activated}) // as desktops tell
            QueueInput({.kind = kind, .window = GetActiveWindow()});
        HoldKey(VK_RETURN);
    };
    // Enter goes down in the owner and opens the box. The repetitions at 30 and 60 belong to that
    // same press, the key comes up at 90, and the new press at 120 is the first that may answer.
    on_key = [&] {
        After(30, repeat);
        After(60, repeat);
        After(90, [](HWND, UINT, uintptr_t timer, uint32_t) {
            KillTimer(nullptr, timer);
            ReleaseKey(VK_RETURN);
        });
        After(120, PressEnter);
        EXPECT_EQ(ShowBox(owner), 120);
    };
    SetWindowLongPtrW(owner, GWLP_WNDPROC,
                      reinterpret_cast<intptr_t>(+[](HWND window, UINT message, WPARAM first, LPARAM second) {
                          if (message == WM_KEYDOWN)
                              on_key();
                          return DefWindowProcW(window, message, first, second);
                      }));
    // The one press that starts it all; this call comes back after the box has closed.
    HoldKey(VK_RETURN);
}

TEST_F(DialogTest, MessageBoxMakesRoomForTheButtonTextsOfTheActivationHook)
{
    // The hook changes the text when the box is activated, at a time when its buttons may already
    // have their places. The box has to measure them again.
    const HHOOK hook = SetWindowsHookExW(WH_CBT, [](int code, WPARAM first, LPARAM) -> LRESULT {
        if (code == HCBT_ACTIVATE)
            SetWindowTextW(GetDlgItem(reinterpret_cast<HWND>(first), IDYES), L"Continue without loading the mat");
        return 0;
    });
    WhenIdle([&] {
        const HWND box = GetActiveWindow(), yes = GetDlgItem(box, IDYES);
        const HDC dc = GetDC(yes);
        // The text must be measured in the font the button uses, or the comparison of widths means
        // nothing.
        SelectObject(dc, GetDefaultFont());
        EXPECT_GT(GetClientRect(yes).right, GetTextExtentPoint32W(dc, GetWindowTextW(yes)).cx);
        ReleaseDC(yes, dc);
        // The wider first button pushes the others to the right, so the box has to grow with them.
        EXPECT_LE(GetWindowRect(GetDlgItem(box, IDCANCEL)).right, GetWindowRect(box).right);
        Click(yes);
    });
    EXPECT_EQ(MessageBoxW(owner, L"Please load the mat.", L"Load Mat", MB_YESNOCANCEL), IDYES);
    // A hook left in place would rename the Yes button of later boxes too.
    UnhookWindowsHookEx(hook);
}

// ---- Accelerators ----

TEST_F(DialogTest, AcceleratorsSendCommandsUnlessTheMenuHasThemDisabled)
{
    static std::vector<WPARAM> received;
    received.clear();
    SetWindowLongPtrW(owner, GWLP_WNDPROC,
                      reinterpret_cast<intptr_t>(+[](HWND window, UINT message, WPARAM first, LPARAM second) {
                          if (message == WM_COMMAND)
                              received.push_back(first);
                          return DefWindowProcW(window, message, first, second);
                      }));
    SetMenu(owner, LoadMenuW(GetProgramModule(), MenuId{10}));
    SetFocus(owner);
    const HACCEL table = LoadAcceleratorsW(GetProgramModule(), AcceleratorsId{11});
    ASSERT_TRUE(table);
    bool handled = false;
    // Presses the key from inside the loop, so its messages come past TranslateAcceleratorW before
    // they are dispatched. The result tells whether any of them was taken as an accelerator.
    const auto press = [&](UINT key, UINT modifiers) {
        handled = false;
        bool done = false;
        WhenIdle([&] {
            Press(key, modifiers);
            done = true;
        });
        RunLoop([&] { return done; },
                [&](MSG& message) {
                    if (TranslateAcceleratorW(owner, table, message))
                        handled = true;
                    else
                        DispatchMessageW(message);
                });
        return handled;
    };
    EXPECT_TRUE(press('N', MOD_CONTROL));
    EXPECT_TRUE(press('N', MOD_CONTROL | MOD_SHIFT));
    EXPECT_TRUE(press(VK_BACK, MOD_ALT));
    // The modifiers must match as well: N and Backspace alone stay ordinary keys.
    EXPECT_FALSE(press('N', 0));
    EXPECT_FALSE(press(VK_BACK, 0));
    EnableMenuItem(GetMenu(owner), 101, false, false);
    // The key still counts as handled while its menu item is disabled, so it doesn't reach the
    // window as typing; what is left out is the command.
    EXPECT_TRUE(press('N', MOD_CONTROL));
    // A 1 in the high word marks a command from an accelerator, with the number of the command
    // below it. Four presses were handled, but the one for the disabled item has sent nothing.
    EXPECT_EQ(received, (std::vector<WPARAM>{0x10000 + 101, 0x10000 + 102, 0x10000 + 106}));
}

/*
 * Drives the window system without a real screen and checks which window is told what, in which
 * order, and what is drawn. A test puts in input through helpers such as Press and Click or
 * directly with QueueInput, lets messages run, and compares the letters that RecordProcedure has
 * added to record. The fixture builds a parent and a child window and empties record once their
 * first messages are through. Time moves by AdvanceClock and Advance, so delays of seconds cost
 * none. Tests that need other behaviour swap the child's window procedure or register a class of
 * their own.
 */
#include "platform/windows/window.h"

#include "platform/system/clock.h"
#include "platform/system/threads.h"
#include "platform/windows/dialog.h"
#include "platform/windows/interruption.h"
#include "platform/windows/private/backend.h"
#include "platform/windows/testing.h"

#include <cairo.h>
#include <csignal>
#include <gtest/gtest.h>

namespace {

// Global because a window procedure is a plain function with no access to the fixture. Both
// windows write to it, so a letter alone doesn't tell which of them was meant.
std::string record; // what the windows of a test were told, a letter each

// Red ground; writes down what it gets.
LRESULT RecordProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam)
{
    switch (message) {
    case WM_PAINT: {
        PAINTSTRUCT paint;
        // BeginPaint also marks the area as drawn. Without it the window would stay invalid and be
        // told to paint again and again.
        const HDC dc = BeginPaint(window, paint);
        const HBRUSH red = CreateSolidBrush(RGB(255, 0, 0));
        FillRect(dc, paint.rcPaint, red);
        DeleteObject(red);
        EndPaint(window, paint);
        record += 'P';
        return 0;
    }
    case WM_TIMER: record += 'T'; return 0;
    // The number picks the letter, so 2 writes c, and it is returned too, so that a sender can
    // check the answer.
    case WM_USER: record += static_cast<char>('a' + wParam); return static_cast<LRESULT>(wParam);
    case WM_LBUTTONDOWN:
        record += 'D';
        // Lets a test see from GetFocus which window got the press.
        SetFocus(window);
        return 0;
    case WM_LBUTTONDBLCLK: record += '2'; return 0;
    case WM_LBUTTONUP: record += 'U'; return 0;
    case WM_MOUSELEAVE: record += 'L'; return 0;
    case WM_HOTKEY: record += 'H'; return 0;
    case WM_KEYDOWN: record += 'K'; return 0;
    case WM_CHAR: record += static_cast<char>(wParam); return 0;
    default: return DefWindowProcW(window, message, wParam, lParam);
    }
}

// The parent covers 100,100 to 400,300 on the screen. The child lies at 50,40 in it and is 80 by
// 60, so on the screen it covers 150,140 to 230,200. Many expected numbers below follow from
// these.
class Windows : public testing::Test {
protected:
    Windows()
    {
        record.clear();
        // Without CS_DBLCLKS the second press of a double click would come as an ordinary one, D
        // instead of 2.
        RegisterClassExW({.style = CS_DBLCLKS, .lpfnWndProc = RecordProcedure, .lpszClassName = L"Record"});
        // Written in small letters on purpose of the lookup: class names are found whatever their
        // case.
        top = CreateWindowExW(0, L"record", L"top", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 100, 100, 300, 200);
        child = CreateWindowExW(0, L"Record", L"", WS_CHILD | WS_VISIBLE, 50, 40, 80, 60, top, 7);
        // Takes the first painting out of the way, so that a test's record begins with what the
        // test itself does.
        RunMessages();
        record.clear();
    }

    // A member, so it is ready before the constructor's body makes windows.
    HeadlessPlatform platform;
    HWND top, child;
};

// Handles at most this many messages instead of emptying the queue, which shows what comes first
// while more is waiting. Returns the whole record, including letters written before the call.
std::string Fetch(int count)
{
    MSG message;
    for (int i = 0; i < count && GetMessageW(message); ++i) {
        TranslateMessage(message);
        DispatchMessageW(message);
    }
    return record;
}

TEST_F(Windows, TakeNeitherEnterNorAClickThatWasMeantForTheDialogBefore)
{
    SetFocus(child);
    RunMessages();
    // Empties the record before the clock moves, so the result holds what this one press brought.
    const auto press_after = [](uint32_t milliseconds) {
        record.clear();
        AdvanceClock(milliseconds);
        Press(VK_RETURN);
        return record;
    };
    EXPECT_EQ(press_after(0), "K\r");
    {
        const ModalRun dialog({top});
    }
    RunMessages();
    // After the dialog's end the presses come at 100, 700 and 1700 ms. The second is refused
    // although 700 ms have passed, because it follows the first by 600 and counts as the same key
    // held down. The third comes after a gap of 1000 and gets through.
    EXPECT_EQ(press_after(100), "");
    EXPECT_EQ(press_after(600), "") << "while it is held";
    EXPECT_EQ(press_after(1000), "K\r");

    {
        const ModalRun dialog({top});
    }
    Type(L"a"); // who goes on working means what they see
    EXPECT_EQ(press_after(0), "K\r");

    PressMouse(child, 5, 5);
    {
        const ModalRun dialog({top});
        // Queued while the dialog is there but not handled until it has gone, so it must not reach
        // the window either.
        QueueInput({.kind = InputEvent::Kind::KeyDown, .window = top, .key = VK_RETURN, .text = L"\r"});
    }
    record.clear();
    RunMessages();
    PressMouse(child, 5, 5); // the second half of a double click
    EXPECT_EQ(record, "");
    // A press in another place can't be the rest of that double click, so it counts at once.
    PressMouse(child, 50, 5);
    EXPECT_EQ(record, "D");
}

TEST_F(Windows, GetNoMoreOfAHeldKeyThanTheyCanFollow)
{
    const auto press = [](UINT key, const wchar_t* text) {
        QueueInput({.kind = InputEvent::Kind::KeyDown, .key = key, .text = text});
    };
    SetFocus(child);
    for (int i = 0; i < 20; i++)
        press(VK_RIGHT, L"");
    press(VK_OEM_OTHER, L"(");
    press(VK_OEM_OTHER, L")"); // another key, before the first is up
    QueueInput({.kind = InputEvent::Kind::KeyUp, .key = VK_RIGHT});
    RunMessages();
    // The twenty presses of the arrow key become a single K. The two others share a key code but
    // differ in text, so both are kept, each as a K with its character.
    EXPECT_EQ(record, "KK(K)");
}

TEST_F(Windows, KnowWhenInputCameThoughTheServersClockStartsAgain)
{
    const uint64_t start = GetTickCount64();
    // The first call ties the server's time to the clock. The server's 32-bit count then has 100
    // ms left before it starts at 0 again, so 200 means 100 + 200 = 300 ms later, although the
    // number is smaller.
    EXPECT_EQ(ServerTimeToClock(UINT32_MAX - 99), start);
    AdvanceClock(500);
    EXPECT_EQ(ServerTimeToClock(200), start + 300);
}

TEST_F(Windows, GetWhatWasDoneBeforeAModalOneWasSeenWhenThatHasGone)
{
    const HWND modal = CreateWindowExW(0, L"Record", L"", WS_POPUP | WS_VISIBLE, 500, 100, 50, 50);
    RunMessages();
    record.clear();
    const auto use_mouse = [&](InputEvent::Kind kind) {
        QueueInput({.kind = kind, .window = top, .point = {160, 150}, .button = 1});
    };
    // Still in the queue when the modal state begins, so it has to wait until that is over.
    use_mouse(InputEvent::Kind::MouseDown);
    AdvanceClock(1);
    {
        const Interruption work(nullptr);
        const ModalRun others_wait({top});
        use_mouse(InputEvent::Kind::MouseUp);
        AdvanceClock(600);
        Type(L"a");
        Press(VK_ESCAPE);
        Click(modal, 5, 5);
        // Escape and the click on the modal window are its own and arrive at once. The press and
        // release for top and the typed letter are held back.
        EXPECT_EQ(record, "K\033DU");
        AdvanceClock(100);
        Click(child, 5, 5); // too late to be meant for it
        record.clear();
    }
    RunMessages();
    // What was held back comes in its old order. The click on the child, made 700 ms after the
    // modal state began, is dropped.
    EXPECT_EQ(record, "DUKa");
}

TEST_F(Windows, ThatStayBusyAreWaitedForFiveSecondsHoweverOftenTheProgramIsToldToEnd)
{
    // Answers 0 to WM_QUERYENDSESSION, which on Windows means that the window isn't ready to end.
    const auto never_ready = [](HWND, UINT message, WPARAM, LPARAM) -> LRESULT { return message == WM_ENDSESSION; };
    RegisterClassExW({.lpfnWndProc = never_ready, .lpszClassName = L"Busy"});
    CreateWindowExW(0, L"Busy", L"", WS_OVERLAPPEDWINDOW, 0, 0, 10, 10);
    const auto tell_each_second = [](int seconds) {
        for (int i = 0; i < seconds; i++) {
            QueueInput({.kind = InputEvent::Kind::EndOfSession});
            RunMessages();
            AdvanceClock(1000);
        }
        RunMessages();
    };
    tell_each_second(4);
    // The program lives through four seconds and ends within the next two. If each request started
    // the wait anew, one second at most would have passed since the last. EXPECT_EXIT runs this in
    // a child process, so the test program itself survives.
    EXPECT_EXIT(tell_each_second(2), testing::KilledBySignal(SIGTERM), "");
}

TEST_F(Windows, MessagesComeInTheirOrder)
{
    SetTimer(top, 1, 1);
    AdvanceClock(5);
    InvalidateRect(child);
    InputEvent press{.kind = InputEvent::Kind::MouseDown, .window = top, .point = {160, 150}, .button = 1};
    QueueInput(press);
    PostMessageW(top, WM_USER, 0);
    PostMessageW(top, WM_USER, 1);
    EXPECT_EQ(SendMessageW(top, WM_USER, 2), 2);
    // The sent message is handled before SendMessageW returns, so c comes first. Then come posted
    // messages, input, painting and timers, although the timer was due and the child invalid
    // before anything was posted.
    EXPECT_EQ(Fetch(5), "cabDPT");

    record.clear();
    PostMessageW(top, WM_USER, 3);
    PostQuitMessage(5);
    MSG message;
    while (GetMessageW(message))
        DispatchMessageW(message);
    // What was posted before the quit message is still delivered. GetMessageW then returns false
    // and leaves the exit code in wParam.
    EXPECT_EQ(record, "d");
    EXPECT_EQ(message.wParam, 5u);
}

TEST_F(Windows, PaintingAndTimersComeThroughWhenTheMouseNeverRests)
{
    SetTimer(top, 1, 10);
    InvalidateRect(child);
    for (int i = 0; i < 4; ++i) // two kinds in turn: moves alone would become one
        for (const auto kind : {InputEvent::Kind::MouseDown, InputEvent::Kind::MouseUp})
            QueueInput({.kind = kind, .window = top, .point = {160, 150}, .button = 1});
    AdvanceClock(100);
    // Eight mouse events are waiting, yet among the first five messages are one painting and one
    // timer. The second press in the same place counts as a double click.
    EXPECT_EQ(Fetch(5), "PDTU2");
}

TEST_F(Windows, MouseGoesToTheWindowUnderItAndDoubleClicksCount)
{
    Click(child, 5, 5);
    EXPECT_EQ(record, "DU");
    EXPECT_EQ(GetFocus(), child);
    record.clear();
    DoubleClick(child, 5, 5);
    // The single click just before doesn't count as a first half: the sequence starts with D
    // again.
    EXPECT_EQ(record, "DU2U");

    record.clear();
    EnableWindow(child, false);
    Click(child, 5, 5); // its parent's then
    EXPECT_EQ(record, "DU");
    EXPECT_EQ(GetFocus(), top);
}

TEST_F(Windows, WhatLiesInADisabledWindowIsDrawnAnew)
{
    CreateWindowExW(0, L"Record", L"", WS_CHILD | WS_VISIBLE, 0, 0, 9, 9, child);
    for (const bool enabled : {false, true}) {
        // Removes the painting still due from before, so that the P comes from the change alone.
        RunMessages();
        record.clear();
        EnableWindow(child, enabled);
        RunMessages();
        EXPECT_EQ(record, "P") << enabled;
    }
}

TEST_F(Windows, AFingerIsAMouseToWindowsThatDontTakeIt)
{
    TouchScreen(child, TouchPhase::Begin, 7, 5, 5);
    TouchScreen(child, TouchPhase::Begin, 8, 9, 9); // one hand has one mouse
    TouchScreen(child, TouchPhase::End, 8, 9, 9);
    TouchScreen(child, TouchPhase::End, 7, 5, 5);
    EXPECT_EQ(record, "DU");
    EXPECT_EQ(GetFocus(), child);

    // Static, because a lambda used as a window procedure can't capture anything.
    static std::string touched;
    const auto take = [](HWND window, UINT message, WPARAM wParam, LPARAM lParam) -> LRESULT {
        if (message == WM_TOUCH) {
            const Touch& touch = *reinterpret_cast<const Touch*>(lParam);
            // The phase is an index into the letters: begin 0, move 1, end 2, cancel 3. So finger
            // 1 moving to -30 writes 1m-30.
            touched += std::to_string(touch.finger) + "bmec"[wParam] + std::to_string(touch.point.x) + ' ';
            // A result other than 0 says that the touch was taken, so no mouse messages are made
            // from it.
            return 1;
        }
        if (message == WM_PINCH)
            touched += "pinch" + std::to_string(reinterpret_cast<const Pinch*>(lParam)->center.x) + ' ';
        return DefWindowProcW(window, message, wParam, lParam);
    };
    SetWindowLongPtrW(child, GWLP_WNDPROC, reinterpret_cast<intptr_t>(WNDPROC{take}));
    record.clear();
    TouchScreen(child, TouchPhase::Begin, 1, 5, 5);
    TouchScreen(child, TouchPhase::Begin, 2, 9, 9);
    TouchScreen(child, TouchPhase::Move, 1, -30, 5); // its window's to the end
    TouchScreen(child, TouchPhase::End, 1, -30, 5);
    TouchScreen(child, TouchPhase::Cancel, 2, 9, 9);
    PinchTouchpad(child, TouchPhase::Begin, {{6, 6}});
    EXPECT_EQ(touched, "1b5 2b9 1m-30 1e-30 2c9 pinch6 ");
    EXPECT_EQ(record, "");
}

TEST_F(Windows, CaptureSendsMovesOutsideInTheWindowsOwnCoordinates)
{
    static POINT last;
    const auto follow = [](HWND window, UINT message, WPARAM wParam, LPARAM lParam) -> LRESULT {
        if (message == WM_LBUTTONDOWN)
            SetCapture(window);
        if (message == WM_LBUTTONUP)
            ReleaseCapture();
        if (message == WM_MOUSEMOVE) {
            // The two halves hold 16 bits each and must be read with their sign: -30 would
            // otherwise become 65506.
            last = {SignedLowWord(lParam), SignedHighWord(lParam)};
            EXPECT_EQ(ScreenToClient(window, GetCursorPos()), last);
        }
        return DefWindowProcW(window, message, wParam, lParam);
    };
    SetWindowLongPtrW(child, GWLP_WNDPROC, reinterpret_cast<intptr_t>(WNDPROC{follow}));
    Drag(child, {10, 10}, {-30, -20});
    EXPECT_EQ(last, (POINT{-30, -20}));
    EXPECT_EQ(GetCapture(), nullptr);
}

TEST_F(Windows, MouseLeaveComesOnceAndOnlyWhenAsked)
{
    MoveMouse(child, 5, 5);
    TrackMouseEvent(child);
    MoveMouse(child, 6, 6);
    EXPECT_EQ(record, "");
    MoveMouse(top, 5, 5);
    // Entering and leaving again brings no second L, as one request is good for one leave.
    MoveMouse(child, 5, 5);
    MoveMouse(top, 5, 5);
    EXPECT_EQ(record, "L");
}

TEST_F(Windows, KeysWriteToTheFocusAndHotKeysComeFirst)
{
    SetFocus(child);
    Type(L"q");
    EXPECT_EQ(record, "Kq");
    record.clear();
    RegisterHotKey(top, 3, MOD_CONTROL, VK_LEFT);
    Press(VK_LEFT, MOD_CONTROL);
    Press(VK_LEFT);
    // The hot key goes to top although the child has the focus, and it brings no K. The arrow
    // without Ctrl is an ordinary key.
    EXPECT_EQ(record, "HK");
}

TEST_F(Windows, DrawingOutsideAPaintMessageStaysInsideTheWindowAndShowsAtOnce)
{
    RECT shown;
    GetHeadlessScreen().on_present = [&](HWND, const RECT& part) { shown = part; };
    const HBRUSH green = CreateSolidBrush(RGB(0, 255, 0));
    HDC dc = GetDC(child);
    FillRect(dc, {-1000, -1000, 1000, 1000}, green);
    ReleaseDC(child, dc);
    // The huge rectangle is cut to the child, given in the parent's coordinates: 50 + 80 = 130 and
    // 40 + 60 = 100.
    EXPECT_EQ(shown, (RECT{50, 40, 130, 100}));
    EXPECT_EQ(PixelAt(child, 0, 0), RGB(0, 255, 0));
    EXPECT_EQ(PixelAt(child, -1, 0), RGB(255, 0, 0));

    dc = GetDC(top); // spares its child
    FillRect(dc, {0, 0, 1000, 1000}, static_cast<HBRUSH>(GetStockObject(BLACK_BRUSH)));
    ReleaseDC(top, dc);
    EXPECT_EQ(PixelAt(child, 0, 0), RGB(0, 255, 0));
    EXPECT_EQ(PixelAt(top, 0, 0), RGB(0, 0, 0));
    // The handler refers to a local variable, so it has to be taken away before the test returns.
    GetHeadlessScreen().on_present = nullptr;
}

TEST_F(Windows, OnlyWhatWasInvalidatedIsDrawn)
{
    const RECT caret{4, 4, 5, 16};
    RECT shown;
    GetHeadlessScreen().on_present = [&](HWND, const RECT& part) { shown = part; };
    InvalidateRect(child, &caret);
    RunMessages();
    EXPECT_EQ(record, "P");
    // The caret's rectangle moved by the child's place: 4 + 50 = 54 and 4 + 40 = 44.
    EXPECT_EQ(shown, (RECT{54, 44, 55, 56}));
    GetHeadlessScreen().on_present = nullptr;
}

TEST_F(Windows, AWindowThatOpensWhileAnotherOnePaintsIsSeen)
{
    static bool seen;
    seen = false;
    const auto complain = [](HWND window, UINT message, WPARAM wParam, LPARAM lParam) -> LRESULT {
        if (message != WM_PAINT)
            return DefWindowProcW(window, message, wParam, lParam);
        // Has to come before the inner RunMessages. The child would otherwise still be invalid
        // there, be told to paint again, and open one box inside another without end.
        ValidateRect(window);
        const HWND box = CreateWindowExW(0, L"Record", L"", WS_POPUP | WS_VISIBLE, 0, 0, 50, 50);
        GetHeadlessScreen().on_present = [=](HWND shown, const RECT&) { seen |= shown == box; };
        RunMessages(); // as a modal loop
        GetHeadlessScreen().on_present = nullptr;
        DestroyWindow(box);
        return 0;
    };
    SetWindowLongPtrW(child, GWLP_WNDPROC, reinterpret_cast<intptr_t>(WNDPROC{complain}));
    InvalidateRect(child);
    RunMessages();
    EXPECT_TRUE(seen);
}

TEST_F(Windows, OtherThreadsCallAndTheWaitingThreadServesThem)
{
    LRESULT answer = 0;
    Thread worker;
    ASSERT_TRUE(worker.Start([&] {
        SetWindowTextW(top, L"busy");
        answer = SendMessageW(top, WM_USER, 4);
        const HDC dc = GetDC(child);
        FillRect(dc, {0, 0, 10, 10}, static_cast<HBRUSH>(GetStockObject(WHITE_BRUSH)));
        ReleaseDC(child, dc);
        PostMessageW(top, WM_USER, 5);
    }));
    // Waiting has to serve the other thread's calls: the worker can't end before SendMessageW has
    // its answer, and that comes from this thread.
    worker.Wait();
    EXPECT_EQ(answer, 4);
    EXPECT_EQ(GetWindowTextW(top), L"busy");
    EXPECT_EQ(record, "e");
    // PixelAt lets waiting messages run before it reads, which is why the posted f appears after
    // it.
    EXPECT_EQ(PixelAt(child, 5, 5), RGB(255, 255, 255));
    EXPECT_EQ(record, "ef");
}

TEST_F(Windows, AnotherThreadEndsAModalLoopThatWaits)
{
    bool ended = false;
    Thread worker;
    ASSERT_TRUE(worker.Start([&] {
        RunOnUserInterface([&] {
            ended = true;
            PostMessageW(top, WM_USER);
        });
    }));
    RunLoop([&] { return ended; }, [](MSG& message) { DispatchMessageW(message); });
    EXPECT_TRUE(ended);
    // The loop looks at its condition before it takes another message, so what was posted together
    // with the end is left for the caller.
    EXPECT_EQ(record, "") << "the next message waits for the loop around it";
    RunMessages();
    EXPECT_EQ(record, "a");
}

TEST_F(Windows, AWindowPrintsItselfWithWhatLiesOnIt)
{
    CreateWindowExW(0, L"Record", L"", WS_POPUP | WS_VISIBLE, 120, 110, 10, 10, top);
    const HDC white = GetDC(child);
    FillRect(white, {0, 0, 10, 10}, static_cast<HBRUSH>(GetStockObject(WHITE_BRUSH)));
    ReleaseDC(child, white);
    const HDC memory = CreateCompatibleDC();
    void* pixels;
    const HBITMAP bitmap = CreateDIBSection(300, 200, &pixels);
    SelectObject(memory, bitmap);
    // The white patch must appear in the print although the child's procedure would paint red, so
    // the print has to show what was last drawn there.
    SendMessageW(top, WM_PRINT, reinterpret_cast<WPARAM>(memory), PRF_CLIENT | PRF_CHILDREN | PRF_OWNED);
    GdiFlush(bitmap, true);
    // Rows of 300 pixels with red in the highest of the three colour bytes, the reverse of RGB().
    // The mask drops the fourth byte.
    const auto at = [&](int x, int y) { return static_cast<uint32_t*>(pixels)[y * 300 + x] & 0xFFFFFF; };
    EXPECT_EQ(at(0, 0), 0xFF0000u);
    EXPECT_EQ(at(50, 40), 0xFFFFFFu);
    EXPECT_EQ(at(25, 15), 0xFF0000u);
    // The bitmap is still selected into the context, so the context goes first.
    DeleteDC(memory);
    DeleteObject(bitmap);
}

TEST_F(Windows, ATransparentWindowLiesOnItsParentsGround)
{
    SetWindowLongPtrW(child, GWL_EXSTYLE, WS_EX_TRANSPARENT);
    SetWindowLongPtrW(
        child, GWLP_WNDPROC,
        reinterpret_cast<intptr_t>(WNDPROC{[](HWND window, UINT message, WPARAM wParam, LPARAM lParam) -> LRESULT {
            if (message != WM_PAINT)
                return DefWindowProcW(window, message, wParam, lParam);
            PAINTSTRUCT paint;
            FillRect(BeginPaint(window, paint), {0, 0, 5, 5}, static_cast<HBRUSH>(GetStockObject(WHITE_BRUSH)));
            EndPaint(window, paint);
            return 0;
        }}));
    const HDC dc = GetDC(child);
    FillRect(dc, {0, 0, 80, 60}, static_cast<HBRUSH>(GetStockObject(BLACK_BRUSH)));
    ReleaseDC(child, dc);
    InvalidateRect(child);
    EXPECT_EQ(PixelAt(child, 2, 2), RGB(255, 255, 255));
    // Black covered the whole child before, and its procedure paints just the corner. The red
    // shows that the parent's ground is laid under a transparent window before it paints.
    EXPECT_EQ(PixelAt(child, 20, 20), RGB(255, 0, 0));
}

TEST_F(Windows, AWindowPutAsideLivesOnAndComesBackAsAChild)
{
    SetWindowLongPtrW(child, GWLP_USERDATA, 42);
    SetParent(child, HWND_MESSAGE);
    EXPECT_FALSE(IsWindowVisible(child));
    EXPECT_EQ(GetDlgItem(top, 7), nullptr);
    // There is nothing to draw on while the window is put aside, and the call has to cope with
    // that.
    UpdateWindow(child);

    const HWND other = CreateWindowExW(0, L"Record", L"", WS_POPUP, 0, 0, 100, 100);
    SetParent(other, HWND_MESSAGE);
    SetParent(other, top);
    SetWindowPos(other, nullptr, 20, 10, 30, 30, SWP_NOZORDER | SWP_SHOWWINDOW);
    // As a child its place counts from the parent's corner: 100 + 20 = 120 and 100 + 10 = 110.
    EXPECT_EQ(GetWindowRect(other), (RECT{120, 110, 150, 140}));
    EXPECT_TRUE(IsWindowVisible(other));

    SetParent(child, top);
    EXPECT_EQ(GetDlgItem(top, 7), child);
    EXPECT_EQ(GetWindowLongPtrW(child, GWLP_USERDATA), 42);
}

TEST_F(Windows, HandlesOfWindowsThatAreGoneAreHarmless)
{
    PostMessageW(child, WM_USER, 1);
    DestroyWindow(top);
    RunMessages();
    // The message posted to the child goes with it, for destroying the parent destroys the child
    // too.
    EXPECT_EQ(record, "");
    EXPECT_FALSE(IsWindow(child));
    EXPECT_EQ(SetWindowLongPtrW(child, GWLP_USERDATA, 1), 0);
    EXPECT_EQ(GetClientRect(child), RECT{});
    EXPECT_FALSE(PostMessageW(child, WM_USER));
}

TEST_F(Windows, AWindowMayEndItsParentWhileItEnds)
{
    static HWND late; // made when its parent has lost all others
    const auto end_parent = [](HWND window, UINT message, WPARAM wParam, LPARAM lParam) -> LRESULT {
        // Ending the parent ends its children, so this comes back to the window that is already
        // being destroyed.
        if (message == WM_DESTROY)
            DestroyWindow(GetParent(window));
        if (message == WM_NCDESTROY)
            late = CreateWindowExW(0, L"Record", L"", WS_CHILD | WS_VISIBLE, 0, 0, 9, 9, window);
        return DefWindowProcW(window, message, wParam, lParam);
    };
    SetWindowLongPtrW(child, GWLP_WNDPROC, reinterpret_cast<intptr_t>(WNDPROC{end_parent}));
    EXPECT_TRUE(DestroyWindow(child));
    for (HWND window : {top, child, late})
        EXPECT_FALSE(IsWindow(window));
}

TEST_F(Windows, EdgesLieInsideTheWindowsRectangle)
{
    const HWND box = CreateWindowExW(WS_EX_CLIENTEDGE, L"Record", L"", WS_CHILD | WS_BORDER, 10, 10, 90, 24, top);
    // Both edges together take 2 on each side: 90 - 4 = 86 and 24 - 4 = 20. The client area then
    // begins at 100 + 10 + 2 = 112.
    EXPECT_EQ(GetClientRect(box), (RECT{0, 0, 86, 20}));
    EXPECT_EQ(ClientToScreen(box, POINT{}), (POINT{112, 112}));
}

TEST_F(Windows, TheOwnerIsActiveAgainWithItsFocusWhenAModalWindowEnds)
{
    SetFocus(child);
    const HWND dialog = CreateWindowExW(0, L"Record", L"", WS_POPUP | WS_CAPTION | WS_VISIBLE, 0, 0, 50, 50, top);
    EnableWindow(top, false);
    EXPECT_EQ(GetActiveWindow(), dialog);
    Click(child, 5, 5);
    // The P is the dialog's first painting. The click on the child brings nothing, as its parent
    // is disabled.
    EXPECT_EQ(record, "P");
    // The owner is enabled before the dialog goes, since a disabled window can't become active in
    // its place.
    EnableWindow(top, true);
    DestroyWindow(dialog);
    EXPECT_EQ(GetActiveWindow(), top);
    EXPECT_EQ(GetFocus(), child);
}

TEST_F(Windows, KeysThatTheDesktopStillGivesToTheOwnerAreTheModalWindows)
{
    const HWND dialog = CreateWindowExW(0, L"Record", L"", WS_POPUP | WS_CAPTION | WS_VISIBLE, 0, 0, 50, 50, top);
    EnableWindow(top, false);
    RunMessages();
    record.clear();
    QueueInput({.kind = InputEvent::Kind::KeyDown, .window = top, .key = 'A', .text = L"a"});
    RunMessages();
    EXPECT_EQ(record, "Ka");
    EXPECT_EQ(GetActiveWindow(), dialog);
}

TEST_F(Windows, MaximisingKeepsTheNormalPlace)
{
    ShowWindow(top, SW_MAXIMIZE);
    RunMessages();
    EXPECT_TRUE(IsZoomed(top));
    EXPECT_EQ(GetWindowRect(top), (RECT{0, 30, 1920, 1080}));
    WINDOWPLACEMENT placement;
    ASSERT_TRUE(GetWindowPlacement(top, placement));
    EXPECT_EQ(placement.showCmd, SW_MAXIMIZE);
    // The normal place is kept as edges, not as a size: 100 + 300 = 400 and 100 + 200 = 300.
    EXPECT_EQ(placement.rcNormalPosition, (RECT{100, 100, 400, 300}));
    ShowWindow(top, SW_RESTORE);
    EXPECT_EQ(GetWindowRect(top), (RECT{100, 100, 400, 300}));
}

TEST_F(Windows, AHookSeesAWindowBeforeItIsActive)
{
    static HWND seen;
    seen = nullptr;
    const HHOOK hook = SetWindowsHookExW(WH_CBT, [](int code, WPARAM wParam, LPARAM) -> LRESULT {
        if (code == HCBT_ACTIVATE)
            seen = reinterpret_cast<HWND>(wParam);
        return 0;
    });
    const HWND box = CreateWindowExW(0, L"Record", L"", WS_POPUP | WS_CAPTION | WS_VISIBLE, 0, 0, 50, 50, top);
    EXPECT_EQ(seen, box);
    // Left in place, the hook would go on seeing windows that are made later.
    UnhookWindowsHookEx(hook);
}

TEST_F(Windows, AMenuTakesPressesOutsideAndKeysStayWithTheFocus)
{
    SetFocus(child);
    const HWND menu = CreateWindowExW(WS_EX_NOACTIVATE, L"Record", L"", WS_POPUP | WS_VISIBLE, 500, 500, 50, 50, top);
    RunMessages();
    record.clear();
    EXPECT_EQ(GetActiveWindow(), top);
    EXPECT_EQ(GetFocus(), child);
    SetCapture(menu);
    Press(VK_DOWN);
    PressMouse(top, 5, 5);
    // The key goes to the child, which has the focus, while the press over top goes to the menu,
    // which has the capture.
    EXPECT_EQ(record, "KD");
    CreateWindowExW(0, L"Record", L"", WS_POPUP | WS_CAPTION | WS_VISIBLE, 0, 0, 50, 50, top);
    EXPECT_EQ(GetCapture(), nullptr); // which ends the menu
}

TEST_F(Windows, HooksSeeFetchedMessagesAndMayBlankThem)
{
    static HHOOK hook;
    hook = SetWindowsHookExW(WH_GETMESSAGE, [](int code, WPARAM wParam, LPARAM lParam) {
        MSG& message = *reinterpret_cast<MSG*>(lParam);
        // An empty message has no window and means nothing, so dispatching it does no harm and the
        // key is lost.
        if (message.message == WM_KEYDOWN)
            message = {};
        return CallNextHookEx(hook, code, wParam, lParam);
    });
    Press(VK_F1);
    EXPECT_EQ(record, "");
    EXPECT_TRUE(UnhookWindowsHookEx(hook));
    Press(VK_F1);
    EXPECT_EQ(record, "K");
}

TEST_F(Windows, TimersRunWithoutWaitingForRealTime)
{
    SetTimer(top, 9, 20);
    Advance(100);
    // A timer of 20 ms comes due five times in 100 ms.
    EXPECT_EQ(record, "TTTTT");
    KillTimer(top, 9);
    Advance(100);
    EXPECT_EQ(record, "TTTTT");
}

TEST(Window, IsFinerOnAFinerScreen)
{
    // Set before the platform is made, which is why this test doesn't use the fixture. The inner
    // block ends the platform before the screen is changed back.
    SetScreen({800, 600}, 2);
    {
        HeadlessPlatform platform;
        RegisterClassExW({.hbrBackground = static_cast<HBRUSH>(GetStockObject(BLACK_BRUSH)), .lpszClassName = L"Fine"});
        const HWND window = CreateWindowExW(0, L"Fine", L"", WS_POPUP | WS_VISIBLE, 0, 0, 100, 50);
        cairo_surface_t* picture = Picture(window);
        EXPECT_EQ(cairo_image_surface_get_width(picture), 200);
        const HDC dc = GetDC(window);
        // A buffer for the window is as fine as the window.
        const HDC memory = CreateCompatibleDC(dc);
        const HBITMAP buffer = CreateCompatibleBitmap(dc, 10, 10);
        SelectObject(memory, buffer);
        cairo_t* cairo = DcCairo(memory);
        cairo_set_source_rgb(cairo, 1, 1, 1);
        // At two pixels to the unit this strip is exactly one pixel wide, from 5 to 6. Copied to
        // 20 it lands on pixel 40 + 5 = 45, with black on both sides. A coarser buffer would smear
        // it over 44 and 45.
        cairo_rectangle(cairo, 2.5, 0, 0.5, 10);
        cairo_fill(cairo);
        BitBlt(dc, 20, 20, 10, 10, memory, 0, 0);
        ReleaseDC(window, dc);
        // Row 41 lies inside the copied area, which covers rows 40 to 59. A pixel takes four
        // bytes.
        const unsigned char* row = cairo_image_surface_get_data(picture) + 41 * cairo_image_surface_get_stride(picture);
        EXPECT_EQ(row[4 * 44], 0);
        EXPECT_EQ(row[4 * 45], 255);
        EXPECT_EQ(row[4 * 46], 0);
        DeleteDC(memory);
        DeleteObject(buffer);
    }
    // Other tests count on this size, such as the one that maximises a window.
    SetScreen({1920, 1080});
}

} // namespace

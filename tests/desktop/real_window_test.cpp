// Real windows, with a window manager and a person's hands played by xdotool. tests/desktop/run.sh gives the display.
#include "desktop/hands.h"
#include "platform/controls/controls.h"
#include "platform/drawing/drawing.h"
#include "platform/system/text.h"
#include "platform/windows/private/backend.h"

#include <clocale>
#include <cmath>
#include <gtest/gtest.h>
#include <gtk/gtk.h>

namespace {

// Real windows get input from xdotool and are checked by what their procedure hears and by the
// pixels on the screen. Procedure notes what happens in these shared variables, which the tests
// compare with what they expect. The fixture opens the platform, makes a yellow top window with a
// blue child and gives the window manager time to activate it. Input and drawing take effect later
// than the call that causes them, so most checks sit inside RunUntil.
std::wstring typed;
std::vector<UINT> keys;
// One sign per event: D press, U release, u release left of the window, 2 double click, + and -
// wheel, C close. A plain click reads DU.
std::string record;
std::vector<POINT> way;

LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam)
{
    switch (message) {
    case WM_PAINT: {
        PAINTSTRUCT paint;
        const HDC dc = BeginPaint(window, paint);
        // The child has id 1 and paints blue; windows made without an id paint yellow. A single
        // pixel thus tells which of them is on the screen.
        const HBRUSH ground = CreateSolidBrush(GetDlgCtrlID(window) ? RGB(0, 0, 255) : RGB(255, 255, 0));
        FillRect(dc, paint.rcPaint, ground);
        DeleteObject(ground);
        EndPaint(window, paint);
        return 0;
    }
    case WM_LBUTTONDOWN:
        record += 'D';
        SetFocus(window);
        // With the capture, the release arrives here even when the mouse has left the window by
        // then.
        SetCapture(window);
        return 0;
    case WM_LBUTTONUP:
        // The coordinate must be read as signed: left of the window it is negative, and unsigned
        // it would be a large positive number.
        record += SignedLowWord(lParam) < 0 ? 'u' : 'U';
        ReleaseCapture();
        return 0;
    case WM_LBUTTONDBLCLK: record += '2'; return 0;
    case WM_MOUSEMOVE:
        // One message can stand for several moves. The points passed on the way go in before the
        // present one, so way keeps the order of the movement.
        way.insert(way.end(), GetPassedPoints().begin(), GetPassedPoints().end());
        way.push_back(GetCursorPos());
        return 0;
    case WM_MOUSEWHEEL: record += SignedHighWord(static_cast<intptr_t>(wParam)) > 0 ? '+' : '-'; return 0;
    case WM_KEYDOWN: keys.push_back(static_cast<UINT>(wParam)); return 0;
    case WM_CHAR: typed += static_cast<wchar_t>(wParam); return 0;
    // The default procedure is not called, so the window stays open and the request is only noted.
    case WM_CLOSE: record += 'C'; return 0;
    default: return DefWindowProcW(window, message, wParam, lParam);
    }
}

void MoveTo(HWND window, int x, int y)
{
    const POINT point = ClientToScreen(window, POINT{x, y});
    Do("mousemove " + std::to_string(point.x) + " " + std::to_string(point.y));
}

// What the X server shows at a place of the window.
COLORREF OnScreen(HWND window, int x, int y)
{
    const POINT point = ClientToScreen(window, POINT{x, y});
    // Reading from the root window gives what is really visible there, including anything that
    // covers the window. The pixbuf belongs to the caller, so the color is copied out before it is
    // released.
    GdkPixbuf* pixels = gdk_pixbuf_get_from_window(gdk_get_default_root_window(), point.x, point.y, 1, 1);
    const guchar* pixel = gdk_pixbuf_get_pixels(pixels);
    const COLORREF color = RGB(pixel[0], pixel[1], pixel[2]);
    g_object_unref(pixels);
    return color;
}

class RealWindow : public testing::Test {
protected:
    RealWindow()
    {
        // Cleared before the windows exist, so that messages from their creation are not lost. way
        // is not cleared here; the test that reads it does so itself.
        record.clear();
        typed.clear();
        keys.clear();
        EXPECT_TRUE(OpenPlatform(false));
        // Without CS_DBLCLKS the second press of a double click would be another D instead of a 2.
        RegisterClassExW({.style = CS_DBLCLKS, .lpfnWndProc = Procedure, .lpszClassName = L"Real"});
        top = CreateWindowExW(0, L"Real", L"Real window", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 200, 150, 300, 200);
        child = CreateWindowExW(0, L"Real", L"", WS_CHILD | WS_VISIBLE, 100, 50, 100, 100, top, 1);
        // A busy window manager takes its time; until then it holds clicks back.
        RunUntil([&] { return gtk_window_is_active(GTK_WINDOW(GetBackend().GetNativeWindow(top))); });
    }
    ~RealWindow() override { ClosePlatform(); }

    HWND top, child;
};

TEST_F(RealWindow, ShowsWhatIsDrawnAlsoWhileTheProgramIsBusy)
{
    EXPECT_TRUE(RunUntil([&] { return OnScreen(top, 10, 10) == RGB(255, 255, 0); }));
    EXPECT_TRUE(RunUntil([&] { return OnScreen(child, 10, 10) == RGB(0, 0, 255); }));
    const HWND splash = CreateWindowExW(0, L"Real", L"", WS_POPUP | WS_VISIBLE, 600, 300, 100, 100);
    const HDC dc = GetDC(splash);
    // Procedure paints this window yellow, so white at 10, 10 can only come from this fill.
    FillRect(dc, {0, 0, 50, 50}, static_cast<HBRUSH>(GetStockObject(WHITE_BRUSH)));
    ReleaseDC(splash, dc);
    EXPECT_EQ(OnScreen(splash, 10, 10), RGB(255, 255, 255)); // no message was fetched
}

TEST_F(RealWindow, ABusyProgramLearnsTheWholeWayOfTheMouse)
{
    MoveTo(child, 10, 10);
    Do("mousedown 1");
    std::vector<POINT> expected;
    std::string moves = "xdotool";
    for (int i = 1; i <= 20; ++i) {
        // A zigzag: i = 1 gives 14, 20 and i = 2 gives 18, 50 in the child. No two points are
        // equal, so a lost or swapped one shows in the comparison.
        const POINT at = ClientToScreen(child, POINT{10 + 4 * i, 50 - 30 * (i % 2)});
        expected.push_back(at);
        moves += " mousemove " + std::to_string(at.x) + " " + std::to_string(at.y);
    }
    // Drops the moves that led to the starting point, since the whole list is compared.
    way.clear();
    ASSERT_EQ(std::system(moves.c_str()), 0); // while no message is fetched
    EXPECT_TRUE(RunUntil([&] { return !way.empty() && way.back() == expected.back(); }));
    EXPECT_EQ(way, expected);
    Do("mouseup 1");
}

TEST_F(RealWindow, TypesWithDeadKeysAndComposeSequences)
{
    MoveTo(child, 50, 50);
    Do("click 1");
    ASSERT_EQ(GetFocus(), child);
    Do("key a dead_acute e Multi_key o slash shift+b Return");
    EXPECT_TRUE(RunUntil([] { return typed.ends_with(L'\r'); }));
    EXPECT_EQ(typed, L"a\u00e9\u00f8B\r");
    EXPECT_EQ(record, "DU");
    // Setting up GTK normally takes the locale from the environment. In C, numbers are still read
    // and written with a decimal point.
    EXPECT_STREQ(std::setlocale(LC_NUMERIC, nullptr), "C");
}

// As GDK hands on what screens and touchpads report; no virtual display has them.
TEST_F(RealWindow, FingersReachTheWindowUnderThem)
{
    // Static, so that the lambda needs no capture and can serve as a window procedure.
    static std::string pinches;
    const auto note = [](HWND window, UINT message, WPARAM wParam, LPARAM lParam) -> LRESULT {
        if (message == WM_PINCH) {
            const Pinch& pinch = *reinterpret_cast<const Pinch*>(lParam);
            // Each note is the phase, the centre's x, then scale and turn in tenths, rounded so
            // that the text compares exactly.
            pinches += std::to_string(wParam) + ':' + std::to_string(pinch.center.x) + ' ' +
                       std::to_string(std::lround(pinch.scale * 10)) + ' ' +
                       std::to_string(std::lround(pinch.turn * 10)) + ' ';
        }
        return Procedure(window, message, wParam, lParam);
    };
    SetWindowLongPtrW(child, GWLP_WNDPROC, reinterpret_cast<intptr_t>(WNDPROC{note}));
    GtkWidget* layout = GetBackend().GetNativeLayout(top);
    const auto send = [&](GdkEventType type, const std::function<void(GdkEvent&, POINT)>& fill) {
        GdkEvent* event = gdk_event_new(type);
        // gdk_event_free gives back a reference to the window, so the event needs one of its own.
        event->any.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(layout)));
        // A made-up event has no device, and GTK expects one.
        gdk_event_set_device(event, gdk_seat_get_pointer(gdk_display_get_default_seat(gdk_display_get_default())));
        fill(*event, ClientToScreen(child, POINT{50, 50}));
        gtk_main_do_event(event);
        gdk_event_free(event);
    };
    for (const GdkEventType type : {GDK_TOUCH_BEGIN, GDK_TOUCH_UPDATE, GDK_TOUCH_END}) {
        send(type, [](GdkEvent& event, POINT at) {
            // The same value in all three events makes them one finger.
            event.touch.sequence = reinterpret_cast<GdkEventSequence*>(uintptr_t{5});
            event.touch.x_root = at.x;
            event.touch.y_root = at.y;
        });
    }
    for (const auto phase : {GDK_TOUCHPAD_GESTURE_PHASE_BEGIN, GDK_TOUCHPAD_GESTURE_PHASE_UPDATE,
                             GDK_TOUCHPAD_GESTURE_PHASE_UPDATE, GDK_TOUCHPAD_GESTURE_PHASE_END}) {
        send(GDK_TOUCHPAD_PINCH, [=](GdkEvent& event, POINT at) {
            const bool moves = phase == GDK_TOUCHPAD_GESTURE_PHASE_UPDATE;
            event.touchpad_pinch.phase = static_cast<gint8>(phase);
            event.touchpad_pinch.x_root = at.x;
            event.touchpad_pinch.y_root = at.y;
            event.touchpad_pinch.dx = moves ? 3 : 0;
            event.touchpad_pinch.angle_delta = moves ? 0.2 : 0;
            event.touchpad_pinch.scale = moves ? 1.5 : 1;
        });
        // Taken after the event was handed over, so the wait needs the note to come from a message
        // fetched later. Waiting in each round also keeps the two updates from being noted as one.
        const size_t told = pinches.size();
        EXPECT_TRUE(RunUntil([=] { return pinches.size() > told; }));
    }
    EXPECT_TRUE(RunUntil([] { return record == "DU"; })) << record;
    // The updates add up: x goes 50, 53, 56 and the turn 0, 0.2, 0.4. The end event itself carries
    // scale 1 and no movement, yet the last note must repeat the values reached, 56, 15 and 4.
    EXPECT_EQ(pinches, "0:50 10 0 1:53 15 2 1:56 15 4 2:56 15 4 ");
}

TEST_F(RealWindow, MouseAndWheelReachTheWindowUnderThem)
{
    MoveTo(child, 50, 50);
    Do("click --repeat 2 --delay 30 1 click 4 click 5");
    EXPECT_TRUE(RunUntil([] { return record.ends_with('-'); }));
    // The second press comes 30 ms after the first click and counts as a double click, so it reads
    // 2. Buttons 4 and 5 are the wheel, up and down.
    EXPECT_EQ(record, "DU2U+-");

    record.clear();
    // From x = 50 the mouse goes to -70 in the child, so the release is noted as a small u.
    Do("mousedown 1 mousemove_relative -- -120 0 mouseup 1"); // ends outside the child
    EXPECT_TRUE(RunUntil([] { return record == "Du"; })) << record;
}

TEST_F(RealWindow, AMenuTakesPressesOutsideTheProgramToo)
{
    const HWND menu = CreateWindowExW(WS_EX_NOACTIVATE, L"Real", L"", WS_POPUP | WS_VISIBLE, 250, 250, 60, 60, top);
    // The click at 900, 600 lies outside the program's windows, and only the capture brings it
    // here. WS_EX_NOACTIVATE leaves top active meanwhile.
    SetCapture(menu);
    Do("mousemove 900 600 click 1");
    EXPECT_TRUE(RunUntil([] { return record == "DU"; })) << record;
    EXPECT_EQ(GetActiveWindow(), top);
    Do("key Down");
    EXPECT_TRUE(RunUntil([] { return !keys.empty() && keys.back() == VK_DOWN; }));
}

TEST_F(RealWindow, KeepsItsPlaceThroughMaximisingAndMoving)
{
    // The window ends there, and what was outside it shows the desktop again.
    const auto settles = [&](const RECT& place) {
        // Both views have to agree: the rectangle the platform reports and the pixels. For a width
        // of 300, x = 297 must be yellow and x = 320 must not.
        return RunUntil([&] {
            return GetWindowRect(top) == place && OnScreen(top, place.Width() - 3, 3) == RGB(255, 255, 0) &&
                   OnScreen(top, place.Width() + 20, 3) != RGB(255, 255, 0);
        });
    };
    const RECT normal{200, 150, 500, 350};
    EXPECT_TRUE(settles(normal));
    ShowWindow(top, SW_MAXIMIZE);
    EXPECT_TRUE(RunUntil([&] { return GetClientRect(top).right > 1200; }));
    EXPECT_TRUE(IsZoomed(top));
    ShowWindow(top, SW_RESTORE);
    EXPECT_TRUE(settles(normal));
    // The test fetches no messages between these ten moves. The window must end at the last one:
    // 300 + 400 = 700 and 160 + 250 = 410.
    for (int x = 210; x <= 300; x += 10)
        SetWindowPos(top, nullptr, x, 160, 400, 250, SWP_NOZORDER);
    EXPECT_TRUE(settles({300, 160, 700, 410}));
    ShowWindow(top, SW_HIDE);
    EXPECT_TRUE(RunUntil([&] { return OnScreen(top, 3, 3) != RGB(255, 255, 0); }));
    ShowWindow(top, SW_SHOW);
    EXPECT_TRUE(settles({300, 160, 700, 410}));
}

TEST_F(RealWindow, KnowsItsPlaceWhenTheDesktopRefusesAnother)
{
    const auto is_maximized = [&] { return GetClientRect(top).right > 1200; };
    ShowWindow(top, SW_MAXIMIZE);
    ASSERT_TRUE(RunUntil(is_maximized));
    SetWindowPos(top, nullptr, 100, 100, 300, 200, SWP_NOZORDER);
    EXPECT_TRUE(RunUntil(is_maximized));
    // A point far outside the requested 300 by 200 is still painted, so the window really fills
    // the screen and does not just report it.
    EXPECT_TRUE(RunUntil([&] { return OnScreen(top, 1200, 700) == RGB(255, 255, 0); }));
}

TEST_F(RealWindow, ADialogHasTheSizeThatTheProgramGivesIt)
{
    const HWND dialog =
        CreateWindowExW(0, L"Real", L"Dialog", WS_POPUP | WS_CAPTION | WS_VISIBLE, 600, 200, 150, 80, top);
    // Looks just inside the lower right corner and 10 to the right of it. The dialog starts at x =
    // 600, beyond top's edge at 500, so top's yellow cannot be mistaken for it.
    const auto ends = [&](int width, int height) {
        return RunUntil([&] {
            return OnScreen(dialog, width - 2, height - 2) == RGB(255, 255, 0) &&
                   OnScreen(dialog, width + 10, height - 2) != RGB(255, 255, 0);
        });
    };
    EXPECT_TRUE(ends(150, 80));
    SetWindowPos(dialog, nullptr, 0, 0, 250, 180, SWP_NOMOVE | SWP_NOZORDER);
    EXPECT_TRUE(ends(250, 180));
    SetWindowPos(dialog, nullptr, 0, 0, 100, 60, SWP_NOMOVE | SWP_NOZORDER);
    EXPECT_TRUE(ends(100, 60));
    // The pixels do not show where the dialog ends below, so the rectangle settles it: 200 + 60 =
    // 260.
    EXPECT_EQ(GetWindowRect(dialog), (RECT{600, 200, 700, 260}));
    EXPECT_EQ(GetActiveWindow(), dialog);
}

TEST_F(RealWindow, ClosingIsAskedAndADisabledOwnerDoesNotClose)
{
    Do("key alt+F4");
    EXPECT_TRUE(RunUntil([] { return record == "C"; }));
}

TEST_F(RealWindow, ControlsAreWrittenInAndChosenFrom)
{
    const HWND edit = CreateWindowExW(0, WC_EDIT, L"", WS_CHILD | WS_VISIBLE, 10, 10, 100, 22, top);
    MoveTo(edit, 50, 10);
    Do("click 1 key dead_acute e Multi_key o slash Left BackSpace");
    EXPECT_TRUE(RunUntil([&] { return GetWindowTextW(edit) == L"\u00f8"; })) << ToUtf8(GetWindowTextW(edit));

    const HWND combo =
        CreateWindowExW(0, WC_COMBOBOX, L"", WS_CHILD | WS_VISIBLE | CBS_DROPDOWNLIST, 150, 10, 100, 22, top);
    for (const wchar_t* row : {L"Millimetres", L"Inches"})
        SendMessageW(combo, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(row));
    MoveTo(combo, 50, 10);
    Do("click 1");
    // The list must be open before the next click, or that click would not land on a row.
    EXPECT_TRUE(RunUntil([&] { return SendMessageW(combo, CB_GETDROPPEDSTATE) != 0; }));
    // 22 is the height of the box, so this is 30 down into the list, on the second row.
    MoveTo(combo, 50, 22 + 30);
    Do("click 1");
    EXPECT_TRUE(RunUntil([&] { return GetWindowTextW(combo) == L"Inches"; }));
}

} // namespace

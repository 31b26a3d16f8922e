/*
 * Builds input events as a display would deliver them, queues them and runs the messages that
 * follow, so that a test can look at the outcome straight after the call. Events with a place come
 * from MouseEvent, key presses and releases from KeyEvent, and Play sends both on their way. The
 * headless screen keeps the pointer between calls, so a key event carries the place of the last
 * mouse or finger event. Time passes only as Advance moves the stopped clock from one timer to the
 * next.
 */
#include "platform/windows/testing.h"

#include "platform/drawing/private/drawing_core.h"
#include "platform/system/clock.h"
#include "platform/windows/private/window_core.h"

#include <cctype>

namespace {

InputEvent MouseEvent(InputEvent::Kind kind, HWND window, int x, int y, UINT button, UINT modifiers)
{
    InputEvent event{
        .kind = kind, .window = GetAncestor(window, GA_ROOT), .point = ClientToScreen(window, POINT{x, y})};
    // Left is 1, right is 3 and whatever else is 2; moves pass 0 and so carry 2 as well.
    event.button = button == MK_LBUTTON ? 1 : button == MK_RBUTTON ? 3 : 2;
    event.modifiers = modifiers;
    // A pop-up lies above the window that a test names.
    const HWND above = GetAncestor(WindowFromPoint(event.point), GA_ROOT);
    // Only a window with WS_EX_NOACTIVATE takes the event over. An ordinary window that happens to
    // cover the point leaves it with the window that was named.
    if (above && GetWindowLongPtrW(above, GWL_EXSTYLE) & WS_EX_NOACTIVATE)
        event.window = above;
    GetHeadlessScreen().pointer = event.point;
    return event;
}

void Play(InputEvent event)
{
    QueueInput(std::move(event));
    RunMessages();
}

InputEvent KeyEvent(InputEvent::Kind kind, UINT key, UINT modifiers, std::wstring text = {})
{
    InputEvent event{.kind = kind, .window = GetActiveWindow(), .point = GetHeadlessScreen().pointer};
    event.modifiers = modifiers;
    event.key = key;
    event.text = std::move(text);
    return event;
}

void PlayKey(UINT key, UINT modifiers, std::wstring text)
{
    Play(KeyEvent(InputEvent::Kind::KeyDown, key, modifiers, std::move(text)));
    ReleaseKey(key, modifiers);
}

UINT KeyOf(wchar_t character)
{
    // "a" and "A" both give the key 65, and the text of the event tells them apart. The test
    // against 128 comes first because isalnum is defined only for values that fit an unsigned
    // char.
    if (character < 128 && std::isalnum(character))
        return static_cast<UINT>(std::toupper(character));
    return character == L' ' ? VK_SPACE : character == L'\n' ? VK_RETURN : character == L'\t' ? VK_TAB : VK_OEM_OTHER;
}

} // namespace

// This loop never says that it is done, so while it is the innermost one, RunMessages goes on
// until the queue is empty.
PretendedLoop::PretendedLoop(std::function<void(MSG&)> handle)
    : loop_(std::make_unique<MessageLoop>([] { return false; }, std::move(handle)))
{
    Core().loops.push_back(loop_.get());
}

PretendedLoop::~PretendedLoop()
{
    // The list holds bare pointers, so the loop must leave it before `loop_` is freed. Erasing by
    // value also works when another loop has been added since.
    std::erase(Core().loops, loop_.get());
}

// ---- Mouse ----

void MoveMouse(HWND window, int x, int y, UINT modifiers)
{
    Play(MouseEvent(InputEvent::Kind::MouseMove, window, x, y, 0, modifiers));
}

void PressMouse(HWND window, int x, int y, UINT button, UINT modifiers)
{
    // The move is only queued here. Both events are built before either is handled, so the press
    // keeps its screen position even if the move makes the window shift.
    QueueInput(MouseEvent(InputEvent::Kind::MouseMove, window, x, y, 0, modifiers));
    Play(MouseEvent(InputEvent::Kind::MouseDown, window, x, y, button, modifiers));
}

void ReleaseMouse(HWND window, int x, int y, UINT button, UINT modifiers)
{
    Play(MouseEvent(InputEvent::Kind::MouseUp, window, x, y, button, modifiers));
}

void Click(HWND window, int x, int y, UINT button, UINT modifiers)
{
    // Without this, two clicks soon after each other in one place could count as a double click.
    // DoubleClick relies on that and makes its second press without forgetting the first.
    ForgetPress();
    PressMouse(window, x, y, button, modifiers);
    ReleaseMouse(window, x, y, button, modifiers);
}

void Click(HWND window)
{
    const RECT client = GetClientRect(window);
    Click(window, client.right / 2, client.bottom / 2);
}

void DoubleClick(HWND window, int x, int y)
{
    Click(window, x, y);
    PressMouse(window, x, y);
    ReleaseMouse(window, x, y);
}

void Drag(HWND window, POINT from, POINT to, UINT modifiers)
{
    constexpr int steps = 4;
    const POINT corner = ClientToScreen(window, POINT{}); // the window may move meanwhile
    // Gives client coordinates that keep the path straight on the screen. From x 10 to 50, step 2
    // is at 30; if the window has followed the mouse by 20 meanwhile, the result is 10, which is
    // the same point on the screen.
    const auto at = [&](int step) {
        const POINT now = ClientToScreen(window, POINT{});
        return POINT{from.x + (to.x - from.x) * step / steps + corner.x - now.x,
                     from.y + (to.y - from.y) * step / steps + corner.y - now.y};
    };
    PressMouse(window, from.x, from.y, MK_LBUTTON, modifiers);
    for (int step = 1; step <= steps; ++step)
        Play(MouseEvent(InputEvent::Kind::MouseMove, window, at(step).x, at(step).y, 0, modifiers));
    ReleaseMouse(window, at(steps).x, at(steps).y, MK_LBUTTON, modifiers);
}

void TurnWheel(HWND window, int x, int y, int notches, UINT modifiers)
{
    InputEvent event = MouseEvent(InputEvent::Kind::Wheel, window, x, y, 0, modifiers);
    event.turn = notches * WHEEL_DELTA;
    Play(std::move(event));
}

void ClickItem(HWND dialog, int id)
{
    Click(GetDlgItem(dialog, id));
}

// ---- Fingers ----

void TouchScreen(HWND window, TouchPhase phase, uintptr_t finger, int x, int y)
{
    InputEvent event = MouseEvent(InputEvent::Kind::Touch, window, x, y, 0, 0);
    event.phase = phase;
    event.finger = finger;
    Play(std::move(event));
}

void Tap(HWND window, int x, int y)
{
    TouchScreen(window, TouchPhase::Begin, 1, x, y);
    TouchScreen(window, TouchPhase::End, 1, x, y);
}

void PinchTouchpad(HWND window, TouchPhase phase, const Pinch& pinch)
{
    InputEvent event = MouseEvent(InputEvent::Kind::Pinch, window, pinch.center.x, pinch.center.y, 0, 0);
    event.phase = phase;
    event.pinch = pinch;
    Play(std::move(event));
}

void DropFiles(HWND window, int x, int y, const std::vector<std::wstring>& paths)
{
    InputEvent event = MouseEvent(InputEvent::Kind::FilesDropped, window, x, y, 0, 0);
    event.files = paths;
    Play(std::move(event));
}

// ---- Keys ----

void Type(std::wstring_view text)
{
    // A line break is pressed as VK_RETURN and arrives as a carriage return, which is the
    // character that the Return key gives.
    for (wchar_t character : text)
        PlayKey(KeyOf(character), 0, std::wstring(1, character == L'\n' ? L'\r' : character));
}

void Press(UINT key, UINT modifiers)
{
    std::wstring text;
    // The codes of these four keys are also their control characters, such as 8 for VK_BACK. Other
    // keys bring no text here, nor do these with Control or Alt.
    if (!(modifiers & (MOD_CONTROL | MOD_ALT)) &&
        (key == VK_RETURN || key == VK_BACK || key == VK_TAB || key == VK_ESCAPE))
        text = static_cast<wchar_t>(key);
    PlayKey(key, modifiers, text);
}

void HoldKey(UINT key, UINT modifiers)
{
    // Stays set until ReleaseKey clears it, which Type and Press also do at the end of each key.
    GetHeadlessScreen().held_key = key;
    Play(KeyEvent(InputEvent::Kind::KeyDown, key, modifiers));
}

void ReleaseKey(UINT key, UINT modifiers)
{
    GetHeadlessScreen().held_key = 0;
    Play(KeyEvent(InputEvent::Kind::KeyUp, key, modifiers));
}

void Compose(std::wstring_view unfinished, int caret)
{
    InputEvent event{.kind = InputEvent::Kind::Composition, .window = GetActiveWindow()};
    // A composition has no key of its own, so the caret travels in that field.
    event.key = static_cast<UINT>(caret);
    event.text = unfinished;
    Play(std::move(event));
}

// ---- Commands and answers ----

HeadlessPlatform::~HeadlessPlatform()
{
    ClosePlatform();
    GetPresetAnswers() = {};
}

void Choose(HWND window, int command)
{
    Core().act_time = GetTickCount();
    PostMessageW(window, WM_COMMAND, static_cast<WPARAM>(command));
    RunMessages();
}

void NextMessageBox(int answer)
{
    GetPresetAnswers().message_boxes.push_back(answer);
}

void NextFile(std::wstring_view path)
{
    // An empty path becomes a list without files, not a list with one empty name.
    NextFiles(path.empty() ? std::vector<std::wstring>() : std::vector{std::wstring(path)});
}

void NextFiles(std::vector<std::wstring> paths)
{
    GetPresetAnswers().files.push_back(std::move(paths));
}

void WhenIdle(std::function<void()> action)
{
    Core().idle_actions.push_back(std::move(action));
}

void WheneverIdle(std::function<void()> action)
{
    Core().standing_idle_action = std::move(action);
}

// ---- Other programs ----

void CopyElsewhere(const std::vector<std::pair<std::string, std::string>>& types_and_data)
{
    std::vector<ClipboardItem> items;
    for (const auto& [type, data] : types_and_data)
        items.push_back({type, data});
    GetBackend().OfferClipboard(std::move(items));
    RunMessages();
}

std::vector<std::string> TakeOpenedAddresses()
{
    return std::exchange(GetHeadlessScreen().opened, {});
}

// ---- Time ----

void RunMessages()
{
    // Asked before a message is taken, so that what is still queued when the innermost loop is
    // done stays there for the loop outside it.
    const auto is_over = [] { return !Core().loops.empty() && Core().loops.back()->is_done(); };
    MSG message;
    while (!is_over() && PeekMessageW(message, PM_REMOVE)) {
        if (message.message == WM_QUIT) { // for the program's own loop
            PostQuitMessage(static_cast<int>(message.wParam));
            return;
        }
        HandleMessage(message);
    }
    ShowDamage();
    NoteShown();
}

void Advance(UINT milliseconds)
{
    const uint64_t end = GetTickCount64() + milliseconds;
    for (;;) {
        RunMessages();
        uint64_t next = end;
        for (const WindowTimer& timer : Core().timers)
            next = std::min(next, timer.due);
        const uint64_t now = GetTickCount64();
        if (now >= end)
            return;
        // Stops at each timer on the way: with one due in 30 ms, Advance(50) moves by 30, runs the
        // messages and then moves by 20. A timer that is still overdue would give a step of 0 and
        // hang the loop, hence at least 1 ms.
        AdvanceClock(static_cast<uint32_t>(std::max(next, now + 1) - now));
    }
}

// ---- What there is to see ----

cairo_surface_t* Picture(HWND window)
{
    RunMessages();
    const HWND top = GetAncestor(window, GA_ROOT);
    UpdateWindow(top);
    const HDC dc = GetWindowDC(top);
    cairo_surface_t* picture = cairo_get_target(DcCairo(dc));
    ReleaseDC(top, dc);
    // cairo may hold back drawing, and the caller reads the bytes directly.
    cairo_surface_flush(picture);
    return picture;
}

COLORREF PixelAt(HWND window, int x, int y)
{
    // Comes before the positions are read, since the messages that it runs may move the window.
    cairo_surface_t* picture = Picture(window);
    const RECT top = GetWindowRect(GetAncestor(window, GA_ROOT));
    const POINT point = ClientToScreen(window, POINT{x, y});
    double scale, scale_y;
    cairo_surface_get_device_scale(picture, &scale, &scale_y);
    // From client to screen to picture: at scale 2, a point 10 to the right of the window's left
    // edge is in column 20.
    const int column = static_cast<int>((point.x - top.left) * scale);
    const int row = static_cast<int>((point.y - top.top) * scale);
    if (column < 0 || row < 0 || column >= cairo_image_surface_get_width(picture) ||
        row >= cairo_image_surface_get_height(picture))
        return UINT32_MAX;
    // Four bytes a pixel, with blue first on a little-endian machine, hence the reversed order
    // below.
    const unsigned char* pixel =
        cairo_image_surface_get_data(picture) + row * cairo_image_surface_get_stride(picture) + column * 4;
    return RGB(pixel[2], pixel[1], pixel[0]);
}

bool SavePicture(HWND window, std::wstring_view path)
{
    return WritePng(Picture(window), path);
}

// ---- The screen ----

void SetScreen(SIZE size, double scale)
{
    GetHeadlessScreen().size = size;
    GetHeadlessScreen().scale = scale;
    drawing::screen_scale = scale;
}

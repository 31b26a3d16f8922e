// What the user does becomes messages here, when the loop fetches them: only then it is certain which window lies
// under the mouse, has the focus or holds the mouse.
#include "platform/system/clock.h"
#include "platform/windows/dialog.h"
#include "platform/windows/interruption.h"
#include "platform/windows/private/window_core.h"

#include <algorithm>
#include <bitset>
#include <csignal>
#include <cstdlib>
#include <map>
#include <optional>
#include <utility>

namespace {

// In milliseconds. Both limits are inclusive: a second press 400 ms later and 4 pixels away still
// makes a double click.
constexpr uint64_t double_click_time = 400;
constexpr int double_click_distance = 4;

using Keys = std::bitset<256>;

// A message that waits to be fetched, with what belongs to it. FetchInput copies the extras into
// `input` when it takes the message out, so that GetCursorPos, GetPassedPoints and
// TranslateMessage answer for that very message.
struct Ready {
    MSG message;
    std::wstring text; // what the key writes
    bool of_mouse = false;
    std::vector<POINT> passed;
};

// What has changed on the screen, and the user may not have seen yet.
struct News {
    enum class Kind { None, DialogGone, DialogCame } kind = Kind::None;
    // Milliseconds from the moment of showing until acts count again; NoteShown adds them to get
    // seen_at.
    uint32_t time_to_see = 0;
    uint64_t seen_at = 0; // 0: the program is too busy to show it
};

// The state that all functions here share. QueueInput appends to `events`; FetchInput takes them
// out one at a time, and Handle turns each into messages in `ready` or sends them directly.
struct Input {
    std::deque<InputEvent> events;
    std::deque<Ready> ready;
    std::wstring key_text; // of the WM_KEYDOWN that was fetched last

    // `keys` changes as soon as an event is queued, `handled_keys` only when it is handled.
    // GetAsyncKeyState reads the first, GetKeyState and MouseKeys the second.
    Keys keys, handled_keys;   // down now; down when the message arose that is being handled
    POINT point;               // where that happened
    std::vector<POINT> passed; // on the way there
    bool handling = false;     // of the mouse

    HWND pointer_top = nullptr;     // the window on the screen that the mouse was last in
    std::vector<HWND> leave_wanted; // TrackMouseEvent
    HCURSOR cursor = nullptr;
    bool grabbed = false;
    uint64_t latest_end = 0; // of the process, which was told to end

    News news;

    HWND pressed = nullptr; // the press that may become a double click
    int pressed_button = 0;
    uint64_t pressed_time = 0;
    POINT pressed_point;

    std::map<uintptr_t, HWND> fingers;        // and the windows that take them
    std::optional<uintptr_t> finger_as_mouse; // of a window that doesn't
    HWND pinched = nullptr;

    std::optional<uint32_t> server_ahead; // the least by which the clock was ahead of the X server's
    uint64_t latest_act = 0;
    News news_before_work;
    uint64_t work_seen_since = 0;   // 0: there is no Interruption
    std::function<void()> end_work; // of that
    bool interrupted = false;

    DroppedFiles dropped;
};
Input input;

// Goes by the order of InputEvent::Kind: a kind inserted before Pinch counts as one of the mouse,
// and GetCursorPos then answers with its point instead of asking the backend.
bool IsOfMouse(const InputEvent& event)
{
    return event.kind <= InputEvent::Kind::Pinch || event.kind == InputEvent::Kind::FilesDropped;
}

// Only queues the message: its window gets it when the program's loop dispatches it. What needs an
// answer at once, or points to something on the stack, goes through SendMessageW instead.
void Tell(HWND window, UINT message, WPARAM wParam, LPARAM lParam, const InputEvent& event, std::wstring text = {})
{
    const MSG told{window, message, wParam, lParam, static_cast<uint32_t>(event.time), event.point};
    input.ready.push_back({told, std::move(text), IsOfMouse(event), event.passed});
}

UINT ButtonKey(int button)
{
    return button == 1 ? VK_LBUTTON : button == 3 ? VK_RBUTTON : VK_MBUTTON;
}

// Called for `keys` when an event is queued and for `handled_keys` when it is handled. The
// modifiers come from the event itself, so a release that never arrived is made good by the next
// event. The switch comes after them, so that pressing Shift counts even if the event's modifiers
// don't have it yet.
void Follow(Keys& keys, const InputEvent& event)
{
    keys[VK_SHIFT] = event.modifiers & MOD_SHIFT;
    keys[VK_CONTROL] = event.modifiers & MOD_CONTROL;
    keys[VK_MENU] = event.modifiers & MOD_ALT;
    switch (event.kind) {
    case InputEvent::Kind::KeyDown: keys[event.key & 255] = true; break;
    case InputEvent::Kind::KeyUp: keys[event.key & 255] = false; break;
    case InputEvent::Kind::MouseDown: keys[ButtonKey(event.button)] = true; break;
    case InputEvent::Kind::MouseUp: keys[ButtonKey(event.button)] = false; break;
    case InputEvent::Kind::Activated: // maybe by the button that is being pressed
    case InputEvent::Kind::Deactivated:
        // On activation the codes below VK_BACK, among them the mouse buttons, are left alone.
        // Keys are only cleared here: one that is held but wasn't noted as down stays up.
        for (UINT key = event.kind == InputEvent::Kind::Activated ? UINT{VK_BACK} : 0; key < keys.size(); ++key)
            keys[key] = keys[key] && Core().backend->IsKeyHeld(key); // as from one window to the next
        break;
    default: break;
    }
}

UINT MouseKeys()
{
    constexpr std::pair<int, UINT> bits[] = {{VK_LBUTTON, MK_LBUTTON},
                                             {VK_RBUTTON, MK_RBUTTON},
                                             {VK_MBUTTON, MK_MBUTTON},
                                             {VK_SHIFT, MK_SHIFT},
                                             {VK_CONTROL, MK_CONTROL}};
    UINT result = 0;
    for (const auto& [key, bit] : bits)
        result |= input.handled_keys[key] ? bit : 0;
    return result;
}

// The window under a point of the screen. A disabled one leaves the mouse to its parent.
Window* FindUnderMouse(Window& window, POINT screen)
{
    const POINT in_client = ScreenToClient(window.handle, screen);
    const RECT insets = GetInsets(window);
    // Children in the frame are placed from the window's corner, others from that of the client
    // area. With insets of 2 at the left and 20 at the top, (10, 5) in the client area is (12, 25)
    // in the window.
    const POINT in_window{in_client.x + insets.left, in_client.y + insets.top};
    // A copy, because the handlers of WM_NCHITTEST may add or remove children while this loop
    // runs.
    const std::vector<Window*> children = window.children;
    // The last child lies on top, so the search goes backwards.
    for (auto child = children.rbegin(); child != children.rend(); ++child) {
        const POINT point = (*child)->extended_style & WS_EX_FRAMEPART ? in_window : in_client;
        if (!((*child)->style & WS_VISIBLE) || !(*child)->place.Contains(point))
            continue;
        Window* found = FindUnderMouse(**child, screen);
        // Only a child that is hit itself is asked, not one whose own child was found.
        // HTTRANSPARENT passes the point on to the sibling below it.
        if (found == *child &&
            SendMessageW(found->handle, WM_NCHITTEST, 0, MakeLong(screen.x, screen.y)) == HTTRANSPARENT)
            continue;
        // This also covers a hit further down: a button in a disabled panel leaves the mouse to
        // the panel's parent.
        return (*child)->style & WS_DISABLED ? &window : found;
    }
    return &window;
}

HWND WindowUnderMouse(const InputEvent& event)
{
    Window* top = FindWindowOf(event.window);
    return top ? FindUnderMouse(*top, event.point)->handle : nullptr;
}

// WM_MOUSELEAVE for windows that asked, once the mouse is over `now`.
void TellLeaving(HWND now, const InputEvent& event)
{
    // A request serves once: a window that wants to hear of the next leaving has to call
    // TrackMouseEvent again. Going backwards keeps the remaining indices right when an entry is
    // erased.
    std::vector<HWND>& wanted = input.leave_wanted;
    for (size_t i = wanted.size(); i-- > 0;) {
        if (wanted[i] == now)
            continue;
        Tell(wanted[i], WM_MOUSELEAVE, 0, 0, event);
        wanted.erase(wanted.begin() + static_cast<std::ptrdiff_t>(i));
    }
}

LPARAM PointIn(HWND window, POINT screen)
{
    const POINT point = ScreenToClient(window, screen);
    return MakeLong(point.x, point.y);
}

// For a press or a close request on a window that a modal one has disabled: nothing is passed on,
// but the window that has to be answered first comes forward.
void BringUpModalWindow(HWND disabled)
{
    Core().backend->Beep();
    if (const HWND popup = FindEnabledPopup(disabled))
        SetForegroundWindow(popup);
}

void HandleMouseMove(const InputEvent& event)
{
    // The window that holds the mouse gets each move, wherever the mouse is. Meanwhile no window
    // is told of leaving, and none is asked for a cursor.
    if (const HWND capture = Core().capture) {
        Tell(capture, WM_MOUSEMOVE, MouseKeys(), PointIn(capture, event.point), event);
        return;
    }
    if (!IsWindowEnabled(event.window))
        return;
    const HWND target = WindowUnderMouse(event);
    TellLeaving(target, event);
    // Sent rather than queued, so the cursor is right before the move is dispatched. SetCursor
    // then applies it to the window that FetchInput has noted as pointer_top.
    SendMessageW(target, WM_SETCURSOR, reinterpret_cast<WPARAM>(target), HTCLIENT);
    Tell(target, WM_MOUSEMOVE, MouseKeys(), PointIn(target, event.point), event);
}

bool IsPressedAgain(const InputEvent& event)
{
    // Leaves the window out, since IsForScreenBefore needs to recognize a second press that falls
    // on what lay under a closed dialog. If the event is older than the press, the unsigned
    // difference becomes huge and the answer is false.
    return event.kind == InputEvent::Kind::MouseDown && input.pressed && input.pressed_button == event.button &&
           event.time - input.pressed_time <= double_click_time &&
           std::abs(event.point.x - input.pressed_point.x) <= double_click_distance &&
           std::abs(event.point.y - input.pressed_point.y) <= double_click_distance;
}

bool IsDoubleClick(HWND target, const InputEvent& event)
{
    const Window* window = FindWindowOf(target);
    const bool again = window && window->kind->style & CS_DBLCLKS && input.pressed == target && IsPressedAgain(event);
    // After a double click no press is remembered: a third quick press is a single one again, and
    // a fourth may make a double click with it. Each call records the press, so there must be just
    // one call for each.
    input.pressed = again ? nullptr : target;
    input.pressed_button = event.button;
    input.pressed_time = event.time;
    input.pressed_point = event.point;
    return again;
}

void HandleMouseButton(const InputEvent& event)
{
    const bool down = event.kind == InputEvent::Kind::MouseDown;
    HWND target = Core().capture;
    if (!target) {
        if (!IsWindowEnabled(event.window)) {
            if (down)
                BringUpModalWindow(event.window);
            return;
        }
        const Window* top = FindWindowOf(event.window);
        // Activation comes before the search for the target, because its handlers may move, hide
        // or destroy windows.
        if (down && top && !(top->extended_style & WS_EX_NOACTIVATE))
            Activate(event.window, WA_CLICKACTIVE);
        target = WindowUnderMouse(event);
        if (!target)
            return;
    }
    const UINT first = event.button == 1 ? WM_LBUTTONDOWN : event.button == 3 ? WM_RBUTTONDOWN : WM_MBUTTONDOWN;
    // Counts on the order of the message numbers: for each button, release is one above press and
    // double click two above. IsDoubleClick isn't called for a release, which would otherwise be
    // recorded as a press.
    const UINT message = !down ? first + 1 : IsDoubleClick(target, event) ? first + 2 : first;
    Tell(target, message, MouseKeys(), PointIn(target, event.point), event);
}

// The wheel goes to the window under the mouse, whichever has the focus or holds the mouse. Unlike
// with the other mouse messages, the point stays in screen coordinates. An event that turns both
// ways gives two messages.
void HandleWheel(const InputEvent& event)
{
    const HWND target = WindowUnderMouse(event);
    if (!target || !IsWindowEnabled(event.window))
        return;
    const LPARAM point = MakeLong(event.point.x, event.point.y);
    const int keys = static_cast<int>(MouseKeys());
    if (event.turn)
        Tell(target, WM_MOUSEWHEEL, static_cast<WPARAM>(MakeLong(keys, event.turn)), point, event);
    if (event.turn_sideways)
        Tell(target, WM_MOUSEHWHEEL, static_cast<WPARAM>(MakeLong(keys, event.turn_sideways)), point, event);
}

bool TellTouch(HWND target, const InputEvent& event)
{
    const Touch touch{event.finger, ScreenToClient(target, event.point)};
    // Has to be sent, not queued: `touch` lives only until this returns. An answer other than 0
    // means that the window takes the finger.
    return SendMessageW(target, WM_TOUCH, static_cast<WPARAM>(event.phase), reinterpret_cast<LPARAM>(&touch)) != 0;
}

// Whether a window takes the finger from here on. A captured mouse, as by a menu, is for the window that has it.
bool OfferFinger(const InputEvent& event)
{
    const HWND target = WindowUnderMouse(event), capture = Core().capture;
    // While one finger acts as the mouse no other is offered; HandleTouch then ignores those that
    // come down.
    if (!target || !IsWindowEnabled(event.window) || (capture && capture != target) || input.finger_as_mouse)
        return false;
    Activate(event.window, WA_CLICKACTIVE);
    if (!TellTouch(target, event))
        return false;
    input.fingers[event.finger] = target;
    return true;
}

void HandleTouch(const InputEvent& event)
{
    const bool begins = event.phase == TouchPhase::Begin, ends = event.phase >= TouchPhase::End;
    // A finger that was taken stays with its window until it is lifted, even when it slides off
    // it.
    if (const auto taken = input.fingers.find(event.finger); taken != input.fingers.end()) {
        const HWND target = taken->second;
        // Forgotten before the window is told: the handler may run a message loop that changes the
        // map, and the iterator wouldn't outlast an erasure there.
        if (ends)
            input.fingers.erase(taken);
        TellTouch(target, event);
        return;
    }
    // The order matters: OfferFinger is tried first and notes the taker itself. A refused finger
    // becomes the mouse only if no other finger is in use, either as the mouse or by a window.
    if (begins && (OfferFinger(event) || input.finger_as_mouse || !input.fingers.empty()))
        return;
    if (begins)
        input.finger_as_mouse = event.finger;
    if (input.finger_as_mouse != event.finger)
        return;
    // The finger is replayed as a mouse: first a move to its place, so that the window under it
    // gets the cursor and leaving messages, then the press or release of the left button.
    InputEvent mouse = event;
    mouse.kind = InputEvent::Kind::MouseMove;
    HandleMouseMove(mouse);
    if (!begins && !ends)
        return;
    mouse.kind = begins ? InputEvent::Kind::MouseDown : InputEvent::Kind::MouseUp;
    mouse.button = 1;
    // Touch events don't change the buttons in either set. This made-up press never passes through
    // QueueInput, so it has to be entered in both; MouseKeys would miss the button otherwise.
    Follow(input.keys, mouse);
    Follow(input.handled_keys, mouse);
    HandleMouseButton(mouse);
    if (!ends)
        return;
    input.finger_as_mouse.reset();
    if (!Core().capture)
        TellLeaving(nullptr, mouse); // it points at nothing any more
}

void HandlePinch(const InputEvent& event)
{
    // The target is settled when the pinch begins and stays the same even if the fingers move off
    // it. A disabled window or a captured mouse leaves the whole pinch without one.
    if (event.phase == TouchPhase::Begin)
        input.pinched = IsWindowEnabled(event.window) && !Core().capture ? WindowUnderMouse(event) : nullptr;
    // Also ends it when the window has been destroyed since the beginning.
    if (!FindWindowOf(input.pinched))
        return;
    Pinch pinch = event.pinch;
    pinch.center = ScreenToClient(input.pinched, event.point);
    SendMessageW(input.pinched, WM_PINCH, static_cast<WPARAM>(event.phase), reinterpret_cast<LPARAM>(&pinch));
}

// Where keys go. The desktop may have given them to a window before it told that this one is active, and may give them
// to the owner of a modal window for a moment after that one has appeared.
HWND KeyTarget(const InputEvent& event)
{
    const WindowCore& core = Core();
    const Window* top = FindWindowOf(event.window);
    if (top && core.active != event.window && !(top->extended_style & WS_EX_NOACTIVATE) &&
        IsWindowEnabled(event.window))
        Activate(event.window, WA_ACTIVE);
    // Without a focus the active window itself gets the keys.
    const HWND target = core.focus ? core.focus : core.active;
    return TakesInput(target) ? target : nullptr;
}

void HandleKey(const InputEvent& event, bool repeated)
{
    const HWND target = KeyTarget(event);
    if (event.kind == InputEvent::Kind::KeyUp) {
        if (target)
            Tell(target, WM_KEYUP, event.key, 0, event);
        return;
    }
    // A hot key goes before the focus and works even when no window takes keys. The modifiers must
    // match exactly: one for Ctrl+K doesn't answer to Ctrl+Shift+K. The first match in the list
    // wins, and the window with the focus gets no WM_KEYDOWN.
    for (const HotKey& key : Core().hot_keys) {
        if (key.key != event.key || key.modifiers != event.modifiers)
            continue;
        Tell(key.window, WM_HOTKEY, static_cast<WPARAM>(key.id),
             MakeLong(static_cast<int>(key.modifiers), static_cast<int>(key.key)), event);
        return;
    }
    // The text travels with the message and becomes WM_CHAR only if the loop calls
    // TranslateMessage.
    if (target)
        Tell(target, WM_KEYDOWN, event.key, repeated ? LPARAM{KEY_REPEATED} : 0, event, event.text);
}

// What the user does on purpose: presses, turns, keys and closing. Moves and releases don't count,
// nor does Shift, Ctrl or Alt by itself, which may be held long before the act it belongs to.
bool IsAct(const InputEvent& event)
{
    switch (event.kind) {
    case InputEvent::Kind::MouseDown:
    case InputEvent::Kind::Wheel:
    case InputEvent::Kind::Text:
    case InputEvent::Kind::Close: return true;
    case InputEvent::Kind::Touch: return event.phase == TouchPhase::Begin;
    case InputEvent::Kind::KeyDown: return event.key != VK_SHIFT && event.key != VK_CONTROL && event.key != VK_MENU;
    default: return false;
    }
}

bool IsTyped(const InputEvent& event)
{
    return event.kind >= InputEvent::Kind::KeyDown && event.kind <= InputEvent::Kind::Composition;
}

// An act is for what the user saw. Nothing is for a dialog that has just come by itself. Of one that has gone, Enter
// may come once more, which isn't for the text on the mat, and so may the second half of a double click.
bool IsForScreenBefore(const InputEvent& event)
{
    News& news = input.news;
    if (news.kind == News::Kind::None || !IsAct(event))
        return false;
    const Window* top = FindWindowOf(event.window);
    const bool is_enter = event.kind == InputEvent::Kind::KeyDown && event.key == VK_RETURN;
    // For Enter only a window without an owner counts, so in a dialog that owned the closed one it
    // works at once.
    const bool is_repeated = (is_enter && (!top || !top->owner)) || IsPressedAgain(event);
    // Two ways for the news to end: after a dialog has gone, the first act that isn't a
    // repetition; after either kind, the time to see it. While seen_at is 0 that time hasn't
    // begun, and what is held back is dropped however late it comes.
    if ((news.kind == News::Kind::DialogGone && !is_repeated) || (news.seen_at && event.time >= news.seen_at)) {
        news = {};
        return false;
    }
    // With 500 ms to see and seen_at at 1000, a letter at 900 is dropped and moves seen_at to
    // 1400, so a press at 1200 is dropped as well. Escape is dropped too but doesn't prolong the
    // wait.
    if (news.seen_at && IsTyped(event) && event.key != VK_ESCAPE) // who types on hasn't looked up
        news.seen_at = event.time + news.time_to_see;
    return true;
}

// Whether the input has to wait for the end of a modal window. Escape is for that window wherever the focus was.
bool Interrupts(const InputEvent& event)
{
    const bool is_typed = IsTyped(event);
    // work_seen_since lies time_to_see after the start of the Interruption. Adding the same to
    // Escape means that it waits only if it was pressed before the start; other keys wait until
    // the user could have seen the window.
    const uint64_t early = event.key == VK_ESCAPE ? time_to_see : 0;
    if (!input.end_work)
        return event.act_time + early < input.work_seen_since && event.kind <= InputEvent::Kind::Close &&
               (is_typed || !IsWindowEnabled(event.window));
    // After the first interrupting act all events wait, whatever their kind, so that they are
    // handled in their order once the Interruption is gone.
    if (input.interrupted)
        return true;
    if (!IsAct(event) || (is_typed ? event.key == VK_ESCAPE : IsWindowEnabled(event.window)))
        return false;
    // Set before the call, so that a fetch from inside end_work doesn't call it a second time.
    input.interrupted = true;
    input.end_work();
    return true;
}

// The user or the desktop has moved the window, sized it, or both. The program may still correct the rectangle.
void HandlePlaced(const InputEvent& event)
{
    const Window* window = FindWindowOf(event.window);
    if (!window || !window->top)
        return;
    ChangeState(event.window, event.state, true);
    // Looked up again, because the messages of a changed state may have destroyed the window.
    window = FindWindowOf(event.window);
    if (!window || event.state != NativeState::Normal) {
        ChangePlace(event.window, event.place, true);
        return;
    }
    const RECT before = window->place;
    RECT place = event.place;
    const bool sized = before.Width() != place.Width() || before.Height() != place.Height();
    if (sized) {
        // A side counts as dragged when it has moved. If left goes from 100 to 80 and the width
        // from 300 to 320, the edge is WMSZ_LEFT; with left unchanged it would be WMSZ_RIGHT. The
        // vertical part is added, as the WMSZ values of corners are the sums of their sides.
        UINT edges = before.left != place.left ? WMSZ_LEFT : before.Width() != place.Width() ? WMSZ_RIGHT : 0u;
        edges += before.top != place.top ? WMSZ_TOP : before.Height() != place.Height() ? WMSZ_BOTTOM : 0u;
        SendMessageW(event.window, WM_SIZING, edges, reinterpret_cast<LPARAM>(&place));
    } else if (before != place) {
        SendMessageW(event.window, WM_MOVING, 0, reinterpret_cast<LPARAM>(&place));
    }
    // The last argument is false when a handler has corrected the rectangle, which then differs
    // from what the desktop reported.
    ChangePlace(event.window, place, place == event.place);
}

void HandleDrop(const InputEvent& event)
{
    HWND target = IsWindowEnabled(event.window) ? WindowUnderMouse(event) : nullptr;
    // The nearest ancestor that accepts files gets them; if there is none, the drop is ignored.
    while (target && !(GetWindowLongPtrW(target, GWL_EXSTYLE) & WS_EX_ACCEPTFILES))
        target = GetAncestor(target, GA_PARENT);
    if (!target)
        return;
    // Kept in `input` because the message carries only a pointer and is dispatched later. The next
    // drop replaces it.
    input.dropped = {event.files, ScreenToClient(target, event.point)};
    Tell(target, WM_DROPFILES, reinterpret_cast<WPARAM>(&input.dropped), 0, event);
}

void TellAllTopLevel(UINT message, const InputEvent& event)
{
    for (const Window* window : Core().tops)
        Tell(window->handle, message, 0, 0, event);
}

void EndProcess()
{
    // With the default action restored, the raised signal ends the process right here, and its
    // parent sees SIGTERM as the cause. No destructors or exit handlers run.
    std::signal(SIGTERM, SIG_DFL);
    std::raise(SIGTERM);
}

// False when a window is busy with what must last.
bool TellOfEnd()
{
    bool are_ready = true;
    // `&=` doesn't stop at the first refusal, so each of the windows hears of the end.
    for (const HWND window : GetTopLevelWindows())
        are_ready &= SendMessageW(window, WM_ENDSESSION) == 0;
    return are_ready;
}

void EndSessionSoon()
{
    constexpr int patience = 5000, until_they_are_ready = 20;
    if (input.latest_end)
        return; // the first one counts
    if (TellOfEnd())
        EndProcess();
    // Windows that aren't ready are asked again every 20 ms, for 5 seconds at most, so
    // WM_ENDSESSION may reach a window many times. A latest_end other than 0 also marks that the
    // end is under way.
    input.latest_end = GetTickCount64() + patience;
    SetTimer(nullptr, 0, until_they_are_ready, [](HWND, UINT, uintptr_t, uint32_t) {
        if (TellOfEnd() || GetTickCount64() >= input.latest_end)
            EndProcess();
    });
}

void Handle(const InputEvent& event)
{
    // Read before Follow marks the key as down; afterwards each press would look like a
    // repetition.
    const bool repeated = input.handled_keys[event.key & 255];
    // Goes before the next check, so that the keys stay right even when the act itself is dropped.
    Follow(input.handled_keys, event);
    if (IsForScreenBefore(event))
        return;
    switch (event.kind) {
    case InputEvent::Kind::MouseMove: HandleMouseMove(event); break;
    case InputEvent::Kind::MouseDown:
    case InputEvent::Kind::MouseUp: HandleMouseButton(event); break;
    case InputEvent::Kind::MouseLeave:
        if (!Core().capture)
            TellLeaving(nullptr, event);
        break;
    case InputEvent::Kind::Wheel: HandleWheel(event); break;
    case InputEvent::Kind::Touch: HandleTouch(event); break;
    case InputEvent::Kind::Pinch: HandlePinch(event); break;
    case InputEvent::Kind::KeyDown:
    case InputEvent::Kind::KeyUp: HandleKey(event, repeated); break;
    case InputEvent::Kind::Text:
        if (const HWND target = KeyTarget(event)) {
            for (wchar_t character : event.text)
                Tell(target, WM_CHAR, static_cast<WPARAM>(character), 0, event);
        }
        break;
    case InputEvent::Kind::Composition:
        // Sent at once, as lParam points into this event, which is gone after its handling.
        SendMessageW(KeyTarget(event), WM_COMPOSITION, event.key, reinterpret_cast<LPARAM>(&event.text));
        break;
    case InputEvent::Kind::Close:
        if (IsWindowEnabled(event.window))
            Tell(event.window, WM_CLOSE, 0, 0, event);
        else
            BringUpModalWindow(event.window);
        break;
    case InputEvent::Kind::Placed: HandlePlaced(event); break;
    case InputEvent::Kind::Activated:
        Core().has_keys = true;
        if (IsWindowEnabled(event.window))
            Activate(event.window, WA_ACTIVE);
        else if (const HWND popup = FindEnabledPopup(event.window))
            SetForegroundWindow(popup);
        break;
    case InputEvent::Kind::Deactivated: {
        // When another window of the program is next, that one takes over directly.
        const bool stays = std::any_of(input.events.begin(), input.events.end(), [](const InputEvent& later) {
            return later.kind == InputEvent::Kind::Activated;
        });
        Core().has_keys = stays;
        if (Core().active == event.window && !stays)
            Activate(nullptr, WA_INACTIVE);
        break;
    }
    case InputEvent::Kind::FilesDropped: HandleDrop(event); break;
    case InputEvent::Kind::ScaleChanged:
        if (Window* window = FindWindowOf(event.window); window && window->top) {
            // The picture was drawn in the old scale, so it is dropped before the window is marked
            // for redrawing.
            DropPicture(*window->top);
            InvalidateRect(event.window);
            RedrawInside(*window); // also what lies in frames, as the menu bar
        }
        break;
    case InputEvent::Kind::EndOfSession: EndSessionSoon(); break;
    case InputEvent::Kind::MonitorsChanged: TellAllTopLevel(WM_DISPLAYCHANGE, event); break;
    }
}

void MoveFocus(HWND to)
{
    WindowCore& core = Core();
    const HWND from = core.focus;
    if (from == to)
        return;
    // Changed before anyone is told, so GetFocus already gives the new window during WM_KILLFOCUS.
    // If that handler moves the focus elsewhere, the nested call has done the telling, and
    // WM_SETFOCUS for `to` is left out.
    core.focus = to;
    SendMessageW(from, WM_KILLFOCUS, reinterpret_cast<WPARAM>(to));
    if (core.focus == to)
        SendMessageW(to, WM_SETFOCUS, reinterpret_cast<WPARAM>(from));
}

bool LiesIn(HWND window, HWND top)
{
    return window && (window == top || IsChild(top, window));
}

} // namespace

void OpenInput()
{
    input = Input{};
}

uint64_t ServerTimeToClock(uint32_t time)
{
    const uint64_t now = GetTickCount64();
    if (!time)
        return now;
    // Of both clocks only the lower halves are compared: the server's starts again after 49 days.
    const uint32_t ahead = static_cast<uint32_t>(now) - time;
    // The least difference belongs to the event that was delayed least. At 10000 with server time
    // 4000 the clock is 6000 ahead and the result is 10000. At 10300 with 4200 it is 6100 ahead:
    // 100 ms were delay, and the result is 10200. The signed comparison holds when the 32 bits
    // wrap around.
    if (!input.server_ahead || static_cast<int32_t>(ahead - *input.server_ahead) < 0)
        input.server_ahead = ahead;
    return now - (ahead - *input.server_ahead);
}

void QueueInput(InputEvent event)
{
    if (!event.time)
        event.time = GetTickCount64();
    // A held key doesn't go on after its release, however long each step takes.
    const auto repeats = [&](const InputEvent& last) {
        return last.kind == event.kind && last.key == event.key && last.text == event.text;
    };
    // A repetition is dropped while an equal press still waits. After a release `keys` has the key
    // up, so a new press is queued in any case.
    if (event.kind == InputEvent::Kind::KeyDown && input.keys[event.key & 255] &&
        std::ranges::any_of(input.events, repeats))
        return;
    Follow(input.keys, event);
    if (IsAct(event))
        input.latest_act = event.time;
    // Each event carries the time of the latest act, its own or an earlier one. So the release of
    // a key is judged by Interrupts like the press before it.
    event.act_time = input.latest_act;
    // Of moves that nobody has seen yet, only the last one counts.
    std::deque<InputEvent>& events = input.events;
    // Only neighbours in the queue are joined, so a move never passes a press. A touch or pinch is
    // joined only between two moves, which keeps its beginning and end.
    const auto folds = [&](const InputEvent& last) {
        const bool moves = event.kind == InputEvent::Kind::MouseMove || event.kind == InputEvent::Kind::Placed ||
                           (event.kind >= InputEvent::Kind::Touch && event.kind <= InputEvent::Kind::Pinch &&
                            event.phase == TouchPhase::Move && last.phase == TouchPhase::Move);
        return moves && last.kind == event.kind && last.window == event.window && last.finger == event.finger;
    };
    if (!events.empty() && folds(events.back())) {
        // The points passed over are kept for drawing: moves to A, B and C become one event at C
        // that has passed A and B.
        event.passed = std::move(events.back().passed);
        event.passed.push_back(events.back().point);
        events.pop_back();
    }
    events.push_back(std::move(event));
}

// Also from inside a modal loop, whose callers are not waited for.
void EndSession()
{
    // The windows are told, but their answers aren't looked at: the process ends now whether they
    // are ready or not.
    TellOfEnd();
    EndProcess();
}

// May be true although FetchInput returns false, as events that Interrupts holds back count here
// too.
bool HasInput()
{
    return !input.events.empty() || !input.ready.empty();
}

bool HasWaitingAct()
{
    return std::ranges::any_of(input.events, IsAct);
}

Interruption::Interruption(std::function<void()> end)
{
    // Until this time acts are taken to be meant for what was on the screen before.
    input.work_seen_since = GetTickCount64() + time_to_see;
    input.end_work = std::move(end);
    input.news_before_work = input.news;
    Core().act_time = GetTickCount(); // the rule here is enough for its window
}

Interruption::~Interruption()
{
    input.work_seen_since = 0;
    input.end_work = nullptr;
    input.interrupted = false;
    // Undoes what the modal window has noted at its own start and end, so that the waiting input
    // isn't judged by it.
    input.news = input.news_before_work;
}

// Takes a message out of `ready`, or else handles events until one gives a message. An event may
// give none, being sent directly or dropped, or several. False means that nothing is left but
// events that wait for the end of an Interruption.
bool FetchInput(MSG& message, bool remove)
{
    for (;;) {
        if (input.ready.empty()) {
            size_t next = 0;
            while (next < input.events.size() && Interrupts(input.events[next]))
                ++next;
            if (next == input.events.size())
                return false;
            const InputEvent event = std::move(input.events[next]);
            // Taken out of the queue before it is handled, since a handler may run a modal loop
            // that fetches input and changes the queue.
            input.events.erase(input.events.begin() + static_cast<std::ptrdiff_t>(next));
            // Set before Handle, so that hit tests, hooks and cursor handlers which it calls get
            // the event's own point from GetCursorPos.
            input.handling = IsOfMouse(event);
            input.point = event.point;
            input.passed = event.passed;
            if (input.handling)
                input.pointer_top = event.window;
            // While this isn't 0, NoteDialogStart takes a new dialog for the user's own doing and
            // doesn't hold input back.
            Core().act_time = event.kind <= InputEvent::Kind::Close ? static_cast<uint32_t>(event.time) : 0;
            Handle(event);
            Core().act_time = 0;
            continue;
        }
        message = input.ready.front().message;
        const bool alive = FindWindowOf(message.hwnd) != nullptr;
        // Only looking leaves the message and the state in `input` untouched. Messages for
        // destroyed windows are removed in either case.
        if (alive && !remove)
            return true;
        // Replaced with each message, so text that TranslateMessage wasn't asked for is lost with
        // the next one.
        input.key_text = std::move(input.ready.front().text);
        input.handling = input.ready.front().of_mouse;
        input.point = message.pt;
        input.passed = std::move(input.ready.front().passed);
        input.ready.pop_front();
        if (alive)
            return true;
    }
}

void NoteDialogStart()
{
    // Before the first act of all there is nothing that could hit the dialog by mistake.
    if (input.latest_act && !Core().act_time)
        HoldInputBack(time_to_see);
}

void HoldInputBack(uint32_t milliseconds)
{
    // seen_at begins at 0: acts are dropped until NoteShown starts the time.
    input.news = {News::Kind::DialogCame, milliseconds, 0};
}

void NoteDialogEnd()
{
    input.news = {News::Kind::DialogGone, time_to_see, 0};
}

void NoteShown()
{
    // Only the first showing counts; later ones don't prolong the wait.
    if (!input.news.seen_at)
        input.news.seen_at = GetTickCount64() + input.news.time_to_see;
}

uint32_t GetTimeToSee()
{
    const uint64_t now = GetTickCount64();
    // Also 0 when the news hasn't been shown yet, so this doesn't tell whether input is being held
    // back.
    return input.news.seen_at > now ? static_cast<uint32_t>(input.news.seen_at - now) : 0;
}

void ForgetPress()
{
    input.pressed = nullptr;
}

void EndInputMessage()
{
    input.handling = false;
    Core().act_time = 0;
}

bool TranslateMessage(const MSG& message)
{
    if (message.message != WM_KEYDOWN || input.key_text.empty())
        return false;
    const std::wstring text = std::move(input.key_text);
    // Cleared, so a second call for the same message doesn't write the text twice.
    input.key_text.clear();
    // Goes backwards because each character is put in front: for "ab" first b, then a, which
    // leaves a before b. In front they also come before messages that already wait, such as the
    // key's WM_KEYUP.
    for (size_t i = text.size(); i-- > 0;) {
        MSG character = message;
        character.message = WM_CHAR;
        character.wParam = static_cast<WPARAM>(text[i]);
        input.ready.push_front({character, {}, false, {}});
    }
    return true;
}

// ---- Focus and activation ----

void Activate(HWND handle, UINT how)
{
    WindowCore& core = Core();
    Window* window = FindWindowOf(handle);
    if (core.active == handle || (handle && (!window || !window->top)))
        return;
    // The hook runs while the previous window is still active and before any message is sent.
    if (handle)
        RunHooks(WH_CBT, HCBT_ACTIVATE, reinterpret_cast<WPARAM>(handle), 0);

    const HWND previous = core.active;
    // Set before the messages below, so that handlers which ask for the active window, or activate
    // this one again, find it done.
    core.active = handle;
    if (core.capture && !LiesIn(core.capture, handle))
        ReleaseCapture(); // also ends menus and drop lists
    if (Window* old = FindWindowOf(previous)) {
        // Remembered for the next activation, which gives the focus back to this item.
        if (old->top && LiesIn(core.focus, previous))
            old->top->last_focus = core.focus;
        SendMessageW(previous, WM_ACTIVATE, WA_INACTIVE, reinterpret_cast<LPARAM>(handle));
    }
    if (!handle) {
        MoveFocus(nullptr);
        return;
    }
    const auto place = std::find(core.tops.begin(), core.tops.end(), window);
    // The end of `tops` is the front: with A, B, C, activating A gives B, C, A. WindowFromPoint
    // relies on this order.
    if (place != core.tops.end())
        std::rotate(place, place + 1, core.tops.end());
    SendMessageW(handle, WM_ACTIVATE, how, reinterpret_cast<LPARAM>(previous));
    // The handlers may have destroyed the window, activated another or set the focus themselves;
    // in each case the focus is left as it is.
    window = FindWindowOf(handle);
    if (core.active != handle || !window || !window->top || LiesIn(core.focus, handle))
        return;
    const HWND last = window->top->last_focus;
    MoveFocus(LiesIn(last, handle) && IsWindowVisible(last) && IsWindowEnabled(last) ? last : handle);
}

// The active window is gone or hidden: its owner follows, or else the one that was active before.
void ActivateNext(HWND owner)
{
    WindowCore& core = Core();
    // Cleared directly, so that no WM_KILLFOCUS is sent to a window that no longer exists.
    if (core.focus && !FindWindowOf(core.focus))
        core.focus = nullptr;
    HWND next = IsWindowVisible(owner) ? owner : nullptr;
    if (!next)
        next = FindEnabledPopup(core.active);
    if (!next) {
        Activate(nullptr, WA_INACTIVE);
        return;
    }
    // Raised only while the program has the keyboard; otherwise closing a window would take it
    // from another program.
    if (core.has_keys)
        core.backend->Raise(next, true);
    Activate(next, WA_ACTIVE);
}

HWND SetFocus(HWND handle)
{
    return OnUserInterface([&]() -> HWND {
        WindowCore& core = Core();
        const HWND previous = core.focus;
        Window* window = FindWindowOf(handle);
        if (!handle) {
            MoveFocus(nullptr);
            return previous;
        }
        if (!window)
            return nullptr;
        Window& top = TopOf(*window);
        if (!top.top)
            return nullptr;
        if (!(top.extended_style & WS_EX_NOACTIVATE)) {
            // Noted before activation, which puts the focus on last_focus: the item gets it
            // directly instead of after the window or an earlier item.
            top.top->last_focus = handle;
            if (!(top.style & WS_VISIBLE))
                return previous; // it gets the focus when it appears
            if (core.active != top.handle) {
                if (core.has_keys)
                    core.backend->Raise(top.handle, true);
                Activate(top.handle, WA_ACTIVE);
            }
        }
        // Activation sends messages, whose handlers may have destroyed the window.
        if (FindWindowOf(handle))
            MoveFocus(handle);
        return previous;
    });
}

HWND GetFocus()
{
    return OnUserInterface([] { return Core().focus; });
}

HWND GetActiveWindow()
{
    return OnUserInterface([] { return Core().active; });
}

bool SetForegroundWindow(HWND handle)
{
    return OnUserInterface([&] {
        Window* window = FindWindowOf(handle);
        if (!window || !window->top || !(window->style & WS_VISIBLE))
            return false;
        Core().backend->Raise(handle, true);
        Activate(handle, WA_ACTIVE);
        return true;
    });
}

void InputWindowGone(HWND handle)
{
    WindowCore& core = Core();
    std::erase(input.leave_wanted, handle);
    // Also releases the mouse when a child of the window holds it.
    if (LiesIn(core.capture, handle))
        ReleaseCapture();
    if (core.focus == handle)
        core.focus = nullptr; // the window has had its last message
    if (input.pointer_top == handle)
        input.pointer_top = nullptr;
}

// ---- Mouse ----

HWND SetCapture(HWND handle)
{
    return OnUserInterface([&]() -> HWND {
        WindowCore& core = Core();
        const HWND previous = core.capture;
        Window* window = FindWindowOf(handle);
        if (handle && !window)
            return previous;
        core.capture = handle;
        // Windows that don't get activated, as menus, need the backend's grab to notice presses
        // elsewhere. Grab is called with null only if one was held before.
        const bool grab = window && TopOf(*window).extended_style & WS_EX_NOACTIVATE;
        if (grab || input.grabbed)
            core.backend->Grab(grab ? TopOf(*window).handle : nullptr);
        input.grabbed = grab;
        // Told after the change, so GetCapture already gives the new holder. Taking the mouse
        // again with the same window sends nothing.
        if (previous && previous != handle)
            SendMessageW(previous, WM_CAPTURECHANGED, 0, reinterpret_cast<LPARAM>(handle));
        return previous;
    });
}

bool ReleaseCapture()
{
    SetCapture(nullptr);
    return true;
}

HWND GetCapture()
{
    return OnUserInterface([] { return Core().capture; });
}

POINT GetCursorPos()
{
    // During a mouse message this is where the event happened, though the mouse may have gone on
    // since.
    return OnUserInterface([] { return input.handling ? input.point : Core().backend->GetPointer(); });
}

// The reference leads into the shared state: the next message that is fetched replaces the points,
// so a caller that needs them longer has to copy them.
const std::vector<POINT>& GetPassedPoints()
{
    return input.passed;
}

HWND WindowFromPoint(POINT point)
{
    return OnUserInterface([&]() -> HWND {
        const std::vector<Window*>& tops = Core().tops;
        Window* found = nullptr;
        for (auto top = tops.rbegin(); top != tops.rend(); ++top) {
            // The search goes on after a hit, since an owned window lies above its owner even when
            // the owner is later in the list. With the dialog first and its owner last, the owner
            // is found and then replaced by the dialog.
            const bool is_above = !found || (*top)->owner == found->handle; // whichever of the two is active
            if (is_above && (*top)->style & WS_VISIBLE && (*top)->place.Contains(point) &&
                (*top)->top->state != NativeState::Minimized)
                found = *top;
        }
        return found ? FindUnderMouse(*found, point)->handle : nullptr;
    });
}

HCURSOR SetCursor(HCURSOR cursor)
{
    return OnUserInterface([&]() -> HCURSOR {
        const HCURSOR previous = input.cursor;
        input.cursor = cursor;
        const HWND top = input.pointer_top ? input.pointer_top : Core().active;
        const Window* window = FindWindowOf(top);
        // The backend is only called when the window's cursor really changes, as WM_SETCURSOR
        // comes with each move.
        if (window && window->top && std::exchange(window->top->cursor, cursor) != cursor)
            Core().backend->SetCursor(top, cursor);
        return previous;
    });
}

bool TrackMouseEvent(HWND handle, UINT flags)
{
    return OnUserInterface([&] {
        // Erased in any case: asking twice still gives one WM_MOUSELEAVE, and TME_CANCEL needs no
        // more than this.
        std::erase(input.leave_wanted, handle);
        if (!FindWindowOf(handle))
            return false;
        if (!(flags & TME_CANCEL))
            input.leave_wanted.push_back(handle);
        return true;
    });
}

// ---- Keyboard ----

short GetKeyState(int key)
{
    // -1 has all bits set, so both a test for a negative value and one for the highest bit work.
    return OnUserInterface([&] { return static_cast<short>(input.handled_keys[key & 255] ? -1 : 0); });
}

short GetAsyncKeyState(int key)
{
    return OnUserInterface([&] { return static_cast<short>(input.keys[key & 255] ? -1 : 0); });
}

bool IsKeyHeld(UINT key)
{
    // The backend is asked as well, for a key whose press never came here as an event.
    return OnUserInterface([&] { return input.keys[key & 255] || Core().backend->IsKeyHeld(key); });
}

bool RegisterHotKey(HWND handle, int id, UINT modifiers, UINT key)
{
    return OnUserInterface([&] {
        if (!FindWindowOf(handle))
            return false;
        // The same id of the same window is replaced rather than entered twice.
        UnregisterHotKey(handle, id);
        Core().hot_keys.push_back({handle, id, modifiers, key});
        return true;
    });
}

bool UnregisterHotKey(HWND handle, int id)
{
    return OnUserInterface([&] {
        return std::erase_if(Core().hot_keys, [&](const HotKey& key) { return key.window == handle && key.id == id; }) >
               0;
    });
}

void SetTextInputArea(HWND handle, const RECT& area)
{
    OnUserInterface([&] {
        if (Window* window = FindWindowOf(handle); window && TopOf(*window).top)
            Core().backend->SetTextInputArea(TopOf(*window).handle, ClientToScreen(handle, area));
    });
}

bool MessageBeep(UINT)
{
    OnUserInterface([] { Core().backend->Beep(); });
    return true;
}

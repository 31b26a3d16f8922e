// The queue and the loop, calls from other threads, timers and hooks.
#include "platform/system/clock.h"
#include "platform/system/threads.h"
#include "platform/windows/dialog.h"
#include "platform/windows/private/menu_core.h"
#include "platform/windows/private/window_core.h"

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <cstdio>
#include <cstdlib>
#include <glib.h>
#include <mutex>
#include <utility>

namespace {

// However many messages there are, the desktop gets its turn this often.
constexpr uint64_t desktop_interval = 8;

// A program without a display that waits this long for other threads has locked itself up.
constexpr uint32_t headless_patience = 120000;

// Lives on the stack of the thread that asks, in RunOnUserInterface, which doesn't return before
// `done` is set. Both sides touch `done` under the queue's mutex.
struct Call {
    const std::function<void()>* work;
    bool done = false;
};

// What other threads reach.
struct Queue {
    std::mutex mutex;
    std::condition_variable answered;
    std::deque<MSG> posted;
    std::deque<Call*> calls;
    // Atomic because OnUserInterfaceThread reads it without the mutex.
    std::atomic<bool> open = false;
    // Lets FetchFirst pass by without taking the mutex when nothing has come in.
    std::atomic<bool> busy = false; // something of the above is there
};
Queue queue;

thread_local bool on_user_interface_thread = false;
bool quit = false;
int exit_code = 0;
uint64_t desktop_served = 0;

MSG MakeMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam)
{
    // PeekMessageW puts a message's time back into act_time, so what is posted while handling a
    // message inherits its time. Other threads keep away from Core() and send 0.
    return {window, message, wParam, lParam, on_user_interface_thread ? Core().act_time : 0, {}};
}

// Lets the desktop and all else that waits on GLib's main loop report; `patience` in milliseconds of real time. False
// when the time ran out first.
bool ServeDesktop(uint32_t patience = 0)
{
    desktop_served = GetTickCount64();
    if (!patience) {
        // Without patience nothing blocks: it goes on until no source is ready.
        while (g_main_context_iteration(nullptr, false)) {
        }
        return true;
    }
    bool expired = false;
    // Bounds the blocking iteration below. That one returns after whatever source comes first, so
    // a true result says that something happened, not what.
    GSource* alarm = g_timeout_source_new(patience);
    const auto ring = [](gpointer data) -> gboolean {
        *static_cast<bool*>(data) = true;
        return G_SOURCE_REMOVE;
    };
    g_source_set_callback(alarm, ring, &expired, nullptr);
    g_source_attach(alarm, nullptr);
    g_main_context_iteration(nullptr, true);
    // The alarm points to a local variable and must be gone before the function returns, whether
    // it rang or not.
    g_source_destroy(alarm);
    g_source_unref(alarm);
    return !expired;
}

// Whether there were any. `lock` is held again when no call is left.
bool ServeCalls(std::unique_lock<std::mutex>& lock)
{
    const bool called = !queue.calls.empty();
    // A call from another thread doesn't belong to the user's act at hand, so messages that it
    // posts shouldn't carry that time.
    const uint32_t act_time = std::exchange(Core().act_time, 0);
    while (!queue.calls.empty()) {
        Call* call = queue.calls.front();
        // Taken out before it runs: the work may itself serve calls and would otherwise meet this
        // one again.
        queue.calls.pop_front();
        // The work may post messages, which takes the same mutex.
        lock.unlock();
        (*call->work)();
        lock.lock();
        // Done and notified under the lock: as soon as the waiting thread gets the mutex it may
        // return, and the call is gone with its stack.
        call->done = true;
        // Several threads may wait on the one condition, each for its own call.
        queue.answered.notify_all();
    }
    Core().act_time = act_time;
    return called;
}

bool ServeCalls()
{
    std::unique_lock lock(queue.mutex);
    return ServeCalls(lock);
}

// What isn't drawn, because somebody changes what it shows, doesn't act on that either: its posted messages and timers
// wait.
bool IsFrozen(HWND handle)
{
    const Window* window = FindWindowOf(handle);
    // A frozen window freezes everything inside it, so the search goes up through the parents
    // until one has redraw switched off.
    while (window && window->redraw)
        window = window->parent;
    return window;
}

bool FetchPosted(MSG& message, bool remove)
{
    std::lock_guard lock(queue.mutex);
    // Messages of frozen windows keep their place while later ones overtake them. Those whose
    // window is gone are dropped even when the caller only peeks.
    for (auto next = queue.posted.begin(); next != queue.posted.end();) {
        const bool alive = !next->hwnd || FindWindowOf(next->hwnd);
        if (alive && IsFrozen(next->hwnd)) {
            ++next;
            continue;
        }
        // Also filled from messages that are then dropped, so its content means nothing when the
        // result is false.
        message = *next;
        if (remove || !alive)
            next = queue.posted.erase(next);
        if (alive)
            return true;
    }
    // Frozen messages keep this true, so they are looked at again at each fetch. The mutex ensures
    // that nothing posted meanwhile is missed.
    queue.busy = !queue.calls.empty() || !queue.posted.empty();
    return false;
}

// A timer that was due by `now`.
bool FetchTimer(MSG& message, bool remove, uint64_t now)
{
    WindowTimer* next = nullptr;
    for (WindowTimer& timer : Core().timers) {
        // The one that has been due longest wins; of equals, the one set first.
        if (timer.due <= now && (!next || timer.due < next->due) && !IsFrozen(timer.window))
            next = &timer;
    }
    if (!next)
        return false;
    message = MakeMessage(next->window, WM_TIMER, next->id, reinterpret_cast<LPARAM>(next->procedure));
    // Counted from now, not from when it was due, so a late timer doesn't fire repeatedly to catch
    // up: due at 1000 with a period of 100 but fetched at 1250, it comes next at 1350.
    if (remove)
        next->due = GetTickCount64() + next->period;
    return true;
}

// A hand that moves without a pause must not keep what it moves from being drawn: whatever has waited too long comes
// between two messages of the user.
bool FetchOverdue(MSG& message, bool remove)
{
    constexpr uint64_t patience = 40;
    static bool had_its_turn = false;
    // Flips at each fetch while input waits, so overdue work gets at most every second turn and
    // the input isn't held up either.
    had_its_turn = !had_its_turn && HasInput();
    // Early on, the subtraction below would wrap around.
    if (!had_its_turn || GetTickCount64() < patience)
        return false;
    const uint64_t since = GetTickCount64() - patience;
    // At 1000 the limit is 960: a painting that has waited since 950 gets its turn, one from 970
    // doesn't.
    return (Core().paint_waits && Core().paint_waits_since < since && FetchPaint(message)) ||
           FetchTimer(message, remove, since);
}

// In the order of platform/windows/window.h.
bool FetchFirst(MSG& message, bool remove)
{
    if (queue.busy) {
        if (ServeCalls()) { // one may have ended the loop, and the next message is for whoever waits for that
            message = {};
            return true;
        }
        if (FetchPosted(message, remove))
            return true;
    }
    if (FetchOverdue(message, remove) || FetchInput(message, remove))
        return true;
    // Comes after posted messages and input, but ahead of ordinary painting.
    if (quit) {
        message = MakeMessage(nullptr, WM_QUIT, exit_code, 0);
        // Taking the message uses it up, so one PostQuitMessage ends one loop; peeking leaves it
        // there.
        quit = !remove;
        return true;
    }
    return FetchPaint(message);
}

bool FetchMessage(MSG& message, bool remove)
{
    EndInputMessage();
    if (GetTickCount64() - desktop_served >= desktop_interval)
        ServeDesktop();
    if (FetchFirst(message, remove))
        return true;
    // The desktop may have brought something, so everything is asked once more. Timers that aren't
    // overdue come last, when nothing else is left.
    ServeDesktop();
    return FetchFirst(message, remove) || FetchTimer(message, remove, GetTickCount64());
}

std::optional<uint32_t> TimeToNextTimer()
{
    std::optional<uint32_t> time;
    const uint64_t now = GetTickCount64();
    for (const WindowTimer& timer : Core().timers) {
        // FetchTimer passes these over, so an overdue one would give a rest of 0 again and again
        // and keep the loop from sleeping.
        if (IsFrozen(timer.window))
            continue;
        const uint32_t rest = timer.due > now ? static_cast<uint32_t>(timer.due - now) : 0;
        time = std::min(time.value_or(rest), rest);
    }
    return time;
}

void WaitForMessage()
{
    // What follows takes one step, an action or a wait, and returns; the caller then looks for
    // messages again.
    ShowDamage();
    NoteShown();
    WindowCore& core = Core();
    if (!core.idle_actions.empty() || core.standing_idle_action)
        AdvanceClock(GetTimeToSee()); // who acts there has looked first
    if (!core.idle_actions.empty()) {
        // Moved out and removed first, since the action may add others or run a loop that comes
        // back here.
        const std::function<void()> action = std::move(core.idle_actions.front());
        core.idle_actions.pop_front();
        action();
        return;
    }
    if (core.standing_idle_action)
        return core.standing_idle_action();
    const std::optional<uint32_t> timer = TimeToNextTimer();
    if (timer && IsClockStopped()) {
        // With the clock stopped nobody sits the time out: if nothing reports within a real
        // millisecond, the clock jumps to the next timer.
        if (!ServeDesktop(1)) // other threads may be at work, in real time
            AdvanceClock(*timer);
        return;
    }
    if (timer) {
        // At least 1, because 0 would mean not to wait at all.
        ServeDesktop(std::max(*timer, 1u));
        return;
    }
    if (!core.headless) {
        desktop_served = GetTickCount64();
        g_main_context_iteration(nullptr, true);
        return;
    }
    if (!ServeDesktop(headless_patience)) {
        std::fputs("The program waits for input that nobody will give.\n", stderr);
        std::abort();
    }
}

// How the user-interface thread waits for other threads (platform/system/threads.h).
bool ServeUntil(const std::function<bool()>& is_done, uint32_t milliseconds)
{
    ShowDamage();
    const gint64 end = g_get_monotonic_time() + gint64{milliseconds} * 1000;
    for (;;) {
        // The thread that is waited for may itself be stuck in RunOnUserInterface, waiting for
        // this one; without serving it, neither would go on.
        ServeCalls();
        if (is_done())
            return true;
        if (milliseconds == wait_forever) {
            g_main_context_iteration(nullptr, true);
            continue;
        }
        const gint64 rest = end - g_get_monotonic_time();
        if (rest <= 0)
            break;
        // Rounded up, so that a rest of 400 microseconds still waits 1 millisecond rather than
        // spinning with 0.
        ServeDesktop(static_cast<uint32_t>(rest / 1000 + 1));
    }
    // The wait took real time, which a stopped clock doesn't notice by itself.
    if (IsClockStopped())
        AdvanceClock(milliseconds);
    return false;
}

} // namespace

bool OnUserInterfaceThread()
{
    // While the queue is closed every thread counts as this one, so work runs directly where it is
    // asked for.
    return on_user_interface_thread || !queue.open;
}

// The thread that calls this becomes the user-interface thread.
void OpenMessages()
{
    std::lock_guard lock(queue.mutex);
    queue.open = true;
    on_user_interface_thread = true;
    quit = false;
    desktop_served = 0;
    SetUserInterfaceThread({ServeUntil, [] { g_main_context_wakeup(nullptr); }});
}

std::unique_ptr<Backend> CloseMessages()
{
    std::unique_lock lock(queue.mutex);
    // Releases the threads that still wait. The lock is held from the last call until the queue is
    // closed, so no new one can slip in and wait for ever.
    ServeCalls(lock);
    // Taken out before the core is reset, so that the backend outlives it in the caller's hands.
    std::unique_ptr<Backend> backend = std::move(Core().backend);
    Core() = WindowCore{};
    queue.open = false;
    on_user_interface_thread = false;
    queue.posted.clear();
    queue.busy = false;
    ClearUserInterfaceThread();
    return backend;
}

// ---- Other threads ----

void RunOnUserInterface(const std::function<void()>& work)
{
    if (OnUserInterfaceThread()) {
        work();
        return;
    }
    Call call{&work};
    std::unique_lock lock(queue.mutex);
    // Asked again under the lock, as the first look was without it.
    if (!queue.open) { // closed meanwhile: there are no windows left to guard
        lock.unlock();
        work();
        return;
    }
    queue.calls.push_back(&call);
    queue.busy = true;
    g_main_context_wakeup(nullptr);
    // The condition also wakes for other threads' calls, hence the check of this one's own flag.
    queue.answered.wait(lock, [&] { return call.done; });
}

// ---- Messages ----

LRESULT SendMessageW(HWND handle, UINT message, WPARAM wParam, LPARAM lParam)
{
    return OnUserInterface([&]() -> LRESULT {
        const Window* window = FindWindowOf(handle);
        return window ? window->procedure(handle, message, wParam, lParam) : 0;
    });
}

bool PostMessageW(HWND handle, UINT message, WPARAM wParam, LPARAM lParam)
{
    // Other threads don't look at the windows. Their messages to a window that is gone are
    // accepted, and FetchPosted drops them.
    if (on_user_interface_thread && handle && !FindWindowOf(handle))
        return false;
    std::lock_guard lock(queue.mutex);
    if (!queue.open)
        return false;
    queue.posted.push_back(MakeMessage(handle, message, wParam, lParam));
    queue.busy = true;
    if (!on_user_interface_thread)
        g_main_context_wakeup(nullptr);
    return true;
}

void PostQuitMessage(int code)
{
    OnUserInterface([&] {
        // A flag rather than a queued message: FetchFirst makes WM_QUIT from it when nothing more
        // urgent is there.
        quit = true;
        exit_code = code;
    });
}

bool PeekMessageW(MSG& message, UINT flags)
{
    const bool remove = flags & PM_REMOVE;
    if (!FetchMessage(message, remove))
        return false;
    Core().act_time = message.time;
    // Hooks get the message itself and may change it before the caller sees it.
    RunHooks(WH_GETMESSAGE, HC_ACTION, flags, reinterpret_cast<LPARAM>(&message));
    return true;
}

bool GetMessageW(MSG& message)
{
    while (!PeekMessageW(message, PM_REMOVE))
        WaitForMessage();
    return message.message != WM_QUIT;
}

void RunLoop(const std::function<bool()>& is_done, const std::function<void(MSG&)>& handle)
{
    const MessageLoop loop{is_done, handle};
    // HandleMessage hands messages to the innermost loop. The entry points to a local variable and
    // has to be removed before returning.
    Core().loops.push_back(&loop);
    MSG message;
    while (!is_done()) {
        if (!PeekMessageW(message, PM_REMOVE)) {
            if (!is_done()) // another thread's call may just have ended it
                WaitForMessage();
        } else if (message.message == WM_QUIT) {
            // This loop has used up the message, so it is posted again, with its code, for the
            // loop outside.
            PostQuitMessage(static_cast<int>(message.wParam));
            break;
        } else {
            handle(message);
        }
    }
    std::erase(Core().loops, &loop);
}

void HandleMessage(MSG& message)
{
    if (!Core().loops.empty()) {
        Core().loops.back()->handle(message);
    } else if (!IsDialogMessageW(GetActiveWindow(), message)) {
        TranslateMessage(message);
        DispatchMessageW(message);
    }
}

LRESULT DispatchMessageW(const MSG& message)
{
    // A timer with a procedure of its own bypasses the window. One without goes to the window as
    // an ordinary message.
    if (message.message == WM_TIMER && message.lParam) {
        reinterpret_cast<TIMERPROC>(message.lParam)(message.hwnd, WM_TIMER, message.wParam, message.time);
        return 0;
    }
    if (message.message == WM_PAINT) {
        DispatchPaint(message);
        return 0;
    }
    return SendMessageW(message.hwnd, message.message, message.wParam, message.lParam);
}

LRESULT CallWindowProcW(WNDPROC procedure, HWND handle, UINT message, WPARAM wParam, LPARAM lParam)
{
    return procedure ? procedure(handle, message, wParam, lParam) : 0;
}

LRESULT DefWindowProcW(HWND handle, UINT message, WPARAM wParam, LPARAM lParam)
{
    Window* window = FindWindowOf(handle);
    if (!window)
        return 0;
    const HWND parent = window->parent ? window->parent->handle : nullptr;
    switch (message) {
    case WM_PAINT: {
        PAINTSTRUCT paint;
        // Nothing is drawn, but the pair marks the area as painted; otherwise it would ask for
        // painting again.
        BeginPaint(handle, paint);
        EndPaint(handle, paint);
        return 0;
    }
    case WM_ERASEBKGND:
        if (!window->kind->background)
            return 0;
        FillRect(reinterpret_cast<HDC>(wParam), GetClient(*window), window->kind->background);
        return 1;
    case WM_NCPAINT: {
        const HDC dc = GetWindowDC(handle);
        FrameRect(dc, {0, 0, window->place.Width(), window->place.Height()}, GetSysColorBrush(COLOR_WINDOWFRAME));
        ReleaseDC(handle, dc);
        return 0;
    }
    case WM_CTLCOLORDLG:
    case WM_CTLCOLORSTATIC:
    case WM_CTLCOLORBTN:
        return reinterpret_cast<LRESULT>(window->kind->background ? window->kind->background
                                                                  : GetSysColorBrush(COLOR_BTNFACE));
    case WM_CTLCOLOREDIT:
    case WM_CTLCOLORLISTBOX: return reinterpret_cast<LRESULT>(GetSysColorBrush(COLOR_WINDOW));
    case WM_SETTEXT:
        // The parameter points to a std::wstring, not to bare characters, and so it does for
        // WM_GETTEXT.
        window->text = *reinterpret_cast<const std::wstring*>(lParam);
        if (window->top && window->top->created)
            Core().backend->SetTitle(handle, window->text, window->kind->icon);
        return 1;
    case WM_GETTEXT: *reinterpret_cast<std::wstring*>(lParam) = window->text; return 1;
    case WM_SETFONT:
        window->font = reinterpret_cast<HFONT>(wParam);
        if (lParam)
            InvalidateRect(handle);
        return 0;
    case WM_GETFONT: return reinterpret_cast<LRESULT>(window->font);
    case WM_SETREDRAW:
        window->redraw = wParam != 0;
        // Has the painting looked at again, so that what was held back while frozen can appear.
        Core().paint_waits = true;
        return 0;
    case WM_CLOSE: DestroyWindow(handle); return 0;
    case WM_NCHITTEST: return HTCLIENT;
    case WM_SETCURSOR:
        // The parents come first, and an answer from one of them settles it.
        if (parent && SendMessageW(parent, WM_SETCURSOR, wParam, lParam))
            return 1;
        // A parent that is asked on behalf of its child ends up here too and must leave the choice
        // to the child.
        if (reinterpret_cast<HWND>(wParam) != handle)
            return 0;
        SetCursor(window->kind->cursor ? window->kind->cursor : LoadSystemCursor(IDC_ARROW));
        return 1;
    case WM_KEYDOWN: return UseMenuKey(handle, static_cast<UINT>(wParam));
    case WM_RBUTTONUP: {
        // Signed, because positions can be negative when the pointer is outside the window.
        const POINT point = ClientToScreen(handle, POINT{SignedLowWord(lParam), SignedHighWord(lParam)});
        return SendMessageW(handle, WM_CONTEXTMENU, reinterpret_cast<WPARAM>(handle), MakeLong(point.x, point.y));
    }
    case WM_KEYUP: {
        if (wParam != VK_APPS)
            return 0;
        // The key has no position of its own, so the menu opens near the window's upper left
        // corner.
        const POINT point = ClientToScreen(handle, POINT{8, 8});
        return SendMessageW(handle, WM_CONTEXTMENU, reinterpret_cast<WPARAM>(handle), MakeLong(point.x, point.y));
    }
    case WM_CONTEXTMENU:
    case WM_MOUSEWHEEL:
    case WM_MOUSEHWHEEL: return parent ? SendMessageW(parent, message, wParam, lParam) : 0;
    case WM_PRINT: PrintWindow(handle, reinterpret_cast<HDC>(wParam), static_cast<UINT>(lParam)); return 1;
    default: return 0;
    }
}

// ---- Timers ----

uintptr_t SetTimer(HWND handle, uintptr_t id, UINT milliseconds, TIMERPROC procedure)
{
    return OnUserInterface([&]() -> uintptr_t {
        std::vector<WindowTimer>& timers = Core().timers;
        if (handle && !FindWindowOf(handle))
            return 0;
        static uintptr_t last_id = 0;
        // A timer without window and id gets a new id. With a window, 0 is an id like others.
        if (!handle && !id)
            id = ++last_id;
        // Setting the same id for the same window again replaces the timer.
        KillTimer(handle, id);
        // With a period of 0 a timer would be due again at once, without the clock moving on.
        const UINT period = std::max(milliseconds, 1u);
        timers.push_back({handle, id, period, GetTickCount64() + period, procedure});
        // 0 means failure, so a window's timer with the id 0 reports 1.
        return id ? id : 1;
    });
}

bool KillTimer(HWND handle, uintptr_t id)
{
    return OnUserInterface([&] {
        return std::erase_if(Core().timers,
                             [&](const WindowTimer& timer) { return timer.window == handle && timer.id == id; }) > 0;
    });
}

void ForgetWindow(HWND handle)
{
    std::erase_if(Core().timers, [&](const WindowTimer& timer) { return timer.window == handle; });
    std::erase_if(Core().hot_keys, [&](const HotKey& key) { return key.window == handle; });
}

// ---- Hooks ----

namespace {

// Asks the hooks of a kind that were set before `end`, the latest first.
LRESULT RunHookBefore(size_t end, HookKind kind, int code, WPARAM wParam, LPARAM lParam)
{
    const std::vector<std::unique_ptr<WindowHook>>& hooks = Core().hooks;
    // Runs one hook at most; whether earlier ones get their turn is up to that hook, through
    // CallNextHookEx. The limit is cut to the size, so SIZE_MAX means all.
    for (size_t i = std::min(end, hooks.size()); i-- > 0;) {
        if (hooks[i]->kind == kind)
            return hooks[i]->procedure(code, wParam, lParam);
    }
    return 0;
}

} // namespace

LRESULT RunHooks(HookKind kind, int code, WPARAM wParam, LPARAM lParam)
{
    return RunHookBefore(SIZE_MAX, kind, code, wParam, lParam);
}

HHOOK SetWindowsHookExW(HookKind kind, HOOKPROC procedure)
{
    return OnUserInterface([&]() -> HHOOK {
        // The handle is the hook's address, which stays the same when the vector grows because
        // each hook is allocated separately.
        Core().hooks.push_back(std::make_unique<WindowHook>(WindowHook{kind, procedure}));
        return Core().hooks.back().get();
    });
}

bool UnhookWindowsHookEx(HHOOK hook)
{
    return OnUserInterface(
        [&] { return std::erase_if(Core().hooks, [&](const auto& other) { return other.get() == hook; }) > 0; });
}

LRESULT CallNextHookEx(HHOOK hook, int code, WPARAM wParam, LPARAM lParam)
{
    const std::vector<std::unique_ptr<WindowHook>>& hooks = Core().hooks;
    for (size_t i = 0; i < hooks.size(); ++i) {
        // Of three hooks of a kind, RunHooks asks number 2; when that one passes on, the search
        // ends before 2 and finds 1.
        if (hooks[i].get() == hook)
            return RunHookBefore(i, hook->kind, code, wParam, lParam);
    }
    // A hook that has been removed meanwhile has no place in the row, so the chain ends here.
    return 0;
}

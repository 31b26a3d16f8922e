// What the files of the window core share: window.cpp (classes, making, the tree), placement.cpp, messages.cpp (queue,
// loop, timers, hooks), input.cpp (mouse, keys, focus) and painting.cpp. Only the user-interface thread gets in here,
// by OnUserInterface.
#pragma once

#include "platform/windows/private/backend.h"

#include <array>
#include <deque>
#include <memory>
#include <type_traits>
#include <unordered_map>
#include <vector>

struct WindowClass {
    std::wstring name;
    UINT style = 0;
    WNDPROC procedure = nullptr;
    HICON icon = nullptr;
    HCURSOR cursor = nullptr;
    HBRUSH background = nullptr;
};

// What only a window on the screen has.
struct TopLevel {
    bool created = false; // the desktop knows it
    NativeState state = NativeState::Normal;
    RECT normal_place;
    SIZE smallest_size;
    std::optional<HCURSOR> cursor; // the one that the desktop shows over it
    HWND last_focus = nullptr;     // to go back to when it is active again

    cairo_surface_t* picture = nullptr; // the whole window with all its children
    SIZE picture_size;
    double scale = 1;
    RECT damage; // drawn, but not shown yet

    ~TopLevel();
};

struct Window {
    HWND handle = nullptr;
    WindowClass* kind = nullptr;
    WNDPROC procedure = nullptr;
    std::wstring text;
    HFONT font = nullptr;
    UINT style = 0, extended_style = 0;
    int id = 0;
    std::array<intptr_t, 4> values = {}; // GWLP_USERDATA to DWLP_MSGRESULT
    std::shared_ptr<void> state;

    Window* parent = nullptr; // none: it has `top`
    HWND owner = nullptr;
    std::vector<Window*> children; // the lowest first
    std::unique_ptr<TopLevel> top;

    RECT place; // in the parent's client area, or on the screen
    RECT frame; // SetFrame
    bool ending = false;

    RECT update; // to be drawn anew, in client coordinates
    bool erase = false;
    bool draw_frame = false;
    bool invalidated = false; // since its last WM_PAINT began
    bool redraw = true;       // WM_SETREDRAW
};

struct WindowTimer {
    HWND window;
    uintptr_t id;
    UINT period;
    uint64_t due;
    TIMERPROC procedure;
};

struct HotKey {
    HWND window;
    int id;
    UINT modifiers, key;
};

struct WindowHook {
    HookKind kind;
    HOOKPROC procedure;
};

struct MessageLoop {
    std::function<bool()> is_done;
    std::function<void(MSG&)> handle;
};

struct WindowCore {
    std::unique_ptr<Backend> backend;
    bool headless = false;
    bool stopped_clock = false;

    std::unordered_map<HWND, std::unique_ptr<Window>> windows;
    std::unordered_map<std::wstring, std::unique_ptr<WindowClass>> classes; // by name in small letters
    std::vector<Window*> tops;                                              // the last active one last
    uintptr_t last_handle = 0x100;

    HWND active = nullptr, focus = nullptr, capture = nullptr;
    bool has_keys = true;  // or else another program, which is left at work
    uint32_t act_time = 0; // GetTickCount when the user did what led to the message that is handled; 0: nobody did

    std::vector<WindowTimer> timers;
    std::vector<HotKey> hot_keys;
    std::vector<std::unique_ptr<WindowHook>> hooks; // the last one is asked first
    std::deque<std::function<void()>> idle_actions;
    std::function<void()> standing_idle_action; // when there is none of those
    std::vector<const MessageLoop*> loops;      // those that run, the innermost last
    // Native widgets that lie over windows look where these are, whenever the screen is brought up to date.
    std::vector<std::pair<const void*, std::function<void()>>> followers;
    bool paint_waits = false; // some window may have something to draw
    uint64_t paint_waits_since = 0;
};
WindowCore& Core();

bool OnUserInterfaceThread(); // also true before OpenPlatform, when there are no windows to guard

template<class Work>
auto OnUserInterface(Work&& work)
{
    using Result = std::invoke_result_t<Work>;
    if (OnUserInterfaceThread())
        return work();
    if constexpr (std::is_void_v<Result>) {
        RunOnUserInterface(work);
    } else {
        Result result{};
        RunOnUserInterface([&] { result = work(); });
        return result;
    }
}

// ---- The tree (window.cpp) ----

Window* FindWindowOf(HWND);
Window& TopOf(Window&);
HWND FindEnabledPopup(HWND owner); // the modal window that keeps `owner` from being used

// ---- Places and visibility (placement.cpp) ----

bool IsShown(const Window&);          // with all that hold it
bool TakesInput(HWND);                // neither it nor its top-level window is disabled
RECT GetInsets(const Window&);        // from the window's rectangle to its client area
POINT GetClientOrigin(const Window&); // in the picture of its top-level window
POINT GetWindowOrigin(const Window&); // the same for the whole window
RECT GetClient(const Window&);        // from 0, 0
void ShowTopLevel(HWND, int command);
void ChangePlace(HWND, const RECT&, bool told_by_desktop);
void ChangeState(HWND, NativeState, bool told_by_desktop);
void RedrawInside(const Window&); // all that it holds
void SendSize(HWND);              // WM_SIZE
void SendMove(HWND);              // WM_MOVE
void LetFocusGo(const Window&);   // the window can't have it any longer

// ---- Messages (messages.cpp) ----

void OpenMessages();
std::unique_ptr<Backend> CloseMessages(); // ends the core; the back end is left to the caller
void ForgetWindow(HWND);                  // its timers and hot keys
void HandleMessage(MSG&);                 // as the innermost loop does
LRESULT RunHooks(HookKind, int code, WPARAM, LPARAM);

// ---- Input (input.cpp) ----

void OpenInput();
bool HasInput(); // by the mouse or keys, not fetched yet
// The next message of the user, while there is any. May send messages by itself.
bool FetchInput(MSG&, bool remove);
// What a dialog that comes by itself gets of the user begins only when it was there to be seen. One that the user has
// just opened takes everything at once.
void NoteDialogStart();
void NoteDialogEnd();
void NoteShown();        // what has changed is on the screen
uint32_t GetTimeToSee(); // that is still needed
void ForgetPress();      // what comes next is no double click
void EndInputMessage();  // its handler has returned: GetCursorPos asks the desktop again
void InputWindowGone(HWND);
void Activate(HWND top, UINT how);
void ActivateNext(HWND owner); // of the active window, which is gone or hidden

// ---- Painting (painting.cpp) ----

bool FetchPaint(MSG&);
void DispatchPaint(const MSG&);
void ShowDamage(); // of all windows
void DropPicture(TopLevel&);
void PrintWindow(HWND, HDC target, UINT flags);
void InvalidateOnParent(const Window&); // where it lies or lay

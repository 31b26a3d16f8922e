// Windows and their messages, input, timers, hooks and monitors.
//
// A window is its class's procedure, which gets messages. Those of the user and of PostMessageW wait until GetMessageW
// fetches them, in the order: sent by other threads, posted, input, quit, paint, timer. Coordinates are pixels of an
// ordinary screen; on a screen with more, everything is drawn finer, not smaller.
//
// Any thread may call these functions. Those that don't belong to the user-interface thread wait while it carries out
// the call.
#pragma once

#include "platform/system/rect.h"
#include "platform/system/types.h"
#include "platform/windows/input.h"

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

// Opens the display; without one (`headless`), windows only exist in memory, time stands still while nothing happens,
// and platform/windows/testing.h plays the user. False when there is no display.
bool OpenPlatform(bool headless);
void ClosePlatform(); // every window goes without a word, so that a test can start anew

// ---- Window classes ----

using WNDPROC = LRESULT (*)(HWND, UINT message, WPARAM, LPARAM);

LRESULT DefWindowProcW(HWND, UINT message, WPARAM, LPARAM);
LRESULT CallWindowProcW(WNDPROC, HWND, UINT message, WPARAM, LPARAM);

enum : UINT {
    CS_HREDRAW = 1, // drawn anew when its width changes
    CS_VREDRAW = 2,
    CS_DBLCLKS = 4, // the second press of a double click comes as WM_LBUTTONDBLCLK
};

struct WNDCLASSEXW {
    UINT style = 0;
    WNDPROC lpfnWndProc = DefWindowProcW;
    HICON hIcon = nullptr;
    HCURSOR hCursor = nullptr;
    HBRUSH hbrBackground = nullptr; // the class owns it
    std::wstring lpszClassName{};   // letter case doesn't matter
};
bool RegisterClassExW(const WNDCLASSEXW&); // false when the name is taken
std::wstring GetClassNameW(HWND);

enum ClassValue { GCLP_HCURSOR, GCLP_HBRBACKGROUND, GCLP_HICON, GCL_STYLE, GCLP_WNDPROC };
intptr_t GetClassLongPtrW(HWND, ClassValue);
intptr_t SetClassLongPtrW(HWND, ClassValue, intptr_t value); // for all windows of the class; the previous value

// ---- Making and ending windows ----

// The lower 16 bits belong to the class.
inline constexpr UINT WS_OVERLAPPED = 0;
inline constexpr UINT WS_POPUP = 0x80000000;
inline constexpr UINT WS_CHILD = 0x40000000;
inline constexpr UINT WS_MINIMIZE = 0x20000000;
inline constexpr UINT WS_VISIBLE = 0x10000000;
inline constexpr UINT WS_DISABLED = 0x08000000;
inline constexpr UINT WS_CLIPSIBLINGS = 0x04000000; // drawing always spares what lies above
inline constexpr UINT WS_CLIPCHILDREN = 0x02000000; // children aren't drawn anew with their parent
inline constexpr UINT WS_MAXIMIZE = 0x01000000;
inline constexpr UINT WS_CAPTION = 0x00C00000;    // a title bar
inline constexpr UINT WS_BORDER = 0x00800000;     // a thin line, inside the window's rectangle
inline constexpr UINT WS_SYSMENU = 0x00080000;    // can be closed from its title bar
inline constexpr UINT WS_THICKFRAME = 0x00040000; // the user can size it
inline constexpr UINT WS_GROUP = 0x00020000;
inline constexpr UINT WS_TABSTOP = 0x00010000;
inline constexpr UINT WS_OVERLAPPEDWINDOW = WS_CAPTION | WS_SYSMENU | WS_THICKFRAME;

inline constexpr UINT WS_EX_TOPMOST = 0x01;
inline constexpr UINT WS_EX_TRANSPARENT = 0x02;   // its parent draws the ground under it
inline constexpr UINT WS_EX_CLIENTEDGE = 0x04;    // an edge of two pixels, inside the window's rectangle
inline constexpr UINT WS_EX_TOOLWINDOW = 0x08;    // a small title bar, no place in the list of open windows
inline constexpr UINT WS_EX_NOACTIVATE = 0x10;    // a menu, drop list or tip: never active, above all others
inline constexpr UINT WS_EX_CONTROLPARENT = 0x20; // Tab also goes through its children
inline constexpr UINT WS_EX_ACCEPTFILES = 0x80;   // gets WM_DROPFILES
inline constexpr UINT WS_EX_FRAMEPART = 0x100;    // a child in its parent's frame: see SetFrame

inline constexpr int CW_USEDEFAULT = INT32_MIN;

// What WM_CREATE brings.
struct CREATESTRUCTW {
    void* lpCreateParams = nullptr;
    HWND hwndParent = nullptr;
    int id = 0;
    int x = 0, y = 0, cx = 0, cy = 0;
    UINT style = 0, dwExStyle = 0;
};

// A child lies in its parent's client area; any other window has the parent's top-level window as its owner, above
// which it stays and with which it ends. Null when the class is unknown, the parent is gone or WM_CREATE answers -1.
HWND CreateWindowExW(UINT extended_style, std::wstring_view class_name, std::wstring_view text, UINT style, int x,
                     int y, int width, int height, HWND parent = nullptr, int id = 0, void* parameter = nullptr);
bool DestroyWindow(HWND); // its children and the windows that it owns first
bool IsWindow(HWND);

// ---- What a window holds ----

enum WindowValue {
    GWLP_USERDATA,  // free for the owner
    DWLP_DLGPROC,   // free for dialogs
    DWLP_MSGRESULT, //
    GWLP_WNDPROC,
    GWLP_ID,
    GWL_STYLE,
    GWL_EXSTYLE,
};
intptr_t GetWindowLongPtrW(HWND, WindowValue);
intptr_t SetWindowLongPtrW(HWND, WindowValue, intptr_t value); // the previous value

// What the window's class keeps for it. It ends with the window, also when somebody has replaced the procedure.
void SetWindowState(HWND, std::shared_ptr<void> state);
std::shared_ptr<void> GetWindowState(HWND);
template<class State>
State* GetWindowStateAs(HWND window)
{
    return static_cast<State*>(GetWindowState(window).get());
}

std::wstring GetWindowTextW(HWND);
bool SetWindowTextW(HWND, std::wstring_view text);

// ---- Family ----

// A parent for windows that are put aside: they stay alive and are never seen.
inline const HWND HWND_MESSAGE = reinterpret_cast<HWND>(uintptr_t{8});

HWND GetParent(HWND);              // of a child; otherwise the owner
HWND SetParent(HWND, HWND parent); // null: a window of its own. The previous parent
HWND GetDlgItem(HWND parent, int id);
int GetDlgCtrlID(HWND);

enum AncestorKind { GA_PARENT, GA_ROOT, GA_ROOTOWNER };
HWND GetAncestor(HWND, AncestorKind);   // GA_ROOT: the window on the screen that holds this one
bool IsChild(HWND parent, HWND window); // at any depth

// Siblings lie above each other in the order in which they were made, the last one on top; that is also the order of
// Tab.
enum WindowRelation { GW_CHILD, GW_HWNDFIRST, GW_HWNDLAST, GW_HWNDNEXT, GW_HWNDPREV, GW_OWNER };
HWND GetWindow(HWND, WindowRelation); // GW_CHILD: the lowest; GW_HWNDNEXT: the one above

// Until `visit` answers false. It may destroy windows.
void EnumThreadWindows(const std::function<bool(HWND)>& visit); // every top-level window

// ---- Place, size, visibility ----

enum ShowCommand {
    SW_HIDE,
    SW_SHOWNORMAL, // neither minimised nor maximised
    SW_SHOW,
    SW_SHOWNOACTIVATE,
    SW_MINIMIZE,
    SW_MAXIMIZE,
    SW_RESTORE = SW_SHOWNORMAL,
};
bool ShowWindow(HWND, int command);    // whether it was visible before
bool IsWindowVisible(HWND);            // the window and all that hold it
bool EnableWindow(HWND, bool enabled); // whether it was disabled before
bool IsWindowEnabled(HWND);            // an item also counts as usable while a modal dialog disables its window
bool IsZoomed(HWND);                   // maximised
bool IsIconic(HWND);                   // minimised

inline const HWND HWND_TOP = nullptr;
inline const HWND HWND_BOTTOM = reinterpret_cast<HWND>(uintptr_t{1});
inline const HWND HWND_TOPMOST = reinterpret_cast<HWND>(uintptr_t{2});
inline const HWND HWND_NOTOPMOST = reinterpret_cast<HWND>(uintptr_t{3});
enum : UINT {
    SWP_NOSIZE = 1,
    SWP_NOMOVE = 2,
    SWP_NOZORDER = 4,
    SWP_NOACTIVATE = 16,
    SWP_SHOWWINDOW = 32,
    SWP_HIDEWINDOW = 64,
};
// Places the window just above `after`.
bool SetWindowPos(HWND, HWND after, int x, int y, int width, int height, UINT flags);
void SetSmallestSize(HWND, SIZE); // to which the user can drag a resizable window; dialogs have one by themselves
bool MoveWindow(HWND, int x, int y, int width, int height, bool repaint = true);
bool MoveWindow(HWND, const RECT& place);
bool BringWindowToTop(HWND);

// Screen coordinates. The title bar and frame that the desktop puts round a top-level window don't count.
RECT GetWindowRect(HWND);
RECT GetPlaceInParent(HWND); // in the parent's client area
RECT GetClientRect(HWND);    // from 0, 0: without the edge
POINT ClientToScreen(HWND, POINT);
POINT ScreenToClient(HWND, POINT);
RECT ClientToScreen(HWND, const RECT&);
RECT ScreenToClient(HWND, const RECT&);
HWND WindowFromPoint(POINT); // screen coordinates

struct WINDOWPLACEMENT {
    int showCmd = SW_SHOWNORMAL; // SW_MINIMIZE, SW_MAXIMIZE; SW_HIDE when hidden
    RECT rcNormalPosition;       // when neither minimised nor maximised; of a child in its parent's client coordinates
};
bool GetWindowPlacement(HWND, WINDOWPLACEMENT&);

// Room between a window's rectangle and its client area, beside the edge that its style gives: for a menu bar, or for
// scroll bars. Children with WS_EX_FRAMEPART lie there.
void SetFrame(HWND, const RECT& widths);

// ---- Messages ----

struct MSG {
    HWND hwnd = nullptr;
    UINT message = 0;
    WPARAM wParam = 0;
    LPARAM lParam = 0;
    uint32_t time = 0; // GetTickCount when the user did what led to it; 0: nobody did
    POINT pt;          // the mouse then, in screen coordinates
};

// Parameters in brackets: first; second. "x and y": MakeLong, client coordinates.
enum : UINT {
    WM_NULL = 0,
    WM_CREATE,     // (; CREATESTRUCTW*) -1 refuses
    WM_DESTROY,    // before the children's
    WM_NCDESTROY,  // the last message of all: a class frees here what it holds
    WM_MOVE,       // (; x and y of the client area) top-level: screen coordinates
    WM_SIZE,       // (SIZE_; width and height of the client area)
    WM_MOVING,     // (edge; RECT*) the user moves it; the rectangle may be changed
    WM_SIZING,     // (WMSZ_; RECT*)
    WM_ACTIVATE,   // (WA_; the other window)
    WM_SETFOCUS,   // (the window that loses it;)
    WM_KILLFOCUS,  // (the window that gets it;)
    WM_ENABLE,     // (enabled;)
    WM_SHOWWINDOW, // (shown;)
    WM_SETTEXT,    // (; const std::wstring*)
    WM_GETTEXT,    // (; std::wstring*)
    WM_SETFONT,    // (HFONT; redraw)
    WM_GETFONT,
    WM_SETREDRAW, // (on;) off: nothing is drawn until it is on again
    WM_STYLECHANGED,
    WM_CLOSE,
    WM_QUIT,          // (exit code;)
    WM_PAINT,         // BeginPaint says where
    WM_NCPAINT,       // draw the edge, with GetWindowDC
    WM_ERASEBKGND,    // (HDC;) true: done
    WM_PRINT,         // (HDC; PRF_) draw yourself there
    WM_NCHITTEST,     // (; x and y on the screen) HTCLIENT or HTTRANSPARENT
    WM_SETCURSOR,     // (window under the mouse; HTCLIENT) true: done. Parents are asked first
    WM_INITDIALOG,    // (control to get the focus; creation parameter)
    WM_GETDLGCODE,    // (; const MSG*) DLGC_
    WM_NEXTDLGCTL,    // (backwards; 0) or (control; 1)
    WM_GETDEFID,      // a dialog's default button, high word 1 when there is one
    WM_SETDEFID,      // (id;)
    WM_INITMENUPOPUP, // (HMENU; position)
    WM_CONTEXTMENU,   // (window; x and y on the screen) after a right click or the menu key
    WM_CTLCOLORDLG,   // (HDC; window) the brush for the ground
    WM_CTLCOLORSTATIC,
    WM_CTLCOLORBTN,
    WM_CTLCOLOREDIT = 40,
    WM_CTLCOLORLISTBOX,
    WM_CTLCOLORSCROLLBAR,
    WM_DRAWITEM = 43,    // (id; DRAWITEMSTRUCT*)
    WM_MEASUREITEM = 44, // (id; MEASUREITEMSTRUCT*)
    WM_COPYDATA = 74,    // (sender; COPYDATASTRUCT*)
    WM_NOTIFY,           // (id; NMHDR*)
    WM_COMMAND,          // (MakeLong(id, notification code); control)
    WM_HSCROLL,          // (MakeLong(request, position); scroll bar)
    WM_VSCROLL,
    WM_HOTKEY,         // (id; MakeLong(MOD_, key))
    WM_CAPTURECHANGED, // (; the window that has it now)
    WM_ENDSESSION, // to all top-level windows, on SIGTERM: write what must last; the process ends right after, or asks
                   // again soon where one answers that it is busy
    WM_DISPLAYCHANGE, // monitors came, went or changed

    WM_KEYDOWN = 256, // (VK_; KEY_ bits) also with Alt
    WM_KEYUP = 257,
    WM_CHAR = 258,  // (character;) from TranslateMessage, or by itself from an input method
    WM_COMPOSITION, // (caret; const std::wstring*) text that an input method is still at; empty: it is done

    WM_TIMER = 275, // (id; TIMERPROC)

    WM_MOUSEFIRST = 512,
    WM_MOUSEMOVE = 512, // (MK_; x and y)
    WM_LBUTTONDOWN,
    WM_LBUTTONUP,
    WM_LBUTTONDBLCLK,
    WM_RBUTTONDOWN,
    WM_RBUTTONUP,
    WM_RBUTTONDBLCLK,
    WM_MBUTTONDOWN,
    WM_MBUTTONUP,
    WM_MBUTTONDBLCLK,
    WM_MOUSEWHEEL = 522, // (MakeLong(MK_, turn); x and y on the screen) to the window under the mouse, then its parents
    WM_MOUSEHWHEEL,      // to the right: above 0
    WM_MOUSELAST = 523,
    WM_MOUSELEAVE,

    WM_DROPFILES = 563, // (HDROP;) platform/windows/clipboard.h
    WM_CLIPBOARDUPDATE = 797,
    WM_USER = 1024,
    WM_APP = 32768,
};

enum : UINT { SIZE_RESTORED, SIZE_MINIMIZED, SIZE_MAXIMIZED };
enum : UINT { WA_INACTIVE, WA_ACTIVE, WA_CLICKACTIVE };
enum : UINT {
    WMSZ_LEFT = 1,
    WMSZ_RIGHT = 2,
    WMSZ_TOP = 3,
    WMSZ_TOPLEFT = 4,
    WMSZ_TOPRIGHT = 5,
    WMSZ_BOTTOM = 6,
    WMSZ_BOTTOMLEFT = 7,
    WMSZ_BOTTOMRIGHT = 8,
};
enum : int { HTTRANSPARENT = -1, HTNOWHERE = 0, HTCLIENT = 1 };
enum : UINT {
    PRF_CLIENT = 0x04,
    PRF_CHILDREN = 0x10, // always drawn
    PRF_OWNED = 0x20,
};
enum : UINT { // what a control takes for itself, and what it is
    DLGC_WANTARROWS = 1,
    DLGC_WANTTAB = 2,
    DLGC_WANTALLKEYS = 4,
    DLGC_WANTCHARS = 8,
    DLGC_HASSETSEL = 16, // an edit box: all of it is selected when it gets the focus by key
    DLGC_DEFPUSHBUTTON = 32,
    DLGC_UNDEFPUSHBUTTON = 64,
    DLGC_RADIOBUTTON = 128,
    DLGC_BUTTON = 256,
    DLGC_STATIC = 512,
};

// From other threads this waits for the answer.
LRESULT SendMessageW(HWND, UINT message, WPARAM = 0, LPARAM = 0);
bool PostMessageW(HWND, UINT message, WPARAM = 0, LPARAM = 0); // without a window: to the loop itself
void PostQuitMessage(int exit_code);

bool GetMessageW(MSG&); // waits; false for WM_QUIT
enum : UINT { PM_NOREMOVE = 0, PM_REMOVE = 1 };
bool PeekMessageW(MSG&, UINT flags); // doesn't wait
bool TranslateMessage(const MSG&);   // lets WM_CHAR follow a pressed key
LRESULT DispatchMessageW(const MSG&);

// A loop of its own, for as long as something is modal: until `is_done` answers true. `handle` gets each message, also
// those of the test driver. The program's end (WM_QUIT) ends the loop and goes on to the one outside.
void RunLoop(const std::function<bool()>& is_done, const std::function<void(MSG&)>& handle);

struct COPYDATASTRUCT {
    uintptr_t dwData = 0;
    UINT cbData = 0;
    const void* lpData = nullptr;
};

// ---- Other threads ----

// Runs `work` on the user-interface thread: at once there, else while the caller waits.
void RunOnUserInterface(const std::function<void()>& work);

// ---- Painting ----

struct PAINTSTRUCT {
    HDC hdc = nullptr;
    RECT rcPaint;
    bool fErase = false; // WM_ERASEBKGND left the ground to the caller
};
HDC BeginPaint(HWND, PAINTSTRUCT&); // draws on what is to be drawn anew only
void EndPaint(HWND, const PAINTSTRUCT&);

void InvalidateRect(HWND, const RECT* area = nullptr, bool erase = true);
void ValidateRect(HWND, const RECT* area = nullptr);
bool GetUpdateRect(HWND, RECT&); // false when nothing is to be drawn
void UpdateWindow(HWND);         // draws and shows at once what waits, children too

// Drawing at any time; on the screen with ReleaseDC.
HDC GetDC(HWND);                   // null: the screen, for measuring
HDC GetDC(HWND, const RECT& area); // only that much goes to the screen; for the user-interface thread
HDC GetWindowDC(HWND);             // with the edge
void ReleaseDC(HWND, HDC);

// ---- Mouse and keyboard: platform/windows/input.h has the buttons, keys and cursors ----

// All mouse messages go to the window until ReleaseCapture. When it lies in a window with WS_EX_NOACTIVATE, also
// those of other programs' windows.
HWND SetCapture(HWND); // the previous one
bool ReleaseCapture();
HWND GetCapture();

enum : UINT { TME_LEAVE = 2, TME_CANCEL = 4 };
bool TrackMouseEvent(HWND, UINT flags = TME_LEAVE); // one WM_MOUSELEAVE, when the mouse is gone

HWND SetFocus(HWND); // the previous one
HWND GetFocus();
HWND GetActiveWindow();
bool SetForegroundWindow(HWND);

// WM_HOTKEY in place of WM_KEYDOWN, while a window of this program is active. Ends with its window.
bool RegisterHotKey(HWND, int id, UINT modifiers, UINT key);
bool UnregisterHotKey(HWND, int id);

// Where text is being typed, in client coordinates: input methods open their lists there.
void SetTextInputArea(HWND, const RECT&);

// ---- Timers ----

using TIMERPROC = void (*)(HWND, UINT message, uintptr_t id, uint32_t time);
// Again and again. A timer of the same window and id is replaced; without a window the layer chooses the id.
uintptr_t SetTimer(HWND, uintptr_t id, UINT milliseconds, TIMERPROC = nullptr);
bool KillTimer(HWND, uintptr_t id);

// ---- Hooks ----

using HOOKPROC = LRESULT (*)(int code, WPARAM, LPARAM);
struct WindowHook;
using HHOOK = WindowHook*;
enum HookKind {
    WH_GETMESSAGE, // (PM_; MSG*) each message that is fetched, before it is handled; may be changed
    WH_CBT,        // HCBT_ACTIVATE (window;) about to become active
};
enum : int { HC_ACTION = 0, HCBT_ACTIVATE = 5 };

HHOOK SetWindowsHookExW(HookKind, HOOKPROC);
bool UnhookWindowsHookEx(HHOOK);
LRESULT CallNextHookEx(HHOOK, int code, WPARAM, LPARAM); // the hook that was set before this one

// ---- Monitors ----

struct Monitor;
using HMONITOR = Monitor*;
struct MONITORINFO {
    RECT rcMonitor;
    RECT rcWork; // without the desktop's bars
    bool primary = false;
};
enum MonitorChoice { MONITOR_DEFAULTTONULL, MONITOR_DEFAULTTOPRIMARY, MONITOR_DEFAULTTONEAREST };
HMONITOR MonitorFromWindow(HWND, MonitorChoice);
HMONITOR MonitorFromPoint(POINT, MonitorChoice);
HMONITOR MonitorFromRect(const RECT&, MonitorChoice);
bool GetMonitorInfoW(HMONITOR, MONITORINFO&);
RECT GetMonitorWorkArea(
    HWND); // of the window's monitor, without the desktop's bars; of the primary one without a window
std::vector<MONITORINFO> ListMonitors();

enum SystemMetric {
    SM_CXSCREEN, // of the primary monitor
    SM_CYSCREEN,
    SM_CXDRAG, // how far a pressed mouse moves before it drags
    SM_CYDRAG,
    SM_CXVSCROLL, // width of an upright scroll bar
    SM_CYHSCROLL,
    SM_CYMENU,
};
int GetSystemMetrics(SystemMetric);

// ---- The rest ----

inline constexpr UINT MB_OK = 0, MB_ICONERROR = 0x10, MB_ICONQUESTION = 0x20, MB_ICONWARNING = 0x30,
                      MB_ICONINFORMATION = 0x40;
bool MessageBeep(UINT kind = MB_OK);

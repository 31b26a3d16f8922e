// The edge between this layer and the desktop. One back end shows real windows (GTK), the other keeps them in memory.
// Nothing outside this layer includes this header.
#pragma once

#include "platform/drawing/drawing.h"
#include "platform/windows/clipboard.h"
#include "platform/windows/file_dialogs.h"
#include "platform/windows/touch.h"

#include <memory>
#include <optional>
#include <vector>

using GtkWidget = struct _GtkWidget;

// What the desktop needs to know of a top-level window when it appears.
struct NativeStyle {
    bool menu = false; // WS_EX_NOACTIVATE
    bool caption = false;
    bool closable = false;
    bool resizable = false;
    bool tool = false; // WS_EX_TOOLWINDOW
    bool topmost = false;
    bool modal = false;
};

enum class NativeState { Normal, Minimized, Maximized };

// One format of what lies in the clipboard: a type by which other programs know it ("text/plain", "image/png", or a
// private name), and its bytes.
struct ClipboardItem {
    std::string type;
    std::string data;
};
// Whatever text or picture another program has comes as these.
inline constexpr char clipboard_text[] = "text/plain;charset=utf-8";
inline constexpr char clipboard_picture[] = "image/png";
inline constexpr char clipboard_drawing[] = "image/svg+xml"; // and these as they are
inline constexpr char clipboard_files[] = "text/uri-list";   // their paths, one on each line

class Backend {
public:
    virtual ~Backend() = default;

    // Windows. `window` is always a top-level one; rectangles are in screen coordinates.
    virtual void Create(HWND window, const NativeStyle& style, const RECT& place, HWND owner) = 0;
    virtual void Destroy(HWND window) = 0;
    virtual void Show(HWND window, bool shown, bool activate) = 0;
    virtual void Place(HWND window, const RECT& place) = 0;
    virtual void SetSmallestSize(HWND, SIZE) {}
    virtual void SetState(HWND window, NativeState state) = 0;
    virtual void SetTitle(HWND window, const std::wstring& title, HICON icon) = 0;
    virtual void Raise(HWND window, bool activate) = 0;
    virtual double GetScale(HWND window) = 0; // screen pixels per pixel
    // Shows a part of the window's picture at once.
    virtual void Present(HWND window, cairo_surface_t* picture, const RECT& part) = 0;

    // Input
    virtual void SetCursor(HWND window, HCURSOR cursor) = 0;
    virtual void Grab(HWND window) = 0; // the mouse of the whole screen; null: no more
    virtual POINT GetPointer() = 0;
    virtual bool IsKeyHeld(UINT) { return false; }
    virtual void SetTextInputArea(HWND window, const RECT& area) = 0;
    virtual void Beep() = 0;

    // The screen
    virtual std::vector<MONITORINFO> GetMonitors() = 0;

    // The clipboard. A change by whomever is told by ClipboardChanged (below).
    virtual void OfferClipboard(std::vector<ClipboardItem> items);
    virtual std::vector<std::string> GetClipboardTypes();
    virtual std::optional<std::string> ReadClipboard(const std::string& type);

    // The desktop's own file dialog; empty when cancelled. Runs the layer's loop meanwhile.
    virtual std::vector<std::wstring> ChooseFiles(FileRequest& request) = 0;
    // With the program that is meant for it, or selected in the file manager.
    virtual bool OpenAddress(const std::string& address, bool in_file_manager) = 0;

    // For dialogs of the desktop and for embedded views: the GtkWindow and the GtkLayout inside; null when headless.
    virtual GtkWidget* GetNativeWindow(HWND) { return nullptr; }
    virtual GtkWidget* GetNativeLayout(HWND) { return nullptr; }

protected:
    std::vector<ClipboardItem> offered_;
};

Backend& GetBackend();
std::unique_ptr<Backend> CreateGtkBackend(); // null without a display
std::unique_ptr<Backend> CreateHeadlessBackend();

// ---- What back ends report. These calls only queue; window procedures run from the layer's loop. ----

struct InputEvent {
    enum class Kind {
        MouseMove,
        MouseDown, // `button` 1 left, 2 middle, 3 right
        MouseUp,
        MouseLeave, // the pointer left all windows of the program
        Wheel,      // `turn`, `turn_sideways`: 120 for a notch
        Touch,      // `phase` of `finger`
        Pinch,      // `phase` of `pinch`, on a touchpad
        KeyDown,    // `key` and the text that it writes
        KeyUp,
        Text,        // from an input method
        Composition, // `text` that it is still at, the caret at `key`
        Close,
        Placed, // `place` and `state`: by the user or the desktop
        Activated,
        Deactivated,
        FilesDropped, // `files`
        ScaleChanged,
        MonitorsChanged,
        EndOfSession, // the program is told to end, without questions
    };
    Kind kind;
    HWND window = nullptr; // the top-level window
    POINT point{};         // on the screen
    UINT modifiers = 0;    // MOD_ bits held down
    int button = 0;
    int turn = 0, turn_sideways = 0;
    UINT key = 0;
    std::wstring text{};
    RECT place{};
    NativeState state = NativeState::Normal;
    std::vector<std::wstring> files{};
    TouchPhase phase = TouchPhase::Begin;
    uintptr_t finger = 0;
    ::Pinch pinch{};
    uint64_t time = 0;           // by GetTickCount64; 0: now
    uint64_t act_time = 0;       // of the press, key or turn that it is or follows; QueueInput sets it
    std::vector<POINT> passed{}; // on the screen, by the moves that this one stands for
};
void QueueInput(InputEvent event);
// The X server's milliseconds on the program's clock: a busy program must not take slow clicks for a double click.
uint64_t ServerTimeToClock(uint32_t time); // 0: now
void EndSession();                         // as Kind::EndOfSession, but at once: for a desktop that is gone
void ClipboardChanged();                   // posts WM_CLIPBOARDUPDATE to those that listen

// ---- The screen that isn't there, and what tests see of it ----

struct HeadlessScreen {
    SIZE size{1920, 1080};
    double scale = 1;
    POINT pointer;
    HCURSOR cursor = nullptr;
    UINT held_key = 0;
    int beeps = 0;
    std::vector<std::string> opened;                   // addresses of OpenAddress
    std::function<void(HWND, const RECT&)> on_present; // a part of a window reached the screen
};
HeadlessScreen& GetHeadlessScreen();

// ---- Answers that a test has set for modal windows ----

struct PresetAnswers {
    std::vector<int> message_boxes;
    std::vector<std::vector<std::wstring>> files;
};
PresetAnswers& GetPresetAnswers();

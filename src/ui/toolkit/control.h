// The base of every control: one object for one window of a dialog.
//
// Controls are members of their dialog and live as long as it does. What they have to say reaches the dialog through
// its own operations (OnCommand, OnValueChanged, OnHScroll, OnNotify) or through events of the control.
#pragma once

#include "platform/controls/controls.h"
#include "platform/windows/window.h"

#include <optional>
#include <string>
#include <string_view>

class CVX_Dialog;

// Without a window, operations do nothing, and answers are 0, false or empty.
class CVX_Control {
public:
    CVX_Control() = default;
    virtual ~CVX_Control();
    CVX_Control(const CVX_Control&) = delete;
    CVX_Control& operator=(const CVX_Control&) = delete;

    // ---- Its window ----

    // An item of the dialog's template, which keeps the window. False when the dialog has no such item.
    bool Attach(int id, const CVX_Dialog& dialog);
    // A new window, which ends with the control. False for kinds that only templates make.
    bool Create(const CVX_Dialog& dialog, int id, const CVX_Rect& area, std::wstring_view text = {});
    bool CreateWithValue(const CVX_Dialog& dialog, int id, const CVX_Rect& area, int string_id);
    void Detach(); // lets the window go, or ends it when the control made it

    HWND GetWindow() const { return window_; }
    int GetId() const { return id_; }
    // Two objects for one window are the same control.
    friend bool operator==(const CVX_Control& a, const CVX_Control& b) { return a.window_ == b.window_; }

    // ---- Place and size ----

    // In the client area of its parent. Sizes are read without the window's edge and set with it.
    CVX_Rect GetRectInParent() const;
    void SetRect(const CVX_Rect& area);
    POINT GetPosition() const;
    void SetPosition(int x, int y);
    int GetLeft() const { return GetPosition().x; }
    int GetTop() const { return GetPosition().y; }
    void SetLeft(int x) { SetPosition(x, GetTop()); }
    void SetTop(int y) { SetPosition(GetLeft(), y); }
    SIZE GetSize() const;
    void SetSize(int width, int height);
    int GetWidth() const { return GetSize().cx; }
    int GetHeight() const { return GetSize().cy; }
    void SetWidth(int width) { SetSize(width, GetHeight()); }
    void SetHeight(int height) { SetSize(GetWidth(), height); }
    CVX_Rect GetClientRect() const;
    CVX_Rect GetScreenRect() const;

    // ---- What the user sees ----

    bool Show(bool shown = true); // whether it was visible before
    bool IsVisible() const;       // with all that hold it
    bool HasVisibleStyle() const; // by itself
    void Enable(bool enabled = true);
    bool IsEnabled() const;
    void Invalidate(); // drawn anew, soon
    void Update();     // drawn at once, as far as it has to be

    // ---- Its text ----

    std::wstring GetText() const;
    virtual bool SetText(std::wstring_view text);
    bool SetTextById(int string_id); // a text that is missing is empty

    // ---- Focus and mouse ----

    void Focus();
    bool HasFocus() const;
    void SetCapture();
    void ReleaseCapture();
    POINT GetCursorPos() const; // in client coordinates
    bool IsUnderCursor() const; // itself, none of its children

    // The dialog's OnValueChanged, once the current message is done.
    void NotifyParent(int value = 0);

protected:
    // The standard control that Create makes.
    struct Kind {
        const wchar_t* window_class = nullptr;
        UINT style = 0, extended_style = 0;
    };
    virtual Kind GetKind() const { return {}; }

    bool CreateIn(HWND parent, int id, const CVX_Rect& area, std::wstring_view text, const Kind& kind);

    // Once the window is known. False: the control can't do with it.
    virtual bool OnAttach() { return true; }

    // Something that the window tells its parent by WM_NOTIFY; the dialog hears it afterwards.
    virtual void OnNotify(NMHDR&) {}

    // After WatchMessages: every message, before the window itself gets it. An answer ends it there.
    virtual std::optional<LRESULT> OnMessage(UINT message, WPARAM first, LPARAM second);
    void WatchMessages();

private:
    friend bool ReflectMessage(UINT message, WPARAM first, LPARAM second);
    friend LRESULT ControlProc(HWND window, UINT message, WPARAM first, LPARAM second);

    void Bind(HWND window, int id);

    HWND window_ = nullptr;
    int id_ = 0;
    bool owns_window_ = false;
    WNDPROC watched_procedure_ = nullptr; // the window's own, while its messages are watched
};

// The procedure of windows whose messages are watched, and of the classes of controls that draw themselves.
LRESULT ControlProc(HWND window, UINT message, WPARAM first, LPARAM second);

// The control behind a window; null for dialogs and for windows without a control.
CVX_Control* FindControl(HWND window);

// Hands what a control tells its parent (WM_NOTIFY, and the requests of scroll bars) to the control itself. True when
// that was all: a scroll bar has moved.
bool ReflectMessage(UINT message, WPARAM first, LPARAM second);

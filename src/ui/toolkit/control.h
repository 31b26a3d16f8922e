// The base of every control: one object for one window of a dialog.
//
// Controls are members of their dialog and live as long as it does. What they have to say reaches the dialog through
// its own operations (OnCommand, OnValueChanged, OnSlide, OnNotify) or through events of the control.
#pragma once

#include "platform/controls/controls.h"
#include "platform/system/resource_ids.h"
#include "platform/windows/window.h"
#include "ui/toolkit/window.h"

#include <optional>

class CVX_Dialog;

// What an item reports to its dialog's OnCommand.
enum class Notice : int {
    Clicked = BN_CLICKED, // also a chosen menu item
    DoubleClicked = BN_DBLCLK,
    Chosen = CBN_SELCHANGE, // another entry of a drop list
    Edited = EN_CHANGE,     // also when the program has changed the text
    Left = EN_KILLFOCUS,
};

class CVX_Control : public CVX_Window {
public:
    CVX_Control() = default;
    virtual ~CVX_Control();
    CVX_Control(const CVX_Control&) = delete;
    CVX_Control& operator=(const CVX_Control&) = delete;

    // ---- Its window ----

    // An item of the dialog's template, which keeps the window. False when the dialog has no such item.
    bool Attach(ItemId id, const CVX_Dialog& dialog);
    // A new window, which ends with the control. False for kinds that only templates make.
    bool Create(const CVX_Dialog& dialog, ItemId id, const CVX_Rect& area, std::wstring_view text = {});
    void Detach(); // lets the window go, or ends it when the control made it

    ItemId GetId() const { return id_; }

    // As the window's, for kinds that show a text in a way of their own.
    virtual bool SetText(std::wstring_view text) { return CVX_Window::SetText(text); }
    bool SetTextById(TextId string_id);

    // The dialog's OnValueChanged, once the current message is done.
    void NotifyParent(int value = 0);

protected:
    // The standard control that Create makes.
    struct Kind {
        const wchar_t* window_class = nullptr;
        UINT style = 0, extended_style = 0;
    };
    virtual Kind GetKind() const { return {}; }

    bool CreateIn(CVX_Window parent, ItemId id, const CVX_Rect& area, std::wstring_view text, const Kind& kind);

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

    void Bind(HWND window, ItemId id);

    ItemId id_;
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

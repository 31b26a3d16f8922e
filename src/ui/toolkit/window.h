// Any window of the program, held lightly: an item of a dialog, or the one over which another window opens.
//
// Dialogs and controls are windows too, and are given wherever one is asked for:
//
//     Item(Weld).Enable(has_objects);
//     ShowErrorMessageById(*this, title, text);
#pragma once

#include "platform/system/rect.h"
#include "platform/system/resource_ids.h"
#include "platform/system/types.h"
#include "ui/toolkit/item_id.h"

#include <functional>
#include <string>
#include <string_view>
#include <vector>

// It neither owns the window nor keeps it. Without one, and when it has gone, operations do nothing, and answers are 0,
// false or empty.
class CVX_Window {
public:
    CVX_Window(HWND window = nullptr) : window_(window) {}

    bool HasWindow() const { return window_ != nullptr; }
    friend bool operator==(const CVX_Window& a, const CVX_Window& b) { return a.window_ == b.window_; }

    HWND GetWindow() const { return window_; } // for the toolkit, and for what the platform shows by itself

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
    CVX_Rect GetClientRect() const; // from 0, 0
    CVX_Rect GetScreenRect() const;
    CVX_Rect GetWorkArea() const; // of its screen, without the desktop's bars
    POINT ToScreen(POINT client) const;
    POINT FromScreen(POINT on_screen) const;
    CVX_Rect FromScreen(const CVX_Rect& on_screen) const;

    // ---- What the user sees ----

    bool Show(bool shown = true); // whether it was visible before
    void ShowInactive();          // without taking the user's attention
    void BringToTop();
    bool IsVisible() const;       // with all that hold it
    bool HasVisibleStyle() const; // by itself
    void Enable(bool enabled = true);
    bool IsEnabled() const;
    void Invalidate(); // drawn anew, soon
    void Invalidate(const CVX_Rect& area);
    void Update();                    // drawn at once, as far as it has to be
    void Freeze(bool frozen);         // nothing in it is drawn until it may be again
    void DrawInto(HDC picture) const; // with all that is in it

    // ---- Its text, and the values that some kinds of items have ----

    std::wstring GetText() const;
    bool SetText(std::wstring_view text);
    bool SetTextById(TextId string_id); // a text that is missing is empty

    void SelectAll();                  // in an edit box: what is typed next replaces it
    std::wstring GetLabel() const;     // the text that stands in front of the item
    void SetTextLimit(int characters); // of what the user types; 0: none
    void SetReadOnly(bool read_only);
    void SetChecked(bool checked); // check boxes, radio and toggle buttons
    bool IsChecked() const;

    // ---- Focus and mouse ----

    void Focus();
    bool HasFocus() const;
    bool HoldsFocus() const; // itself, or something in it
    void SetCapture();
    void ReleaseCapture();
    bool HasCapture() const;
    POINT GetCursorPos() const; // in client coordinates
    bool IsUnderCursor() const; // itself, none of its children

    // ---- Others ----

    CVX_Window Item(ItemId id) const; // of a dialog's template; it needs no member of its own
    ItemId GetItemId() const;
    CVX_Window GetParent() const; // what holds it, or its owner
    void MoveInto(const CVX_Window& parent);
    CVX_Window GetRoot() const; // the top-level window that it lies in
    bool IsIn(const CVX_Window& other) const;
    std::vector<CVX_Window> GetChildren() const; // the lowest first
    static CVX_Window GetActive();               // the program's window that the user is at
    static CVX_Window GetFocused();
    static bool IsTyping(); // the focus is in a box to type in, or a list is open
    static CVX_Window At(POINT on_screen);
    static bool IsMouseCaptured(); // something is being dragged

    // Once the current message is done; never when the window goes before. For dialogs and for controls that draw
    // themselves. Any thread may ask, and doesn't wait.
    void Later(std::function<void()> work) const;

protected:
    HWND window_ = nullptr;
};

// What a window was asked to do later: for the procedures of dialogs and controls.
inline constexpr UINT later_message = 1024 + 2; // WM_USER + 2
void DoLater(WPARAM ticket);

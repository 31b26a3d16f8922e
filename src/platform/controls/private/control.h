// What all standard controls share: one object per window, made with it and gone with it.
#pragma once

#include "platform/controls/controls.h"
#include "platform/drawing/theme.h"
#include "platform/system/text.h"

#include <memory>
#include <string>

class Control {
public:
    explicit Control(HWND window) : window_(window) {}
    virtual ~Control() = default;
    Control(const Control&) = delete;
    Control& operator=(const Control&) = delete;

    // Messages of no interest to a control go on to this one, and from here to DefWindowProcW.
    virtual LRESULT OnMessage(UINT message, WPARAM first, LPARAM second);

    // The window procedure of a class whose windows are T objects.
    template<class T>
    static LRESULT Procedure(HWND window, UINT message, WPARAM first, LPARAM second)
    {
        if (message == WM_CREATE)
            SetWindowState(window, std::static_pointer_cast<Control>(std::make_shared<T>(window)));
        // Held here: the window may be destroyed while it handles the message.
        auto control = std::static_pointer_cast<Control>(GetWindowState(window));
        return control ? control->OnMessage(message, first, second) : DefWindowProcW(window, message, first, second);
    }

protected:
    virtual void Paint(HDC dc, const RECT& dirty) = 0; // all of it, the ground included

    // The window
    UINT Style() const { return static_cast<UINT>(GetWindowLongPtrW(window_, GWL_STYLE)); }
    HWND Parent() const { return GetParent(window_); }
    std::wstring Text() const { return GetWindowTextW(window_); }
    bool HasFocus() const { return GetFocus() == window_; }
    virtual theme::State GetState() const;
    const theme::Palette& Colors() const { return theme::PaletteOn(GetState().ground); }
    void Redraw() const { InvalidateRect(window_); }
    void Redraw(const RECT& part) const { InvalidateRect(window_, &part); }

    // Telling the parent, which may destroy this window meanwhile; the object lives on until its message is done.
    void SendCommand(UINT notification) const;
    LRESULT SendNotification(int code) const;
    LRESULT SendNotification(NMHDR& record, int code) const;

    // Painting. The parent chooses ground and text colour by answering `color_message` (WM_CTLCOLOR...).
    void DrawGround(HDC dc, const RECT& area, UINT color_message) const;

    HWND window_;
    HFONT font_ = GetDefaultFont();
    bool hot_ = false; // the mouse is over it

private:
    void PaintWindow(HDC given);
};

// A part of a joined value.
constexpr UINT BitsIf(bool condition, UINT bits)
{
    return condition ? bits : 0;
}

// Size of one line and of a text in a control's font.
int LineHeight(HFONT font);
SIZE MeasureText(HFONT font, std::wstring_view text);

// What the user types to find a row: letters in quick succession are one word, the same letter again means the next.
class TypedSearch {
public:
    // The start to look for; `next`: behind the present row, not at it.
    std::wstring Add(wchar_t letter, bool& next);
    bool IsUnderWay() const; // then a blank belongs to it
    bool Takes(wchar_t letter) const { return letter > L' ' || (letter == L' ' && IsUnderWay()); }

private:
    std::wstring typed_;
    uint64_t last_ = 0;
};

// Copies a text to where a caller has room for `capacity` characters, the end included. Its length.
int CopyText(const std::wstring& text, wchar_t* room, int capacity);

// One per file of this folder, for RegisterStandardControls.
void RegisterButton();
void RegisterStatic();
void RegisterEdit();
void RegisterComboBox();
void RegisterScrollBar();
void RegisterListView();
void RegisterTree();
void RegisterTab();
void RegisterTrackbar();
void RegisterUpDown();
void RegisterProgress();
void RegisterTooltip();

template<class T>
void RegisterControl(const wchar_t* name, SystemCursor cursor = IDC_ARROW)
{
    WNDCLASSEXW window_class;
    window_class.style = CS_DBLCLKS | CS_HREDRAW | CS_VREDRAW;
    window_class.lpfnWndProc = Control::Procedure<T>;
    window_class.hCursor = LoadSystemCursor(cursor);
    window_class.lpszClassName = name;
    RegisterClassExW(window_class);
}

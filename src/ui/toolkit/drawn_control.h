// The base of controls that draw themselves: canvases, previews, pictures, lists of colours.
#pragma once

#include "platform/windows/wheel.h"
#include "ui/toolkit/control.h"

// A window class of the program's own, with plain calls for what happens to the window. Dialog templates may name the
// class once a control of this kind has been made.
class DrawnControl : public CVX_Control {
public:
    explicit DrawnControl(const wchar_t* window_class);

protected:
    // All of the client area; what is drawn appears at once as a whole.
    virtual void OnPaint(HDC) {}
    virtual void OnSize(int /*width*/, int /*height*/) {}

    // Client coordinates, and the MK_ bits of what is pressed. A press gives the control the focus first.
    virtual void OnLButtonDown(int /*x*/, int /*y*/, UINT /*keys*/) {}
    virtual void OnLButtonUp(int /*x*/, int /*y*/, UINT /*keys*/) {}
    virtual void OnLButtonDblClk(int x, int y, UINT keys) { OnLButtonDown(x, y, keys); }
    virtual void OnRButtonDown(int /*x*/, int /*y*/, UINT /*keys*/) {}
    virtual void OnRButtonUp(int /*x*/, int /*y*/, UINT /*keys*/) {}
    virtual void OnMouseMove(int /*x*/, int /*y*/, UINT /*keys*/) {}
    virtual void OnMouseLeave() {}
    virtual void OnCaptureLost() {}                                          // also after ReleaseCapture
    virtual bool OnMouseWheel(int /*turn*/, UINT /*keys*/) { return false; } // false: the parent scrolls
    // When the above leaves it: a touchpad's small turns add up, 0 until a notch is full. `modifiers`: MOD_ bits.
    virtual bool OnWheelNotches(int /*notches*/, UINT /*modifiers*/) { return false; }
    // The ground of the controls in it; null: as usual.
    virtual HBRUSH GetChildrenGround() const { return nullptr; }
    virtual bool OnSetCursor() { return false; } // false: the arrow

    // True: handled. Tab, Enter and Escape stay the dialog's unless the control wants them.
    virtual bool OnKeyDown(UINT /*key*/) { return false; }
    virtual bool OnKeyUp(UINT /*key*/) { return false; }
    virtual void OnChar(wchar_t /*character*/) {}
    // What an input method is still at; empty when it is done. The finished text comes by OnChar.
    virtual void OnComposition(const std::wstring& /*text*/, int /*caret*/) {}
    void SetCaretPlace(const CVX_Rect& caret) { SetTextInputArea(GetWindow(), caret); } // for its choices to open at
    virtual bool WantsKey(UINT key) const;
    virtual void OnFocus(bool /*gained*/) {}

    // At once, without waiting for OnPaint.
    void DrawNow(const CVX_Rect& area, const std::function<void(HDC)>& draw);
    bool takes_focus_ = true;  // off: a press and the keys are nothing to it
    bool is_tab_stop_ = false; // Tab and arrow keys may bring it the focus all the same; set before Create

    Kind GetKind() const override;
    std::optional<LRESULT> OnMessage(UINT message, WPARAM first, LPARAM second) override;

private:
    const wchar_t* window_class_;
    WheelNotches wheel_;
};

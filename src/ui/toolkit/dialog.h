// The base of every window that is made from a dialog template: the main window, panels, dialogs.
//
// Templates come from the language module, or from the program when that has none. A subclass binds its controls,
// fills them, and overrides the operations for what it wants to hear:
//
//     class RenameDialog : public CVX_Dialog {
//         void BindControls() override { name_.Attach(Name, *this); }
//         void DataToControls() override { name_.SetText(name); }
//         bool OnCommand(ItemId id, Notice notice) override
//         {
//             if (id != Name || notice != Notice::Edited)
//                 return CVX_Dialog::OnCommand(id, notice);
//             Item(IDOK).Enable(!name_.GetText().empty());
//             return true;
//         }
//         CVX_ControlEditBox name_;
//     };
//     RenameDialog().DoModal(dialog::rename::Template, *this);
#pragma once

#include "platform/drawing/theme.h"
#include "platform/windows/clipboard.h"
#include "platform/windows/dialog.h"
#include "ui/toolkit/control.h"
#include "ui/toolkit/drawn_item.h"

class CVX_FilePath;
class HandOverListener;

enum class SliderMove { Step, Drag, End }; // by keys and clicks; with the thumb; let go

// In a list view. Ticked: its check box is another than before.
enum class RowChange { Selected, Unselected, Ticked };

class CVX_Dialog : public CVX_Window {
public:
    using CloseHandler = std::function<void(CVX_Dialog*)>;

    CVX_Dialog();
    virtual ~CVX_Dialog();
    CVX_Dialog(const CVX_Dialog&) = delete;
    CVX_Dialog& operator=(const CVX_Dialog&) = delete;

    // ---- Modal ----

    // Returns when the dialog has ended: what EndModal was given, 0 when the window was just closed, -1 when it can't
    // be made. With a parent, no other window of the program takes input meanwhile. The handler is called by EndModal
    // and may delete the dialog.
    int DoModal(DialogId dialog_template, CVX_Window parent, CloseHandler on_close = {});
    void EndModal(int result); // nothing when the window has gone
    bool IsModal() const { return modal_; }
    int GetModalResult() const { return modal_result_; }

    // ---- Modeless: false when the window can't be made ----

    bool CreateModeless(DialogId dialog_template, CVX_Window parent);
    // In another dialog, at a place in its client area or at the template's own. Put aside unless `visible`.
    bool CreateChild(DialogId dialog_template, const CVX_Rect* area, const CVX_Dialog& parent, bool visible);

    void EmbedChild(CVX_Dialog& child, const CVX_Rect* area = nullptr); // none: all of the client area
    void Unembed();                                                     // hidden and put aside
    void DestroyWindow();
    bool HideIfModeless(); // whether it was visible; true when it is modal
    // Those over this one that are neither modal nor hidden. ShowInactive brings them back.
    std::vector<CVX_Window> HideModelessDialogs();

    // ---- Window and place ----

    CVX_Window GetParentWindow() const { return parent_; } // as given to DoModal or CreateModeless
    // The place of an item that only keeps room for something else; the item goes.
    CVX_Rect TakePlace(ItemId item);
    void SetItemId(ItemId id); // of a child dialog, to be found by Item
    // With the window's edge, unlike those of controls.
    void SetWidth(int width);
    void SetHeight(int height);
    void AcceptDroppedFiles();              // OnDropFile hears of them
    void SetProgramIcon(IconId icon_id);    // of all the program's windows
    void SetSmallestSize(SIZE size);        // to which the user can make it
    void CenterInWindow(CVX_Window window); // without one: on the primary screen
    bool HasTabStop() const;                // something in it takes the focus by the Tab key
    void Maximize();
    void Restore(); // neither maximised nor minimised
    bool IsMaximized() const;
    void FitRectToMonitor(CVX_Rect area, bool keep_on_screen);
    CVX_Rect GetNormalRect() const; // to be kept for the next start

    HBRUSH GetBackgroundBrush() const { return background_brush_; }

    // ---- What controls report. True: handled ----

    // By itself, when an edit box or drop list loses the focus, and when the arrows in a box change its value.
    virtual bool OnValueChanged(int /*value*/, CVX_Control& /*control*/) { return false; }
    // Of a stepper: +1 up, -1 down.
    virtual bool OnStep(ItemId /*id*/, int /*direction*/) { return false; }

protected:
    // ---- Filling the dialog before it is shown ----

    virtual void BindControls() {}
    virtual void InitControls() {}
    virtual void DataToControls() {}
    virtual void OnInitDialog(); // the three above, in this order

    // ---- What happens to it. True: handled ----

    // False: there is something wrong, and the dialog stays open.
    virtual bool ControlsToData() { return true; }
    // A button, a menu item or a change in an item. By itself a modal dialog ends with OK once ControlsToData agrees,
    // and with Cancel.
    virtual bool OnCommand(ItemId id, Notice notice);

    // Rows of a list view, by the user or by the program
    virtual void OnRowChanged(ItemId /*id*/, RowChange, int /*row*/) {}
    virtual void OnRowClicked(ItemId /*id*/, int /*row*/) {}
    virtual void OnRowDoubleClicked(ItemId /*id*/, int /*row*/) {}
    // The title bar's button. By itself the window goes, and DoModal returns 0.
    virtual bool OnClose();
    // The process is ended from outside: write what must last, ask nothing. False: busy, but soon ready.
    virtual bool OnEndSession() { return true; }
    virtual void OnDestroy() {} // by its parent; not by this object

    virtual bool OnSlide(SliderMove, CVX_Control&) { return false; } // scroll bars move by themselves

    virtual bool OnActivate(bool /*active*/) { return false; }
    virtual bool OnFocus(bool /*gained*/) { return false; }
    virtual bool OnShowWindow(bool /*shown*/) { return false; }
    virtual void OnSize(int /*width*/, int /*height*/) {}
    virtual bool OnMove(int /*x*/, int /*y*/) { return false; }
    virtual bool OnMoving(CVX_Rect&, UINT /*edge*/) { return false; }

    virtual bool OnLButtonDown(int /*x*/, int /*y*/, UINT /*keys*/) { return false; }
    virtual bool OnLButtonUp(int /*x*/, int /*y*/, UINT /*keys*/) { return false; }
    virtual bool OnLButtonDblClk(int /*x*/, int /*y*/, UINT /*keys*/) { return false; }
    virtual bool OnRButtonDown(int /*x*/, int /*y*/, UINT /*keys*/) { return false; }
    virtual bool OnRButtonUp(int /*x*/, int /*y*/, UINT /*keys*/) { return false; }
    virtual bool OnMouseMove(int /*x*/, int /*y*/, UINT /*keys*/) { return false; }
    virtual bool OnMouseWheel(int /*turn*/, UINT /*keys*/) { return false; }
    virtual bool OnKeyDown(UINT /*key*/) { return false; }
    // A key that comes here wherever the focus is in the program; `modifiers`: MOD_ bits.
    void AddHotKey(int id, UINT modifiers, UINT key);
    void RemoveHotKey(int id);
    virtual bool OnHotKey(int /*id*/) { return false; }
    virtual void OnDropFiles(const std::vector<CVX_FilePath>& files, int x, int y); // by name; calls the next for each
    virtual void OnDropFile(const CVX_FilePath&, int /*x*/, int /*y*/) {}

    // From outside: the clipboard has other content, another running copy hands something over.
    virtual void OnClipboardChanged() {}
    virtual void OnHandedOver(uint32_t /*code*/, std::string_view /*data*/) {}
    // Copies hand over while the listener lives. No other running program has the name.
    std::unique_ptr<HandOverListener> ListenForOthers(std::wstring_view name) const;

    // ---- Drawing ----

    virtual bool OnEraseBackground(HDC dc); // the background colour
    virtual void OnPaint(HDC) {}            // on that ground
    virtual bool OnDrawItem(ItemId /*id*/, const DrawnItem&) { return false; }
    void SetBackgroundColor(COLORREF color);
    COLORREF GetBackgroundColor() const { return background_color_; }

    COLORREF text_color_ = theme::Text; // of labels; follows the background

private:
    struct Run;

    friend LRESULT DialogProc(HWND window, UINT message, WPARAM first, LPARAM second);

    bool Create(HINSTANCE module, DialogId dialog_template, HWND parent);
    LRESULT HandleMessage(UINT message, WPARAM first, LPARAM second);
    bool HandleCommand(ItemId id, Notice notice, HWND control);
    void HandleRowNotice(ItemId id, const NMHDR& notice);
    void HandleDroppedFiles(const DroppedFiles& dropped);
    void ForgetWindow();

    CVX_Window parent_;
    CloseHandler on_close_;
    bool modal_ = false;
    int modal_result_ = 0;
    COLORREF background_color_ = theme::Ground;
    HBRUSH background_brush_ = nullptr;
};

// The dialog procedure of all of them.
LRESULT DialogProc(HWND window, UINT message, WPARAM first, LPARAM second);

// The dialog behind a window, null for others.
CVX_Dialog* FindDialog(HWND window);

// "VM_DEFAULT_WINDOW_CLASSNAME": a plain black window. Once at start-up.
bool RegisterDefaultWindowClass();

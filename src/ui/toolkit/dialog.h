// The base of every window that is made from a dialog template: the main window, panels, dialogs.
//
// Templates come from the language module, or from the program when that has none. A subclass binds its controls,
// fills them, and overrides the operations for what it wants to hear.
#pragma once

#include "foundation/event.h"
#include "platform/clipboard.h"
#include "platform/dialog.h"
#include "platform/threads.h"
#include "ui/toolkit/control.h"

#include <functional>
#include <memory>

class CVX_FilePath;
class CVX_ProgressHUD;

// A piece of work on a thread of its own. The functions hold what it needs and what it brings back.
struct CVX_DialogWorkerThreadParams {
    std::function<void()> work;      // on the worker thread
    std::function<void()> when_done; // on the user-interface thread, after work that a progress window went with
    std::unique_ptr<CVX_ProgressHUD> progress;
    Thread thread; // after RunWorker it only runs on when there was no progress window; ending the record waits for it

    CVX_DialogWorkerThreadParams();
    ~CVX_DialogWorkerThreadParams();
    CVX_DialogWorkerThreadParams(CVX_DialogWorkerThreadParams&&) noexcept;
    CVX_DialogWorkerThreadParams& operator=(CVX_DialogWorkerThreadParams&&) noexcept;
};

class CVX_Dialog {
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
    int DoModal(const ResourceName& dialog_template, HWND parent, CloseHandler on_close = {});
    // Without a template: an empty window at a place on the screen. The others take no input when `task_modal`, else
    // only those that the parent owns.
    int DoModalRect(const CVX_Rect& area, HWND parent, UINT style, UINT extended_style, bool task_modal,
                    CloseHandler on_close = {});
    void EndModal(int result); // nothing when the window has gone
    bool IsModal() const { return run_ != nullptr; }
    int GetModalResult() const { return modal_result_; }
    void SetAccelerators(HACCEL table) { accelerators_ = table; } // of a modal dialog

    // ---- Modeless: false when the window can't be made ----

    bool CreateModeless(const ResourceName& dialog_template, HWND parent);
    bool CreateHidden(const ResourceName& dialog_template); // put aside until it is embedded
    // In another dialog, at a place in its client area or at the template's own. Put aside unless `visible`.
    bool CreateChild(const ResourceName& dialog_template, const CVX_Rect* area, const CVX_Dialog& parent, bool visible);
    // The same without a second try with the program's template when there is a language module.
    bool CreateInParent(const ResourceName& dialog_template, const CVX_Rect* area, const CVX_Dialog& parent);

    void EmbedChild(CVX_Dialog& child, const CVX_Rect* area = nullptr); // none: all of the client area
    void Unembed();                                                     // hidden and put aside
    void DestroyWindow();
    bool HideIfModeless(); // whether it was visible; true when it is modal

    // ---- Window and place ----

    HWND GetWindow() const { return window_; }
    HWND GetParentWindow() const { return parent_; } // as given to DoModal or CreateModeless
    bool SetTitleById(int string_id);
    SIZE GetClientSize() const;
    POINT GetCursorPos() const; // in client coordinates
    void SetLeft(int x);
    void SetWidth(int width);
    void SetHeight(int height);
    void CenterInWindow(HWND window); // null: on the primary screen
    void FitRectToMonitor(CVX_Rect area, bool keep_on_screen);
    CVX_Rect GetNormalRect() const; // to be kept for the next start

    // ---- Work on another thread ----

    // With a progress window it returns when the work is done, else at once. False when no thread could start.
    bool RunWorker(CVX_DialogWorkerThreadParams& params);

    // What a control of the dialog reports: by itself, when an edit box or drop list loses the focus, and when spin
    // arrows change a box.
    virtual bool OnValueChanged(int /*value*/, CVX_Control& /*control*/) { return false; }
    // Of a stepper: +1 up, -1 down.
    virtual bool OnStep(int /*id*/, int /*direction*/) { return false; }

protected:
    // ---- Filling the dialog, in this order, before it is shown ----

    virtual bool BindControls() { return true; }
    virtual bool InitControls() { return true; }
    virtual void DataToControls() {}
    virtual bool OnInitDialog(); // the three above

    // ---- What happens to it. True: handled ----

    // False: there is something wrong, and the dialog stays open.
    virtual bool ControlsToData() { return true; }
    // A button, a menu item or a notification of a control (BN_, CBN_ and EN_ codes). By itself a modal dialog ends
    // with OK once ControlsToData agrees, and with Cancel.
    virtual bool OnCommand(int id, int notification);
    // The title bar's button. By itself the window goes, and DoModal returns 0.
    virtual bool OnClose();
    virtual void OnDestroy() {} // by its parent; not by this object

    virtual bool OnNotify(int /*id*/, NMHDR&) { return false; }
    virtual bool OnHScroll(int /*request*/, CVX_Control&) { return false; } // sliders; scroll bars move by themselves
    virtual bool OnVScroll(int /*request*/, CVX_Control&) { return false; }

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
    virtual bool OnHotKey(int /*id*/) { return false; }
    virtual void OnDropFile(const CVX_FilePath&, int /*x*/, int /*y*/) {} // one call for each, by name

    // Every message, before anything above. True ends it there.
    virtual bool PreTranslateMessage(const MSG&) { return false; }

    // ---- Drawing ----

    virtual bool OnPaint(HDC) { return false; }
    virtual bool OnDrawItem(int /*id*/, const DRAWITEMSTRUCT&) { return false; }
    virtual bool OnMeasureItem(int /*id*/, MEASUREITEMSTRUCT&) { return false; }
    virtual HBRUSH OnCtlColorStatic(HDC dc, HWND control); // null: as the platform draws it
    virtual HBRUSH OnCtlColorButton(HDC, HWND /*control*/) { return nullptr; }
    void SetBackgroundColor(COLORREF color);
    COLORREF GetBackgroundColor() const { return background_color_; }
    HBRUSH GetBackgroundBrush() const { return background_brush_; }

    bool paint_background_ = true;      // off: OnPaint draws the ground too
    bool color_static_children_ = true; // labels stand on the dialog's ground
    COLORREF text_color_ = RGB(255, 255, 255);

private:
    struct Run; // a modal run; it outlives the dialog when a handler deletes that

    friend LRESULT DialogProc(HWND window, UINT message, WPARAM first, LPARAM second);
    friend LRESULT AcceleratorHook(int code, WPARAM first, LPARAM second);

    int RunModal(HWND parent, CloseHandler on_close, const std::function<intptr_t()>& show);
    bool Create(HINSTANCE module, const ResourceName& dialog_template, HWND parent);
    LRESULT HandleMessage(UINT message, WPARAM first, LPARAM second);
    void HandleDroppedFiles(HDROP dropped);
    void Place(const CVX_Rect& area);
    void ForgetWindow();

    HWND window_ = nullptr;
    HWND parent_ = nullptr;
    TVX_Event<CVX_Dialog*> close_event_;
    Run* run_ = nullptr;
    int modal_result_ = 0;
    HACCEL accelerators_ = nullptr;
    COLORREF background_color_ = RGB(0x56, 0x56, 0x56);
    HBRUSH background_brush_ = nullptr;
};

// The dialog behind a window, null for others.
CVX_Dialog* FindDialog(HWND window);

// "VM_DEFAULT_WINDOW_CLASSNAME": a plain black window. Once at start-up.
bool RegisterDefaultWindowClass();

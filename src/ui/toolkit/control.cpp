#include "ui/toolkit/control.h"

#include "platform/system/resource.h"
#include "ui/toolkit/controls/scroll_bar.h"
#include "ui/toolkit/dialog.h"

// ---- Its window ----

CVX_Control::~CVX_Control()
{
    Detach();
}

bool CVX_Control::Attach(ItemId id, const CVX_Dialog& dialog)
{
    Detach();
    const HWND item = GetDlgItem(dialog.GetWindow(), id);
    if (!item)
        return false;
    Bind(item, id);
    return OnAttach();
}

bool CVX_Control::Create(const CVX_Dialog& dialog, ItemId id, const CVX_Rect& area, std::wstring_view text)
{
    return CreateIn(dialog.GetWindow(), id, area, text, GetKind());
}

bool CVX_Control::CreateIn(CVX_Window parent, ItemId id, const CVX_Rect& area, std::wstring_view text, const Kind& kind)
{
    if (window_ || !kind.window_class)
        return false;
    const HWND made = CreateWindowExW(kind.extended_style, kind.window_class, text, kind.style | WS_CHILD | WS_VISIBLE,
                                      area.left, area.top, area.Width(), area.Height(), parent.GetWindow(), id);
    if (!made)
        return false;
    Bind(made, id);
    owns_window_ = true;
    return OnAttach();
}

void CVX_Control::Bind(HWND window, ItemId id)
{
    window_ = window;
    id_ = id;
    // Whoever came first stays, unless WatchMessages needs the place.
    if (!GetWindowLongPtrW(window, GWLP_USERDATA))
        SetWindowLongPtrW(window, GWLP_USERDATA, reinterpret_cast<intptr_t>(this));
}

void CVX_Control::Detach()
{
    if (!window_)
        return;
    if (FindControl(window_) == this)
        SetWindowLongPtrW(window_, GWLP_USERDATA, 0);
    if (watched_procedure_)
        SetWindowLongPtrW(window_, GWLP_WNDPROC, reinterpret_cast<intptr_t>(watched_procedure_));
    if (owns_window_)
        DestroyWindow(window_);
    window_ = nullptr;
    watched_procedure_ = nullptr;
    owns_window_ = false;
}

CVX_Control* FindControl(HWND window)
{
    // Dialogs keep another kind of object in the same place.
    if (GetWindowLongPtrW(window, DWLP_DLGPROC))
        return nullptr;
    return reinterpret_cast<CVX_Control*>(GetWindowLongPtrW(window, GWLP_USERDATA));
}

// ---- Its messages ----

LRESULT ControlProc(HWND window, UINT message, WPARAM first, LPARAM second)
{
    if (message == later_message) {
        DoLater(first);
        return 0;
    }
    if (ReflectMessage(message, first, second))
        return 0;
    CVX_Control* control = FindControl(window);
    const WNDPROC procedure = control && control->watched_procedure_ ? control->watched_procedure_ : DefWindowProcW;
    if (control) {
        if (const std::optional<LRESULT> answer = control->OnMessage(message, first, second))
            return *answer;
    }
    return CallWindowProcW(procedure, window, message, first, second); // the control may be gone
}

void CVX_Control::WatchMessages()
{
    if (watched_procedure_ || !window_)
        return;
    SetWindowLongPtrW(window_, GWLP_USERDATA, reinterpret_cast<intptr_t>(this));
    watched_procedure_ =
        reinterpret_cast<WNDPROC>(SetWindowLongPtrW(window_, GWLP_WNDPROC, reinterpret_cast<intptr_t>(&ControlProc)));
}

std::optional<LRESULT> CVX_Control::OnMessage(UINT, WPARAM, LPARAM)
{
    return std::nullopt;
}

bool ReflectMessage(UINT message, WPARAM first, LPARAM second)
{
    if (message == WM_NOTIFY) {
        NMHDR& notice = *reinterpret_cast<NMHDR*>(second);
        if (CVX_Control* control = FindControl(notice.hwndFrom))
            control->OnNotify(notice);
    } else if (message == WM_HSCROLL || message == WM_VSCROLL) {
        auto* bar = dynamic_cast<CVX_ControlScrollBar*>(FindControl(reinterpret_cast<HWND>(second)));
        if (!bar)
            return false;
        bar->OnScrollRequest(LowWord(static_cast<intptr_t>(first)));
        return true;
    }
    return false;
}

void CVX_Control::NotifyParent(int value)
{
    PostMessageW(::GetParent(window_), WM_USER + 1, static_cast<WPARAM>(value), reinterpret_cast<LPARAM>(window_));
}

bool CVX_Control::SetTextById(TextId string_id)
{
    return SetText(ProgramText(string_id));
}

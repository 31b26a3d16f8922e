#include "ui/toolkit/drawn_control.h"

namespace {

UINT GetHeldModifiers()
{
    const auto held = [](int key, UINT bit) { return GetKeyState(key) < 0 ? bit : 0; };
    return held(VK_SHIFT, MOD_SHIFT) | held(VK_CONTROL, MOD_CONTROL) | held(VK_MENU, MOD_ALT);
}

} // namespace

DrawnControl::DrawnControl(const wchar_t* window_class) : window_class_(window_class)
{
    WNDCLASSEXW settings;
    settings.style = CS_DBLCLKS | CS_HREDRAW | CS_VREDRAW;
    settings.lpfnWndProc = ControlProc;
    settings.hCursor = LoadSystemCursor(IDC_ARROW);
    settings.hbrBackground = GetSysColorBrush(COLOR_BTNFACE); // of items without a control
    settings.lpszClassName = window_class;
    RegisterClassExW(settings); // false after the first control of the kind
}

CVX_Control::Kind DrawnControl::GetKind() const
{
    return {window_class_, is_tab_stop_ ? WS_TABSTOP : 0u};
}

bool DrawnControl::WantsKey(UINT key) const
{
    return key != VK_TAB && key != VK_RETURN && key != VK_ESCAPE;
}

void DrawnControl::DrawNow(const CVX_Rect& area, const std::function<void(HDC)>& draw)
{
    const HDC dc = GetDC(window_, area);
    draw(dc);
    ReleaseDC(window_, dc);
}

std::optional<LRESULT> DrawnControl::OnMessage(UINT message, WPARAM first, LPARAM second)
{
    const int x = SignedLowWord(second), y = SignedHighWord(second);
    const UINT keys = LowWord(static_cast<intptr_t>(first));
    const auto press = [&](void (DrawnControl::*handler)(int, int, UINT)) {
        const HWND window = GetWindow();
        if (takes_focus_)
            Focus();
        if (FindControl(window) == this) // the one that lost the focus may have ended it
            (this->*handler)(x, y, keys);
        return 0;
    };
    switch (message) {
    case WM_PAINT: {
        const HWND window = GetWindow();
        PAINTSTRUCT paint;
        OnPaint(BeginPaint(window, paint));
        EndPaint(window, paint);
        return 0;
    }
    case WM_ERASEBKGND: return 1;
    case WM_SIZE: OnSize(x, y); return 0;

    case WM_LBUTTONDOWN: return press(&DrawnControl::OnLButtonDown);
    case WM_LBUTTONDBLCLK: return press(&DrawnControl::OnLButtonDblClk);
    case WM_RBUTTONDOWN:
    case WM_RBUTTONDBLCLK: return press(&DrawnControl::OnRButtonDown);
    case WM_LBUTTONUP: OnLButtonUp(x, y, keys); return 0;
    case WM_RBUTTONUP: OnRButtonUp(x, y, keys); return std::nullopt; // a context menu may follow
    case WM_MOUSEMOVE:
        TrackMouseEvent(GetWindow());
        OnMouseMove(x, y, keys);
        return 0;
    case WM_MOUSELEAVE: OnMouseLeave(); return 0;
    case WM_CAPTURECHANGED: OnCaptureLost(); return 0;
    case WM_MOUSEWHEEL: {
        const int turn = SignedHighWord(static_cast<intptr_t>(first));
        if (OnMouseWheel(turn, keys) || OnWheelNotches(wheel_.Add(turn), GetHeldModifiers()))
            return 0;
        return std::nullopt;
    }
    case WM_SETCURSOR:
        if (reinterpret_cast<HWND>(first) == GetWindow() && OnSetCursor())
            return 1;
        return std::nullopt;

    case WM_GETDLGCODE: {
        const auto* key = reinterpret_cast<const MSG*>(second);
        const bool hears_keys = takes_focus_ || HasFocus();
        return hears_keys && key && WantsKey(static_cast<UINT>(key->wParam)) ? DLGC_WANTALLKEYS : DLGC_STATIC;
    }
    case WM_KEYDOWN:
        if (OnKeyDown(static_cast<UINT>(first)))
            return 0;
        return std::nullopt;
    case WM_KEYUP:
        if (OnKeyUp(static_cast<UINT>(first)))
            return 0;
        return std::nullopt;
    case WM_COMPOSITION:
        OnComposition(*reinterpret_cast<const std::wstring*>(second), static_cast<int>(first));
        return 0;
    case WM_CHAR: OnChar(static_cast<wchar_t>(first)); return 0;
    case WM_SETFOCUS:
    case WM_KILLFOCUS: OnFocus(message == WM_SETFOCUS); return 0;
    case WM_CTLCOLORDLG:
        if (const HBRUSH ground = GetChildrenGround())
            return reinterpret_cast<LRESULT>(ground);
        return std::nullopt;
    default: return std::nullopt;
    }
}

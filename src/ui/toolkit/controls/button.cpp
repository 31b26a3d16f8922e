#include "ui/toolkit/controls/button.h"

#include "platform/windows/menu.h"
#include "platform/windows/pictures.h"

// ---- Icons ----

bool CVX_IconHolder::Show(CVX_Window button, IconId id, int size)
{
    if (icon_ && id_ == id)
        return true;
    const HICON before = icon_;
    icon_ = LoadIconW(GetProgramModule(), id, size, size);
    id_ = id;
    SendMessageW(button.GetWindow(), BM_SETIMAGE, IMAGE_ICON, reinterpret_cast<LPARAM>(icon_));
    DestroyIcon(before);
    return icon_ != nullptr;
}

// ---- Buttons that act by themselves ----

bool ActingButton::OnAttach()
{
    WatchMessages();
    return true;
}

// Enter is for that one: after a color has been chosen it confirms the dialog. In a panel it presses this button.
static bool HasDefaultButton(const CVX_Window& button)
{
    HWND window = button.GetWindow();
    while (window && !SendMessageW(window, WM_GETDEFID))
        window = GetParent(window);
    return window != nullptr;
}

std::optional<LRESULT> ActingButton::OnMessage(UINT message, WPARAM first, LPARAM second)
{
    if (message == WM_GETDLGCODE) {
        const auto* key = reinterpret_cast<const MSG*>(second);
        return key && key->wParam == VK_RETURN && !HasDefaultButton(*this) ? DLGC_WANTALLKEYS : DLGC_BUTTON;
    }
    const bool is_press = message == WM_LBUTTONDOWN || message == WM_LBUTTONDBLCLK || message == BM_CLICK ||
                          (message == WM_KEYDOWN && (first == VK_SPACE || first == VK_RETURN));
    if (!is_press)
        return std::nullopt;
    OnPress();
    return 0;
}

void ActingButton::SetPicture(HBITMAP picture)
{
    SendMessageW(GetWindow(), BM_SETIMAGE, IMAGE_BITMAP, reinterpret_cast<LPARAM>(picture));
}

void CVX_ControlButtonMenu::SetMenu(const CVX_Menu& menu, bool use_first_sub_menu)
{
    menu_ = menu.GetHandle();
    use_first_sub_menu_ = use_first_sub_menu;
}

void CVX_ControlButtonMenu::ShowMenu()
{
    const HWND window = GetWindow();
    opening_event.Fire(this);
    const HMENU menu = use_first_sub_menu_ ? GetSubMenu(menu_, 0) : menu_;
    const CVX_Rect place = GetScreenRect();
    const int command = menu ? TrackPopupMenu(menu, TPM_RETURNCMD, place.left, place.bottom, window) : 0;
    if (FindControl(window) == this) // it may have ended with its dialog while the menu was open
        command_event.Fire(static_cast<unsigned long>(command));
}

// ---- What can be on or off ----

void CheckableControl::SetMixed()
{
    SendMessageW(GetWindow(), BM_SETCHECK, BST_INDETERMINATE);
}

bool CheckableControl::IsMixed() const
{
    return SendMessageW(GetWindow(), BM_GETCHECK) == BST_INDETERMINATE;
}

#include "app/application.h"
#include "platform/system/text.h"
#include "platform/windows/dialog.h"
#include "platform/windows/window.h"
#include "resources/accelerators.h"
#include "ui/library/account/download_manager.h"
#include "ui/library/account/store_dialog.h"
#include "ui/library/library_window.h"
#include "ui/library/publishing/upload_dialog.h"
#include "ui/main_window/main_window.h"

#include <string_view>

namespace {

// They cover the mat, and their work is not the design's.
bool IsOnlineWindow(const CVX_Dialog* window)
{
    return dynamic_cast<const CVX_VornDownloadManagerDialog*>(window) || dynamic_cast<const BrowserWindow*>(window) ||
           dynamic_cast<const UploadDialog*>(window);
}

// An edit box keeps what writes and edits text; the rest of the keys with Ctrl are the program's also there. The
// same goes for all of the library window, whose keys must not move or delete objects.
bool MayBeCommand(const MSG& message)
{
    const std::wstring window_class = GetClassNameW(message.hwnd);
    const CVX_Dialog* window = FindDialog(GetAncestor(message.hwnd, GA_ROOT));
    if (IsOnlineWindow(window))
        return false;
    const bool is_in_library = window && window == CVX_VornMyLibraryDialog::Get();
    const bool is_edit = EqualsIgnoreCase(window_class, L"EDIT");
    if (!is_in_library && !is_edit)
        return !window_class.empty();
    constexpr UINT pane_key = VK_F1 + 5;
    if (message.message == WM_KEYDOWN && message.wParam == pane_key)
        return true;
    const std::wstring_view edit_keys = GetKeyState(VK_SHIFT) < 0 ? L"AVX" : L"ACVX"; // C then cuts, and copies nothing
    return message.message == WM_KEYDOWN && GetKeyState(VK_CONTROL) < 0 &&
           edit_keys.find(static_cast<wchar_t>(message.wParam)) == edit_keys.npos;
}

bool LeavesPane(HWND main_window, const MSG& message)
{
    auto* window = dynamic_cast<MainWindow*>(FindDialog(main_window));
    if (!window || message.message != WM_KEYDOWN || message.wParam != VK_ESCAPE)
        return false;
    const LRESULT wanted =
        SendMessageW(message.hwnd, WM_GETDLGCODE, message.wParam, reinterpret_cast<LPARAM>(&message));
    const bool is_kept = wanted & DLGC_WANTALLKEYS && !(wanted & DLGC_HASSETSEL); // by a list that is open, say
    return !is_kept && window->LeavePane();
}

// Buttons have no use for these keys.
bool IsForCanvas(const MSG& message)
{
    const WPARAM key = message.wParam;
    return message.message == WM_KEYDOWN && GetClassNameW(message.hwnd) == WC_BUTTON &&
           (key == VK_DELETE || key == VK_BACK || (key >= VK_LEFT && key <= VK_DOWN) || (key >= '0' && key <= 'Z'));
}

void Handle(HWND main_window, MSG& message)
{
    if (MayBeCommand(message) &&
        TranslateAcceleratorW(main_window, LoadAcceleratorsW(GetProgramModule(), accelerators::Main), message))
        return;
    if (LeavesPane(main_window, message))
        return;
    if (IsDialogMessageW(GetParent(GetFocus()), message) || IsDialogMessageW(GetActiveWindow(), message))
        return;
    TranslateMessage(message);
    DispatchMessageW(message);
}

} // namespace

void HandleProgramMessage(HWND main_window, MSG& message)
{
    const bool ends_click = message.message == WM_LBUTTONUP,
               leaves_box = message.message == WM_NEXTDLGCTL && message.wParam == VK_RETURN,
               may_close_list = message.message == WM_KEYDOWN &&
                                (message.wParam == VK_RETURN || message.wParam == VK_ESCAPE) && CVX_Window::IsTyping();
    const auto return_keys = [&] {
        auto* window = dynamic_cast<MainWindow*>(FindDialog(main_window));
        return window && window->ReturnKeysToCanvas(leaves_box);
    };
    if (leaves_box && return_keys())
        return;
    if (IsForCanvas(message) && return_keys())
        message.hwnd = GetFocus();
    Handle(main_window, message);
    if (ends_click || may_close_list)
        return_keys();
}

void RunMessageLoop(HWND main_window)
{
    const auto is_done = [] { return false; }; // the end of the program ends it
    RunLoop(is_done, [&](MSG& message) { HandleProgramMessage(main_window, message); });
}

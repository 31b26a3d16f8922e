#include "app/application.h"
#include "platform/system/text.h"
#include "platform/windows/dialog.h"
#include "platform/windows/window.h"

#include <string_view>

namespace {

// An edit box keeps what writes and edits text; the rest of the keys with Ctrl are the program's also there.
bool MayBeCommand(const MSG& message)
{
    const std::wstring window_class = GetClassNameW(message.hwnd);
    if (!EqualsIgnoreCase(window_class, L"EDIT"))
        return !window_class.empty();
    constexpr std::wstring_view edit_keys = L"ACVX";
    return message.message == WM_KEYDOWN && GetKeyState(VK_CONTROL) < 0 &&
           edit_keys.find(static_cast<wchar_t>(message.wParam)) == edit_keys.npos;
}

} // namespace

void HandleProgramMessage(HWND main_window, MSG& message)
{
    if (MayBeCommand(message) &&
        TranslateAcceleratorW(main_window, LoadAcceleratorsW(GetProgramModule(), 128), message))
        return;
    if (IsDialogMessageW(GetParent(GetFocus()), message) || IsDialogMessageW(GetActiveWindow(), message))
        return;
    TranslateMessage(message);
    DispatchMessageW(message);
}

void RunMessageLoop(HWND main_window)
{
    const auto is_done = [] { return false; }; // the end of the program ends it
    RunLoop(is_done, [&](MSG& message) { HandleProgramMessage(main_window, message); });
}

#include "ui/toolkit/key_watch.h"

#include "platform/windows/window.h"

#include <utility>

namespace {

std::function<void(UINT)> release_handler;
HHOOK hook = nullptr;

LRESULT OnFetched(int code, WPARAM first, LPARAM second)
{
    MSG& message = *reinterpret_cast<MSG*>(second);
    if (code == HC_ACTION && first == PM_REMOVE) {
        if (message.message == WM_KEYUP)
            release_handler(static_cast<UINT>(message.wParam));
        else if (message.message == WM_KEYDOWN && message.wParam == VK_EXECUTE)
            message.wParam = VK_RETURN;
    }
    return CallNextHookEx(hook, code, first, second);
}

} // namespace

KeyReleaseWatch::KeyReleaseWatch(std::function<void(UINT)> on_release)
{
    release_handler = std::move(on_release);
    hook = SetWindowsHookExW(WH_GETMESSAGE, OnFetched);
}

KeyReleaseWatch::~KeyReleaseWatch()
{
    UnhookWindowsHookEx(hook);
}

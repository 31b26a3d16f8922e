/*
 * Shows the system's message box on the user-interface thread and gives its buttons other words
 * where the caller has some. ShowMessageBoxText leaves such a box in opened_box and sets a hook;
 * the hook takes the box out at the first activation and relabels the buttons by their ids.
 */
#include "ui/toolkit/message_box.h"

#include <utility>

namespace {

// The box that is being opened, and the hook that gives its buttons their words.
const CVX_MessageBox* opened_box = nullptr;
HHOOK button_hook = nullptr;

LRESULT MessageBoxButtonHook(int code, WPARAM first, LPARAM second)
{
    const HWND window = reinterpret_cast<HWND>(first);
    if (code == HCBT_ACTIVATE && opened_box) {
        // Only once: other boxes may open above this one.
        const CVX_MessageBox& box = *std::exchange(opened_box, nullptr);
        const auto relabel = [&](ItemId id, const std::wstring& text) {
            if (!text.empty())
                SetWindowTextW(GetDlgItem(window, id), text);
        };
        relabel(IDYES, box.yes_text);
        relabel(IDNO, box.no_text);
        relabel(IDCANCEL, box.cancel_text);
    }
    return CallNextHookEx(button_hook, code, first, second);
}

} // namespace

int ShowMessageBoxText(const CVX_MessageBox& box, std::wstring_view caption, std::wstring_view text)
{
    constexpr UINT always = MB_TOPMOST | MB_SETFOREGROUND | MB_TASKMODAL;
    int answer = 0;
    RunOnUserInterface([&] {
        const bool relabels = !box.yes_text.empty() || !box.no_text.empty() || !box.cancel_text.empty();
        // A message box runs its own message loop, so a second one can open inside it. Null for a
        // box without words keeps the hook from touching its buttons; the outer entry comes back
        // afterwards.
        const CVX_MessageBox* outer = std::exchange(opened_box, relabels ? &box : nullptr);
        // An inner box finds the hook set and uses it; only the call that set it removes it.
        const bool sets_hook = relabels && !button_hook;
        if (sets_hook)
            button_hook = SetWindowsHookExW(WH_CBT, MessageBoxButtonHook);
        answer = MessageBoxW(box.owner.GetWindow(), text, caption, box.style | box.default_button | always);
        if (sets_hook)
            UnhookWindowsHookEx(std::exchange(button_hook, nullptr));
        opened_box = outer;
    });
    return answer;
}

#include "ui/toolkit/controls/tooltips.h"

#include "platform/system/resource.h"

#include <utility>

bool Tooltips::CreateTooltipWindow(CVX_Window parent)
{
    DestroyTooltipWindow();
    window_ = CreateWindowExW(WS_EX_TOPMOST, TOOLTIPS_CLASS, L"", UINT{WS_POPUP} | TTS_NOPREFIX | TTS_ALWAYSTIP,
                              CW_USEDEFAULT, CW_USEDEFAULT, CW_USEDEFAULT, CW_USEDEFAULT, parent.GetWindow());
    SendMessageW(window_, TTM_ACTIVATE, true);
    return window_ != nullptr;
}

void Tooltips::DestroyTooltipWindow()
{
    DestroyWindow(std::exchange(window_, nullptr));
}

bool Tooltips::AddTooltip(CVX_Window control, std::wstring_view text)
{
    std::wstring copy(text);
    TOOLINFOW tool;
    tool.uFlags = TTF_IDISHWND | TTF_SUBCLASS;
    tool.hwnd = control.GetParent().GetWindow();
    tool.uId = reinterpret_cast<uintptr_t>(control.GetWindow());
    tool.lpszText = copy.data();
    return SendMessageW(window_, TTM_ADDTOOLW, 0, reinterpret_cast<LPARAM>(&tool)) != 0;
}

bool Tooltips::AddTooltipById(CVX_Window control, TextId string_id)
{
    return AddTooltip(control, ProgramText(string_id));
}

void Tooltips::ChangeTooltipById(CVX_Window control, TextId string_id)
{
    std::wstring text = ProgramText(string_id);
    TOOLINFOW tool;
    tool.uFlags = TTF_IDISHWND;
    tool.hwnd = control.GetParent().GetWindow();
    tool.uId = reinterpret_cast<uintptr_t>(control.GetWindow());
    tool.lpszText = text.data();
    SendMessageW(window_, TTM_UPDATETIPTEXTW, 0, reinterpret_cast<LPARAM>(&tool));
}

#include "ui/toolkit/controls/static_text.h"

#include "platform/drawing/theme.h"
#include "platform/windows/pictures.h"
#include "platform/windows/shell.h"
#include "resources/cursors.h"

namespace {
constexpr COLORREF link_color = theme::Focus; // blue that can be read on the ground

} // namespace

bool CVX_ControlStaticLink::OnAttach()
{
    WatchMessages();
    return true;
}

std::optional<LRESULT> CVX_ControlStaticLink::OnMessage(UINT message, WPARAM, LPARAM)
{
    switch (message) {
    case WM_PAINT: Draw(); return 0;
    case WM_SETCURSOR: SetCursor(LoadCursorW(GetProgramModule(), cursor::Hand)); return 1;
    case WM_NCHITTEST: return HTCLIENT;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK: OnClick(); return 0;
    default: return std::nullopt;
    }
}

void CVX_ControlStaticLink::Draw()
{
    PAINTSTRUCT paint;
    const HDC dc = BeginPaint(GetWindow(), paint);
    CVX_Rect area = GetClientRect();
    const auto ground =
        reinterpret_cast<HBRUSH>(SendMessageW(GetParent().GetWindow(), WM_CTLCOLORSTATIC, reinterpret_cast<WPARAM>(dc),
                                              reinterpret_cast<LPARAM>(GetWindow())));
    FillRect(dc, area, ground ? ground : GetSysColorBrush(COLOR_BTNFACE));
    if (HasFocus()) {
        DrawFocusRect(dc, area);
        area = {area.left + 1, area.top + 1, area.right - 1, area.bottom - 1};
    }
    LOGFONTW description;
    GetObjectW(GetDefaultFont(), description);
    description.lfUnderline = true;
    const HFONT font = CreateFontIndirectW(description);
    SelectObject(dc, font);
    SetTextColor(dc, link_color);
    SetBkMode(dc, TRANSPARENT);
    DrawTextW(dc, GetText(), area, DT_NOPREFIX | DT_SINGLELINE);
    EndPaint(GetWindow(), paint);
    DeleteObject(font);
}

void CVX_ControlStaticLink::OnClick()
{
    if (url_.empty())
        click_event.Fire(this);
    else
        ShellExecuteW(url_);
}

#include "ui/toolkit/controls/tab.h"

#include "platform/system/resource.h"
#include "ui/toolkit/dialog.h"

bool CVX_ControlTab::OnAttach()
{
    // Tab goes from the tabs into the page that is shown.
    const intptr_t style = GetWindowLongPtrW(GetWindow(), GWL_EXSTYLE);
    SetWindowLongPtrW(GetWindow(), GWL_EXSTYLE, style | WS_EX_CONTROLPARENT);
    return true;
}

int CVX_ControlTab::AddPage(CVX_Window page, std::wstring_view title)
{
    std::wstring text(title);
    TCITEMW item;
    item.mask = TCIF_TEXT | TCIF_PARAM;
    item.pszText = text.data();
    item.lParam = reinterpret_cast<LPARAM>(page.GetWindow());
    const LRESULT count = SendMessageW(GetWindow(), TCM_GETITEMCOUNT);
    const LRESULT index = GetWindow() ? SendMessageW(GetWindow(), TCM_INSERTITEMW, static_cast<WPARAM>(count),
                                                     reinterpret_cast<LPARAM>(&item))
                                      : -1;
    if (index < 0)
        return -1;
    page.MoveInto(*this);
    page.SetPosition(GetFirstTab().left, GetTabHeight());
    SelectPage(0);
    return static_cast<int>(index);
}

CVX_Rect CVX_ControlTab::GetFirstTab() const
{
    CVX_Rect area;
    SendMessageW(GetWindow(), TCM_GETITEMRECT, 0, reinterpret_cast<LPARAM>(&area));
    return area;
}

int CVX_ControlTab::GetTabHeight() const
{
    return GetFirstTab().bottom + 1;
}

int CVX_ControlTab::AddPageById(CVX_Window page, TextId title_id)
{
    const std::optional<std::wstring> title = LoadText(title_id);
    return title ? AddPage(page, *title) : -1;
}

int CVX_ControlTab::AddDialogPageById(const CVX_Dialog& page, TextId title_id)
{
    return AddPageById(page.GetWindow(), title_id);
}

bool CVX_ControlTab::SelectPage(int index)
{
    if (!GetWindow())
        return false;
    const auto count = static_cast<int>(SendMessageW(GetWindow(), TCM_GETITEMCOUNT));
    for (int i = 0; i < count; i++) {
        TCITEMW item;
        item.mask = TCIF_PARAM;
        SendMessageW(GetWindow(), TCM_GETITEMW, static_cast<WPARAM>(i), reinterpret_cast<LPARAM>(&item));
        ShowWindow(reinterpret_cast<HWND>(item.lParam), i == index ? SW_SHOW : SW_HIDE);
    }
    SendMessageW(GetWindow(), TCM_SETCURSEL, static_cast<WPARAM>(index));
    selection_event.Fire(*this);
    return true;
}

int CVX_ControlTab::GetSelectedPage() const
{
    return GetWindow() ? static_cast<int>(SendMessageW(GetWindow(), TCM_GETCURSEL)) : -1;
}

void CVX_ControlTab::OnNotify(NMHDR& notice)
{
    if (notice.code == TCN_SELCHANGE)
        SelectPage(GetSelectedPage());
}

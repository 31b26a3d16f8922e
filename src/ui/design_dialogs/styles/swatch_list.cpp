#include "ui/design_dialogs/styles/swatch_list.h"

#include "imaging/graphics_context.h"
#include "platform/drawing/theme.h"

#include <algorithm>

SwatchList::SwatchList(const wchar_t* window_class, int row_height) : CVX_ControlScrollViewContent(window_class)
{
    view_.SetRowHeight(row_height);
}

void SwatchList::Bind(const CVX_Dialog& dialog, ItemId id, ItemId scroll_bar_id)
{
    Attach(id, dialog);
    bar_.Attach(scroll_bar_id, dialog);
    SetScrollView(view_);
    view_.SetContent(*this);
    view_.SetBars(&bar_);
    ShowRows(-1);
}

void SwatchList::ShowRows(int selected)
{
    selected_ = selected;
    int top = GetScrollPos().y;
    if (selected >= 0) {
        const int rows = std::max(GetClientRect().Height() / view_.GetRowHeight(), 1);
        top = std::clamp(top, selected - rows + 1, selected);
    }
    view_.UpdateScrollBars(0, std::clamp<int>(top, 0, view_.GetScrollRange().y));
    Invalidate();
}

void SwatchList::OnPaint(HDC dc)
{
    constexpr int border = 4;
    const CVX_Rect all = GetClientRect();
    const int height = view_.GetRowHeight(), side = height - 2 * border;
    theme::FillArea(dc, all, theme::Field);
    SelectObject(dc, GetDefaultFont());
    SetBkMode(dc, TRANSPARENT);

    CVX_GraphicsContext swatch;
    swatch.Create(side, side, SurfaceKind::Window);
    for (int row = GetScrollPos().y, y = 0; row < GetCount() && y < all.bottom; row++, y += height) {
        theme::DrawRow(dc, {0, y, all.right, y + height}, {.ground = theme::Field}, row == selected_);
        swatch.FillAll(0xFFFFFF);
        DrawSwatch(row, swatch);
        swatch.BlitToDC(0, 0, dc, border, y + border, side, side);
        theme::DrawFrame(dc, {border, y + border, border + side, y + border + side}, theme::Line);
        RECT text = {height + theme::Gap, y, all.right - border, y + height};
        DrawTextW(dc, GetName(row), text, UINT{DT_SINGLELINE} | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS);
    }
    theme::DrawFrame(dc, all, theme::Edge);
}

void SwatchList::OnLButtonDown(int, int y, UINT)
{
    Choose(GetScrollPos().y + y / view_.GetRowHeight());
}

void SwatchList::OnLButtonDblClk(int x, int y, UINT keys)
{
    OnLButtonDown(x, y, keys);
    if (GetScrollPos().y + y / view_.GetRowHeight() == selected_)
        double_click_event.Fire(selected_);
}

bool SwatchList::OnKeyDown(UINT key)
{
    if (key != VK_UP && key != VK_DOWN)
        return false;
    Choose(selected_ + (key == VK_UP ? -1 : 1));
    return true;
}

void SwatchList::Choose(int row)
{
    if (row < 0 || row >= GetCount())
        return;
    ShowRows(row);
    choice_event.Fire(row);
}

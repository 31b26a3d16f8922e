#include "ui/cut/window/cut_order_list.h"

#include "platform/drawing/theme.h"

#include <algorithm>
#include <cstdlib>

CutOrderList::CutOrderList(const wchar_t* window_class, int row_height) : CVX_ControlScrollViewContent(window_class)
{
    view_.SetRowHeight(row_height);
    SetScrollView(view_);
}

void CutOrderList::Attach(ItemId id, ItemId scroll_bar_id, const CVX_Dialog& dialog)
{
    CVX_Control::Attach(id, dialog);
    bar_.Attach(scroll_bar_id, dialog);
    view_.SetBars(&bar_);
}

void CutOrderList::Reload()
{
    pictures_.clear();
    view_.UpdateScrollBars(0, 0);
}

// ---- Drawing ----

void CutOrderList::OnPaint(HDC dc)
{
    const CVX_Rect client = GetClientRect();
    const int height = view_.GetRowHeight(), top = GetScrollPos().y;
    theme::FillArea(dc, client, theme::Field);
    for (int row = top, y = 0; row < GetCount() && y < client.bottom; ++row, y += height)
        DrawRow(dc, row, {0, y, client.right, y + height});
    if (drop_index_) {
        const int y = std::max((*drop_index_ - top) * height, 2);
        theme::FillArea(dc, {0, y - 1, client.right, y + 1}, theme::Focus);
    }
    theme::DrawFrame(dc, client, theme::Edge);
}

void CutOrderList::DrawRow(HDC dc, int row, const CVX_Rect& area)
{
    const theme::State state = {.focused = true, .ground = theme::Field};
    theme::DrawRow(dc, area, state, row == GetCurrent());
    theme::FillArea(dc, {area.left, area.bottom - 1, area.right, area.bottom}, theme::Edge);
    const int middle = (area.top + area.bottom) / 2, mark = theme::MarkSize;
    theme::DrawCheckBox(dc, {theme::Padding, middle - mark / 2, theme::Padding + mark, middle + mark / 2},
                        IsChecked(row) ? theme::Mark::Checked : theme::Mark::None, {.ground = theme::Field});

    const SIZE size = GetPictureSize();
    CVX_GraphicsContext& picture = pictures_[row];
    if (!picture.Surface() && picture.Create(size.cx, size.cy, SurfaceKind::Window))
        DrawPicture(row, picture);
    picture.BlitToDC(0, 0, dc, check_width + 2, middle - size.cy / 2, size.cx, size.cy);

    CVX_Rect caption = {check_width + size.cx + 2 * theme::Gap, area.top, area.right, area.bottom};
    SelectObject(dc, GetDefaultFont());
    SetBkMode(dc, TRANSPARENT);
    DrawTextW(dc, GetCaption(row), caption, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX);
}

// ---- The mouse ----

int CutOrderList::GetDropIndex(int y) const
{
    const int height = view_.GetRowHeight();
    return std::clamp(GetScrollPos().y + y / height + (y % height > height / 2), 0, GetCount());
}

void CutOrderList::OnLButtonDown(int x, int y, UINT)
{
    const int row = GetScrollPos().y + y / view_.GetRowHeight();
    if (row >= GetCount())
        return;
    SetCurrent(row);
    Invalidate();
    if (x >= theme::Padding - 2 && x <= theme::Padding + theme::MarkSize) // on its check box
        return Toggle(row);
    SetCapture();
    pressed_row_ = row;
    press_ = {x, y};
}

void CutOrderList::OnMouseMove(int x, int y, UINT)
{
    constexpr int drag_threshold = 5;
    if (pressed_row_ < 0 ||
        (!drop_index_ && std::abs(x - press_.x) <= drag_threshold && std::abs(y - press_.y) <= drag_threshold))
        return;
    drop_index_ = GetDropIndex(y);
    Invalidate();
}

void CutOrderList::OnLButtonUp(int, int y, UINT)
{
    if (drop_index_) {
        Move(pressed_row_, GetDropIndex(y));
        pictures_.clear();
    }
    ReleaseCapture();
}

void CutOrderList::OnCaptureLost()
{
    pressed_row_ = -1;
    drop_index_.reset();
    Invalidate();
}

bool CutOrderList::OnWheelNotches(int notches, UINT)
{
    ScrollTo(0, GetScrollPos().y - notches);
    return true;
}

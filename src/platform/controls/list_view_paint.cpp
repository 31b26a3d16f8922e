// List view: where everything lies and how it looks.
#include "platform/controls/private/list_view.h"

#include <algorithm>
#include <utility>

namespace {

// Works out where rows, cells, pictures and texts lie, and draws them from the same figures.
// LayOut settles the row height and the size of the content first; scrolling and everything below
// build on these. Places are computed in the content, then moved into the window by the scroll
// offset and the fixed top, while HitTest goes the opposite way from a point to a row and column.
// PartArea divides a cell for painting and for the mouse alike, so a change there moves both.
// Paint draws the visible rows clipped below the header, and the header last.
constexpr int icon_room = 36;        // beside a large picture, where its text may go
constexpr int icon_text_height = 30; // two lines

} // namespace

// ---- Place ----

SIZE ListView::LineSize() const
{
    // In a report the width is no row width but the step by which the arrow keys scroll sideways.
    if (IsReport())
        return {theme::RowHeight, row_height_};
    SIZE image = large_images_ ? ImageList_GetIconSize(large_images_) : SIZE{32, 32};
    // A picture of 32 by 32 gives a cell 104 wide, and 62 high plus three gaps.
    return {image.cx + 2 * icon_room, image.cy + icon_text_height + 3 * theme::Gap};
}

void ListView::LayOut()
{
    if (IsReport()) {
        if (Style() & LVS_OWNERDRAWFIXED) {
            AskRowHeight();
        } else {
            row_height_ = std::max(theme::RowHeight, LineHeight(font_) + 6);
            // The picture needs 4 pixels of its own: text of 16 asks for 22, a picture of 24
            // raises that to 28, unless theme::RowHeight is greater still.
            if (small_images_)
                row_height_ = std::max(row_height_, ImageList_GetIconSize(small_images_).cy + 4);
        }
        int width = 0;
        for (const Column& column : columns_)
            width += column.width;
        SetContentSize({width, Count() * row_height_});
    } else {
        const int across = IconsPerLine();
        // Rounded up, so a last line that is only partly filled can be scrolled to: 10 icons, 4
        // per line, make 3 lines. The width is 0 because icons wrap at the window's edge.
        SetContentSize({0, (Count() + across - 1) / across * LineSize().cy});
    }
    Redraw();
}

// The parent is asked once. The flag is set only when there are rows, since the || stops before
// the exchange while the list is empty, so a later LayOut can still ask.
void ListView::AskRowHeight()
{
    // Not before there are rows: a dialog that is still being made couldn't answer.
    if (rows_.empty() || std::exchange(asked_row_height_, true))
        return;
    MEASUREITEMSTRUCT measure;
    measure.CtlType = ODT_LISTVIEW;
    measure.CtlID = GetDlgCtrlID(window_);
    // Filled in beforehand, so a parent that leaves the field alone keeps the present height.
    measure.itemHeight = row_height_;
    SendMessageW(Parent(), WM_MEASUREITEM, measure.CtlID, reinterpret_cast<LPARAM>(&measure));
    // Never 0, because rows are found by dividing by this height.
    row_height_ = std::max<int>(1, measure.itemHeight);
}

int ListView::IconsPerLine() const
{
    // At least 1 even in a window narrower than one icon, as callers divide by it.
    return IsReport() ? 1 : std::max(1, GetClientRect(window_).Width() / LineSize().cx);
}

// In content coordinates, before scrolling. Widths are added up in the order shown, not by index.
// Top and bottom are 0, so only left and right mean anything.
RECT ListView::ColumnArea(int column) const
{
    int left = 0;
    for (int other : order_) {
        if (other == column)
            break;
        left += columns_[other].width;
    }
    return {left, 0, left + columns_[column].width, 0};
}

RECT ListView::RowInContent(int row) const
{
    const SIZE line = LineSize();
    if (IsReport()) {
        int width = 0;
        for (const Column& column : columns_)
            width += column.width;
        return {0, row * line.cy, width, (row + 1) * line.cy};
    }
    // With 4 icons per line, row 9 is the second in the third line: 9 % 4 = 1, 9 / 4 = 2.
    const int across = IconsPerLine(), left = row % across * line.cx, top = row / across * line.cy;
    return {left, top, left + line.cx, top + line.cy};
}

RECT ListView::RowArea(int row) const
{
    RECT area = RowInContent(row);
    const int down = FixedTop() - Offset().y;
    return {area.left - Offset().x, area.top + down, area.right - Offset().x, area.bottom + down};
}

// The whole cell (LVIR_BOUNDS), its picture or its text.
RECT ListView::PartArea(int row, int column, int part) const
{
    RECT area = RowArea(row);
    if (!IsReport()) {
        // The text takes the lower part of the cell and the picture all above it; `column` plays
        // no role with icons.
        const int image_bottom = area.bottom - icon_text_height - theme::Gap;
        if (part == LVIR_ICON)
            return {area.left, area.top, area.right, image_bottom};
        return part == LVIR_LABEL ? RECT{area.left, image_bottom, area.right, area.bottom} : area;
    }
    // As usual for list views, the bounds of column 0 are those of the whole row. Without columns
    // each part is the whole row, and ColumnArea isn't asked for a column that doesn't exist.
    if (columns_.empty() || (part == LVIR_BOUNDS && column == 0))
        return area;
    RECT across = ColumnArea(column);
    area.left = across.left - Offset().x;
    area.right = across.right - Offset().x;
    if (part == LVIR_BOUNDS)
        return area;
    int left = area.left + theme::Padding;
    // Only the first column is indented and has a check box. The box gets no part of its own:
    // HitTest and PaintReportRow both find it just left of the picture's left edge, so this edge
    // must hold even without a picture.
    if (column == 0) {
        if (small_images_)
            left += rows_[row].indent * ImageList_GetIconSize(small_images_).cx;
        if (extended_style_ & LVS_EX_CHECKBOXES)
            left += theme::MarkSize + theme::Gap;
    }
    const std::vector<Cell>& cells = rows_[row].cells;
    // A row may have fewer cells than there are columns, and a negative image means none. The
    // picture's area then has width 0.
    const bool has_image = small_images_ && column < static_cast<int>(cells.size()) && cells[column].image >= 0;
    const int image = has_image ? ImageList_GetIconSize(small_images_).cx : 0;
    if (part == LVIR_ICON)
        return {left, area.top, left + image, area.bottom};
    // Limited to the right edge, so that a very narrow column gives an empty text area and not a
    // reversed one.
    return {std::min(left + (image ? image + theme::Gap : 0), area.right), area.top, area.right, area.bottom};
}

void ListView::FirstAndLastVisible(int& first, int& last) const
{
    const int line = LineSize().cy, across = IconsPerLine();
    first = Offset().y / line * across;
    // Rows cut off at the bottom count too: lines of 20, offset 50 and a page of 100 give rows 2
    // to 7. An empty list gives -1, and Paint's loop doesn't run.
    last = std::min(Count(), ((Offset().y + PageSize().cy) / line + 1) * across) - 1;
}

ListView::Hit ListView::HitTest(POINT point) const
{
    if (point.y < FixedTop() || !GetClientRect(window_).Contains(point))
        return {};
    const SIZE line = LineSize();
    const int across = IconsPerLine(), x = point.x + Offset().x;
    // The strip right of the last full icon belongs to no row; without this check it would hit the
    // first icon of the next line.
    if (!IsReport() && x / line.cx >= across)
        return {};
    Hit hit;
    hit.row = (point.y - FixedTop() + Offset().y) / line.cy * across + (IsReport() ? 0 : x / line.cx);
    hit.column = IsReport() ? ColumnAt(point.x) : 0;
    if (hit.row >= Count() || hit.column < 0)
        return {};
    // Without full row selection only the first column reacts to the mouse.
    const bool only_label = IsReport() && !(extended_style_ & LVS_EX_FULLROWSELECT);
    if (only_label && hit.column != 0)
        return {};
    hit.part = LVHT_ONITEMLABEL;
    const RECT icon = PartArea(hit.row, hit.column, LVIR_ICON);
    if (icon.Contains(point))
        hit.part = LVHT_ONITEMICON;
    else if (IsReport() && hit.column == 0 && extended_style_ & LVS_EX_CHECKBOXES && point.x < icon.left &&
             point.x >= icon.left - theme::MarkSize - theme::Gap)
        hit.part = LVHT_ONITEMSTATEICON;
    return hit;
}

// Takes -1 and rows that are gone, so callers can pass the old and new hot or focused row
// unchecked.
void ListView::RedrawRow(int row)
{
    if (row < 0 || row >= Count())
        return;
    RECT area = RowArea(row);
    area.top = std::max(area.top, FixedTop());
    // The ground of a full row reaches past the last column to the window's edge, so the columns'
    // width wouldn't be enough.
    if (IsReport())
        area.left = 0, area.right = GetClientRect(window_).right;
    if (!area.IsEmpty())
        Redraw(area);
}

// ---- Look ----

void ListView::Paint(HDC dc, const RECT& dirty)
{
    const RECT client = GetClientRect(window_);
    DrawFieldGround(dc, dirty);
    const bool header = HasHeader() && dirty.top < header_height;
    SaveDC(dc);
    // Keeps a row that is half scrolled away from painting over the header. RestoreDC lifts this
    // before the header is drawn.
    IntersectClipRect(dc, {0, FixedTop(), client.right, client.bottom});
    int first = 0, last = -1;
    FirstAndLastVisible(first, last);
    for (int i = first; i <= last; ++i) {
        const RECT area = RowArea(i);
        if (area.bottom <= dirty.top || area.top >= dirty.bottom)
            continue;
        if (Style() & LVS_OWNERDRAWFIXED && IsReport())
            LetOwnerPaint(dc, i);
        else if (IsReport())
            PaintReportRow(dc, i);
        else
            PaintIconRow(dc, i);
    }
    RestoreDC(dc);
    if (header)
        PaintHeader(dc);
}

COLORREF ListView::RowGround(int row) const
{
    const bool enabled = IsWindowEnabled(window_), focused = HasFocus();
    // The order decides: a drop target shows above a selection, a selection above the mouse. A
    // selection that is hidden without the focus falls through and looks like any other row.
    if (rows_[row].state & LVIS_DROPHILITED)
        return theme::HotAccent;
    if (rows_[row].state & LVIS_SELECTED && (focused || Style() & LVS_SHOWSELALWAYS))
        return enabled && focused ? theme::Accent : theme::IdleSelection;
    return row == hot_row_ && enabled ? theme::HotRow : theme::GetFieldColor({enabled});
}

void ListView::PaintReportRow(HDC dc, int index)
{
    const Row& row = rows_[index];
    const RECT area = RowArea(index);
    const bool enabled = IsWindowEnabled(window_);
    const bool full = extended_style_ & LVS_EX_FULLROWSELECT;
    RECT ground{0, area.top, GetClientRect(window_).right, area.bottom};
    // The same area serves for the focus frame below, so frame and ground match in both modes.
    if (!full)
        ground = PartArea(index, 0, LVIR_LABEL);
    theme::FillArea(dc, ground, RowGround(index));
    SetTextColor(dc, enabled ? theme::Text : theme::DisabledText);

    for (int column : order_) {
        RECT cell = PartArea(index, column, LVIR_LABEL);
        if (cell.right <= 0 || cell.left >= GetClientRect(window_).right)
            continue;
        const RECT icon = PartArea(index, column, LVIR_ICON);
        if (column == 0 && extended_style_ & LVS_EX_CHECKBOXES) {
            const int left = icon.left - theme::Gap - theme::MarkSize;
            const int top = area.top + (area.Height() - theme::MarkSize) / 2;
            const bool ticked = (row.state & LVIS_STATEIMAGEMASK) == checked;
            theme::DrawCheckBox(dc, {left, top, left + theme::MarkSize, top + theme::MarkSize},
                                ticked ? theme::Mark::Checked : theme::Mark::None, {enabled});
        }
        // A width above 0 means PartArea found the picture list, the cell and its image, so all
        // three can be used unchecked.
        if (icon.Width() > 0)
            ImageList_Draw(small_images_, row.cells[column].image, dc, icon.left,
                           area.top + (area.Height() - ImageList_GetIconSize(small_images_).cy) / 2, !enabled);
        const int format = columns_[column].format;
        cell.right -= theme::Padding;
        DrawTextW(dc, TextOf(row, column), cell,
                  DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS |
                      BitsIf(format == LVCFMT_RIGHT, DT_RIGHT) | BitsIf(format == LVCFMT_CENTER, DT_CENTER));
    }
    if (extended_style_ & LVS_EX_GRIDLINES)
        theme::FillArea(dc, {0, area.bottom - 1, GetClientRect(window_).right, area.bottom}, theme::Ground);
    if (index == focus_row_ && HasFocus() && !(row.state & LVIS_SELECTED))
        theme::DrawFrame(dc, ground, theme::Focus);
}

void ListView::PaintIconRow(HDC dc, int index)
{
    const Row& row = rows_[index];
    RECT area = RowArea(index);
    // Leaves 4 pixels between the grounds of neighbouring icons.
    area = {area.left + 2, area.top + 2, area.right - 2, area.bottom - 2};
    theme::FillRounded(dc, area, RowGround(index));
    const int image = row.cells.empty() ? -1 : row.cells[0].image;
    if (image >= 0 && large_images_) {
        const SIZE size = ImageList_GetIconSize(large_images_);
        ImageList_Draw(large_images_, image, dc, (area.left + area.right - size.cx) / 2, area.top + theme::Gap,
                       !IsWindowEnabled(window_));
    }
    SetTextColor(dc, IsWindowEnabled(window_) ? theme::Text : theme::DisabledText);
    RECT text = PartArea(index, 0, LVIR_LABEL);
    DrawTextW(dc, TextOf(row, 0), {text.left + 2, text.top, text.right - 2, text.bottom - 2},
              DT_CENTER | DT_WORDBREAK | DT_NOPREFIX | DT_END_ELLIPSIS);
    if (index == focus_row_ && HasFocus() && !(row.state & LVIS_SELECTED))
        theme::DrawFrame(dc, area, theme::Focus);
}

void ListView::LetOwnerPaint(HDC dc, int index)
{
    DRAWITEMSTRUCT item;
    item.CtlType = ODT_LISTVIEW;
    item.CtlID = GetDlgCtrlID(window_);
    item.itemID = index;
    item.itemAction = ODA_DRAWENTIRE;
    item.itemState = BitsIf(rows_[index].state & LVIS_SELECTED, ODS_SELECTED) |
                     BitsIf(index == focus_row_ && HasFocus(), ODS_FOCUS) |
                     BitsIf(!IsWindowEnabled(window_), ODS_DISABLED);
    item.hwndItem = window_;
    item.hDC = dc;
    // In window coordinates, scrolled already. The clipping set in Paint still holds, so the
    // parent can't draw over the header.
    item.rcItem = RowArea(index);
    item.itemData = rows_[index].parameter;
    SendMessageW(Parent(), WM_DRAWITEM, item.CtlID, reinterpret_cast<LPARAM>(&item));
}

void ListView::PaintHeader(HDC dc)
{
    const RECT client = GetClientRect(window_);
    const bool enabled = IsWindowEnabled(window_);
    theme::FillArea(dc, {0, 0, client.right, header_height}, theme::Header);
    theme::FillArea(dc, {0, header_height - 1, client.right, header_height}, theme::Edge);
    SetTextColor(dc, enabled ? theme::Text : theme::DisabledText);
    for (int column : order_) {
        RECT area = ColumnArea(column);
        area = {area.left - Offset().x, 0, area.right - Offset().x, header_height - 1};
        if (area.right <= 0 || area.left >= client.right)
            continue;
        // The held title goes before the hot one, since OnMove doesn't update hot_column_ while
        // something is held.
        const bool held = grip_ == Grip::Title && grip_column_ == column;
        if (held || (enabled && hot_column_ == column))
            theme::FillArea(dc, {area.left, 0, area.right - 1, area.bottom}, held ? theme::PressedFace : theme::Face);
        theme::FillArea(dc, {area.right - 1, 4, area.right, area.bottom - 4}, theme::Line);

        RECT text{area.left + theme::Padding, area.top, area.right - theme::Padding, area.bottom};
        if (column == sort_column_) {
            // The text gives up 12 pixels first, and the arrow starts where it now ends, so a long
            // title is cut short instead of running under it.
            text.right -= 12;
            theme::DrawArrow(dc, {text.right, area.top, area.right - 2, area.bottom},
                             sort_falls_ ? theme::Direction::Down : theme::Direction::Up,
                             enabled ? theme::Text : theme::DisabledText);
        }
        const int format = columns_[column].format;
        DrawTextW(dc, columns_[column].title, text,
                  DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS |
                      BitsIf(format == LVCFMT_RIGHT, DT_RIGHT) | BitsIf(format == LVCFMT_CENTER, DT_CENTER));
    }
}

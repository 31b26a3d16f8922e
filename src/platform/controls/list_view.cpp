#include "platform/controls/private/list_view.h"

#include <algorithm>
#include <utility>

LRESULT ListView::OnMessage(UINT message, WPARAM first, LPARAM second)
{
    const int index = static_cast<int>(first);
    const POINT point{SignedLowWord(second), SignedHighWord(second)};
    switch (message) {
    case WM_GETDLGCODE: return DLGC_WANTARROWS | DLGC_WANTCHARS;
    case WM_SETFONT: {
        LRESULT done = Field::OnMessage(message, first, second);
        LayOut();
        return done;
    }
    case WM_SIZE: {
        LRESULT done = Field::OnMessage(message, first, second);
        if (!IsReport())
            LayOut();
        return done;
    }
    case WM_SETFOCUS:
    case WM_KILLFOCUS: Redraw(); break;

    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK: OnPress(message, static_cast<UINT>(first), point); return 0;
    case WM_RBUTTONDOWN: OnRightPress(point); return 0;
    case WM_RBUTTONUP: SendRowNotification(HitTest(point).row, NM_RCLICK); break;
    case WM_RBUTTONDBLCLK: SendRowNotification(HitTest(point).row, NM_RDBLCLK); return 0;
    case WM_MOUSEMOVE: OnMove(point); break;
    case WM_MOUSELEAVE:
        RedrawRow(std::exchange(hot_row_, -1));
        if (std::exchange(hot_column_, -1) >= 0)
            Redraw();
        break;
    case WM_LBUTTONUP: OnRelease(point); return 0;
    case WM_CAPTURECHANGED: grip_ = Grip::None; return 0;
    case WM_SETCURSOR: {
        POINT mouse = ScreenToClient(window_, GetCursorPos());
        if (reinterpret_cast<HWND>(first) == window_ && HasHeader() && mouse.y >= 0 && mouse.y < header_height &&
            DividerAt(mouse.x) >= 0) {
            SetCursor(LoadSystemCursor(IDC_SIZEWE));
            return 1;
        }
        break;
    }
    case WM_KEYDOWN: {
        NMKEY key;
        key.nVKey = static_cast<UINT>(first);
        SendNotification(key.hdr, LVN_KEYDOWN);
        if (OnKey(key.nVKey))
            return 0;
        break;
    }
    case WM_CHAR: OnCharacter(static_cast<wchar_t>(first)); return 0;

    case LVM_INSERTCOLUMNW: return InsertColumn(index, *reinterpret_cast<const LVCOLUMNW*>(second));
    case LVM_GETCOLUMNWIDTH: return first < columns_.size() ? columns_[first].width : 0;
    case LVM_SETCOLUMNWIDTH:
        if (first >= columns_.size())
            return 0;
        SetColumnWidth(index, static_cast<int>(second));
        return 1;
    case LVM_GETCOLUMNORDERARRAY:
        std::copy_n(order_.begin(), std::min<size_t>(first, order_.size()), reinterpret_cast<int*>(second));
        return 1;

    case LVM_INSERTITEMW: return InsertRow(*reinterpret_cast<const LVITEMW*>(second));
    case LVM_SETITEMW: {
        const auto& settings = *reinterpret_cast<const LVITEMW*>(second);
        if (settings.iItem < 0 || settings.iItem >= Count() || settings.iSubItem < 0)
            return 0;
        SetRow(settings.iItem, settings);
        return 1;
    }
    case LVM_GETITEMW: return GetRow(*reinterpret_cast<LVITEMW*>(second));
    case LVM_SETITEMTEXTW: {
        LVITEMW settings = *reinterpret_cast<const LVITEMW*>(second);
        if (!Exists(first) || settings.iSubItem < 0)
            return 0;
        settings.mask = LVIF_TEXT;
        SetRow(index, settings);
        return 1;
    }
    case LVM_GETITEMTEXTW: {
        auto& settings = *reinterpret_cast<LVITEMW*>(second);
        return Exists(first) ? CopyText(TextOf(rows_[first], settings.iSubItem), settings.pszText, settings.cchTextMax)
                             : 0;
    }
    case LVM_DELETEALLITEMS: DeleteAllRows(); return 1;
    case LVM_GETITEMCOUNT: return Count();
    case LVM_SETSORTMARK:
        sort_column_ = index;
        sort_falls_ = second != 0;
        Redraw();
        return 1;

    case LVM_SETITEMSTATE: {
        const auto& settings = *reinterpret_cast<const LVITEMW*>(second);
        if (index != -1 && !Exists(first))
            return 0;
        SetState(index, settings.state, settings.stateMask);
        return 1;
    }
    case LVM_GETITEMSTATE: return Exists(first) ? rows_[first].state & static_cast<UINT>(second) : 0;
    case LVM_GETNEXTITEM: return NextRow(index, static_cast<UINT>(second));

    case LVM_ENSUREVISIBLE:
        if (!Exists(first))
            return 0;
        if (RECT area = RowArea(index), client = GetClientRect(window_);
            !second || area.bottom <= FixedTop() || area.top >= client.bottom) {
            RECT part = RowInContent(index);
            if (IsReport()) // sideways it stays where it is
                part.left = Offset().x, part.right = part.left;
            ScrollToShow(part);
        }
        return 1;
    case LVM_SCROLL: ScrollTo({Offset().x + index, Offset().y + static_cast<int>(second)}); return 1;
    case LVM_GETTOPINDEX: return IsReport() ? std::min(Count(), Offset().y / row_height_) : 0;
    case LVM_GETITEMRECT: {
        auto& area = *reinterpret_cast<RECT*>(second);
        if (!Exists(first))
            return 0;
        area = PartArea(index, 0, area.left);
        return 1;
    }

    case LVM_SETIMAGELIST: {
        HIMAGELIST& images = first == LVSIL_NORMAL ? large_images_ : small_images_;
        HIMAGELIST previous = std::exchange(images, reinterpret_cast<HIMAGELIST>(second));
        LayOut();
        return reinterpret_cast<LRESULT>(previous);
    }
    case LVM_SETEXTENDEDLISTVIEWSTYLE: {
        UINT previous = extended_style_, mask = first ? static_cast<UINT>(first) : ~0u;
        extended_style_ = (previous & ~mask) | (static_cast<UINT>(second) & mask);
        if (extended_style_ & ~previous & LVS_EX_CHECKBOXES)
            for (Row& row : rows_)
                row.state = (row.state & ~LVIS_STATEIMAGEMASK) | unchecked;
        LayOut();
        return previous;
    }
    default: break;
    }
    return Field::OnMessage(message, first, second);
}

// ---- Columns ----

int ListView::InsertColumn(int index, const LVCOLUMNW& settings)
{
    index = std::clamp(index, 0, static_cast<int>(columns_.size()));
    columns_.insert(columns_.begin() + index, Column{});
    auto place = std::find(order_.begin(), order_.end(), index);
    for (int& column : order_)
        column += column >= index;
    order_.insert(place, index);
    SetColumn(columns_[index], settings);
    return index;
}

void ListView::SetColumn(Column& column, const LVCOLUMNW& settings)
{
    if (settings.mask & LVCF_TEXT)
        column.title = settings.pszText ? settings.pszText : L"";
    if (settings.mask & LVCF_WIDTH)
        column.width = std::max(0, settings.cx);
    if (settings.mask & LVCF_FMT)
        column.format = settings.fmt;
    LayOut();
}

void ListView::SetColumnWidth(int index, int width)
{
    if (width < 0)
        width = FittingWidth(index);
    columns_[index].width = width;
    LayOut();
}

int ListView::FittingWidth(int index) const
{
    int width = MeasureText(font_, columns_[index].title).cx + 2 * theme::Padding + (sort_column_ == index ? 14 : 0);
    int beside = 2 * theme::Padding;
    if (index == 0 && extended_style_ & LVS_EX_CHECKBOXES)
        beside += theme::MarkSize + theme::Gap;
    for (const Row& row : rows_) {
        int image = index < static_cast<int>(row.cells.size()) && row.cells[index].image >= 0 && small_images_
                        ? ImageList_GetIconSize(small_images_).cx + theme::Gap
                        : 0;
        width = std::max(width, MeasureText(font_, TextOf(row, index)).cx + beside + image);
    }
    return width;
}

// ---- Rows ----

const std::wstring& ListView::TextOf(const Row& row, int column) const
{
    static const std::wstring none;
    return column >= 0 && column < static_cast<int>(row.cells.size()) ? row.cells[column].text : none;
}

int ListView::InsertRow(const LVITEMW& settings)
{
    int index = std::clamp(settings.iItem, 0, Count());
    const std::wstring text = settings.mask & LVIF_TEXT && settings.pszText ? settings.pszText : L"";
    if (Style() & (LVS_SORTASCENDING | LVS_SORTDESCENDING)) {
        const int sign = Style() & LVS_SORTASCENDING ? 1 : -1;
        auto place = std::upper_bound(rows_.begin(), rows_.end(), text, [&](const std::wstring& a, const Row& row) {
            return CompareIgnoreCase(a, TextOf(row, 0)) * sign < 0;
        });
        index = static_cast<int>(place - rows_.begin());
    }
    rows_.insert(rows_.begin() + index, Row{});
    for (int* row : {&focus_row_, &anchor_row_})
        *row += *row >= index;
    hot_row_ = -1;
    if (extended_style_ & LVS_EX_CHECKBOXES)
        rows_[index].state = unchecked;
    SetRow(index, settings);
    LayOut();
    return index;
}

void ListView::SetRow(int index, const LVITEMW& settings)
{
    Row& row = rows_[index];
    if (settings.mask & (LVIF_TEXT | LVIF_IMAGE)) {
        if (settings.iSubItem >= static_cast<int>(row.cells.size()))
            row.cells.resize(settings.iSubItem + 1);
        Cell& cell = row.cells[settings.iSubItem];
        if (settings.mask & LVIF_TEXT)
            cell.text = settings.pszText ? settings.pszText : L"";
        if (settings.mask & LVIF_IMAGE)
            cell.image = settings.iImage;
    }
    if (settings.mask & LVIF_PARAM)
        row.parameter = settings.lParam;
    if (settings.mask & LVIF_INDENT)
        row.indent = std::max(0, settings.iIndent);
    if (settings.mask & LVIF_STATE)
        SetState(index, settings.state, settings.stateMask);
    RedrawRow(index);
}

bool ListView::GetRow(LVITEMW& settings) const
{
    if (settings.iItem < 0 || settings.iItem >= Count() || settings.iSubItem < 0)
        return false;
    const Row& row = rows_[settings.iItem];
    if (settings.mask & LVIF_TEXT)
        CopyText(TextOf(row, settings.iSubItem), settings.pszText, settings.cchTextMax);
    if (settings.mask & LVIF_IMAGE)
        settings.iImage =
            settings.iSubItem < static_cast<int>(row.cells.size()) ? row.cells[settings.iSubItem].image : -1;
    if (settings.mask & LVIF_PARAM)
        settings.lParam = row.parameter;
    if (settings.mask & LVIF_STATE)
        settings.state = row.state & settings.stateMask;
    if (settings.mask & LVIF_INDENT)
        settings.iIndent = row.indent;
    return true;
}

void ListView::DeleteAllRows()
{
    for (int i = Count() - 1; i >= 0; --i)
        SendRowNotification(i, LVN_DELETEITEM);
    rows_.clear();
    focus_row_ = anchor_row_ = hot_row_ = -1;
    ScrollTo({Offset().x, 0});
    LayOut();
}

// ---- State ----

void ListView::SetState(int index, UINT state, UINT mask)
{
    if (index == -1) {
        for (int i = 0; i < Count(); ++i)
            SetState(i, state, mask);
        return;
    }
    if (index >= Count()) // the owner may have deleted rows when it heard of another change
        return;
    if (mask & LVIS_FOCUSED) {
        if (state & LVIS_FOCUSED)
            SetFocusRow(index);
        mask &= ~LVIS_FOCUSED;
    }
    const UINT previous = rows_[index].state, next = (previous & ~mask) | (state & mask);
    if (next == previous)
        return;
    if (Style() & LVS_SINGLESEL && next & ~previous & LVIS_SELECTED)
        for (int other = NextRow(-1, LVNI_SELECTED); other >= 0; other = NextRow(other, LVNI_SELECTED))
            SetState(other, 0, LVIS_SELECTED);
    if (index >= Count())
        return;
    rows_[index].state = next;
    RedrawRow(index);
    SendRowNotification(index, LVN_ITEMCHANGED, next, previous);
}

int ListView::NextRow(int after, UINT wanted) const
{
    for (int i = std::max(-1, after) + 1; i < Count(); ++i)
        if ((!(wanted & LVNI_SELECTED) || rows_[i].state & LVIS_SELECTED) &&
            (!(wanted & LVNI_FOCUSED) || i == focus_row_))
            return i;
    return -1;
}

void ListView::SendRowNotification(int row, int code, UINT new_state, UINT old_state)
{
    NMLISTVIEW record;
    record.iItem = row;
    record.uNewState = new_state;
    record.uOldState = old_state;
    record.uChanged = new_state != old_state ? LVIF_STATE : 0u;
    record.ptAction = ScreenToClient(window_, GetCursorPos());
    if (row >= 0 && row < Count()) {
        record.lParam = rows_[row].parameter;
        record.iSubItem = std::max(0, pressed_.column);
    }
    SendNotification(record.hdr, code);
}

void RegisterListView()
{
    RegisterControl<ListView>(WC_LISTVIEW);
}

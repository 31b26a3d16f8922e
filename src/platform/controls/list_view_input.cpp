// List view: mouse and keys.
#include "platform/controls/private/list_view.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

// ---- Rows by mouse ----

void ListView::OnPress(UINT message, UINT keys, POINT point)
{
    // Windows sends WM_LBUTTONDBLCLK in place of the second WM_LBUTTONDOWN, so a double click runs
    // through the whole press again before its own notifications go out.
    const bool twice = message == WM_LBUTTONDBLCLK;
    SetFocus(window_);
    SetCapture(window_);
    grip_point_ = point;
    moved_ = choose_on_release_ = false;
    if (HasHeader() && point.y < header_height) {
        PressHeader(point, twice);
        return;
    }
    grip_ = Grip::Row;
    pressed_ = HitTest(point);
    const bool control = keys & MK_CONTROL, shift = keys & MK_SHIFT;
    if (pressed_.part == LVHT_ONITEMSTATEICON) {
        ToggleCheck(pressed_.row);
    } else if (pressed_.row < 0) {
        if (!control && !shift)
            SetState(-1, 0, LVIS_SELECTED);
    } else if (rows_[pressed_.row].state & LVIS_SELECTED && !control && !shift) {
        choose_on_release_ = true; // it may be the start of a drag of all that is selected
        // The focus moves at once, but the other rows lose their selection only in OnRelease, and
        // only if no drag began: with 2 and 5 selected, a plain click on 5 leaves 5 alone, while
        // dragging it keeps both.
        SetFocusRow(pressed_.row);
    } else {
        Choose(pressed_.row, shift, control);
    }
    if (twice && pressed_.part != LVHT_ONITEMSTATEICON) {
        SendRowNotification(pressed_.row, NM_DBLCLK);
        if (pressed_.row >= 0)
            SendRowNotification(pressed_.row, LVN_ITEMACTIVATE);
    }
}

void ListView::OnMove(POINT point)
{
    if (grip_ == Grip::Divider || grip_ == Grip::Title) {
        DragHeader(point);
        return;
    }
    if (grip_ == Grip::Row) {
        const bool far = std::abs(point.x - grip_point_.x) > GetSystemMetrics(SM_CXDRAG) ||
                         std::abs(point.y - grip_point_.y) > GetSystemMetrics(SM_CYDRAG);
        if (!moved_ && far && pressed_.row >= 0 && pressed_.part != LVHT_ONITEMSTATEICON) {
            // Set before the parent is told, so LVN_BEGINDRAG goes out once per press even if more
            // moves arrive while it answers.
            moved_ = true;
            SendRowNotification(pressed_.row, LVN_BEGINDRAG);
        }
        return;
    }
    const bool in_header = HasHeader() && point.y < header_height;
    if (int row = in_header ? -1 : HitTest(point).row; row != hot_row_) {
        RedrawRow(hot_row_);
        hot_row_ = row;
        RedrawRow(hot_row_);
    }
    if (int column = in_header ? ColumnAt(point.x) : -1; column != hot_column_) {
        hot_column_ = column;
        Redraw({0, 0, GetClientRect(window_).right, header_height});
    }
}

void ListView::OnRelease(POINT point)
{
    // ReleaseCapture sends WM_CAPTURECHANGED before it returns, so the grip is emptied first.
    // ReleaseHeader must still tell a title from a divider, hence the grip is put back around that
    // call.
    const Grip grip = std::exchange(grip_, Grip::None);
    if (GetCapture() == window_)
        ReleaseCapture();
    if (grip == Grip::Divider || grip == Grip::Title) {
        grip_ = grip;
        ReleaseHeader(point);
        grip_ = Grip::None;
        return;
    }
    if (grip != Grip::Row || moved_)
        return;
    if (choose_on_release_ && pressed_.row < Count())
        Choose(pressed_.row, false, false);
    SendRowNotification(pressed_.row, NM_CLICK);
}

void ListView::OnRightPress(POINT point)
{
    SetFocus(window_);
    if (HasHeader() && point.y < header_height)
        return;
    pressed_ = HitTest(point);
    if (pressed_.row < 0)
        SetState(-1, 0, LVIS_SELECTED);
    else if (!(rows_[pressed_.row].state & LVIS_SELECTED))
        Choose(pressed_.row, false, false);
}

// The anchor is where a range starts. Plain and toggling choices move it; extending leaves it, so
// repeated Shift clicks all measure from the same row. A single-selection list ignores `extend`.
void ListView::Choose(int row, bool extend, bool toggle)
{
    if (Style() & LVS_SINGLESEL) {
        SetFocusRow(row);
        SetState(row, BitsIf(!toggle || !(rows_[row].state & LVIS_SELECTED), LVIS_SELECTED), LVIS_SELECTED);
        return;
    }
    if (extend) {
        // Works in both directions: anchor 5 and row 2 give 2 to 5. Without an anchor (-1) the
        // range starts at row 0. With `toggle` as well, rows outside it keep their state instead
        // of being cleared.
        const int from = std::min(std::max(anchor_row_, 0), row), to = std::max(anchor_row_, row);
        for (int i = 0; i < Count(); ++i)
            if (bool inside = i >= from && i <= to; inside || !toggle)
                SetState(i, BitsIf(inside, LVIS_SELECTED), LVIS_SELECTED);
        SetFocusRow(row);
        return;
    }
    anchor_row_ = row;
    SetFocusRow(row);
    if (toggle) {
        SetState(row, ~rows_[row].state, LVIS_SELECTED);
        return;
    }
    for (int i = 0; i < Count(); ++i)
        if (i != row)
            SetState(i, 0, LVIS_SELECTED);
    SetState(row, LVIS_SELECTED, LVIS_SELECTED);
}

// Keeps focus_row_ and the LVIS_FOCUSED bit in step. The old row is checked against Count()
// because it may be gone by now; the new one must be 0 or more.
void ListView::SetFocusRow(int row)
{
    if (row == focus_row_ || row >= Count())
        return;
    if (focus_row_ >= 0 && focus_row_ < Count())
        rows_[focus_row_].state &= ~LVIS_FOCUSED;
    RedrawRow(focus_row_);
    focus_row_ = row;
    rows_[row].state |= LVIS_FOCUSED;
    RedrawRow(row);
}

void ListView::ToggleCheck(int row)
{
    SetState(row, (rows_[row].state & LVIS_STATEIMAGEMASK) == checked ? unchecked : checked, LVIS_STATEIMAGEMASK);
}

// ---- Keys ----

bool ListView::OnKey(UINT key)
{
    if (rows_.empty())
        return false;
    const bool control = GetKeyState(VK_CONTROL) < 0, shift = GetKeyState(VK_SHIFT) < 0;
    const int across = IconsPerLine();
    // One line of the old page stays in view: a page of 200 pixels with lines of 20 moves by 9
    // lines. A tiny window still moves by 1.
    const int page = std::max(1, PageSize().cy / LineSize().cy - 1) * across;
    int target = focus_row_;
    switch (key) {
    case VK_UP: target -= across; break;
    // With no focus (-1) Down has to reach row 0; adding 4 icons per line would land on 3. Up goes
    // below 0 and is dropped after the switch.
    case VK_DOWN: target += focus_row_ < 0 ? 1 : across; break;
    case VK_LEFT:
    case VK_RIGHT: {
        const int step = key == VK_LEFT ? -1 : 1;
        if (IsReport()) {
            ScrollTo({Offset().x + step * LineSize().cx, Offset().y});
            return true;
        }
        target += step;
        break;
    }
    case VK_PRIOR: target = std::max(0, target - page); break;
    case VK_NEXT: target = std::min(Count() - 1, std::max(0, target) + page); break;
    case VK_HOME: target = 0; break;
    case VK_END: target = Count() - 1; break;
    case VK_SPACE:
        // While a word is being typed the blank is part of it and must not tick or choose a row.
        if (focus_row_ < 0 || search_.IsUnderWay())
            return true;
        if (extended_style_ & LVS_EX_CHECKBOXES)
            ToggleCheck(focus_row_);
        else
            Choose(focus_row_, shift, control);
        return true;
    case VK_RETURN:
        if (focus_row_ >= 0)
            SendRowNotification(focus_row_, LVN_ITEMACTIVATE);
        return true;
    case 'A':
        if (control && !(Style() & LVS_SINGLESEL))
            SetState(-1, LVIS_SELECTED, LVIS_SELECTED);
        return control;
    default: return false;
    }
    // A step past either end uses up the key but moves nothing: with 10 icons, 4 per line, Down
    // from 7 would be 11.
    if (target < 0 || target >= Count())
        return true;
    if (control && !shift && !(Style() & LVS_SINGLESEL))
        SetFocusRow(target); // the selection stays
    else
        Choose(target, shift, false);
    SendMessageW(window_, LVM_ENSUREVISIBLE, target, false);
    return true;
}

void ListView::OnCharacter(wchar_t letter)
{
    if (!search_.Takes(letter) || rows_.empty())
        return;
    bool next = false;
    const std::wstring start = search_.Add(letter, next);
    for (int i = 0; i < Count(); ++i) {
        // Starts at the focused row, or one behind it for `next`, and wraps: with 5 rows, focus 3
        // and `next`, the order is 4, 0, 1, 2, 3.
        const int row = (std::max(0, focus_row_) + i + (next ? 1 : 0)) % Count();
        if (StartsWithIgnoreCase(TextOf(rows_[row], 0), start)) {
            Choose(row, false, false);
            SendMessageW(window_, LVM_ENSUREVISIBLE, row, false);
            return;
        }
    }
}

// ---- The header ----

int ListView::DividerAt(int x) const
{
    constexpr int reach = 4;
    // From right to left, because a column of width 0 shares its edge with the one before it; this
    // way the hidden one is found and can be pulled open.
    for (auto column = order_.rbegin(); column != order_.rend(); ++column)
        if (std::abs(ColumnArea(*column).right - Offset().x - x) <= reach)
            return *column;
    return -1;
}

int ListView::ColumnAt(int x) const
{
    for (int column : order_)
        if (RECT area = ColumnArea(column); x + Offset().x >= area.left && x + Offset().x < area.right)
            return column;
    return -1;
}

void ListView::PressHeader(POINT point, bool twice)
{
    if (int column = DividerAt(point.x); column >= 0) {
        if (twice) {
            SetColumnWidth(column, LVSCW_AUTOSIZE);
            return;
        }
        grip_ = Grip::Divider;
        grip_column_ = column;
        grip_width_ = columns_[column].width;
        return;
    }
    grip_column_ = ColumnAt(point.x);
    grip_ = grip_column_ >= 0 ? Grip::Title : Grip::None;
    Redraw({0, 0, GetClientRect(window_).right, header_height});
}

void ListView::DragHeader(POINT point)
{
    if (grip_ == Grip::Divider) {
        constexpr int least = 16;
        // Measured from the press, not from the last move: a width of 120 gripped at x 300 becomes
        // 70 at 250 and stops at 16 at 150.
        SetColumnWidth(grip_column_, std::max(least, grip_width_ + point.x - grip_point_.x));
        return;
    }
    moved_ = moved_ || std::abs(point.x - grip_point_.x) > GetSystemMetrics(SM_CXDRAG);
    if (!moved_ || !(extended_style_ & LVS_EX_HEADERDRAGDROP))
        return;
    const int over = ColumnAt(point.x);
    if (over < 0 || over == grip_column_)
        return;
    // Only when it has room there; else two columns of different widths would change places again and again.
    const RECT from = ColumnArea(grip_column_), to = ColumnArea(over);
    const int x = point.x + Offset().x;
    // Take a column of 100 at 0 to 100 and its neighbour at 100 to 300. They change places from x
    // 200 on, when the dragged one comes to lie at 200 to 300, under the mouse, and the next move
    // finds nothing to do.
    if (to.left > from.left ? x < to.right - from.Width() : x >= to.left + from.Width())
        return;
    // Taken before the erase, so the dragged column gets the other's place in both directions: in
    // A B C, A over B gives B A C, and C over B gives A C B.
    const auto place = std::find(order_.begin(), order_.end(), over) - order_.begin();
    std::erase(order_, grip_column_);
    order_.insert(order_.begin() + place, grip_column_);
    Redraw();
}

void ListView::ReleaseHeader(POINT point)
{
    Redraw({0, 0, GetClientRect(window_).right, header_height});
    // Like a button, a title counts as clicked only if released where it was pressed. DragHeader
    // sets moved_ even where columns can't be rearranged, so a drag there isn't a click either.
    if (grip_ != Grip::Title || moved_ || point.y >= header_height || ColumnAt(point.x) != grip_column_)
        return;
    NMLISTVIEW record;
    record.iSubItem = grip_column_;
    SendNotification(record.hdr, LVN_COLUMNCLICK);
}

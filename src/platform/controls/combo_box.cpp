// Drop list and combo box: one of several rows, chosen from a list that opens below; with CBS_DROPDOWN also typed.
#include "platform/controls/private/drop_list.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace {

constexpr int arrow_width = 20;
// A floor for the row limit in OpenList, not for the list itself: three rows still open a list of
// three. OnKey also derives its page step from it, 11 rows.
constexpr int least_rows_shown = 12;

// The control's window is the closed field. The open list is a separate DropList window that calls
// back for row count, height, painting and the final choice. With CBS_DROPDOWN a child edit box
// covers the text area and holds the focus, so its messages pass through EditProcedure first.
// While the list is open, keys move only the mark in it, and selected_ follows when OnListDone
// takes the choice over.
class ComboBox : public Control, DropList::Owner {
public:
    using Control::Control;
    LRESULT OnMessage(UINT message, WPARAM first, LPARAM second) override;

private:
    // CBS_DROPDOWNLIST has two bits and includes that of CBS_DROPDOWN, so both are masked out and
    // compared; testing the one bit alone would take a plain drop list for an editable one.
    bool IsEditable() const { return (Style() & CBS_DROPDOWNLIST) == CBS_DROPDOWN; }
    bool IsOwnerDrawn() const { return Style() & CBS_OWNERDRAWFIXED; }
    int Count() const { return static_cast<int>(rows_.size()); }

    // ---- Rows ----
    int Insert(int index, std::wstring text, bool sorted);
    int Delete(int index);
    int Find(int after, const wchar_t* text, bool whole) const;
    void Select(int index);
    void SelectByUser(int index);

    // ---- The list ----
    void OpenList();
    void CloseList();
    void OnListDone(int row) override;
    int RowCount() const override { return Count(); }
    int ListRowHeight() const override { return row_height_; }
    void AskRowHeight();

    // ---- Keys and text ----
    bool OnKey(UINT key);
    void OnCharacter(wchar_t letter);
    void OnEditCommand(UINT notification);
    void SetEditText(const std::wstring& text);
    void SetHot(bool hot);
    std::wstring GetText() const;
    static LRESULT EditProcedure(HWND edit, UINT message, WPARAM first, LPARAM second);

    // ---- Place and look ----
    void TakeHeight(int height);
    void PlaceEdit();
    void Paint(HDC dc, const RECT& dirty) override;
    void PaintRow(HDC dc, int row, const RECT& area, bool chosen) override;
    void LetOwnerPaint(HDC dc, int row, const RECT& area, UINT state);

    std::vector<std::wstring> rows_;
    // Either -1 or a valid index into rows_. Insert and Delete shift it so that it stays on the
    // same text.
    int selected_ = -1;
    HWND list_ = nullptr; // while it is open
    HWND edit_ = nullptr;
    // The edit box's own window procedure, to which EditProcedure hands on what it doesn't use up.
    WNDPROC edit_procedure_ = nullptr;
    // True while SetEditText runs, so that OnEditCommand can tell a change by code from typing.
    bool setting_text_ = false;
    // Kept at 1 or more wherever it is set, because OpenList divides by it.
    int row_height_ = theme::RowHeight;
    // Also set by CB_SETITEMHEIGHT: from then on neither the font nor the owner's WM_MEASUREITEM
    // answer replaces the height.
    bool asked_row_height_ = false;
    int closed_height_ = theme::ControlHeight;
    int drop_height_ = 0, drop_width_ = 0; // 0: as the rows need
    TypedSearch search_;
};

LRESULT ComboBox::OnMessage(UINT message, WPARAM first, LPARAM second)
{
    const int index = static_cast<int>(first);
    const auto* text = reinterpret_cast<const wchar_t*>(second);
    // Compared as unsigned, so an index of -1 becomes a huge number and counts as no row.
    const bool exists = first < rows_.size();
    switch (message) {
    case WM_CREATE:
        if (IsEditable()) {
            edit_ = CreateWindowExW(0, WC_EDIT, L"", WS_CHILD | WS_VISIBLE | ES_AUTOHSCROLL | ES_EDGELESS, 0, 0, 0, 0,
                                    window_);
            edit_procedure_ = reinterpret_cast<WNDPROC>(
                SetWindowLongPtrW(edit_, GWLP_WNDPROC, reinterpret_cast<intptr_t>(EditProcedure)));
        }
        break;
    // CloseList and not OnListDone, so the owner gets no notifications from a control that is
    // going away.
    case WM_DESTROY: CloseList(); break;
    case WM_SIZE:
        TakeHeight(SignedHighWord(second));
        PlaceEdit();
        break;
    case WM_SETFONT:
        // The base class has to store the font first, since the row height below is measured from
        // font_.
        Control::OnMessage(message, first, second);
        if (!asked_row_height_)
            row_height_ = std::max(theme::RowHeight, LineHeight(font_) + 6);
        if (edit_)
            SendMessageW(edit_, WM_SETFONT, first, second);
        return 0;
    case WM_ENABLE:
        if (edit_)
            EnableWindow(edit_, first);
        break;
    // While the list is open, Return, Escape and Tab must come here to end it instead of working
    // the dialog's buttons or moving the focus.
    case WM_GETDLGCODE: return DLGC_WANTARROWS | DLGC_WANTCHARS | BitsIf(list_, DLGC_WANTALLKEYS);
    // Here the text travels as a std::wstring that the sender owns, not as a character buffer with
    // a length.
    case WM_GETTEXT: *reinterpret_cast<std::wstring*>(second) = GetText(); return 1;
    case WM_SETTEXT:
        if (edit_) {
            const std::wstring& wanted = *reinterpret_cast<const std::wstring*>(second);
            SetEditText(wanted);
            // Text that equals a row, whatever its case, also selects that row; any other text
            // leaves -1. A drop list without an edit box refuses the message and returns 0.
            selected_ = Find(-1, wanted.c_str(), true);
        }
        return edit_ != nullptr;

    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
        SetFocus(edit_ ? edit_ : window_);
        OpenList();
        return 0;
    case WM_SETFOCUS:
        if (edit_) { // by key: a press goes to the edit box itself
            SetFocus(edit_);
            // All text is marked so that typing replaces it. CBN_SETFOCUS isn't sent here but from
            // OnEditCommand, when the edit box reports the focus.
            SendMessageW(edit_, EM_SETSEL, 0, -1);
        } else {
            SendCommand(CBN_SETFOCUS);
        }
        break;
    case WM_KILLFOCUS:
        // Losing the focus closes an open list without taking over the marked row.
        OnListDone(-1);
        if (!edit_)
            SendCommand(CBN_KILLFOCUS);
        break;
    case WM_KEYDOWN:
        if (OnKey(static_cast<UINT>(first)))
            return 0;
        break;
    case WM_CTLCOLORDLG: return SendMessageW(Parent(), message, first, second); // its edit box asks
    case WM_CHAR: OnCharacter(static_cast<wchar_t>(first)); return 0;
    case WM_COMMAND:
        if (reinterpret_cast<HWND>(second) == edit_)
            OnEditCommand(HighWord(first));
        return 0;

    case CB_ADDSTRING: return Insert(Count(), text ? text : L"", Style() & CBS_SORT);
    case CB_INSERTSTRING:
        // An index of -1 appends, and Count() is allowed as the place after the last row. CBS_SORT
        // is ignored here, unlike in CB_ADDSTRING.
        return index < -1 || index > Count() ? CB_ERR : Insert(index == -1 ? Count() : index, text ? text : L"", false);
    case CB_DELETESTRING: return Delete(index);
    case CB_RESETCONTENT:
        // The list goes first, because it paints from rows_ and would ask for rows that are no
        // longer there.
        OnListDone(-1);
        rows_.clear();
        Select(-1);
        return 0;
    case CB_GETCOUNT: return Count();
    case CB_GETCURSEL: return selected_;
    case CB_SETCURSEL: Select(exists ? index : -1); return selected_;
    case CB_GETLBTEXTLEN: return exists ? static_cast<LRESULT>(rows_[first].size()) : CB_ERR;
    // No capacity comes with the message, so the caller's buffer must hold the length from
    // CB_GETLBTEXTLEN plus one for the closing zero.
    case CB_GETLBTEXT: return exists ? CopyText(rows_[first], reinterpret_cast<wchar_t*>(second), INT32_MAX) : CB_ERR;
    case CB_FINDSTRINGEXACT: return Find(index, text, true);
    case CB_SHOWDROPDOWN:
        if (first)
            OpenList();
        else
            OnListDone(-1);
        return 1;
    case CB_GETDROPPEDSTATE: return list_ != nullptr;
    case CB_SETITEMHEIGHT:
        // Index -1 means the closed field, whose new height arrives through WM_SIZE in TakeHeight.
        // Any other index sets the one height that all rows share.
        if (index == -1) {
            RECT place = GetWindowRect(window_);
            SetWindowPos(window_, nullptr, 0, 0, place.Width(), static_cast<int>(second),
                         SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
        } else {
            row_height_ = std::max(1, static_cast<int>(second));
            asked_row_height_ = true;
        }
        return 0;
    case CB_SETDROPPEDWIDTH: return drop_width_ = index;
    default: break;
    }
    return Control::OnMessage(message, first, second);
}

// ---- Rows ----

int ComboBox::Insert(int index, std::wstring text, bool sorted)
{
    if (sorted) {
        // The binary search needs rows that are already in this order. Equal texts go after those
        // present: "apple" added to "Apple", "Pear" gets index 1.
        auto place =
            std::upper_bound(rows_.begin(), rows_.end(), text, [](const std::wstring& a, const std::wstring& row) {
                return CompareIgnoreCase(a, row) < 0;
            });
        index = static_cast<int>(place - rows_.begin());
    }
    rows_.insert(rows_.begin() + index, std::move(text));
    // Keeps the selection on the same text: with row 3 selected, a row inserted at 1 or at 3 makes
    // it 4.
    if (selected_ >= index)
        ++selected_;
    return index;
}

int ComboBox::Delete(int index)
{
    if (index < 0 || index >= Count())
        return CB_ERR;
    OnListDone(-1);
    rows_.erase(rows_.begin() + index);
    // Deleting the selected row clears the selection and, through Select, the edit text as well. A
    // selection further down moves up by one.
    if (selected_ == index)
        Select(-1);
    else if (selected_ > index)
        --selected_;
    return Count();
}

int ComboBox::Find(int after, const wchar_t* text, bool whole) const
{
    if (!text)
        return CB_ERR;
    for (int i = 0; i < Count(); ++i) {
        // Starts behind the given row and wraps round, so that row itself is tried last: after 2
        // of 5 rows the order is 3, 4, 0, 1, 2. With -1 the search begins at row 0.
        const int row = (std::max(-1, after) + 1 + i) % Count();
        if (whole ? CompareIgnoreCase(rows_[row], text) == 0 : StartsWithIgnoreCase(rows_[row], text))
            return row;
    }
    return CB_ERR;
}

// Takes -1 or a valid index and tells the owner nothing, so it serves for changes that come from
// the program. SelectByUser adds the notification.
void ComboBox::Select(int index)
{
    selected_ = index;
    if (edit_)
        SetEditText(index >= 0 ? rows_[index] : std::wstring());
    if (list_)
        DropList::Choose(list_, index);
    Redraw();
}

// Only what the user writes is told to the owner.
void ComboBox::SetEditText(const std::wstring& text)
{
    // An EN_CHANGE that arrives during SetWindowTextW finds the flag set and is dropped; otherwise
    // selected_ would be searched anew and CBN_EDITCHANGE sent.
    setting_text_ = true;
    SetWindowTextW(edit_, text);
    setting_text_ = false;
}

void ComboBox::SelectByUser(int index)
{
    // Row -1, from a cancelled list or an empty one, and a choice that changes nothing both end
    // here without CBN_SELCHANGE.
    if (index < 0 || index >= Count() || index == selected_)
        return;
    Select(index);
    if (edit_)
        SendMessageW(edit_, EM_SETSEL, 0, -1);
    SendCommand(CBN_SELCHANGE);
}

// ---- The list ----

void ComboBox::AskRowHeight()
{
    // Not at once: a dialog that is still being made couldn't answer.
    if (!IsOwnerDrawn() || std::exchange(asked_row_height_, true))
        return;
    MEASUREITEMSTRUCT measure;
    measure.CtlType = ODT_COMBOBOX;
    measure.CtlID = GetDlgCtrlID(window_);
    // The present height goes along as a default, which stands if the owner leaves it alone.
    measure.itemHeight = row_height_;
    SendMessageW(Parent(), WM_MEASUREITEM, measure.CtlID, reinterpret_cast<LPARAM>(&measure));
    row_height_ = std::max<int>(1, measure.itemHeight);
    drop_width_ = std::max<int>(drop_width_, measure.itemWidth);
}

void ComboBox::OpenList()
{
    if (list_)
        return;
    // Must come before the rows are counted and measured below, or rows added in answer to it
    // would not be allowed for.
    SendCommand(CBN_DROPDOWN); // the owner may fill the list now
    AskRowHeight();
    const RECT anchor = GetWindowRect(window_);
    // With rows 20 high and a drop height of 300 the limit is max(12, 15) = 15, so 40 rows show 15
    // and get a scroll bar. An empty list still opens one row high.
    const int rows = std::clamp(Count(), 1, std::max(least_rows_shown, drop_height_ / row_height_));
    const int beside = 2 * theme::Padding + (Count() > rows ? theme::ScrollBarWidth : 0);
    int width = std::max(anchor.Width(), drop_width_);
    constexpr int measured_rows = 200;
    // Only the first 200 rows are measured, which bounds the work for long lists; a longer text
    // further down is cut with an ellipsis. For owner-drawn rows the width comes from drop_width_.
    for (int i = 0; i < std::min(measured_rows, Count()) && !IsOwnerDrawn(); ++i)
        width = std::max(width, MeasureText(font_, rows_[i]).cx + beside);
    list_ = DropList::Open(*this, window_, anchor, width, rows * row_height_ + 4, selected_);
    Redraw();
}

void ComboBox::CloseList()
{
    // list_ is cleared before the window is destroyed, so a call that comes back in meanwhile
    // finds no list and does nothing.
    if (HWND list = std::exchange(list_, nullptr)) {
        DestroyWindow(list);
        Redraw();
    }
}

// Ends an open list: a row of 0 or more is taken over, -1 cancels. The owner hears CBN_SELENDOK or
// CBN_SELENDCANCEL, then CBN_CLOSEUP, and CBN_SELCHANGE last and only if the selection changed.
// Without an open list it does nothing, so callers needn't check.
void ComboBox::OnListDone(int row)
{
    if (!list_)
        return;
    CloseList();
    SendCommand(row >= 0 ? CBN_SELENDOK : CBN_SELENDCANCEL);
    SendCommand(CBN_CLOSEUP);
    SelectByUser(row);
}

// ---- Keys and text ----

bool ComboBox::OnKey(UINT key)
{
    const bool alt = GetKeyState(VK_MENU) < 0;
    // F4, or Alt with Up or Down, opens the list, and when it is open takes over the marked row
    // and closes it.
    if (key == VK_F1 + 3 || (alt && (key == VK_UP || key == VK_DOWN))) {
        if (list_)
            OnListDone(DropList::GetChosen(list_));
        else
            OpenList();
        return true;
    }
    if (list_ && (key == VK_RETURN || key == VK_ESCAPE || key == VK_TAB)) {
        OnListDone(key == VK_ESCAPE ? -1 : DropList::GetChosen(list_));
        // Tab takes the row over too but is reported as unused, so that it can still move the
        // focus on.
        return key != VK_TAB;
    }
    const int here = list_ ? DropList::GetChosen(list_) : selected_;
    const int page = least_rows_shown - 1;
    int target = here;
    switch (key) {
    case VK_UP: target = std::max(0, here - 1); break;
    case VK_DOWN: target = here + 1; break;
    case VK_PRIOR: target = std::max(0, here - page); break;
    // With nothing chosen, -1 counts as row 0, so the target is 11; the limit below makes that 7
    // in a list of 8 rows.
    case VK_NEXT: target = std::max(0, here) + page; break;
    case VK_HOME: target = 0; break;
    case VK_END: target = Count() - 1; break;
    default: return false;
    }
    // In an empty list this gives -1, which SelectByUser ignores.
    target = std::min(target, Count() - 1);
    if (list_)
        DropList::Choose(list_, target);
    else
        SelectByUser(target);
    return true;
}

void ComboBox::OnCharacter(wchar_t letter)
{
    if (!search_.Takes(letter) || rows_.empty())
        return;
    bool next = false;
    const std::wstring start = search_.Add(letter, next);
    const int here = list_ ? DropList::GetChosen(list_) : selected_;
    // A longer start is searched from the current row itself, so "b" then "e" can stay on "Beta".
    // A repeated letter begins one row further and so steps through the rows with that initial.
    const int found = Find(next ? here : here - 1, start.c_str(), false);
    if (found < 0)
        return;
    if (list_)
        DropList::Choose(list_, found);
    else
        SelectByUser(found);
}

// The edit box keeps what writes; keys that choose are the combo box's.
LRESULT ComboBox::EditProcedure(HWND edit, UINT message, WPARAM first, LPARAM second)
{
    // This shared pointer keeps the object alive to the end of the call, even if the owner
    // destroys the window in answer to a notification from OnKey.
    const auto combo =
        std::static_pointer_cast<ComboBox>(std::static_pointer_cast<Control>(GetWindowState(GetParent(edit))));
    if (!combo)
        return DefWindowProcW(edit, message, first, second);
    if (message == WM_GETDLGCODE && combo->list_)
        return DLGC_WANTALLKEYS;
    // Over the edit box the mouse messages go to the child, so the frame's highlight has to be
    // switched from here.
    if (message == WM_MOUSEMOVE || message == WM_MOUSELEAVE)
        combo->SetHot(message == WM_MOUSEMOVE);
    const bool writes = first == VK_HOME || first == VK_END;
    if (message == WM_KEYDOWN && !writes && combo->OnKey(static_cast<UINT>(first)))
        return 0;
    return CallWindowProcW(combo->edit_procedure_, edit, message, first, second);
}

void ComboBox::SetHot(bool hot)
{
    if (std::exchange(hot_, hot) != hot)
        Redraw();
}

void ComboBox::OnEditCommand(UINT notification)
{
    switch (notification) {
    case EN_SETFOCUS:
        Redraw();
        SendCommand(CBN_SETFOCUS);
        break;
    case EN_KILLFOCUS:
        OnListDone(-1);
        Redraw();
        SendCommand(CBN_KILLFOCUS);
        break;
    case EN_CHANGE:
        if (setting_text_)
            break;
        // Typing selects the row whose whole text matches, without regard to case, and otherwise
        // sets -1. The owner hears of it through CBN_EDITCHANGE, not CBN_SELCHANGE.
        selected_ = Find(-1, GetText().c_str(), true);
        SendCommand(CBN_EDITCHANGE);
        break;
    default: break;
    }
}

std::wstring ComboBox::GetText() const
{
    if (edit_)
        return GetWindowTextW(edit_);
    return selected_ >= 0 ? rows_[selected_] : std::wstring();
}

// ---- Place and look ----

void ComboBox::TakeHeight(int height)
{
    // A height below two control heights is that of the closed field. A larger one includes the
    // list: the part beyond closed_height_ is stored and the window shrunk, which brings a second
    // WM_SIZE that ends in this branch.
    if (height < 2 * theme::ControlHeight) {
        closed_height_ = height;
        return;
    }
    // That many rows are meant for the open list.
    drop_height_ = height - closed_height_;
    SetWindowPos(window_, nullptr, 0, 0, GetWindowRect(window_).Width(), closed_height_,
                 SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
}

void ComboBox::PlaceEdit()
{
    if (!edit_)
        return;
    const RECT area = GetClientRect(window_);
    // Ends where the arrow begins: in a field 120 wide the box starts at 2, is 98 wide and stops
    // at 100. The border of 2 stays free for the frame.
    MoveWindow(edit_, 2, 2, area.Width() - arrow_width - 2, area.Height() - 4);
}

void ComboBox::Paint(HDC dc, const RECT&)
{
    const RECT area = GetClientRect(window_);
    theme::State state = GetState();
    // The field also looks focused while its list is open or the focus is in its child edit box.
    state.focused = state.focused || list_ || (edit_ && GetFocus() == edit_);
    DrawGround(dc, area, WM_CTLCOLORDLG);
    theme::DrawField(dc, area, state);
    theme::DrawArrow(dc, {area.right - arrow_width, area.top, area.right - 2, area.bottom}, theme::Direction::Down,
                     !state.enabled ? Colors().disabled_text
                     : state.hot    ? Colors().text
                                    : Colors().quiet_text);
    // The edit box paints its own text.
    if (edit_)
        return;
    const RECT inside{area.left + 1, area.top + 1, area.right - arrow_width, area.bottom - 1};
    SetTextColor(dc, state.enabled ? Colors().text : Colors().disabled_text);
    if (IsOwnerDrawn()) {
        const RECT beside_edge{inside.left + 1, inside.top + 1, inside.right, inside.bottom - 1}; // at 150 % too
        if (selected_ >= 0)
            LetOwnerPaint(dc, selected_, beside_edge, ODS_COMBOBOXEDIT | BitsIf(!state.enabled, ODS_DISABLED));
        return;
    }
    DrawTextW(dc, GetText(), RECT{inside.left + theme::Padding - 1, inside.top, inside.right, inside.bottom},
              DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS);
}

void ComboBox::PaintRow(HDC dc, int row, const RECT& area, bool chosen)
{
    SelectObject(dc, font_);
    if (IsOwnerDrawn()) {
        LetOwnerPaint(dc, row, area, BitsIf(chosen, ODS_SELECTED));
        return;
    }
    if (chosen)
        theme::FillArea(dc, area, theme::Accent);
    DrawTextW(dc, rows_[row], RECT{area.left + theme::Padding - 2, area.top, area.right - 2, area.bottom},
              DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS);
}

// Has the owner draw one row, either in the list or, with ODS_COMBOBOXEDIT, in the closed field.
// The saved state and the clip keep its colours, fonts and strokes from reaching what is painted
// next.
void ComboBox::LetOwnerPaint(HDC dc, int row, const RECT& area, UINT state)
{
    DRAWITEMSTRUCT item;
    item.CtlType = ODT_COMBOBOX;
    item.CtlID = GetDlgCtrlID(window_);
    item.itemID = row;
    item.itemAction = ODA_DRAWENTIRE;
    item.itemState = state;
    item.hwndItem = window_;
    item.hDC = dc;
    item.rcItem = area;
    SaveDC(dc);
    IntersectClipRect(dc, area);
    SendMessageW(Parent(), WM_DRAWITEM, item.CtlID, reinterpret_cast<LPARAM>(&item));
    RestoreDC(dc);
}

} // namespace

void RegisterComboBox()
{
    RegisterControl<ComboBox>(WC_COMBOBOX);
}

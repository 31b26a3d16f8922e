#include "ui/toolkit/controls/list_view.h"

#include "platform/system/resource.h"

namespace {

constexpr UINT unchecked_state = 0x1000, checked_state = 0x2000; // in LVIS_STATEIMAGEMASK

} // namespace

CVX_ControlListView::~CVX_ControlListView()
{
    Detach(); // before its pictures go
    ImageList_Destroy(images_);
}

bool CVX_ControlListView::OnAttach()
{
    SendMessageW(GetWindow(), LVM_SETEXTENDEDLISTVIEWSTYLE, LVS_EX_FULLROWSELECT, LVS_EX_FULLROWSELECT);
    WatchMessages();
    column_count_ = 0;
    return true;
}

std::optional<LRESULT> CVX_ControlListView::OnMessage(UINT message, WPARAM first, LPARAM)
{
    if (message == WM_KEYUP && (first == VK_DELETE || first == VK_BACK))
        OnDeleteKey();
    return std::nullopt;
}

int CVX_ControlListView::AddColumn(std::wstring_view title, int width)
{
    std::wstring text(title);
    LVCOLUMNW column;
    column.mask = LVCF_TEXT | LVCF_WIDTH;
    column.cx = width;
    column.pszText = text.data();
    const auto index = static_cast<int>(SendMessageW(GetWindow(), LVM_INSERTCOLUMNW, static_cast<WPARAM>(column_count_),
                                                     reinterpret_cast<LPARAM>(&column)));
    if (index >= 0)
        column_count_++;
    return index;
}

int CVX_ControlListView::AddColumnById(TextId string_id, int width)
{
    return AddColumn(ProgramText(string_id), width);
}

void CVX_ControlListView::SetColumnWidth(int column, int width)
{
    SendMessageW(GetWindow(), LVM_SETCOLUMNWIDTH, static_cast<WPARAM>(column), width);
}

void CVX_ControlListView::ShowCheckBoxes()
{
    SendMessageW(GetWindow(), LVM_SETEXTENDEDLISTVIEWSTYLE, LVS_EX_CHECKBOXES, LVS_EX_CHECKBOXES);
}

void CVX_ControlListView::SetImageList(HIMAGELIST images)
{
    SendMessageW(GetWindow(), LVM_SETIMAGELIST, LVSIL_SMALL, reinterpret_cast<LPARAM>(images));
    ImageList_Destroy(images_);
    images_ = images;
}

int CVX_ControlListView::Write(UINT message, const ListViewItem& item)
{
    std::wstring text = item.text.value_or(L"");
    LVITEMW record;
    record.iItem = item.index;
    record.iSubItem = item.column;
    record.pszText = text.data();
    record.iImage = item.image.value_or(0);
    record.lParam = item.parameter.value_or(0);
    record.mask = (item.text ? UINT{LVIF_TEXT} : 0) | (item.image ? UINT{LVIF_IMAGE} : 0) |
                  (item.parameter ? UINT{LVIF_PARAM} : 0);
    return static_cast<int>(SendMessageW(GetWindow(), message, 0, reinterpret_cast<LPARAM>(&record)));
}

int CVX_ControlListView::InsertItem(const ListViewItem& item)
{
    const int index = GetWindow() ? Write(LVM_INSERTITEMW, item) : -1;
    if (index >= 0 && item.checked)
        SetState(index, *item.checked ? checked_state : unchecked_state, LVIS_STATEIMAGEMASK);
    return index;
}

bool CVX_ControlListView::SetItem(const ListViewItem& item)
{
    if (!Write(LVM_SETITEMW, item))
        return false;
    if (item.checked)
        SetState(item.index, *item.checked ? checked_state : unchecked_state, LVIS_STATEIMAGEMASK);
    return true;
}

void CVX_ControlListView::SetState(int index, UINT state, UINT mask)
{
    LVITEMW record;
    record.state = state;
    record.stateMask = mask;
    SendMessageW(GetWindow(), LVM_SETITEMSTATE, static_cast<WPARAM>(index), reinterpret_cast<LPARAM>(&record));
}

std::optional<ListViewItem> CVX_ControlListView::GetItem(int index, int column) const
{
    LVITEMW record;
    record.iItem = index;
    record.iSubItem = column;
    record.mask = LVIF_IMAGE | LVIF_PARAM | LVIF_STATE;
    record.stateMask = LVIS_STATEIMAGEMASK;
    if (!SendMessageW(GetWindow(), LVM_GETITEMW, 0, reinterpret_cast<LPARAM>(&record)))
        return std::nullopt;
    return ListViewItem{index,         column,        GetItemText(index, column),
                        record.iImage, record.lParam, record.state != unchecked_state};
}

std::wstring CVX_ControlListView::GetItemText(int index, int column) const
{
    std::wstring text(256, 0);
    for (;;) {
        LVITEMW record;
        record.iSubItem = column;
        record.pszText = text.data();
        record.cchTextMax = static_cast<int>(text.size());
        const auto length = static_cast<size_t>(
            SendMessageW(GetWindow(), LVM_GETITEMTEXTW, static_cast<WPARAM>(index), reinterpret_cast<LPARAM>(&record)));
        if (length + 1 < text.size()) {
            text.resize(length);
            return text;
        }
        text.resize(text.size() * 2); // it may have been cut off
    }
}

bool CVX_ControlListView::DeleteAllItems()
{
    return SendMessageW(GetWindow(), LVM_DELETEALLITEMS) != 0;
}

int CVX_ControlListView::GetItemCount() const
{
    return static_cast<int>(SendMessageW(GetWindow(), LVM_GETITEMCOUNT));
}

int CVX_ControlListView::GetSelectedIndex() const
{
    if (!GetWindow())
        return -1;
    return static_cast<int>(SendMessageW(GetWindow(), LVM_GETNEXTITEM, static_cast<WPARAM>(-1), LVNI_SELECTED));
}

bool CVX_ControlListView::IsSelected(int index) const
{
    return SendMessageW(GetWindow(), LVM_GETITEMSTATE, static_cast<WPARAM>(index), LVIS_SELECTED) != 0;
}

void CVX_ControlListView::SelectItem(int index, bool selected)
{
    SetState(index, selected ? UINT{LVIS_SELECTED} : 0, LVIS_SELECTED);
}

void CVX_ControlListView::ScrollIntoView(int index)
{
    SendMessageW(GetWindow(), LVM_ENSUREVISIBLE, static_cast<WPARAM>(index));
}

void CVX_ControlListView::ScrollToTop(int index)
{
    const auto top_of = [&](LRESULT row) {
        RECT area;
        SendMessageW(GetWindow(), LVM_GETITEMRECT, static_cast<WPARAM>(row), reinterpret_cast<LPARAM>(&area));
        return area.top;
    };
    ScrollIntoView(index);
    SendMessageW(GetWindow(), LVM_SCROLL, 0, top_of(index) - top_of(SendMessageW(GetWindow(), LVM_GETTOPINDEX)));
}

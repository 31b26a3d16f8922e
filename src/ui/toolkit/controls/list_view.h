// A table of rows.
#pragma once

#include "foundation/event.h"
#include "ui/toolkit/control.h"

struct ListViewItem {
    int index = 0;
    int column = 0;
    std::optional<std::wstring> text{}; // what isn't there stays as it is
    std::optional<int> image{};
    std::optional<intptr_t> parameter{}; // the owner's
    std::optional<bool> checked{};
};

// What happens to its rows reaches the dialog's OnRowChanged, OnRowClicked and OnRowDoubleClicked.
class CVX_ControlListView : public CVX_Control {
public:
    ~CVX_ControlListView() override;

    int AddColumn(std::wstring_view title, int width); // at the right; its index
    int AddColumnById(TextId string_id, int width);
    void SetColumnWidth(int column, int width);
    void ShowCheckBoxes();                // one in each row: ListViewItem::checked
    void SetImageList(HIMAGELIST images); // ends with the control

    int InsertItem(const ListViewItem& item); // its index, -1 when that fails
    bool SetItem(const ListViewItem& item);
    std::optional<ListViewItem> GetItem(int index, int column = 0) const;
    bool DeleteAllItems();
    int GetItemCount() const;

    int GetSelectedIndex() const; // the topmost one, -1: none
    bool IsSelected(int index) const;
    void SelectItem(int index, bool selected = true);
    void ScrollIntoView(int index);
    void ScrollToTop(int index); // as far as the rows reach

    TVX_Event<long> delete_key_event; // Delete or Backspace, with the selected row

protected:
    bool OnAttach() override;
    std::optional<LRESULT> OnMessage(UINT message, WPARAM first, LPARAM second) override;
    virtual void OnDeleteKey() { delete_key_event.Fire(GetSelectedIndex()); }

private:
    int Write(UINT message, const ListViewItem& item);
    void SetState(int index, UINT state, UINT mask);
    std::wstring GetItemText(int index, int column) const;

    int column_count_ = 0;
    HIMAGELIST images_ = nullptr;
};

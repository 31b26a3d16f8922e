// Pages of a tab control, whose items count as the dialog's own.
#include "ui/toolkit/bound_dialog.h"

class BoundDialog::TabPage : public CVX_Dialog {
public:
    explicit TabPage(BoundDialog& dialog) : dialog_(dialog) {}

private:
    bool OnCommand(ItemId id, Notice notice) override { return dialog_.OnCommand(id, notice); }
    bool OnValueChanged(int value, CVX_Control& control) override { return dialog_.OnValueChanged(value, control); }
    bool OnSlide(SliderMove move, CVX_Control& control) override { return dialog_.OnSlide(move, control); }
    void OnRowClicked(ItemId id, int row) override { dialog_.OnRowClicked(id, row); }
    void OnRowChanged(ItemId id, RowChange change, int row) override { dialog_.OnRowChanged(id, change, row); }

    BoundDialog& dialog_;
};

CVX_Dialog& BoundDialog::AddPage(ItemId tab_id, DialogId template_id, TextId title_id)
{
    if (!tab_.HasWindow())
        tab_.Attach(tab_id, *this);
    CVX_Dialog& page = *pages_.emplace_back(std::make_unique<TabPage>(*this));
    page.CreateChild(template_id, nullptr, *this, true);
    tab_.AddDialogPageById(page, title_id);

    const CVX_Rect room = tab_.GetScreenRect(), place = page.GetScreenRect();
    page.SetWidth(room.right - place.left - 1);
    page.SetHeight(room.bottom - place.top - 1);
    anchors_.Add(page, anchor::GrowWidth | anchor::GrowHeight);
    return page;
}

CVX_Dialog& BoundDialog::HolderOf(ItemId id)
{
    for (const auto& page : pages_) {
        if (page->Item(id).HasWindow())
            return *page;
    }
    return *this;
}

void BoundDialog::FocusItem(ItemId id)
{
    for (int index = 0; index < std::ssize(pages_); index++) {
        if (pages_[index].get() == &HolderOf(id))
            tab_.SelectPage(index);
    }
    Item(id).Focus();
}

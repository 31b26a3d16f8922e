// Pages of a tab control, whose items count as the dialog's own.
#include "ui/design_dialogs/design_dialog.h"

#include "ui/toolkit/controls/tab.h"

// Windows sends the notices of a control to its parent, which is the page here. Handing them on
// lets the dialog treat these items like its own.
class DesignDialog::TabPage : public CVX_Dialog {
public:
    explicit TabPage(DesignDialog& dialog) : dialog_(dialog) {}

private:
    bool OnCommand(int id, int notification) override { return dialog_.OnCommand(id, notification); }
    bool OnValueChanged(int value, CVX_Control& control) override { return dialog_.OnValueChanged(value, control); }
    bool OnHScroll(int request, CVX_Control& control) override { return dialog_.OnHScroll(request, control); }
    bool OnNotify(int id, NMHDR& notice) override { return dialog_.OnNotify(id, notice); }

    DesignDialog& dialog_;
};

CVX_Dialog& DesignDialog::AddPage(int tab_id, int template_id, int title_id)
{
    // The tab control is attached once, by the first page added.
    if (!tab_.GetWindow())
        tab_.Attach(tab_id, *this);
    CVX_Dialog& page = *pages_.emplace_back(std::make_unique<TabPage>(*this));
    page.CreateChild(template_id, nullptr, *this, true);
    tab_.AddDialogPageById(page, title_id);

    const CVX_Rect room = tab_.GetScreenRect(), place = GetWindowRect(page.GetWindow());
    // Sizes are taken from screen positions: with the tab ending at 600 and the page starting at
    // 110 the width is 489, so the page ends at 599, just inside.
    page.SetWidth(room.right - place.left - 1);
    page.SetHeight(room.bottom - place.top - 1);
    anchors_.AddWindowAnchor(page.GetWindow(), anchor::GrowWidth | anchor::GrowHeight);
    return page;
}

// GetDlgItem looks at direct children only, so each page is asked in turn. An item on no page is
// taken to be the dialog's.
CVX_Dialog& DesignDialog::HolderOf(int id)
{
    for (const auto& page : pages_) {
        if (GetDlgItem(page->GetWindow(), id))
            return *page;
    }
    return *this;
}

void DesignDialog::FocusItem(int id)
{
    // The page comes to the front before the focus moves, or the focus would land out of sight.
    // For an item of the dialog itself no page matches and the tab stays.
    for (int index = 0; index < std::ssize(pages_); index++) {
        if (pages_[index].get() == &HolderOf(id))
            tab_.SelectPage(index);
    }
    SetFocus(FindItem(id));
}

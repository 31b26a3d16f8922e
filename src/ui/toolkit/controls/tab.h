// Pages of which one is shown, with a tab for each.
#pragma once

#include "foundation/event.h"
#include "ui/toolkit/control.h"

class CVX_ControlTab : public CVX_Control {
public:
    // The page's window moves into the tab control; its owner keeps it. The index, -1 when that fails or the title is
    // missing. Page 0 is the selected one afterwards.
    int AddPage(CVX_Window page, std::wstring_view title);
    int AddPageById(CVX_Window page, TextId title_id);
    int AddDialogPageById(const CVX_Dialog& page, TextId title_id);

    bool SelectPage(int index);
    int GetSelectedPage() const;
    int GetTabHeight() const; // pages begin below it

    TVX_Event<CVX_ControlTab&> selection_event; // after each SelectPage, and after each AddPage

protected:
    bool OnAttach() override;
    void OnNotify(NMHDR& notice) override; // shows the page that the user chooses

private:
    CVX_Rect GetFirstTab() const;
};

// A tree. Subclasses override what they want to hear.
#pragma once

#include "ui/toolkit/control.h"

class CVX_ControlTree : public CVX_Control {
public:
    using Item = HTREEITEM; // none: the level above the topmost items
    static inline const Item first = TVI_FIRST;

    ~CVX_ControlTree() override;

    void SetImageList(HIMAGELIST images); // ends with the control
    // Behind another item of the same parent, or as its first.
    Item InsertItem(std::wstring_view text, int image, Item parent, Item after);
    void RemoveItem(Item item); // with all below it

    Item GetSelectedItem() const;
    void SelectItem(Item item); // and shows it; none: nothing is selected

protected:
    virtual void OnItemSelected(Item) {}  // by the user and by the program
    virtual void OnItemClicked() {}       // also when it is selected already
    virtual void OnItemActivated(Item) {} // double click
    virtual void OnContextMenu(Item, POINT /*on the screen*/) {}

    void OnNotify(NMHDR& notice) override;

private:
    Item GetItem(UINT relation) const; // TVGN_

    HIMAGELIST images_ = nullptr;
};

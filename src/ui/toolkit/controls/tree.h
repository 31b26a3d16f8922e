// A tree. Subclasses override what they want to hear.
#pragma once

#include "ui/toolkit/control.h"

class CVX_ControlTree : public CVX_Control {
public:
    bool SortChildren(HTREEITEM item); // by Compare, at every level below it

protected:
    // The items' parameters; below 0 when the first comes first.
    virtual int Compare(LPARAM, LPARAM) const { return 1; }

    // Without an item when there is none at the place.
    virtual void OnItemSelected(HTREEITEM) {}
    virtual void OnItemActivated(HTREEITEM) {} // double click
    virtual void OnItemExpanded(const NMTREEVIEWW&) {}
    virtual void OnBeginDrag(const NMTREEVIEWW&) {}
    virtual void OnContextMenu(HTREEITEM, POINT /*on the screen*/) {}

    void OnNotify(NMHDR& notice) override;

private:
    HTREEITEM GetItem(UINT relation, HTREEITEM from = nullptr) const; // TVGN_
};

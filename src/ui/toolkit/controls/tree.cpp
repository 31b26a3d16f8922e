#include "ui/toolkit/controls/tree.h"

HTREEITEM CVX_ControlTree::GetItem(UINT relation, HTREEITEM from) const
{
    return reinterpret_cast<HTREEITEM>(
        SendMessageW(GetWindow(), TVM_GETNEXTITEM, relation, reinterpret_cast<LPARAM>(from)));
}

bool CVX_ControlTree::SortChildren(HTREEITEM item)
{
    TVSORTCB sort;
    sort.hParent = item;
    sort.lParam = reinterpret_cast<LPARAM>(this);
    sort.lpfnCompare = [](LPARAM first, LPARAM second, LPARAM tree) {
        return reinterpret_cast<const CVX_ControlTree*>(tree)->Compare(first, second);
    };
    if (!SendMessageW(GetWindow(), TVM_SORTCHILDRENCB, 0, reinterpret_cast<LPARAM>(&sort)))
        return false;
    for (HTREEITEM child = GetItem(TVGN_CHILD, item); child; child = GetItem(TVGN_NEXT, child))
        SortChildren(child);
    return true;
}

void CVX_ControlTree::OnNotify(NMHDR& notice)
{
    switch (notice.code) {
    case TVN_BEGINDRAGW: OnBeginDrag(reinterpret_cast<const NMTREEVIEWW&>(notice)); break;
    case TVN_ITEMEXPANDEDW: OnItemExpanded(reinterpret_cast<const NMTREEVIEWW&>(notice)); break;
    case TVN_SELCHANGEDW: OnItemSelected(reinterpret_cast<const NMTREEVIEWW&>(notice).itemNew.hItem); break;
    case NM_DBLCLK: OnItemActivated(GetItem(TVGN_CARET)); break;
    case NM_RCLICK: {
        const HTREEITEM marked = GetItem(TVGN_DROPHILITE);
        OnContextMenu(marked ? marked : GetItem(TVGN_CARET), ::GetCursorPos());
        break;
    }
    default: break;
    }
}

#include "ui/toolkit/controls/tree.h"

CVX_ControlTree::~CVX_ControlTree()
{
    Detach(); // before its pictures go
    ImageList_Destroy(images_);
}

void CVX_ControlTree::SetImageList(HIMAGELIST images)
{
    SendMessageW(GetWindow(), TVM_SETIMAGELIST, 0, reinterpret_cast<LPARAM>(images));
    ImageList_Destroy(images_);
    images_ = images;
}

CVX_ControlTree::Item CVX_ControlTree::InsertItem(std::wstring_view text, int image, Item parent, Item after)
{
    std::wstring copy(text);
    TVINSERTSTRUCTW insertion;
    insertion.hParent = parent;
    insertion.hInsertAfter = after;
    insertion.item.mask = TVIF_TEXT | TVIF_IMAGE | TVIF_SELECTEDIMAGE;
    insertion.item.pszText = copy.data();
    insertion.item.iImage = insertion.item.iSelectedImage = image;
    return reinterpret_cast<Item>(SendMessageW(GetWindow(), TVM_INSERTITEMW, 0, reinterpret_cast<LPARAM>(&insertion)));
}

void CVX_ControlTree::RemoveItem(Item item)
{
    SendMessageW(GetWindow(), TVM_DELETEITEM, 0, reinterpret_cast<LPARAM>(item));
}

CVX_ControlTree::Item CVX_ControlTree::GetItem(UINT relation) const
{
    return reinterpret_cast<Item>(SendMessageW(GetWindow(), TVM_GETNEXTITEM, relation));
}

CVX_ControlTree::Item CVX_ControlTree::GetSelectedItem() const
{
    return GetItem(TVGN_CARET);
}

void CVX_ControlTree::SelectItem(Item item)
{
    SendMessageW(GetWindow(), TVM_SELECTITEM, TVGN_CARET, reinterpret_cast<LPARAM>(item));
    if (item)
        SendMessageW(GetWindow(), TVM_ENSUREVISIBLE, 0, reinterpret_cast<LPARAM>(item));
}

void CVX_ControlTree::OnNotify(NMHDR& notice)
{
    switch (notice.code) {
    case TVN_SELCHANGEDW: OnItemSelected(reinterpret_cast<const NMTREEVIEWW&>(notice).itemNew.hItem); break;
    case NM_CLICK: OnItemClicked(); break;
    case NM_DBLCLK: OnItemActivated(GetSelectedItem()); break;
    case NM_RCLICK: {
        const Item marked = GetItem(TVGN_DROPHILITE);
        OnContextMenu(marked ? marked : GetSelectedItem(), ::GetCursorPos());
        break;
    }
    default: break;
    }
}

/*
 * Checks a tree view on a small tree that is built anew for each test: folding, keys, sorting,
 * selection, deletion and what the owner is told. The constructor makes the window and keeps the
 * handles of the items, and the helpers wrap the messages that walk the tree or read an item.
 * Tests that play the owner set on_message, whose result can refuse a change. Input goes to places
 * that AreaOf asks of the control.
 */
#include "control_fixture.h"

using Notes = std::vector<int>;

class TreeTest : public ControlTest {
protected:
    // The tree is Library with Summer and Autumn, Leaf and Acorn in Autumn, and then Shop. All
    // begins folded. Leaf comes before Acorn although its text and its number are the higher ones,
    // so the order of insertion can be told from a sorted one.
    TreeTest() : tree(Make(WC_TREEVIEW, TVS_HASBUTTONS, L"", {10, 10, 210, 210}))
    {
        library = Add(TVI_ROOT, L"Library", 1);
        summer = Add(library, L"Summer", 2);
        autumn = Add(library, L"Autumn", 3);
        leaf = Add(autumn, L"Leaf", 5);
        Add(autumn, L"Acorn", 4);
        shop = Add(TVI_ROOT, L"Shop", 6);
        RunMessages();
    }
    HTREEITEM Add(HTREEITEM parent, std::wstring text, LPARAM parameter)
    {
        TVINSERTSTRUCTW insert;
        insert.hParent = parent;
        insert.item.mask = TVIF_TEXT | TVIF_PARAM;
        insert.item.pszText = text.data();
        insert.item.lParam = parameter;
        return reinterpret_cast<HTREEITEM>(Send(tree, TVM_INSERTITEMW, 0, &insert));
    }
    // Without an item the question is about the tree as a whole, such as which item is selected or
    // marked for a drop.
    HTREEITEM Next(UINT relation, HTREEITEM item = nullptr)
    {
        return reinterpret_cast<HTREEITEM>(Send(tree, TVM_GETNEXTITEM, relation, item));
    }
    HTREEITEM Chosen() { return Next(TVGN_CARET); }
    std::wstring TextOf(HTREEITEM item)
    {
        wchar_t text[32] = {};
        TVITEMW settings;
        settings.mask = TVIF_TEXT;
        settings.hItem = item;
        settings.pszText = text;
        settings.cchTextMax = 32;
        Send(tree, TVM_GETITEMW, 0, &settings);
        return text;
    }
    RECT AreaOf(HTREEITEM item)
    {
        RECT area{1, 0, 0, 0}; // of its text
        Send(tree, TVM_GETITEMRECT, reinterpret_cast<WPARAM>(item), &area);
        return area;
    }

    HWND tree;
    HTREEITEM library, summer, autumn, leaf, shop;
};

TEST_F(TreeTest, FoldsAndUnfoldsByItsMarks)
{
    // Library is folded, so the walk over visible items passes its children and goes on to Shop.
    EXPECT_EQ(Next(TVGN_NEXTVISIBLE, library), shop);
    const RECT label = AreaOf(library);
    // The mark is to the left of the label. A click there unfolds but selects nothing, as the
    // check of Chosen shows.
    Click(tree, label.left - 8, label.top + 10);
    EXPECT_EQ(TakeNotes(), (Notes{TVN_ITEMEXPANDINGW, TVN_ITEMEXPANDEDW}));
    EXPECT_EQ(Next(TVGN_NEXTVISIBLE, library), summer);
    EXPECT_EQ(Chosen(), nullptr);

    on_message = [](UINT message, WPARAM, LPARAM second) -> LRESULT { // an owner that doesn't want it
        // A result other than 0 to this message forbids the change, so the second click leaves
        // Library open.
        return message == WM_NOTIFY && reinterpret_cast<const NMHDR*>(second)->code == TVN_ITEMEXPANDINGW;
    };
    Click(tree, label.left - 8, label.top + 10);
    EXPECT_EQ(Next(TVGN_NEXTVISIBLE, library), summer);
}

TEST_F(TreeTest, KeysWalkThroughIt)
{
    SetFocus(tree);
    Press(VK_HOME);
    EXPECT_EQ(Chosen(), library);
    Press(VK_RIGHT); // opens, then goes in
    EXPECT_EQ(Chosen(), library);
    Press(VK_RIGHT);
    EXPECT_EQ(Chosen(), summer);
    Press(VK_DOWN);
    EXPECT_EQ(Chosen(), autumn);
    // Autumn is folded, so Left has nothing to close and goes to the parent.
    Press(VK_LEFT);
    EXPECT_EQ(Chosen(), library);
    // The search starts behind the selected Library and meets Summer before Shop.
    Type(L"s");
    EXPECT_EQ(Chosen(), summer);
    Press(VK_END);
    EXPECT_EQ(Chosen(), shop);
}

TEST_F(TreeTest, SortsChildrenByTheOwnersOrder)
{
    TVSORTCB sort;
    sort.hParent = library;
    sort.lParam = -1;
    // With the sign -1 higher numbers come first: for Autumn, 3, and Summer, 2, it gives (3 - 2) *
    // -1 = -1, which puts Autumn in front.
    sort.lpfnCompare = [](LPARAM a, LPARAM b, LPARAM sign) { return static_cast<int>((a - b) * sign); };
    EXPECT_TRUE(Send(tree, TVM_SORTCHILDRENCB, 0, &sort));
    EXPECT_EQ(Next(TVGN_CHILD, library), autumn);
    EXPECT_EQ(Next(TVGN_CHILD, autumn), leaf); // one level only
}

TEST_F(TreeTest, SelectingUnfoldsTheWay)
{
    NMTREEVIEWW seen;
    // The structure is copied, because the pointer is good only while the message is handled. The
    // later selection overwrites the earlier, so seen ends with the step from Shop to Leaf.
    on_message = [&](UINT message, WPARAM, LPARAM second) -> LRESULT {
        if (message == WM_NOTIFY && reinterpret_cast<const NMHDR*>(second)->code == TVN_SELCHANGEDW)
            seen = *reinterpret_cast<const NMTREEVIEWW*>(second);
        return 0;
    };
    Send(tree, TVM_SELECTITEM, TVGN_CARET, shop);
    Send(tree, TVM_SELECTITEM, TVGN_CARET, leaf);
    EXPECT_EQ(seen.itemOld.hItem, shop);
    EXPECT_EQ(seen.itemNew.lParam, 5);
    // Leaf was two folded levels down. It has an area now because selecting it opened Autumn and
    // Library.
    EXPECT_FALSE(AreaOf(leaf).IsEmpty());
    Send(tree, TVM_EXPAND, TVE_COLLAPSE, library); // what is hidden can't stay selected
    EXPECT_EQ(Chosen(), library);
}

TEST_F(TreeTest, StaleItemsAreRefused)
{
    Send(tree, TVM_SELECTITEM, TVGN_CARET, leaf);
    // Takes Leaf and Acorn along, so three of six items are left. The selection was on Leaf and
    // moves to Summer, which is still there.
    EXPECT_TRUE(Send(tree, TVM_DELETEITEM, 0, autumn));
    EXPECT_EQ(Chosen(), summer);
    EXPECT_EQ(Send(tree, TVM_GETCOUNT), 3);
    // The handles of deleted items must be recognised and refused, both as a target and as a
    // parent. TextOf then returns its zeroed buffer, an empty text.
    EXPECT_FALSE(Send(tree, TVM_SELECTITEM, TVGN_CARET, leaf));
    EXPECT_EQ(Add(autumn, L"x", 0), nullptr);
    EXPECT_EQ(TextOf(leaf), L"");
    Send(tree, TVM_DELETEITEM, 0, TVI_ROOT);
    EXPECT_EQ(Send(tree, TVM_GETCOUNT), 0);
}

TEST_F(TreeTest, TellsOfDragsAndRightClicks)
{
    HTREEITEM marked = nullptr;
    on_message = [&](UINT message, WPARAM, LPARAM second) -> LRESULT {
        if (message == WM_NOTIFY && reinterpret_cast<const NMHDR*>(second)->code == NM_RCLICK)
            marked = Next(TVGN_DROPHILITE);
        return 0;
    };
    const RECT label = AreaOf(shop);
    Click(tree, label.left + 5, label.top + 5, MK_RBUTTON);
    EXPECT_EQ(marked, shop);
    EXPECT_EQ(Next(TVGN_DROPHILITE), nullptr);
    // Drops what the right click reported.
    notes.clear();
    Drag(tree, {label.left + 5, label.top + 5}, {label.left + 60, label.top + 50});
    // The press selects the item first. The drag is reported once the mouse has moved far enough,
    // here 55 pixels to the right.
    EXPECT_EQ(TakeNotes(), (Notes{TVN_SELCHANGINGW, TVN_SELCHANGEDW, TVN_BEGINDRAGW}));
}

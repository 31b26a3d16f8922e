/*
 * Exercises drop lists, list views, trees and scroll bars inside real dialogs, comparing what the
 * controls return with what their windows report. Input is simulated on the window, and the
 * effects are collected through dialog callbacks, control events or overridden methods. Controls
 * are either attached to an item that the dialog template already has or created anew at a known
 * place, which is what lets clicks use fixed coordinates. In the last test a scroll view ties a
 * content window to two bars and has to keep all three at the same position.
 */
#include "resources/dialogs/main_window.h"
#include "resources/dialogs/tool_options.h"
#include "resources/strings/general.h"
#include "ui/toolkit/controls/drop_list.h"
#include "ui/toolkit/controls/list_view.h"
#include "ui/toolkit/controls/scroll_view.h"
#include "ui/toolkit/controls/tree.h"
#include "ui/toolkit/fixture.h"

namespace {

struct ListTest : ToolkitTest {
    TestDialog dialog;

    // An ASSERT in a helper leaves only the helper, so a test whose dialog cannot be created still
    // runs on. The dialog must be open before a control is attached or created in it.
    void Open(DialogId id)
    {
        ASSERT_TRUE(dialog.CreateModeless(id, main_window));
        ShowWindow(dialog.GetWindow(), SW_SHOW);
    }
};

} // namespace

// Follows the indexes through insertions: the separator gets 1, then Square is inserted at 1 and
// pushes it to 2, so Cancel is added as 3. Without a window or a choice the selection is -1 and
// its text empty.
TEST_F(ListTest, DropLists)
{
    CVX_ControlDropList list;
    EXPECT_EQ(list.GetCurSel(), -1);
    std::vector<Notice> notices;
    // Notices from every control are recorded, but only those of the list are marked as handled;
    // the others go on to the dialog's own handling.
    dialog.command = [&](ItemId id, Notice notice) {
        notices.push_back(notice);
        return id == ItemId(1807);
    };
    Open(dialog::eraser_options::Template); // options of the eraser
    list.Attach(ItemId(1807), dialog);
    // Deleting from an empty list must do nothing; the next string still gets index 0.
    list.DeleteLast();
    EXPECT_EQ(list.AddString(L"Circle"), 0);
    EXPECT_EQ(list.AddSeparator(), 1);
    EXPECT_EQ(list.InsertString(L"Square", 1), 1);
    EXPECT_EQ(list.AddStringById(text::CancelButton), 3);
    EXPECT_EQ(list.GetString(2), std::wstring(54, L'-'));
    EXPECT_EQ(list.GetCurSel(), -1);
    EXPECT_EQ(list.GetCurSelText(), L"");
    list.SetCurSel(3);
    EXPECT_EQ(list.GetCurSelText(), L"Cancel");
    list.DeleteLast();
    EXPECT_EQ(list.GetCount(), 3);

    list.SetCurSel(0);
    list.Focus();
    Press(VK_DOWN);
    EXPECT_EQ(list.GetCurSelText(), L"Square");
    EXPECT_EQ(notices.back(), Notice::Chosen);
    // Leaving the list is what settles the value. By then the choice made with the arrow key has
    // been reported exactly once.
    SetFocus(main_window);
    EXPECT_EQ(dialog.changed, std::vector<int>{1807});
    list.Clear();
    EXPECT_EQ(list.GetCount(), 0);
}

// Each item carries its text and a number of the caller's, 100 plus the index here, so item 2
// returns 102. An index beyond the 40 items makes setting fail and getting return nothing.
TEST_F(ListTest, ListViews)
{
    CVX_ControlListView list;
    std::vector<long> deleted;
    list.delete_key_event.AddHandler([&](long index) { deleted.push_back(index); });
    Open(dialog::manage_workspaces::Template); // "Manage Workspaces"
    ASSERT_TRUE(list.Attach(ItemId(1161), dialog));
    EXPECT_EQ(list.AddColumn(L"Name", 100), 0);
    EXPECT_EQ(list.AddColumnById(text::General, 60), 1);
    // Long enough to show that text is returned whole, however small a first buffer might be.
    const std::wstring long_text(1000, L'x');
    for (int i = 0; i < 40; i++)
        EXPECT_EQ(list.InsertItem({.index = i, .text = std::to_wstring(i), .parameter = 100 + i}), i);
    EXPECT_TRUE(list.SetItem({.index = 2, .column = 1, .text = long_text}));
    EXPECT_FALSE(list.SetItem({.index = 99, .text = L"no"}));
    EXPECT_EQ(list.GetItem(2, 1)->text, long_text);
    EXPECT_EQ(list.GetItem(2)->text, L"2");
    EXPECT_EQ(list.GetItem(2)->parameter, 102);
    EXPECT_FALSE(list.GetItem(99));

    // The check state exists only once the list has check boxes, so the style must be set before
    // the state is dereferenced.
    SendMessageW(list.GetWindow(), LVM_SETEXTENDEDLISTVIEWSTYLE, LVS_EX_CHECKBOXES, LVS_EX_CHECKBOXES);
    EXPECT_FALSE(*list.GetItem(3)->checked);
    list.SetItem({.index = 3, .checked = true});
    EXPECT_TRUE(*list.GetItem(3)->checked);

    list.Focus();
    // Delete and Backspace raise the same event. With nothing selected it carries -1, which a
    // handler has to expect.
    Press(VK_DELETE);
    list.SelectItem(5);
    Press(VK_BACK);
    EXPECT_EQ(deleted, (std::vector<long>{-1, 5}));

    // The order makes the list scroll down, up and down again. Item 30 of 40 can be at the top
    // only while no more than ten rows fit, so a taller list would break this.
    for (int index : {20, 3, 30}) {
        list.ScrollToTop(index);
        EXPECT_EQ(SendMessageW(list.GetWindow(), LVM_GETTOPINDEX), index);
    }
    EXPECT_TRUE(list.DeleteAllItems());
    EXPECT_EQ(list.GetItemCount(), 0);
    EXPECT_EQ(list.GetSelectedIndex(), -1);
}

TEST_F(ListTest, TreesKeepTheirOrderAndTellTheirSubclass)
{
    // The overrides record each call, so the test can tell how often an action arrived as well as
    // on which item.
    struct Tree : CVX_ControlTree {
        std::vector<Item> selected, activated, asked;
        int clicks = 0;
        Kind GetKind() const override { return {WC_TREEVIEW, WS_TABSTOP | TVS_HASBUTTONS}; }
        void OnItemSelected(Item item) override { selected.push_back(item); }
        void OnItemClicked() override { clicks++; }
        void OnItemActivated(Item item) override { activated.push_back(item); }
        void OnContextMenu(Item item, POINT) override { asked.push_back(item); }
        HTREEITEM First(Item parent) const
        {
            return reinterpret_cast<HTREEITEM>(
                SendMessageW(GetWindow(), TVM_GETNEXTITEM, TVGN_CHILD, reinterpret_cast<LPARAM>(parent)));
        }
    } tree;
    Open(dialog::manage_workspaces::Template);
    tree.Create(dialog, ItemId(60), {0, 0, 200, 150});
    const Tree::Item root = tree.InsertItem(L"1", 0, nullptr, Tree::first);
    const Tree::Item third = tree.InsertItem(L"3", 0, root, Tree::first);
    // Inserted as first after "3", so "2" comes before it. Removing it makes "3" the first child
    // again.
    const Tree::Item second = tree.InsertItem(L"2", 0, root, Tree::first);
    EXPECT_EQ(tree.First(root), second);
    tree.RemoveItem(second);
    EXPECT_EQ(tree.First(root), third);

    RECT text;
    text.left = true; // without the room around it
    SendMessageW(tree.GetWindow(), TVM_GETITEMRECT, reinterpret_cast<WPARAM>(root), reinterpret_cast<LPARAM>(&text));
    Click(tree.GetWindow(), 120, 10, MK_RBUTTON);
    Click(tree.GetWindow(), text.left + 3, 10);
    DoubleClick(tree.GetWindow(), text.left + 3, 10);
    // A right click, a click and a double click on the same row select it once; only the double
    // click activates it, and only the right click asks for a menu.
    EXPECT_EQ(tree.selected, std::vector<Tree::Item>{root});
    EXPECT_EQ(tree.GetSelectedItem(), root);
    EXPECT_EQ(tree.activated, std::vector<Tree::Item>{root});
    EXPECT_GE(tree.clicks, 1);
    EXPECT_EQ(tree.asked.size(), 1U);
}

// ---- Scrolling ----

TEST_F(ListTest, ScrollBarsMoveByThemselves)
{
    Open(dialog::manage_workspaces::Template);
    CVX_ControlScrollBar bar, lying;
    std::vector<long> positions;
    bar.position_event.AddHandler([&](long position) { positions.push_back(position); });
    bar.CreateInWindow(dialog.GetWindow(), ItemId(70), {0, 0, 17, 200});
    bar.SetRange(500);
    EXPECT_FALSE(bar.SetPos(501));
    EXPECT_FALSE(bar.SetPos(-1));
    EXPECT_TRUE(bar.SetPos(500));
    // Returns the distance actually moved, which is 0 at the end of the range.
    EXPECT_EQ(bar.ScrollBy(10), 0);
    Click(bar.GetWindow(), 8, 195); // at the end already
    EXPECT_TRUE(positions.empty());
    Click(bar.GetWindow(), 8, 5);
    // Between the arrow and the thumb a click moves by a page: 499 less 200, the height of the
    // bar, is 299.
    Click(bar.GetWindow(), 8, 60);
    EXPECT_EQ(positions, (std::vector<long>{499, 299}));
    bar.SetLineStep(5);
    Click(bar.GetWindow(), 8, 5);
    EXPECT_EQ(bar.GetPos(), 299 - 5);
    Drag(bar.GetWindow(), {8, 110}, {8, 190});
    EXPECT_EQ(bar.GetPos(), 500);

    lying.CreateInWindow(dialog.GetWindow(), ItemId(71), {20, 0, 220, 17}, false);
    lying.SetRange(100);
    EXPECT_TRUE(lying.OnScrollRequest(SB_PAGEDOWN));
    // One page moves this bar by 17, the height of its window.
    EXPECT_EQ(lying.GetPos(), 17);
    // The end of scrolling moves nothing, so it is not counted as handled.
    EXPECT_FALSE(lying.OnScrollRequest(SB_ENDSCROLL));
}

// The width is in pixels and the height in rows. Sideways the range is 1000 - 300 = 700. Downwards
// 250 pixels hold ten full rows of 24, and one more step is allowed: 50 - 10 + 1 = 41.
TEST_F(ListTest, ScrollViewsKeepContentAndBarsInStep)
{
    struct Content : CVX_ControlScrollViewContent {
        Content() : CVX_ControlScrollViewContent(L"WNDCLASS_TEST_CONTENT") {}
        SIZE size{1000, 50};
        int refreshes = 0;
        SIZE GetContentSize() const override { return size; }
        void Refresh() override { refreshes++; }
    } content;
    Open(dialog::manage_workspaces::Template);
    CVX_ControlScrollBar down, across;
    content.Create(dialog, ItemId(80), {0, 0, 300, 250});
    down.CreateInWindow(dialog.GetWindow(), ItemId(81), {300, 0, 317, 250});
    across.CreateInWindow(dialog.GetWindow(), ItemId(82), {0, 250, 300, 267}, false);
    CVX_ControlScrollView view;
    view.SetRowHeight(24);
    content.SetScrollView(view);

    // Positions are clamped to the range even with no bars attached: -5 becomes 0 and 9999 becomes
    // 41.
    view.UpdateScrollBars(-5, 9999); // without bars
    EXPECT_EQ(content.GetScrollPos(), (POINT{0, 41}));
    view.SetBars(&down, &across);
    EXPECT_EQ(view.GetScrollRange(), (POINT{700, 41}));
    view.UpdateScrollBars(-5, 9999);
    EXPECT_EQ(content.GetScrollPos(), (POINT{0, 41}));
    EXPECT_EQ(across.GetMaximum(), 700);

    content.refreshes = 0;
    Click(down.GetWindow(), 8, 5);
    EXPECT_EQ(content.GetScrollPos(), (POINT{0, 40}));
    EXPECT_EQ(content.refreshes, 1);
    // Two notches of three rows each take 40 to 34.
    TurnWheel(content.GetWindow(), 10, 10, 2);
    EXPECT_EQ(content.GetScrollPos(), (POINT{0, 34}));
    // The content shrinks below the current position, so the update has to pull 34 back to the new
    // end, 20 - 10 + 1 = 11. The width now fits, which leaves no range sideways.
    content.size = {100, 20}; // everything but some rows fits
    view.UpdateScrollBars();
    EXPECT_EQ(content.GetScrollPos(), (POINT{0, 11}));
    view.Show(false);
    EXPECT_FALSE(content.IsVisible() || down.IsVisible() || across.IsVisible());
}

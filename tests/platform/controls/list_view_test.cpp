/*
 * Drives a list view by the messages an owner sends and by simulated input, and checks its items,
 * selection, scrolling, drawing and columns. MakeList has to run first, because it stores the
 * window in list, which the other helpers use. A second call turns them to the new window. AreaOf
 * asks the control where a row is now, and ClickRow aims by that, so the tests needn't know the
 * height of a row.
 */
#include "control_fixture.h"

#include <algorithm>

using Notes = std::vector<int>;

class ListViewTest : public ControlTest {
protected:
    HWND MakeList(UINT style, int rows, RECT place = {10, 10, 310, 210})
    {
        list = Make(WC_LISTVIEW, style, L"", place);
        // The mask of 0 means that the given styles replace all extended ones. A test that sets
        // another style this way therefore loses full-row selection.
        Send(list, LVM_SETEXTENDEDLISTVIEWSTYLE, 0, reinterpret_cast<const void*>(uintptr_t{LVS_EX_FULLROWSELECT}));
        AddColumn(L"Name", 100);
        AddColumn(L"Size", 80);
        // Each row carries its own number in its text and as its parameter.
        for (int i = 0; i < rows; ++i)
            AddRow(i, L"row " + std::to_wstring(i), i);
        notes.clear();
        return list;
    }
    void AddColumn(const wchar_t* title, int width)
    {
        LVCOLUMNW column;
        column.mask = LVCF_TEXT | LVCF_WIDTH;
        column.pszText = const_cast<wchar_t*>(title);
        column.cx = width;
        // An index beyond the last column appends, so the columns stand in the order of the calls.
        Send(list, LVM_INSERTCOLUMNW, 99, &column);
    }
    // Returns the index the row was given, which in a sorted list needn't be the one asked for. An
    // index past the end, such as 99, appends. The text is taken by value because the item wants a
    // pointer to writable characters.
    int AddRow(int index, std::wstring text, LPARAM parameter)
    {
        LVITEMW item;
        item.mask = LVIF_TEXT | LVIF_PARAM;
        item.iItem = index;
        item.pszText = text.data();
        item.lParam = parameter;
        return static_cast<int>(Send(list, LVM_INSERTITEMW, 0, &item));
    }
    std::wstring TextOf(int row, int column = 0)
    {
        // Zeroed first, so a text that isn't delivered reads as empty. At most 63 characters fit
        // before the closing zero.
        wchar_t text[64] = {};
        LVITEMW item;
        item.iSubItem = column;
        item.pszText = text;
        item.cchTextMax = 64;
        Send(list, LVM_GETITEMTEXTW, row, &item);
        return text;
    }
    std::vector<int> Selected()
    {
        std::vector<int> rows;
        // The search begins behind the given row, so -1 starts at the first one, and the -1 that
        // comes back at the end stops the loop.
        for (LRESULT row = -1; (row = SendMessageW(list, LVM_GETNEXTITEM, row, LVNI_SELECTED)) >= 0;)
            rows.push_back(static_cast<int>(row));
        return rows;
    }
    RECT AreaOf(int row)
    {
        RECT area;
        Send(list, LVM_GETITEMRECT, row, &area);
        return area;
    }
    void ClickRow(int row, UINT modifiers = 0)
    {
        const RECT area = AreaOf(row);
        // 40 pixels in is on the text and past the check box, which CheckBoxes hits at 12. The row
        // must be in sight, since nothing is scrolled here.
        Click(list, area.left + 40, (area.top + area.bottom) / 2, MK_LBUTTON, modifiers);
    }

    HWND list = nullptr;
};

TEST_F(ListViewTest, HoldsItemsAndTheirData)
{
    MakeList(LVS_REPORT, 3);
    std::wstring size = L"12 mm";
    LVITEMW item;
    item.iItem = 1;
    item.iSubItem = 1;
    item.mask = LVIF_TEXT;
    item.pszText = size.data();
    EXPECT_TRUE(Send(list, LVM_SETITEMW, 0, &item));
    EXPECT_EQ(TextOf(1, 1), L"12 mm");
    EXPECT_EQ(TextOf(2, 1), L"");
    // There are three rows, and setting a text doesn't make a missing one.
    item.iItem = 9;
    EXPECT_FALSE(Send(list, LVM_SETITEMW, 0, &item));

    // Row 1 moves to 2 and takes the text of its second column along.
    EXPECT_EQ(AddRow(1, L"new", 77), 1);
    EXPECT_EQ(TextOf(2, 1), L"12 mm");
    LVITEMW found;
    found.mask = LVIF_PARAM;
    found.iItem = 1;
    EXPECT_TRUE(Send(list, LVM_GETITEMW, 0, &found));
    EXPECT_EQ(found.lParam, 77);
    EXPECT_TRUE(Send(list, LVM_DELETEALLITEMS));
    EXPECT_EQ(Send(list, LVM_GETITEMCOUNT), 0);
}

TEST_F(ListViewTest, SelectsOneOrSeveral)
{
    MakeList(LVS_REPORT, 6);
    ClickRow(1);
    EXPECT_EQ(TakeNotes(), (Notes{LVN_ITEMCHANGED, NM_CLICK}));
    ClickRow(4, MOD_CONTROL);
    EXPECT_EQ(Selected(), (std::vector{1, 4}));
    // The range runs from the row clicked last, 4, to 2. Row 1 was selected on its own and is
    // dropped.
    ClickRow(2, MOD_SHIFT);
    EXPECT_EQ(Selected(), (std::vector{2, 3, 4}));
    ClickRow(3); // of several: alone when the button is let go
    EXPECT_EQ(Selected(), std::vector{3});
    // The plain click made 3 the fixed end, so Shift+Down reaches from there to 4.
    Press(VK_DOWN, MOD_SHIFT);
    EXPECT_EQ(Selected(), (std::vector{3, 4}));
    Press('A', MOD_CONTROL);
    EXPECT_EQ(Selected().size(), 6u);

    MakeList(LVS_REPORT | LVS_SINGLESEL, 3);
    ClickRow(0);
    // In a list with single selection Ctrl adds nothing: row 2 takes the place of row 0.
    ClickRow(2, MOD_CONTROL);
    EXPECT_EQ(Selected(), std::vector{2});
}

TEST_F(ListViewTest, FindsTypedRows)
{
    MakeList(LVS_REPORT, 0);
    for (const wchar_t* name : {L"Card", L"Vinyl", L"Copy paper", L"Cork"})
        AddRow(99, name, 0);
    SetFocus(list);
    // Case doesn't count, and both letters are searched for together: "Card" at 0 fits the c
    // alone, "Copy paper" at 2 fits both.
    Type(L"co");
    EXPECT_EQ(Selected(), std::vector{2});
    // The pause ends the typed "co". The next "c" starts afresh behind the selected row and so
    // finds "Cork" at 3, not "Card".
    Advance(2000);
    Type(L"c");
    EXPECT_EQ(Selected(), std::vector{3});
}

TEST_F(ListViewTest, CheckBoxes)
{
    MakeList(LVS_REPORT, 2);
    Send(list, LVM_SETEXTENDEDLISTVIEWSTYLE, 0, reinterpret_cast<const void*>(uintptr_t{LVS_EX_CHECKBOXES}));
    // The number of the state picture is in the bits from 12 up: 1 is an empty box and 2 a checked
    // one.
    const auto check = [&](int row) { return SendMessageW(list, LVM_GETITEMSTATE, row, LVIS_STATEIMAGEMASK) >> 12; };
    EXPECT_EQ(check(1), 1);
    const RECT area = AreaOf(1);
    // Hits the box itself, which checks the row without selecting it.
    Click(list, area.left + 12, area.top + 10);
    EXPECT_EQ(check(1), 2);
    EXPECT_EQ(Selected(), std::vector<int>{});
    ClickRow(0);
    Press(VK_SPACE);
    EXPECT_EQ(check(0), 2);
}

TEST_F(ListViewTest, ScrollsToARow)
{
    MakeList(LVS_REPORT, 1000);
    EXPECT_EQ(AreaOf(0).top, 22); // below the titles
    Send(list, LVM_ENSUREVISIBLE, 500);
    EXPECT_LE(AreaOf(500).bottom, GetClientRect(list).bottom);
    EXPECT_GT(AreaOf(500).top, 22);
    // The distance is in pixels. It is what separates the row from the lower edge of the titles,
    // so row 500 becomes the first in sight.
    SendMessageW(list, LVM_SCROLL, 0, AreaOf(500).top - 22);
    EXPECT_EQ(Send(list, LVM_GETTOPINDEX), 500);
}

// However many rows there are, only those in sight are drawn.
TEST_F(ListViewTest, DrawsOnlyWhatCanBeSeen)
{
    std::vector<UINT> drawn;
    // Sees what the list sends its owner, and answers 1 to the drawing messages as a sign that
    // they were dealt with. It is set before the list is made.
    on_message = [&](UINT message, WPARAM, LPARAM second) -> LRESULT {
        if (message == WM_DRAWITEM)
            drawn.push_back(reinterpret_cast<const DRAWITEMSTRUCT*>(second)->itemID);
        return message == WM_DRAWITEM;
    };
    MakeList(LVS_REPORT | LVS_OWNERDRAWFIXED, 10000);
    RunMessages();
    // The first painting is done and forgotten, so what follows counts just the rows drawn for one
    // cause.
    drawn.clear();
    const RECT third = AreaOf(3);
    InvalidateRect(list, &third, false);
    RunMessages();
    EXPECT_EQ(drawn, std::vector<UINT>{3});
    drawn.clear();
    Send(list, LVM_ENSUREVISIBLE, 9000);
    RunMessages();
    // The whole list is 200 pixels high, so a jump across thousands of rows costs no more drawing
    // than one screenful.
    EXPECT_LT(drawn.size(), 12u);
    EXPECT_TRUE(std::find(drawn.begin(), drawn.end(), 9000u) != drawn.end());
}

TEST_F(ListViewTest, SortsByText)
{
    MakeList(LVS_REPORT | LVS_SORTASCENDING, 0);
    // Each row is inserted at 0, yet the sorting decides its place. Upper and lower case are
    // compared as equal, or "C" would come before "a".
    for (const wchar_t* name : {L"b", L"C", L"a"})
        AddRow(0, name, 0);
    EXPECT_EQ(TextOf(0) + TextOf(1) + TextOf(2), L"abC");
}

TEST_F(ListViewTest, ColumnsAreClickedSizedAndMoved)
{
    MakeList(LVS_REPORT, 2);
    // Inside the title of the second column, which reaches from 100 to 180.
    Click(list, 150, 10);
    EXPECT_EQ(TakeNotes(), Notes{LVN_COLUMNCLICK});
    // The border between the columns is at 100. Pulling it 40 pixels to the right makes the first
    // column 140 wide.
    Drag(list, {100, 10}, {140, 10});
    EXPECT_EQ(Send(list, LVM_GETCOLUMNWIDTH, 0), 140);
    int order[2] = {};
    const auto get_order = [&] { return Send(list, LVM_GETCOLUMNORDERARRAY, 2, order); };
    // Takes the first title and drops it on the second, which now reaches from 140 to 220. The
    // array gives the column at each place, so order[0] becomes 1 once the move is allowed.
    Drag(list, {30, 10}, {200, 10});
    get_order();
    EXPECT_EQ(order[0], 0); // only where the owner allows it
    Send(list, LVM_SETEXTENDEDLISTVIEWSTYLE, 0, reinterpret_cast<const void*>(uintptr_t{LVS_EX_HEADERDRAGDROP}));
    Drag(list, {30, 10}, {200, 10});
    get_order();
    EXPECT_EQ(order[0], 1);
}

TEST_F(ListViewTest, LargePicturesStandSideBySide)
{
    MakeList(LVS_ICON, 8, {10, 10, 330, 260});
    const RECT first = AreaOf(0), second = AreaOf(1);
    EXPECT_EQ(second.left, first.right);
    EXPECT_EQ(second.top, first.top);
    Click(list, second.left + 30, second.top + 30);
    EXPECT_EQ(Selected(), std::vector{1});
    // The items need more than one row in this box, so Down finds one in the same column, below.
    Press(VK_DOWN);
    EXPECT_EQ(AreaOf(Selected()[0]).left, second.left);
    EXPECT_GT(AreaOf(Selected()[0]).top, second.top);
}

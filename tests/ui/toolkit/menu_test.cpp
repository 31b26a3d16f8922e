#include "resources/dialogs/main_window.h"
#include "resources/icons.h"
#include "resources/menus.h"
#include "ui/toolkit/menu.h"

#include "ui/toolkit/fixture.h"

using MenuTest = ToolkitTest;

TEST_F(MenuTest, ItemsAreFoundByCommandAndByPosition)
{
    CVX_Menu nothing;
    EXPECT_FALSE(nothing.AppendItem(ItemId(1), L"One"));
    EXPECT_FALSE(nothing.CheckItem(0, MenuItemBy::Position, true));
    EXPECT_FALSE(nothing.Load(MenuId{4711}));
    EXPECT_FALSE(nothing.TrackPopup(0, 0, main_window));

    CVX_Menu menu;
    menu.CreateEmpty();
    menu.AppendItem(ItemId(1), L"One\tCtrl+1");
    menu.AppendSeparator();
    menu.InsertItem(0, ItemId(2), L"Two");
    EXPECT_EQ(menu.GetItemCount(), 3);
    EXPECT_EQ(menu.GetItemText(1), L"One\tCtrl+1");
    EXPECT_EQ(menu.GetItemText(2), L"");
    EXPECT_FALSE(menu.GetItemText(3));
    EXPECT_TRUE(menu.SetItemTextById(TextId{61002}, ItemId(1)));
    EXPECT_TRUE(menu.SetItemText(L"2", 0, MenuItemBy::Position));
    EXPECT_EQ(menu.GetItemText(0), L"2");

    menu.EnableItem(1, MenuItemBy::Command, false);
    EXPECT_TRUE(menu.CheckItem(1, MenuItemBy::Command, true));
    MENUITEMINFOW info;
    info.fMask = MIIM_STATE;
    GetMenuItemInfoW(menu.GetHandle(), 1, false, info);
    EXPECT_EQ(info.fState, UINT{MFS_CHECKED} | MFS_GRAYED);
    menu.AppendSeparator();
    menu.DropSpareSeparators();
    EXPECT_EQ(menu.GetItemCount(), 3);
    menu.RemoveAllItems();
    EXPECT_EQ(menu.GetItemCount(), 0);
}

TEST_F(MenuTest, PopUpsComeInTheUsersLanguage)
{
    CVX_Menu menu;
    ASSERT_TRUE(menu.Load(menu::Layer));
    const std::wstring english = *CVX_Menu(GetSubMenu(menu.GetHandle(), 0)).GetItemText(0);
    SpeakGerman();
    ASSERT_TRUE(menu.Load(menu::Layer));
    CVX_Menu items(GetSubMenu(menu.GetHandle(), 0));
    EXPECT_NE(items.GetItemText(0), english);
    WhenIdle([] {
        Press(VK_DOWN);
        Press(VK_RETURN);
    });
    EXPECT_EQ(menu.TrackPopup(150, 100, main_window), items.GetCommand(0));
    WhenIdle([] { Press(VK_ESCAPE); });
    EXPECT_FALSE(menu.TrackPopup(150, 100, main_window));
}

TEST_F(MenuTest, DialogsDrawTheItemsThatDrawThemselves)
{
    TestDialog dialog;
    dialog.CreateModeless(dialog::save_workspace::Template, main_window);
    CVX_Menu menu;
    menu.CreateEmpty();
    menu.AppendItem(ItemId(1), L"Union\tCtrl+U");
    menu.AppendSeparator();
    menu.MakeOwnerDrawn();
    ASSERT_TRUE(menu.GetItemDraw(ItemId(1)));
    EXPECT_TRUE(menu.GetItemDraw(ItemId(1))->SetIcon(icon::Union));
    EXPECT_FALSE(menu.GetItemDraw(ItemId(2)));
    WhenIdle([] {
        const HWND popup = WindowFromPoint({160, 110});
        EXPECT_EQ(PixelAt(popup, 36, 12), GetSysColor(COLOR_MENU));
        Press(VK_DOWN);
        EXPECT_EQ(PixelAt(popup, 36, 12), GetSysColor(COLOR_HIGHLIGHT));
        Press(VK_RETURN);
    });
    EXPECT_EQ(TrackPopupMenu(menu.GetHandle(), TPM_RETURNCMD, 150, 100, dialog.GetWindow()), 1);
}

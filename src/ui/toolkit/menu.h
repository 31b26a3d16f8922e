// A menu: loaded or put together, its items by position (separators counted) or by command id.
#pragma once

#include "platform/controls/controls.h"
#include "platform/windows/menu.h"
#include "ui/toolkit/drawn_item.h"
#include "ui/toolkit/item_id.h"
#include "ui/toolkit/window.h"

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// An item that draws itself: its text, a shortcut at the right and an icon. It is the item's data, and the dialog whose
// menu it is lets it measure and draw by itself.
class MENU_ITEM_DRAW {
public:
    explicit MENU_ITEM_DRAW(std::wstring_view text) : text_(text) {}
    virtual ~MENU_ITEM_DRAW() { DestroyIcon(icon_); }
    MENU_ITEM_DRAW(const MENU_ITEM_DRAW&) = delete;
    MENU_ITEM_DRAW& operator=(const MENU_ITEM_DRAW&) = delete;

    bool SetIcon(IconId icon_id); // of the program's resources

    virtual void Draw(const DrawnItem& item) const;

private:
    std::wstring text_;
    HICON icon_ = nullptr;
};

// For a dialog's WM_MEASUREITEM and WM_DRAWITEM: false when it is no item of a menu.
bool MeasureMenuItem(MEASUREITEMSTRUCT& item);
bool DrawMenuItem(uintptr_t data, const DrawnItem& item);

enum class MenuItemBy { Command, Position };

// Wraps a menu that belongs to others (a bar, a sub-menu), or one that it loads or makes and then owns. Without a menu,
// operations do nothing and answer false.
class CVX_Menu {
public:
    explicit CVX_Menu(HMENU menu = nullptr) : menu_(menu) {}
    explicit operator bool() const { return menu_ != nullptr; }
    friend bool operator==(const CVX_Menu& a, const CVX_Menu& b) { return a.menu_ == b.menu_; }
    virtual ~CVX_Menu();
    CVX_Menu(CVX_Menu&& other) noexcept;
    CVX_Menu(const CVX_Menu&) = delete;
    CVX_Menu& operator=(const CVX_Menu&) = delete;

    bool CreateEmpty();
    bool Load(MenuId id);                     // from the language module, else from the program
    HMENU GetHandle() const { return menu_; } // for the toolkit
    void GiveToWindow(CVX_Window window);     // as its bar, which ends with it

    // Its sub-menus, which end with it
    CVX_Menu GetSubMenu(int position) const;
    CVX_Menu FindMenuOf(ItemId command) const; // the one in which the item itself stands, or this menu
    int FindSubMenuOf(ItemId command) const;   // the position of the one that has it; the count of items without one
    CVX_Menu AddSubMenu(ItemId command);       // a new one, for an item that has none

    // Items
    int GetItemCount() const;
    ItemId GetCommand(int position) const; // none for separators and sub-menus
    bool IsSeparator(int position) const;
    bool InsertItem(int position, ItemId command, std::wstring_view text, bool checked = false);
    bool AppendItem(ItemId command, std::wstring_view text, bool checked = false);
    bool AppendSeparator();
    void RemoveItem(int item, MenuItemBy by); // a command also in sub-menus
    void DropSpareSeparators();               // once items are gone: none beside another
    void RemoveAllItems();

    // Their texts and states
    bool SetItemText(std::wstring_view text, int item, MenuItemBy by);
    bool SetItemTextById(TextId string_id, ItemId command);
    std::optional<std::wstring> GetItemText(int position) const; // a separator's is empty
    bool CheckItem(int item, MenuItemBy by, bool checked);
    bool IsItemChecked(int position) const;
    void EnableItem(int item, MenuItemBy by, bool enabled);
    bool IsItemEnabled(int position) const;

    // All items with a text, each by a record of its own. Later items stay as they are.
    virtual void MakeOwnerDrawn();
    MENU_ITEM_DRAW* GetItemDraw(ItemId command) const; // null for others

    // Shows the first sub-menu at a point of the screen. The chosen command, none when the menu was dismissed.
    ItemId TrackPopup(int x, int y, CVX_Window owner);

protected:
    void SetItemDraw(int position, std::unique_ptr<MENU_ITEM_DRAW> draw);

private:
    void Own(HMENU menu);
    UINT GetState(int position) const;

    HMENU menu_;
    bool owned_ = false;
    std::vector<std::unique_ptr<MENU_ITEM_DRAW>> draws_;
};

// A menu: loaded or put together, its items by position (separators counted) or by command id.
#pragma once

#include "foundation/event.h"
#include "platform/controls.h"
#include "platform/menu.h"

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

enum class MenuItemBy { Command, Position };

// Wraps a menu that belongs to others (a bar, a sub-menu), or one that it loads or makes and then owns. Without a menu,
// operations do nothing and answer false.
class CVX_Menu {
public:
    explicit CVX_Menu(HMENU menu = nullptr) : menu_(menu) {}
    virtual ~CVX_Menu();
    CVX_Menu(const CVX_Menu&) = delete;
    CVX_Menu& operator=(const CVX_Menu&) = delete;

    bool CreateEmpty();
    bool Load(const ResourceName& name); // from the language module, else from the program
    HMENU GetHandle() const { return menu_; }
    bool HasMenu() const { return menu_ != nullptr; }

    // Items
    int GetItemCount() const;
    bool InsertItem(int position, int command, std::wstring_view text);
    bool AppendItem(int command, std::wstring_view text);
    bool AppendSeparator();
    void RemoveAllItems();

    // Their texts and states
    bool SetItemText(std::wstring_view text, int item, MenuItemBy by);
    bool SetItemTextById(int string_id, int command);
    bool GetItemText(std::wstring& text, int position) const; // a separator's is empty
    bool CheckItem(int item, MenuItemBy by, bool checked);
    void UncheckAllItems();
    bool EnableAllItems(bool enabled);

    // Shows the first sub-menu at a point of the screen. The chosen command, 0 when the menu was dismissed.
    int TrackPopup(int x, int y, HWND owner);

protected:
    HMENU menu_;

private:
    void Release();

    bool owned_ = false;
};

/*
 * Menus live in one table that leads from a handle to the content. A submenu is a menu of its own
 * in that table, held by an item through its handle, and it goes when that item or the menu above
 * it goes. The item functions find their item with FindItem, read or change it in place, and after
 * a change call Changed, so that a menu shown as a bar is fitted again. Access keys aren't stored:
 * they are worked out from the texts whenever they are needed.
 */
#include "platform/windows/menu.h"

#include "platform/system/text.h"
#include "platform/windows/private/menu_core.h"
#include "platform/windows/resource_data.h"

#include <algorithm>
#include <map>
#include <memory>

namespace {

std::map<HMENU, std::unique_ptr<MenuContent>>& Menus()
{
    static std::map<HMENU, std::unique_ptr<MenuContent>> menus;
    return menus;
}

HMENU MakeMenu(const std::vector<MenuItemTemplate>& items)
{
    const HMENU menu = CreatePopupMenu();
    for (const MenuItemTemplate& item : items) {
        MenuItem made;
        made.id = item.id;
        made.text = item.text;
        made.shortcut = item.shortcut;
        if (item.kind == MenuItemTemplate::Kind::Separator)
            made.type = MFT_SEPARATOR;
        if (item.kind == MenuItemTemplate::Kind::Popup)
            made.submenu = MakeMenu(item.items);
        // The menu is looked up by its handle, and the item joins it only after its submenu has
        // been made in full.
        FindMenu(menu)->items.push_back(std::move(made));
    }
    return menu;
}

// Good only until items are inserted into or erased from that menu, as the index would then mean
// another item.
struct Place {
    MenuContent* menu = nullptr;
    size_t index = 0;

    explicit operator bool() const { return menu; }
    MenuItem& Item() const { return menu->items[index]; }
};

// By position only this menu counts. By id the search goes depth first into the submenus, so the
// menu in the result may be one below the given one. An id of 0 matches nothing, and an item
// without a submenu ends the descent because FindMenu knows no null handle.
Place FindItem(HMENU menu, UINT item, bool by_position)
{
    MenuContent* content = FindMenu(menu);
    if (!content)
        return {};
    if (by_position)
        return item < content->items.size() ? Place{content, item} : Place{};
    for (size_t i = 0; i < content->items.size(); i++) {
        const MenuItem& candidate = content->items[i];
        if (candidate.id == item && item != 0)
            return {content, i};
        if (const Place inside = FindItem(candidate.submenu, item, false))
            return inside;
    }
    return {};
}

// "Open\tCtrl+O" becomes the text "Open" and the shortcut "Ctrl+O". Without a tab the shortcut
// stays as it was.
void SetText(MenuItem& item, const std::wstring& text)
{
    const size_t tab = text.find(L'\t');
    item.text = text.substr(0, tab);
    if (tab != std::wstring::npos)
        item.shortcut = text.substr(tab + 1);
}

void Write(MenuItem& item, const MENUITEMINFOW& info)
{
    if (info.fMask & MIIM_STATE)
        item.state = info.fState;
    if (info.fMask & MIIM_ID)
        item.id = info.wID;
    // Without the comparison, writing back the same handle would destroy the submenu that the item
    // goes on using.
    if (info.fMask & MIIM_SUBMENU && item.submenu != info.hSubMenu) {
        DestroyMenu(item.submenu);
        item.submenu = info.hSubMenu;
    }
    if (info.fMask & MIIM_DATA)
        item.data = info.dwItemData;
    if (info.fMask & MIIM_FTYPE)
        item.type = info.fType;
    if (info.fMask & MIIM_STRING)
        SetText(item, info.text);
}

void Changed(const MenuContent& menu)
{
    if (menu.bar)
        FitMenuBar(GetParent(menu.bar));
}

// Gives the bit as it was before, 0 if it was clear, or -1 without such an item. Checking a
// checked item changes nothing, so the bar isn't fitted again.
int SetStateBit(HMENU menu, UINT item, bool by_position, UINT bit, bool on)
{
    const Place place = FindItem(menu, item, by_position);
    if (!place)
        return -1;
    UINT& state = place.Item().state;
    const UINT before = state & bit;
    state = on ? state | bit : state & ~bit;
    if (before != (state & bit))
        Changed(*place.menu);
    return static_cast<int>(before);
}

} // namespace

MenuContent* FindMenu(HMENU menu)
{
    const auto found = Menus().find(menu);
    return found != Menus().end() ? found->second.get() : nullptr;
}

// Each pass goes through all items before the next, looser one begins, so a first letter beats a
// later letter of an item further up. "Save", "Save As" and "Select" get S at 0, A at 5 and E at
// 1. An item with no free letter or digit keeps npos.
std::vector<size_t> AssignAccessKeys(const MenuContent& menu)
{
    enum Choice { FirstLetter, StartOfWord, AnyLetter };
    std::vector<size_t> places(menu.items.size(), std::wstring::npos);
    std::wstring taken;
    for (const Choice choice : {FirstLetter, StartOfWord, AnyLetter}) {
        for (size_t i = 0; i < places.size(); i++) {
            const std::wstring& text = menu.items[i].text;
            for (size_t at = 0; at < text.size() && places[i] == text.npos; at++) {
                const wchar_t key = ToUpper(text[at]);
                const bool fits = at == 0 || choice == AnyLetter || (choice == StartOfWord && text[at - 1] == L' ');
                const bool is_key = (key >= L'A' && key <= L'Z') || (key >= L'0' && key <= L'9');
                if (fits && is_key && taken.find(key) == taken.npos) {
                    taken += key;
                    places[i] = at;
                }
            }
        }
    }
    return places;
}

// Disabled items take part in the assignment, so the other items' keys don't move when one is
// disabled; its own key just finds nothing.
int FindItemByAccessKey(const MenuContent& menu, wchar_t letter)
{
    const std::vector<size_t> places = AssignAccessKeys(menu);
    for (size_t i = 0; i < places.size(); i++) {
        const MenuItem& item = menu.items[i];
        if (item.IsEnabled() && places[i] != item.text.npos && ToUpper(item.text[places[i]]) == ToUpper(letter))
            return static_cast<int>(i);
    }
    return -1;
}

// An "&" of the text itself is doubled to tell it from the mark: "R&D" with place 0 gives "&R&&D".
// With npos nothing is marked.
std::wstring MarkAccessKey(const std::wstring& text, size_t place)
{
    std::wstring marked;
    for (size_t at = 0; at < text.size(); at++) {
        if (at == place || text[at] == L'&')
            marked += L'&';
        marked += text[at];
    }
    return marked;
}

void SetMenuSearched(HMENU menu)
{
    if (MenuContent* content = FindMenu(menu))
        content->is_searched = true;
}

// ---- Making and loading ----

HMENU CreatePopupMenu()
{
    static uintptr_t last = 0;
    // Handles are counted up from 1 and not used again, so null is no menu and the handle of a
    // destroyed one finds nothing.
    const HMENU menu = reinterpret_cast<HMENU>(++last);
    Menus()[menu] = std::make_unique<MenuContent>();
    return menu;
}

HMENU LoadMenuW(HINSTANCE module, MenuId id)
{
    const auto items = DecodeMenu(FindResourceData(module, L"MENU", id));
    return items ? MakeMenu(*items) : nullptr;
}

bool DestroyMenu(HMENU menu)
{
    const MenuContent* content = FindMenu(menu);
    if (!content)
        return false;
    // The handles are copied first because erasing the menu frees its items.
    std::vector<HMENU> below;
    for (const MenuItem& item : content->items)
        below.push_back(item.submenu);
    Menus().erase(menu);
    for (HMENU submenu : below)
        DestroyMenu(submenu);
    return true;
}

// ---- Items ----

int GetMenuItemCount(HMENU menu)
{
    const MenuContent* content = FindMenu(menu);
    return content ? static_cast<int>(content->items.size()) : -1;
}

// A negative position turns into a huge unsigned one, fails the range check in FindItem and gives
// null.
HMENU GetSubMenu(HMENU menu, int position)
{
    const Place place = FindItem(menu, static_cast<UINT>(position), true);
    return place ? place.Item().submenu : nullptr;
}

// UINT_MAX stands for an item that opens a submenu as well as for a position that doesn't exist.
UINT GetMenuItemID(HMENU menu, int position)
{
    const Place place = FindItem(menu, static_cast<UINT>(position), true);
    return place && !place.Item().submenu ? place.Item().id : UINT_MAX;
}

bool InsertMenuItemW(HMENU menu, UINT item, bool by_position, const MENUITEMINFOW& info)
{
    Place place = FindItem(menu, item, by_position);
    // Without an item to insert before, the new one goes to the end of the given menu; only an
    // unknown menu fails.
    if (!place) {
        place.menu = FindMenu(menu);
        if (!place)
            return false;
        place.index = place.menu->items.size();
    }
    MenuItem made;
    Write(made, info);
    place.menu->items.insert(place.menu->items.begin() + static_cast<std::ptrdiff_t>(place.index), std::move(made));
    Changed(*place.menu);
    return true;
}

bool GetMenuItemInfoW(HMENU menu, UINT item, bool by_position, MENUITEMINFOW& info)
{
    const Place place = FindItem(menu, item, by_position);
    if (!place)
        return false;
    const MenuItem& found = place.Item();
    if (info.fMask & MIIM_STATE)
        info.fState = found.state;
    if (info.fMask & MIIM_ID)
        info.wID = found.id;
    if (info.fMask & MIIM_SUBMENU)
        info.hSubMenu = found.submenu;
    if (info.fMask & MIIM_DATA)
        info.dwItemData = found.data;
    if (info.fMask & MIIM_FTYPE)
        info.fType = found.type;
    // Joined with a tab again, the form that SetText takes apart.
    if (info.fMask & MIIM_STRING)
        info.text = found.shortcut.empty() ? found.text : found.text + L'\t' + found.shortcut;
    return true;
}

bool SetMenuItemInfoW(HMENU menu, UINT item, bool by_position, const MENUITEMINFOW& info)
{
    const Place place = FindItem(menu, item, by_position);
    if (!place)
        return false;
    Write(place.Item(), info);
    Changed(*place.menu);
    return true;
}

bool DeleteMenu(HMENU menu, UINT item, bool by_position)
{
    const Place place = FindItem(menu, item, by_position);
    if (!place)
        return false;
    // Copied before the erase, which destroys the item that holds it.
    const HMENU submenu = place.Item().submenu;
    place.menu->items.erase(place.menu->items.begin() + static_cast<std::ptrdiff_t>(place.index));
    Changed(*place.menu);
    DestroyMenu(submenu);
    return true;
}

int CheckMenuItem(HMENU menu, UINT item, bool by_position, bool checked)
{
    return SetStateBit(menu, item, by_position, MFS_CHECKED, checked);
}

int EnableMenuItem(HMENU menu, UINT item, bool by_position, bool enabled)
{
    // The bit means disabled, hence the negation; a result above 0 says that the item was disabled
    // before.
    return SetStateBit(menu, item, by_position, MFS_DISABLED, !enabled);
}

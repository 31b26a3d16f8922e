#include "ui/toolkit/menu.h"

#include "platform/drawing/theme.h"
#include "platform/windows/pictures.h"

#include <algorithm>
#include <utility>

// ---- Items that draw themselves ----

namespace {

constexpr int item_width = 300, item_height = 20, icon_size = 16;
constexpr int text_left = 40, text_right = 10; // from the item's edges

} // namespace

bool MENU_ITEM_DRAW::SetIcon(IconId icon_id)
{
    DestroyIcon(icon_);
    icon_ = LoadIconW(GetProgramModule(), icon_id, icon_size, icon_size);
    return icon_ != nullptr;
}

void MENU_ITEM_DRAW::Draw(const DrawnItem& item) const
{
    const theme::State state{.enabled = item.enabled, .ground = theme::Menu};
    const CVX_Rect& row = item.area;
    theme::DrawRow(item.dc, row, state, item.selected);
    if (icon_)
        theme::DrawIcon(item.dc, {row.left, row.top, row.left + text_left, row.bottom}, icon_, state);

    const CVX_Rect area{row.left + text_left, row.top, row.right - text_right, row.bottom};
    constexpr UINT format = DT_SINGLELINE | DT_VCENTER;
    const size_t tab = text_.find(L'\t');
    DrawTextW(item.dc, MarkAccessKey(text_.substr(0, tab), item.access_key), area, format);
    if (item.enabled && !item.selected)
        SetTextColor(item.dc, theme::Gray(0xB8));
    if (tab != text_.npos)
        DrawTextW(item.dc, text_.substr(tab + 1), area, format | DT_RIGHT | DT_NOPREFIX);
}

bool MeasureMenuItem(MEASUREITEMSTRUCT& item)
{
    if (item.CtlType != ODT_MENU || !item.itemData)
        return false;
    item.itemWidth = item_width;
    item.itemHeight = item_height;
    return true;
}

bool DrawMenuItem(uintptr_t data, const DrawnItem& item)
{
    if (!data)
        return false;
    reinterpret_cast<const MENU_ITEM_DRAW*>(data)->Draw(item);
    return true;
}

// ---- The menu ----

CVX_Menu::CVX_Menu(CVX_Menu&& other) noexcept
    : menu_(std::exchange(other.menu_, nullptr)), owned_(std::exchange(other.owned_, false)),
      draws_(std::move(other.draws_))
{
}

CVX_Menu::~CVX_Menu()
{
    Own(nullptr);
}

void CVX_Menu::Own(HMENU menu)
{
    if (owned_)
        DestroyMenu(menu_);
    menu_ = menu;
    owned_ = menu != nullptr;
}

bool CVX_Menu::CreateEmpty()
{
    Own(CreatePopupMenu());
    return menu_ != nullptr;
}

bool CVX_Menu::Load(MenuId id)
{
    HMENU menu = GetLanguageModule() ? LoadMenuW(GetLanguageModule(), id) : nullptr;
    if (!menu)
        menu = LoadMenuW(GetProgramModule(), id);
    if (menu)
        Own(menu);
    return menu != nullptr;
}

void CVX_Menu::GiveToWindow(CVX_Window window)
{
    if (SetMenu(window.GetWindow(), menu_))
        owned_ = false;
}

// ---- Sub-menus ----

CVX_Menu CVX_Menu::GetSubMenu(int position) const
{
    return CVX_Menu(::GetSubMenu(menu_, position));
}

namespace {

HMENU FindMenu(HMENU menu, ItemId command)
{
    for (int position = 0; position < GetMenuItemCount(menu); position++) {
        if (GetMenuItemID(menu, position) == static_cast<UINT>(command))
            return menu;
        if (const HMENU found = FindMenu(GetSubMenu(menu, position), command))
            return found;
    }
    return nullptr;
}

} // namespace

CVX_Menu CVX_Menu::FindMenuOf(ItemId command) const
{
    return CVX_Menu(FindMenu(menu_, command));
}

int CVX_Menu::FindSubMenuOf(ItemId command) const
{
    int position = 0;
    while (position < GetItemCount() && !GetSubMenu(position).FindMenuOf(command))
        position++;
    return position;
}

CVX_Menu CVX_Menu::AddSubMenu(ItemId command)
{
    MENUITEMINFOW info;
    info.fMask = MIIM_SUBMENU;
    info.hSubMenu = CreatePopupMenu();
    SetMenuItemInfoW(menu_, static_cast<UINT>(command), false, info);
    return CVX_Menu(info.hSubMenu);
}

// ---- Items ----

int CVX_Menu::GetItemCount() const
{
    return std::max(0, GetMenuItemCount(menu_));
}

ItemId CVX_Menu::GetCommand(int position) const
{
    const UINT id = GetMenuItemID(menu_, position);
    return ItemId(id == UINT_MAX ? 0 : static_cast<int>(id));
}

bool CVX_Menu::IsSeparator(int position) const
{
    MENUITEMINFOW info;
    info.fMask = MIIM_FTYPE;
    return GetMenuItemInfoW(menu_, static_cast<UINT>(position), true, info) && info.fType & MFT_SEPARATOR;
}

bool CVX_Menu::InsertItem(int position, ItemId command, std::wstring_view text, bool checked)
{
    MENUITEMINFOW item;
    item.fMask = MIIM_ID | MIIM_STRING | MIIM_STATE;
    item.fState = checked ? MFS_CHECKED : MFS_ENABLED;
    item.wID = static_cast<UINT>(command);
    item.text = text;
    return InsertMenuItemW(menu_, static_cast<UINT>(position), true, item);
}

bool CVX_Menu::AppendItem(ItemId command, std::wstring_view text, bool checked)
{
    return InsertItem(GetItemCount(), command, text, checked);
}

bool CVX_Menu::AppendSeparator()
{
    MENUITEMINFOW item;
    item.fMask = MIIM_FTYPE;
    item.fType = MFT_SEPARATOR;
    return InsertMenuItemW(menu_, static_cast<UINT>(GetItemCount()), true, item);
}

void CVX_Menu::RemoveItem(int item, MenuItemBy by)
{
    DeleteMenu(menu_, static_cast<UINT>(item), by == MenuItemBy::Position);
}

void CVX_Menu::DropSpareSeparators()
{
    for (int position = GetItemCount() - 1; position > 0; position--) {
        if (IsSeparator(position) && IsSeparator(position - 1))
            RemoveItem(position, MenuItemBy::Position);
    }
}

void CVX_Menu::RemoveAllItems()
{
    while (GetItemCount() > 0)
        DeleteMenu(menu_, 0, true);
    draws_.clear();
}

bool CVX_Menu::SetItemText(std::wstring_view text, int item, MenuItemBy by)
{
    MENUITEMINFOW info;
    info.fMask = MIIM_STRING;
    info.text = text;
    return SetMenuItemInfoW(menu_, static_cast<UINT>(item), by == MenuItemBy::Position, info);
}

bool CVX_Menu::SetItemTextById(TextId string_id, ItemId command)
{
    return SetItemText(ProgramText(string_id), command, MenuItemBy::Command);
}

std::optional<std::wstring> CVX_Menu::GetItemText(int position) const
{
    MENUITEMINFOW info;
    info.fMask = MIIM_STRING;
    if (!GetMenuItemInfoW(menu_, static_cast<UINT>(position), true, info))
        return std::nullopt;
    return info.text;
}

bool CVX_Menu::CheckItem(int item, MenuItemBy by, bool checked)
{
    return CheckMenuItem(menu_, static_cast<UINT>(item), by == MenuItemBy::Position, checked) != -1;
}

UINT CVX_Menu::GetState(int position) const
{
    MENUITEMINFOW info;
    info.fMask = MIIM_STATE;
    GetMenuItemInfoW(menu_, static_cast<UINT>(position), true, info);
    return info.fState;
}

bool CVX_Menu::IsItemChecked(int position) const
{
    return GetState(position) & MFS_CHECKED;
}

void CVX_Menu::EnableItem(int item, MenuItemBy by, bool enabled)
{
    EnableMenuItem(menu_, static_cast<UINT>(item), by == MenuItemBy::Position, enabled);
}

bool CVX_Menu::IsItemEnabled(int position) const
{
    return !(GetState(position) & MFS_DISABLED);
}

void CVX_Menu::MakeOwnerDrawn()
{
    for (int position = 0; position < GetItemCount(); position++) {
        const std::wstring text = GetItemText(position).value_or(L"");
        if (!text.empty())
            SetItemDraw(position, std::make_unique<MENU_ITEM_DRAW>(text));
    }
}

void CVX_Menu::SetItemDraw(int position, std::unique_ptr<MENU_ITEM_DRAW> draw)
{
    MENUITEMINFOW info;
    info.fMask = MIIM_FTYPE | MIIM_DATA;
    info.fType = MFT_OWNERDRAW;
    info.dwItemData = reinterpret_cast<uintptr_t>(draw.get());
    if (SetMenuItemInfoW(menu_, static_cast<UINT>(position), true, info))
        draws_.push_back(std::move(draw));
}

MENU_ITEM_DRAW* CVX_Menu::GetItemDraw(ItemId command) const
{
    MENUITEMINFOW info;
    info.fMask = MIIM_FTYPE | MIIM_DATA;
    if (!GetMenuItemInfoW(menu_, static_cast<UINT>(command), false, info) || !(info.fType & MFT_OWNERDRAW))
        return nullptr;
    return reinterpret_cast<MENU_ITEM_DRAW*>(info.dwItemData);
}

ItemId CVX_Menu::TrackPopup(int x, int y, CVX_Window owner)
{
    const HMENU shown = ::GetSubMenu(menu_, 0);
    return ItemId(shown ? TrackPopupMenu(shown, TPM_RETURNCMD, x, y, owner.GetWindow()) : 0);
}

#include "ui/toolkit/menu.h"

#include "platform/drawing/theme.h"
#include "platform/windows/pictures.h"

#include <algorithm>
#include <utility>

// ---- Items that draw themselves ----

namespace {

constexpr int item_height = 24, icon_size = 16;
constexpr int text_left = 40, text_right = 10; // from the item's edges

} // namespace

bool MENU_ITEM_DRAW::SetIcon(int icon_id)
{
    DestroyIcon(icon_);
    icon_ = LoadIconW(GetProgramModule(), icon_id, icon_size, icon_size);
    return icon_ != nullptr;
}

SIZE MENU_ITEM_DRAW::Measure() const
{
    const HDC dc = GetDC(nullptr);
    SelectObject(dc, GetDefaultFont());
    const int width = GetTextExtentPoint32W(dc, text_).cx;
    ReleaseDC(nullptr, dc);
    return {width + text_left + text_right, item_height};
}

void MENU_ITEM_DRAW::Draw(const DRAWITEMSTRUCT& item) const
{
    const bool selected = item.itemState & ODS_SELECTED, disabled = item.itemState & (ODS_GRAYED | ODS_DISABLED);
    const theme::State state{.enabled = !disabled, .ground = theme::Menu};
    const CVX_Rect& row = item.rcItem;
    theme::DrawRow(item.hDC, row, state, selected);
    if (icon_)
        theme::DrawIcon(item.hDC, {row.left, row.top, row.left + text_left, row.bottom}, icon_, state);

    const CVX_Rect area{row.left + text_left, row.top, row.right - text_right, row.bottom};
    constexpr UINT format = DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX;
    const size_t tab = text_.find(L'\t');
    DrawTextW(item.hDC, text_.substr(0, tab), area, format);
    if (!disabled && !selected)
        SetTextColor(item.hDC, theme::Gray(0xB8));
    if (tab != text_.npos)
        DrawTextW(item.hDC, text_.substr(tab + 1), area, format | DT_RIGHT);
}

bool MeasureMenuItem(MEASUREITEMSTRUCT& item)
{
    if (item.CtlType != ODT_MENU || !item.itemData)
        return false;
    const SIZE size = reinterpret_cast<const MENU_ITEM_DRAW*>(item.itemData)->Measure();
    item.itemWidth = static_cast<UINT>(size.cx);
    item.itemHeight = static_cast<UINT>(size.cy);
    return true;
}

bool DrawMenuItem(const DRAWITEMSTRUCT& item)
{
    if (item.CtlType != ODT_MENU || !item.itemData)
        return false;
    reinterpret_cast<const MENU_ITEM_DRAW*>(item.itemData)->Draw(item);
    return true;
}

// ---- The menu ----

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

bool CVX_Menu::Load(const ResourceName& name)
{
    HMENU menu = GetLanguageModule() ? LoadMenuW(GetLanguageModule(), name) : nullptr;
    if (!menu)
        menu = LoadMenuW(GetProgramModule(), name);
    if (menu)
        Own(menu);
    return menu != nullptr;
}

void CVX_Menu::GiveToWindow(HWND window)
{
    if (SetMenu(window, menu_))
        owned_ = false;
}

int CVX_Menu::GetItemCount() const
{
    return std::max(0, GetMenuItemCount(menu_));
}

bool CVX_Menu::InsertItem(int position, int command, std::wstring_view text)
{
    MENUITEMINFOW item;
    item.fMask = MIIM_ID | MIIM_STRING;
    item.wID = static_cast<UINT>(command);
    item.text = text;
    return InsertMenuItemW(menu_, static_cast<UINT>(position), true, item);
}

bool CVX_Menu::AppendItem(int command, std::wstring_view text)
{
    return InsertItem(GetItemCount(), command, text);
}

bool CVX_Menu::AppendSeparator()
{
    MENUITEMINFOW item;
    item.fMask = MIIM_FTYPE;
    item.fType = MFT_SEPARATOR;
    return InsertMenuItemW(menu_, static_cast<UINT>(GetItemCount()), true, item);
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

bool CVX_Menu::SetItemTextById(int string_id, int command)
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

void CVX_Menu::EnableAllItems(bool enabled)
{
    for (int position = 0; position < GetItemCount(); position++)
        EnableMenuItem(menu_, static_cast<UINT>(position), true, enabled);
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

MENU_ITEM_DRAW* CVX_Menu::GetItemDraw(int position) const
{
    MENUITEMINFOW info;
    info.fMask = MIIM_FTYPE | MIIM_DATA;
    if (!GetMenuItemInfoW(menu_, static_cast<UINT>(position), true, info) || !(info.fType & MFT_OWNERDRAW))
        return nullptr;
    return reinterpret_cast<MENU_ITEM_DRAW*>(info.dwItemData);
}

int CVX_Menu::TrackPopup(int x, int y, HWND owner)
{
    const HMENU shown = GetSubMenu(menu_, 0);
    return shown ? TrackPopupMenu(shown, TPM_RETURNCMD, x, y, owner) : 0;
}

// Menus: the bar at the top of a window and pop-ups, drawn and driven by the layer.
//
// Only the user-interface thread has menus. Texts have no marks for access keys: "&" is the character itself, and a
// letter goes to the next item that begins with it. Behind a tab stands the shortcut. A new text without a tab keeps
// the shortcut that the item has.
#pragma once

#include "platform/system/resource.h"
#include "platform/windows/window.h"

#include <cstdint>
#include <string>

// ---- Making and loading ----

HMENU CreatePopupMenu();
HMENU LoadMenuW(HINSTANCE, MenuId);
bool DestroyMenu(HMENU); // with its sub-menus; a window destroys its own bar

// ---- Items, by position (separators counted) or by command id, which is looked for in the sub-menus too ----

enum : UINT {
    MIIM_STATE = 1,
    MIIM_ID = 2,
    MIIM_SUBMENU = 4,
    MIIM_DATA = 8,
    MIIM_STRING = 16,
    MIIM_FTYPE = 32,
    MIIM_TYPE = MIIM_STRING | MIIM_FTYPE,
};
enum : UINT { MFT_STRING = 0, MFT_SEPARATOR = 1, MFT_OWNERDRAW = 2, MFT_RADIOCHECK = 4 };
enum : UINT { MFS_ENABLED = 0, MFS_DISABLED = 1, MFS_GRAYED = 1, MFS_CHECKED = 2, MFS_DEFAULT = 4 };

struct MENUITEMINFOW {
    UINT fMask = 0; // MIIM_ bits: which of the fields are read or written
    UINT fType = 0;
    UINT fState = 0;
    UINT wID = 0;
    HMENU hSubMenu = nullptr;
    uintptr_t dwItemData = 0;
    std::wstring text;
};

int GetMenuItemCount(HMENU); // -1 without a menu
HMENU GetSubMenu(HMENU, int position);
UINT GetMenuItemID(HMENU, int position);                                        // UINT_MAX for a sub-menu
bool InsertMenuItemW(HMENU, UINT item, bool by_position, const MENUITEMINFOW&); // past the end: appended
bool GetMenuItemInfoW(HMENU, UINT item, bool by_position, MENUITEMINFOW&);
bool SetMenuItemInfoW(HMENU, UINT item, bool by_position, const MENUITEMINFOW&);
bool DeleteMenu(HMENU, UINT item, bool by_position); // with its sub-menu

// Answer the previous state, -1 when there is no such item.
int CheckMenuItem(HMENU, UINT item, bool by_position, bool checked);
int EnableMenuItem(HMENU, UINT item, bool by_position, bool enabled);

// ---- Showing ----

// The window's bar. It shows changes by itself, also those of the items.
bool SetMenu(HWND, HMENU);
HMENU GetMenu(HWND);

enum : UINT {
    TPM_LEFTALIGN = 0,
    TPM_CENTERALIGN = 4,
    TPM_RIGHTALIGN = 8,
    TPM_TOPALIGN = 0,
    TPM_BOTTOMALIGN = 0x20,
    TPM_RETURNCMD = 0x100, // the id is returned; without it the owner gets WM_COMMAND
    TPM_NONOTIFY = 0x80,
};

// Shows the menu at a point of the screen until an item is chosen or the menu dismissed: 0. Owner-drawn items are
// measured and drawn by the owner's WM_MEASUREITEM and WM_DRAWITEM.
int TrackPopupMenu(HMENU, UINT flags, int x, int y, HWND owner);

// Letters look for the items that begin with them, as in a list of names; in other menus each chooses its item.
void SetMenuSearched(HMENU);

// The text for DrawTextW, which underlines the letter at this place; none at SIZE_MAX.
std::wstring MarkAccessKey(const std::wstring& text, size_t place);

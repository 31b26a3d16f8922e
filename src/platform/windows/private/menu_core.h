// What the files of the menus share: menu.cpp (menus and their items), menu_bar.cpp and menu_tracking.cpp (pop-ups).
#pragma once

#include "platform/windows/menu.h"

#include <vector>

struct MenuItem {
    UINT type = MFT_STRING, state = MFS_ENABLED;
    UINT id = 0;
    HMENU submenu = nullptr;
    uintptr_t data = 0;
    std::wstring text, shortcut;

    bool IsSeparator() const { return type & MFT_SEPARATOR; }
    bool IsEnabled() const { return !IsSeparator() && !(state & MFS_DISABLED); }
    bool IsOwnerDrawn() const { return type & MFT_OWNERDRAW; }
};

struct MenuContent {
    std::vector<MenuItem> items;
    HWND bar = nullptr; // the window that shows it as a bar
    bool is_searched = false;
};

// Handles are numbers that are never given twice: menus go with the items that hold them, and code keeps handles.
MenuContent* FindMenu(HMENU);

// Each item of a menu gets a letter of its own, in any language: its first if that is free, else the first of a later
// word, else any. Where it stands in each item's text; npos for those that are left without.
std::vector<size_t> AssignAccessKeys(const MenuContent&);
int FindItemByAccessKey(const MenuContent&, wchar_t letter); // -1 when there is none, or it is greyed

// Places the window's bar anew, after the window got another size or the bar other items.
void FitMenuBar(HWND window);
// A key that no control wanted: F10, or Alt and a letter.
bool UseMenuKey(HWND window, UINT key);

// A bar's part in showing its menus.
struct MenuBarPlaces {
    HWND bar = nullptr;
    std::vector<RECT> items; // screen coordinates
};
MenuBarPlaces GetBarPlaces(HWND bar);
void HighlightBarItem(HWND bar, int index); // -1: none

enum class BarStart {
    Marked, // only the menu's name, as F10 does
    OpenedByMouse,
    OpenedByKey, // on its first item
};

// Runs the menus of the bar, beginning with this one, and posts the chosen command to the window.
void TrackMenuBar(HWND window, HWND bar, HMENU menu, int index, BarStart start);

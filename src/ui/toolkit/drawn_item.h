// What an owner gets to draw by itself: a row of a list, a menu item or a button.
#pragma once

#include "platform/system/rect.h"
#include "platform/system/types.h"

#include <cstddef>
#include <cstdint>

struct DrawnItem {
    HDC dc = nullptr;
    CVX_Rect area;
    int row = -1; // of a list
    bool enabled = true;
    bool selected = false; // a chosen row, a pressed button
    bool hot = false;      // under the mouse
    bool focused = false;
    bool is_field = false;        // the closed part of a drop list
    int first_column = 0;         // its width, in a list view
    size_t access_key = SIZE_MAX; // where the underlined letter of a menu item's text stands
};

// Keys, mouse buttons and the cursor, without any window. platform/drawing/drawing.h has the cursors themselves.
#pragma once

#include "platform/system/rect.h"
#include "platform/system/types.h"

// ---- Keys ----

// Letters and digits are their capital characters.
enum : UINT {
    VK_LBUTTON = 1,
    VK_RBUTTON = 2,
    VK_MBUTTON = 4,
    VK_BACK = 8,
    VK_TAB = 9,
    VK_RETURN = 13, // also the one of the number block
    VK_SHIFT = 16,
    VK_CONTROL = 17,
    VK_MENU = 18, // Alt
    VK_PAUSE = 19,
    VK_CAPITAL = 20,
    VK_ESCAPE = 27,
    VK_SPACE = 32,
    VK_PRIOR = 33, // page up
    VK_NEXT = 34,  // page down
    VK_END = 35,
    VK_HOME = 36,
    VK_LEFT = 37,
    VK_UP = 38,
    VK_RIGHT = 39,
    VK_DOWN = 40,
    VK_EXECUTE = 43,
    VK_INSERT = 45,
    VK_DELETE = 46,
    VK_APPS = 93,    // the menu key
    VK_NUMPAD0 = 96, // to VK_NUMPAD0 + 9
    VK_MULTIPLY = 106,
    VK_ADD = 107,
    VK_SUBTRACT = 109,
    VK_DECIMAL = 110,
    VK_DIVIDE = 111,
    VK_F1 = 112,       // to VK_F1 + 11
    VK_OEM_PLUS = 187, // the key of "+" and "="
    VK_OEM_COMMA = 188,
    VK_OEM_MINUS = 189,
    VK_OEM_PERIOD = 190,
    VK_OEM_OTHER = 200, // any other key with a character
};
enum : LPARAM { KEY_REPEATED = 1 }; // held down: not the first WM_KEYDOWN
enum : UINT { MOD_ALT = 1, MOD_CONTROL = 2, MOD_SHIFT = 4 };

// Below 0 when the key is down.
short GetKeyState(int key);      // when the message arose that is being handled
short GetAsyncKeyState(int key); // now
bool IsKeyHeld(UINT key);        // asks the display: also of keys that were pressed before the program had a window

// ---- Mouse ----

enum : UINT {
    MK_LBUTTON = 1,
    MK_RBUTTON = 2,
    MK_SHIFT = 4,
    MK_CONTROL = 8,
    MK_MBUTTON = 16,
};
inline constexpr int WHEEL_DELTA = 120; // one notch

// While an input message is handled: where it happened. In screen coordinates.
POINT GetCursorPos();

HCURSOR SetCursor(HCURSOR); // until the mouse moves; null: none is seen. The previous one

// Fingers on the screen, two of them on a touchpad, and the whole way of a mouse or a finger.
#pragma once

#include "platform/windows/window.h"

enum class TouchPhase { Begin, Move, End, Cancel };

struct Touch {
    uintptr_t finger = 0; // the same from Begin to End
    POINT point;          // client coordinates
};

// Since it began. The angle is in radians, clockwise.
struct Pinch {
    POINT center; // client coordinates
    double scale = 1, turn = 0;
};

enum : UINT {
    // (TouchPhase; const Touch*) to the window that the finger came down on. When that answers Begin with 0, the first
    // finger is its mouse.
    WM_TOUCH = 576,
    WM_PINCH, // (TouchPhase; const Pinch*) on a touchpad, to the window under the mouse
};

// While a move is handled: where the mouse or finger was since the last one, in screen coordinates. A busy program gets
// only the last of several moves, and a drawn line needs them all.
const std::vector<POINT>& GetPassedPoints();

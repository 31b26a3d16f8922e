// The shapes of the pointer over the canvas.
#pragma once

#include "platform/system/rect.h"
#include "platform/system/types.h"

enum class CVX_VornCursorKind {
    Arrow = 0,
    Select = 1,
    Nodes = 2,
    OverSegment = 3,
    OverNode = 4,
    Cross = 5,
    Pen = 6,
    PenAdd = 7,
    PenRemove = 8,
    PenContinue = 9,
    PenClose = 10,
    PenStart = 11,
    Hand = 12,
    Grab = 13,
    Move = 14,
    SizeVertically = 15,
    SizeHorizontally = 16,
    SizeFalling = 17, // from the top left to the bottom right
    SizeRising = 18,
    OverText = 19,
    Beam = 20,
    NewText = 21,
    NewVerticalText = 22,
    NewPathText = 23,
    NewArchText = 24,
    ZoomIn = 25,
    ZoomOut = 26,
    EyeDropper = 27,
    RotateTopLeft = 28,
    SkewTop = 29,
    RotateTopRight = 30,
    SkewRight = 31,
    RotateBottomRight = 32,
    SkewBottom = 33,
    RotateBottomLeft = 34,
    SkewLeft = 35,
};

HCURSOR LoadCanvasCursor(CVX_VornCursorKind kind);
POINT GetHotOffset(CVX_VornCursorKind kind); // from the pointer to the place that a press means

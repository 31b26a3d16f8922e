// The layers that the canvas keeps. Each is made from the one before, and only where that has changed.
#pragma once

#include "ui/canvas/kept_picture.h"

#include <vector>

struct CanvasPictures {
    KeptPicture mat;
    KeptPicture document;      // with the objects, registration marks and guide lines
    KeptPicture overlay_cache; // with the highlights of a tool that has any
    KeptPicture overlay;       // with feedback, selection frame, caret and rulers: what the window shows
    KeptPicture top_ruler, left_ruler;

    std::vector<CVX_Rect> feedback; // where the tool's lies
};

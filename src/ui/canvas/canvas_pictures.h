// The layers that the canvas keeps. Each is made from the one before, and only where that has changed.
#pragma once

#include "ui/canvas/page_picture.h"

#include <vector>

struct CanvasPictures {
    CanvasPictures(const CVX_Window& canvas, std::function<void(const CVX_Rect&)> on_drawn)
        : page(canvas, std::move(on_drawn))
    {
    }

    PagePicture page;          // with the objects, registration marks and guide lines
    KeptPicture overlay_cache; // with the highlights of a tool that has any
    KeptPicture overlay;       // with feedback, selection frame, caret and rulers: what the window shows
    KeptPicture top_ruler, left_ruler;

    std::vector<CVX_Rect> feedback; // where the tool's lies
};

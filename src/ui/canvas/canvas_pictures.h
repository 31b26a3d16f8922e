// The layers that the canvas keeps. Each is made from the one before, and only where that has changed.
#pragma once

#include "ui/canvas/drawn_page.h"
#include "ui/canvas/kept_picture.h"
#include "ui/canvas/mat_view.h"

#include <chrono>

#include <vector>

struct CanvasPictures {
    KeptPicture mat;
    KeptPicture document;      // with the objects, registration marks and guide lines
    KeptPicture overlay_cache; // with the highlights of a tool that has any
    KeptPicture overlay;       // with feedback, selection frame, caret and rulers: what the window shows
    KeptPicture top_ruler, left_ruler;

    std::vector<CVX_Rect> feedback; // where the tool's lies

    // While the wheel zooms, the document is the one from before, scaled.
    CVX_GraphicsContext before_zoom;
    MatView view_before_zoom;
    std::chrono::steady_clock::duration drawing_time{}; // of the whole document, when it was last drawn

    DrawnPage drawn_page;        // what the document's picture shows
    bool drawn_page_old = false; // it may differ from the page: see RedrawChanges
};

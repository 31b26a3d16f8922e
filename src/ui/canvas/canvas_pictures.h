// The layers that the canvas keeps. Each is made from the one before, and only where that has changed.
#pragma once

#include "ui/canvas/drawn_page.h"
#include "ui/canvas/kept_picture.h"
#include "ui/canvas/mat_view.h"
#include "ui/canvas/picture_reader.h"

#include <utility>
#include <vector>

struct CanvasPictures {
    KeptPicture mat;
    KeptPicture document;      // with the objects, registration marks and guide lines
    KeptPicture overlay_cache; // with the highlights of a tool that has any
    KeptPicture overlay;       // with feedback, selection frame, caret and rulers: what the window shows
    KeptPicture top_ruler, left_ruler;

    std::vector<CVX_Rect> feedback; // where the tool's lies

    // Of a page that takes long to draw, what was last seen stands in for it meanwhile, scaled.
    CVX_GraphicsContext seen;
    MatView seen_view;

    MatView document_view;                      // that the document's picture shows
    std::pair<uint32_t, int32_t> document_page; // by the numbers of its project and itself
    PictureReader reader;
    DrawnPage drawn_page;        // what the document's picture shows
    bool drawn_page_old = false; // it may differ from the page: see RedrawChanges
};

// What the canvas keeps from a press to its release.
#pragma once

#include "geometry/point.h"
#include "ui/workspace/edit_scope.h"

#include <optional>

enum class DragMode {
    None = 0,
    RubberBand = 1,
    TopLeft = 2, // the handles, clockwise
    Top = 3,
    TopRight = 4,
    Right = 5,
    BottomRight = 6,
    Bottom = 7,
    BottomLeft = 8,
    Left = 9,
    Hand = 11,
    Glyphs = 12,
    PenHandle = 13,
    Nodes = 14,
    Segment = 15,
    NodeRubberBand = 16,
    ZoomRectangle = 17,
    EyeDropper = 18,
    Stroke = 19,
    Lasso = 20,
    Line = 21,
    Knife = 22,
    NewFrame = 23,
    WholeFrame = 24,
    Shape = 25,
    Bridge = 26,
    NewHorizontalGuideline = 27,
    NewVerticalGuideline = 28,
    HorizontalGuideline = 29,
    VerticalGuideline = 30,
};

struct CVX_VornDragSession {
    bool IsOnHandle() const { return mode >= DragMode::TopLeft && mode <= DragMode::Left; }
    bool IsOnGuideline() const { return mode >= DragMode::NewHorizontalGuideline; }

    DragMode mode = DragMode::None;
    Point start, current;          // in user units; they outlast the drag
    bool started = false;          // the pointer has gone far enough to mean a drag
    bool view_moved = false;       // since the edit began: the kept page shows what is dragged at several places
    std::optional<EditScope> edit; // the tool commits it; one that is left at the end is discarded
};

// What the canvas tools keep for each project. A machine's tools are in cutting/catalogue/tool_data.h.
#pragma once

#include "document/objects/object.h"

enum class CVX_VornToolType : int32_t {
    Arrow = 0,
    ArrowNode = 1,
    Text = 2,
    TextVert = 3,
    TextPath = 4,
    Zoom = 6,
    ZoomOut = 7,
    Hand = 8,
    Draw = 9,
    Distort = 10,
    Cut = 11,
    EyeDropper = 13,
    DrawFreehand = 14,
    SelectLasso = 15,
    DrawBrush = 16,
    Erase = 17,
    Gradient = 18,
    Ruler = 19,
    Crop = 20,
    ShapeRect = 21,
    ShapeCircle = 22,
    ShapeStar = 23,
    ShapeArrow = 24,
    ShapeTriangle = 25,
    ShapeRectRounded = 26,
    ShapePolygon = 27,
    StencilBridge = 28,
    TextArch = 29,
    ShapeSpiral = 30,
};

class CVX_VornToolData : public CVX_ObjectObserver {
public:
    void Reset() { *this = {}; }
    void ForgetObject(const CVX_VornObject& object); // it leaves its page, with everything below it
    void OnObjectDeleted(const CVX_VornObject& object) override;

    CVX_VornToolType tool_type = CVX_VornToolType::Arrow;
    CVX_VornObject* pen_path = nullptr; // that the pen draws
    // Kept up to date, but the program asks for neither
    int32_t pen_clicks = 0;        // on it; 1 when it is taken up again
    bool pen_path_dropped = false; // it was deleted while the pen drew it
};

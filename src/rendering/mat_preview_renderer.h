// Pictures of the cutting mat. Documents keep one when nothing is drawn on them.
#pragma once

#include "imaging/graphics_context.h"

class CVX_VornProject;

class CVX_VornMatPreviewRenderer {
public:
    // In user units; turned unless landscape. The mat alone, or a white sheet that leaves room for its frame.
    bool Render(double mat_width, double mat_height, bool landscape, const CVX_VornProject& project);

    // The steps of it
    void Layout(double mat_width, double mat_height, bool landscape);
    void DrawMat(const CVX_VornProject& project);

    CVX_GraphicsContext context; // holds the picture
    double scale = 1;            // 96 pixels to a unit
    bool no_margins = false;

private:
    void DrawGrid(Point corner);
    void DrawMarginFrame(const CVX_VornProject& project);
    void DrawTicks();
    void DrawDigits();
    void DrawFeedArrows(bool vertical);
    double PixelsPerUnit() const;

    int columns_ = 1, rows_ = 1;
    int outer_margin_ = 0, inner_margin_ = 0, ruler_band_ = 0, digit_height_ = 0;
    CVX_Rect picture_, body_, sheet_, grid_; // one inside the other
};

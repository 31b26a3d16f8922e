// The fill and stroke of newly drawn objects: the look that the user saw or chose last.
#pragma once

#include "document/objects/object_types.h"
#include "document/pictures/pattern_fill.h"
#include "document/style/gradient.h"
#include "document/style/pen.h"

struct CVX_VornDefaultStyle {
    void SetPatternFill(const CVX_VornPatternFill* fill); // kept only when its picture is there
    void SetPen(const CVX_VornPen* new_pen);

    void ApplyFill(CVX_VornObject& object) const;
    void ApplyStroke(CVX_VornObject& object) const;
    void PutPenAway(); // what comes next is cut, and looks the same

    CutDrawType cutdraw_type = CutDrawType::Cut; // only Draw is given to objects, and only with a pen's stroke
    int32_t holder = 0;                          // of that pen

    FillType fill_type = FillType::Color;
    CVX_VornColor fill_color;
    double fill_opacity = 1;
    std::unique_ptr<CVX_VornPatternFill> pattern_fill; // or none
    std::unique_ptr<CVX_VornGradient> gradient = std::make_unique<CVX_VornGradient>();

    StrokeType stroke_type = StrokeType::Color;
    CVX_VornColor stroke_color;
    double stroke_opacity = 1;
    std::unique_ptr<CVX_VornPen> pen; // or none
    double stroke_width = 1;
    StrokeCap stroke_cap = StrokeCap::Butt;
    StrokeJoin stroke_join = StrokeJoin::Miter;
    double miter_limit = DefaultMiterLimit;
};

CVX_VornDefaultStyle& GetDefaultStyle();

#include "document/style/default_style.h"

void CVX_VornDefaultStyle::SetPatternFill(const CVX_VornPatternFill* fill)
{
    const bool keeps = fill && fill->side_file.Exists();
    pattern_fill = keeps ? std::make_unique<CVX_VornPatternFill>(*fill) : nullptr; // it may be the held one
}

void CVX_VornDefaultStyle::SetPen(const CVX_VornPen* new_pen)
{
    pen = new_pen ? std::make_unique<CVX_VornPen>(*new_pen) : nullptr;
}

void CVX_VornDefaultStyle::ApplyFill(CVX_VornObject& object) const
{
    object.SetFillType(fill_type);
    object.SetFillColor(fill_color);
    object.SetFillOpacity(fill_opacity);
    if (fill_type == FillType::Gradient)
        object.SetGradient(gradient.get(), &object.GetBounds());
    if (fill_type == FillType::Pattern && !(pattern_fill && object.SetPatternFill(pattern_fill.get())))
        object.SetFillType(FillType::Color); // its picture is gone
}

void CVX_VornDefaultStyle::ApplyStroke(CVX_VornObject& object) const
{
    object.SetStrokeColor(stroke_color);
    object.SetStrokeType(stroke_type);
    object.SetStrokeOpacity(stroke_opacity);
    object.SetStrokeWidth(stroke_width);
    object.SetStrokeCap(stroke_cap);
    object.SetStrokeJoin(stroke_join);
    object.SetMiterLimit(miter_limit);
    if (stroke_type == StrokeType::Pen && pen)
        object.SetPen(pen.get());
    if (stroke_type == StrokeType::Pen && cutdraw_type == CutDrawType::Draw) {
        object.SetCutDrawType(CutDrawType::Draw);
        object.SetTool(holder);
    }
}

void CVX_VornDefaultStyle::PutPenAway()
{
    cutdraw_type = CutDrawType::Cut;
    if (stroke_type != StrokeType::Pen)
        return;
    stroke_type = StrokeType::Color;
    if (pen)
        stroke_color = pen->color;
}

CVX_VornDefaultStyle& GetDefaultStyle()
{
    static CVX_VornDefaultStyle style;
    return style;
}

/*
 * Builds the path and sets the colors of a drawing state. The state's path calls keep their end
 * point in user space and add it to the path in device space through the matrix of that moment, so
 * a later change of the matrix leaves earlier nodes where they are. Lines and curves need a node
 * to start from. Setting either color also drops the pattern.
 */
#include "formats/postscript/graphics_state.h"

namespace postscript {

// Cyan 0.5 with black 0.2 is told as red 0.5 * 0.8 = 0.4, whatever CmykToRgb gives for painting.
Color::Color(const CmykColor& inks)
    : RgbColor(CmykToRgb(inks)), told((1 - inks.cyan) * (1 - inks.black), (1 - inks.magenta) * (1 - inks.black),
                                      (1 - inks.yellow) * (1 - inks.black))
{
}

void Path::MoveTo(Point to)
{
    if (!nodes.empty() && nodes.back().step == Step::Move)
        nodes.pop_back();
    nodes.push_back({to, Step::Move});
    start_ = to;
}

void Path::LineTo(Point to)
{
    if (!nodes.empty())
        nodes.push_back({to, Step::Line});
}

void Path::CurveTo(Point control1, Point control2, Point to)
{
    if (!nodes.empty())
        nodes.insert(nodes.end(), {{control1, Step::Control}, {control2, Step::Control}, {to, Step::Line}});
}

void GraphicsState::MoveTo(Point to)
{
    current_point = to;
    path.MoveTo(matrix.Map(to));
}

void GraphicsState::LineTo(Point to)
{
    current_point = to;
    path.LineTo(matrix.Map(to));
}

void GraphicsState::CurveTo(Point control1, Point control2, Point to)
{
    current_point = to;
    path.CurveTo(matrix.Map(control1), matrix.Map(control2), matrix.Map(to));
}

void GraphicsState::CurveToFromCurrent(Point control2, Point to)
{
    current_point = to;
    // The last node is mapped already, so it becomes the first control as it stands.
    if (!path.nodes.empty())
        path.CurveTo(path.nodes.back().place, matrix.Map(control2), matrix.Map(to));
}

void GraphicsState::SetFillColor(const Color& color)
{
    pattern.reset();
    fill_color = color;
}

void GraphicsState::SetStrokeColor(const Color& color)
{
    pattern.reset();
    stroke_color = color;
}

void GraphicsState::SetColor(const Color& color)
{
    SetFillColor(color);
    SetStrokeColor(color);
}

} // namespace postscript

#include "platform/drawing/theme.h"

#include "platform/drawing/private/drawing_core.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <tuple>

namespace theme {
namespace {

void RoundedPath(cairo_t* cr, double x, double y, double width, double height, double radius)
{
    constexpr double quarter = std::numbers::pi / 2;
    radius = std::clamp(radius, 0.0, std::min(width, height) / 2);
    cairo_new_sub_path(cr);
    cairo_arc(cr, x + width - radius, y + radius, radius, -quarter, 0);
    cairo_arc(cr, x + width - radius, y + height - radius, radius, 0, quarter);
    cairo_arc(cr, x + radius, y + height - radius, radius, quarter, 2 * quarter);
    cairo_arc(cr, x + radius, y + radius, radius, 2 * quarter, 3 * quarter);
    cairo_close_path(cr);
}

// An edge one pixel wide and what it surrounds.
void DrawBoxAnew(cairo_t* cr, const RECT& area, COLORREF edge, COLORREF inside, double radius)
{
    RoundedPath(cr, area.left, area.top, area.Width(), area.Height(), radius);
    SetSource(cr, edge);
    cairo_fill(cr);
    if (inside == edge)
        return;
    RoundedPath(cr, area.left + 1, area.top + 1, area.Width() - 2, area.Height() - 2, radius - 1);
    SetSource(cr, inside);
    cairo_fill(cr);
}

// A dialog is full of boxes that look the same; copying one is much quicker than drawing its round corners.
void DrawBox(cairo_t* cr, const RECT& area, COLORREF edge, COLORREF inside, double radius)
{
    constexpr int largest = 40000; // pixels
    constexpr size_t most_kept = 200;
    if (static_cast<int64_t>(area.Width()) * area.Height() > largest) {
        DrawBoxAnew(cr, area, edge, inside, radius);
        return;
    }
    double scale = 1;
    cairo_surface_get_device_scale(cairo_get_target(cr), &scale, &scale);
    thread_local std::map<std::tuple<int, int, COLORREF, COLORREF, double, double>, Surface> kept;
    if (kept.size() >= most_kept)
        kept.clear();
    auto& box = kept[{area.Width(), area.Height(), edge, inside, radius, scale}];
    if (!box) {
        box.reset(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, static_cast<int>(std::ceil(area.Width() * scale)),
                                             static_cast<int>(std::ceil(area.Height() * scale))));
        cairo_surface_set_device_scale(box.get(), scale, scale);
        cairo_t* drawing = cairo_create(box.get());
        DrawBoxAnew(drawing, {0, 0, area.Width(), area.Height()}, edge, inside, radius);
        cairo_destroy(drawing);
    }
    cairo_set_source_surface(cr, box.get(), area.left, area.top);
    cairo_pattern_set_filter(cairo_get_source(cr), CAIRO_FILTER_NEAREST);
    cairo_rectangle(cr, area.left, area.top, area.Width(), area.Height());
    cairo_fill(cr);
}

// The small square or circle of a check box or radio button.
struct MarkColors {
    COLORREF edge, inside, sign;
};
MarkColors ColorsOfMark(bool marked, State state)
{
    if (!state.enabled)
        return {DisabledEdge, DisabledFace, DisabledText};
    if (marked) {
        COLORREF inside = state.pressed ? PressedAccent : state.hot ? HotAccent : Accent;
        return {state.focused ? Focus : inside, inside, Text};
    }
    COLORREF inside = state.pressed ? PressedFace : state.hot ? HotRow : Field;
    return {state.focused ? Focus : state.hot ? HotEdge : Gray(0x86), inside, Text};
}

} // namespace

void FillArea(HDC dc, const RECT& area, COLORREF color)
{
    if (area.IsEmpty())
        return;
    cairo_t* cr = DcCairo(dc);
    SetSource(cr, color);
    cairo_rectangle(cr, area.left, area.top, area.Width(), area.Height());
    cairo_fill(cr);
}

void FillRounded(HDC dc, const RECT& area, COLORREF color, double radius)
{
    if (area.IsEmpty())
        return;
    DrawBox(DcCairo(dc), area, color, color, radius);
}

void DrawButton(HDC dc, const RECT& area, State state, bool accent)
{
    COLORREF edge = state.focused ? Focus : Edge, face = Face;
    if (!state.enabled)
        edge = DisabledEdge, face = DisabledFace;
    else if (accent)
        face = state.pressed ? PressedAccent : state.hot ? HotAccent : Accent;
    else
        face = state.pressed ? PressedFace : state.hot ? HotFace : Face;
    DrawBox(DcCairo(dc), area, edge, face, Radius);
}

COLORREF GetFieldColor(State state)
{
    return state.enabled && !state.read_only ? Field : DisabledField;
}

void DrawField(HDC dc, const RECT& area, State state)
{
    const COLORREF edge = !state.enabled ? DisabledEdge : state.focused ? Focus : state.hot ? HotEdge : Edge;
    DrawBox(DcCairo(dc), area, edge, GetFieldColor(state), Radius);
}

void DrawFrame(HDC dc, const RECT& area, COLORREF color)
{
    cairo_t* cr = DcCairo(dc);
    RoundedPath(cr, area.left + 0.5, area.top + 0.5, area.Width() - 1, area.Height() - 1, Radius - 0.5);
    SetSource(cr, color);
    cairo_set_line_width(cr, 1);
    cairo_stroke(cr);
}

void DrawCheckBox(HDC dc, const RECT& area, Mark mark, State state)
{
    MarkColors colors = ColorsOfMark(mark != Mark::None, state);
    DrawBox(DcCairo(dc), area, colors.edge, colors.inside, Radius);
    if (mark == Mark::Checked)
        DrawTick(dc, area, colors.sign);
    if (mark == Mark::Mixed) {
        int middle = (area.top + area.bottom) / 2;
        FillArea(dc, {area.left + 4, middle - 1, area.right - 4, middle + 1}, colors.sign);
    }
}

void DrawRadioButton(HDC dc, const RECT& area, bool checked, State state)
{
    MarkColors colors = ColorsOfMark(checked, state);
    DrawBox(DcCairo(dc), area, colors.edge, colors.inside, area.Width() / 2.0);
    if (checked)
        FillRounded(dc, {area.left + 4, area.top + 4, area.right - 4, area.bottom - 4}, colors.sign, area.Width());
}

void DrawArrow(HDC dc, const RECT& area, Direction direction, COLORREF color)
{
    // An open angle, 7 by 4 pixels, with its strokes through pixel centres.
    cairo_t* cr = DcCairo(dc);
    double x = (area.left + area.right) / 2 + 0.5, y = (area.top + area.bottom) / 2 + 0.5;
    bool upright = direction == Direction::Up || direction == Direction::Down;
    double tip = direction == Direction::Down || direction == Direction::Right ? 1.5 : -1.5;
    cairo_move_to(cr, upright ? x - 3 : x - tip, upright ? y - tip : y - 3);
    cairo_line_to(cr, upright ? x : x + tip, upright ? y + tip : y);
    cairo_line_to(cr, upright ? x + 3 : x - tip, upright ? y - tip : y + 3);
    SetSource(cr, color);
    cairo_set_line_width(cr, 1.5);
    cairo_set_line_cap(cr, CAIRO_LINE_CAP_ROUND);
    cairo_set_line_join(cr, CAIRO_LINE_JOIN_ROUND);
    cairo_stroke(cr);
}

void DrawTick(HDC dc, const RECT& area, COLORREF color)
{
    cairo_t* cr = DcCairo(dc);
    double x = (area.left + area.right) / 2.0, y = (area.top + area.bottom) / 2.0;
    cairo_move_to(cr, x - 3.25, y + 0.25);
    cairo_line_to(cr, x - 1, y + 2.5);
    cairo_line_to(cr, x + 3.25, y - 2.5);
    SetSource(cr, color);
    cairo_set_line_width(cr, 1.75);
    cairo_set_line_cap(cr, CAIRO_LINE_CAP_ROUND);
    cairo_set_line_join(cr, CAIRO_LINE_JOIN_ROUND);
    cairo_stroke(cr);
}

} // namespace theme

/*
 * Draws the shapes of controls through cairo on a device context. The caller's State carries the
 * ground, and PaletteOn turns that ground into one of three sets of colours. Filled boxes with
 * round corners go through DrawBox, which keeps finished pictures for each thread and copies them;
 * ticks, arrows, frames and focus rings are stroked anew each time. A control is painted from back
 * to front: its box, then the focus ring, then its sign. DrawRow leaves the text colour and
 * background mode set for the text that its caller draws next.
 */
#include "platform/drawing/theme.h"

#include "platform/drawing/private/drawing_core.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <tuple>

namespace theme {
namespace {

// Goes clockwise from the top right corner: y points down, so -quarter is the top of a circle.
// cairo adds the straight sides itself, as an arc starts with a line from the current point.
void RoundedPath(cairo_t* cr, double x, double y, double width, double height, double radius)
{
    constexpr double quarter = std::numbers::pi / 2;
    // Callers may ask for too much or too little: a dot 6 pixels wide with radius 14 gets 3 and
    // becomes a circle, and a radius of 0.5 less 1 becomes 0. Width and height must not be
    // negative, since clamp needs its upper bound at 0 or above.
    radius = std::clamp(radius, 0.0, std::min(width, height) / 2);
    // Without this a line would run from the path's last point to the first arc.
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
    // The whole box is filled with the edge's colour and then covered, one pixel further in, by
    // the inside; what stays visible is the edge.
    RoundedPath(cr, area.left, area.top, area.Width(), area.Height(), radius);
    SetSource(cr, edge);
    cairo_fill(cr);
    if (inside == edge)
        return;
    // The radius shrinks by the same pixel, so both corners share a centre and the edge keeps its
    // width around them.
    RoundedPath(cr, area.left + 1, area.top + 1, area.Width() - 2, area.Height() - 2, radius - 1);
    SetSource(cr, inside);
    cairo_fill(cr);
}

// A dialog is full of boxes that look the same; copying one is much quicker than drawing its round corners.
void DrawBox(cairo_t* cr, const RECT& area, COLORREF edge, COLORREF inside, double radius)
{
    // A box of 200 by 200 is just small enough to be kept.
    constexpr int largest = 40000; // pixels
    constexpr size_t most_kept = 200;
    double scale = 1;
    // Both factors go into one variable: the surface is taken to have the same scale across and
    // down.
    cairo_surface_get_device_scale(cairo_get_target(cr), &scale, &scale);
    // At a scale like 1.25 the corner of a copy can fall inside a pixel, so such boxes are drawn
    // directly. The 64-bit product can't overflow for huge areas.
    if (static_cast<int64_t>(area.Width()) * area.Height() > largest || scale != std::floor(scale)) {
        DrawBoxAnew(cr, area, edge, inside, radius);
        return;
    }
    // One map for each thread needs no lock. The key must hold whatever changes the picture; a new
    // parameter of DrawBoxAnew that is left out here would bring up wrong boxes. The position
    // isn't part of it.
    thread_local std::map<std::tuple<int, int, COLORREF, COLORREF, double, double>, Surface> kept;
    // Emptied before the lookup, because clearing afterwards would destroy the picture that `box`
    // refers to.
    if (kept.size() >= most_kept)
        kept.clear();
    auto& box = kept[{area.Width(), area.Height(), edge, inside, radius, scale}];
    // The lookup has just added an empty entry for a new key. The picture is drawn at 0, 0, so
    // that it serves for any position.
    if (!box) {
        box.reset(CreateFineSurface(area.Width(), area.Height(), true, scale));
        cairo_t* drawing = cairo_create(box.get());
        DrawBoxAnew(drawing, {0, 0, area.Width(), area.Height()}, edge, inside, radius);
        cairo_destroy(drawing);
    }
    cairo_set_source_surface(cr, box.get(), area.left, area.top);
    // The filter belongs to the source that was set just before, so the order matters. Nearest
    // copies pixels as they are, without blurring the edge.
    cairo_pattern_set_filter(cairo_get_source(cr), CAIRO_FILTER_NEAREST);
    cairo_rectangle(cr, area.left, area.top, area.Width(), area.Height());
    cairo_fill(cr);
}

// The small square or circle of a check box or radio button.
struct MarkColors {
    COLORREF edge, inside, sign;
};
// Disabled is asked first, so a disabled mark shows no accent. A marked one gets the same colour
// for edge and inside, which DrawBoxAnew fills in one go.
MarkColors ColorsOfMark(bool marked, State state)
{
    const Palette& colors = PaletteOn(state.ground);
    if (!state.enabled)
        return {colors.disabled_edge, colors.disabled_face, colors.disabled_text};
    if (marked) {
        COLORREF inside = state.pressed ? PressedAccent : state.hot ? HotAccent : Accent;
        return {inside, inside, Text};
    }
    return {state.hot ? colors.hot_edge : colors.mark_edge, state.pressed ? colors.pressed_face : colors.field, Text};
}

// The line is 2 wide and its middle runs 1 inside the area: with left at 10 it covers 10 to 12. It
// thus hides the box's own edge but never leaves the area.
void DrawFocus(HDC dc, const RECT& area, State state, double radius = Radius)
{
    if (!state.focused || !state.enabled)
        return;
    cairo_t* cr = DcCairo(dc);
    RoundedPath(cr, area.left + 1, area.top + 1, area.Width() - 2, area.Height() - 2, radius - 1);
    SetSource(cr, PaletteOn(state.ground).focus);
    cairo_set_line_width(cr, 2);
    cairo_stroke(cr);
}

// Light becomes dark and dark light; hues stay.
void InvertLightness(cairo_surface_t* picture)
{
    // cairo wants a flush before its pixels are touched directly, and mark_dirty afterwards.
    cairo_surface_flush(picture);
    unsigned char* pixel = cairo_image_surface_get_data(picture);
    // Counts on four bytes a pixel and rows without padding between them. A surface that isn't an
    // image has no data, and the loop then does nothing.
    const int count = cairo_image_surface_get_width(picture) * cairo_image_surface_get_height(picture);
    for (int i = 0; pixel && i < count; ++i, pixel += 4) {
        // Least and most change places around the middle: an opaque 200, 220, 250 becomes 5, 25,
        // 55, with the same distances between channels. Colours are premultiplied, so the sum uses
        // the pixel's alpha instead of 255, which keeps results between 0 and alpha.
        const auto [least, most] = std::minmax({pixel[0], pixel[1], pixel[2]});
        for (int channel = 0; channel < 3; ++channel)
            pixel[channel] = static_cast<unsigned char>(pixel[channel] + pixel[3] - least - most);
    }
    cairo_surface_mark_dirty(picture);
}

// Made at the first call and shared from then on, so it must not be deleted.
HFONT GetBoldFont()
{
    static const HFONT font = CreateFontIndirectW({.lfHeight = -11, .lfWeight = 700});
    return font;
}

} // namespace

// The palettes are static, so the reference stays valid. Fields that `dark` and `light` don't name
// keep the defaults of Palette, which are the dialogs' colours.
const Palette& PaletteOn(COLORREF ground)
{
    static constexpr Palette usual;
    static constexpr Palette dark = {.disabled_text = Gray(0x8A),
                                     .field = Gray(0x24),
                                     .disabled_field = Gray(0x32),
                                     .face = Gray(0x56),
                                     .hot_face = Gray(0x68),
                                     .pressed_face = Gray(0x24),
                                     .disabled_face = Gray(0x3E),
                                     .edge = Gray(0x62),
                                     .disabled_edge = Gray(0x4A),
                                     .line = Gray(0x5A),
                                     .track = Gray(0x70),
                                     .hot_ground = Gray(0x4C),
                                     .header = Gray(0x2A)};
    static constexpr Palette light = {.is_light = true,
                                      .text = Gray(0x10),
                                      .quiet_text = Gray(0x38),
                                      .disabled_text = Gray(0x56),
                                      .field = Gray(0xF2),
                                      .disabled_field = Gray(0xBC),
                                      .selection = RGB(0x9C, 0xCB, 0xF5),
                                      .idle_selection = Gray(0xCC),
                                      .face = Gray(0xD6),
                                      .hot_face = Gray(0xE8),
                                      .pressed_face = Gray(0x98),
                                      .disabled_face = Gray(0xB6),
                                      .edge = Gray(0x78),
                                      .hot_edge = Gray(0x48),
                                      .disabled_edge = Gray(0x94),
                                      .mark_edge = Gray(0x60),
                                      .line = Gray(0x84),
                                      .track = Gray(0x70),
                                      .hot_ground = Gray(0xC6),
                                      .header = Gray(0x98),
                                      .accent = PressedAccent,
                                      .focus = RGB(0x0E, 0x4E, 0x92)};
    // Green counts most for lightness and blue least. Ground, 0x56, lies between the limits and
    // gets `usual`; ToolOptionsGround, 0x36, gets `dark`, and PanelGround, 0xAC, gets `light`.
    const int lightness = (3 * GetRValue(ground) + 6 * GetGValue(ground) + GetBValue(ground)) / 10;
    return lightness >= 0x88 ? light : lightness <= 0x40 ? dark : usual;
}

void FillArea(HDC dc, const RECT& area, COLORREF color)
{
    if (area.IsEmpty())
        return;
    cairo_t* cr = DcCairo(dc);
    SetSource(cr, color);
    FillWholePixels(cr, area);
}

void FillRounded(HDC dc, const RECT& area, COLORREF color, double radius)
{
    if (area.IsEmpty())
        return;
    DrawBox(DcCairo(dc), area, color, color, radius);
}

// Pressed goes before hot, and disabled before both; a disabled default button therefore loses its
// accent.
void DrawButton(HDC dc, const RECT& area, State state, bool accent)
{
    const Palette& colors = PaletteOn(state.ground);
    COLORREF face = state.pressed ? colors.pressed_face : state.hot ? colors.hot_face : colors.face;
    if (!state.enabled)
        face = colors.disabled_face;
    else if (accent)
        face = state.pressed ? PressedAccent : state.hot ? HotAccent : Accent;
    DrawBox(DcCairo(dc), area, state.enabled ? colors.edge : colors.disabled_edge, face, Radius);
    DrawFocus(dc, area, state);
}

void DrawToggle(HDC dc, const RECT& area, State state, bool on)
{
    if (!on)
        return DrawButton(dc, area, state);
    const Palette& colors = PaletteOn(state.ground);
    // While it is on, hot and pressed make no difference to the look.
    const COLORREF sunken = colors.is_light ? RGB(0xB4, 0xCE, 0xE8) : RGB(0x26, 0x36, 0x46);
    DrawBox(DcCairo(dc), area, state.enabled ? colors.accent : colors.disabled_text,
            state.enabled ? sunken : colors.disabled_field, Radius);
    DrawFocus(dc, area, state);
}

void DrawFlatButton(HDC dc, const RECT& area, State state, bool on)
{
    if (on)
        return DrawToggle(dc, area, state, true);
    const Palette& colors = PaletteOn(state.ground);
    // Nothing is painted at rest, so the caller must have drawn the ground before, or an earlier
    // hot face would stay visible.
    if (state.enabled && (state.hot || state.pressed))
        FillRounded(dc, area, state.pressed ? colors.pressed_face : colors.hot_ground);
    DrawFocus(dc, area, state);
}

COLORREF GetFieldColor(State state)
{
    const Palette& colors = PaletteOn(state.ground);
    // A read-only field shares the ground of a disabled one, but DrawField still gives it the edge
    // and focus ring of an enabled one.
    return state.enabled && !state.read_only ? colors.field : colors.disabled_field;
}

void DrawField(HDC dc, const RECT& area, State state)
{
    const Palette& colors = PaletteOn(state.ground);
    const COLORREF edge = !state.enabled ? colors.disabled_edge : state.hot ? colors.hot_edge : colors.edge;
    DrawBox(DcCairo(dc), area, edge, GetFieldColor(state), Radius);
    DrawFocus(dc, area, state);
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
    DrawFocus(dc, area, state);
    if (mark == Mark::Checked)
        DrawTick(dc, area, colors.sign);
    if (mark == Mark::Mixed) {
        // In a box from 0 to 14 the bar goes from 4 to 10 across and from 6 to 8 down.
        int middle = (area.top + area.bottom) / 2;
        FillArea(dc, {area.left + 4, middle - 1, area.right - 4, middle + 1}, colors.sign);
    }
}

void DrawRadioButton(HDC dc, const RECT& area, bool checked, State state)
{
    MarkColors colors = ColorsOfMark(checked, state);
    // Half the width as radius makes a circle, provided that the area is square.
    DrawBox(DcCairo(dc), area, colors.edge, colors.inside, area.Width() / 2.0);
    DrawFocus(dc, area, state, area.Width() / 2.0);
    if (checked)
        FillRounded(dc, {area.left + 4, area.top + 4, area.right - 4, area.bottom - 4}, colors.sign, area.Width());
}

void DrawArrow(HDC dc, const RECT& area, Direction direction, COLORREF color)
{
    // An open angle, 7 by 4 pixels, with its strokes through pixel centres.
    cairo_t* cr = DcCairo(dc);
    // The division drops a half on purpose: 0 to 20 and 0 to 21 both give 10.5, a pixel's centre.
    double x = (area.left + area.right) / 2 + 0.5, y = (area.top + area.bottom) / 2 + 0.5;
    bool upright = direction == Direction::Up || direction == Direction::Down;
    // How far the tip lies from the middle, with its sign for the direction. Down gives (-3,
    // -1.5), (0, 1.5), (3, -1.5); for left and right the axes change places.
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
    // Unlike in DrawArrow the half is kept, so the tick is centred in areas of odd size too.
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

// The icon keeps its own size; one larger than the area stands out evenly on both sides, as the
// clip follows the icon.
void DrawIcon(HDC dc, const RECT& area, HICON icon, State state)
{
    const SIZE size = GetIconSize(icon);
    const int left = area.left + (area.Width() - size.cx) / 2, top = area.top + (area.Height() - size.cy) / 2;
    cairo_t* cr = DcCairo(dc);
    cairo_save(cr);
    cairo_rectangle(cr, left, top, size.cx, size.cy);
    cairo_clip(cr);
    // The icon is drawn into a group first, so that inverting touches only its own pixels and not
    // the ground, and dimming applies to the finished picture at once. The clip keeps the group
    // small.
    cairo_push_group(cr);
    DrawIconEx(dc, left, top, icon);
    if (PaletteOn(state.ground).is_light)
        InvertLightness(cairo_get_group_target(cr));
    cairo_pop_group_to_source(cr);
    cairo_paint_with_alpha(cr, state.enabled ? 1 : DimmedPicture);
    cairo_restore(cr);
}

void DrawSectionHeader(HDC dc, const RECT& area, std::wstring_view title, State state, std::optional<Direction> arrow)
{
    constexpr int arrow_width = 20;
    const Palette& colors = PaletteOn(state.ground);
    const COLORREF ink = state.enabled ? colors.text : colors.disabled_text;
    // Only a section with an arrow reacts to the mouse, since only that one opens and closes.
    FillArea(dc, area, state.hot && arrow ? colors.hot_ground : colors.header);
    if (arrow)
        DrawArrow(dc, {area.left, area.top, area.left + arrow_width, area.bottom}, *arrow, ink);
    // Font, text colour and background mode are put back by RestoreDC, so the caller's settings
    // survive.
    SaveDC(dc);
    SelectObject(dc, GetBoldFont());
    SetBkMode(dc, TRANSPARENT);
    SetTextColor(dc, ink);
    DrawTextW(dc, title, RECT{area.left + (arrow ? arrow_width : Padding), area.top, area.right - Padding, area.bottom},
              DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS);
    RestoreDC(dc);
}

void DrawRow(HDC dc, const RECT& area, State state, bool selected)
{
    const Palette& colors = PaletteOn(state.ground);
    // The rounded fill leaves the corners free, so the list's ground has to be there first.
    FillArea(dc, area, state.ground);
    if (selected)
        FillRounded(dc, area, state.enabled ? colors.selection : colors.disabled_face);
    else if (state.hot && state.enabled)
        FillRounded(dc, area, colors.hot_ground);
    if (state.focused)
        DrawFrame(dc, area, colors.focus);
    SetBkMode(dc, TRANSPARENT);
    SetTextColor(dc, state.enabled ? colors.text : colors.disabled_text);
}

} // namespace theme

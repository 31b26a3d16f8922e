/*
 * Draws a cutting mat as a picture: grid, rulers, the frame of the cut area and feed arrows.
 * Layout first turns the mat's size into nested rectangles, body inside picture, sheet inside
 * body, grid inside sheet, and keeps them in members. The surface takes its size from them and the
 * drawing steps read them, so Layout has to run before everything else. The steps share one cairo
 * context, where colour, line width and dash stay as the step before left them.
 */
#include "rendering/mat_preview_renderer.h"

#include "document/project/project.h"
#include "imaging/gdi_font.h"

namespace {

constexpr uint32_t Workspace = 0x363636, Body = 0x5A5A5A, White = 0xFFFFFF, Black = 0;
// In pixels at every scale, unlike the margins that Layout computes.
constexpr int TickLength = 6;
constexpr int LargestPicture = 8000; // pixels each way; mats of a hundred feet are drawn smaller

// Negative amounts make the rectangle grow, as DrawMat uses for a rim of one pixel.
CVX_Rect Shrink(const CVX_Rect& area, int x, int y)
{
    return {area.left + x, area.top + y, area.right - x, area.bottom - y};
}

// Only extends the current path; nothing shows until the caller strokes or fills it, so many lines
// can share one stroke.
void AddLine(cairo_t* cairo, Point from, Point to)
{
    cairo_move_to(cairo, from.x, from.y);
    cairo_line_to(cairo, to.x, to.y);
}

void FillTriangle(cairo_t* cairo, Point a, Point b, Point c)
{
    AddLine(cairo, a, b);
    cairo_line_to(cairo, c.x, c.y);
    // Filling closes the open third side by itself and empties the path for the next shape.
    cairo_fill(cairo);
}

} // namespace

// False when the surface can't be made; the members set by Layout have changed by then.
bool CVX_VornMatPreviewRenderer::Render(double mat_width, double mat_height, bool landscape,
                                        const CVX_VornProject& project)
{
    Layout(mat_width, mat_height, landscape);
    if (!context.Create(picture_.Width(), picture_.Height(), SurfaceKind::Picture))
        return false;
    if (no_margins)
        DrawMat(project);
    else
        context.FillAll(White);
    return true;
}

double CVX_VornMatPreviewRenderer::PixelsPerUnit() const
{
    return InternalUnitsFactor * scale;
}

void CVX_VornMatPreviewRenderer::Layout(double mat_width, double mat_height, bool landscape)
{
    // Sizes are cut to whole units and are at least 1, so the division by the larger one below
    // can't be by zero.
    columns_ = std::max(1, static_cast<int>(landscape ? mat_width : mat_height));
    rows_ = std::max(1, static_cast<int>(landscape ? mat_height : mat_width));
    // Has to come before the margins and PixelsPerUnit, which both use scale. It limits the longer
    // side of the grid to LargestPicture, and the margins are added to that. The lowered value
    // stays in the member, so a later, smaller mat starts from it unless scale is set again.
    scale = std::min(scale, LargestPicture / InternalUnitsFactor / std::max(columns_, rows_));
    const auto scaled = [this](int pixels) { return no_margins ? 0 : static_cast<int>(pixels * scale); };
    outer_margin_ = scaled(52);
    inner_margin_ = scaled(8);
    ruler_band_ = scaled(12);
    digit_height_ = scaled(10);
    // Summed from margins already cut to whole pixels, so that shrinking the picture leaves the
    // grid just its own size. At scale 0.5 they are 26, 4 and 6, which makes 72 for both sides
    // together.
    const int around = 2 * (outer_margin_ + inner_margin_ + ruler_band_);
    picture_ = {0, 0, static_cast<int>(columns_ * PixelsPerUnit() + around),
                static_cast<int>(rows_ * PixelsPerUnit() + around)};
    body_ = Shrink(picture_, outer_margin_, outer_margin_);
    sheet_ = Shrink(body_, inner_margin_, inner_margin_);
    grid_ = Shrink(sheet_, ruler_band_, ruler_band_);
}

void CVX_VornMatPreviewRenderer::DrawMat(const CVX_VornProject& project)
{
    context.Save();
    context.FillAll(Workspace);
    context.FillRoundedRect(Shrink(body_, -1, -1), 10, Black);
    context.FillRoundedRect(body_, 10, Body);
    // Two overlapping rectangles form a cross, which leaves a square of the body's colour, as wide
    // as the ruler band, at each corner of the sheet.
    context.FillRoundedRect(Shrink(sheet_, 0, ruler_band_), 8, White);
    context.FillRoundedRect(Shrink(sheet_, ruler_band_, 0), 8, White);
    DrawGrid({double(grid_.left), double(grid_.top)});
    DrawMarginFrame(project);
    DrawTicks();
    // Zero without margins, and also at a scale below 0.1, where 10 * scale is cut to 0.
    if (digit_height_ > 0)
        DrawDigits();
    DrawFeedArrows(project.mat_orientation == MatOrientation::Vertical);
    context.Restore();
}

void CVX_VornMatPreviewRenderer::DrawGrid(Point corner)
{
    cairo_t* cairo = context.Cairo();
    const double unit = PixelsPerUnit();
    const auto vertical = [&](double column) {
        // The half puts a line one pixel wide on the middle of a pixel; on a whole coordinate it
        // would blur over two. With the corner at 72, units of 10.4 and column 3, 103.2 becomes
        // 103.5.
        const double x = std::trunc(corner.x + column * unit) + 0.5;
        AddLine(cairo, {x, corner.y}, {x, corner.y + rows_ * unit});
    };
    const auto horizontal = [&](double row) {
        const double y = std::trunc(corner.y + row * unit) + 0.5;
        AddLine(cairo, {corner.x, y}, {corner.x + columns_ * unit, y});
    };
    cairo_set_line_width(cairo, 1);
    for (int column = 0; column <= columns_; ++column)
        vertical(column);
    for (int row = 0; row <= rows_; ++row)
        horizontal(row);
    context.SetSourceRgb(Body);
    cairo_stroke(cairo);
    // Goes over the grey lines in black, so it has to follow their stroke. With 12 columns the
    // upright lines are at 0, 6 and 12.
    for (int half = 0; half <= 2; ++half) {
        vertical(half * (columns_ / 2));
        horizontal(half * (rows_ / 2));
    }
    context.SetSourceRgb(Black);
    cairo_stroke(cairo);
}

// Around what the cutter reaches
void CVX_VornMatPreviewRenderer::DrawMarginFrame(const CVX_VornProject& project)
{
    Bounds area = project.cut_area;
    // The axes trade places, as columns and rows do in Layout. Layout goes by the landscape
    // parameter but this by the project, so the caller has to pass values that agree.
    if (project.mat_orientation == MatOrientation::Vertical)
        area = {area.top, area.left, area.bottom, area.right};
    const double unit = PixelsPerUnit();
    const Point corner = {std::trunc(grid_.left + area.left * unit), std::trunc(grid_.top + area.top * unit)};
    const Point end = {std::trunc(grid_.left + area.right * unit), std::trunc(grid_.top + area.bottom * unit)};
    const double dash = 2;
    cairo_t* cairo = context.Cairo();
    cairo_set_dash(cairo, &dash, 1, 0);
    context.AddRectangle(corner, end.x - corner.x, end.y - corner.y);
    // Uses the black and the width of 1 that DrawGrid left behind.
    cairo_stroke(cairo);
    // The dash would otherwise carry over to the ticks.
    cairo_set_dash(cairo, nullptr, 0, 0);
}

void CVX_VornMatPreviewRenderer::DrawTicks()
{
    cairo_t* cairo = context.Cairo();
    const double quarter = PixelsPerUnit() / 4;
    const int below = sheet_.bottom - ruler_band_ + 2;
    const int beside = sheet_.right - ruler_band_ + 2;
    // A stroke has one colour and width for its whole path, so the quarter ticks and the whole
    // ones take a pass each. With 2 columns, i runs from 1 to 7 and only 4 is whole; the grid's
    // edges get no tick.
    for (const bool whole : {false, true}) {
        for (int i = 1; i < 4 * columns_; ++i) {
            if ((i % 4 == 0) != whole)
                continue;
            const double x = grid_.left + i * quarter;
            AddLine(cairo, {x, sheet_.top + 1.0}, {x, sheet_.top + 1.0 + TickLength});
            AddLine(cairo, {x, double(below)}, {x, double(below + TickLength)});
        }
        for (int i = 1; i < 4 * rows_; ++i) {
            if ((i % 4 == 0) != whole)
                continue;
            const double y = grid_.top + i * quarter;
            AddLine(cairo, {sheet_.left + 1.0, y}, {sheet_.left + 1.0 + TickLength, y});
            AddLine(cairo, {double(beside), y}, {double(beside + TickLength), y});
        }
        context.SetSourceRgb(whole ? Black : Body);
        cairo_set_line_width(cairo, whole ? 2 : 1);
        cairo_stroke(cairo);
    }
}

void CVX_VornMatPreviewRenderer::DrawDigits()
{
    CVX_GdiFont font;
    font.SetSize(digit_height_);
    context.SelectFont(font);
    context.SetSourceRgb(Black);
    const double unit = PixelsPerUnit();
    for (int i = 1; i <= columns_; ++i) {
        const std::wstring text = std::to_wstring(i);
        // The box is one unit wide and starts half a unit early, so its middle is the grid line.
        // With the grid at 72 and units of 40, number 1 gets 92 to 132, around 112.
        const int left = static_cast<int>(grid_.left + (i - 0.5) * unit);
        const int right = static_cast<int>(left + unit);
        const int bottom = static_cast<int>(sheet_.top - 2 * scale);
        context.DrawText(text, {left, sheet_.top - ruler_band_, right, bottom}, TextAlignment::Center);
        context.DrawText(text, {left, sheet_.bottom, right, body_.bottom - 3}, TextAlignment::Center);
    }
    for (int i = 1; i <= rows_; ++i) {
        const std::wstring text = std::to_wstring(i);
        const int top = static_cast<int>(grid_.top + i * unit - digit_height_ / 2.0);
        const int bottom = top + digit_height_;
        context.DrawText(text, {body_.left, top, static_cast<int>(sheet_.left - scale), bottom}, TextAlignment::Right);
        context.DrawText(text, {sheet_.right + 1, top, body_.right, bottom}, TextAlignment::Left);
    }
}

// Where the mat enters the machine, and the corner of its origin
void CVX_VornMatPreviewRenderer::DrawFeedArrows(bool vertical)
{
    constexpr int Length = 16;
    cairo_t* cairo = context.Cairo();
    const double half = PixelsPerUnit() / 2;
    const double bottom = grid_.bottom;
    context.SetSourceRgb(Black);
    if (vertical) {
        const double middle = (body_.left + body_.right) / 2.0;
        const double base = body_.top + inner_margin_ / 2.0 + 4;
        // The tip lies above the base because y grows downwards. The base is one unit wide and
        // grows with the scale, while Length doesn't.
        FillTriangle(cairo, {middle - half, base}, {middle + half, base}, {middle, base - Length});
        const double left = grid_.left;
        FillTriangle(cairo, {left, bottom}, {left + half, bottom}, {left, bottom - half});
    } else {
        const double middle = (body_.top + body_.bottom) / 2.0;
        const double base = body_.left + inner_margin_ / 2.0 + 8;
        FillTriangle(cairo, {base, middle - half}, {base, middle + half}, {base - Length, middle});
        const double right = grid_.right;
        FillTriangle(cairo, {right, bottom}, {right - half, bottom}, {right, bottom - half});
    }
}

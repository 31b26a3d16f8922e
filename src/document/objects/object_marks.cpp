// The marks by which nodes and gradients are edited. They have the same size at every zoom.
#include "document/objects/drawing.h"
#include "document/objects/object_extras.h"
#include "document/style/gradient.h"
#include "imaging/graphics_context.h"

#include <algorithm>
#include <numbers>
#include <tuple>
#include <utility>
#include <vector>

namespace {

void AddSquare(cairo_t* cairo, Point center, double side)
{
    cairo_rectangle(cairo, center.x - side / 2, center.y - side / 2, side, side);
}

// Nobody sees those outside, nor more than one on a pixel. Where many overlap, cairo takes long for all at once.
void FillSquares(cairo_t* cairo, std::vector<Point> centers, double side)
{
    constexpr int batch = 20;
    const double pixel = GetPixelSize(cairo);
    Bounds seen;
    cairo_clip_extents(cairo, &seen.left, &seen.top, &seen.right, &seen.bottom);
    std::erase_if(centers, [&](Point center) { return !Grown(seen, side).Contains(center); });
    const auto get_pixel = [&](Point center) {
        return std::pair(std::floor(center.x / pixel), std::floor(center.y / pixel));
    };
    std::ranges::sort(centers, {}, [&](Point center) { return std::tuple(get_pixel(center), center.x, center.y); });
    const auto repeated = std::ranges::unique(centers, {}, get_pixel);
    centers.erase(repeated.begin(), repeated.end());
    int count = 0;
    for (const Point center : centers) {
        AddSquare(cairo, center, side);
        if (++count % batch == 0)
            cairo_fill(cairo);
    }
    cairo_fill(cairo);
}

// In a closed contour, the first node and the last are the same one for the user.
bool IsSelectedNode(const CVX_VornSubpath& subpath, const CVX_VornPathPoint& point)
{
    const CVX_VornPathPoint* first = subpath.FirstPoint();
    const CVX_VornPathPoint* last = subpath.LastPoint();
    return point.selected ||
           (subpath.closed && (&point == first || &point == last) && (first->selected || last->selected));
}

Bounds GetBoundsWithHandles(const CVX_VornPathPoint& point)
{
    Bounds bounds = Bounds::Of(point.Position());
    for (const CVX_VornPathPoint* neighbor : {point.Prev(), point.Next()}) {
        if (neighbor && neighbor->IsControl())
            bounds.Include(neighbor->Position());
    }
    return bounds;
}

void DrawAxis(cairo_t* cairo, const CVX_VornGradient& gradient)
{
    const Point start = gradient.displayed.start;
    const Point end = gradient.kind == GradientKind::Radial ? gradient.displayed.end_radius : gradient.displayed.end;
    const double pixel = GetPixelSize(cairo);
    const double dash = 4 * pixel;
    cairo_move_to(cairo, start.x, start.y);
    cairo_line_to(cairo, end.x, end.y);
    cairo_set_line_width(cairo, pixel);
    cairo_set_dash(cairo, nullptr, 0, 0);
    cairo_set_source_rgb(cairo, 1, 1, 1); // between the dashes, to be seen on every color
    cairo_stroke_preserve(cairo);
    cairo_set_dash(cairo, &dash, 1, 0);
    cairo_set_source_rgb(cairo, 0, 0, 0);
    cairo_stroke(cairo);
}

} // namespace

void CVX_VornObject::DrawMarks(CVX_GraphicsContext& context, DrawFlags flags, const CVX_VornColor* color)
{
    cairo_t* cairo = context.Cairo();
    if (flags & DrawGradientAxis && fill_type_ == FillType::Gradient && IsSelected() && EditGradient())
        DrawAxis(cairo, *EditGradient());
    if (!(flags & (DrawNodeMarks | DrawSmallNodeMarks)) || !HasEditableNodes())
        return;

    ClearPointMarks();
    const double side = (flags & DrawSmallNodeMarks ? 4 : 6) * GetPixelSize(cairo);
    std::vector<Point> nodes, selected_nodes;
    std::vector<CVX_VornPathPoint*> selected;
    for (const auto& subpath : GetOutlinePath().Subpaths()) {
        for (CVX_VornPathPoint* point : subpath->Points()) {
            if (point->IsControl())
                continue;
            nodes.push_back(point->Position());
            if (!IsSelectedNode(*subpath, *point))
                continue;
            selected.push_back(point);
            selected_nodes.push_back(point->Position());
        }
    }
    context.SetSourceColor(color ? *color : GetLayerColor());
    cairo_set_fill_rule(cairo, CAIRO_FILL_RULE_WINDING); // where squares overlap
    FillSquares(cairo, std::move(nodes), side);

    if (flags & DrawNodeMarks) {
        const Bounds seen = GetViewBounds(cairo, 0);
        for (CVX_VornPathPoint* point : selected) {
            if (GetBoundsWithHandles(*point).Overlaps(seen))
                DrawNodeHandles(context, *point);
        }
    }
    cairo_set_source_rgb(cairo, 1, 1, 1);
    FillSquares(cairo, std::move(selected_nodes), side / 2);
}

void CVX_VornObject::DrawHandles(const CVX_VornPathPoint& point, CVX_GraphicsContext& context,
                                 const CVX_VornColor& color, DrawFlags option) const
{
    cairo_t* cairo = context.Cairo();
    const double pixel = GetPixelSize(cairo);
    const bool is_small = option.Has(DrawSmallNodeMarks);
    context.Save();
    cairo_new_path(cairo);
    if (point.IsControl())
        cairo_arc(cairo, point.x, point.y, (is_small ? 2 : 5) * pixel, 0, 2 * std::numbers::pi);
    else
        AddSquare(cairo, point.Position(), (is_small ? 4 : 8) * pixel);
    context.SetSourceColor(color);
    cairo_fill_preserve(cairo);
    cairo_set_source_rgb(cairo, 0, 0, 0);
    cairo_set_dash(cairo, nullptr, 0, 0);
    cairo_set_line_width(cairo, pixel);
    cairo_stroke(cairo);
    context.Restore();
}

void CVX_VornObject::DrawNodeHandles(CVX_GraphicsContext& context, CVX_VornPathPoint& point) const
{
    cairo_t* cairo = context.Cairo();
    for (CVX_VornPathPoint* neighbor : {point.Prev(), point.Next()}) {
        if (!neighbor || !neighbor->IsControl() || !neighbor->handleVisible)
            continue;
        context.Save();
        cairo_new_path(cairo);
        context.MoveTo(point.Position());
        context.LineTo(neighbor->Position());
        context.SetSourceColor(GetLayerColor());
        cairo_set_line_width(cairo, GetPixelSize(cairo));
        cairo_stroke(cairo);
        context.Restore();
        DrawHandles(*neighbor, context, GetLayerColor(), DrawSmallNodeMarks);
        neighbor->handleShown = true;
    }
}

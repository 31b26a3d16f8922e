#include "ui/canvas/kept_picture.h"

#include <cmath>
#include <cstring>
#include <tuple>

void KeptPicture::SetSize(SIZE size)
{
    const auto describe = [&] {
        return std::tuple(!context.Surface(), context.Width(), context.Height(), context.Fineness());
    };
    const auto before = describe();
    context.Create(size.cx, size.cy, SurfaceKind::Window);
    if (describe() != before)
        InvalidateAll();
}

void KeptPicture::Invalidate(const CVX_Rect& area)
{
    const cairo_rectangle_int_t rectangle = {area.left, area.top, area.Width(), area.Height()};
    if (!area.IsEmpty())
        cairo_region_union_rectangle(stale_, &rectangle);
}

bool KeptPicture::IsAllStale() const
{
    const cairo_rectangle_int_t whole = {0, 0, context.Width(), context.Height()};
    return cairo_region_contains_rectangle(stale_, &whole) == CAIRO_REGION_OVERLAP_IN;
}

void KeptPicture::Validate()
{
    cairo_region_destroy(stale_);
    stale_ = cairo_region_create();
}

void KeptPicture::Shift(POINT by)
{
    cairo_surface_t* surface = context.Surface();
    const int width = context.Width(), height = context.Height();
    const double dx = by.x * context.Fineness(), dy = by.y * context.Fineness();
    if (!surface || std::abs(by.x) >= width || std::abs(by.y) >= height || dx != std::round(dx) || dy != std::round(dy))
        return InvalidateAll();

    cairo_surface_flush(surface);
    const int right = static_cast<int>(dx), down = static_cast<int>(dy);
    const int rows = cairo_image_surface_get_height(surface) - std::abs(down);
    const size_t bytes = 4 * static_cast<size_t>(cairo_image_surface_get_width(surface) - std::abs(right));
    const ptrdiff_t stride = cairo_image_surface_get_stride(surface);
    const auto pixel = [&](int x, int y) { return cairo_image_surface_get_data(surface) + y * stride + 4 * x; };
    for (int i = 0; i < rows; ++i) {
        const int from = down > 0 ? rows - 1 - i : i - down;
        std::memmove(pixel(std::max(right, 0), from + down), pixel(std::max(-right, 0), from), bytes);
    }
    cairo_surface_mark_dirty(surface);

    const cairo_rectangle_int_t whole = {0, 0, width, height};
    cairo_region_translate(stale_, by.x, by.y);
    cairo_region_intersect_rectangle(stale_, &whole);
    Invalidate(by.x > 0 ? CVX_Rect{0, 0, by.x, height} : CVX_Rect{width + by.x, 0, width, height});
    Invalidate(by.y > 0 ? CVX_Rect{0, 0, width, by.y} : CVX_Rect{0, height + by.y, width, height});
}

void KeptPicture::DrawClipped(int first_rectangle, int end_rectangle, const Drawing& draw)
{
    cairo_t* cairo = context.Cairo();
    context.Save();
    cairo_new_path(cairo);
    for (int i = first_rectangle; i < end_rectangle; ++i) {
        cairo_rectangle_int_t part;
        cairo_region_get_rectangle(stale_, i, &part);
        cairo_rectangle(cairo, part.x, part.y, part.width, part.height);
    }
    cairo_set_antialias(cairo, CAIRO_ANTIALIAS_NONE); // no seams on screens with a broken scale
    cairo_clip(cairo);
    // Never CAIRO_ANTIALIAS_FAST: with it cairo 1.16 writes past a buffer when no two neighbors in a row are alike.
    cairo_set_antialias(cairo, CAIRO_ANTIALIAS_DEFAULT);
    cairo_set_tolerance(cairo, 0.3);
    cairo_set_line_width(cairo, 1);
    draw(context);
    context.Restore();

    if (cairo_status(cairo) != CAIRO_STATUS_SUCCESS)
        context.Release(); // cairo would never draw on it again; the next SetSize makes a new one
}

void KeptPicture::Update(const Drawing& draw)
{
    if (const int count = cairo_region_num_rectangles(stale_))
        DrawClipped(0, count, draw);
    Validate();
}

void KeptPicture::UpdateInStrips(const Drawing& draw)
{
    constexpr int MostStrips = 6; // each walks through all objects
    const int count = cairo_region_num_rectangles(stale_);
    if (count > MostStrips)
        return Update(draw);
    for (int i = 0; i < count; ++i)
        DrawClipped(i, i + 1, draw);
    Validate();
}

void KeptPicture::CopyTo(CVX_GraphicsContext& target) const
{
    if (!context.Surface())
        return;
    cairo_t* cairo = target.Cairo();
    cairo_save(cairo);
    cairo_identity_matrix(cairo);
    cairo_set_operator(cairo, CAIRO_OPERATOR_SOURCE);
    cairo_set_source_surface(cairo, context.Surface(), 0, 0);
    cairo_paint(cairo);
    cairo_restore(cairo);
}

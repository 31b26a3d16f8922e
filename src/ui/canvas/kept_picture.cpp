/*
 * Keeps a cairo picture together with the regions of it that are out of date, awaited from
 * elsewhere, or blank. Invalidate adds to the first; the update methods draw through a clip and
 * then have MarkDrawn take the area out of all three. Shift moves the pixels and the regions
 * together, so that only the strips that come in need drawing. SetSize must have made a surface
 * before anything is drawn. The regions are in the units of the window, while the pixels may be
 * finer.
 */
#include "ui/canvas/kept_picture.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <tuple>

namespace {

std::vector<CVX_Rect> GetRectangles(const cairo_region_t* region)
{
    std::vector<CVX_Rect> rectangles(cairo_region_num_rectangles(region));
    for (size_t i = 0; i < rectangles.size(); ++i) {
        cairo_rectangle_int_t part;
        cairo_region_get_rectangle(region, static_cast<int>(i), &part);
        rectangles[i] = {part.x, part.y, part.x + part.width, part.y + part.height};
    }
    return rectangles;
}

// Of neighbors in the list, the two whose box has the least around them
void JoinClosest(std::vector<CVX_Rect>& boxes)
{
    const auto join = [](const CVX_Rect& a, const CVX_Rect& b) {
        return CVX_Rect{std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right),
                        std::max(a.bottom, b.bottom)};
    };
    const auto area = [](const CVX_Rect& box) { return static_cast<int64_t>(box.Width()) * box.Height(); };
    size_t best = 0;
    int64_t least = INT64_MAX;
    for (size_t i = 0; i + 1 < boxes.size(); ++i) {
        // The area that the common box adds. Two boxes of 10 by 10 side by side add nothing; with
        // a gap of 10 between them they add 300 - 200 = 100. It is negative when boxes overlap, as
        // they may after earlier joins.
        const int64_t around = area(join(boxes[i], boxes[i + 1])) - area(boxes[i]) - area(boxes[i + 1]);
        if (around < least) {
            least = around;
            best = i;
        }
    }
    // Needs at least two boxes, which the limit in GetBoxesToDraw ensures.
    boxes[best] = join(boxes[best], boxes[best + 1]);
    boxes.erase(boxes.begin() + static_cast<ptrdiff_t>(best) + 1);
}

} // namespace

KeptPicture::~KeptPicture()
{
    for (cairo_region_t* region : {stale_, blank_, coming_})
        cairo_region_destroy(region);
}

void KeptPicture::SetSize(SIZE size)
{
    const auto describe = [&] {
        // Whether there is a surface counts too: one that was released after an error is replaced
        // at the same size, and the new one has to be drawn in full.
        return std::tuple(!context.Surface(), context.Width(), context.Height(), context.Fineness());
    };
    const auto before = describe();
    context.Create(size.cx, size.cy, SurfaceKind::Window);
    if (describe() != before)
        Forget();
}

void KeptPicture::Invalidate(const CVX_Rect& area)
{
    const cairo_rectangle_int_t rectangle = ToRectangle(area);
    if (area.IsEmpty())
        return;
    cairo_region_union_rectangle(stale_, &rectangle);
}

bool KeptPicture::IsUpToDate() const
{
    return context.Surface() && cairo_region_is_empty(stale_) && cairo_region_is_empty(coming_);
}

void KeptPicture::Forget()
{
    const cairo_rectangle_int_t whole = {0, 0, context.Width(), context.Height()};
    // Results still under way belong to the old picture and must not be painted into this one.
    EndDrawingApart();
    InvalidateAll();
    cairo_region_union_rectangle(blank_, &whole);
}

std::vector<CVX_Rect> KeptPicture::GetBoxesToDraw() const
{
    constexpr size_t most = 6; // each walks through all objects
    std::vector<CVX_Rect> boxes = GetRectangles(stale_);
    while (boxes.size() > most)
        JoinClosest(boxes);
    return boxes;
}

void KeptPicture::MarkDrawn(const cairo_region_t* area)
{
    for (cairo_region_t* region : {stale_, blank_, coming_})
        cairo_region_subtract(region, area);
    // Once nothing is awaited any more, for instance because it was all drawn here meanwhile, the
    // other processes have no more use.
    if (cairo_region_is_empty(coming_))
        EndDrawingApart();
}

void KeptPicture::Shift(POINT by)
{
    cairo_surface_t* surface = context.Surface();
    const int width = context.Width(), height = context.Height();
    const double dx = by.x * context.Fineness(), dy = by.y * context.Fineness();
    // Pixels can only move by whole steps. At a fineness of 1.5 a shift by 2 is 3 pixels, but a
    // shift by 1 would be 1.5, so everything is drawn anew.
    if (!surface || std::abs(by.x) >= width || std::abs(by.y) >= height || dx != std::round(dx) || dy != std::round(dy))
        return Forget();

    // cairo must finish its own drawing before the bytes are touched, and must be told afterwards
    // that they have changed.
    cairo_surface_flush(surface);
    const int right = static_cast<int>(dx), down = static_cast<int>(dy);
    const int rows = cairo_image_surface_get_height(surface) - std::abs(down);
    const size_t bytes = 4 * static_cast<size_t>(cairo_image_surface_get_width(surface) - std::abs(right));
    const ptrdiff_t stride = cairo_image_surface_get_stride(surface);
    const auto pixel = [&](int x, int y) { return cairo_image_surface_get_data(surface) + y * stride + 4 * x; };
    for (int i = 0; i < rows; ++i) {
        // Rows are taken in the order that reads each one before it is overwritten: moving down by
        // 2 in 10 rows starts with row 7 to 9, moving up by 2 starts with row 2 to 0. Within a row
        // memmove copes with the overlap.
        const int from = down > 0 ? rows - 1 - i : i - down;
        std::memmove(pixel(std::max(right, 0), from + down), pixel(std::max(-right, 0), from), bytes);
    }
    cairo_surface_mark_dirty(surface);

    const cairo_rectangle_int_t whole = {0, 0, width, height};
    for (cairo_region_t* region : {stale_, blank_, coming_}) {
        cairo_region_translate(region, by.x, by.y);
        cairo_region_intersect_rectangle(region, &whole);
    }
    // Adds up the shifts since the processes started, as their results still lie where they lay
    // then.
    moved_ = {moved_.x + by.x, moved_.y + by.y};
    // At a width of 800, a shift by -30 leaves the strip from 770 to 800. A shift of 0 gives an
    // empty strip, which adds nothing.
    for (const CVX_Rect& strip : {by.x > 0 ? CVX_Rect{0, 0, by.x, height} : CVX_Rect{width + by.x, 0, width, height},
                                  by.y > 0 ? CVX_Rect{0, 0, width, by.y} : CVX_Rect{0, height + by.y, width, height}}) {
        const cairo_rectangle_int_t rectangle = ToRectangle(strip);
        Invalidate(strip);
        cairo_region_union_rectangle(blank_, &rectangle);
    }
}

// ---- Drawing here ----

void KeptPicture::DrawClipped(const cairo_region_t* area, const Drawing& draw)
{
    cairo_t* cairo = context.Cairo();
    context.Save();
    cairo_new_path(cairo);
    for (const CVX_Rect& part : GetRectangles(area))
        cairo_rectangle(cairo, part.left, part.top, part.Width(), part.Height());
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
    if (cairo_region_is_empty(stale_))
        return;
    // A copy, because MarkDrawn subtracts from stale_ first: given stale_ itself, it would have an
    // empty area left to take out of the other two.
    cairo_region_t* parts = cairo_region_copy(stale_);
    DrawClipped(parts, draw);
    MarkDrawn(parts);
    cairo_region_destroy(parts);
}

void KeptPicture::UpdateInBoxes(const Drawing& draw)
{
    // The boxes are a list of their own, so marking parts as drawn doesn't disturb the loop. A box
    // may cover parts that were up to date; they are drawn again.
    for (const CVX_Rect& box : GetBoxesToDraw()) {
        const cairo_rectangle_int_t rectangle = ToRectangle(box);
        cairo_region_t* part = cairo_region_create_rectangle(&rectangle);
        DrawClipped(part, draw);
        MarkDrawn(part);
        cairo_region_destroy(part);
    }
}

void KeptPicture::FillBlank(const Drawing& draw)
{
    if (!cairo_region_is_empty(blank_))
        DrawClipped(blank_, draw);
    cairo_region_subtract(blank_, blank_);
}

void KeptPicture::CopyTo(CVX_GraphicsContext& target) const
{
    if (!context.Surface())
        return;
    cairo_t* cairo = target.Cairo();
    cairo_save(cairo);
    // The picture goes to the target's origin whatever transformation is set there, and replaces
    // what was there instead of blending with it.
    cairo_identity_matrix(cairo);
    cairo_set_operator(cairo, CAIRO_OPERATOR_SOURCE);
    cairo_set_source_surface(cairo, context.Surface(), 0, 0);
    cairo_paint(cairo);
    cairo_restore(cairo);
}

// Drawing that takes long, in other processes.
#include "platform/system/system.h"
#include "ui/canvas/kept_picture.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

bool KeptPicture::DrawApart(const Drawing& draw)
{
    const int bands = std::clamp<int>(GetProcessorCount(), 8, Apart::MostSteps); // each walks through all objects
    // Gives what was still awaited back to stale_ and empties coming_, so the swap hands over
    // everything and leaves stale_ free for what is invalidated from now on.
    EndDrawingApart();
    std::swap(coming_, stale_);
    cairo_rectangle_int_t box;
    cairo_region_get_extents(coming_, &box);
    // Neighbors share an edge, so no row is lost or drawn twice: a height of 50 from 100 in 8
    // bands gives 100, 106, 112, 118, 125 and so on to 150.
    const auto edge = [&](int band) { return box.y + box.height * band / bands; };
    for (int i = 0; i < bands; ++i)
        bands_.push_back({0, edge(i), context.Width(), edge(i + 1)});

    cairo_surface_t* surface = context.Surface();
    // Room for a whole picture; each band writes its rows at the place they have in it.
    const size_t bytes = static_cast<size_t>(context.GetStride()) * cairo_image_surface_get_height(surface);
    const auto draw_band = [&](size_t i, std::byte* pixels) {
        cairo_rectangle_int_t rectangle = ToRectangle(bands_[i]);
        cairo_region_t* part = cairo_region_copy(coming_);
        cairo_region_intersect_rectangle(part, &rectangle);
        cairo_region_get_extents(part, &rectangle);
        cairo_region_union_rectangle(part, &rectangle); // see UpdateInBoxes
        DrawClipped(part, draw);
        cairo_region_destroy(part);
        CopyRows(bands_[i], pixels);
    };
    start_ = Clock::now();
    // After a failure this returns false once without starting anything, so that the caller draws
    // by itself; the call after that tries again.
    if (!std::exchange(has_failed_, false) && parts_.Start(bands_.size(), bytes, draw_band))
        return true;
    EndDrawingApart();
    return false;
}

void KeptPicture::CopyRows(const CVX_Rect& band, std::byte* pixels) const
{
    cairo_surface_t* surface = context.Surface();
    // DrawClipped releases the surface when cairo has failed.
    if (!surface)
        return;
    cairo_surface_flush(surface);
    // A row belongs to the band that holds its center. At a fineness of 1.5, edge 1 gives row 1
    // and edge 2 gives row 3; bands that share an edge round it alike and never write the same
    // row.
    const auto row = [&](int y) { return static_cast<size_t>(std::ceil(y * context.Fineness() - 0.5)); };
    const size_t begin = row(band.top) * context.GetStride();
    const size_t end =
        std::min<size_t>(row(band.bottom), cairo_image_surface_get_height(surface)) * context.GetStride();
    std::memcpy(pixels + begin, cairo_image_surface_get_data(surface) + begin, end - begin);
}

CVX_Rect KeptPicture::TakeDrawn()
{
    constexpr std::chrono::milliseconds hardly_noticed{300}; // what is ready by then comes all at once
    // Asked before the bands are looked at: a band that finishes in between would otherwise be
    // missed and taken for a failure.
    const bool has_ended = parts_.HasStarted() && parts_.HasEnded();
    if (!parts_.HasStarted() || !context.Surface() || (!has_ended && Clock::now() < start_ + hardly_noticed))
        return {}; // a picture that has failed begins anew with the next SetSize
    cairo_region_t* drawn = cairo_region_create();
    for (size_t i = 0; i < bands_.size(); ++i) {
        if (bands_[i].IsEmpty() || !parts_.IsDone(i))
            continue;
        // Emptying the band makes sure that it is taken only once.
        const cairo_rectangle_int_t rectangle = ToRectangle(std::exchange(bands_[i], {}));
        cairo_region_union_rectangle(drawn, &rectangle);
    }
    cairo_region_translate(drawn, moved_.x, moved_.y);
    // Leaves out what was drawn here meanwhile or was shifted out of the picture.
    cairo_region_intersect(drawn, coming_);
    PaintDrawn(drawn);
    // stale_ isn't touched: what was invalidated since the start shows an older state here and
    // still has to be drawn.
    cairo_region_subtract(coming_, drawn);
    cairo_region_subtract(blank_, drawn);
    cairo_rectangle_int_t box;
    cairo_region_get_extents(drawn, &box);
    cairo_region_destroy(drawn);
    if (has_ended) {
        // All processes have ended, so whatever is still awaited will not come.
        has_failed_ = !cairo_region_is_empty(coming_);
        EndDrawingApart();
    }
    return {box.x, box.y, box.x + box.width, box.y + box.height};
}

void KeptPicture::PaintDrawn(const cairo_region_t* area)
{
    cairo_surface_t* own = context.Surface();
    // This surface uses the results in place, without a copy, so it has to be gone before
    // EndDrawingApart cancels the parts.
    cairo_surface_t* pixels = cairo_image_surface_create_for_data(
        reinterpret_cast<unsigned char*>(parts_.Results()), cairo_image_surface_get_format(own),
        cairo_image_surface_get_width(own), cairo_image_surface_get_height(own), context.GetStride());
    cairo_surface_set_device_scale(pixels, context.Fineness(), context.Fineness());
    DrawClipped(area, [&](CVX_GraphicsContext&) {
        cairo_set_operator(context.Cairo(), CAIRO_OPERATOR_SOURCE);
        cairo_set_source_surface(context.Cairo(), pixels, moved_.x, moved_.y);
        cairo_paint(context.Cairo());
    });
    cairo_surface_destroy(pixels);
}

void KeptPicture::EndDrawingApart()
{
    parts_.Cancel();
    bands_.clear();
    moved_ = {};
    // What never came has to be drawn after all; subtracting the region from itself then empties
    // it.
    cairo_region_union(stale_, coming_);
    cairo_region_subtract(coming_, coming_);
}

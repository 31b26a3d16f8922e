#include "document/pictures/picture_surfaces.h"

#include "imaging/codecs/reducing.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int MaximumHalvings = 14;

int HalvingsFor(double scale)
{
    if (!(scale > 0))
        return MaximumHalvings;
    return std::clamp(static_cast<int>(std::floor(-std::log2(scale))), 0, MaximumHalvings);
}

} // namespace

const CVX_GraphicsContext* PictureSurfaces::Find(double scale)
{
    const int halvings = std::max(HalvingsFor(scale), finest_);
    const auto next = by_halvings_.upper_bound(halvings);
    if (next == by_halvings_.begin())
        return nullptr;
    const auto& [held, source] = *std::prev(next);
    if (held == halvings)
        return source.get();

    auto reduced = std::make_unique<CVX_GraphicsContext>();
    const int factor = 1 << (halvings - held);
    if (!reduced->Create(source->Width() / factor, source->Height() / factor, SurfaceKind::Picture))
        return source.get();
    cairo_t* cairo = reduced->Cairo();
    cairo_save(cairo); // or it would hold the source, which may be huge
    cairo_scale(cairo, double(reduced->Width()) / source->Width(), double(reduced->Height()) / source->Height());
    cairo_set_source_surface(cairo, source->Surface(), 0, 0);
    cairo_pattern_set_extend(cairo_get_source(cairo), CAIRO_EXTEND_PAD); // the edges stay opaque
    cairo_paint(cairo);
    cairo_restore(cairo);
    return (by_halvings_[halvings] = std::move(reduced)).get();
}

bool PictureSurfaces::IsEnoughFor(double scale) const
{
    const int halvings = std::max(HalvingsFor(scale), finest_);
    return by_halvings_.upper_bound(halvings) != by_halvings_.begin() ||
           (!kept_.IsEmpty() && kept_halvings_ <= HalvingsFor(scale)) || !can_load;
}

void PictureSurfaces::Keep(CVX_Image picture, int full_width)
{
    constexpr int enough = 2048; // on the longer side, unless somebody looks closer
    full_width = std::max(full_width, picture.width);
    ReducePicture(picture, CountHalvings(picture.width, picture.height, enough));
    kept_halvings_ = 0;
    while (full_width >> kept_halvings_ > picture.width)
        ++kept_halvings_;
    kept_ = std::move(picture);
}

const CVX_GraphicsContext* PictureSurfaces::AddKept(double scale)
{
    CVX_Image picture = std::exchange(kept_, {});
    return picture.IsEmpty() || kept_halvings_ > HalvingsFor(scale) ? nullptr
                                                                    : Add(std::move(picture), scale, kept_halvings_);
}

void PictureSurfaces::TakeFrom(PictureSurfaces& others)
{
    by_halvings_.merge(others.by_halvings_);
    finest_ = others.finest_;
    can_load = others.can_load;
}

const CVX_GraphicsContext* PictureSurfaces::Add(CVX_Image picture, double scale, int halvings)
{
    constexpr int small = 64;
    if (const int width = picture.width; HalvingsFor(scale) > halvings) {
        const int too_fine = std::min(HalvingsFor(scale) - halvings, CountHalvings(width, picture.height, small));
        ReducePicture(picture, too_fine);
        halvings += picture.width < width ? too_fine : 0;
    }
    auto whole = std::make_unique<CVX_GraphicsContext>();
    finest_ = halvings > HalvingsFor(scale) ? halvings : 0;
    while (!whole->Create(picture.width, picture.height, SurfaceKind::Picture)) {
        finest_ = ++halvings;
        if (halvings > MaximumHalvings)
            return nullptr;
        picture.Resize(std::max(1, picture.width / 2), std::max(1, picture.height / 2), false);
    }
    whole->DrawImage(picture, 0, 0);
    by_halvings_[halvings] = std::move(whole);
    const CVX_GraphicsContext* wanted = Find(scale);
    if (wanted != by_halvings_[halvings].get())
        by_halvings_.erase(halvings);
    return wanted;
}

#include "operations/effects/image_effects.h"

#include "document/pictures/image_object.h"
#include "document/project/selection.h"
#include "platform/system/cancel.h"

void CVX_VornImageFx::Collect(CVX_VornObject& object)
{
    for (const ObjectPtr& child : object.Children())
        Collect(*child);
    auto* picture = dynamic_cast<CVX_VornObjectImage*>(&object);
    if (!picture)
        return;
    if (entries_.empty())
        box_ = object.GetBounds();
    box_.Include(object.GetBounds());
    entries_.push_back({picture, {}, {}, nullptr});
}

void CVX_VornImageFx::Prepare(const CVX_VornSelection& selection)
{
    entries_.clear();
    for (CVX_VornObject* object : selection.Objects())
        Collect(*object);
}

// The filters see only the colors: some of them would clear a fourth byte.
bool CVX_VornImageFx::Filter(Entry& entry) const
{
    if (entry.original.IsEmpty() && !entry.object->LoadImage(entry.original))
        return false;
    const CVX_Image& original = entry.original;
    CVX_Image colors, filtered;
    if (!colors.Allocate(original.width, original.height, 24) ||
        !filtered.Allocate(original.width, original.height, 24))
        return false;
    const size_t count = size_t(original.width) * original.height;
    const int step = original.BytesPerPixel();
    for (size_t i = 0; i < count * 3; ++i)
        colors.pixels.data()[i] = original.pixels.data()[i / 3 * step + (step > 1 ? i % 3 : 0)];
    if (!FilterImage(colors, filtered))
        return false;

    filtered.dpiX = original.dpiX;
    filtered.dpiY = original.dpiY;
    entry.filtered = step == 4 ? original : filtered;
    for (size_t i = 0; step == 4 && i < count; ++i)
        std::copy_n(filtered.pixels.data() + 3 * i, 3, entry.filtered.pixels.data() + 4 * i);
    return true;
}

void CVX_VornImageFx::Apply()
{
    for (Entry& entry : entries_) {
        entry.preview.reset();
        if (IsCancelled())
            continue;
        auto preview = std::make_unique<CVX_VornObjectImage>();
        if (!Filter(entry) || !preview->SetPicture(entry.filtered, TakePictureSize))
            continue;
        preview->Scale(entry.object->width / entry.filtered.width, entry.object->height / entry.filtered.height,
                       StoreMatrix);
        preview->TransformGeometry(entry.object->GetPictureMatrix(), StoreMatrix);
        preview->PrepareForCanvas();
        entry.preview = std::move(preview);
    }
}

ObjectLinks CVX_VornImageFx::GetPreviews() const
{
    ObjectLinks previews;
    for (const Entry& entry : entries_) {
        if (entry.preview)
            previews.push_back(entry.preview.get());
    }
    return previews;
}

bool CVX_VornImageFx::CommitToDocument()
{
    bool all = true;
    for (const Entry& entry : entries_) {
        if (!entry.preview)
            continue;
        all &= entry.object->SetPicture(entry.filtered, WriteSideFiles);
        entry.object->MarkModified();
    }
    return all;
}

// The filters

static void SetDithering(CVX_ImageFilterDitherBase& filter, const CVX_VornImageFxDitherBaseSettings& settings)
{
    filter.SetMode(settings.dither);
    filter.SetPatternSize(settings.matrix);
    filter.SetPatternType(settings.pattern);
}

bool CVX_VornImageFxBlackWhite::FilterImage(const CVX_Image& source, CVX_Image& target) const
{
    CVX_ImageFilterBlackWhite filter;
    filter.SetThreshold(settings.threshold);
    SetDithering(filter, settings);
    return filter.ApplyTo(source, target);
}

bool CVX_VornImageFxGrayscale::FilterImage(const CVX_Image& source, CVX_Image& target) const
{
    CVX_ImageFilterGrayscale filter;
    filter.method = settings.method;
    filter.levels = settings.threshold;
    SetDithering(filter, settings);
    return filter.ApplyTo(source, target);
}

bool CVX_VornImageFxBrightness::FilterImage(const CVX_Image& source, CVX_Image& target) const
{
    CVX_ImageFilterBrightness filter;
    filter.SetBrightness(settings.brightness);
    filter.contrast = settings.contrast;
    return filter.ApplyTo(source, target);
}

bool CVX_VornImageFxHalftone::FilterImage(const CVX_Image& source, CVX_Image& target) const
{
    CVX_ImageFilterHalftone filter;
    filter.mode = settings.kind;
    filter.kernel = settings.kernel;
    filter.pattern_size = settings.matrix;
    filter.pattern_type = settings.pattern;
    return filter.ApplyTo(source, target);
}

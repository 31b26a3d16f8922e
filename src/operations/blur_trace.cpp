#include "operations/blur_trace.h"

#include "document/objects/group.h"
#include "foundation/file_path.h"
#include "imaging/filters/neighborhood_filters.h"
#include "imaging/graphics_context.h"
#include "imaging/image.h"
#include "operations/tracing/tracer.h"

// One pixel is one internal unit.
static std::unique_ptr<CVX_Image> RenderBlurred(const ObjectLinks& objects, Point origin, Point size)
{
    constexpr double MostPixels = 100e6;
    CVX_GraphicsContext context;
    if (!(size.x * size.y <= MostPixels) || !context.Create(int(size.x), int(size.y), SurfaceKind::Picture))
        return nullptr;
    context.FillAll(0xFFFFFF);
    cairo_translate(context.Cairo(), -origin.x, -origin.y);
    const CVX_VornColor black = CVX_VornColor::FromColorRef(0);
    for (CVX_VornObject* object : objects)
        object->Draw(context, DrawStrokes | DrawFills | FillWithColor | StrokeWithColor, &black, &black);
    std::unique_ptr<CVX_Image> picture = context.CreateImage();
    return picture && CVX_ImageFilterGaussianBlur().Apply(*picture) ? std::move(picture) : nullptr;
}

ObjectPtr CVX_VornObjectUtilsBlurTrace::Trace() const
{
    constexpr double Margin = 50;
    const Bounds bounds = GetObjectsBoundsRect(Sources()).value_or(Bounds());
    const Point origin = {std::trunc(bounds.left - Margin), std::trunc(bounds.top - Margin)};
    const auto picture = RenderBlurred(Leaves(), origin, {bounds.Width() + 2 * Margin, bounds.Height() + 2 * Margin});
    if (!picture)
        return nullptr;

    std::vector<uint8_t> mask(size_t(picture->width) * picture->height);
    for (size_t i = 0; i < mask.size(); ++i)
        mask[i] = picture->pixels.data()[i * picture->BytesPerPixel()] <= 128 ? 0 : 255;
    CVX_TraceParams params;
    params.alphaMax = 1.334; // nothing blurred has corners
    params.SetCrop(0, 0, picture->width, picture->height);
    CVX_TraceBitmap4 tracer;
    if (tracer.TracePixels(mask.data(), picture->width, picture->height, 8, picture->width, {}, params) != Traced ||
        !tracer.result || tracer.result->IsEmpty())
        return nullptr;
    tracer.result->TransformGeometry(Translation(origin), StoreMatrix);
    auto group = std::make_unique<CVX_VornObjectGroup>();
    group->AddChild(std::move(tracer.result));
    return group;
}

#include "operations/tracing/picture_outlines.h"

#include "document/objects/group.h"
#include "document/pictures/image_object.h"
#include "imaging/image.h"
#include "operations/tracing/tracer.h"

#include <algorithm>

ObjectPtr TraceOpaquePart(const CVX_VornObjectImage& image)
{
    constexpr int most_transparency = 120; // of what counts as picture
    CVX_Image thumbnail, pixels, mask;
    const bool is_opaque = image.LoadThumbnail(thumbnail) && thumbnail.bitsPerPixel == 24;
    if (is_opaque || !image.LoadImage(pixels))
        return nullptr;
    pixels.ExtractAlphaMask(8, mask, nullptr, most_transparency);
    if (std::ranges::count(mask.pixels, 255) == 0)
        return nullptr;

    CVX_TraceParams params;
    params.SetCrop(0, 0, mask.width, mask.height);
    CVX_TraceBitmap4 tracer;
    if (tracer.Trace(mask, {}, params) != Traced || !tracer.result || tracer.result->IsEmpty())
        return nullptr;
    tracer.result->TransformGeometry(image.GetPictureMatrix(), StoreMatrix);
    tracer.result->ApplyIdentity(BakePoints);
    return std::move(tracer.result);
}

ObjectPtr MakePictureOutline(const CVX_VornObject& object)
{
    const auto* image = dynamic_cast<const CVX_VornObjectImage*>(&object);
    if (!image || !image->IsVisible())
        return nullptr;
    if (ObjectPtr opaque_part = TraceOpaquePart(*image))
        return opaque_part;
    auto frame = std::make_unique<CVX_VornObjectShape>();
    frame->Path().AddRectangle({0, 0, image->width, image->height});
    frame->TransformGeometry(image->GetPictureMatrix(), StoreMatrix);
    frame->ApplyIdentity(BakePoints);
    return frame;
}

#include "operations/tracing/picture_trace.h"

#include "document/effects/clipping.h"
#include "document/effects/offset.h"
#include "document/objects/object_tree.h"
#include "document/pictures/picture_files.h"
#include "geometry/units.h"
#include "imaging/filters/neighborhood_filters.h"
#include "imaging/filters/point_filters.h"
#include "imaging/filters/quantizer.h"
#include "operations/tracing/mixed_colors.h"
#include "operations/tracing/tracer.h"
#include "platform/system/cancel.h"

#include <algorithm>

namespace {

bool UsesThreshold(const CVX_TraceParams& params)
{
    return params.mode == TraceMode::Monochrome || params.mode == TraceMode::OutlineHull;
}

void LayOverWhite(CVX_Image& image)
{
    for (uint8_t *pixel = image.pixels.data(), *end = pixel + image.pixels.size(); pixel != end; pixel += 4) {
        const int alpha = std::exchange(pixel[3], uint8_t(255));
        for (int i = 0; i < 3 && alpha != 255; ++i)
            pixel[i] = static_cast<uint8_t>((pixel[i] * alpha + 255 * (255 - alpha)) / 255);
    }
}

bool MakeBlackAndWhite(const CVX_Image& image, const CVX_TraceParams& params, CVX_Image& out)
{
    const int threshold = static_cast<int>(std::clamp(params.threshold, 0.0, 1.0) * 255);
    CVX_Image grey;
    if (params.useAlpha)
        image.ExtractAlphaMask(8, grey, nullptr, threshold);
    else if (!grey.Allocate(image.width, image.height, 8) || !CVX_ImageFilterGrayscale().ApplyTo(image, grey))
        return false;
    if (params.highPass) {
        CVX_ImageFilterHighPass filter;
        filter.radius = params.highPassRadius;
        if (!filter.ApplyTo(CVX_Image(std::move(grey)), grey))
            return false;
    }
    CVX_ImageFilterBlackWhite filter;
    filter.SetThreshold(threshold);
    return out.Allocate(grey.width, grey.height, 8) && filter.ApplyTo(grey, out);
}

bool FindColors(const CVX_Image& image, int colors, CVX_Image& out)
{
    CVX_ImageFilterQuantize2 filter;
    filter.colors = colors;
    if (!filter.ApplyTo(image, out))
        return false;
    MergeMixedColors(image, out);
    return true;
}

// Noise and soft shades don't count.
double GetDifference(const CVX_Image& image, const CVX_Image& reduced)
{
    constexpr int least_difference = 20;
    double sum = 0;
    for (size_t i = 0, count = size_t(image.width) * image.height; i < count; ++i) {
        const uint8_t *from = image.pixels.data() + 4 * i, *to = reduced.pixels.data() + 3 * i;
        const int red = from[0] - to[0], green = from[1] - to[1], blue = from[2] - to[2];
        const int squared = red * red + green * green + blue * blue;
        sum += squared > least_difference * least_difference ? squared : 0;
    }
    return sum;
}

bool ReduceToLayers(const CVX_Image& image, int colors, CVX_Image& out)
{
    if (!FindColors(image, colors, out))
        return false;
    // Where colors were dropped as mixed, a true one may have been missed for them.
    CVX_Image finer;
    if (2 * colors <= MostMixedColors && std::ssize(out.palette) < colors && FindColors(image, 2 * colors, finer) &&
        std::ssize(finer.palette) <= colors && GetDifference(image, finer) < 0.7 * GetDifference(image, out))
        out = std::move(finer);
    return true;
}

// To what the tracer of the mode reads
bool ReduceColors(const CVX_Image& image, const CVX_TraceParams& params, CVX_Image& out)
{
    if (params.mode == TraceMode::ColorLayers)
        return ReduceToLayers(image, params.colourCount, out);
    if (params.mode == TraceMode::SingleColor) {
        CVX_ImageFilterClosestColor filter;
        filter.key_color = params.colour;
        filter.SetThreshold(static_cast<int>(params.colourTolerance));
        return out.Allocate(image.width, image.height, 8) && filter.ApplyTo(image, out);
    }
    return MakeBlackAndWhite(image, params, out);
}

void Offset(CVX_VornObject& shape, const CVX_TraceParams& params)
{
    constexpr OffsetJoin joins[] = {OffsetJoin::Miter, OffsetJoin::Round, OffsetJoin::Square};
    CVX_OffsetRequest request;
    request.JoinKind = joins[std::clamp(params.offsetStyle, 1, 3) - 1];
    request.Distance = params.offsetDistance * InternalUnitsFactor * (params.offsetInward ? -1 : 1);
    request.MiterLimit = params.offsetLimit;
    const ShapePtr offset = CVX_VornObjectUtilsOffset::OffsetObject(shape, request);
    shape.Path().Clear();
    if (offset)
        shape.Path().AppendCopy(&offset->Path(), BakePositions);
    shape.UpdateBoundsFromPath();
}

void FinishShape(CVX_VornObject& shape, const CVX_TraceParams& params)
{
    if (params.mode != TraceMode::ColorLayers) {
        const auto color = CVX_VornColor::FromColorRef(params.mode == TraceMode::SingleColor ? params.colour : 0);
        shape.SetFillType(FillType::Color);
        shape.SetFillColor(color);
        shape.SetStrokeType(StrokeType::Color);
        shape.SetStrokeColor(color);
    }
    if (params.blackout && params.mode != TraceMode::OutlineHull)
        shape.RemoveInnerSubpaths();
    if (params.offsetStyle != 0)
        Offset(shape, params);
}

} // namespace

bool ReadPictureToTrace(const CVX_FilePath& file, CVX_Image& picture)
{
    CVX_Image read;
    if (!PictureFiles::ImportPictureFile(file, read) || !picture.Allocate(read.width, read.height, 32))
        return false;
    CopyPixels(read.pixels.data(), read.bitsPerPixel, picture.pixels.data(), 32, size_t(read.width) * read.height);
    picture.dpiX = std::max(read.dpiX, 1);
    picture.dpiY = std::max(read.dpiY, 1);
    picture.hasTransparency = read.hasTransparency;
    return true;
}

PictureTrace TracePicture(const CVX_Image& picture, CVX_TraceParams params,
                          const std::vector<PaletteColor>& palette_of_mask)
{
    if (picture.IsEmpty() || picture.bitsPerPixel != 32)
        return {};
    const bool layers = params.mode == TraceMode::ColorLayers;
    params.useAlpha = params.useAlpha && picture.hasTransparency && UsesThreshold(params);

    CVX_Image image = picture, reduced;
    if (!params.useAlpha)
        LayOverWhite(image);
    if (const double factor = std::clamp(params.resamplePercent, 100, 400) / 100.0; factor > 1)
        image.Resize(static_cast<int>(image.width * factor), static_cast<int>(image.height * factor), false);
    if (params.lowPass && !IsCancelled()) {
        CVX_ImageFilterGaussianBlur filter;
        filter.SetRadius(params.lowPassRadius);
        filter.Apply(image);
    }
    if (IsCancelled() || !ReduceColors(image, params, reduced))
        return {};
    if (params.despeckle && !layers && !IsCancelled())
        CVX_ImageFilterMedian2().Apply(reduced);

    if (reduced.palette != palette_of_mask)
        params.colourMask.fill(true);
    params.SetCrop(0, 0, reduced.width, reduced.height);
    const auto tracer = layers ? std::make_unique<CVX_TraceBitmap4Color>() : std::make_unique<CVX_TraceBitmap4>();
    if (IsCancelled() || tracer->Trace(reduced, {}, params) != Traced || !tracer->result)
        return {};

    CVX_VornObject& outlines = *tracer->result;
    outlines.Scale(InternalUnitsFactor / std::max(picture.dpiX, 1) * picture.width / reduced.width,
                   InternalUnitsFactor / std::max(picture.dpiY, 1) * picture.height / reduced.height, StoreMatrix);
    outlines.ApplyIdentity(BakePoints);
    for (CVX_VornObject* shape : layers ? ChildrenOf(outlines) : ObjectLinks{&outlines}) {
        if (IsCancelled())
            return {};
        FinishShape(*shape, params);
        if (layers && shape->Path().Subpaths().empty()) // an inset has left nothing
            outlines.RemoveChild(shape);
    }
    return {std::move(tracer->result), std::move(reduced.palette)};
}

/*
 * Turns pictures into closed contours in three ways: one shape from a byte per pixel, a group with
 * a shape per palette color, or just an SVG file by brightness. Rows of pixels become foreground
 * bits in TraceBits, TracedContours follows them, and BuildShape or WriteSvg delivers the outcome;
 * only the hull mode goes straight from pixels to points. The two tracers that have a result fill
 * it before they write the SVG, so TraceNotWritten from them can come with a usable shape.
 */
#include "operations/tracing/tracer.h"

#include "formats/svg/writer.h"
#include "geometry/hull.h"
#include "imaging/image.h"
#include "operations/break_apart.h"
#include "operations/tracing/contours.h"
#include "platform/system/cancel.h"

namespace {

// What lies of the crop in the picture
CVX_Rect GetTracedArea(const CVX_TraceParams& params, int width, int height)
{
    // Left and top are clamped first, since right and bottom must not lie before them. In a
    // picture 100 wide, a crop from 90 to 120 gives 90 to 100; one from 150 to 200 gives 100 to
    // 100, an area without pixels.
    const int left = std::clamp(params.cropLeft, 0, width), top = std::clamp(params.cropTop, 0, height);
    return {left, top, std::clamp(params.cropRight, left, width), std::clamp(params.cropBottom, top, height)};
}

// The corner is the first pixel of the area, so x and y count from there. A byte of 200 is
// foreground in a mask, but background by the test for less than 128.
void BuildTraceBitmap(TraceBits& bits, const uint8_t* corner, int bits_per_pixel, int stride, bool is_mask)
{
    const uint8_t background = bits_per_pixel == 8 ? 0 : 255;
    for (int y = 0; y < bits.Get().h; ++y) {
        const uint8_t* row = corner + ptrdiff_t(y) * stride;
        if (is_mask)
            bits.AddRow(y, [=](int x) { return row[x] != background; });
        else
            bits.AddRow(y, [=](int x) { return row[x] < 128; });
    }
}

// Takes the whole picture, not the crop. An outline of fewer than two points gives an empty shape,
// not null.
ObjectPtr TraceHullOutline(const uint8_t* pixels, int width, int height, int stride)
{
    constexpr int concavity = 5;
    std::vector<Point> points;
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            if (pixels[ptrdiff_t(y) * stride + x] == 0)
                points.push_back({double(x), double(y)});
        }
    }
    auto shape = std::make_unique<CVX_VornObjectShape>();
    const std::vector<Point> outline = ComputeHullOutline(std::move(points), concavity);
    if (outline.size() < 2)
        return shape;
    for (const Point& point : outline)
        shape->Path().LineTo(point);
    shape->Path().EndSubpath(Ending::DetectClosed);
    return shape;
}

// Color layers

// None when the layer is empty
ObjectPtr TraceLayer(const TraceBits& bits, PaletteColor entry, const CVX_TraceParams& params)
{
    // Contours that aren't valid end like an empty layer: the caller gets null and goes on with
    // the next color.
    const TracedContours contours(bits, params);
    ObjectPtr shape = contours.IsValid() ? contours.BuildShape() : nullptr;
    if (!shape || shape->Path().Subpaths().empty())
        return nullptr;
    // Red goes into the lowest byte: red 255, green 128 and blue 0 make 0x0080FF.
    const CVX_VornColor color = CVX_VornColor::FromColorRef(entry.red | entry.green << 8 | entry.blue << 16);
    shape->SetFillType(FillType::Color);
    shape->SetFillColor(color);
    shape->SetStrokeType(StrokeType::Color);
    shape->SetStrokeColor(color);
    return shape;
}

void AddShapeToSvgGroup(const CVX_VornObject& shape, svgtk::CVX_SvgGroup& group)
{
    CVX_VornColor color;
    shape.GetFillColor(color);
    auto path = std::make_unique<svgtk::CVX_SvgPath>();
    svgtk::CVX_SvgStyle& style = path->style.emplace();
    // TraceLayer gave fill and stroke the same color, so reading the fill is enough for both.
    style.fill = style.stroke = color.ToColorRef();
    for (const auto& subpath : shape.Path().Subpaths())
        path->AddSubpath(*subpath);
    group.AddChild(std::move(path));
}

bool WriteLayers(const CVX_VornObject& layers, const CVX_Image& image, const CVX_FilePath& file)
{
    CVX_SvgDocumentWriter document;
    if (!document.Write(file, {.width = double(image.width), .height = double(image.height)}))
        return false;
    svgtk::CVX_SvgGroup group;
    for (const ObjectPtr& layer : layers.Children())
        AddShapeToSvgGroup(*layer, group);
    // The group goes between Write, which begins the document, and Close, whose answer decides
    // whether the file counts as written.
    group.Write(document);
    return document.Close();
}

} // namespace

TraceResult CVX_TraceBitmap4::Trace(const CVX_Image& image, const CVX_FilePath& svg_file, const CVX_TraceParams& params)
{
    return TracePixels(image.pixels.data(), image.width, image.height, image.bitsPerPixel,
                       static_cast<int>(image.Stride()), svg_file, params);
}

TraceResult CVX_TraceBitmap4::TracePixels(const uint8_t* pixels, int width, int height, int bits_per_pixel, int stride,
                                          const CVX_FilePath& svg_file, const CVX_TraceParams& params)
{
    if (!pixels || width < 0 || height < 0)
        return Traced;
    // The hull leaves before the crop, the mask and the SVG are looked at; these belong to the
    // other modes.
    if (params.mode == TraceMode::OutlineHull) {
        result = TraceHullOutline(pixels, width, height, stride);
        return Traced;
    }
    const CVX_Rect area = GetTracedArea(params, width, height);
    TraceBits bits(area.Width(), area.Height());
    if (!bits.IsValid())
        return TraceWithoutMemory;
    // With one byte per pixel, area.left is also an offset in bytes. The product is made in
    // ptrdiff_t because it can exceed an int in large pictures.
    BuildTraceBitmap(bits, pixels + ptrdiff_t(area.top) * stride + area.left, bits_per_pixel, stride, params.exactMask);
    const TracedContours contours(bits, params);
    if (!contours.IsValid())
        return TraceFailed;
    result = contours.BuildShape();
    // Works on the shape in result; the SVG below is written from the contours.
    if (params.doubleLineTolerance > 0) {
        CVX_VornObjectUtilsRemoveDoubleLines removal;
        removal.AddObject(result.get());
        removal.RemoveDoubleLinesWithin(params.doubleLineTolerance);
    }
    // Reads as: no file wanted, or file written. TopFirst fits BuildTraceBitmap, which puts the
    // top row of the area into row 0.
    return !params.writeSvg || contours.WriteSvg(svg_file, TracedContours::Rows::TopFirst) ? Traced : TraceNotWritten;
}

TraceResult CVX_TraceBitmap4Color::Trace(const CVX_Image& image, const CVX_FilePath& svg_file,
                                         const CVX_TraceParams& params)
{
    if (image.palette.empty() || image.IsEmpty() || image.bitsPerPixel < 24)
        return TraceWithoutPalette;
    const CVX_Rect area = GetTracedArea(params, image.width, image.height);
    TraceBits bits(area.Width(), area.Height());
    if (!bits.IsValid())
        return TraceWithoutMemory;

    std::vector<ObjectPtr> layers;
    // The mask has 256 entries, so colors of the palette beyond these are not traced.
    for (size_t index = 0; index < std::min(image.palette.size(), params.colourMask.size()); ++index) {
        // Looked at once per color. The group is built after the loop, so a cancelled run leaves
        // result as it was.
        if (IsCancelled())
            return TraceFailed;
        if (!params.colourMask[index])
            continue;
        // Without Clear the bits of earlier colors stay: with A, B and C, the layers cover A, then
        // A and B, then all three.
        if (!params.stackLayers)
            bits.Clear();
        const PaletteColor entry = image.palette[index];
        const int bytes = image.BytesPerPixel();
        for (int y = 0; y < area.Height(); ++y) {
            bits.AddRow(y, [=, row = image.Row(area.top + y) + area.left * bytes](int x) {
                const uint8_t* pixel = row + x * bytes;
                return (pixel[0] == entry.red) & (pixel[1] == entry.green) & (pixel[2] == entry.blue);
            });
        }
        if (ObjectPtr layer = TraceLayer(bits, entry, params))
            layers.push_back(std::move(layer));
    }
    // Counts only layers that gave a shape, so the one dropped need not be of the palette's last
    // color.
    if (params.dropLastLayer && layers.size() > 1)
        layers.pop_back();

    result = std::make_unique<CVX_VornObjectGroup>();
    // Goes from the back, so a stacked layer is added before the smaller ones that it covers: A, B
    // and C become C as "1", B as "2" and A as "3".
    for (int number = 1; !layers.empty(); layers.pop_back()) {
        layers.back()->name.Format(L"%d", number++);
        result->AddChild(std::move(layers.back()));
    }
    return !params.writeSvg || WriteLayers(*result, image, svg_file) ? Traced : TraceNotWritten;
}

TraceResult CVX_TraceBitmap::Trace(const CVX_Image& image, const CVX_FilePath& svg_file, const CVX_TraceParams& params)
{
    if (image.IsEmpty())
        return TraceNotWritten;
    TraceBits bits(image.width, image.height);
    if (!bits.IsValid())
        return TraceFailed;
    // The limit for the sum of three bytes. At 0.5 it is 382.5: a grey byte of 127 counts 381 and
    // is foreground, 128 counts 384 and is not.
    const double limit = params.threshold * 3 * 255;
    const int bytes = image.BytesPerPixel();
    const int channel = bytes > 1 ? 1 : 0; // a grey byte counts three times
    // Row 0 of the bits is the bottom row of the picture here, which BottomFirst tells WriteSvg
    // below. The two must change together.
    for (int y = 0; y < image.height; ++y) {
        bits.AddRow(y, [=, row = image.Row(image.height - 1 - y)](int x) {
            const uint8_t* pixel = row + x * bytes;
            return pixel[0] + pixel[channel] + pixel[2 * channel] <= limit;
        });
    }
    const TracedContours contours(bits, params);
    if (!contours.IsValid())
        return TraceFailed;
    return contours.WriteSvg(svg_file, TracedContours::Rows::BottomFirst) ? Traced : TraceNotWritten;
}

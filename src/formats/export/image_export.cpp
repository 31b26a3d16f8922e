#include "formats/export/image_export.h"

#include "cutting/jobs/cut_object_set.h"
#include "cutting/marks/marks_layout.h"
#include "document/effects/object_utils.h"
#include "document/objects/drawing.h"
#include "document/project/page.h"
#include "document/project/project.h"
#include "imaging/codecs/image_bmp.h"
#include "imaging/codecs/image_jpg.h"
#include "imaging/codecs/tiff.h"
#include "imaging/graphics_context.h"

namespace {

DrawFlags AsPrinted(const CVX_VornExportOptions& options)
{
    return DrawStrokes | DrawFills | DrawFullPictures | SkipScored | FlagIf(options.selectedOnly, DrawSelectedOnly);
}

// ---- Where the page lies in the picture ----

struct Layout {
    Bounds Map(const Bounds& box) const
    {
        return Bounds::Of(to_pixels.Map({box.left, box.top}), to_pixels.Map({box.right, box.bottom}));
    }

    CVX_Matrix3x3 to_pixels;
    Point size; // in pixels
};

double WholePixels(double pixels)
{
    return std::floor(pixels + 1e-6);
}

void Crop(Layout& layout, const Bounds& objects, const PictureExportOptions& options, double dpi)
{
    const Bounds box = layout.Map(objects);
    const Point border = Point{options.border_x, options.border_y} * dpi;
    layout.to_pixels.Translate(border.x - box.left, border.y - box.top);
    layout.size = {WholePixels(box.Width() + 2 * border.x), WholePixels(box.Height() + 2 * border.y)};
    if (!options.drop_shadow)
        return;
    const Point offset = Point{options.shadow_x, options.shadow_y} * dpi;
    layout.to_pixels.Translate(std::max(-offset.x, 0.0), std::max(-offset.y, 0.0));
    const double blur = WholePixels(options.shadow_blur + 2);
    layout.size += {WholePixels(std::abs(offset.x)) + blur, WholePixels(std::abs(offset.y)) + blur};
}

void Limit(Layout& layout, const Bounds& inches)
{
    constexpr double K = InternalUnitsFactor;
    const Bounds box = layout.Map({inches.left * K, inches.top * K, inches.right * K, inches.bottom * K});
    layout.to_pixels.Translate(-box.left, -box.top);
    layout.size = {std::min(layout.size.x, WholePixels(box.Width())),
                   std::min(layout.size.y, WholePixels(box.Height()))};
}

std::optional<Layout> LayOut(const CVX_VornProject& project, const ObjectLinks& objects,
                             const CVX_VornExportOptions& options)
{
    const double dpi = options.resolution, scale = dpi / InternalUnitsFactor;
    const Point mat = Point{double(project.mat_hu), double(project.mat_wu)} * dpi / 1000;
    Layout layout{{scale, 0, 0, 0, scale, 0, 0, 0, 1}, {WholePixels(mat.x), WholePixels(mat.y)}};
    if (project.mat_orientation != MatOrientation::Vertical)
        layout.to_pixels = {0, scale, 0, -scale, 0, 0, mat.x, 0, 1};

    if (options.picture.crop) {
        const std::optional<Bounds> box = GetObjectsBoundsRect(objects);
        if (!box)
            return std::nullopt;
        Crop(layout, *box, options.picture, dpi);
    } else if (options.picture.limit) {
        Limit(layout, *options.picture.limit);
    }
    constexpr double LongestSide = 32767;
    return dpi > 0 && layout.size.x <= LongestSide && layout.size.y <= LongestSide ? std::optional(layout)
                                                                                   : std::nullopt;
}

void SetPageTransform(CVX_GraphicsContext& context, const CVX_Matrix3x3& matrix)
{
    const cairo_matrix_t same = {matrix.m00, matrix.m01, matrix.m10, matrix.m11, matrix.m20, matrix.m21};
    cairo_set_matrix(context.Cairo(), &same);
    context.scale = GetLargestScale(matrix);
}

// ---- Shadows ----

// Of a row or a column. Near its ends the box is cut off.
void BlurLine(uint8_t* pixels, int count, ptrdiff_t step, int radius, std::vector<uint32_t>& sums)
{
    sums.resize(count + 1);
    for (int i = 0; i < count; ++i)
        sums[i + 1] = sums[i] + pixels[i * step];
    for (int i = 0; i < count && sums[count] > 0; ++i) {
        const int first = std::max(i - radius, 0), end = std::min(i + radius + 1, count);
        pixels[i * step] = static_cast<uint8_t>((sums[end] - sums[first]) / (end - first));
    }
}

void Blur(CVX_GraphicsContext& mask, const std::array<int, 3>& box_sizes)
{
    cairo_surface_flush(mask.Surface());
    uint8_t* pixels = cairo_image_surface_get_data(mask.Surface());
    const ptrdiff_t stride = mask.GetStride();
    std::vector<uint32_t> sums;
    for (const int size : box_sizes) {
        for (int y = 0; y < mask.Height(); ++y)
            BlurLine(pixels + y * stride, mask.Width(), 1, size / 2, sums);
        for (int x = 0; x < mask.Width(); ++x)
            BlurLine(pixels + x, mask.Height(), stride, size / 2, sums);
    }
    cairo_surface_mark_dirty(mask.Surface());
}

// Only the part of the picture that the shadow reaches is blurred, so that many small ones take no longer than one.
bool DrawShadow(const ObjectLinks& objects, Layout layout, const CVX_VornExportOptions& all_options,
                CVX_GraphicsContext& picture)
{
    const PictureExportOptions& options = all_options.picture;
    layout.to_pixels.Translate(options.shadow_x * all_options.resolution, options.shadow_y * all_options.resolution);
    Bounds ink = GetInkBounds(*objects.front());
    for (const CVX_VornObject* object : objects)
        ink.Include(GetInkBounds(*object));
    ink = layout.Map(ink);

    const std::array<int, 3> box_sizes = GetBlurBoxSizes(options.shadow_blur);
    const double reach = 2 * box_sizes.back() + 2;
    const auto pixel = [](double at, double end) { return static_cast<int>(std::clamp(at, 0.0, end)); };
    const int left = pixel(ink.left - reach, layout.size.x), width = pixel(ink.right + reach, layout.size.x) - left;
    const int top = pixel(ink.top - reach, layout.size.y), height = pixel(ink.bottom + reach, layout.size.y) - top;
    if (width <= 0 || height <= 0)
        return true;
    CVX_GraphicsContext mask;
    if (!mask.Create(width, height, SurfaceKind::Mask))
        return false;
    layout.to_pixels.Translate(-left, -top);
    SetPageTransform(mask, layout.to_pixels);
    const CVX_VornColor solid;
    for (CVX_VornObject* object : objects)
        object->Draw(mask, AsPrinted(all_options) | FillWithColor | StrokeWithColor, &solid, &solid);
    Blur(mask, box_sizes);

    picture.Save();
    cairo_identity_matrix(picture.Cairo());
    picture.SetSourceRgba(options.shadow_color.ToColorRef(), options.shadow_opacity);
    cairo_mask_surface(picture.Cairo(), mask.Surface(), left, top);
    picture.Restore();
    return true;
}

bool DrawObjects(const ObjectLinks& objects, const Layout& layout, const CVX_VornExportOptions& options,
                 CVX_GraphicsContext& picture)
{
    const bool one_each = options.picture.drop_shadow && options.picture.shadow_per_object;
    if (options.picture.drop_shadow && !one_each && !objects.empty() && !DrawShadow(objects, layout, options, picture))
        return false;
    for (CVX_VornObject* object : objects) {
        if (one_each && !DrawShadow({object}, layout, options, picture))
            return false;
        object->Draw(picture, AsPrinted(options));
    }
    return true;
}

} // namespace

std::array<int, 3> GetBlurBoxSizes(double deviation)
{
    const double variance = std::pow(std::clamp(deviation, 0.0, 1e4), 2);
    int lower = static_cast<int>(std::sqrt(4 * variance + 1));
    lower -= lower % 2 == 0;
    const double narrow = (12 * variance - 3.0 * lower * lower - 12 * lower - 9) / (-4 * lower - 4);
    std::array<int, 3> sizes{};
    for (int i = 0; i < 3; ++i)
        sizes[i] = i < static_cast<int>(narrow + 0.5) ? lower : lower + 2;
    return sizes;
}

bool RenderPage(const CVX_VornProject& project, CVX_VornPage& page, const CVX_VornExportOptions& options,
                CVX_GraphicsContext& picture)
{
    ObjectLinks printable, objects;
    page.Root().CollectPrintable(printable);
    CVX_VornCutObjectSet set;
    set.AddObjects(printable);
    set.Prepare({.clip = false, .dash = false, .selection_only = options.selectedOnly});
    set.CollectVisibleObjects(objects,
                              FlagIf(options.selectedOnly, OutputFlag::SelectedOnly) | OutputFlag::NoPrintCutCut);

    const std::optional<Layout> layout = LayOut(project, objects, options);
    picture.Release();
    if (!layout ||
        !picture.Create(static_cast<int>(layout->size.x), static_cast<int>(layout->size.y), SurfaceKind::Picture))
        return false;
    picture.dpi_x = picture.dpi_y = options.resolution;
    if (!options.picture.transparent)
        picture.FillAll(options.picture.background.ToColorRef());
    SetPageTransform(picture, layout->to_pixels);
    if (!DrawObjects(objects, *layout, options, picture))
        return false;

    if (options.withRegMarks && GetCurrentRegMarks()) {
        const CVX_VornRegMarksLayout marks = LayoutRegMarks(project, page);
        marks.DrawForPrint(picture);
        if (options.picture.mark_guide_lines)
            marks.DrawGuideLines(picture, project);
    }
    return cairo_status(picture.Cairo()) == CAIRO_STATUS_SUCCESS;
}

bool CVX_VornImageExport::Export(CVX_VornProject& project, CVX_VornPage* page, const CVX_FilePath& file,
                                 CVX_VornExportOptions& options)
{
    CVX_GraphicsContext surface;
    if (!page || !RenderPage(project, *page, options, surface))
        return false;
    if (format_ == PictureFormat::Png)
        return surface.SavePng(file);
    const std::unique_ptr<CVX_Image> picture = surface.CreateImage();
    if (!picture)
        return false;
    const auto dpi = static_cast<int>(options.resolution);
    switch (format_) {
    case PictureFormat::Jpeg: return WriteJpegFile(*picture, file, {.dpiX = dpi, .dpiY = dpi});
    case PictureFormat::Tiff: return WriteTiffFile(*picture, dpi, file);
    default: return WriteBmp24(*picture, file);
    }
}

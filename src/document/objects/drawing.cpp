#include "document/objects/drawing.h"

#include "document/objects/object_tree.h"
#include "imaging/graphics_context.h"

namespace {

std::unique_ptr<CVX_GraphicsContext> MakeBrightnessMask(const CVX_GraphicsContext& picture)
{
    auto mask = std::make_unique<CVX_GraphicsContext>();
    if (!mask->Create(picture.Width(), picture.Height(), SurfaceKind::Mask))
        return nullptr;
    const uint8_t* from = cairo_image_surface_get_data(picture.Surface());
    uint8_t* to = cairo_image_surface_get_data(mask->Surface());
    for (int y = 0; y < mask->Height(); ++y, from += picture.GetStride(), to += mask->GetStride()) {
        for (int x = 0; x < mask->Width(); ++x) {
            const uint8_t* pixel = from + 4 * x; // blue first, multiplied with alpha
            to[x] = static_cast<uint8_t>(GetBrightness(pixel[2], pixel[1], pixel[0]) + 0.5);
        }
    }
    cairo_surface_mark_dirty(mask->Surface());
    return mask;
}

// cairo goes through a clip's outline again for whatever is drawn in it. What mixes with the colors below must see
// them.
bool IsClippedFasterAtOnce(cairo_t* cairo, const CVX_VornObject& container)
{
    constexpr int few_points = 300;
    const auto mixes = [](const auto& self, const CVX_VornObject& object) -> bool {
        BlendMode mode = BlendMode::Normal;
        object.GetBlendMode(mode);
        return mode > BlendMode::Normal ||
               std::ranges::any_of(object.Children(), [&](const ObjectPtr& child) { return self(self, *child); });
    };
    return cairo_surface_get_type(cairo_get_target(cairo)) == CAIRO_SURFACE_TYPE_IMAGE &&
           container.Children().back()->CountPoints(true) > few_points && !mixes(mixes, container);
}

bool IsInvertible(const cairo_matrix_t& matrix)
{
    const double area = matrix.xx * matrix.yy - matrix.xy * matrix.yx;
    return std::isfinite(area) && area != 0;
}

// Whether nothing else is part of the clip that it's part of
bool IsWholeClip(const CVX_VornObject* object)
{
    while (!IsClip(*object) && object->GetParent() && object->GetParent()->Children().size() == 1)
        object = object->GetParent();
    return IsClip(*object);
}

} // namespace

void DrawChildren(CVX_GraphicsContext& context, const CVX_VornObject& container, DrawFlags flags,
                  const std::function<void(CVX_VornObject& child, DrawFlags flags)>& draw)
{
    const auto& children = container.Children();
    const bool clips = container.GetClipMode() == ClipMode::Path;
    const bool masks = container.GetClipMode() == ClipMode::Mask && flags & DrawFills; // outlines hide nothing
    const bool shows_outlines =
        container.GetClipMode() == ClipMode::Mask && !masks && flags & (DrawOutlines | DrawCutPreview);
    const auto draw_first = [&](size_t count) {
        for (size_t i = 0; i < count; ++i) {
            if (!shows_outlines || !IsMereLook(*children[i]))
                draw(*children[i], flags);
        }
    };
    if (children.empty() || !(clips || masks))
        return draw_first(children.size());
    CVX_VornObject& last = *children.back();
    if (flags & BuildPathOnly) { // a clip that is clipped itself
        draw(last, flags);
        if (!IsWholeClip(&container))
            return;
        cairo_clip(context.Cairo());
        return draw_first(children.size() - 1);
    }

    const DrawFlags clip_flags = flags & ~(EditingMarks | DrawSelectedOnly | SkipScored | StrokeInLayerColor |
                                           DrawTranslucent | FillWithColor | StrokeWithColor);
    cairo_t* cairo = context.Cairo();
    context.Save();
    cairo_new_path(cairo);
    if (clips && !IsClippedFasterAtOnce(cairo, container)) {
        draw(last, clip_flags | BuildPathOnly);
        cairo_clip(cairo);
        draw_first(children.size() - 1);
    } else {
        const Bounds area = GetInkBounds(last); // keeps the surfaces small
        cairo_rectangle(cairo, area.left, area.top, area.Width(), area.Height());
        cairo_clip(cairo);
        cairo_push_group_with_content(cairo, CAIRO_CONTENT_ALPHA);
        draw(last, clip_flags | (clips ? BuildPathOnly : DrawAsMask));
        if (clips) {
            cairo_set_source_rgb(cairo, 0, 0, 0);
            cairo_fill(cairo);
        }
        cairo_pattern_t* mask = cairo_pop_group(cairo);
        cairo_push_group(cairo);
        draw_first(children.size() - 1);
        cairo_pop_group_to_source(cairo);
        cairo_mask(cairo, mask);
        cairo_pattern_destroy(mask);
    }
    context.Restore();
    if (flags & EditingMarks)
        draw(last, flags & EditingMarks);
}

double GetStrokeReach(const CVX_VornObject& object)
{
    double width = 0, limit = 0;
    StrokeJoin join = StrokeJoin::Miter;
    object.GetStrokeWidth(width);
    object.GetMiterLimit(limit);
    object.GetStrokeJoin(join);
    return width / 2 * (join == StrokeJoin::Miter ? std::max(limit, 1.5) : 1.5); // 1.5 for square caps
}

Bounds GetInkBounds(const CVX_VornObject& object)
{
    if (object.IsContainer()) {
        Bounds all;
        for (const ObjectPtr& child : object.Children()) {
            const Bounds ink = GetInkBounds(*child);
            if (all == Bounds())
                all = ink;
            else if (ink != Bounds())
                all.Include(ink);
        }
        return all;
    }
    const double reach = GetStrokeReach(object);
    Bounds ink = object.GetBounds();
    if (const CVX_VornObject* generated = object.GetGeneratedChild())
        ink.Include(generated->GetBounds());
    return {ink.left - reach, ink.top - reach, ink.right + reach, ink.bottom + reach};
}

Bounds GetViewBounds(cairo_t* cairo, double reach)
{
    Bounds visible;
    cairo_clip_extents(cairo, &visible.left, &visible.top, &visible.right, &visible.bottom);
    const double margin = reach + 10 * GetPixelSize(cairo); // thin lines and marks of nodes
    return {visible.left - margin, visible.top - margin, visible.right + margin, visible.bottom + margin};
}

bool IsInView(cairo_t* cairo, const Bounds& ink)
{
    return GetViewBounds(cairo, 0).Overlaps(ink);
}

cairo_operator_t GetCairoOperator(BlendMode mode)
{
    if (mode <= BlendMode::Normal || mode > BlendMode::Exclusion)
        return CAIRO_OPERATOR_OVER;
    // cairo has the same modes in the same order.
    return static_cast<cairo_operator_t>(CAIRO_OPERATOR_MULTIPLY + int(mode) - int(BlendMode::Multiply));
}

bool TransformContext(cairo_t* cairo, const CVX_Matrix3x3& matrix)
{
    const cairo_matrix_t transform = {matrix.m00, matrix.m01, matrix.m10, matrix.m11, matrix.m20, matrix.m21};
    cairo_matrix_t whole;
    cairo_get_matrix(cairo, &whole);
    cairo_matrix_multiply(&whole, &transform, &whole);
    if (!IsInvertible(transform) || !IsInvertible(whole))
        return false;
    cairo_transform(cairo, &transform);
    return true;
}

double GetDeviceScale(cairo_t* cairo)
{
    cairo_matrix_t matrix;
    cairo_get_matrix(cairo, &matrix);
    return std::max(std::hypot(matrix.xx, matrix.yx), std::hypot(matrix.xy, matrix.yy));
}

double GetPixelSize(cairo_t* cairo)
{
    // Pages to be printed have no pixels: a unit of theirs is a point, and printers are much finer than that.
    const bool has_pixels = cairo_surface_get_type(cairo_get_target(cairo)) == CAIRO_SURFACE_TYPE_IMAGE;
    return (has_pixels ? 1 : 0.1) / GetDeviceScale(cairo);
}

void SetSource(cairo_t* cairo, const CVX_VornColor& color, double opacity, bool as_mask)
{
    const uint32_t packed = color.ToColorRef();
    const double red = (packed & 255) / 255.0;
    const double green = (packed >> 8 & 255) / 255.0;
    const double blue = (packed >> 16 & 255) / 255.0;
    opacity *= color.opacity;
    if (!as_mask)
        return cairo_set_source_rgba(cairo, red, green, blue, opacity);
    const double brightness = GetBrightness(red, green, blue);
    const bool hides = opacity > 0.99 && brightness < 0.99; // what is bright below it
    cairo_set_operator(cairo, hides ? CAIRO_OPERATOR_SOURCE : CAIRO_OPERATOR_OVER);
    cairo_set_source_rgba(cairo, 0, 0, 0, opacity * brightness);
}

void PaintPicture(cairo_t* cairo, const CVX_GraphicsContext& picture, cairo_extend_t extend, double opacity,
                  bool as_mask, const CVX_VornColor* silhouette)
{
    const std::unique_ptr<CVX_GraphicsContext> mask = as_mask ? MakeBrightnessMask(picture) : nullptr;
    if (as_mask && !mask)
        return;
    cairo_pattern_t* pattern = cairo_pattern_create_for_surface(mask ? mask->Surface() : picture.Surface());
    cairo_pattern_set_extend(pattern, extend);
    if (GetDeviceScale(cairo) < 1.0 / 16) // a better filter would look at thousands of pixels for each
        cairo_pattern_set_filter(pattern, CAIRO_FILTER_NEAREST);
    if (as_mask || silhouette) {
        SetSource(cairo, silhouette ? *silhouette : CVX_VornColor(), opacity, false);
        cairo_mask(cairo, pattern);
    } else {
        cairo_set_source(cairo, pattern);
        cairo_paint_with_alpha(cairo, opacity);
    }
    cairo_pattern_destroy(pattern);
}

#include "document/drawing.h"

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
            to[x] = static_cast<uint8_t>(0.2126 * pixel[2] + 0.7152 * pixel[1] + 0.0722 * pixel[0] + 0.5);
        }
    }
    cairo_surface_mark_dirty(mask->Surface());
    return mask;
}

bool IsInvertible(const cairo_matrix_t& matrix)
{
    const double area = matrix.xx * matrix.yy - matrix.xy * matrix.yx;
    return std::isfinite(area) && area != 0;
}

} // namespace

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

void PaintPicture(cairo_t* cairo, const CVX_GraphicsContext& picture, cairo_extend_t extend, double opacity,
                  bool as_mask)
{
    const std::unique_ptr<CVX_GraphicsContext> mask = as_mask ? MakeBrightnessMask(picture) : nullptr;
    if (as_mask && !mask)
        return;
    cairo_pattern_t* pattern = cairo_pattern_create_for_surface(mask ? mask->Surface() : picture.Surface());
    cairo_pattern_set_extend(pattern, extend);
    if (GetDeviceScale(cairo) < 1.0 / 16) // a better filter would look at thousands of pixels for each
        cairo_pattern_set_filter(pattern, CAIRO_FILTER_NEAREST);
    if (as_mask) {
        cairo_set_source_rgba(cairo, 0, 0, 0, opacity);
        cairo_mask(cairo, pattern);
    } else {
        cairo_set_source(cairo, pattern);
        cairo_paint_with_alpha(cairo, opacity);
    }
    cairo_pattern_destroy(pattern);
}

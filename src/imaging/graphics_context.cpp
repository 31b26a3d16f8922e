/*
 * Draws on a cairo surface through a cairo context that is there at all times, so the drawing
 * methods need no check for a surface. Create chooses the surface by its kind and binds the
 * context to it; Release goes back to a context without a target, on which drawing does nothing.
 * The source, the current path and the clip stay in the context from one call to the next, so the
 * order of calls matters. Save and Restore have to come in pairs, and Clip counts as a Save.
 */
#include "imaging/graphics_context.h"

#include "geometry/point.h"
#include "imaging/gdi_font.h"
#include "platform/system/text.h"

#include <algorithm>
#include <string>

namespace {

// A device context that draws on the surface for as long as this object lives.
class SurfaceDC {
public:
    explicit SurfaceDC(cairo_surface_t* surface) : dc_(CreateSurfaceDC(surface)) {}
    ~SurfaceDC() { DeleteDC(dc_); }
    // A copy would delete the same device context a second time.
    SurfaceDC(const SurfaceDC&) = delete;
    SurfaceDC& operator=(const SurfaceDC&) = delete;
    operator HDC() const { return dc_; }

private:
    HDC dc_;
};

// Sets cairo's source but not the member color, so the area operations leave the recorded color
// alone. They don't put the former source back, though: after them, set a source again before
// drawing a path.
void SetColor(cairo_t* cairo, uint32_t color, double alpha = 1)
{
    cairo_set_source_rgba(cairo, GetRValue(color) / 255.0, GetGValue(color) / 255.0, GetBValue(color) / 255.0, alpha);
}

} // namespace

// ---- The surface ----

bool CVX_GraphicsContext::Create(int width, int height, SurfaceKind kind, HDC printer)
{
    width = std::max(1, width);
    height = std::max(1, height);
    const bool for_window = kind == SurfaceKind::Window || kind == SurfaceKind::WindowLayer;
    // Reuse keeps the drawing, the origin and the cairo state. A printer gets a new context each
    // time, and a window's surface is renewed when the screen scale has changed: one made at scale
    // 1 doesn't fit a screen at 2.
    if (!printer && surface_ && width == width_ && height == height_ &&
        Fineness() == (for_window ? GetScreenScale() : 1))
        return true;
    Release();
    bits_per_pixel_ = 24;
    // The old origin belonged to the old surface. Scale and resolution stay as the caller set
    // them.
    origin = {};
    width_ = width;
    height_ = height;
    switch (kind) {
    case SurfaceKind::Picture:
        surface_ = cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width, height);
        bits_per_pixel_ = 32;
        break;
    case SurfaceKind::Window: surface_ = CreateFineSurface(width, height, false); break;
    case SurfaceKind::WindowLayer:
        surface_ = CreateFineSurface(width, height, true);
        bits_per_pixel_ = 32;
        break;
    case SurfaceKind::Mask:
        surface_ = cairo_image_surface_create(CAIRO_FORMAT_A8, width, height);
        bits_per_pixel_ = 8;
        break;
    case SurfaceKind::PrinterPage:
        if (!printer)
            return false;
        // The context and its target belong to the printer's device context. Taking a reference to
        // each lets Release give them up like its own, without ending them for the printer.
        cairo_ = cairo_reference(DcCairo(printer));
        cairo_set_fill_rule(cairo_, CAIRO_FILL_RULE_EVEN_ODD);
        surface_ = cairo_surface_reference(cairo_get_target(cairo_));
        return true;
    case SurfaceKind::Nothing: return true;
    default: return false;
    }
    // Cairo reports a failure, such as too large a size, by a surface in an error state and not by
    // null. Release then leaves the object without a surface, ready for another Create.
    if (cairo_surface_status(surface_) != CAIRO_STATUS_SUCCESS) {
        Release();
        return false;
    }
    cairo_ = cairo_create(surface_);
    cairo_set_fill_rule(cairo_, CAIRO_FILL_RULE_EVEN_ODD);
    return true;
}

void CVX_GraphicsContext::Release()
{
    cairo_destroy(cairo_);
    // Not null but a context in an error state, which cairo's functions accept and ignore.
    cairo_ = cairo_create(nullptr);
    if (surface_)
        cairo_surface_destroy(surface_);
    surface_ = nullptr;
}

double CVX_GraphicsContext::Fineness() const
{
    double fineness = 1;
    // Both directions go into the same variable, which relies on the scale being equal each way.
    if (surface_)
        cairo_surface_get_device_scale(surface_, &fineness, &fineness);
    return fineness;
}

int CVX_GraphicsContext::GetStride() const
{
    return surface_ ? cairo_image_surface_get_stride(surface_) : 0;
}

void CVX_GraphicsContext::Save()
{
    cairo_save(cairo_);
    ++save_depth;
}

void CVX_GraphicsContext::Restore()
{
    cairo_restore(cairo_);
    --save_depth;
}

// The path isn't part of what cairo saves, so it is still there to clip with after Save. A further
// clip can only make the area smaller; Restore is the way back to a larger one.
void CVX_GraphicsContext::Clip(bool keep_path)
{
    Save();
    if (keep_path)
        cairo_clip_preserve(cairo_);
    else
        cairo_clip(cairo_);
}

// ---- Areas ----

void CVX_GraphicsContext::Clear()
{
    // Calls cairo directly, as the pair is closed right here and save_depth need not change. An
    // active clip limits what is cleared.
    cairo_save(cairo_);
    cairo_set_operator(cairo_, CAIRO_OPERATOR_CLEAR);
    cairo_paint(cairo_);
    cairo_restore(cairo_);
}

void CVX_GraphicsContext::FillAll(uint32_t new_color)
{
    SetColor(cairo_, new_color);
    cairo_paint(cairo_);
}

void CVX_GraphicsContext::FillRect(const CVX_Rect& area, uint32_t new_color)
{
    SetColor(cairo_, new_color);
    // Adds to the current path, so the caller should have none open: its parts would be filled
    // too, and under the even-odd rule an overlap would become a hole.
    cairo_rectangle(cairo_, area.left, area.top, area.Width(), area.Height());
    cairo_fill(cairo_);
}

void CVX_GraphicsContext::FillRectF(const Bounds& area, uint32_t new_color)
{
    SetColor(cairo_, new_color);
    cairo_rectangle(cairo_, area.left, area.top, area.Width(), area.Height());
    cairo_fill(cairo_);
}

void CVX_GraphicsContext::StrokeRect(const CVX_Rect& area, uint32_t new_color)
{
    SetColor(cairo_, new_color);
    // The line is centered on the edges: at a line width of 2, one unit lies outside the area.
    cairo_rectangle(cairo_, area.left, area.top, area.Width(), area.Height());
    cairo_stroke(cairo_);
}

// The radius should be at most half the shorter side, or the straight edges run backwards.
void CVX_GraphicsContext::FillRoundedRect(const CVX_Rect& area, double radius, uint32_t new_color)
{
    const double left = area.left, top = area.top, right = area.right, bottom = area.bottom;
    SetColor(cairo_, new_color);
    cairo_move_to(cairo_, left + radius, top);
    cairo_line_to(cairo_, right - radius, top);
    // Both control points lie in the corner, which gives a fuller curve than a quarter circle:
    // with radius 8 its middle is 1 from each edge, where a circle's would be about 2.3.
    cairo_curve_to(cairo_, right, top, right, top, right, top + radius);
    cairo_line_to(cairo_, right, bottom - radius);
    cairo_curve_to(cairo_, right, bottom, right, bottom, right - radius, bottom);
    cairo_line_to(cairo_, left + radius, bottom);
    cairo_curve_to(cairo_, left, bottom, left, bottom, left, bottom - radius);
    cairo_line_to(cairo_, left, top + radius);
    cairo_curve_to(cairo_, left, top, left, top, left + radius, top);
    cairo_fill(cairo_);
}

// ---- Sources ----

void CVX_GraphicsContext::SetSourceRgb(uint32_t new_color)
{
    SetSourceRgba(new_color, 1);
}

void CVX_GraphicsContext::SetSourceRgba(uint32_t new_color, double alpha)
{
    color.red = GetRValue(new_color) / 255.0;
    color.green = GetGValue(new_color) / 255.0;
    color.blue = GetBValue(new_color) / 255.0;
    cairo_set_source_rgba(cairo_, color.red, color.green, color.blue, alpha);
}

void CVX_GraphicsContext::SetSourceColor(const CVX_VornColor& new_color)
{
    // The opacity is recorded too, for those who read color later, though the source is set
    // without it.
    color = new_color;
    cairo_set_source_rgb(cairo_, color.red, color.green, color.blue);
}

void CVX_GraphicsContext::SetGradientSource(cairo_pattern_t* gradient, bool keep_path)
{
    // Brings the former source back after the fill. A kept path outlasts Restore, since cairo
    // doesn't save paths.
    Save();
    cairo_set_source(cairo_, gradient);
    if (keep_path)
        cairo_fill_preserve(cairo_);
    else
        cairo_fill(cairo_);
    Restore();
}

// ---- Text and icons ----

void CVX_GraphicsContext::SelectFont(const CVX_GdiFont& font)
{
    // Of the description, the face name alone is used; slant and weight are normal.
    cairo_select_font_face(cairo_, ToUtf8(font.Description().lfFaceName).c_str(), CAIRO_FONT_SLANT_NORMAL,
                           CAIRO_FONT_WEIGHT_NORMAL);
    cairo_set_font_size(cairo_, font.GetSize());
}

void CVX_GraphicsContext::DrawText(std::wstring_view text, const CVX_Rect& area, TextAlignment alignment)
{
    const std::string utf8 = ToUtf8(text);
    Save();
    cairo_text_extents_t extents;
    cairo_text_extents(cairo_, utf8.c_str(), &extents);
    double x = area.left;
    // In an area 100 wide, a text of 40 starts 30 from the left when centered and 60 when aligned
    // right. A text wider than the area sticks out, as nothing clips it.
    if (alignment == TextAlignment::Center)
        x += (area.Width() - extents.width) / 2;
    else if (alignment == TextAlignment::Right)
        x += area.Width() - extents.width;
    cairo_move_to(cairo_, x, area.bottom);
    cairo_show_text(cairo_, utf8.c_str());
    // Showing text leaves a current point behind it, which Restore doesn't remove; a following
    // LineTo would start there. A path begun before the text is lost as well.
    cairo_new_path(cairo_);
    Restore();
}

// ---- To other surfaces and windows ----

void CVX_GraphicsContext::PaintRegionTo(CVX_GraphicsContext& target, double x, double y, int source_x, int source_y,
                                        int width, int height) const
{
    if (!surface_)
        return; // it would put the target out of order for good
    // Shifts the whole surface so that the source point lands on the target point: for x 10 and
    // source_x 30 its left edge goes to -20. The target keeps this surface as its source until
    // another is set.
    cairo_set_source_surface(target.cairo_, surface_, x - source_x, y - source_y);
    cairo_rectangle(target.cairo_, x, y, width, height);
    cairo_fill(target.cairo_);
}

void CVX_GraphicsContext::PaintRectTo(CVX_GraphicsContext& target, const POINT* source, const CVX_Rect* area) const
{
    const POINT from = source ? *source : origin;
    // The last two values are edges, not sizes: with an origin of 20 and a width of 100, the area
    // is 80 wide.
    const CVX_Rect to = area ? *area : CVX_Rect{target.origin.x, target.origin.y, target.width_, target.height_};
    PaintRegionTo(target, to.left, to.top, from.x, from.y, to.Width(), to.Height());
}

void CVX_GraphicsContext::BlitToDC(int source_x, int source_y, HDC dc, int x, int y, int width, int height) const
{
    // The temporary device context lives to the end of the statement, thus until BitBlt has
    // returned.
    if (surface_)
        BitBlt(dc, x, y, width, height, SurfaceDC(surface_), source_x, source_y);
}

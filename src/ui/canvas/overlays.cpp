#include "ui/canvas/overlays.h"

#include "document/objects/object.h"
#include "imaging/graphics_context.h"
#include "imaging/stroking.h"
#include "platform/windows/pictures.h"
#include "resources/icons.h"

#include <array>

namespace overlay {

namespace {

constexpr double K = InternalUnitsFactor;

// For as long as it lives the context counts in pixels, and draws lines of one.
class InPixels {
public:
    explicit InPixels(CVX_GraphicsContext& context) : context_(context)
    {
        context.Save();
        cairo_identity_matrix(context.Cairo());
        cairo_set_line_width(context.Cairo(), 1);
    }
    ~InPixels() { context_.Restore(); }
    InPixels(const InPixels&) = delete;
    InPixels& operator=(const InPixels&) = delete;

private:
    CVX_GraphicsContext& context_;
};

void StrokeDashed(CVX_GraphicsContext& context, uint32_t color, double width = 1)
{
    const double dash = 2 * width;
    context.Save();
    cairo_set_line_width(context.Cairo(), width);
    if (color != Gray) { // dark ones would be lost over dark shapes
        context.SetSourceRgb(0xFFFFFF);
        cairo_stroke_preserve(context.Cairo());
    }
    cairo_set_dash(context.Cairo(), &dash, 1, 0);
    context.SetSourceRgb(color);
    context.Stroke();
    context.Restore();
}

// Each side is a line of its own through the middle of its pixels, which cairo dashes quickly and sharply. What lies
// far outside the window is left out.
void AddRectangleLines(CVX_GraphicsContext& context, const MatView& view, const Bounds& pixels)
{
    const auto near = [](double value, int size) { return std::floor(std::clamp(value, -8.0, size + 8.0)); };
    const Bounds area = {near(pixels.left, view.client.cx), near(pixels.top, view.client.cy),
                         near(pixels.right, view.client.cx), near(pixels.bottom, view.client.cy)};
    for (const double y : {area.top, area.bottom}) {
        context.MoveTo({area.left, y + 0.5});
        context.LineTo({area.right + 1, y + 0.5});
    }
    for (const double x : {area.left, area.right}) {
        context.MoveTo({x + 0.5, area.top});
        context.LineTo({x + 0.5, area.bottom + 1});
    }
}

bool IsNearWindow(const MatView& view, Point pixel)
{
    return Grown(Bounds::Of({}, ToPoint({view.client.cx, view.client.cy})), 2 * IconHandleSize).Contains(pixel);
}

HICON GetHandleIcon(int handle)
{
    static constexpr std::array<IconId, HandleCount> Ids = {
        icon::HandleMove,  icon::HandleMoveVertically, icon::HandleRotateTop,    icon::HandleStretchRight,
        icon::HandleScale, icon::HandleStretchDown,    icon::HandleRotateBottom, icon::HandleMoveHorizontally};
    static std::array<HICON, HandleCount> icons;
    if (GetIconSize(icons[handle]).cx == 0)
        icons[handle] = LoadIconW(GetProgramModule(), Ids[handle]);
    return icons[handle];
}

void DrawIconHandles(CVX_GraphicsContext& context, const MatView& view, const Bounds& frame)
{
    const HDC dc = OpenDC(context);
    for (int handle = 0; handle < HandleCount; ++handle) {
        const Bounds box = GetIconHandleBox(frame, handle);
        if (IsNearWindow(view, box.Center()))
            DrawIconEx(dc, static_cast<int>(box.left), static_cast<int>(box.top), GetHandleIcon(handle));
    }
    DeleteDC(dc);
}

void DrawSquareHandles(CVX_GraphicsContext& context, const MatView& view, const Bounds& frame)
{
    for (int handle = 0; handle < HandleCount; ++handle) {
        const Point center = GetHandlePoint(frame, handle);
        const double half = SquareHandleSize / 2 - 0.5;
        if (IsNearWindow(view, center))
            context.AddRectangle({std::floor(center.x) - half, std::floor(center.y) - half}, SquareHandleSize,
                                 SquareHandleSize);
    }
    cairo_set_fill_rule(context.Cairo(), CAIRO_FILL_RULE_WINDING); // those of a flat frame lie on each other
    context.SetSourceRgb(0xFFFFFF);
    cairo_fill_preserve(context.Cairo());
    context.SetSourceRgb(0);
    context.Stroke();
}

} // namespace

HDC OpenDC(CVX_GraphicsContext& context)
{
    const InPixels in_pixels(context);
    const HDC dc = CreateSurfaceDC(context.Surface());
    cairo_rectangle_list_t* clip = cairo_copy_clip_rectangle_list(context.Cairo());
    for (const cairo_rectangle_t& part : std::span(clip->rectangles, clip->num_rectangles))
        cairo_rectangle(DcCairo(dc), part.x, part.y, part.width, part.height);
    cairo_rectangle_list_destroy(clip);
    cairo_clip(DcCairo(dc));
    return dc;
}

POINT GetHandleSide(int handle)
{
    static constexpr POINT Sides[HandleCount] = {{-1, -1}, {0, -1}, {1, -1}, {1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}};
    return Sides[handle];
}

Point GetHandlePoint(const Bounds& frame, int handle)
{
    const auto pick = [](int side, double low, double high) {
        return side < 0 ? low : side > 0 ? high : (low + high) / 2;
    };
    const POINT side = GetHandleSide(handle);
    return {pick(side.x, frame.left, frame.right), pick(side.y, frame.top, frame.bottom)};
}

Bounds GetIconHandleBox(const Bounds& frame_in_pixels, int handle)
{
    const double half = IconHandleSize / 2;
    return Grown(Bounds::Of(GetHandlePoint(frame_in_pixels, handle) + ToPoint(GetHandleSide(handle)) * half), half);
}

void DrawSelectionFrame(CVX_GraphicsContext& context, const MatView& view, const Bounds& internal, Handles handles)
{
    constexpr double FlatSize = 0.05 * K; // so that the frame of a straight line is seen beside it
    Bounds shown = internal;
    shown.right += shown.Width() == 0 ? FlatSize : 0;
    shown.bottom += shown.Height() == 0 ? FlatSize : 0;
    const Bounds frame = view.MatRectToScreen(shown);

    const InPixels in_pixels(context);
    AddRectangleLines(context, view, frame);
    if (IsNearWindow(view, frame.Center())) {
        const Point center = {std::floor(frame.Center().x), std::floor(frame.Center().y)};
        context.MoveTo(center + Point{-7, 0.5});
        context.LineTo(center + Point{8, 0.5});
        context.MoveTo(center + Point{0.5, -7});
        context.LineTo(center + Point{0.5, 8});
    }
    StrokeDashed(context, Gray);
    if (handles == Handles::Icons)
        DrawIconHandles(context, view, frame);
    else if (handles == Handles::Squares)
        DrawSquareHandles(context, view, frame);
}

void DrawDashedRectangle(CVX_GraphicsContext& context, const MatView& view, const Bounds& area, uint32_t color)
{
    const InPixels in_pixels(context);
    AddRectangleLines(context, view, view.MatRectToScreen(Scaled(area, K)));
    StrokeDashed(context, color);
}

void DrawDashedPolygon(CVX_GraphicsContext& context, const MatView& view, std::span<const Point> corners)
{
    const InPixels in_pixels(context);
    for (const Point corner : corners)
        context.LineTo(view.DocumentToScreen(corner));
    cairo_close_path(context.Cairo());
    StrokeDashed(context, Gray);
}

void DrawFrameHandle(CVX_GraphicsContext& context, const MatView& view, Point center, bool active)
{
    const Point pixel = view.DocumentToScreen(center);
    if (!IsNearWindow(view, pixel))
        return;
    const InPixels in_pixels(context);
    const int left = static_cast<int>(pixel.x) - FrameHandleSize / 2,
              top = static_cast<int>(pixel.y) - FrameHandleSize / 2;
    context.FillRect({left, top, left + FrameHandleSize, top + FrameHandleSize}, active ? Blue : Gray);
}

bool IsOnFrameHandle(const MatView& view, Point center, POINT pixel)
{
    return AreNear(view.DocumentToScreen(center), ToPoint(pixel), FrameHandleSize / 2 + 1e-6);
}

double GetLineWidth(const MatView& view)
{
    return std::max(1.0, 1 / view.zoom);
}

void DrawDashedLine(CVX_GraphicsContext& context, const MatView& view, std::span<const Point> points, uint32_t color)
{
    for (const Point point : points)
        context.LineTo(point);
    StrokeDashed(context, color, GetLineWidth(view));
}

bool IsIntricate(const CVX_VornObject& object)
{
    int points_left = 3000;
    const auto runs_out = [&](const auto& self, const CVX_VornObject& part) -> bool {
        points_left -= 1 + part.CountOwnPoints();
        return points_left < 0 ||
               std::ranges::any_of(part.Children(), [&](const ObjectPtr& child) { return self(self, *child); });
    };
    return runs_out(runs_out, object);
}

void DrawHovered(CVX_GraphicsContext& context, CVX_VornObject& object)
{
    const CVX_VornColor& color = object.GetLayerColor();
    context.Save();
    cairo_set_line_width(context.Cairo(), 2 / context.scale);
    if (IsIntricate(object)) {
        const Bounds& box = object.GetBounds();
        context.AddRectangle({box.left, box.top}, box.Width(), box.Height());
        context.SetSourceColor(color);
        context.Stroke();
    } else {
        object.Draw(context, DrawStrokes | StrokeWithColor | KeepLineWidth | DrawOutlines | DrawOwnOutline, &color,
                    &color);
    }
    context.Restore();
}

void DrawOnWholePixels(CVX_GraphicsContext& context, const MatView& view, CVX_VornObject& object)
{
    const Bounds box = view.MatRectToScreen(object.GetBounds());
    const auto on_pixel = [](double place) { return std::floor(place) + 0.5; };
    const auto stretch = [&](double from, double to) {
        return to - from < 1 ? 1 : (on_pixel(to) - on_pixel(from)) / (to - from);
    };
    const double x_factor = stretch(box.left, box.right), y_factor = stretch(box.top, box.bottom);
    const cairo_matrix_t to_pixels = {
        x_factor, 0, 0, y_factor, on_pixel(box.left) - box.left * x_factor, on_pixel(box.top) - box.top * y_factor};
    context.Save();
    cairo_matrix_t matrix;
    cairo_get_matrix(context.Cairo(), &matrix);
    cairo_matrix_multiply(&matrix, &matrix, &to_pixels);
    cairo_set_matrix(context.Cairo(), &matrix);
    object.Draw(context, BuildPathOnly);
    StrokeOverAnything(context);
    context.Restore();
}

void StrokeOverAnything(CVX_GraphicsContext& context)
{
    cairo_t* cairo = context.Cairo();
    context.Save();
    cairo_set_line_join(cairo, CAIRO_LINE_JOIN_BEVEL);
    cairo_set_line_width(cairo, 3 / context.scale);
    context.SetSourceRgb(0xFFFFFF);
    StrokePath(cairo);
    cairo_set_line_width(cairo, 1 / context.scale);
    context.SetSourceRgb(0);
    StrokePath(cairo);
    cairo_new_path(cairo);
    context.Restore();
}

} // namespace overlay

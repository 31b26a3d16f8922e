#include "ui/design_dialogs/previews/scrollable_preview.h"

#include "document/effects/object_utils.h"
#include "geometry/units.h"

namespace {

constexpr double zoom_step = 0.1;
constexpr double margin = 0.25 * InternalUnitsFactor;

int ToPixels(double length)
{
    return static_cast<int>(std::clamp(length, -1e9, 1e9));
}

} // namespace

CVX_VornControlObjectPreviewScrollable::CVX_VornControlObjectPreviewScrollable(const wchar_t* window_class)
    : CVX_ControlScrollViewContent(window_class)
{
    SetScrollView(view_);
}

void CVX_VornControlObjectPreviewScrollable::AttachBars(const CVX_Dialog& dialog, ItemId vertical_id,
                                                        ItemId horizontal_id)
{
    vertical_.Attach(vertical_id, dialog);
    horizontal_.Attach(horizontal_id, dialog);
    view_.SetBars(&vertical_, &horizontal_);
}

void CVX_VornControlObjectPreviewScrollable::SetObjects(const ObjectLinks& objects, Flags<PreviewFlag> flags)
{
    flags_ = flags;
    ReplaceObjects(objects);
    ZoomToObjects();
}

void CVX_VornControlObjectPreviewScrollable::ReplaceObjects(const ObjectLinks& objects)
{
    objects_ = objects;
    bounds_ = GetObjectsBoundsRect(objects).value_or(Bounds());
    view_.UpdateScrollBars();
}

// ---- Zoom and position ----

Bounds CVX_VornControlObjectPreviewScrollable::GetExtent() const
{
    return Grown(bounds_, margin);
}

SIZE CVX_VornControlObjectPreviewScrollable::GetContentSize() const
{
    const Bounds extent = GetExtent();
    return {ToPixels(extent.Width() * zoom_) + 2 * border_, ToPixels(extent.Height() * zoom_) + 2 * border_};
}

// What is smaller than the control stands in its middle.
PreviewFit CVX_VornControlObjectPreviewScrollable::GetFit() const
{
    const SIZE room = GetSize(), content = GetContentSize();
    const POINT scrolled = GetScrollPos();
    const Point corner = {double(border_ + std::max((room.cx - content.cx) / 2, 0) - scrolled.x),
                          double(border_ + std::max((room.cy - content.cy) / 2, 0) - scrolled.y)};
    const Bounds extent = GetExtent();
    return {zoom_, corner / zoom_ - Point{extent.left, extent.top}};
}

Point CVX_VornControlObjectPreviewScrollable::PixelToDocument(POINT pixel) const
{
    return Point{double(pixel.x), double(pixel.y)} / zoom_ - GetFit().translation;
}

Point CVX_VornControlObjectPreviewScrollable::GetCenter() const
{
    return PixelToDocument({GetWidth() / 2, GetHeight() / 2});
}

void CVX_VornControlObjectPreviewScrollable::SetZoom(double zoom, Point center)
{
    zoom_ = zoom;
    fitted_.reset();
    const Bounds extent = GetExtent();
    view_.UpdateScrollBars(ToPixels((center.x - extent.left) * zoom) + border_ - GetWidth() / 2,
                           ToPixels((center.y - extent.top) * zoom) + border_ - GetHeight() / 2);
}

void CVX_VornControlObjectPreviewScrollable::ZoomIn()
{
    SetZoom(zoom_ + zoom_step, GetCenter());
}

void CVX_VornControlObjectPreviewScrollable::ZoomOut()
{
    SetZoom(std::min(zoom_, std::max(zoom_ - zoom_step, zoom_step)), GetCenter());
}

void CVX_VornControlObjectPreviewScrollable::ZoomToObjects()
{
    if (!objects_.empty())
        ZoomTo(Grown(bounds_, margin));
}

void CVX_VornControlObjectPreviewScrollable::ZoomTo(const Bounds& area)
{
    const Bounds kept = area;
    SetZoom(FitInto(kept, {border_, border_, GetWidth() - border_, GetHeight() - border_}).scale, kept.Center());
    fitted_ = kept;
}

void CVX_VornControlObjectPreviewScrollable::OnSize(int, int)
{
    if (fitted_)
        ZoomTo(*fitted_);
    else
        view_.UpdateScrollBars();
}

void CVX_VornControlObjectPreviewScrollable::OnLButtonDown(int x, int y, UINT)
{
    SetCapture();
    drag_anchor_ = POINT{x, y};
}

void CVX_VornControlObjectPreviewScrollable::OnMouseMove(int x, int y, UINT)
{
    if (!drag_anchor_)
        return;
    const POINT scrolled = GetScrollPos();
    ScrollTo(scrolled.x + drag_anchor_->x - x, scrolled.y + drag_anchor_->y - y);
    drag_anchor_ = POINT{x, y};
}

void CVX_VornControlObjectPreviewScrollable::OnLButtonUp(int, int, UINT)
{
    ReleaseCapture();
}

// ---- Drawing ----

void CVX_VornControlObjectPreviewScrollable::Refresh()
{
    picture_.MarkStale();
    Invalidate();
}

// A line on every inch
void CVX_VornControlObjectPreviewScrollable::DrawGround(CVX_GraphicsContext& context)
{
    context.FillAll(PreviewPaper);
    if (!flags_.Has(PreviewFlag::Grid) || zoom_ * InternalUnitsFactor < 2)
        return;
    const Bounds extent = GetExtent();
    DrawFitted(context, GetFit(), [&] {
        for (double x = extent.left; x <= extent.right; x += InternalUnitsFactor) {
            context.MoveTo({x, extent.top});
            context.LineTo({x, extent.bottom});
        }
        for (double y = extent.top; y <= extent.bottom; y += InternalUnitsFactor) {
            context.MoveTo({extent.left, y});
            context.LineTo({extent.right, y});
        }
        context.SetSourceRgb(PreviewGrid);
        context.Stroke();
    });
}

void CVX_VornControlObjectPreviewScrollable::OnPaint(HDC dc)
{
    const auto draw_objects = [this](CVX_GraphicsContext& context) {
        DrawFitted(context, GetFit(), [&] {
            for (CVX_VornObject* object : objects_)
                object->Draw(context, DrawStrokes | DrawFills);
        });
    };
    const CVX_GraphicsContext& picture = picture_.Get(
        GetSize(), objects_, [this](CVX_GraphicsContext& context) { DrawGround(context); }, draw_objects);
    PresentPreview(picture, dc, [this](CVX_GraphicsContext& context) { DrawOverlay(context); });
}

#include "ui/printcut/scan_cut_preview.h"

#include "imaging/image.h"
#include "platform/drawing/theme.h"
#include "ui/design_dialogs/previews/object_preview.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr int margin = 10, handle_reach = 7; // pixels of the window
constexpr double zoom_step = 0.1;

} // namespace

using Preview = CVX_VornControlScanCutPreview;

Preview::CVX_VornControlScanCutPreview() : CVX_ControlScrollViewContent(L"WNDCLASS_CONTROLVORNSCANCUT")
{
    SetScrollView(view_);
}

void Preview::AttachParts(const CVX_Dialog& dialog, ItemId vertical_bar_id, ItemId horizontal_bar_id,
                          ItemId magnifier_id)
{
    vertical_.Attach(vertical_bar_id, dialog);
    horizontal_.Attach(horizontal_bar_id, dialog);
    magnifier_.Attach(magnifier_id, dialog);
    view_.SetBars(&vertical_, &horizontal_);
}

bool Preview::SetPicture(const CVX_Image& picture, Handles handles)
{
    ShowNothing();
    has_picture_ = picture_.Create(picture.width, picture.height, SurfaceKind::Picture);
    if (!has_picture_)
        return false;
    picture_.DrawImage(picture, 0, 0);
    handles_ = handles;
    const int inset = std::min(picture.width, picture.height) / 4;
    const double near = inset, right = picture.width - inset, bottom = picture.height - inset;
    points_ = {{{near, near}, {right, near}, {right, bottom}, {near, bottom}}};
    ZoomToFit();
    return true;
}

void Preview::ShowNothing()
{
    has_picture_ = false;
    magnifier_.Show(std::nullopt);
    view_.UpdateScrollBars(0, 0);
}

// ---- Zoom and position ----

SIZE Preview::GetContentSize() const
{
    const auto zoomed = [this](int length) { return static_cast<int>(length * zoom_) + 2 * margin; };
    return has_picture_ ? SIZE{zoomed(picture_.Width()), zoomed(picture_.Height())} : SIZE();
}

Point Preview::GetOffset() const
{
    const SIZE room = GetSize(), content = GetContentSize();
    const POINT scrolled = GetScrollPos();
    return Point(margin + std::max((room.cx - content.cx) / 2, 0) - scrolled.x,
                 margin + std::max((room.cy - content.cy) / 2, 0) - scrolled.y);
}

void Preview::SetZoom(double zoom)
{
    const POINT scrolled = GetScrollPos();
    const double growth = zoom / std::exchange(zoom_, zoom);
    view_.UpdateScrollBars(static_cast<int>(scrolled.x * growth), static_cast<int>(scrolled.y * growth));
}

void Preview::ZoomIn()
{
    SetZoom(zoom_ + zoom_step);
}

void Preview::ZoomOut()
{
    SetZoom(std::min(zoom_, std::max(zoom_ - zoom_step, zoom_step)));
}

void Preview::ZoomToFit()
{
    const auto fit = [](int room, int length) { return std::max(room, 1) / double(length + 2 * margin); };
    const double filling =
        has_picture_ ? std::min(fit(GetWidth(), picture_.Width()), fit(GetHeight(), picture_.Height())) : 1;
    zoom_ = std::max(filling - 0.02, filling * 0.9); // the second for large pictures
    view_.UpdateScrollBars(0, 0);
}

// ---- Dragging ----

void Preview::OnLButtonDown(int x, int y, UINT)
{
    const Point pressed = ToPicture(x, y);
    for (const Corner corner : {TopLeft, TopRight, BottomRight, BottomLeft}) {
        const Point off = pressed - points_[corner];
        if (!has_picture_ || std::max(std::abs(off.x), std::abs(off.y)) > handle_reach / zoom_)
            continue;
        SetCapture();
        grab_ = {corner, {x, y}, points_[corner], off};
        magnifier_.Show(points_[corner]);
        return;
    }
}

void Preview::OnMouseMove(int x, int y, UINT keys)
{
    if (!grab_)
        return;
    const Point moved(x - grab_->mouse.x, y - grab_->mouse.y);
    grab_->is_dragging |= std::max(std::abs(moved.x), std::abs(moved.y)) > 1;
    if (!grab_->is_dragging)
        return;
    Point& point = points_[grab_->corner];
    if (keys & MK_SHIFT) { // one pixel of the picture for each of the window
        point = grab_->reference + moved;
    } else {
        point = grab_->reference = ToPicture(x, y) - grab_->offset;
        grab_->mouse = {x, y};
    }
    magnifier_.Show(point);
    Invalidate();
}

// ---- Drawing ----

void Preview::Refresh()
{
    is_drawn_ = false;
    Invalidate();
}

void Preview::DrawPicture(CVX_GraphicsContext& context, Point offset, double zoom) const
{
    context.FillAll(PreviewPaper);
    context.Save();
    cairo_translate(context.Cairo(), offset.x, offset.y);
    cairo_scale(context.Cairo(), zoom, zoom);
    cairo_set_source_surface(context.Cairo(), picture_.Surface(), 0, 0);
    cairo_paint(context.Cairo());
    context.Restore();
}

void Preview::DrawHandles(CVX_GraphicsContext& context, Point offset, double zoom, double reach) const
{
    const auto place = [&](size_t corner) { return offset + points_[corner] * zoom; };
    if (handles_ == Handles::Corners) {
        context.MoveTo(place(BottomLeft));
        for (size_t corner = 0; corner < points_.size(); corner++)
            context.LineTo(place(corner));
        context.SetSourceRgb(RGB(0, 255, 0));
        context.Stroke();
    }
    for (size_t corner = 0; corner < points_.size(); corner++) {
        const Point at = place(corner);
        if (handles_ == Handles::Corners) {
            context.AddRectangle(at - Point{reach, reach}, 2 * reach, 2 * reach);
        } else {
            for (const Point arm : {Point{reach, 0}, Point{0, reach}}) {
                context.MoveTo(at - arm);
                context.LineTo(at + arm);
            }
        }
        context.SetSourceRgb(handles_ == Handles::Corners ? RGB(255, 0, 0) : mark_colors[corner]);
        context.Stroke();
    }
}

void Preview::OnPaint(HDC dc)
{
    if (!std::exchange(is_drawn_, true)) {
        zoomed_.Create(GetWidth(), GetHeight(), SurfaceKind::Window);
        if (has_picture_)
            DrawPicture(zoomed_, GetOffset(), zoom_);
        else
            zoomed_.FillAll(RGB(0, 0, 0));
    }
    PresentPreview(zoomed_, dc, [this](CVX_GraphicsContext& context) {
        if (has_picture_)
            DrawHandles(context, GetOffset(), zoom_, handle_reach);
    });
}

Preview::CVX_VornControlScanCutZoomPreview::CVX_VornControlScanCutZoomPreview(const Preview& preview)
    : DrawnControl(L"WNDCLASS_CONTROLVORNSCANCUTZOOM"), preview_(preview)
{
    takes_focus_ = false;
}

void Preview::CVX_VornControlScanCutZoomPreview::Show(std::optional<Point> center)
{
    center_ = center;
    Invalidate();
}

void Preview::CVX_VornControlScanCutZoomPreview::OnPaint(HDC dc)
{
    CVX_GraphicsContext view;
    view.Create(GetWidth(), GetHeight(), SurfaceKind::Window);
    const Point center = center_.value_or(Point());
    const Point offset(GetWidth() / 2 - std::trunc(center.x), GetHeight() / 2 - std::trunc(center.y));
    if (center_)
        preview_.DrawPicture(view, offset, 1);
    else
        view.FillAll(theme::Field);
    PresentPreview(view, dc, [&](CVX_GraphicsContext& context) {
        if (center_)
            preview_.DrawHandles(context, offset, 1, 2 * handle_reach);
    });
}

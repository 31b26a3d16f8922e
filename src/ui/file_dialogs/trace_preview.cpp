#include "ui/file_dialogs/trace_preview.h"

#include "document/objects/drawing.h"
#include "geometry/units.h"

void TracePreview::SetPicture(const CVX_Image& picture, PictureSurfaces surfaces)
{
    picture_ = &picture;
    surfaces_ = std::move(surfaces);
    place_ = {0, 0, picture.width * InternalUnitsFactor / std::max(picture.dpiX, 1),
              picture.height * InternalUnitsFactor / std::max(picture.dpiY, 1)};
    border_ = 8;
    SetOutlines(nullptr);
    ZoomTo(place_);
}

void TracePreview::SetOutlines(CVX_VornObject* outlines)
{
    outlines_ = outlines;
    ReplaceObjects(outlines ? ObjectLinks{outlines} : ObjectLinks());
    Refresh();
}

void TracePreview::SetLook(int opacity_percent, bool show_nodes)
{
    opacity_ = opacity_percent / 100.0;
    show_nodes_ = show_nodes;
    Refresh();
}

// An offset may reach beyond the picture.
Bounds TracePreview::GetExtent() const
{
    const Bounds& traced = GetObjectsBounds();
    return {std::min(0.0, traced.left), std::min(0.0, traced.top), std::max(place_.right, traced.right),
            std::max(place_.bottom, traced.bottom)};
}

void TracePreview::DrawGround(CVX_GraphicsContext& context)
{
    context.FillAll(PreviewPaper);
    if (!picture_)
        return;
    constexpr double most_pixels = 1 << 25; // else the window would stand still at a close look
    const double finest = std::sqrt(most_pixels / picture_->width / picture_->height);
    const double scale = std::min(finest, GetZoom() * context.Fineness() * place_.right / picture_->width);
    const CVX_GraphicsContext* surface = surfaces_.Find(scale);
    if (!surface && !(surface = surfaces_.AddKept(scale)) && !(surface = surfaces_.Add(*picture_, scale)))
        return;
    DrawFitted(context, GetFit(), [&] {
        cairo_scale(context.Cairo(), place_.right / surface->Width(), place_.bottom / surface->Height());
        PaintPicture(context.Cairo(), *surface, CAIRO_EXTEND_NONE, opacity_, false);
    });
}

void TracePreview::DrawOverlay(CVX_GraphicsContext& context)
{
    if (outlines_ && show_nodes_)
        DrawFitted(context, GetFit(), [&] { outlines_->Draw(context, DrawNodeMarks | DrawSmallNodeMarks); });
}

void TracePreview::OnLButtonDown(int x, int y, UINT keys)
{
    pressed_ = {x, y};
    CVX_VornControlObjectPreviewScrollable::OnLButtonDown(x, y, keys);
}

void TracePreview::OnLButtonUp(int x, int y, UINT keys)
{
    CVX_VornControlObjectPreviewScrollable::OnLButtonUp(x, y, keys);
    if (!picture_ || std::abs(x - pressed_.x) + std::abs(y - pressed_.y) > 3)
        return;
    const Point place = PixelToDocument({x, y});
    const double column = place.x / place_.right * picture_->width, row = place.y / place_.bottom * picture_->height;
    if (column < 0 || row < 0 || column >= picture_->width || row >= picture_->height)
        return;
    const uint8_t* pixel = picture_->Row(static_cast<int>(row)) + 4 * static_cast<int>(column);
    const auto on_white = [&](int i) { return (pixel[i] * pixel[3] + 255 * (255 - pixel[3])) / 255; };
    color_event.Fire(RGB(on_white(0), on_white(1), on_white(2)));
}

#include "ui/design_dialogs/previews/object_preview.h"

#include "operations/previews.h"
#include "platform/drawing/theme.h"

namespace {

void DrawGrid(CVX_GraphicsContext& context)
{
    constexpr int spacing = 16;
    context.FillAll(PreviewPaper);
    for (int x = spacing; x <= context.Width(); x += spacing)
        context.FillRect({x, 0, x + 1, context.Height()}, PreviewGrid);
    for (int y = spacing; y <= context.Height(); y += spacing)
        context.FillRect({0, y, context.Width(), y + 1}, PreviewGrid);
}

} // namespace

void PresentPreview(const CVX_GraphicsContext& picture, HDC dc,
                    const std::function<void(CVX_GraphicsContext&)>& draw_overlay)
{
    CVX_GraphicsContext shown;
    shown.Create(picture.Width(), picture.Height(), SurfaceKind::Window);
    picture.PaintRectTo(shown);
    cairo_set_line_width(shown.Cairo(), 1);
    draw_overlay(shown);
    cairo_set_line_width(shown.Cairo(), 2); // half of it lies outside
    shown.AddRectangle({0, 0}, shown.Width(), shown.Height());
    shown.SetSourceRgb(theme::Edge);
    shown.Stroke();
    shown.BlitToDC(0, 0, dc, 0, 0, shown.Width(), shown.Height());
}

void CVX_VornControlObjectPreview::SetObjects(const ObjectLinks& objects, Flags<PreviewFlag> flags)
{
    flags_ = flags;
    list_.objects.clear();
    CollectLeafObjects(list_.objects, objects, false);
    Refresh();
}

void CVX_VornControlObjectPreview::SetObject(CVX_VornObject* object, Flags<PreviewFlag> flags)
{
    SetObjects(object ? ObjectLinks{object} : ObjectLinks(), flags);
}

void CVX_VornControlObjectPreview::Refresh()
{
    picture_.MarkStale();
    Invalidate();
}

CVX_Rect CVX_VornControlObjectPreview::GetTargetRect() const
{
    const SIZE size = GetSize();
    const int margin = std::min(size.cx / 20, size.cy / 4); // a flat control keeps room for the objects
    return {margin, margin, size.cx - margin, size.cy - margin};
}

Point CVX_VornControlObjectPreview::PixelToDocument(POINT pixel)
{
    const PreviewFit& fit = GetFit();
    return Point{double(pixel.x), double(pixel.y)} / fit.scale - fit.translation;
}

DrawFlags CVX_VornControlObjectPreview::GetDrawFlags() const
{
    return DrawStrokes | DrawSourceItself | (flags_.Has(PreviewFlag::Filled) ? DrawFills : StrokeInLayerColor) |
           FlagIf(flags_.Has(PreviewFlag::Nodes), DrawNodeMarks | DrawSmallNodeMarks);
}

void CVX_VornControlObjectPreview::FitToView(CVX_GraphicsContext& context)
{
    DrawObjectListPreview(list_, context, GetTargetRect(), GetDrawFlags());
}

void CVX_VornControlObjectPreview::OnPaint(HDC dc)
{
    const auto draw_objects = [this](CVX_GraphicsContext& context) { FitToView(context); };
    PresentPreview(picture_.Get(GetSize(), list_.objects, DrawGrid, draw_objects), dc,
                   [this](CVX_GraphicsContext& context) { DrawOverlay(context); });
}

// ---- With a step of a path ----

void CVX_VornControlObjectPathPreview::SetObjects(const ObjectLinks& objects)
{
    highlighted_ = nullptr;
    CVX_VornControlObjectPreview::SetObjects(objects, PreviewFlag::Nodes);
}

void CVX_VornControlObjectPathPreview::HighlightItem(const CVX_VornPathCommand* step)
{
    if (step)
        highlighted_ = step;
    Invalidate();
}

void CVX_VornControlObjectPathPreview::DrawOverlay(CVX_GraphicsContext& context)
{
    if (highlighted_)
        DrawPathPreview(list_, highlighted_, context, GetTargetRect());
}

#include "ui/design_dialogs/previews/line_placing_preview.h"

#include "geometry/units.h"
#include "platform/drawing/theme.h"

Point LinePlacingPreview::PlaceOf(POINT pixel)
{
    return PixelToDocument(pixel) / InternalUnitsFactor;
}

void LinePlacingPreview::OnLButtonDown(int x, int y, UINT)
{
    pointer_ = {x, y};
    dragged_ = BeginLine(PlaceOf(pointer_));
    if (dragged_ != Line::None)
        SetCapture();
    Invalidate();
}

void LinePlacingPreview::OnMouseMove(int x, int y, UINT)
{
    pointer_ = {x, y};
    if (dragged_ != Line::None)
        Invalidate();
}

void LinePlacingPreview::OnLButtonUp(int x, int y, UINT)
{
    if (dragged_ == Line::None)
        return;
    ReleaseCapture();
    EndLine(PlaceOf({x, y}));
}

void LinePlacingPreview::OnCaptureLost()
{
    dragged_ = Line::None;
    Invalidate();
}

bool LinePlacingPreview::OnSetCursor()
{
    const Line line = dragged_ != Line::None ? dragged_ : FindLineAt(PlaceOf(GetCursorPos()));
    if (line != Line::None)
        SetCursor(LoadSystemCursor(line == Line::Horizontal ? IDC_SIZENS : IDC_SIZEWE));
    return line != Line::None;
}

void LinePlacingPreview::DrawOverlay(CVX_GraphicsContext& context)
{
    if (dragged_ == Line::Horizontal)
        context.FillRect({0, pointer_.y, context.Width(), pointer_.y + 1}, theme::Accent);
    else if (dragged_ == Line::Vertical)
        context.FillRect({pointer_.x, 0, pointer_.x + 1, context.Height()}, theme::Accent);
}

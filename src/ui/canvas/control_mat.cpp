// The view: size of the mat, zoom and scroll position.
#include "ui/canvas/control_mat.h"

#include "document/objects/drawing.h"
#include "ui/canvas/canvas_pictures.h"
#include "ui/workspace/lengths.h"

namespace {

constexpr double K = InternalUnitsFactor;
constexpr double FitFrame = 40; // the border and band at 100 %

// Projects take a zoom between 0.01 and 100, without these two.
double WithinZoomBounds(double zoom)
{
    return std::clamp(zoom, 0.0101, 99.99);
}

} // namespace

CVX_VornControlMatUI::CVX_VornControlMatUI(CVX_VornWorkspaceUI& workspace)
    : FingerControl(L"WNDCLASS_CONTROLVORNPAGE"), workspace_(workspace),
      pictures_(std::make_unique<CanvasPictures>(*this, [this](const CVX_Rect& area) { ShowDrawn(area); }))
{
    InstallTool(CVX_VornToolType::Arrow, std::make_unique<CVX_VornToolUI>(*this)); // until the real ones come
}

CVX_VornControlMatUI::~CVX_VornControlMatUI()
{
    DiscardEdit();
    drag_.mode = DragMode::None;
}

bool CVX_VornControlMatUI::OnAttach()
{
    view_.client = GetSize();
    UpdateMat();
    return true;
}

void CVX_VornControlMatUI::OnSize(int width, int height)
{
    view_.client = {width, height};
    RedrawView();
}

void CVX_VornControlMatUI::UpdateMat()
{
    // Without a project the view keeps the size it had.
    if (const CVX_VornProject* project = workspace_.GetCurrentProject())
        project->GetDisplayedMatSize(view_.width, view_.height);
    Redraw(RedrawFlag::Mat);
}

// ---- Zooming and scrolling ----

void CVX_VornControlMatUI::SetZoom(double zoom)
{
    // Written as a negation so that NaN is turned away along with zero and negative values. The
    // clamp below would let NaN through.
    if (!(zoom > 0))
        return;
    view_.zoom = CurrentZoom = WithinZoomBounds(zoom);
    // Noted only while an edit is open. HideFeedback then redraws the whole page layer instead of
    // just the areas of the feedback.
    drag_.view_moved = drag_.edit.has_value();
    RedrawView();
}

void CVX_VornControlMatUI::ZoomAt(double zoom, double x, double y)
{
    SetZoom(zoom);
    // The ranges have to match the new zoom before a position within them is set.
    workspace_.UpdateScrollRanges();
    const SIZE range = GetScrollRange();
    const POINT origin = view_.Origin();
    const auto centering = [&](int start, double place, int size, int largest) {
        // A start of 20, a place at 10 units with 100 pixels each and a window of 800 give 20 +
        // 1000 - 400 = 620, then limited to the largest position. Places too near the start give
        // 0.
        const double position = start + place * view_.PixelsPerUnit() - size * 0.5;
        return position > 0 ? static_cast<int>(std::lround(std::min<double>(position, largest))) : 0;
    };
    workspace_.SetScrollPosition(centering(origin.x, x, view_.client.cx, range.cx),
                                 centering(origin.y, y, view_.client.cy, range.cy));
}

void CVX_VornControlMatUI::ZoomAround(double zoom, Point at, POINT pixel)
{
    // Bounded first, because the shift below has to be reckoned with the zoom that will really
    // apply.
    zoom = WithinZoomBounds(zoom);
    const Point middle = ToPoint({view_.client.cx, view_.client.cy}) / 2;
    // Finds the point that must be in the middle for the given one to end up under the pixel. With
    // a window 800 wide, pixel 200 and 100 pixels to a unit, that is 2 units to the right of it.
    const Point centered = at + (middle - ToPoint(pixel)) / (K * zoom);
    workspace_.SetZoom(zoom, centered.x, centered.y);
}

double CVX_VornControlMatUI::GetNextZoom(bool in) const
{
    constexpr double Step = 0.1;
    const double zoom = view_.zoom;
    // Stepping out stops at 0.1, but a smaller zoom stays as it is instead of jumping up: 0.15
    // becomes 0.1, and 0.04 remains 0.04.
    return in ? zoom + Step : std::max(zoom - Step, std::min(zoom, Step)); // a long mat fits with less
}

double CVX_VornControlMatUI::ZoomToRect(const Bounds& internal)
{
    // One side may be zero, as with a straight line. Dividing by it gives infinity, so the other
    // side decides. With both zero the zoom stays.
    if (internal.Width() > 0 || internal.Height() > 0) {
        const double zoom = std::min(view_.client.cx / internal.Width(), view_.client.cy / internal.Height());
        workspace_.SetZoom(WithinZoomBounds(zoom), internal.Center().x / K, internal.Center().y / K);
    }
    return view_.zoom;
}

void CVX_VornControlMatUI::OnScrollChanged()
{
    const POINT bars = workspace_.GetScrollPosition();
    const POINT before = std::exchange(view_.scroll, {std::max(bars.x, 0), std::max(bars.y, 0)});
    if (before == view_.scroll)
        return;
    drag_.view_moved = drag_.edit.has_value();
    pictures_->page.Scroll(view_);
    pictures_->top_ruler.InvalidateAll();
    pictures_->left_ruler.InvalidateAll();
    RecomposeAll();
}

SIZE CVX_VornControlMatUI::GetContentSize() const
{
    const SIZE layout = view_.GetLayoutSize();
    return {layout.cx + 2 * MatView::Margin, layout.cy + 2 * MatView::Margin};
}

SIZE CVX_VornControlMatUI::GetScrollRange() const
{
    const SIZE content = GetContentSize();
    const auto beyond = [&](double length, int whole, int size) {
        // Whether the mat fits is asked first, so one that does gets no range even if its margins
        // reach past the window.
        return view_.Fits(length, size) ? 0 : std::max(whole - size, 0);
    };
    return {beyond(view_.width, content.cx, view_.client.cx), beyond(view_.height, content.cy, view_.client.cy)};
}

double CVX_VornControlMatUI::GetFitZoom(bool width_only) const
{
    // The frame grows with the zoom and so belongs in the divisor, while the fixed margin comes
    // off the window. With 520 pixels left and a mat of 1000 internal units, the zoom is 520 /
    // 1040 = 0.5.
    const double across = (view_.client.cx - MatView::FitMargin) / (K * view_.width + FitFrame);
    const double down = (view_.client.cy - MatView::FitMargin) / (K * view_.height + FitFrame);
    return WithinZoomBounds(width_only ? across : std::min(across, down));
}

// ---- Places ----

double CVX_VornControlMatUI::GetUnitFactor() const
{
    return UnitFactor(workspace_.GetUnits());
}

// A part of the way into the mat, or into the window where the mat is larger. In pixels.
Point CVX_VornControlMatUI::GetPartOfView(int divisor) const
{
    const POINT origin = view_.Origin();
    const auto part = [&](int start, int whole_units, int size) -> double {
        const double length = whole_units * view_.PixelsPerUnit();
        // A start of 100, a length of 400 and a divisor of 4 give 200. If the mat ends beyond the
        // window, the window's size is divided instead, in whole pixels.
        return start + length > size ? size / divisor : length / divisor + start;
    };
    return {part(origin.x, view_.WholeWidth(), view_.client.cx), part(origin.y, view_.WholeHeight(), view_.client.cy)};
}

Point CVX_VornControlMatUI::GetViewCentre() const
{
    return ScreenToDocument(GetPartOfView(2));
}

Point CVX_VornControlMatUI::GetClientCentre() const
{
    return ScreenToDocument(ToPoint({view_.client.cx, view_.client.cy}) / 2);
}

Point CVX_VornControlMatUI::GetPlacementPoint() const
{
    const Point quarter = GetPartOfView(4);
    const POINT origin = view_.Origin();
    const auto in_view = [&](double place, int start, int size) {
        // Moves the place to at least 0.3 units into the mat, though this push ends at the
        // window's middle. With a start of 20, 100 pixels to a unit and a window of 800, a quarter
        // point at 30 moves to 50.
        return std::max(place, std::min(start + 0.3 * view_.PixelsPerUnit(), size / 2.0));
    };
    return ScreenToDocument(
        {in_view(quarter.x, origin.x, view_.client.cx), in_view(quarter.y, origin.y, view_.client.cy)});
}

bool CVX_VornControlMatUI::IsDocumentPointVisible(Point point) const
{
    return Bounds::Of({}, ToPoint({view_.client.cx, view_.client.cy})).Contains(DocumentToScreen(point));
}

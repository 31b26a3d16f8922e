// Guide lines are dragged out of the rulers, moved by their marks there, and removed by dragging them back.
#include "ui/canvas/control_mat.h"
#include "ui/canvas/overlays.h"
#include "ui/workspace/unsaved.h"

namespace {

constexpr double Reach = 2; // in pixels: of a mark, and before a press means a new line

bool IsHorizontal(DragMode mode)
{
    return mode == DragMode::NewHorizontalGuideline || mode == DragMode::HorizontalGuideline;
}

// Through the point and all of the window, in user units
Bounds GetLineThrough(const MatView& view, Point point, bool horizontal)
{
    const Point from = view.ScreenToDocument({}), to = view.ScreenToDocument(ToPoint({view.client.cx, view.client.cy}));
    return horizontal ? Bounds{from.x, point.y, to.x, point.y} : Bounds{point.x, from.y, point.x, to.y};
}

} // namespace

void CVX_VornControlMatUI::PressRuler()
{
    const CVX_VornPage& page = *workspace_.GetCurrentPage();
    if (!page.guidelines_shown)
        return;
    const bool on_left_ruler = pointer_.x <= MatView::RulerSize; // which has the marks of the horizontal lines
    const Point at = GetCursorDocumentPos();
    const auto& guidelines = on_left_ruler ? page.guidelines.Horizontal() : page.guidelines.Vertical();
    const auto found = std::ranges::find_if(guidelines, [&](const auto& guideline) {
        const double distance = std::abs(guideline->GetPosition() - (on_left_ruler ? at.y : at.x));
        return guideline->visible && !guideline->locked && distance * view_.PixelsPerUnit() < Reach - 1e-9;
    });
    dragged_guideline_ = found != guidelines.end() ? found->get() : nullptr;
    if (dragged_guideline_)
        BeginDrag(at, on_left_ruler ? DragMode::HorizontalGuideline : DragMode::VerticalGuideline);
    else
        BeginDrag(at, on_left_ruler ? DragMode::NewVerticalGuideline : DragMode::NewHorizontalGuideline);
}

void CVX_VornControlMatUI::DragGuideline()
{
    const bool horizontal = IsHorizontal(drag_.mode);
    drag_.current = GetCursorDocumentPos();
    const Point way = (drag_.current - drag_.start) * view_.PixelsPerUnit();
    if (!dragged_guideline_ && !drag_.started && std::round(horizontal ? way.y : way.x) <= Reach)
        return;
    drag_.mode = horizontal ? DragMode::HorizontalGuideline : DragMode::VerticalGuideline;
    drag_.started = true;
    ShowFeedback(Scaled(GetLineThrough(view_, drag_.current, horizontal), InternalUnitsFactor), 10);
}

void CVX_VornControlMatUI::DrawDraggedGuideline(CVX_GraphicsContext& context) const
{
    if (drag_.IsOnGuideline() && drag_.started)
        overlay::DrawDashedRectangle(context, view_, GetLineThrough(view_, drag_.current, IsHorizontal(drag_.mode)),
                                     overlay::Blue);
}

void CVX_VornControlMatUI::DropGuideline()
{
    CVX_VornPage* page = workspace_.GetCurrentPage();
    if (!page || !drag_.started)
        return;
    const bool horizontal = IsHorizontal(drag_.mode);
    if ((horizontal ? pointer_.y : pointer_.x) < MatView::RulerSize) {
        if (!dragged_guideline_)
            return;
        page->guidelines.Remove(dragged_guideline_);
    } else if (dragged_guideline_) {
        dragged_guideline_->x = drag_.current.x;
        dragged_guideline_->y = drag_.current.y;
    } else {
        auto guideline = std::make_unique<CVX_VornGuideline>();
        guideline->kind = horizontal ? GuidelineKind::Horizontal : GuidelineKind::Vertical;
        guideline->x = drag_.current.x;
        guideline->y = drag_.current.y;
        page->guidelines.Add(std::move(guideline));
    }
    dragged_guideline_ = nullptr;
    MarkUnsaved(workspace_);
    Redraw();
}

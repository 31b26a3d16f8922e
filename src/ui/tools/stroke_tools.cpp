// Tools that follow the hand: pencil, brush, eraser and lasso.
#include "document/objects/freehand.h"
#include "document/style/default_style.h"
#include "foundation/settings/preferences.h"
#include "imaging/graphics_context.h"
#include "resources/strings/tools.h"
#include "ui/canvas/overlays.h"
#include "ui/tools/drag_tool.h"
#include "ui/tools/tool_makers.h"

#include <numbers>

namespace {

constexpr double K = InternalUnitsFactor;

template<class Stroke>
class StrokeTool : public DragTool {
public:
    explicit StrokeTool(CVX_VornControlMatUI& canvas, DragMode mode = DragMode::Stroke) : DragTool(canvas, mode) {}

    void OnMouseMove(const Pointer& pointer) override
    {
        if (IsDragging()) {
            for (const POINT pixel : canvas_.GetPassedPixels())
                TrackDrag(canvas_.ScreenToDocument(ToPoint(pixel)));
        }
        DragTool::OnMouseMove(pointer);
    }

protected:
    virtual void SetUp(Stroke&) {}
    virtual double GetReach() const { return 1; } // beside its points, in internal units
    virtual void Apply(ObjectPtr shape) = 0;      // none when the stroke made none

    std::optional<Stroke> stroke_; // while the button is held

private:
    void StartDrag() override
    {
        SetUp(stroke_.emplace());
        stroke_->AddPoint(Drag().start.x, Drag().start.y);
    }

    void TrackDrag(Point at) override
    {
        const Point from = std::exchange(Drag().current, at);
        if (from == at)
            return;
        stroke_->AddPoint(at.x, at.y);
        canvas_.AddFeedback(Grown(Bounds::Of(from * K, at * K), GetReach()));
    }

    void FinishDrag() override
    {
        ObjectPtr shape = stroke_->Finish();
        stroke_.reset();
        Apply(std::move(shape));
    }
};

class CVX_VornToolUI_DrawFreehand : public StrokeTool<CVX_VornObjectShapeFreehand> {
    using StrokeTool::StrokeTool;

    void SetUp(CVX_VornObjectShapeFreehand& stroke) override
    {
        stroke.smoothing = std::max(GetPreferences().freehand_smooth, 0.0);
        stroke.fineness = std::max(canvas_.GetZoom(), 1.0);
    }

    void Apply(ObjectPtr shape) override
    {
        const Bounds bounds = shape ? shape->GetBounds() : Bounds();
        if (bounds.Width() == 0 && bounds.Height() == 0)
            return; // a click: nobody would see it, or find it before the machine does
        GetDefaultStyle().ApplyStroke(*shape);
        shape->SetFillType(FillType::None);
        AddDrawnObject(canvas_, std::move(shape));
    }

    void DrawFeedback(CVX_GraphicsContext& context) override
    {
        if (!stroke_)
            return;
        for (const Point point : stroke_->Points())
            context.LineTo(point);
        overlay::StrokeOverAnything(context);
    }
};

class CVX_VornToolUI_SelectLasso : public StrokeTool<CVX_VornObjectShapeFreehandLasso> {
public:
    explicit CVX_VornToolUI_SelectLasso(CVX_VornControlMatUI& canvas) : StrokeTool(canvas, DragMode::Lasso) {}

private:
    void Apply(ObjectPtr loop) override
    {
        Selection().Clear();
        if (loop && !loop->Path().Subpaths().empty())
            Page()->Root().SelectInsidePath(*loop->Path().Subpaths().front(), &Selection(),
                                            FlagIf(canvas_.IsShiftDown(), TouchingCounts));
        Workspace().UpdateTextObjects();
    }

    void DrawFeedback(CVX_GraphicsContext& context) override
    {
        if (stroke_)
            overlay::DrawDashedLine(context, canvas_.GetView(), stroke_->Points(), overlay::Blue);
    }
};

// A stroke with a width, whose tip is shown at the pointer
class BroadStrokeTool : public StrokeTool<CVX_VornObjectShapeFreehandBrush> {
public:
    using StrokeTool::StrokeTool;

    void OnToolChanged() override { tip_.reset(); }

    void OnMouseMove(const Pointer& pointer) override
    {
        tip_ = pointer.at * K;
        OnOptionsChanged();
        StrokeTool::OnMouseMove(pointer);
    }

    void OnOptionsChanged() override // the tip may have grown
    {
        if (tip_)
            canvas_.ShowFeedback(Grown(Bounds::Of(*tip_), GetReach()));
    }

    void DrawFeedback(CVX_GraphicsContext& context) override
    {
        context.SetSourceRgb(0);
        if (stroke_)
            DrawStroke(context);
        if (!tip_)
            return;
        const double radius = GetReach();
        cairo_new_path(context.Cairo());
        if (GetShape() == BrushShape::Square)
            context.AddRectangle(*tip_ - Point{radius, radius}, 2 * radius, 2 * radius);
        else
            cairo_arc(context.Cairo(), tip_->x, tip_->y, radius, 0, 2 * std::numbers::pi);
        overlay::StrokeOverAnything(context);
    }

protected:
    virtual BrushShape GetShape() const = 0;
    virtual double GetThickness() const = 0;
    virtual void DrawStroke(CVX_GraphicsContext& context) const { stroke_->DrawStroke(context); }

private:
    // One that is wider than any mat paints no more, and its outline would have millions of points.
    double GetReach() const override { return std::clamp(GetThickness(), 0.0, 200.0) * K / 2; }
    void SetUp(CVX_VornObjectShapeFreehandBrush& stroke) override { stroke.SetBrush(GetShape(), 2 * GetReach() / K); }

    std::optional<Point> tip_; // in internal units
};

class CVX_VornToolUI_DrawBrush : public BroadStrokeTool {
    using BroadStrokeTool::BroadStrokeTool;

    BrushShape GetShape() const override { return static_cast<BrushShape>(GetPreferences().brush_shape == 1); }
    double GetThickness() const override { return GetPreferences().brush_thick; }

    void Apply(ObjectPtr shape) override
    {
        if (!shape)
            return;
        GetDefaultStyle().ApplyStroke(*shape);
        GetDefaultStyle().ApplyFill(*shape);
        AddDrawnObject(canvas_, std::move(shape));
    }
};

class CVX_VornToolUI_Erase : public BroadStrokeTool {
    using BroadStrokeTool::BroadStrokeTool;

    BrushShape GetShape() const override { return static_cast<BrushShape>(GetPreferences().erase_shape == 1); }
    double GetThickness() const override { return GetPreferences().erase_thick; }

    void DrawStroke(CVX_GraphicsContext& context) const override
    {
        if (GetPreferences().erase_inverse)
            return stroke_->DrawStroke(context);
        stroke_->AddStrokeToPath(context);
        cairo_set_fill_rule(context.Cairo(), CAIRO_FILL_RULE_WINDING);
        context.Clip(false);
        canvas_.PaintMat(context);
        context.Restore();
    }

    void Apply(ObjectPtr outline) override
    {
        if (!outline)
            return;
        EditScope edit(Workspace(), text::Erase, Record::Page);
        Selection().Clear();
        const int changed = GetPreferences().erase_inverse
                                ? Page()->UniteWithOutline(std::move(outline))
                                : Page()->EraseWithOutline(*outline, GetPreferences().erase_keep_closed, edit.Undo());
        CommitIf(changed > 0, edit);
        Workspace().RefreshPropertySections();
    }
};

} // namespace

ToolPtr MakeStrokeTool(CVX_VornControlMatUI& canvas, CVX_VornToolType type)
{
    switch (type) {
    case CVX_VornToolType::DrawBrush: return std::make_unique<CVX_VornToolUI_DrawBrush>(canvas);
    case CVX_VornToolType::Erase: return std::make_unique<CVX_VornToolUI_Erase>(canvas);
    case CVX_VornToolType::SelectLasso: return std::make_unique<CVX_VornToolUI_SelectLasso>(canvas);
    default: return std::make_unique<CVX_VornToolUI_DrawFreehand>(canvas);
    }
}

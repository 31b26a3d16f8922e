// Tools that work along a straight line: gradient, ruler, knife and stencil bridge.
#include "foundation/settings/preferences.h"
#include "imaging/graphics_context.h"
#include "operations/knife.h"
#include "operations/stencil.h"
#include "resources/strings/tools.h"
#include "ui/canvas/overlays.h"
#include "ui/canvas/transform_feedback.h"
#include "ui/tools/drag_tool.h"
#include "ui/tools/tool_makers.h"

namespace {

constexpr double K = InternalUnitsFactor;

class LineTool : public DragTool {
public:
    LineTool(CVX_VornControlMatUI& canvas, DragMode mode, uint32_t color) : DragTool(canvas, mode), color_(color) {}

    void DrawFeedback(CVX_GraphicsContext& context) override
    {
        const Point ends[] = {Drag().start * K, Drag().current * K};
        if (IsDragging())
            overlay::DrawDashedLine(context, canvas_.GetView(), ends, color_);
    }

protected:
    virtual bool SnapsWithShift() const { return true; }
    virtual double GetReach() const { return 1; } // of what is drawn beside the line, in internal units

    void TrackDrag(Point at) override
    {
        const Point start = Drag().start;
        Drag().current = SnapsWithShift() && canvas_.IsShiftDown() ? start + SnapToEighths(at - start) : at;
        canvas_.ShowFeedback(Grown(Bounds::Of(start * K, Drag().current * K), GetReach()), 10);
    }

    bool HasLength() const { return Drag().start != Drag().current; }

    // Hands the operation what the line crosses, and lets `run` say how many objects it changed.
    template<class Run>
    void WorkOnCrossedObjects(CVX_VornObjectUtilsBase& operation, TextId undo_name, Run run)
    {
        const Point from = Drag().start, to = Drag().current;
        const ObjectLinks before = Selection().Objects();
        Selection().Clear();
        if (HasLength())
            Page()->SelectAlongLine(from.x, from.y, to.x, to.y); // hidden and locked ones refuse
        const ObjectLinks crossed = Selection().Objects();
        Selection().Clear();
        Workspace().RefreshPropertySections();
        if (crossed.empty())
            return;
        for (CVX_VornObject* object : before) // undo brings them back
            Selection().AddObject(object, false, true);
        EditScope edit(Workspace(), undo_name, Record::Page);
        Selection().Clear();
        for (CVX_VornObject* top : GetTopObjects(crossed))
            top->ApplyIdentity(0);
        operation.AddObjects(crossed);
        CommitIf(run(from, to) > 0, edit);
    }

private:
    const uint32_t color_;
};

class CVX_VornToolUI_Gradient : public LineTool {
public:
    explicit CVX_VornToolUI_Gradient(CVX_VornControlMatUI& canvas) : LineTool(canvas, DragMode::Line, overlay::Blue) {}

    bool HasHighlights() const override { return true; }
    void DrawHighlights(CVX_GraphicsContext& context) override { Selection().DrawSelected(context, DrawGradientAxis); }

private:
    bool SnapsWithShift() const override { return false; }

    void FinishDrag() override
    {
        if (!HasLength() || Selection().IsEmpty())
            return;
        EditScope edit(Workspace(), text::Fill, Record::Items);
        Selection().AddSimpleAppearanceUndoItems(*edit.Undo(), CVX_UndoRecorder::Property::Fill);
        for (CVX_VornObject* object : Selection().Objects())
            object->SetGradientGeometry(Drag().start.x, Drag().start.y, Drag().current.x, Drag().current.y);
        edit.CommitWithoutRedraw();
        canvas_.RedrawArea(GetSelectionInk(Selection()));
        Workspace().RefreshProperties();
    }
};

class CVX_VornToolUI_Ruler : public LineTool {
public:
    explicit CVX_VornToolUI_Ruler(CVX_VornControlMatUI& canvas) : LineTool(canvas, DragMode::Line, overlay::Blue) {}

private:
    void TrackDrag(Point at) override
    {
        LineTool::TrackDrag(at);
        if (canvas_.on_measurement)
            canvas_.on_measurement(Drag().start, Drag().current);
    }

    void FinishDrag() override {}
};

class CVX_VornToolUI_Cut : public LineTool {
public:
    explicit CVX_VornToolUI_Cut(CVX_VornControlMatUI& canvas) : LineTool(canvas, DragMode::Knife, overlay::Red) {}

private:
    void FinishDrag() override
    {
        CVX_VornObjectUtilsKnife knife;
        WorkOnCrossedObjects(knife, text::Knife, [&](Point from, Point to) { return knife.CutAlongLine(from, to); });
    }
};

class CVX_VornToolUI_StencilBridge : public LineTool {
public:
    explicit CVX_VornToolUI_StencilBridge(CVX_VornControlMatUI& canvas)
        : LineTool(canvas, DragMode::Bridge, overlay::Blue)
    {
    }

    void Cancel() override { canvas_.EndDrag(); }

    void DrawFeedback(CVX_GraphicsContext& context) override
    {
        LineTool::DrawFeedback(context);
        if (!IsDragging())
            return;
        const Point from = Drag().start * K, to = Drag().current * K;
        const Point aside = Normalized({to.y - from.y, from.x - to.x}) * (GetPreferences().stencil_width * K / 2);
        for (const Point corner : {from + aside, to + aside, to - aside, from - aside, from + aside})
            context.LineTo(corner);
        cairo_set_line_width(context.Cairo(), overlay::GetLineWidth(canvas_.GetView()));
        context.SetSourceRgb(0x880000);
        context.Stroke();
    }

private:
    double GetReach() const override { return std::abs(GetPreferences().stencil_width) * K + 1; }

    void FinishDrag() override
    {
        CVX_VornObjectUtilsStencilBridge bridge;
        WorkOnCrossedObjects(bridge, text::StencilBridge, [&](Point from, Point to) {
            return bridge.AddBridge(*Page(), from, to, GetPreferences().stencil_width, GetPreferences().stencil_neg);
        });
    }
};

} // namespace

ToolPtr MakeLineTool(CVX_VornControlMatUI& canvas, CVX_VornToolType type)
{
    switch (type) {
    case CVX_VornToolType::Gradient: return std::make_unique<CVX_VornToolUI_Gradient>(canvas);
    case CVX_VornToolType::Cut: return std::make_unique<CVX_VornToolUI_Cut>(canvas);
    case CVX_VornToolType::StencilBridge: return std::make_unique<CVX_VornToolUI_StencilBridge>(canvas);
    default: return std::make_unique<CVX_VornToolUI_Ruler>(canvas);
    }
}

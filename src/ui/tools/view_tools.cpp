// The hand and the two magnifiers. They change the view, never the document.
#include "ui/tools/drag_tool.h"
#include "ui/tools/tool_makers.h"

namespace {

using Tool = CVX_VornToolType;

// One click in and one click out do not cancel each other: 1.2 times 0.8 is 0.96.
constexpr double StepIn = 1.2, StepOut = 0.8;

class CVX_VornToolUI_Hand : public CVX_VornToolUI {
public:
    using CVX_VornToolUI::CVX_VornToolUI;

    void OnMouseDown(const Pointer& pointer) override
    {
        last_ = pointer.pixel;
        canvas_.BeginDrag(pointer.at, DragMode::Hand);
        canvas_.SetCursorKind(CVX_VornCursorKind::Grab);
    }

    void OnMouseMove(const Pointer& pointer) override
    {
        if (!canvas_.IsDragging())
            return;
        // Scrolls against the pointer by the step since the last event: when it goes from x 100 to
        // 110, a scroll position of 50 becomes 40. The exchange has already stored the new place,
        // so in the next line last_ is the newer of the two.
        const POINT scroll = Workspace().GetScrollPosition(), from = std::exchange(last_, pointer.pixel);
        Workspace().SetScrollPosition(scroll.x - (last_.x - from.x), scroll.y - (last_.y - from.y));
    }

    void OnMouseUp(const Pointer&) override { canvas_.SetCursorKind(CVX_VornCursorKind::Hand); }

    void OnModifierKeys(Modifiers held) override
    {
        const Tool base = canvas_.GetBaseToolType();
        // While no temporary tool is in force, Control brings the arrow. With one in force the
        // base tool decides: over either arrow, Control goes on to the magnifier.
        if (held.control && !canvas_.HasTemporaryTool())
            canvas_.SelectTemporaryTool(Tool::Arrow);
        else if (held.control && (base == Tool::Arrow || base == Tool::ArrowNode))
            canvas_.SelectTemporaryTool(Tool::Zoom);
    }

private:
    POINT last_;
};

class CVX_VornToolUI_Zoom : public DragTool {
public:
    explicit CVX_VornToolUI_Zoom(CVX_VornControlMatUI& canvas) : DragTool(canvas, DragMode::ZoomRectangle) {}

    void Cancel() override { canvas_.EndDrag(); }

    void OnModifierKeys(Modifiers held) override
    {
        if (held.control && !canvas_.HasTemporaryTool())
            canvas_.SelectTemporaryTool(Tool::Arrow);
        else if (held.shift || held.alt)
            canvas_.SelectTemporaryTool(Tool::ZoomOut);
    }

    void OnZoomGestureBegin(const Pointer& pointer) override
    {
        // OnGesture multiplies this by a factor that counts from the start of the gesture: from
        // zoom 2, factors 1.5 and then 1.6 give 3 and 3.2. Using the current zoom there would
        // compound them.
        gesture_zoom_ = canvas_.GetZoom();
        gesture_center_ = pointer.at;
    }

    void OnGesture(const Gesture& gesture) override
    {
        canvas_.ZoomAround(gesture_zoom_ * gesture.factor, gesture_center_, gesture.center.pixel);
    }

    void DrawFeedback(CVX_GraphicsContext& context) override
    {
        if (IsDragging() && Drag().started)
            band_.Draw(context);
    }

    bool ShowsSelectionFrame() const override { return true; }

protected:
    void TrackDrag(Point at) override
    {
        constexpr double LongestClick = 10; // pixels
        if (canvas_.IsSpaceDown() && !canvas_.HasTemporaryTool())
            band_.Shift(at);
        else
            band_.Stretch(at);
        const Bounds area = band_.GetArea();
        // The longer side in whole pixels decides: 3 by 12 is a drag, while 10.4 rounds to 10 and
        // stays a click. Once started, a drag remains one even if the band shrinks again.
        Drag().started |=
            std::round(std::max(area.Width(), area.Height()) * canvas_.GetView().PixelsPerUnit()) > LongestClick;
    }

    void FinishDrag() override
    {
        const Bounds area = band_.GetArea();
        if (Drag().started)
            canvas_.ZoomToRect(Scaled(area, InternalUnitsFactor));
        else
            Workspace().SetZoom(canvas_.GetZoom() * (canvas_.IsAltDown() ? StepOut : StepIn), Drag().start.x,
                                Drag().start.y);
    }

private:
    const RubberBand band_{canvas_};
    double gesture_zoom_ = 1;
    Point gesture_center_;
};

class CVX_VornToolUI_ZoomOut : public CVX_VornToolUI {
public:
    using CVX_VornToolUI::CVX_VornToolUI;

    void OnMouseDown(const Pointer& pointer) override
    {
        // The floor is 0.2, or the current zoom where that is smaller: 0.22 stops at 0.2 instead
        // of 0.176, and 0.15 stays as it is instead of jumping up.
        const double smallest = std::min(0.2, canvas_.GetZoom());
        Workspace().SetZoom(std::max(canvas_.GetZoom() * StepOut, smallest), pointer.at.x, pointer.at.y);
    }
};

} // namespace

ToolPtr MakeViewTool(CVX_VornControlMatUI& canvas, CVX_VornToolType type)
{
    if (type == Tool::Hand)
        return std::make_unique<CVX_VornToolUI_Hand>(canvas);
    if (type == Tool::Zoom)
        return std::make_unique<CVX_VornToolUI_Zoom>(canvas);
    // Every type but Hand and Zoom ends here, so callers must pass view tools only.
    return std::make_unique<CVX_VornToolUI_ZoomOut>(canvas);
}

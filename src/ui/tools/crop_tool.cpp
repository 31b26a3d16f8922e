// A frame is dragged open and adjusted; Enter cuts away what lies outside of it.
#include "foundation/settings/preferences.h"
#include "imaging/graphics_context.h"
#include "operations/crop.h"
#include "resources/strings/tools.h"
#include "ui/canvas/overlays.h"
#include "ui/tools/drag_tool.h"
#include "ui/tools/tool_makers.h"

namespace {

// The state is frame_ itself: while it is empty a press opens a new frame, and later presses
// adjust it until Cancel empties it.
class CVX_VornToolUI_Crop : public CVX_VornToolUI {
public:
    using CVX_VornToolUI::CVX_VornToolUI;

    void OnMouseDown(const Pointer& pointer) override
    {
        if (!frame_)
            return canvas_.BeginDrag(pointer.at, DragMode::NewFrame);
        // Moves are reckoned from this copy and the whole way since the press, so steps don't add
        // up.
        pressed_frame_ = *frame_;
        handle_ = FindHandle(pointer);
        // Handle 0 gives TopLeft and handle 3 the mode three places after it, so DragMode has to
        // follow the order of the overlay's handles.
        if (handle_)
            canvas_.BeginDrag(pointer.at, static_cast<DragMode>(static_cast<int>(DragMode::TopLeft) + *handle_));
        else if (frame_->Contains(pointer.at))
            canvas_.BeginDrag(pointer.at, DragMode::WholeFrame);
    }

    void OnMouseMove(const Pointer& pointer) override
    {
        const std::optional<Bounds> frame_before = frame_;
        const std::optional<int> handle_before = handle_;
        const Point way = pointer.at - Drag().start;
        if (Drag().mode == DragMode::NewFrame) {
            TrackNewRectangle(pointer.at);
        } else if (Drag().mode == DragMode::WholeFrame) {
            frame_ = pressed_frame_;
            frame_->Move(way);
        } else if (Drag().IsOnHandle()) {
            TrackCropHandle(way);
        } else if (frame_) {
            // Without a drag the handle is only looked up, for DrawCropOverlay to mark.
            handle_ = FindHandle(pointer);
        }
        if (frame_ != frame_before || handle_ != handle_before)
            canvas_.RedrawOverlays();
    }

    void OnMouseUp(const Pointer&) override { handle_.reset(); }
    void OnEnterKey() override { OnExecuteKey(); }

    void OnExecuteKey() override
    {
        if (frame_)
            ApplyCrop(*frame_);
        // This runs after a crop too, so the next press opens a new frame.
        Cancel();
    }

    void Cancel() override
    {
        frame_.reset();
        handle_.reset();
        canvas_.EndDrag();
        canvas_.RedrawOverlays();
    }

    void DrawFeedback(CVX_GraphicsContext& context) override
    {
        if (frame_)
            DrawCropOverlay(context);
    }

    bool ShowsSelectionFrame() const override { return !frame_; }

private:
    // Needs a frame_, which both callers check first. Where handles overlap, the lowest number
    // wins.
    std::optional<int> FindHandle(const Pointer& pointer) const
    {
        for (int handle = 0; handle < overlay::HandleCount; ++handle) {
            if (overlay::IsOnFrameHandle(canvas_.GetView(), overlay::GetHandlePoint(*frame_, handle), pointer.pixel))
                return handle;
        }
        return std::nullopt;
    }

    void TrackNewRectangle(Point at)
    {
        constexpr double LongestClick = 5.5; // pixels
        // A move of 4 pixels opens nothing and one of 6 does. Once there is a frame it follows the
        // pointer even back to the start.
        if (frame_ || !AreNear(canvas_.DocumentToScreen(at), canvas_.DocumentToScreen(Drag().start), LongestClick))
            frame_ = Bounds::Of(Drag().start, at);
    }

    void TrackCropHandle(Point way)
    {
        // The signs of side choose the edges that move. With side (-1, 0) and a way of (5, 8), the
        // left edge goes 5 to the right and the other three stay.
        const POINT side = overlay::GetHandleSide(*handle_);
        const auto [left, top, right, bottom] = pressed_frame_;
        frame_ = Bounds::Of({left + (side.x < 0) * way.x, top + (side.y < 0) * way.y},
                            {right + (side.x > 0) * way.x, bottom + (side.y > 0) * way.y});
    }

    void ApplyCrop(const Bounds& frame)
    {
        // Checked before the edit opens, so an empty frame leaves the selection as it is.
        if (frame.Width() == 0 || frame.Height() == 0)
            return;
        CVX_VornObjectUtilsChop chop;
        if (GetPreferences().crop_selection)
            chop.AddObjects(Selection().Objects());
        else
            chop.AddPageObjects(*Page());
        EditScope edit(Workspace(), text::Knife, Record::Page);
        // The chop has its objects by now; cleared any earlier, the selection would have none to
        // give when crop_selection is set.
        Selection().Clear();
        CommitIf(chop.ChopByRect(frame, SkipHidden | SkipLocked) > 0, edit);
    }

    void DrawCropOverlay(CVX_GraphicsContext& context) const
    {
        const MatView& view = canvas_.GetView();
        const CVX_Rect inside = view.GetPixelsOf(Scaled(*frame_, InternalUnitsFactor), 0);
        // The rectangles below are given in pixels of the client area, so no other scale may apply
        // to them.
        cairo_identity_matrix(context.Cairo());
        context.AddRectangle({}, view.client.cx, view.client.cy);
        context.AddRectangle(ToPoint({inside.left, inside.top}), inside.Width(), inside.Height());
        context.SetSourceRgba(0x505050, 0.5);
        context.Fill();
        overlay::DrawDashedRectangle(context, view, *frame_, overlay::Gray);
        // An empty handle_ equals no number, so without a handle under the pointer none is marked.
        for (int handle = 0; handle < overlay::HandleCount; ++handle)
            overlay::DrawFrameHandle(context, view, overlay::GetHandlePoint(*frame_, handle), handle == handle_);
    }

    std::optional<Bounds> frame_; // in user units; it stays while other tools are used
    Bounds pressed_frame_;
    std::optional<int> handle_; // under the pointer
};

} // namespace

ToolPtr MakeCropTool(CVX_VornControlMatUI& canvas)
{
    return std::make_unique<CVX_VornToolUI_Crop>(canvas);
}

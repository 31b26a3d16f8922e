// Selects objects, and moves, sizes, turns and skews them by the handles of their frame.
#include "document/objects/object_list.h"
#include "document/text/text.h"
#include "foundation/settings/preferences.h"
#include "resources/strings/main_window.h"
#include "ui/canvas/overlays.h"
#include "ui/canvas/transform_feedback.h"
#include "ui/tools/drag_tool.h"
#include "ui/tools/tool_makers.h"

#include <numbers>

namespace {

constexpr double Degrees = 180 / std::numbers::pi;

enum class Role { None, Move, MoveHorizontally, MoveVertically, Scale, Rotate, SkewHorizontally, SkewVertically };

// The handles, clockwise from the top left
struct HandleTraits {
    Role basic;       // of its icon
    Role outer;       // of the zone beyond its square; the square itself scales
    TextId undo_name; // after the basic role, in both styles
    CVX_VornCursorKind square_cursor, outer_cursor;
};
using Cursor = CVX_VornCursorKind;
constexpr HandleTraits Handles[overlay::HandleCount] = {
    {Role::Move, Role::Rotate, text::MoveObject, Cursor::SizeFalling, Cursor::RotateTopLeft},
    {Role::MoveVertically, Role::SkewHorizontally, text::MoveObject, Cursor::SizeVertically, Cursor::SkewTop},
    {Role::Rotate, Role::Rotate, text::RotateObject, Cursor::SizeRising, Cursor::RotateTopRight},
    {Role::Scale, Role::SkewVertically, text::ScaleObject, Cursor::SizeHorizontally, Cursor::SkewRight},
    {Role::Scale, Role::Rotate, text::ScaleObject, Cursor::SizeFalling, Cursor::RotateBottomRight},
    {Role::Scale, Role::SkewHorizontally, text::ScaleObject, Cursor::SizeVertically, Cursor::SkewBottom},
    {Role::Rotate, Role::Rotate, text::RotateObject, Cursor::SizeRising, Cursor::RotateBottomLeft},
    {Role::MoveHorizontally, Role::SkewVertically, text::MoveObject, Cursor::SizeHorizontally, Cursor::SkewLeft},
};
constexpr int TopLeftHandle = 0, TopRightHandle = 2, BottomRightHandle = 4;

struct Grip {
    int handle = TopLeftHandle;
    Role role = Role::Move;
    std::optional<Cursor> cursor{};
};

// Reaches 8 pixels beyond the square, away from the frame. At a corner it includes the square.
Bounds GetOuterZone(const Bounds& square, POINT side)
{
    constexpr double Depth = 8;
    Bounds zone = square;
    zone.Move(ToPoint(side) * Depth);
    zone.Include(square);
    return zone;
}

std::optional<Grip> FindGrip(const Bounds& frame, Point pixel)
{
    const bool basic = GetPreferences().grip_mode == GripMode::Basic;
    for (int handle = 0; handle < overlay::HandleCount; ++handle) {
        const HandleTraits& traits = Handles[handle];
        const POINT side = overlay::GetHandleSide(handle);
        const Bounds square = Grown(Bounds::Of(overlay::GetHandlePoint(frame, handle)), overlay::SquareHandleSize / 2);
        Grip grip;
        if (basic && overlay::GetIconHandleBox(frame, handle).Contains(pixel))
            grip = {handle, traits.basic};
        else if (!basic && square.Contains(pixel))
            grip = {handle, Role::Scale, traits.square_cursor};
        else if (!basic && GetOuterZone(square, side).Contains(pixel))
            grip = {handle, traits.outer, traits.outer_cursor};
        else
            continue;
        const bool is_flat =
            (side == POINT{1, 0} && frame.Width() == 0) || (side == POINT{0, 1} && frame.Height() == 0);
        return is_flat ? Grip{handle, Role::None} : grip;
    }
    return std::nullopt;
}

class CVX_VornToolUI_Arrow : public CVX_VornToolUI {
public:
    using CVX_VornToolUI::CVX_VornToolUI;

    void OnToolChanged() override { hovered_.Set(nullptr); }
    void OnOutsideEdit() override { hovered_.Set(nullptr); }

    void OnMouseDown(const Pointer& pointer) override
    {
        if (const std::optional<Grip> grip = FindGripAt(pointer)) {
            if (grip->role != Role::None)
                BeginTransformDrag(pointer.at, *grip);
            return;
        }
        CVX_VornObject* object = FindPressedObject(canvas_, pointer.at, Unfilled::OutlineOnly);
        if (!object || !Selection().Contains(object)) {
            const bool had_any = !Selection().IsEmpty();
            if (!object || !(pointer.keys & MK_SHIFT))
                Selection().Clear();
            if (Selection().AddObject(object) || had_any)
                Workspace().UpdateTextObjects();
        }
        if (object)
            BeginTransformDrag(pointer.at, {});
        else
            canvas_.BeginDrag(pointer.at, DragMode::RubberBand);
    }

    void OnMouseMove(const Pointer& pointer) override
    {
        if (transform_)
            TrackTransformDrag(pointer.at);
        else if (Drag().mode != DragMode::RubberBand)
            Hover(pointer);
        else if (canvas_.IsSpaceDown())
            band_.Shift(pointer.at);
        else
            band_.Stretch(pointer.at);
    }

    void OnMouseUp(const Pointer& pointer) override
    {
        if (!transform_)
            return FinishRubberBand();
        const bool is_moved = Drag().started && grip_.role == Role::Move;
        if (is_moved && Workspace().IsLibraryAt(canvas_.ToScreen(pointer.pixel)))
            PutBack();
        else if (is_moved && canvas_.IsAltDown())
            LeaveCopies();
        FinishTransformDrag();
        Hover(pointer);
    }

    bool OnDoubleClick(const Pointer& pointer) override
    {
        const auto* text =
            dynamic_cast<CVX_VornObjectGroupText*>(FindPressedObject(canvas_, pointer.at, Unfilled::OutlineOnly));
        const auto* on_path = Selection().IsAllPathTextGroups() ? Selection().GetSingleText() : nullptr;
        if (!text && on_path && on_path->HitTest(pointer.at.x, pointer.at.y, 0, 0))
            text = on_path;
        if (!text)
            return false;
        Workspace().SetTool(GetTextToolFor(text->GetLayoutKind()));
        return canvas_.GetCurrentTool().OnDoubleClick(pointer);
    }

    void OnSecondaryTap(const Pointer& pointer) override // the menu is about what lies there
    {
        CVX_VornObject* object = FindPressedObject(canvas_, pointer.at, Unfilled::OutlineOnly);
        if (!object || Selection().Contains(object))
            return;
        Selection().SelectOnly(object);
        Workspace().UpdateTextObjects();
    }

    void OnTap(const Pointer& pointer) override
    {
        CVX_VornObject* object = FindPressedObject(canvas_, pointer.at, Unfilled::InsideToo);
        if (!object || !(pointer.keys & MK_SHIFT))
            Selection().Clear();
        Selection().AddObject(object, true);
        Workspace().UpdateTextObjects();
    }

    // Fingers beside the selection move the view: nobody wants to bend what he doesn't look at.
    void OnZoomGestureBegin(const Pointer& center) override
    {
        constexpr double Reach = 40; // pixels around a selection that is smaller than fingers
        const std::optional<Bounds>& frame = canvas_.GetSelectionFrame();
        if (frame && Grown(canvas_.GetView().MatRectToScreen(*frame), Reach).Contains(ToPoint(center.pixel)))
            BeginTransformDrag(center.at, {BottomRightHandle, Role::None});
        else
            canvas_.ActivateTemporaryZoomTool(center);
    }

    void OnRotateGestureBegin(const Pointer& center) override
    {
        BeginTransformDrag(center.at, {TopRightHandle, Role::None});
    }

    void OnGesture(const Gesture& gesture) override
    {
        const Point way = gesture.center.at - Drag().start;
        if (transform_ && (way != Point() || gesture.factor != 1 || gesture.radians != 0 || Drag().started)) {
            Drag().started = true;
            transform_->PinchSelectionFeedback(way, gesture.factor, -gesture.radians * Degrees);
        }
    }

    void Cancel() override
    {
        if (transform_) {
            PutBack();
            FinishTransformDrag();
        } else if (Drag().mode == DragMode::RubberBand) {
            FinishRubberBand();
        }
        canvas_.EndDrag();
    }

    bool OnTabKey() override // from object to object
    {
        const ObjectLinks before = Selection().Objects();
        Workspace().SelectNextObject(canvas_.IsShiftDown() ? -1 : 1);
        return Selection().Objects() != before;
    }
    void OnArrowKey(POINT direction) override { MoveSelectionByKey(canvas_, direction, text::MoveObject); }

    void DrawFeedback(CVX_GraphicsContext& context) override
    {
        if (transform_ && HasDragChanged())
            transform_->Draw(context);
        else if (Drag().mode == DragMode::RubberBand)
            band_.Draw(context);
        else if (hovered_.Get())
            overlay::DrawHovered(context, *hovered_.Get());
    }

    bool ShowsSelectionFrame() const override { return !canvas_.IsDragging(); }

private:
    std::optional<Grip> FindGripAt(const Pointer& pointer) const
    {
        const std::optional<Bounds>& frame = canvas_.GetSelectionFrame();
        return frame ? FindGrip(canvas_.GetView().MatRectToScreen(*frame), ToPoint(pointer.pixel)) : std::nullopt;
    }

    void Hover(const Pointer& pointer)
    {
        if (const std::optional<Grip> grip = FindGripAt(pointer)) {
            hovered_.Set(nullptr);
            return canvas_.SetCursorKind(grip->cursor.value_or(Cursor::Select));
        }
        hovered_.Set(FindPressedObject(canvas_, pointer.at, Unfilled::OutlineOnly));
        canvas_.SetCursorKind(hovered_.Get() ? Cursor::Move : Cursor::Select);
    }

    void FinishRubberBand()
    {
        band_.SelectObjects(*Page());
        Workspace().UpdateTextObjects();
    }

    // ---- Transforms ----

    void BeginTransformDrag(Point at, const Grip& grip)
    {
        if (Selection().IsEmpty())
            return;
        grip_ = grip;
        ink_before_ = GetSelectionInk(Selection());
        tool_name_ = Workspace().GetStatus().tool;
        canvas_.BeginDrag(at, static_cast<DragMode>(static_cast<int>(DragMode::TopLeft) + grip.handle));
        Drag().edit.emplace(Workspace(), Handles[grip.handle].undo_name, Record::Transforms);
        transform_.emplace(canvas_, *Page());
    }

    void TrackTransformDrag(Point at)
    {
        if (IsStillClick(canvas_, at))
            return;
        Drag().started = true;
        hovered_.Set(nullptr);

        using Way = TransformFeedback::Way;
        using Turn = TransformFeedback::Turn;
        const Bounds& start = transform_->GetStartBounds();
        const Point way = at - Drag().start;
        const auto move = [&](Way how) { transform_->MoveSelectionFeedback(Point{start.left, start.top} + way, how); };
        const auto turn = [&](Turn how) {
            const Point from = Drag().start - start.Center(), to = at - start.Center();
            transform_->RotateSelectionFeedback((std::atan2(from.y, from.x) - std::atan2(to.y, to.x)) * Degrees, how);
        };
        const POINT side = overlay::GetHandleSide(grip_.handle);
        switch (grip_.role) {
        case Role::None: return;
        case Role::Move: return move(canvas_.IsShiftDown() ? Way::InEighths : Way::Free);
        case Role::MoveHorizontally: return move(Way::Horizontal);
        case Role::MoveVertically: return move(Way::Vertical);
        case Role::Rotate: return turn(Turn::Rotate);
        case Role::SkewHorizontally: return turn(Turn::SkewHorizontally);
        case Role::SkewVertically: return turn(Turn::SkewVertically);
        case Role::Scale:
            return transform_->ScaleSelectionFeedback({way.x * side.x, way.y * side.y},
                                                      {side, canvas_.IsShiftDown(), canvas_.IsAltDown()});
        }
    }

    // What interrupts a drag, such as a finger, may have ended its edit.
    bool HasDragChanged() const { return Drag().edit && Drag().edit->HasChanges(); }

    void PutBack()
    {
        Selection().RestoreMatrices();
        Selection().RebuildEffects();
        Selection().SetEditState(EditState::Unchanged);
        if (Drag().edit)
            Drag().edit->Discard();
        Workspace().RefreshPropertySections();
    }

    // Copies stay where the objects were dragged to; those go back.
    void LeaveCopies()
    {
        CVX_VornObjectList copies;
        copies.CopySelection(&Selection());
        PutBack();
        EditScope edit(Workspace(), text::Paste, Record::Items);
        copies.PasteToPage(Page(), false, edit.Undo(), &Workspace().GetFontLibrary());
        edit.CommitWithoutRedraw();
        canvas_.RedrawArea(GetSelectionInk(Selection()));
        Workspace().UpdateTextObjects();
    }

    void FinishTransformDrag()
    {
        transform_.reset();
        Workspace().SetStatusText(tool_name_);
        Workspace().SetStatusMessage(L""); // an angle
        if (HasDragChanged())
            Drag().edit->CommitWithoutRedraw();
        if (Drag().started || grip_.role == Role::None) {
            canvas_.RedrawArea(ink_before_);
            canvas_.RedrawArea(GetSelectionInk(Selection()));
        }
    }

    const RubberBand band_{canvas_};
    HoveredObject hovered_{canvas_};

    // While the selection is dragged
    std::optional<TransformFeedback> transform_;
    Grip grip_;
    Bounds ink_before_;
    std::wstring tool_name_; // whose place in the status bar the readout takes
};

} // namespace

ToolPtr MakeSelectionTool(CVX_VornControlMatUI& canvas)
{
    return std::make_unique<CVX_VornToolUI_Arrow>(canvas);
}

// Puts the selection into perspective: its box is mapped onto four corners that the user drags. All drags until the
// tool or the selection is left are one undo step.
#include "geometry/plane.h"
#include "operations/path_conversion.h"
#include "resources/strings/tools.h"
#include "ui/canvas/overlays.h"
#include "ui/tools/drag_tool.h"
#include "ui/tools/tool_makers.h"

#include <array>

namespace {

// Times K turns user units into internal ones, and 1 / K turns them back. The box and corners are
// kept in user units, the mapping works in internal ones.
constexpr double K = InternalUnitsFactor;

using Corners = std::array<Point, 4>; // clockwise from the top left, in user units

// Either direction of turning will do, so a mirrored box is accepted as well.
bool IsConvex(const Corners& corners)
{
    const PolygonClass found = ClassifyPolygon(corners);
    return found == PolygonClass::ConvexPositive || found == PolygonClass::ConvexNegative;
}

// In user units. Lengths below this are not divided by.
bool IsFlat(double length)
{
    return length < 1e-4;
}

// Where the way of a corner first meets a line at which the corners stop being convex: the diagonal between its
// neighbours, or one of the far sides, continued.
std::optional<Point> FindStop(const Corners& corners, int corner, Point to)
{
    // For corner 0 the next is 1, the opposite 2 and the previous 3.
    const Point next = corners[(corner + 1) % 4], opposite = corners[(corner + 2) % 4];
    const Point previous = corners[(corner + 3) % 4];
    // Starts at a neighbour and leads away from the opposite corner, far enough to stand for an
    // endless line.
    const auto beyond = [&](Point end) { return end + Normalized(end - opposite) * 9000; };
    const std::pair<Point, Point> stop_lines[] = {{previous, next}, {next, beyond(next)}, {previous, beyond(previous)}};
    // The three lines enclose a convex region around the corner. A way that starts inside leaves
    // it only once, so the order of the lines doesn't matter.
    for (const auto& [a, b] : stop_lines) {
        if (Point stop; IntersectSegments(corners[corner], to, a, b, &stop) == SegmentCrossing::Crossing)
            return stop;
    }
    return std::nullopt;
}

// In internal units
CVX_Matrix3x3 GetMapping(const Bounds& box, const Corners& corners)
{
    // Here a is the top edge and b the left edge, both as seen from the first corner. The box is
    // moved to zero, scaled to a unit square, put into perspective and laid out along a and b.
    const Point origin = corners[0] * K, a = corners[1] * K - origin, b = corners[3] * K - origin;
    CVX_Matrix3x3 matrix = Translation(Point{box.left, box.top} * -K);
    if (IsFlat(box.Width()) || IsFlat(box.Height())) { // a straight line can only be stretched and moved
        // A flat direction keeps its scale of 1, as there is no length to divide by.
        matrix.Scale(IsFlat(box.Width()) ? 1 : a.x / K / box.Width(),
                     IsFlat(box.Height()) ? 1 : b.y / K / box.Height());
        matrix.Concat(Translation(origin));
        return matrix;
    }
    const Point diagonal = corners[2] * K - origin;
    // These solve diagonal = alpha * a + beta * b. A parallelogram gives 1 and 1, so s is 1 and
    // the perspective terms vanish. With a = (10, 0), b = (0, 10) and diagonal = (20, 20) both are
    // 2 and s is 3: the square's far corner becomes (2/3, 2/3) over 1/3, which is (2, 2). Convex
    // corners keep both divisors, Cross(a, b) and s, from being 0.
    const double alpha = Cross(diagonal, b) / Cross(a, b), beta = Cross(a, diagonal) / Cross(a, b);
    const double s = alpha + beta - 1;
    matrix.Scale(1 / (K * box.Width()), 1 / (K * box.Height()));
    matrix.Concat({alpha / s, 0, alpha / s - 1, 0, beta / s, beta / s - 1, 0, 0, 1});
    matrix.Concat({a.x, a.y, 0, b.x, b.y, 0, origin.x, origin.y, 1});
    return matrix;
}

// Works in two states. Without edit_ the corners are taken from the selection again and again; the
// first real drag opens edit_, and from then on box_ stays fixed while the corners move, until
// EndDistortion commits.
class CVX_VornToolUI_Distort : public CVX_VornToolUI {
public:
    using CVX_VornToolUI::CVX_VornToolUI;
    // A distortion still open here is dropped, not committed.
    ~CVX_VornToolUI_Distort() override
    {
        if (edit_)
            edit_->Discard();
    }

    void OnToolChanged() override { EndDistortion(); }
    void OnOutsideEdit() override { EndDistortion(); }

    void OnMouseDown(const Pointer& pointer) override
    {
        // FindCorner reads corners_, so they have to match the selection first.
        SetUpCorners();
        hot_corner_ = FindCorner(pointer);
        // Corners 0 to 3 give the modes 2, 4, 6 and 8, so the values of DragMode matter here.
        if (hot_corner_)
            return BeginDistortDrag(pointer.at, static_cast<DragMode>(2 * *hot_corner_ + 2));
        CVX_VornObject* object = FindPressedObject(canvas_, pointer.at, Unfilled::InsideToo);
        if (object && Selection().Contains(object))
            return BeginDistortDrag(pointer.at, DragMode::WholeFrame);

        // Has to come before the selection changes, since the final mapping goes to the objects
        // that are selected at that moment.
        EndDistortion();
        // Shift keeps the selection only when an object was hit; a press on nothing clears it
        // either way.
        if (!object || !(pointer.keys & MK_SHIFT))
            Selection().Clear();
        Selection().AddObject(object);
        if (!object)
            canvas_.BeginDrag(pointer.at, DragMode::RubberBand);
        Workspace().UpdateTextObjects();
    }

    void OnMouseMove(const Pointer& pointer) override
    {
        if (Drag().mode == DragMode::RubberBand)
            return band_.Stretch(pointer.at);
        if (!canvas_.IsDragging())
            return Hover(pointer);
        if (IsStillClick(canvas_, pointer.at))
            return;
        // From now on IsStillClick is false, even when the pointer comes back to its start, and
        // OnMouseUp knows that there is something to finish.
        Drag().started = true;
        ConvertSelectionToPaths();
        const Point way = pointer.at - Drag().start;
        if (hot_corner_) {
            DragCorner(*hot_corner_, pressed_corners_[*hot_corner_] + way);
        } else {
            for (size_t i = 0; i < corners_.size(); ++i)
                corners_[i] = pressed_corners_[i] + way;
        }
        MapSelection();
    }

    void OnMouseUp(const Pointer&) override
    {
        if (Drag().mode == DragMode::RubberBand) {
            band_.SelectObjects(*Page());
            return Workspace().UpdateTextObjects();
        }
        // A mere click has changed nothing. After a real drag edit_ is left open, so that the next
        // drag joins the same undo step.
        if (!Drag().started)
            return;
        Selection().SetEditState(EditState::Resized);
        Selection().RebuildEffects();
        Selection().SetEditState(EditState::Unchanged);
        canvas_.RedrawChanges();
        Workspace().RefreshProperties();
    }

    void Cancel() override
    {
        // The drag is finished as if the button had been released, before EndDrag closes the
        // session that OnMouseUp reads. The distortion itself stays open.
        if (canvas_.IsDragging())
            OnMouseUp({});
        canvas_.EndDrag();
    }

    void OnDeleteKey() override
    {
        // The objects must still be there to receive their final mapping, and the deletion stays
        // out of the distortion's undo step.
        EndDistortion();
        CVX_VornToolUI::OnDeleteKey();
    }

    void SelectAll() override
    {
        EndDistortion();
        CVX_VornToolUI::SelectAll();
    }

    void OnArrowKey(POINT direction) override
    {
        // The move gets an undo step of its own, and the corners are then read from the moved
        // selection.
        EndDistortion();
        MoveSelectionByKey(canvas_, direction, text::Distort);
    }

    void DrawFeedback(CVX_GraphicsContext& context) override
    {
        if (Drag().mode == DragMode::RubberBand)
            return band_.Draw(context);
        if (canvas_.IsDragging())
            Selection().DrawSelected(context, DrawStrokes | StrokeInLayerColor | DrawOwnOutline);
        else if (hovered_.Get())
            overlay::DrawHovered(context, *hovered_.Get());
        DrawDistortOverlay(context);
    }

    bool ShowsSelectionFrame() const override { return false; }

private:
    void SetUpCorners()
    {
        // While a distortion is open, reading the bounds again would lose the box from which the
        // mapping starts.
        if (edit_)
            return;
        box_ = Scaled(Selection().GetBounds(), 1 / K);
        corners_ = {
            {{box_.left, box_.top}, {box_.right, box_.top}, {box_.right, box_.bottom}, {box_.left, box_.bottom}}};
    }

    std::optional<int> FindCorner(const Pointer& pointer) const
    {
        for (int corner = 0; corner < 4; ++corner) {
            if (overlay::IsOnFrameHandle(canvas_.GetView(), corners_[corner], pointer.pixel) &&
                canvas_.CountSelected() > 0)
                return corner;
        }
        return std::nullopt;
    }

    void Hover(const Pointer& pointer)
    {
        SetUpCorners();
        const std::optional<int> corner = FindCorner(pointer);
        // Redraws only when another corner, or none, has become the hot one.
        if (std::exchange(hot_corner_, corner) != corner)
            canvas_.RedrawOverlays();
        // A corner goes before the object beneath it.
        hovered_.Set(corner ? nullptr : FindPressedObject(canvas_, pointer.at, Unfilled::InsideToo));
        canvas_.SetCursorKind(hovered_.Get() ? CVX_VornCursorKind::Move : CVX_VornCursorKind::Select);
    }

    void BeginDistortDrag(Point at, DragMode mode)
    {
        canvas_.BeginDrag(at, mode);
        pressed_corners_ = corners_;
    }

    void ConvertSelectionToPaths()
    {
        // Later drags go on with the paths that the first one made.
        if (edit_)
            return;
        // Opened before anything is baked or converted, so that the undo step covers those changes
        // too.
        edit_.emplace(Workspace(), text::Distort, Record::Page);
        Selection().CommitTopLevel(BakePoints);
        CVX_VornObjectUtilsPath converter;
        // The converter takes the objects before the selection is cleared, and its results then
        // take their place.
        converter.AddObjects(Selection().Objects());
        Selection().Clear();
        for (CVX_VornObject* result : converter.ConvertToPaths())
            Selection().AddObject(result);
        Selection().CommitTopLevel(BakePoints);
    }

    void DragCorner(int corner, Point to)
    {
        constexpr double Gap = 0.01; // on the line itself the mapping would divide by zero
        Corners moved = corners_;
        if (IsFlat(box_.Width()) || IsFlat(box_.Height())) {
            // Two corners lie on each end of a straight line, and go along it together.
            const bool level = IsFlat(box_.Height());
            // On a level line corners 0 and 3 share an end, as do 1 and 2, so 3 - corner finds the
            // partner. On an upright one the pairs are 0 and 1, 2 and 3, which corner ^ 1 finds.
            for (const int end : {corner, level ? 3 - corner : corner ^ 1})
                moved[end] = level ? Point{to.x, moved[end].y} : Point{moved[end].x, to.y};
            // Ends that would meet are refused, which keeps the line from shrinking to nothing.
            if (!AreNear(moved[0], moved[2], Gap))
                corners_ = moved;
            return;
        }
        // Looks a little past the target, so that a line just behind it is noticed too.
        if (const std::optional<Point> stop =
                FindStop(corners_, corner, to + Normalized(to - corners_[corner]) * Gap)) {
            const Point way = *stop - corners_[corner];
            // A stop 3 units away allows 2.99, and one nearer than the gap allows 0, never a step
            // backwards.
            to = corners_[corner] + Normalized(way) * std::max(Length(way) - Gap, 0.0);
        }
        moved[corner] = to;
        // Otherwise the corners stay where they last were convex.
        if (IsConvex(moved))
            corners_ = moved;
    }

    void MapSelection()
    {
        // The mapping leads from the fixed box_ to the present corners, not from the previous step
        // to this one.
        MapObjects(0);
        Bounds area = GetSelectionInk(Selection());
        // The corners may lie outside the ink, and their handles have to be redrawn as well.
        for (const Point corner : corners_)
            area.Include(corner * K);
        canvas_.ShowFeedback(area);
        Workspace().NotifyPropertiesSection();
    }

    void MapObjects(TransformFlags flags)
    {
        const CVX_Matrix3x3 mapping = GetMapping(box_, corners_);
        for (CVX_VornObject* object : Selection().Objects())
            object->TransformPath(mapping, flags);
    }

    // Without an open edit only the hover marks go. Otherwise the mapping is applied once more,
    // now to be committed, and baked before the edit closes; resetting edit_ lets the corners
    // follow the selection again.
    void EndDistortion()
    {
        hot_corner_.reset();
        hovered_.Set(nullptr);
        if (!edit_)
            return;
        MapObjects(CommitPerspective);
        Selection().CommitTopLevel(BakePoints);
        edit_->MarkChanged();
        edit_->CommitWithoutRedraw();
        edit_.reset();
        canvas_.RedrawOverlays();
    }

    void DrawDistortOverlay(CVX_GraphicsContext& context)
    {
        if (canvas_.CountSelected() == 0)
            return;
        // The selection may have changed since the last mouse move.
        SetUpCorners();
        overlay::DrawDashedPolygon(context, canvas_.GetView(), corners_);
        for (int corner = 0; corner < 4; ++corner)
            overlay::DrawFrameHandle(context, canvas_.GetView(), corners_[corner], corner == hot_corner_);
    }

    const RubberBand band_{canvas_};
    HoveredObject hovered_{canvas_};
    std::optional<EditScope> edit_; // from the first drag on; until then the corners follow the selection
    Bounds box_;                    // of the selection before it, in user units
    // The second set is a copy from the start of the drag, to which the pointer's whole way is
    // added.
    Corners corners_, pressed_corners_;
    std::optional<int> hot_corner_;
};

} // namespace

ToolPtr MakeDistortTool(CVX_VornControlMatUI& canvas)
{
    return std::make_unique<CVX_VornToolUI_Distort>(canvas);
}

#include "ui/canvas/transform_feedback.h"

#include "document/objects/drawing.h"
#include "foundation/language.h"
#include "foundation/settings/preferences.h"
#include "imaging/graphics_context.h"
#include "platform/system/format.h"
#include "ui/canvas/control_mat.h"
#include "ui/canvas/late_picture.h"
#include "ui/toolkit/controls/edit_box.h"

#include <numbers>

namespace {

constexpr double K = InternalUnitsFactor;
constexpr double SmallestSize = 0.005;
constexpr double Radians = std::numbers::pi / 180;

constexpr DrawFlags DragFlags = DrawStrokes | StrokeInLayerColor | DrawOwnOutline;

using Edge = CVX_VornSnapEdges::Edge;

Bounds BoxAt(Point top_left, Point size)
{
    return Bounds::Of(top_left, top_left + size);
}

} // namespace

Point SnapToEighths(Point way)
{
    const int degrees = static_cast<int>(std::atan2(way.y, way.x) / Radians);
    const int rest = degrees % 45;
    const double angle = (degrees - rest + (rest > 22 ? 45 : rest < -22 ? -45 : 0)) * Radians;
    const auto exact = [](double share) { return std::abs(share) < 1e-9 ? 0 : share; };
    return Point{exact(std::cos(angle)), exact(std::sin(angle))} * Length(way);
}

TransformFeedback::TransformFeedback(CVX_VornControlMatUI& canvas, CVX_VornPage& page)
    : canvas_(canvas), page_(page), start_(Scaled(page.selection.GetBounds(), 1 / K))
{
    page.snap_edges.Clear();
    if (GetPreferences().snap_obj)
        page.snap_edges.BuildFromPage(page);
}

void TransformFeedback::SnapLines::Keep(const CVX_VornSnapResult& found)
{
    result = found;
    size_t next = 0;
    for (const CVX_VornSnapLine** line :
         {&result.left, &result.center_x, &result.right, &result.top, &result.center_y, &result.bottom}) {
        if (*line)
            *line = &(lines[next++] = **line);
    }
}

void TransformFeedback::Restart(EditState state)
{
    is_moved_ = state == EditState::Moved;
    page_.selection.SetEditState(state);
    page_.selection.RestoreMatrices();
    SnapOptions.distance = CVX_VornSnapOptions().distance / std::max(canvas_.GetZoom(), 1.0);
    snapped_.result = touched_.result = {};
}

// ---- Moving ----

Point TransformFeedback::SnapMove(Point top_left)
{
    const CVX_VornPreferences& preferences = GetPreferences();
    const Point size = {start_.Width(), start_.Height()};
    const Flags<Edge> all = Edge::Left | Edge::Top | Edge::Right | Edge::Bottom;
    CVX_VornSnapResult found;
    if (!(preferences.snap_obj || preferences.snap_grid || preferences.snap_guide) ||
        page_.snap_edges.SnapRect(Scaled(BoxAt(top_left, size), K), all, found) == 0)
        return top_left;

    // The first line of a direction decides; the others are dropped. Says which edges are left to meet lines.
    const auto snap = [](double& place, double length, auto*& near, auto*& far, auto*& center, Edge near_edge,
                         Edge far_edge) -> Flags<Edge> {
        if (near) {
            place = near->position / K;
            far = center = nullptr;
            return far_edge;
        }
        if (far) {
            place = far->position / K - length;
            center = nullptr;
            return near_edge;
        }
        if (center)
            place = center->position / K - length / 2;
        return FlagIf(center != nullptr, near_edge | far_edge);
    };
    const Flags<Edge> others =
        snap(top_left.x, size.x, found.left, found.right, found.center_x, Edge::Left, Edge::Right) |
        snap(top_left.y, size.y, found.top, found.bottom, found.center_y, Edge::Top, Edge::Bottom);
    snapped_.Keep(found);

    const double distance = std::exchange(SnapOptions.distance, 0);
    page_.snap_edges.SnapRect(Scaled(BoxAt(top_left, size), K), others, found);
    SnapOptions.distance = distance;
    touched_.Keep(found);
    return top_left;
}

void TransformFeedback::MoveSelectionFeedback(Point top_left, Way way)
{
    const Point origin = {start_.left, start_.top};
    const auto on_its_way = [&](Point point) {
        return Point{way == Way::Vertical ? origin.x : point.x, way == Way::Horizontal ? origin.y : point.y};
    };
    Restart(EditState::Moved);
    top_left = SnapMove(on_its_way(top_left));
    if (GetPreferences().keep_drag_objects_on_mat) {
        top_left.x = std::clamp<double>(top_left.x, -start_.Width(), canvas_.GetView().WholeWidth());
        top_left.y = std::clamp<double>(top_left.y, -start_.Height(), canvas_.GetView().WholeHeight());
    }
    if (way == Way::InEighths)
        top_left = origin + SnapToEighths(top_left - origin);
    top_left = on_its_way(top_left);
    page_.selection.MoveTo(top_left.x, top_left.y);
    Show();
}

// ---- Sizing ----

// The sides opposite the handle stay; beside a handle in the middle of a side, the top or the left one.
Bounds TransformFeedback::Place(Point size, Sizing sizing) const
{
    const auto start_of = [&](double low, double high, double length, int side) {
        return sizing.about_center ? (low + high - length) / 2 : side < 0 ? high - length : low;
    };
    size = {start_.Width() == 0 ? 0 : std::max(size.x, SmallestSize),
            start_.Height() == 0 ? 0 : std::max(size.y, SmallestSize)};
    return BoxAt({start_of(start_.left, start_.right, size.x, sizing.side.x),
                  start_of(start_.top, start_.bottom, size.y, sizing.side.y)},
                 size);
}

Bounds TransformFeedback::SnapSize(Bounds box, Sizing sizing)
{
    const POINT side = sizing.side;
    const Flags<Edge> moved = FlagIf(side.x < 0, Edge::Left) | FlagIf(side.x > 0, Edge::Right) |
                              FlagIf(side.y < 0, Edge::Top) | FlagIf(side.y > 0, Edge::Bottom);
    CVX_VornSnapResult found;
    page_.snap_edges.SnapRect(Scaled(box, K), moved, found);
    if (sizing.keep_proportions && (found.left || found.right))
        found.top = found.bottom = nullptr;
    snapped_.Keep(found);

    const double sides = sizing.about_center ? 2 : 1;
    Point size = {box.Width(), box.Height()};
    if (found.left || found.right) {
        size.x += sides * (found.left ? box.left - found.left->position / K : found.right->position / K - box.right);
        if (sizing.keep_proportions)
            size.y = size.x * start_.Height() / start_.Width();
    }
    if (found.top || found.bottom) {
        size.y += sides * (found.top ? box.top - found.top->position / K : found.bottom->position / K - box.bottom);
        if (sizing.keep_proportions)
            size.x = size.y * start_.Width() / start_.Height();
    }
    return Place(size, sizing);
}

void TransformFeedback::ScaleSelectionFeedback(Point growth, Sizing sizing)
{
    const CVX_VornPreferences& preferences = GetPreferences();
    Restart(EditState::Resized);
    const Point before = {start_.Width(), start_.Height()};
    const bool at_corner = sizing.side.x != 0 && sizing.side.y != 0;
    sizing.keep_proportions |= (at_corner || preferences.keep_proportions_free_transform) &&
                               page_.selection.GetKeepAspectRatio().value_or(true);
    sizing.keep_proportions &= before.x != 0 && before.y != 0;

    Point size = before + growth * (sizing.about_center ? 2 : 1);
    if (sizing.keep_proportions)
        size = before * (growth.x != 0 ? size.x / before.x : size.y / before.y);
    const Bounds box = Place(size, sizing);
    ResizeTo(preferences.snap_obj ? SnapSize(box, sizing) : box);
}

void TransformFeedback::ResizeTo(const Bounds& box)
{
    page_.selection.Resize(box.Width(), box.Height(), false, GetPreferences().scale_stroke);
    page_.selection.MoveTo(box.left, box.top);
    Show();
}

// ---- Turning ----

void TransformFeedback::RotateSelectionFeedback(double angle, Turn turn)
{
    const double step = GetPreferences().angle_constrain;
    if (canvas_.IsShiftDown() && step >= 1)
        angle = std::trunc(std::trunc(angle) / std::trunc(step)) * step;

    // A quarter turn of one axis alone would lay it on the other, and flatten the objects for good.
    constexpr double Steepest = 89;
    const double slant = std::remainder(angle, 180);
    if (turn != Turn::Rotate && std::abs(slant) > Steepest)
        angle += std::copysign(Steepest, slant) - slant;

    Restart(EditState::Turned);
    if (turn == Turn::Rotate)
        page_.selection.RotateAboutCenter(angle);
    else
        page_.selection.Rotate(turn == Turn::SkewHorizontally ? angle : 0, turn == Turn::SkewVertically ? angle : 0);
    Show();
    canvas_.GetWorkspace().SetStatusMessage(
        Format(TranslateName(L"Rotate (%.2f)"), std::fmod(720 - std::fmod(angle, 360), 360)));
}

// ---- With two fingers ----

void TransformFeedback::PinchSelectionFeedback(Point way, double factor, double angle)
{
    Restart(factor != 1 ? EditState::Resized : EditState::Turned);
    if (angle != 0)
        page_.selection.RotateAboutCenter(angle);
    if (factor != 1) {
        const Bounds turned = Scaled(page_.selection.GetBounds(), 1 / K);
        Point size = Point{turned.Width(), turned.Height()} * factor;
        if (const double step = GetPreferences().nudge_increment; GetPreferences().snap_grid && step > 0)
            size = Point{std::round(size.x / step), std::round(size.y / step)} * step;
        page_.selection.Resize(std::max(size.x, SmallestSize), std::max(size.y, SmallestSize), false,
                               GetPreferences().scale_stroke);
    }
    const Bounds now = Scaled(page_.selection.GetBounds(), 1 / K);
    const Point corner = start_.Center() + way - Point{now.Width(), now.Height()} / 2;
    page_.selection.MoveTo(corner.x, corner.y);
    Show();
}

// ---- Showing ----

void TransformFeedback::Show()
{
    const Bounds bounds = page_.selection.GetBounds();
    Bounds area = bounds;
    for (const CVX_VornObject* object : page_.selection.Objects()) {
        if (!object->IsEmpty())
            area.Include(GetInkBounds(*object));
    }
    CVX_GraphicsContext nowhere;
    for (const SnapLines* lines : {&snapped_, &touched_}) {
        if (Bounds extent; page_.snap_edges.DrawSnapLines(bounds, lines->result, nowhere, extent) > 0)
            area.Include(extent);
    }
    canvas_.ShowFeedback(Grown(area, 1));

    const Bounds shown = Scaled(bounds, canvas_.GetUnitFactor() / K);
    canvas_.GetWorkspace().SetStatusText(FormatDecimals(shown.left, 0, 2) + L',' + FormatDecimals(shown.top, 0, 2) +
                                         Format(L" (%.2f x %.2f)", shown.Width(), shown.Height()));
    canvas_.GetWorkspace().NotifyPropertiesSection();
}

// False when there is no such picture: of few objects, or of so large ones that only a part is in view.
bool TransformFeedback::KeepPicture() const
{
    constexpr double margin = 2; // pixels
    const double zoom = canvas_.GetZoom();
    if (std::exchange(picture_zoom_, zoom) == zoom)
        return picture_.Surface();
    picture_.Release();
    Bounds ink = page_.selection.GetBounds();
    for (const CVX_VornObject* object : page_.selection.Objects())
        ink.Include(GetInkBounds(*object));
    const Point size = Point{ink.Width(), ink.Height()} * zoom + Point{2, 2} * margin;
    const SIZE client = canvas_.GetSize();
    if (!TakeLongToDraw(page_.selection.Objects()) || size.x * size.y > 2.0 * client.cx * client.cy ||
        !picture_.Create(static_cast<int>(size.x) + 1, static_cast<int>(size.y) + 1, SurfaceKind::WindowLayer))
        return false;
    corner_ = Point{ink.left, ink.top} - Point{margin, margin} / zoom;
    const cairo_matrix_t matrix = {zoom, 0, 0, zoom, -corner_.x * zoom, -corner_.y * zoom};
    cairo_set_matrix(picture_.Cairo(), &matrix);
    picture_.scale = zoom;
    page_.selection.DrawSelected(picture_, DragFlags);
    corner_ = corner_ - Point{page_.selection.GetBounds().left, page_.selection.GetBounds().top};
    return true;
}

void TransformFeedback::DrawObjects(CVX_GraphicsContext& context) const
{
    if (!is_moved_ || !KeepPicture())
        return page_.selection.DrawSelected(context, DragFlags);
    const Bounds bounds = page_.selection.GetBounds();
    Point corner = corner_ + Point{bounds.left, bounds.top};
    cairo_user_to_device(context.Cairo(), &corner.x, &corner.y);
    context.Save();
    cairo_identity_matrix(context.Cairo());
    cairo_set_source_surface(context.Cairo(), picture_.Surface(), std::round(corner.x), std::round(corner.y));
    cairo_paint(context.Cairo());
    context.Restore();
}

void TransformFeedback::Draw(CVX_GraphicsContext& context) const
{
    DrawObjects(context);
    const Bounds bounds = page_.selection.GetBounds();
    for (const SnapLines* lines : {&snapped_, &touched_}) {
        Bounds extent;
        page_.snap_edges.DrawSnapLines(bounds, lines->result, context, extent);
    }
}

#include "geometry/path_hit.h"

#include "geometry/path_list.h"
#include "geometry/units.h"

std::optional<CVX_BezierSegment> CVX_PathHit::GetSegmentBezier() const
{
    if (!segment.start || !segment.end)
        return std::nullopt;
    const CVX_VornPathPoint* control1 = segment.start->Next();
    const CVX_VornPathPoint* control2 = segment.end->Prev();
    if (!control1 || !control2 || !control1->IsControl() || !control2->IsControl())
        return std::nullopt;
    return CVX_BezierSegment{segment.start->Position(), control1->Position(), control2->Position(),
                             segment.end->Position()};
}

void CVX_PathHit::BeginSegmentDrag(Point pointer)
{
    drag_start = pointer;
    dragged = GetSegmentBezier();
    if (dragged)
        parameter = NearestPointOnBezier(*dragged, pointer * InternalUnitsFactor).t;
}

namespace {

// How much of the drag the second control point takes; the first takes the rest.
double WeightOfSecondControl(double t)
{
    const auto ease = [](double u) { return std::pow((6 * u - 1) / 2, 3) / 2; };
    if (t <= 1.0 / 6)
        return 0;
    if (t <= 0.5)
        return ease(t);
    return t <= 5.0 / 6 ? 1 - ease(1 - t) : 1;
}

} // namespace

void CVX_PathHit::DragSegment(Point pointer)
{
    if (!segment.start || !segment.start->subpath || !segment.end)
        return;
    CVX_VornSubpath& contour = *segment.start->subpath;
    const Point offset = (pointer - drag_start) * InternalUnitsFactor;
    if (dragged) {
        // Near the ends of the curve a handle would have to fly for the point that was grabbed to follow, and the rest
        // of the curve with it.
        const double t = std::clamp(parameter, 1.0 / 6, 5.0 / 6);
        const double h = WeightOfSecondControl(t);
        segment.start->Next()->Place(dragged->control1 + offset * ((1 - h) / (3 * t * (1 - t) * (1 - t))));
        segment.end->Prev()->Place(dragged->control2 + offset * (h / (3 * t * t * (1 - t))));
    } else {
        segment.start->Place(segment.start->Position() + offset);
        segment.end->Place(segment.end->Position() + offset);
        drag_start = pointer;
        // The ends of a closed contour stay together.
        if (contour.closed && !segment.start->Prev())
            contour.LastPoint()->JoinTo(*segment.start);
        if (contour.closed && !segment.end->Next())
            contour.FirstPoint()->JoinTo(*segment.end);
    }
    contour.RefreshBounds();
}

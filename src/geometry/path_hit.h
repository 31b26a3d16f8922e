// A place on a contour, as a search finds it and the node tool drags it.
#pragma once

#include "geometry/path_point.h"

#include <optional>

struct CVX_PathHit {
    PathSegment segment;
    Point nearest;

    // While the segment is dragged: the curve as it was, the parameter of the point that was grabbed, and where the
    // pointer was, in user units.
    std::optional<CVX_BezierSegment> dragged;
    double parameter = 0;
    Point drag_start;

    // The curve between the segment's nodes; none for a line.
    std::optional<CVX_BezierSegment> GetSegmentBezier() const;

    // The pointer in user units. A curve is bent by the point that was grabbed, a line moves with both its nodes.
    void BeginSegmentDrag(Point pointer);
    void DragSegment(Point pointer);
};

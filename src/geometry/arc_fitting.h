// Curves for machines that cut only lines and circular arcs.
#pragma once

#include "geometry/point.h"

#include <vector>

struct CVX_ArcSegment {
    enum Kind { Line = 0, Arc = 1 };

    Kind kind = Line;
    Point start, end;
    Point center = {};
    double sweep = 0;      // radians, positive where the angle of atan2 grows
    bool clockwise = true; // for arcs: the sweep is negative
};

// Replaces the cubic by pairs of arcs that join smoothly, and by lines where it hardly bends; up to 32 pieces that stay
// within 0.4 units of it, if that is possible. False when a part has no such arcs; the list then ends before it.
bool ApproximateCubicWithArcs(std::vector<CVX_ArcSegment>& list, Point start, Point control1, Point control2,
                              Point end);

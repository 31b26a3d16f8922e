// What makes a trailing blade cut the shape that was drawn. All lengths are steps, all directions degrees.
#pragma once

#include "geometry/point.h"

#include <cstdint>
#include <vector>

struct CVX_BezierSegment;

namespace hpgl {

struct CutPoint {
    static constexpr int32_t no_pass = -1;

    Point at;
    int32_t pass = no_pass; // that starts here
};
using CutPoints = std::vector<CutPoint>;

struct Blade {
    double offset = 0;           // of the tip, which trails behind the holder's axis
    double overcut = 0;          // a closed path is cut so much farther than its start
    bool end_extensions = false; // in place of that, every path grows by the overcut at both ends
    bool turns = true;           // it points where it was led last; a pen doesn't
};

double GetDirection(Point from, Point to); // from 0 to less than 360

// Whether a blade of that offset would be dragged off the line if the holder just went on in another direction
bool MustTurn(double from, double to, double offset);

// Points that are no more than a step from the last one are left out.
void AddLine(CutPoints& points, Point to);
void AddCurve(CutPoints& points, CVX_BezierSegment curve, double longest_piece, double scale);

// Starts a closed path at the edge that is nearest to the direction in which the blade points already.
void AlignStart(CutPoints& points, double blade_direction);
void AddOvercut(CutPoints& points, bool closed, const Blade& blade);
// The way of the holder that leads the tip along the points: ahead of them, and around the corners.
CutPoints CompensateOffset(const CutPoints& points, double offset);
// The way of the holder that turns the blade around its tip, the shorter way.
CutPoints MakeLeadIn(Point from, Point to, Point tip, double offset);

} // namespace hpgl

// The outlines of version 1, in the units of their own em, and the shadows that grow around them.
#pragma once

#include "geometry/subpath.h"

inline constexpr double EmSize = 1024; // of letters, and of shapes that don't tell theirs

struct CVX_CricutPoint {
    enum Kind { LINE_POINT = 0, CURVE_POINT = 1, CURVE_CONTROL_POINT = 2 }; // of a node: what starts there

    Point at;
    Kind kind = LINE_POINT;
};

// Always closed
struct CVX_CricutContour {
    void AddPoint(Point at, CVX_CricutPoint::Kind kind);

    // As calls of MoveTo, LineTo and CurveTo, with each point mapped. A curve that lacks points ends the contour.
    template<class Drawing>
    void AddTo(Drawing& drawing, const CVX_Matrix3x3& matrix) const;

    std::vector<CVX_CricutPoint> points;
    NestingRole role = NestingRole::Outer;
    Bounds box = {99999, 99999, 0, 0}; // grows with the points
};
using CricutContours = std::vector<CVX_CricutContour>;

// Those without a role whose box lies in that of another such become inner ones.
void ClassifyContours(CricutContours& contours);

// The outline around all that the contours cover, at a distance in percent of the em
CricutContours BuildShadow(const CricutContours& contours, double em_height, double percent);

template<class Drawing>
void CVX_CricutContour::AddTo(Drawing& drawing, const CVX_Matrix3x3& matrix) const
{
    const auto at = [&](size_t index) { return matrix.Map(points[index].at); };
    if (!points.empty())
        drawing.MoveTo(at(0));
    for (size_t i = 0; i + 1 < points.size();) {
        if (points[i].kind == CVX_CricutPoint::LINE_POINT) {
            drawing.LineTo(at(++i));
            continue;
        }
        if (i + 3 >= points.size())
            break;
        drawing.CurveTo(at(i + 1), at(i + 2), at(i + 3));
        i += 3;
    }
}

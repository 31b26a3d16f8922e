// Arcs and splines of drawing programs as the curves and lines that contours are made of.
#pragma once

#include "geometry/bezier.h"

#include <numbers>

inline constexpr double QuarterTurn = std::numbers::pi / 2, FullTurn = 2 * std::numbers::pi;

// Angles are in radians, from the x axis towards the y axis.
struct Arc {
    Point PointAt(double angle) const;
    // Pieces of that angle, and a shorter one for the rest; none for an arc of next to no angle
    std::vector<CVX_BezierSegment> ToCurves(double piece) const;
    std::vector<CVX_BezierSegment> ToEqualCurves() const; // of a quarter turn at most

    Point center, radii;
    double start = 0, sweep = 0; // a full turn at most, either way
};

// The bulge is the tangent of a quarter of the angle; none when that leaves a straight line.
std::optional<Arc> BulgeToArc(double bulge, Point from, Point to);

// The smooth curve through the points, whose curvature doesn't jump; none through less than two
std::vector<CVX_BezierSegment> CurvesThrough(std::vector<Point> points, bool is_closed);

// Data that defines no curve gives nothing.
struct CVX_BSplineCurve {
    std::vector<Point> Sample(int steps_in_span) const;
    std::vector<CVX_BezierSegment> ToCurves() const; // of a cubic one

    std::vector<Point> controls{};
    std::vector<double> knots{};
    std::vector<double> weights{}; // one for each control point, or none; the curves don't know them
    int degree = 3;
};

// Lines, distances and polygons in the plane.
#pragma once

#include "geometry/point.h"

#include <span>
#include <vector>

enum class SegmentCrossing { Parallel = -1, None = 0, Crossing = 1, Collinear = 2 };
// The point is written when the segments cross. A segment without length counts as collinear.
SegmentCrossing IntersectSegments(Point a1, Point a2, Point b1, Point b2, Point* crossing = nullptr);

// Whether a level line from the point to the right crosses the edge from a to b. A polygon contains the point when that
// is so for an odd number of its edges.
inline bool CrossesEdge(Point point, Point a, Point b)
{
    return (a.y > point.y) != (b.y > point.y) && point.x < (b.x - a.x) * (point.y - a.y) / (b.y - a.y) + a.x;
}

bool PointInPolygon(Point point, std::span<const Point> polygon); // by the even-odd rule

double DistancePointToSegment(Point point, Point a, Point b, Point* nearest = nullptr);

// The heights of the least-squares line at each x; the ys themselves when all xs are equal.
std::vector<double> FitLinearRegression(std::span<const double> xs, std::span<const double> ys);

enum class PolygonClass {
    Empty = 0,
    NotConvex = 1,
    NotConvexDegenerate = 2,
    ConvexDegenerate = 3, // fewer than three different points, or no turn
    ConvexPositive = 4,   // every turn positive: counter-clockwise with y pointing up
    ConvexNegative = 5,
};
PolygonClass ClassifyPolygon(std::span<const Point> points);

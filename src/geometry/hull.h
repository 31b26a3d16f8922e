// Outlines around clouds of points, and lines with fewer points.
#pragma once

#include "geometry/point.h"

#include <span>
#include <vector>

// The corners of the convex hull, closed: the first one comes again at the end. Coordinates lose their fractions. Empty
// for fewer than three points.
std::vector<Point> ComputeConvexHull(std::span<const Point> points);

struct ConcaveHullParams {
    double cosine = 6.123233995736766e-17; // of the widest angle under which a new corner may see an edge: 90 degrees
    double search_fraction = 0.6;          // how far a new corner may lie away, in widths and heights of the cloud
};
// A closed outline that follows the points into their bays wherever an edge is longer than the concavity.
std::vector<Point> ComputeHullOutline(std::vector<Point> points, int concavity, const ConcaveHullParams& params = {});

// Leaves out the points that lie no further than epsilon from the line through the others.
std::vector<Point> SimplifyPolyline(std::span<const Point> points, double epsilon);

// Smooth contours through many points.
#pragma once

#include "geometry/subpath.h"

#include <span>

// Fits a dense polyline, such as a flattened contour that an effect has bent: lines and curves that stay within the
// tolerance, each along as many points as it can represent.
class CVX_CurveFitter {
public:
    // None for fewer than two points.
    std::unique_ptr<CVX_VornSubpath> FitSubpath(std::span<const Point> points, double tolerance);

private:
    size_t FindRun(std::span<const Point> points, CVX_BezierSegment& fitted);
    bool TryRun(std::span<const Point> run, CVX_BezierSegment& curve);
    double MeasureError(std::span<const Point> run, const CVX_BezierSegment& curve) const;
    void NewtonReparameterize(std::span<const Point> run, const CVX_BezierSegment& curve);

    double squared_tolerance_ = 0;
    std::vector<double> lengths_;    // along the polyline, from the start of the run to each point
    std::vector<double> places_;     // the same, moved to where the points lie along the last curve that fitted
    std::vector<double> parameters_; // where they lie on the curve that is tried, from 0 to 1
};

// Fits a freehand stroke: curves with a common tangent where they meet. The error bounds squared distances: 20 lets a
// curve stray by 4.5 units. None without points.
std::unique_ptr<CVX_VornSubpath> FitFreehandPoints(std::span<const Point> points, double error);

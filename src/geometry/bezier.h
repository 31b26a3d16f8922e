// Cubic Bézier curves and the small polynomial solvers that they need.
#pragma once

#include "geometry/point.h"

#include <optional>
#include <span>
#include <utility>
#include <vector>

// One curve, with t from 0 at the start to 1 at the end.
struct CVX_BezierSegment {
    Point start, control1, control2, end;
    double length = 0; // as ComputeLength measured it

    Point PointAt(double t) const; // t counts in single precision

    struct PointAndTangent {
        Point point, tangent; // the tangent is the first derivative
    };
    // Reversed, t counts from the end and the tangent points to the start.
    PointAndTangent PointAndTangentAt(double t, bool reversed = false) const;

    // The length of 50 chords.
    double ComputeLength();
    // Where the curve has the length behind it, counted from the start or from the end (t as well). A curve that is
    // shorter gives none and remembers its length.
    std::optional<double> ParamAtLength(double wanted, bool from_end = false);

    std::pair<CVX_BezierSegment, CVX_BezierSegment> Split(double t) const;
    CVX_BezierSegment Reversed() const { return {end, control2, control1, start}; }
    Bounds GetBounds() const;

    struct Crossing {
        Point point;
        double t;
    };
    // Crossings with the line from p to q, in no order; where it only touches, the point comes twice.
    std::vector<Crossing> IntersectLine(Point p, Point q) const;
};

struct NearestOnBezier {
    Point point;
    double t;
};
NearestOnBezier NearestPointOnBezier(const CVX_BezierSegment& segment, Point point);

// A Bézier curve of degree 0 to 3, given as one to four points.
Point EvaluateBezier(std::span<const Point> points, double t);

// Polynomials are lists of coefficients, the constant one first.
void TrimPolynomial(std::vector<double>& coefficients); // drops leading terms of 1e-8 and less
// The real roots of exactly four coefficients, the cubic one not 0; else none. A double root comes twice.
std::vector<double> SolveCubic(std::span<const double> coefficients);
// Appends the roots of a t² + b t + c from 0 to 1 and returns how many there are.
int SolveQuadraticInUnitInterval(double a, double b, double c, std::vector<double>& roots);

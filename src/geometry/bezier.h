// Cubic Bézier curves and the small polynomial solvers that they need.
#pragma once

#include "geometry/point.h"

#include <array>
#include <cstddef>
#include <optional>
#include <span>
#include <utility>
#include <vector>

// How long the handles of a quarter circle are, for the radius 1
inline constexpr double CircleHandle = 0.5522847498;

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
    void GrowBounds(Bounds& box) const; // until it covers the curve; quick when it does already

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

// The real roots of a polynomial, in the order in which they were found.
class Roots {
public:
    void Add(double root) { values_[count_++] = root; }
    const double* begin() const { return values_.data(); }
    const double* end() const { return values_.data() + count_; }
    size_t size() const { return count_; }
    double operator[](size_t i) const { return values_[i]; }

private:
    std::array<double, 5> values_{};
    size_t count_ = 0;
};

// Polynomials are lists of coefficients, the constant one first.
std::span<const double> TrimPolynomial(std::span<const double> coefficients); // without high terms of 1e-8 and less
Roots SolveCubic(std::span<const double> coefficients);           // none unless it is cubic; a double root comes twice
Roots SolveQuadraticInUnitInterval(double a, double b, double c); // of a t² + b t + c, from 0 to 1

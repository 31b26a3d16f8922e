#include "geometry/curve_fitting.h"

#include "geometry/plane.h"
#include "platform/system/cancel.h"

namespace {

// The weights of the four points of a curve at t.
struct Weights {
    explicit Weights(double t)
        : start((1 - t) * (1 - t) * (1 - t)), control1(3 * t * (1 - t) * (1 - t)), control2(3 * t * t * (1 - t)),
          end(t * t * t)
    {
    }
    double start, control1, control2, end;
};

Point PointOn(const CVX_BezierSegment& curve, double t)
{
    const Weights weights(t);
    return weights.start * curve.start + weights.control1 * curve.control1 + weights.control2 * curve.control2 +
           weights.end * curve.end;
}

double SquaredDistance(Point a, Point b)
{
    return Dot(b - a, b - a);
}

// One step of Newton's method towards the parameter whose point is nearest.
double NewtonStepParameter(const CVX_BezierSegment& curve, Point point, double t, double smallest_slope)
{
    const auto [at, tangent] = curve.PointAndTangentAt(t);
    const Point second_derivative = 6 * (1 - t) * (curve.control2 - 2 * curve.control1 + curve.start) +
                                    6 * t * (curve.end - 2 * curve.control2 + curve.control1);
    const double slope = Dot(tangent, tangent) + Dot(at - point, second_derivative);
    return std::abs(slope) > smallest_slope ? t - Dot(at - point, tangent) / slope : t;
}

// Places the control points so that the sum of squared distances between the points and their places on the curve is
// least. False when the points don't determine them.
bool SolveInnerControlPoints(std::span<const Point> run, const std::vector<double>& parameters,
                             CVX_BezierSegment& curve)
{
    double a11 = 0, a12 = 0, a22 = 0;
    Point right1, right2;
    for (size_t i = 1; i + 1 < run.size(); ++i) {
        const Weights weights(parameters[i]);
        const Point rest = run[i] - weights.start * curve.start - weights.end * curve.end;
        a11 += weights.control1 * weights.control1;
        a12 += weights.control1 * weights.control2;
        a22 += weights.control2 * weights.control2;
        right1 += weights.control1 * rest;
        right2 += weights.control2 * rest;
    }
    const double determinant = a11 * a22 - a12 * a12;
    if (!(std::abs(determinant) >= 1e-6))
        return false;
    curve.control1 = (a22 * right1 - a12 * right2) / determinant;
    curve.control2 = (a11 * right2 - a12 * right1) / determinant;
    return true;
}

// How many points lie on one line, from the first on.
size_t CountStraight(std::span<const Point> points)
{
    size_t count = 2;
    for (; count < points.size(); ++count) {
        const Point line = points[count - 1] - points[0];
        const Point next = points[count] - points[count - 1];
        if (Dot(line, next) <= 0 || std::abs(Cross(line, next)) > 1e-6 * Length(line))
            break;
    }
    return count;
}

} // namespace

std::unique_ptr<CVX_VornSubpath> CVX_CurveFitter::FitSubpath(std::span<const Point> points, double tolerance)
{
    if (points.size() < 2)
        return nullptr;
    squared_tolerance_ = tolerance * tolerance;
    auto contour = std::make_unique<CVX_VornSubpath>();
    contour->MoveTo(points.front());
    for (size_t start = 0; start + 1 < points.size();) {
        if (IsCancelled())
            return nullptr;
        CVX_BezierSegment curve;
        if (points.size() == 3) { // too few to measure an error
            curve = {points[0], points[0] + (points[1] - points[0]) / 3, points[2] + (points[1] - points[2]) / 3,
                     points[2]};
            start = 2;
        } else {
            start += FindRun(points.subspan(start), curve) - 1;
        }
        const auto bends = [&](Point control) {
            return DistancePointToSegment(control, curve.start, curve.end) > 0.01;
        };
        if (bends(curve.control1) || bends(curve.control2))
            contour->CurveTo(curve.control1, curve.control2, curve.end);
        else
            contour->LineTo(curve.end);
    }
    return contour;
}

// Finds how many of the points, from the first on, one curve can represent: by large steps, then by ever smaller ones.
size_t CVX_CurveFitter::FindRun(std::span<const Point> points, CVX_BezierSegment& fitted)
{
    const size_t straight = CountStraight(points);
    if (straight > 64) { // a line; trying curves along it would cost the square of its points
        fitted = {points[0], points[0], points[straight - 1], points[straight - 1]};
        return straight;
    }
    fitted = {points[0], points[0], points[1], points[1]};
    lengths_ = {0};
    places_ = {0};
    size_t count = 2;
    size_t too_many = points.size() + 1;
    for (size_t step = 64; step > 0; step /= 2) {
        while (count + step < too_many && !IsCancelled()) {
            CVX_BezierSegment curve;
            if (!TryRun(points.first(count + step), curve)) {
                too_many = count + step;
                break;
            }
            count += step;
            fitted = curve;
            if (too_many > points.size())
                step = std::max(step, count / 16); // or a curve of very many points would cost their square
        }
    }
    return count;
}

bool CVX_CurveFitter::TryRun(std::span<const Point> run, CVX_BezierSegment& curve)
{
    while (lengths_.size() < run.size())
        lengths_.push_back(lengths_.back() + Distance(run[lengths_.size() - 1], run[lengths_.size()]));
    const double length = lengths_[run.size() - 1];
    curve = {run.front(), run.front(), run.back(), run.back()};
    if (length < 0.0001)
        return true; // all in one spot
    parameters_.resize(run.size());
    for (size_t i = 0; i < run.size(); ++i)
        parameters_[i] = (i < places_.size() ? places_[i] : lengths_[i]) / length;

    if (!SolveInnerControlPoints(run, parameters_, curve))
        return false;
    const double error = MeasureError(run, curve);
    if (!(error < squared_tolerance_))
        return false;

    const std::vector<double> before = parameters_;
    NewtonReparameterize(run, curve);
    CVX_BezierSegment better = curve;
    if (MeasureError(run, curve) < error + 0.00001 && SolveInnerControlPoints(run, parameters_, better))
        curve = better;
    else
        parameters_ = before;

    places_.resize(run.size());
    for (size_t i = 0; i < run.size(); ++i)
        places_[i] = parameters_[i] * length;
    return true;
}

// Short runs count by the mean distance, long ones by the largest. Between two points the curve is measured as well:
// along a line, which has none in between, it could stray far.
double CVX_CurveFitter::MeasureError(std::span<const Point> run, const CVX_BezierSegment& curve) const
{
    const bool is_long = run.size() > 20;
    double error = 0;
    double before = 0;
    for (size_t i = 1; i < run.size(); ++i) {
        const double piece = lengths_[i] - lengths_[i - 1];
        const double here = SquaredDistance(PointOn(curve, parameters_[i]), run[i]);
        double between = 0;
        if (!is_long || piece > 1)
            between =
                SquaredDistance(PointOn(curve, (parameters_[i - 1] + parameters_[i]) / 2), (run[i - 1] + run[i]) / 2);
        if (is_long)
            error = std::max({error, here, between});
        else
            error += piece * (between + here + before) / 3;
        before = here;
    }
    return is_long ? error : error / lengths_[run.size() - 1];
}

void CVX_CurveFitter::NewtonReparameterize(std::span<const Point> run, const CVX_BezierSegment& curve)
{
    for (size_t i = 1; i + 1 < run.size(); ++i)
        parameters_[i] = std::max(NewtonStepParameter(curve, run[i], parameters_[i], 0.00000005), parameters_[i - 1]);
}

// Freehand strokes, after P. J. Schneider, "An Algorithm for Automatically Fitting Digitized Curves" (Graphics Gems,
// 1990)
namespace {

class FreehandFitter {
public:
    FreehandFitter(std::span<const Point> points, double error, CVX_VornSubpath& contour)
        : points_(points), error_(error), contour_(contour)
    {
    }

    // The tangents are unit vectors that point into the range, or without length.
    void FitCubicRange(size_t first, size_t last, Point start_tangent, Point end_tangent)
    {
        std::vector<double> parameters = ChordLengthParameters(first, last);
        CVX_BezierSegment curve = SolveTangentLengths(first, last, parameters, start_tangent, end_tangent);
        if (last == first + 1 || parameters.empty())
            return Append(curve);

        auto [largest, split] = FindLargestError(first, last, parameters, curve);
        const int tries = largest < error_ * error_ ? 4 : 0;
        for (int i = 0; i < tries && error_ <= largest; ++i) {
            for (size_t k = 0; k < parameters.size(); ++k)
                parameters[k] = NewtonStepParameter(curve, points_[first + k], parameters[k], 0);
            curve = SolveTangentLengths(first, last, parameters, start_tangent, end_tangent);
            std::tie(largest, split) = FindLargestError(first, last, parameters, curve);
        }
        if (error_ > largest && !Leaps(curve, first, last))
            return Append(curve);
        const Point center_tangent = Normalized(points_[split - 1] - points_[split + 1]);
        FitCubicRange(first, split, start_tangent, center_tangent);
        FitCubicRange(split, last, -center_tangent, end_tangent);
    }

private:
    void Append(const CVX_BezierSegment& curve) { contour_.CurveTo(curve.control1, curve.control2, curve.end); }

    // With a handle that is longer than all of the way, it passes the points and strays far between them.
    bool Leaps(const CVX_BezierSegment& curve, size_t first, size_t last) const
    {
        double way = 0;
        for (size_t i = first; i < last; ++i)
            way += Distance(points_[i], points_[i + 1]);
        return std::max(Distance(curve.start, curve.control1), Distance(curve.end, curve.control2)) > way;
    }

    // None when all points lie in one spot.
    std::vector<double> ChordLengthParameters(size_t first, size_t last) const
    {
        std::vector<double> parameters = {0};
        for (size_t i = first + 1; i <= last; ++i)
            parameters.push_back(parameters.back() + Distance(points_[i - 1], points_[i]));
        const double length = parameters.back();
        if (length == 0)
            return {};
        for (double& parameter : parameters)
            parameter /= length;
        return parameters;
    }

    // The curve with these tangents that comes closest to the points; two points leave a third of their distance.
    CVX_BezierSegment SolveTangentLengths(size_t first, size_t last, const std::vector<double>& parameters,
                                          Point start_tangent, Point end_tangent) const
    {
        const Point start = points_[first];
        const Point end = points_[last];
        double c11 = 0, c12 = 0, c22 = 0, x1 = 0, x2 = 0;
        for (size_t i = 0; last > first + 1 && i < parameters.size(); ++i) {
            const Weights weights(parameters[i]);
            const Point along_start = start_tangent * weights.control1;
            const Point along_end = end_tangent * weights.control2;
            const Point rest = points_[first + i] - start * (weights.start + weights.control1) -
                               end * (weights.control2 + weights.end);
            c11 += Dot(along_start, along_start);
            c12 += Dot(along_start, along_end);
            c22 += Dot(along_end, along_end);
            x1 += Dot(along_start, rest);
            x2 += Dot(along_end, rest);
        }
        const double determinant = c11 * c22 - c12 * c12;
        double alpha1 = determinant != 0 ? (x1 * c22 - x2 * c12) / determinant : 0;
        double alpha2 = determinant != 0 ? (c11 * x2 - c12 * x1) / determinant : 0;
        const double chord = Distance(start, end);
        if (alpha1 < 0.000001 * chord || alpha2 < 0.000001 * chord)
            alpha1 = alpha2 = chord / 3;
        return {start, start + start_tangent * alpha1, end + end_tangent * alpha2, end};
    }

    std::pair<double, size_t> FindLargestError(size_t first, size_t last, const std::vector<double>& parameters,
                                               const CVX_BezierSegment& curve) const
    {
        double largest = 0;
        size_t split = first + 1;
        for (size_t i = first + 1; i < last; ++i) {
            const double error = SquaredDistance(curve.PointAt(parameters[i - first]), points_[i]);
            if (error >= largest) {
                largest = error;
                split = i;
            }
        }
        return {largest, split};
    }

    std::span<const Point> points_;
    double error_;
    CVX_VornSubpath& contour_;
};

} // namespace

std::unique_ptr<CVX_VornSubpath> FitFreehandPoints(std::span<const Point> points, double error)
{
    if (points.empty())
        return nullptr;
    auto contour = std::make_unique<CVX_VornSubpath>();
    contour->MoveTo(points.front());
    if (points.size() == 1)
        return contour;
    const size_t last = points.size() - 1;
    FreehandFitter(points, error, *contour)
        .FitCubicRange(0, last, Normalized(points[1] - points[0]), Normalized(points[last - 1] - points[last]));
    return contour;
}

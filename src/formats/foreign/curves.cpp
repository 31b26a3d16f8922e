#include "formats/foreign/curves.h"

namespace {

constexpr double SmallestAngle = 1e-5;
constexpr int HighestDegree = 25; // a point costs its square

// The spans between two different knots that have all their control points and knots, each by its first knot
std::vector<size_t> FindSpans(const CVX_BSplineCurve& spline)
{
    std::vector<size_t> spans;
    if (spline.degree < 1 || spline.degree > HighestDegree || !std::ranges::is_sorted(spline.knots))
        return spans;
    const size_t degree = spline.degree;
    for (size_t span = degree; span < spline.controls.size() && span + degree < spline.knots.size(); ++span) {
        if (spline.knots[span + 1] > spline.knots[span])
            spans.push_back(span);
    }
    return spans;
}

// The polar form of a span: de Boor's rule with the first `count` rounds at one parameter and the others at another.
// With one parameter for all, that is the point of the curve; with the ends of the span, those of its Bézier curve.
Point Blossom(const CVX_BSplineCurve& spline, size_t span, double first, int count, double rest)
{
    const int degree = spline.degree;
    std::array<Point, HighestDegree + 1> points;
    std::copy_n(spline.controls.data() + span - degree, degree + 1, points.begin());
    for (int round = 1; round <= degree; ++round) {
        for (int j = degree; j >= round; --j) {
            const double from = spline.knots[span - degree + j], to = spline.knots[span + j - round + 1];
            const double share = ((round <= count ? first : rest) - from) / (to - from);
            points[j] = points[j - 1] * (1 - share) + points[j] * share;
        }
    }
    return points[degree];
}

} // namespace

Point Arc::PointAt(double angle) const
{
    return center + Point{radii.x * std::cos(angle), radii.y * std::sin(angle)};
}

std::vector<CVX_BezierSegment> Arc::ToCurves(double piece) const
{
    const auto tangent = [this](double angle) { return Point{-radii.x * std::sin(angle), radii.y * std::cos(angle)}; };
    std::vector<CVX_BezierSegment> curves;
    double from = start;
    for (double left = std::abs(sweep); left > SmallestAngle; left -= piece) {
        const double step = std::copysign(std::min(left, piece), sweep), to = from + step;
        const double handle = 4.0 / 3 * std::tan(step / 4);
        const Point first = PointAt(from), last = PointAt(to);
        curves.push_back({first, first + tangent(from) * handle, last - tangent(to) * handle, last});
        from = to;
    }
    return curves;
}

std::vector<CVX_BezierSegment> Arc::ToEqualCurves() const
{
    constexpr double Slack = 0.001; // a quarter that was rounded up is still one piece
    return ToCurves(std::abs(sweep) / std::max(std::ceil(std::abs(sweep) / (QuarterTurn + Slack)), 1.0));
}

std::optional<Arc> BulgeToArc(double bulge, Point from, Point to)
{
    const double sweep = 4 * std::atan(bulge);
    if (from == to || std::abs(sweep) <= SmallestAngle)
        return std::nullopt;
    const Point chord = to - from;
    const Point center = (from + to) / 2 + Point{-chord.y, chord.x} * ((1 / bulge - bulge) / 4);
    const double radius = Distance(center, from);
    return Arc{center, {radius, radius}, std::atan2(from.y - center.y, from.x - center.x), sweep};
}

std::vector<Point> CVX_BSplineCurve::Sample(int steps_in_span) const
{
    // A rational curve is the quotient of two plain ones.
    if (!weights.empty() && weights.size() == controls.size() &&
        std::ranges::all_of(weights, [](double weight) { return weight > 0; })) {
        CVX_BSplineCurve weighted{controls, knots, {}, degree}, sums = weighted;
        for (size_t i = 0; i < weights.size(); ++i) {
            weighted.controls[i] = controls[i] * weights[i];
            sums.controls[i] = {weights[i], 0};
        }
        std::vector<Point> points = weighted.Sample(steps_in_span);
        const std::vector<Point> divisors = sums.Sample(steps_in_span);
        for (size_t i = 0; i < points.size(); ++i)
            points[i] = points[i] / divisors[i].x;
        return points;
    }

    std::vector<Point> points;
    for (const size_t span : FindSpans(*this)) {
        for (int step = points.empty() ? 0 : 1; step <= steps_in_span; ++step) {
            const double at = std::lerp(knots[span], knots[span + 1], double(step) / steps_in_span);
            points.push_back(Blossom(*this, span, at, degree, at));
        }
    }
    return points;
}

std::vector<CVX_BezierSegment> CVX_BSplineCurve::ToCurves() const
{
    std::vector<CVX_BezierSegment> curves;
    if (degree != 3 || knots.size() < controls.size() + 4)
        return curves;
    for (const size_t span : FindSpans(*this)) {
        const auto point = [&](int at_start) { return Blossom(*this, span, knots[span], at_start, knots[span + 1]); };
        curves.push_back({point(3), point(2), point(1), point(0)});
    }
    return curves;
}

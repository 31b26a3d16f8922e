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

// A cubic spline over the lengths of the chords. Its second derivative is 0 at both ends; a closed one runs on a little
// beyond them, where that is out of sight.
std::vector<CVX_BezierSegment> CurvesThrough(std::vector<Point> points, bool is_closed)
{
    points.erase(std::ranges::unique(points).begin(), points.end());
    if (is_closed && points.size() > 2 && points.front() == points.back())
        points.pop_back();
    if (points.size() < 2)
        return {};
    const size_t count = points.size(), around = is_closed ? std::min<size_t>(count - 1, 12) : 0;
    std::vector<Point> all;
    for (size_t i = 0; i < count + 2 * around + (is_closed ? 1 : 0); ++i)
        all.push_back(points[(i + count - around) % count]);

    // Slopes m, from h[i] m[i-1] + 2 (h[i-1] + h[i]) m[i] + h[i-1] m[i+1] = 3 (h[i] d[i-1] + h[i-1] d[i])
    const size_t last = all.size() - 1;
    std::vector<double> length(last), share(last + 1);
    std::vector<Point> chord(last), slope(last + 1);
    for (size_t i = 0; i < last; ++i) {
        length[i] = Distance(all[i], all[i + 1]);
        chord[i] = (all[i + 1] - all[i]) / length[i];
    }
    share[0] = 0.5;
    slope[0] = chord[0] * 1.5;
    for (size_t i = 1; i <= last; ++i) {
        const bool is_end = i == last;
        const double before = is_end ? 1 : length[i], after = is_end ? 0 : length[i - 1];
        const Point sum = is_end ? chord[i - 1] * 3 : (chord[i - 1] * before + chord[i] * after) * 3;
        const double divisor = 2 * (before + after) - before * share[i - 1];
        share[i] = after / divisor;
        slope[i] = (sum - slope[i - 1] * before) / divisor;
    }
    for (size_t i = last; i-- > 0;)
        slope[i] = slope[i] - slope[i + 1] * share[i];

    std::vector<CVX_BezierSegment> curves;
    for (size_t i = around; i < last - around; ++i)
        curves.push_back(
            {all[i], all[i] + slope[i] * (length[i] / 3), all[i + 1] - slope[i + 1] * (length[i] / 3), all[i + 1]});
    return curves;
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

/*
 * Evaluates, measures, splits and bounds cubic curves, and finds where they cross a line or come
 * nearest to a point. Lengths are sums of chords. Bounds and crossings become polynomials in t:
 * SolveQuadratic serves both the extremes of a curve and the turning points between which
 * SolveCubic encloses its roots. The nearest point takes another way, by halving a polynomial of
 * degree 5. Only the two methods that measure write to the curve, and only its length.
 */
#include "geometry/bezier.h"

namespace {

constexpr int Chords = 50;

Point Between(Point a, Point b, double t)
{
    return a + (b - a) * t;
}

// De Casteljau's construction: the points between the control points, and between those, down to one on the curve.
struct Construction {
    Construction(const CVX_BezierSegment& curve, double t)
        : first(Between(curve.start, curve.control1, t)), third(Between(curve.control2, curve.end, t))
    {
        const Point second = Between(curve.control1, curve.control2, t);
        left = Between(first, second, t);
        right = Between(second, third, t);
        point = Between(left, right, t);
    }
    Point first, third, left, right, point;
};

double ChordLength(Point a, Point b)
{
    const Point chord = b - a;
    return std::sqrt(static_cast<float>(Dot(chord, chord)));
}

// Makes the range cover one coordinate of a curve that starts and ends inside it.
void CoverAxis(double p0, double p1, double p2, double p3, double& low, double& high)
{
    if (std::min(p1, p2) >= low && std::max(p1, p2) <= high)
        return; // the curve stays between its control points
    // Coefficients of a t³ + b t² + c t + p0, whose extremes lie where 3a t² + 2b t + c is zero.
    // For 0, 10, 10, 0 they are 0, -30 and 30, so t = 30 / 60 = 0.5 and high becomes 7.5, not 10.
    const double a = p3 - 3 * p2 + 3 * p1 - p0;
    const double b = 3 * p0 - 6 * p1 + 3 * p2;
    const double c = 3 * p1 - 3 * p0;
    for (const double t : SolveQuadraticInUnitInterval(3 * a, 2 * b, c)) {
        const double extreme = ((a * t + b) * t + c) * t + p0;
        low = std::min(low, extreme);
        high = std::max(high, extreme);
    }
}

// The root with the square root added comes first. Written so that nothing cancels when `a` is next to nothing.
Roots SolveQuadratic(double a, double b, double c)
{
    Roots roots;
    const double discriminant = b * b - 4 * a * c;
    if (a == 0) {
        if (b != 0)
            roots.Add(-c / b);
    } else if (discriminant == 0) {
        roots.Add(-b / (2 * a));
    } else if (discriminant > 0) {
        // The square root takes the sign of b, so the two add up and q keeps its digits; the other
        // root follows from the product of both, c / a. For 1, -3, 2 q is 2, and the roots are 2 /
        // 1 = 2 and 2 / 2 = 1. SolveCubic relies on this order.
        const double q = -(b + std::copysign(std::sqrt(discriminant), b)) / 2;
        roots.Add(std::signbit(b) ? q / a : c / q);
        roots.Add(std::signbit(b) ? c / q : q / a);
    }
    return roots;
}

// t³ + a t² + b t + c
struct Cubic {
    double At(double t) const { return ((t + a) * t + b) * t + c; }
    bool TouchesZeroAt(double t) const
    {
        // The limit is relative: the same terms, all made positive, show how large the rounding
        // error of At can be here.
        return std::abs(At(t)) <= 1e-13 * Cubic{std::abs(a), std::abs(b), std::abs(c)}.At(std::abs(t));
    }

    // By halving. The ends of a curve are tried first, so that roots there are exact.
    double RootBetween(double negative, double positive) const
    {
        // Needs a value below zero at `negative` and above zero at `positive`; either may be the
        // larger number. The end whose sign t shares moves there, so the root stays enclosed.
        for (int step = 0; step < 200; ++step) {
            const double t = step < 2 ? step : (negative + positive) / 2;
            const bool inside = t >= std::min(negative, positive) && t <= std::max(negative, positive);
            if (!inside)
                continue;
            const double value = At(t);
            if (value == 0 || std::abs(positive - negative) <= 1e-15 * std::max(std::abs(t), 1.0))
                return t;
            (value < 0 ? negative : positive) = t;
        }
        return negative;
    }

    double a, b, c;
};

} // namespace

Point CVX_BezierSegment::PointAt(double t) const
{
    return Construction(*this, static_cast<float>(t)).point;
}

CVX_BezierSegment::PointAndTangent CVX_BezierSegment::PointAndTangentAt(double t, bool reversed) const
{
    if (reversed)
        return Reversed().PointAndTangentAt(t);
    const Point a = end - 3 * control2 + 3 * control1 - start;
    const Point b = 3 * start - 6 * control1 + 3 * control2;
    const Point c = 3 * control1 - 3 * start;
    return {((a * t + b) * t + c) * t + start, (3 * a * t + 2 * b) * t + c};
}

double CVX_BezierSegment::ComputeLength()
{
    length = 0;
    Point before = start;
    for (int i = 1; i <= Chords; ++i) {
        const Point here = PointAt(i / double(Chords));
        length += ChordLength(before, here);
        before = here;
    }
    return length;
}

std::optional<double> CVX_BezierSegment::ParamAtLength(double wanted, bool from_end)
{
    const CVX_BezierSegment curve = from_end ? Reversed() : *this;
    double walked = 0;
    Point before = curve.start;
    for (int i = 1; i <= Chords; ++i) {
        const double t = i / double(Chords);
        const double u = 1 - t;
        const Point here = u * u * u * curve.start + 3 * t * u * u * curve.control1 + 3 * t * t * u * curve.control2 +
                           t * t * t * curve.end;
        const double chord = ChordLength(before, here);
        walked += chord;
        // Goes back from the end of the chord by what was walked too far. With chords of 4 and 11
        // wanted, the third ends at 12 with t = 0.06, which gives 0.06 - 1 / 4 / 50 = 0.055. A
        // wanted length equal to the whole finds nothing.
        if (wanted < walked && chord > 0)
            return t - (walked - wanted) / chord / Chords;
        before = here;
    }
    length = walked;
    return std::nullopt;
}

std::pair<CVX_BezierSegment, CVX_BezierSegment> CVX_BezierSegment::Split(double t) const
{
    const Construction at(*this, t);
    // Both halves get the same point, so they join without a gap. Their length stays 0 until it is
    // measured.
    return {{start, at.first, at.left, at.point}, {at.point, at.right, at.third, end}};
}

Bounds CVX_BezierSegment::GetBounds() const
{
    Bounds box = Bounds::Of(start);
    GrowBounds(box);
    return box;
}

void CVX_BezierSegment::GrowBounds(Bounds& box) const
{
    // CoverAxis looks only for extremes between the ends, so the ends must be in the box first.
    box.Include(start);
    box.Include(end);
    CoverAxis(start.x, control1.x, control2.x, end.x, box.left, box.right);
    CoverAxis(start.y, control1.y, control2.y, end.y, box.top, box.bottom);
}

std::vector<CVX_BezierSegment::Crossing> CVX_BezierSegment::IntersectLine(Point p, Point q) const
{
    // The normal times curve(t) - p is zero on the line; the four products below are its
    // coefficients, the constant one first. If p equals q they are all zero, trimming leaves none,
    // and no crossing is reported.
    const Point normal = {p.y - q.y, q.x - p.x};
    const double distances[] = {
        Dot(normal, start - p),
        Dot(normal, 3 * control1 - 3 * start),
        Dot(normal, 3 * start - 6 * control1 + 3 * control2),
        Dot(normal, end - 3 * control2 + 3 * control1 - start),
    };
    const std::span<const double> polynomial = TrimPolynomial(distances);
    Roots roots;
    if (polynomial.size() == 2) {
        roots.Add(-polynomial[0] / polynomial[1]);
    } else if (polynomial.size() == 3) {
        roots = SolveQuadratic(1, polynomial[1] / polynomial[2], polynomial[0] / polynomial[2]);
    } else {
        roots = SolveCubic(polynomial);
    }

    // The roots belong to the endless line; the box keeps those between p and q.
    const Bounds box = Bounds::Of(p, q);
    std::vector<Crossing> crossings;
    for (const double t : roots) {
        if (!(t >= 0 && t <= 1))
            continue;
        const Point point = Construction(*this, t).point;
        const bool inside_x = point.x >= box.left && point.x <= box.right;
        const bool inside_y = point.y >= box.top && point.y <= box.bottom;
        // Along a level or upright line, rounding must not throw the point out of a box without extent.
        if ((inside_x || p.x == q.x) && (inside_y || p.y == q.y))
            crossings.push_back({point, t});
    }
    return crossings;
}

std::span<const double> TrimPolynomial(std::span<const double> coefficients)
{
    // The result is a view into the caller's array, which must outlive it. 5, 2, 0, 1e-9 becomes
    // 5, 2, but 5, 0, 3 stays whole.
    while (!coefficients.empty() && std::abs(coefficients.back()) <= 1e-8)
        coefficients = coefficients.first(coefficients.size() - 1);
    return coefficients;
}

// The closed formulas lose all digits when the cubic term is small, so each root is sought between the turning points.
Roots SolveCubic(std::span<const double> coefficients)
{
    Roots roots;
    if (coefficients.size() != 4 || coefficients[3] == 0)
        return roots;
    const Cubic cubic = {coefficients[2] / coefficients[3], coefficients[1] / coefficients[3],
                         coefficients[0] / coefficients[3]};
    // With the leading factor 1, the cubic is below zero at -reach and above zero at reach, so
    // both can serve as ends for RootBetween.
    const double reach = 1 + std::max({std::abs(cubic.a), std::abs(cubic.b), std::abs(cubic.c)}); // of all roots
    const Roots turns = SolveQuadratic(3, 2 * cubic.a, cubic.b);
    for (const double turn : turns) {
        if (cubic.TouchesZeroAt(turn)) {
            roots.Add(-cubic.a - 2 * turn);
            roots.Add(turn);
            return roots;
        }
    }
    if (turns.size() < 2) {
        roots.Add(cubic.RootBetween(-reach, reach));
        return roots;
    }
    // The larger turn comes first, and a cubic that rises at both ends has its low point there.
    // For t³ - 6t² + 11t - 6 the turns are about 2.58 and 1.42 with values of -0.38 and 0.38, and
    // the roots come as 3, 1, 2.
    const double valley = turns[0], peak = turns[1];
    const bool has_last = cubic.At(valley) < 0;
    const bool has_first = cubic.At(peak) > 0;
    if (has_last)
        roots.Add(cubic.RootBetween(valley, reach));
    if (has_first)
        roots.Add(cubic.RootBetween(-reach, peak));
    if (has_last && has_first)
        roots.Add(cubic.RootBetween(valley, peak));
    return roots;
}

Roots SolveQuadraticInUnitInterval(double a, double b, double c)
{
    Roots roots;
    for (const double root : SolveQuadratic(a, b, c)) {
        if (root >= 0 && root <= 1)
            roots.Add(root);
    }
    return roots;
}

// The nearest point, after P. J. Schneider, "Solving the Nearest-Point-on-Curve Problem" (Graphics Gems, 1990): where
// the squared distance has an extreme, the derivative, a Bézier polynomial of degree 5, crosses zero.
namespace {

using Quintic = std::array<double, 6>;

// Near 0 the width is not lost in rounding, so this limit ends the halving there.
constexpr int MaximumDepth = 64;

// The polynomial can't cross zero more often than its Bézier coefficients change sign, so no
// change means no crossing. Zero counts as positive.
int CountSignChanges(const Quintic& polynomial)
{
    int changes = 0;
    for (size_t i = 1; i < polynomial.size(); ++i)
        changes += (polynomial[i - 1] < 0) != (polynomial[i] < 0);
    return changes;
}

// Each round of averages leaves its first value to the left half and its last to the right one. 0,
// 2, 4, 6, 8, 10 gives 0 to 5 and 5 to 10.
std::pair<Quintic, Quintic> Halve(Quintic polynomial)
{
    std::pair<Quintic, Quintic> halves;
    for (size_t last = 5;; --last) {
        halves.first[5 - last] = polynomial[0];
        halves.second[last] = polynomial[last];
        if (last == 0)
            return halves;
        for (size_t i = 0; i < last; ++i)
            polynomial[i] = (polynomial[i] + polynomial[i + 1]) / 2;
    }
}

// Finds the roots between from and from + width.
void FindRoots(const Quintic& polynomial, double from, double width, int depth, Roots& roots)
{
    // Roots has room for five values and Add doesn't check, so the search stops when it is full.
    // The left half is searched first, which puts the roots in rising order.
    if (roots.size() == 5 || CountSignChanges(polynomial) == 0)
        return;
    // Below the precision of numbers near 1, halving finds nothing new.
    if (depth == MaximumDepth || from + width / 2 == from) {
        roots.Add(from + width / 2);
        return;
    }
    const auto [left, right] = Halve(polynomial);
    FindRoots(left, from, width / 2, depth + 1, roots);
    FindRoots(right, from + width / 2, width / 2, depth + 1, roots);
}

} // namespace

NearestOnBezier NearestPointOnBezier(const CVX_BezierSegment& segment, Point point)
{
    const Point to_points[] = {segment.start - point, segment.control1 - point, segment.control2 - point,
                               segment.end - point};
    // The share of tangent i times point j in coefficient i + j, which is C(2, i) C(3, j) / C(5, i
    // + j); for i = 1 and j = 0 that is 2 * 1 / 5 = 0.4.
    static constexpr double weights[3][4] = {{1.0, 0.6, 0.3, 0.1}, {0.4, 0.6, 0.6, 0.4}, {0.1, 0.3, 0.6, 1.0}};
    Quintic derivative{};
    for (size_t i = 0; i < 3; ++i) {
        const Point tangent = 3 * (to_points[i + 1] - to_points[i]);
        for (size_t j = 0; j < 4; ++j)
            derivative[i + j] += Dot(tangent, to_points[j]) * weights[i][j];
    }
    Roots roots;
    FindRoots(derivative, 0, 1, 0, roots);

    NearestOnBezier nearest = {segment.start, 0};
    double best = Dot(to_points[0], to_points[0]);
    const auto consider = [&](Point candidate, double t) {
        const double distance = Dot(candidate - point, candidate - point);
        // On a tie the lower t stays, since the start, the rising roots and the end are tried in
        // this order.
        if (distance < best) {
            best = distance;
            nearest = {candidate, t};
        }
    };
    for (const double t : roots)
        consider(Construction(segment, t).point, t);
    // An end can be nearest without the derivative being zero there.
    consider(segment.end, 1);
    return nearest;
}

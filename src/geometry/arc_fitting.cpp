/*
 * Replaces a cubic Bezier curve by lines and circular arcs that follow each other from its start
 * to its end. FitBiarc takes the tangents at both ends and looks for two arcs that share a tangent
 * where they meet. If these stray too far from the curve, SubdivideAndFit halves it and calls
 * FitBiarc for the left half, then the right. Pieces are appended in that order, so the list runs
 * along the curve. Flat curves and short arcs become lines.
 */
#include "geometry/arc_fitting.h"

#include "geometry/bezier.h"
#include "geometry/plane.h"

#include <numbers>
#include <optional>

namespace {

constexpr int MaximumDepth = 4;
constexpr double MaximumDeviation = 0.4; // a tenth of a millimetre
constexpr double ShortestHandle = 0.1;
constexpr double ShortestArc = 10; // shorter ones become lines
constexpr double AngleTolerance = 0.001;
constexpr double SmallestRadius = 0.01;
constexpr double FurthestCenter = 1e6;
constexpr double Negligible = 1e-10;

// The angle within one period, from 0 up.
double ReduceAngle(double angle, double period)
{
    const double rest = std::fmod(angle, period);
    return rest < 0 ? rest + period : rest;
}

double AngleOf(Point vector)
{
    return std::atan2(vector.y, vector.x);
}

CVX_ArcSegment LineBetween(Point start, Point end)
{
    return {CVX_ArcSegment::Line, start, end};
}

// The arc from start to end whose tangents meet in the corner; a line when it is short or next to straight.
CVX_ArcSegment ArcFromTangentPoint(Point start, Point corner, Point end)
{
    const Point middle = (start + end) / 2;
    const double height = Distance(middle, corner);
    const double half_chord = Distance(middle, start);
    if (height == 0 || Distance(start, end) < ShortestArc)
        return LineBetween(start, end);
    // The radii meet the tangents at right angles, so the distances of corner and center from the
    // middle multiply to the square of half the chord. For start (-10, 0), corner (0, 10) and end
    // (10, 0), 10 * 10 / 10 puts the center at (0, -10).
    const Point center = middle - Normalized(corner - middle) * (half_chord * half_chord / height);
    if (std::abs(center.x) > FurthestCenter || std::abs(center.y) > FurthestCenter ||
        Distance(center, start) < SmallestRadius)
        return LineBetween(start, end);

    constexpr double turn = 2 * std::numbers::pi;
    const double from = AngleOf(start - center);
    // Counts the positive way round first. In the example above that is 270 degrees, but the
    // corner lies at 315, beyond the end, so the sweep becomes -90.
    double sweep = ReduceAngle(AngleOf(end - center) - from, turn);
    if (ReduceAngle(AngleOf(corner - center) - from, turn) > sweep)
        sweep -= turn; // the corner lies on the other side
    return {CVX_ArcSegment::Arc, start, end, center, sweep, sweep < 0};
}

double DistanceToArc(const CVX_ArcSegment& piece, Point point)
{
    if (piece.kind == CVX_ArcSegment::Line)
        return DistancePointToSegment(point, piece.start, piece.end);
    const double from_start = AngleOf(point - piece.center) - AngleOf(piece.start - piece.center);
    // Measured in the arc's own direction, so that one comparison serves both. A point beside the
    // sweep is nearest to one of the two ends.
    const double along = ReduceAngle(piece.sweep < 0 ? -from_start : from_start, 2 * std::numbers::pi);
    if (along <= std::abs(piece.sweep))
        return std::abs(Distance(point, piece.center) - Distance(piece.start, piece.center));
    return std::min(Distance(point, piece.start), Distance(point, piece.end));
}

// How far the curve strays from the two pieces.
double MaxBiarcDeviation(const CVX_BezierSegment& curve, const CVX_ArcSegment& first, const CVX_ArcSegment& second)
{
    double largest = 0;
    for (int samples = 10; samples <= 80; samples *= 2) {
        const double before = largest;
        for (int i = 0; i <= samples; ++i) {
            const Point point = curve.PointAt(i / double(samples));
            largest = std::max(largest, std::min(DistanceToArc(first, point), DistanceToArc(second, point)));
        }
        // The first round has nothing to compare with. After that, a doubling that adds no more
        // than 0.01 ends the search.
        if (samples > 10 && largest - before <= 0.01)
            break;
    }
    return largest;
}

// How the tangents of a curve guide its two arcs: unit vectors, and how much longer the first tangent is.
struct Tangents {
    Point start, end;
    double ratio;
};

std::optional<Tangents> FindTangents(const CVX_BezierSegment& curve)
{
    const Point at_start = curve.control1 - curve.start;
    const Point at_end = curve.end - curve.control2;
    const double start_length = Length(at_start);
    const double end_length = Length(at_end);
    const double chord = Distance(curve.start, curve.end);
    if (start_length < ShortestHandle && end_length < ShortestHandle)
        return std::nullopt;
    // An end without a usable handle takes its direction from the other control point and counts
    // as half a chord long: a start handle of 40 on a chord of 100 gives the ratio 0.8.
    if (end_length < ShortestHandle)
        return Tangents{Normalized(at_start), Normalized(curve.end - curve.control1), 2 * start_length / chord};
    if (start_length < ShortestHandle)
        return Tangents{Normalized(curve.control2 - curve.start), Normalized(at_end), chord / (2 * end_length)};
    return Tangents{Normalized(at_start), Normalized(at_end), start_length / end_length};
}

// Whether the curve runs along its chord from end to end.
bool IsLine(const CVX_BezierSegment& curve, const Tangents& tangents)
{
    const Point chord = curve.end - curve.start;
    // Reduced by half a turn, opposite directions count as parallel too, and a value just below pi
    // is as good as one just above 0.
    const double between = ReduceAngle(AngleOf(tangents.start) - AngleOf(tangents.end), std::numbers::pi);
    const bool parallel = between < AngleTolerance || std::numbers::pi - between < AngleTolerance;
    const bool along_chord = std::abs(Dot(tangents.start, Normalized(chord))) > 1 - AngleTolerance;
    // The curve lies within the hull of its four points, so with both control points this close to
    // the chord no part of it strays further.
    return parallel && (along_chord || Length(chord) < ShortestHandle) &&
           DistancePointToSegment(curve.control1, curve.start, curve.end) <= MaximumDeviation &&
           DistancePointToSegment(curve.control2, curve.start, curve.end) <= MaximumDeviation;
}

// How long the second tangent is from the end of the curve to the corner of the second arc.
std::optional<double> FindCornerDistance(const Tangents& tangents, Point chord)
{
    // The arcs join smoothly if the corners are as far apart as both tangents are long together.
    // With d for the second and ratio * d for the first, squaring gives a * d * d + b * d + c = 0.
    // The chord runs from end to start here. For ratio 1, tangents (0, 1) and (1, 0) and the chord
    // (-100, -100), a is -2, b is -400 and c is 20000, so d is 41.4.
    const double a = 2 * tangents.ratio * (Dot(tangents.start, tangents.end) - 1);
    const double b = 2 * Dot(chord, tangents.ratio * tangents.start + tangents.end);
    const double c = Dot(chord, chord);
    // Equal directions leave a linear equation. If both are square to the chord, b is 0 as well
    // and the result is infinite, which FitBiarc answers by halving the curve.
    if (std::abs(a) < Negligible)
        return -c / b;
    if (std::abs(c) < Negligible)
        return -b / a;
    const double discriminant = b * b - 4 * a * c;
    if (discriminant < 0)
        return std::nullopt;
    const double root1 = (std::sqrt(discriminant) - b) / (2 * a);
    const double root2 = (-b - std::sqrt(discriminant)) / (2 * a);
    if (root1 * root2 > 0)
        return std::nullopt;
    return std::max(root1, root2);
}

bool FitBiarc(std::vector<CVX_ArcSegment>& list, const CVX_BezierSegment& curve, int depth);

bool SubdivideAndFit(std::vector<CVX_ArcSegment>& list, const CVX_BezierSegment& curve, int depth)
{
    if (depth >= MaximumDepth) {
        list.push_back(LineBetween(curve.start, curve.end));
        return true;
    }
    const auto [left, right] = curve.Split(0.5);
    return FitBiarc(list, left, depth + 1) && FitBiarc(list, right, depth + 1);
}

bool FitBiarc(std::vector<CVX_ArcSegment>& list, const CVX_BezierSegment& curve, int depth)
{
    const Point chord = curve.start - curve.end;
    const double length = Length(chord);
    const double longest_handle = std::max(Distance(curve.start, curve.control1), Distance(curve.control2, curve.end));
    const std::optional<Tangents> tangents = FindTangents(curve);
    if (!tangents || (length < ShortestArc && longest_handle < length / 4) || IsLine(curve, *tangents)) {
        list.push_back(LineBetween(curve.start, curve.end));
        return true;
    }
    // A closed curve gives no chord to build on, so it is halved first.
    if (length == 0)
        return SubdivideAndFit(list, curve, depth);

    const std::optional<double> distance = FindCornerDistance(*tangents, chord);
    if (!distance)
        return false;
    if (!std::isfinite(*distance))
        return SubdivideAndFit(list, curve, depth);
    const double start_distance = tangents->ratio * *distance;
    const Point corner1 = curve.start + start_distance * tangents->start;
    const Point corner2 = curve.end - *distance * tangents->end;
    // Divides the line between the corners so that each arc gets two tangents of equal length.
    // From (0, 0) to (100, 100) in the example of FindCornerDistance, the corners (0, 41.4) and
    // (58.6, 100) give the joint (29.3, 70.7).
    const Point joint = (*distance * corner1 + start_distance * corner2) / (start_distance + *distance);
    const CVX_ArcSegment first = ArcFromTangentPoint(curve.start, corner1, joint);
    const CVX_ArcSegment second = ArcFromTangentPoint(joint, corner2, curve.end);

    // At the last depth the arcs are taken without measuring. That ends the recursion and limits
    // the list to 16 parts of two pieces each.
    if (depth < MaximumDepth && MaxBiarcDeviation(curve, first, second) > MaximumDeviation)
        return SubdivideAndFit(list, curve, depth);
    list.push_back(first);
    list.push_back(second);
    return true;
}

} // namespace

bool ApproximateCubicWithArcs(std::vector<CVX_ArcSegment>& list, Point start, Point control1, Point control2, Point end)
{
    list.clear();
    // After false the list may still hold the pieces of earlier parts.
    return FitBiarc(list, {start, control1, control2, end}, 0);
}

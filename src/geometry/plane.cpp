#include "geometry/plane.h"

SegmentCrossing IntersectSegments(Point a1, Point a2, Point b1, Point b2, Point* crossing)
{
    const Point a = a2 - a1;
    const Point b = b2 - b1;
    const Point between = a1 - b1;
    const double denominator = Cross(a, b);
    const double along_a = Cross(b, between);
    const double along_b = Cross(a, between);
    if (denominator == 0)
        return along_a != 0 && along_b != 0 ? SegmentCrossing::Parallel : SegmentCrossing::Collinear;

    const double s = along_a / denominator;
    const double t = along_b / denominator;
    if (!(s >= 0 && s <= 1 && t >= 0 && t <= 1))
        return SegmentCrossing::None;
    if (crossing)
        *crossing = a1 + a * s;
    return SegmentCrossing::Crossing;
}

bool PointInPolygon(Point point, std::span<const Point> polygon)
{
    bool inside = false;
    for (size_t i = 0; i < polygon.size(); ++i)
        inside ^= CrossesEdge(point, polygon[i], polygon[i > 0 ? i - 1 : polygon.size() - 1]);
    return inside;
}

double DistancePointToSegment(Point point, Point a, Point b, Point* nearest)
{
    const double squared_length = Dot(b - a, b - a);
    if (squared_length == 0)
        return Distance(point, a);
    const double u = Dot(b - a, point - a) / squared_length;
    const Point closest = u < 0 ? a : u > 1 ? b : a + (b - a) * u;
    if (nearest)
        *nearest = closest;
    return Distance(point, closest);
}

std::vector<double> FitLinearRegression(std::span<const double> xs, std::span<const double> ys)
{
    const double n = static_cast<double>(xs.size());
    double sum_x = 0, sum_y = 0, sum_xx = 0, sum_xy = 0;
    for (size_t i = 0; i < xs.size(); ++i) {
        sum_x += xs[i];
        sum_y += ys[i];
        sum_xx += xs[i] * xs[i];
        sum_xy += xs[i] * ys[i];
    }
    const double denominator = n * sum_xx - sum_x * sum_x;
    if (denominator == 0)
        return {ys.begin(), ys.end()};

    const double slope = (n * sum_xy - sum_y * sum_x) / denominator;
    const double height = (sum_y * sum_xx - sum_xy * sum_x) / denominator;
    std::vector<double> line;
    line.reserve(xs.size());
    for (const double x : xs)
        line.push_back(slope * x + height);
    return line;
}

namespace {

// -1 to the right, 1 to the left; straight up or down counts in the same way.
int DirectionOf(Point vector)
{
    if (vector.x != 0)
        return vector.x > 0 ? -1 : 1;
    return vector.y > 0 ? -1 : vector.y < 0 ? 1 : 0;
}

// Follows the edges of a polygon. A convex one turns to one side only, and its direction changes at most twice.
class ConvexityCheck {
public:
    explicit ConvexityCheck(Point first_edge) : edge_(first_edge), direction_(DirectionOf(first_edge)) {}

    // False when the polygon turns to the other side than before.
    bool Follow(Point edge)
    {
        const int direction = DirectionOf(edge);
        if (direction == -direction_)
            ++direction_changes_;
        direction_ = direction;
        const double turn = Cross(edge_, edge);
        edge_ = edge;
        if ((turn > 0 && side_ < 0) || (turn < 0 && side_ > 0))
            return false;
        if (turn != 0)
            side_ = turn > 0 ? 1 : -1;
        return true;
    }

    PolygonClass Result() const
    {
        if (direction_changes_ > 2)
            return side_ != 0 ? PolygonClass::NotConvex : PolygonClass::NotConvexDegenerate;
        return side_ > 0   ? PolygonClass::ConvexPositive
               : side_ < 0 ? PolygonClass::ConvexNegative
                           : PolygonClass::ConvexDegenerate;
    }

private:
    Point edge_;
    int direction_;
    int direction_changes_ = 0;
    int side_ = 0;
};

} // namespace

PolygonClass ClassifyPolygon(std::span<const Point> points)
{
    if (points.empty())
        return PolygonClass::Empty;
    if (points.size() < 3)
        return PolygonClass::ConvexDegenerate;

    const Point first = points[0];
    size_t i = 1;
    while (i < points.size() && points[i] == first)
        ++i;
    if (i == points.size())
        return PolygonClass::ConvexDegenerate;

    const Point second = points[i];
    ConvexityCheck check(second - first);
    Point last = second;
    for (++i; i < points.size(); ++i) {
        if (points[i] == last)
            continue;
        if (!check.Follow(points[i] - last))
            return PolygonClass::NotConvex;
        last = points[i];
    }
    if (last != first) {
        if (!check.Follow(first - last))
            return PolygonClass::NotConvex;
        last = first;
    }
    if (!check.Follow(second - last))
        return PolygonClass::NotConvex;
    return check.Result();
}

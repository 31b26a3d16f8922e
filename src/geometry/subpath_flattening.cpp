#include "geometry/subpath.h"

namespace {

// Into so many pieces a segment is cut at most. A quarter of a circle of 1,000 inches is then still true to a hundredth
// of a millimeter.
constexpr double MostPieces = 4000;

int CountSteps(double length, double step) // whole ones
{
    return static_cast<int>(std::clamp(length / step, 0.0, MostPieces));
}

// Adds the points at each step of the line, and its end.
void SplitLine(Point from, Point to, double step, std::vector<Point>& out)
{
    const double length = Distance(from, to);
    step = std::max(step, length / MostPieces);
    const Point stride = (to - from) * (step / length);
    const int count = CountSteps(length, step);
    for (int i = 1; i <= count && i * step < length; ++i)
        out.push_back(from + stride * i);
    if (out.back() != to)
        out.push_back(to);
}

// The coarse kind: leaves out what lies within half a unit of the last point that was kept.
double FlattenCoarsely(const CVX_VornSubpath& subpath, PositionOf position, std::vector<Point>& out, double step,
                       double scale, bool split_lines)
{
    const CVX_VornPathPoint* first = subpath.FirstNode();
    if (!first)
        return 0;
    const size_t already_there = out.size();
    Point last = (first->*position)();
    out.push_back(last);
    const auto keep = [&](Point point) {
        if (std::abs(point.x - last.x) > 0.5 || std::abs(point.y - last.y) > 0.5)
            out.push_back(last = point);
    };

    // Curves and long lines keep their ends, or shapes that share an edge wouldn't become one.
    double length = 0;
    for (const PathSegment& segment : subpath.Segments()) {
        const Point start = (segment.start->*position)(), end = (segment.end->*position)();
        if (start != last && Distance(start, end) > 5)
            out.push_back(last = start);
        if (segment.IsCurve()) {
            CVX_BezierSegment curve = segment.Bezier(position);
            curve.start = last;
            length += curve.ComputeLength();
            const int count = CountSteps(curve.length, step);
            const size_t before = out.size();
            for (int i = 1; i < count; ++i)
                keep(curve.PointAt(i / double(count)));
            if (out.size() > before)
                out.push_back(last = end);
            else
                keep(end);
        } else if (std::abs(end.x - last.x) > 0.5 || std::abs(end.y - last.y) > 0.5) {
            length += Distance(last, end);
            if (split_lines)
                SplitLine(last, end, step, out);
            else
                out.push_back(end);
            last = end;
        }
    }
    for (size_t i = already_there; i < out.size(); ++i)
        out[i] = out[i] * scale;
    return length;
}

// The fine kind: every node stays, and of the points on a curve those that are further than the gap from the one
// before.
std::vector<Point> FlattenFinely(const CVX_VornSubpath& subpath, PositionOf position, double step, double gap,
                                 bool split_lines)
{
    std::vector<Point> out;
    const CVX_VornPathPoint* first = subpath.FirstNode();
    if (!first)
        return out;
    out.push_back((first->*position)());
    for (const PathSegment& segment : subpath.Segments()) {
        const Point end = (segment.end->*position)();
        if (segment.IsCurve()) {
            CVX_BezierSegment curve = segment.Bezier(position);
            const int count = CountSteps(curve.ComputeLength(), step);
            for (int i = 1; i < count; ++i) {
                const Point point = curve.PointAt(i / double(count));
                if (std::abs(point.x - out.back().x) > gap || std::abs(point.y - out.back().y) > gap)
                    out.push_back(point);
            }
        }
        if (end == out.back())
            continue;
        if (split_lines && !segment.IsCurve())
            SplitLine(out.back(), end, step, out);
        else
            out.push_back(end);
    }
    return out;
}

} // namespace

double CVX_VornSubpath::FlattenByLength(std::vector<Point>& out, double step, double scale, bool split_lines) const
{
    return FlattenCoarsely(*this, &CVX_VornPathPoint::Position, out, step, scale, split_lines);
}

std::unique_ptr<CVX_VornSubpath> CVX_VornSubpath::FlattenToSubpath(double step, double scale, bool split_lines) const
{
    std::vector<Point> flat = FlattenFinely(*this, &CVX_VornPathPoint::Position, step, 0, split_lines);
    if (flat.empty())
        return nullptr;
    for (Point& point : flat)
        point = point * scale;
    auto contour = std::make_unique<CVX_VornSubpath>();
    contour->ReplacePoints(flat);
    contour->closed = closed;
    contour->nestingRole = nestingRole;
    return contour;
}

std::vector<Point> CVX_VornSubpath::FlattenForFitting(double step) const
{
    return FlattenFinely(*this, &CVX_VornPathPoint::Origin, step, 0.1, true);
}

void CVX_VornSubpath::ReplacePoints(const std::vector<Point>& nodes)
{
    Clear();
    Reserve(nodes.size());
    for (const Point node : nodes)
        AppendPoint(CVX_VornPathPoint(node));
    RecomputeBounds();
}

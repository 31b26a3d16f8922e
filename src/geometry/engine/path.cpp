#include "geometry/engine/path.h"

#include "geometry/engine/shape.h"

namespace engine {

namespace {

constexpr double SamePlace = 1e-5; // points closer than this in x and y count as one
constexpr int MostSplits = 8;      // of a curve, each into halves
constexpr double MostPieces = 1e7; // of a straight line; longer ones are not for the engine

} // namespace

void Path::Clear()
{
    commands.clear();
    subpathOpen_ = false;
}

int Path::Append(const PathDescr& command)
{
    commands.push_back(command);
    subpathOpen_ = command.kind != PathDescr::Close;
    return static_cast<int>(commands.size()) - 1;
}

int Path::AddMoveTo(Point to)
{
    return Append({PathDescr::MoveTo, to});
}

int Path::AddLineTo(Point to)
{
    return Append({subpathOpen_ ? PathDescr::LineTo : PathDescr::MoveTo, to});
}

int Path::AddCubicTo(Point to, Point startTangent, Point endTangent)
{
    return subpathOpen_ ? Append({PathDescr::CubicTo, to, startTangent, endTangent}) : AddMoveTo(to);
}

int Path::AddClose()
{
    return subpathOpen_ ? Append({PathDescr::Close}) : -1;
}

void Path::Flatten(double tolerance)
{
    FlattenCommands({tolerance});
}

void Path::FlattenEvenly(double step)
{
    FlattenCommands({step, step, 4 * step});
}

void Path::AppendPolylinePoint(Point point, bool startsSubpath)
{
    if (startsSubpath || polyline.empty() || polyline.back().point != point)
        polyline.push_back({point, startsSubpath});
}

void Path::FlattenCommands(const Flattening& how)
{
    subpathOpen_ = false;
    polyline.clear();
    if (commands.empty())
        return;
    size_t i = commands[0].kind == PathDescr::MoveTo ? 1 : 0;
    Point current = i == 1 ? commands[0].point : Point{};
    Point subpathStart = current;
    AppendPolylinePoint(current, true);
    for (; i < commands.size(); ++i) {
        const PathDescr& command = commands[i];
        const Point end = command.kind == PathDescr::Close ? subpathStart : command.point;
        if (command.kind == PathDescr::MoveTo) {
            AppendPolylinePoint(end, true);
            subpathStart = end;
        } else {
            if (command.kind == PathDescr::CubicTo)
                SubdivideCubic(current, command.startTangent, end, command.endTangent, how, MostSplits);
            else if (how.lineStep > 0)
                CutLine(current, end, how.lineStep);
            AppendPolylinePoint(end);
        }
        // Even steps go on counting over ends that hardly moved.
        if (how.lineStep <= 0 || std::max(std::abs(end.x - current.x), std::abs(end.y - current.y)) > SamePlace)
            current = end;
    }
}

void Path::CutLine(Point from, Point to, double step)
{
    const double length = Distance(from, to);
    if (!(length < step * MostPieces))
        return;
    for (double done = step; done < length; done += step)
        AppendPolylinePoint((from * (length - done) + to * done) / length);
}

void Path::SubdivideCubic(Point start, Point startTangent, Point end, Point endTangent, const Flattening& how,
                          int depth)
{
    const Point chord = end - start;
    const double length = Length(chord);
    const bool flat =
        length < 0.01 ? Dot(startTangent, startTangent) < how.tolerance && Dot(endTangent, endTangent) < how.tolerance
                      : std::abs(Cross(chord, startTangent)) / length < how.tolerance &&
                            std::abs(Cross(chord, endTangent)) / length < how.tolerance;
    const bool tooLong = how.curveStep > 0 && length > how.curveStep;
    if (depth == 0 || (flat && !tooLong))
        return;
    const Point middle = (start + end) / 2 + (startTangent - endTangent) / 8;
    const Point middleTangent = 0.75 * chord - (startTangent + endTangent) / 8;
    SubdivideCubic(start, startTangent / 2, middle, middleTangent, how, depth - 1);
    AppendPolylinePoint(middle);
    SubdivideCubic(middle, middleTangent, end, endTangent / 2, how, depth - 1);
}

void Path::ToShapeEdges(Shape& shape) const
{
    shape.Reset(polyline.size(), polyline.size());
    if (polyline.size() < 2)
        return;
    for (const PolylinePoint& point : polyline)
        shape.AddPoint(point.point);

    const int count = static_cast<int>(polyline.size());
    std::vector<int> corners; // of a subpath, without those that repeat the one before
    for (int first = 0, next; first < count; first = next) {
        corners = {first};
        for (next = first + 1; next < count && !polyline[next].startsSubpath; ++next) {
            if (!AreNear(polyline[next].point, polyline[corners.back()].point, SamePlace))
                corners.push_back(next);
        }
        const bool closed =
            corners.size() > 1 && AreNear(polyline[corners.back()].point, polyline[first].point, SamePlace);
        for (size_t i = 1; i < corners.size(); ++i)
            shape.AddEdge(corners[i - 1], closed && i + 1 == corners.size() ? first : corners[i]);
        if (!closed)
            shape.AddEdge(corners.back(), first);
    }
}

} // namespace engine

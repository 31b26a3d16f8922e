#include "geometry/engine/path.h"

#include "geometry/engine/shape.h"

#include <ostream>

namespace engine {

namespace {

constexpr double SamePlace = 1e-5; // points closer than this in x and y count as one
constexpr int MostSplits = 8;      // of a curve, each into halves
constexpr double MostPieces = 1e7; // of a straight line; longer ones are not for the engine

} // namespace

void PathDescr::Transform(const EngineAffine& map)
{
    if (kind == Close)
        return;
    const auto turned = [&map](Point p) { return Point{map.a * p.x + map.c * p.y, map.b * p.x + map.d * p.y}; };
    point = turned(point) + Point{map.e, map.f};
    startTangent = turned(startTangent);
    endTangent = turned(endTangent);
}

void PathDescr::Dump(std::ostream& out) const
{
    if (kind == MoveTo || kind == LineTo)
        out << (kind == MoveTo ? "  m " : "  l ") << point.x << " " << point.y;
    if (kind == CubicTo)
        out << "  c " << point.x << " " << point.y << " " << startTangent.x << " " << startTangent.y << " "
            << endTangent.x << " " << endTangent.y << " ";
}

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
    keepOrigins = false;
    FlattenCommands({tolerance});
}

void Path::FlattenWithOrigins(double tolerance)
{
    keepOrigins = true;
    FlattenCommands({tolerance});
}

void Path::FlattenEvenly(double step)
{
    keepOrigins = false;
    FlattenCommands({step, step, 4 * step});
}

int Path::AppendPolylinePoint(Point point, int command, double t, bool startsSubpath)
{
    if (!startsSubpath && !polyline.empty() && polyline.back().point == point)
        return -1;
    if (keepOrigins)
        polyline.push_back({point, startsSubpath, command, t});
    else
        polyline.push_back({point, startsSubpath});
    return static_cast<int>(polyline.size()) - 1;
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
    AppendPolylinePoint(current, 0, 0, true);
    for (; i < commands.size(); ++i) {
        const PathDescr& command = commands[i];
        const int index = static_cast<int>(i);
        const Point end = command.kind == PathDescr::Close ? subpathStart : command.point;
        if (command.kind == PathDescr::MoveTo) {
            AppendPolylinePoint(end, index, 0, true);
            subpathStart = end;
        } else {
            if (command.kind == PathDescr::CubicTo)
                SubdivideCubic(current, command.startTangent, end, command.endTangent, how, MostSplits, index, 0, 1);
            else if (how.lineStep > 0)
                CutLine(current, end, how.lineStep, index);
            AppendPolylinePoint(end, index, 1);
        }
        // Even steps go on counting over ends that hardly moved.
        if (how.lineStep <= 0 || std::max(std::abs(end.x - current.x), std::abs(end.y - current.y)) > SamePlace)
            current = end;
    }
}

void Path::CutLine(Point from, Point to, double step, int command)
{
    const double length = Distance(from, to);
    if (!(length < step * MostPieces))
        return;
    for (double done = step; done < length; done += step)
        AppendPolylinePoint((from * (length - done) + to * done) / length, command, done / length);
}

void Path::SubdivideCubic(Point start, Point startTangent, Point end, Point endTangent, const Flattening& how,
                          int depth, int command, double tStart, double tEnd)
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
    const double tMiddle = (tStart + tEnd) / 2;
    SubdivideCubic(start, startTangent / 2, middle, middleTangent, how, depth - 1, command, tStart, tMiddle);
    AppendPolylinePoint(middle, command, tMiddle);
    SubdivideCubic(middle, middleTangent, end, endTangent / 2, how, depth - 1, command, tMiddle, tEnd);
}

void Path::ToShapeEdges(Shape& shape) const
{
    shape.Reset(polyline.size(), polyline.size());
    if (polyline.size() < 2)
        return;
    if (keepOrigins)
        shape.hasEdgeOrigins = true;
    for (const PolylinePoint& point : polyline)
        shape.AddPoint(point.point);

    const auto addEdge = [&](int from, int to, int pieceIndex, double tStart, double tEnd) {
        if (shape.AddEdge(from, to) >= 0 && keepOrigins)
            shape.edgeOrigins.back() = {0, pieceIndex, tStart, tEnd};
    };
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
        for (size_t i = 1; i < corners.size(); ++i) {
            const PolylinePoint &from = polyline[corners[i - 1]], &to = polyline[corners[i]];
            addEdge(corners[i - 1], closed && i + 1 == corners.size() ? first : corners[i], to.command,
                    from.command == to.command ? from.t : 0, to.t);
        }
        if (!closed)
            addEdge(corners.back(), first, polyline[first].command, 0, 1);
    }
}

} // namespace engine

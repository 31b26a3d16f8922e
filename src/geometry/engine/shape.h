// The polygon engine: a graph of points and directed edges, cleaned of crossings and grown or shrunk by a distance.
//
//     engine::Shape raw, clean, grown, outline;
//     path.Flatten(0.5);
//     path.ToShapeEdges(raw);
//     clean.ResolveCrossings(raw, engine::FillRule::EvenOdd);
//     grown.OffsetOf(clean, 10, engine::JoinKind::Round, 160);
//     outline.ResolveCrossings(grown, engine::FillRule::Positive);
//     outline.ToPath(path);
#pragma once

#include "geometry/point.h"

#include <cstddef>
#include <vector>

namespace engine {

class Path;

enum class FillRule { EvenOdd = 0, Positive = 2 };
enum class JoinKind { Bevel = 0, Round = 1, Miter = 2 };

// What the operations return
inline constexpr int Done = 0;
inline constexpr int UnusableInput = 5; // the result is empty

struct ShapePoint : Point {
    int inDegree = 0, outDegree = 0;   // edges that end and that start here
    int firstEdge = -1, lastEdge = -1; // of the list of both
};

// An edge is in the lists of both its ends.
struct ShapeEdge {
    int start = -1, end = -1;
    int nextAtStart = -1, prevAtStart = -1;
    int nextAtEnd = -1, prevAtEnd = -1;

    int OtherEnd(int point) const { return point == start ? end : start; }
    int NextAt(int point) const { return point == start ? nextAtStart : nextAtEnd; }
    int PreviousAt(int point) const { return point == start ? prevAtStart : prevAtEnd; }
};

class Shape {
public:
    enum Kind {
        RawGraph = 0,
        Polygon = 1, // no crossings, the filled region to the left of every edge (y grows downwards), edges sorted
    };

    // The engine's operations. Each replaces this shape with a result and leaves the source alone.
    int ResolveCrossings(const Shape& source, FillRule rule); // on a grid of 1/32; the source needs closed contours
    int OffsetOf(const Shape& source, double distance, JoinKind join, double miterLimit); // of a polygon; overlaps
    void ToPath(Path& path) const; // a shape without contours leaves the path as it is

    // The graph
    void Reset(size_t pointCapacity = 0, size_t edgeCapacity = 0);
    int AddPoint(Point at);
    int AddEdge(int from, int to); // -1 when both are one point or one is none
    void RemoveEdge(int edge);     // the last edge takes its number
    void ReverseEdge(int edge);
    bool IsBalanced() const; // only closed contours

    // Around each point, clockwise from the top
    void SortEdgesAroundPoints();
    int NextAround(int point, int edge) const;
    int PreviousAround(int point, int edge) const;
    Point DirectionOf(int edge) const { return points[edges[edge].end] - points[edges[edge].start]; }

    Kind kind = Polygon;
    std::vector<ShapePoint> points;
    std::vector<ShapeEdge> edges;

private:
    int& Next(int point, int edge);
    int& Previous(int point, int edge);
    void Link(int point, int before, int after); // neighbours in the point's list; -1 is its end
    void Attach(int point, int edge);
    void Detach(int point, int edge);
};

// 1 when the direction u comes before v in clockwise order from the top, -1 when it comes after it. Of two equal ones
// the incoming edge, whose direction is that back to its start, comes first.
int CompareEdgeDirections(Point u, Point v, bool uOutgoing, bool vOutgoing);

// The nearest step of 1/32, but one more for negative values
double SnapToGrid(double value);

} // namespace engine

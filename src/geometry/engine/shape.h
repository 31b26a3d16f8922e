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

struct ShapePoint {
    double x = 0, y = 0;
    int inDegree = 0, outDegree = 0;   // edges that end and that start here
    int firstEdge = -1, lastEdge = -1; // of the list of both
};

// An edge is in the lists of both its ends.
struct ShapeEdge {
    double dx = 0, dy = 0;
    int start = -1, end = -1;
    int nextAtStart = -1, prevAtStart = -1;
    int nextAtEnd = -1, prevAtEnd = -1;
};

// Where an edge came from: a command of a path, and the part of it.
struct EdgeOrigin {
    int pathId = -1;
    int pieceIndex = -1;
    double tStart = 0, tEnd = 0;
};

class Shape {
public:
    enum Kind {
        RawGraph = 0,
        Polygon = 1, // without crossings, the filled region to the left of every edge (y grows downwards)
    };

    // The engine's operations. Each replaces this shape; none changes its source.
    int ResolveCrossings(const Shape& source, FillRule rule); // on a grid of 1/32; the source needs closed contours
    int OffsetOf(const Shape& source, double distance, JoinKind join,
                 double miterLimit); // of a polygon; overlaps itself
    void ToPath(Path& path) const;   // a shape without contours leaves the path as it is

    // The graph
    void Reset(size_t pointCapacity = 0, size_t edgeCapacity = 0);
    int AddPoint(Point at);
    int AddEdge(int from, int to); // -1 without a length of its own
    void RemoveEdge(int edge);     // the last edge takes its number
    void ReverseEdge(int edge);
    bool IsBalanced() const; // only closed contours

    Kind kind = Polygon;
    std::vector<ShapePoint> points;
    std::vector<ShapeEdge> edges;
    std::vector<EdgeOrigin> edgeOrigins; // one for each edge
    bool hasEdgeOrigins = false;
};

// The nearest step of the engine's grid, but one more below zero
double SnapToGrid(double value);

} // namespace engine

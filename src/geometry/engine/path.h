// The polygon engine's own path: drawing commands, and the polyline that the engine computes with.
#pragma once

#include "geometry/point.h"

#include <span>
#include <vector>

namespace engine {

class Shape;

// A drawing command. Curves are stored with the derivatives at their ends: the control points lie a third of
// startTangent after the start and a third of endTangent before the end.
struct PathDescr {
    enum Kind { MoveTo = 0, LineTo = 1, CubicTo = 2, Close = 5 };

    Kind kind = MoveTo;
    Point point = {}; // where the command ends; nothing for Close
    Point startTangent = {}, endTangent = {};
};

struct PolylinePoint {
    Point point;
    bool startsSubpath = false;
};

class Path {
public:
    // Drawing. The results are positions in `commands`. Without an open subpath, lines and curves only move to their
    // end, and AddClose gives -1.
    void Clear(); // leaves the polyline
    int AddMoveTo(Point to);
    int AddLineTo(Point to);
    int AddCubicTo(Point to, Point startTangent, Point endTangent);
    int AddClose();

    // From the commands to the polyline
    void Flatten(double tolerance);
    void FlattenEvenly(double step); // cuts straight pieces too, for fitting curves

    // From the polyline to edges, every subpath closed, or back to commands. The threshold bounds how far the points
    // lie from their curve on average; a corner among them may be cut by three times as much.
    void ToShapeEdges(Shape& shape) const;
    void FitCurvesToPolyline(double threshold);

    std::vector<PathDescr> commands;
    std::vector<PolylinePoint> polyline;

private:
    struct Flattening {
        double tolerance;
        double lineStep = 0;  // above 0, straight pieces are cut
        double curveStep = 0; // above 0, no piece of a curve is longer
    };

    int Append(const PathDescr& command);
    void AppendPolylinePoint(Point point, bool startsSubpath = false);
    void FlattenCommands(const Flattening& how);
    void CutLine(Point from, Point to, double step);
    void SubdivideCubic(Point start, Point startTangent, Point end, Point endTangent, const Flattening& how, int depth);
    void FitRun(std::span<const PolylinePoint> run, double threshold);

    bool subpathOpen_ = false;
};

} // namespace engine

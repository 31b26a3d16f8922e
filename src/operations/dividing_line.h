// A contour divided by a straight line, for the knife, the mirror and the crop.
#pragma once

#include "geometry/path_list.h"

// A line or a curve of a contour that keeps to one side
struct Stretch {
    CVX_BezierSegment curve; // of a line only the ends count
    bool is_line = false;
    int side = 0; // 1 or -1; 0 when it runs along the dividing line
    NodeMode start_mode = NodeMode::Cusp, end_mode = NodeMode::Cusp;
};

// Stretches that follow each other
struct ContourPiece {
    void AppendTo(CVX_VornPathList& path, Ending ending) const;

    std::vector<Stretch> stretches;
    int side = 0; // where it starts
};

class DividingLine {
public:
    DividingLine(Point through, Point towards_side_1) : origin_(through), normal_(Normalized(towards_side_1)) {}

    double DistanceOf(Point point) const { return Dot(point - origin_, normal_); } // positive on side 1
    Point Reflect(Point point) const { return point - 2 * DistanceOf(point) * normal_; }

    // Cuts the contour where it changes sides, not where it only touches the line, and there only where `reaches` says
    // yes. One crossing gives one cut, also in a node. What runs along the line between the two sides goes with
    // `side_of_line`. The pieces of a closed contour go through its start. Without any cut there are none.
    std::vector<ContourPiece> Divide(const CVX_VornSubpath& contour, int side_of_line,
                                     const std::function<bool(Point)>& reaches = {}) const;

    int SideOf(const CVX_VornSubpath& contour) const; // where it first leaves the line; 0 when it never does

private:
    int SideOf(Point point) const;
    Point Project(Point point) const { return point - DistanceOf(point) * normal_; }
    std::vector<Stretch> SplitAtCrossings(const CVX_VornSubpath& contour) const;
    void SplitLine(Stretch line, std::vector<Stretch>& out) const;
    void SplitCurve(Stretch curve, std::vector<Stretch>& out) const;

    Point origin_, normal_;
};

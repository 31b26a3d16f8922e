// Places on a contour by their distance from its start.
#pragma once

#include "geometry/subpath.h"

class ContourRuler {
public:
    explicit ContourRuler(const CVX_VornSubpath& subpath);

    bool IsEmpty() const { return parts_.empty(); } // without any length
    double GetLength() const { return length_; }
    Point PointAt(double distance) const; // from 0 to the length

private:
    struct Part {
        CVX_BezierSegment curve; // or a line from start to end
        bool is_line;
        double from; // where it starts
    };
    std::vector<Part> parts_;
    double length_ = 0;
};

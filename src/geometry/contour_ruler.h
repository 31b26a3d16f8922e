// Places on a contour by their distance from its start.
#pragma once

#include "geometry/subpath.h"

#include <optional>

class ContourRuler {
public:
    // A place that is so near before a corner counts as behind it: files round both, and nothing may turn with that.
    static constexpr double AtCorner = 0.02;

    ContourRuler() = default;
    explicit ContourRuler(const CVX_VornSubpath& subpath);

    bool IsEmpty() const { return parts_.empty(); } // without any length
    double GetLength() const { return length_; }
    Point PointAt(double distance) const; // from 0 to the length
    // With the direction there. Before the start and behind the end the contour goes on straight.
    void GetPlaceAt(double distance, Point& point, Point& direction) const;
    // The first place that is so near to the point
    std::optional<double> FindDistance(Point point, double tolerance) const;

private:
    struct Part {
        double ParameterAt(double along) const;
        Point PointAt(double along, double parameter) const;
        Point DirectionAt(double parameter) const;

        CVX_BezierSegment curve; // lines too: as a curve without bends
        bool is_line;
        double from; // where it starts
    };
    const Part& PartAt(double distance) const;

    std::vector<Part> parts_;
    double length_ = 0;
};

// Finds four L-shaped registration marks with a sensor that can do no more than report where it crosses an edge.
#pragma once

#include "devices/steps.h"

#include <array>
#include <functional>
#include <optional>
#include <vector>

namespace hpgl {

// The machine's origin lies at the corner of mark A; B follows along x, D along y, and C lies opposite.
class EdgeSearch {
public:
    // Moves the sensor along a line; where it met an edge
    using Probe = std::function<std::optional<Steps>(Steps from, Steps to)>;
    struct Corners {
        Point a, b, c, d;
    };

    // Lengths are steps.
    EdgeSearch(Probe probe, double bar_length, double bar_thickness);
    std::optional<Corners> SearchMarks(Steps corner_c);

private:
    using Points = std::vector<Point>;
    // A bar, with its own axes: x runs across it, y along it.
    struct Bar {
        bool along_x; // of the machine
        int32_t start, end, across;
    };

    bool SearchMark(Steps corner, Steps inwards, Points& side_along_y, Points& side_along_x);
    bool ScanBar(const Bar& bar, Points& centers);
    std::optional<Steps> FindBar(const Bar& bar, Points& centers);
    bool FollowBar(const Bar& bar, Steps found, Points& centers);
    std::optional<Steps> ProbeAcross(const Bar& bar, int32_t from, int32_t to, int32_t at);
    bool AddCenter(const Bar& bar, Steps edge, Steps other_edge, Points& centers) const;

    Probe probe_;
    double bar_length_, bar_thickness_;
};

} // namespace hpgl

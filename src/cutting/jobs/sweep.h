// The way over the mat from one start point to the next.
#pragma once

#include "cutting/jobs/cut_object_sorter.h"

struct Sweep {
    SortMode mode = SortMode::Down; // one of the first four
    Bounds mat;                     // in internal units, as it is shown
    double band = 0;                // its width in internal units; 0: all in one
    bool reversed = false;          // the first point is sought on the right, or for a sideways sweep at the top
};

// The indexes of all points, in the order in which they are visited. Points far beside the mat come last.
std::vector<size_t> OrderBySweep(const std::vector<Point>& points, const Sweep& sweep);

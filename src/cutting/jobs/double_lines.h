// Lines that lie exactly on each other. The blade cuts them once: a second time it would tear the material.
#pragma once

#include "geometry/subpath.h"

#include <map>
#include <vector>

struct ContourInOrder {
    const CVX_VornSubpath* contour;
    int way;                  // in which it is cut: only contours of the same way share their lines
    double overcut = 0;       // in internal units: a rest grows by so much along the common lines, to come loose
    size_t around = SIZE_MAX; // the index of the outline that it lies in, which must find it finished
};

// What is left to cut of the contours, by their index, where others repeat their lines. Contours that aren't in the
// result are cut whole. The last contour keeps a common line, so that no outline is finished before what lies inside.
using ContourRests = std::map<size_t, std::vector<std::unique_ptr<CVX_VornSubpath>>>;
ContourRests RemoveDoubleLines(const std::vector<ContourInOrder>& contours);

// One closed polygon around all contours of the sources. It lies nowhere; none without contours.
#pragma once

#include "document/effects/object_utils.h"
#include "document/effects/refitting.h"

class CVX_VornObjectUtilsHull : public CVX_VornObjectUtilsBase {
public:
    ShapePtr ConvexHull() const;
    ShapePtr ConcaveHull() const;

    int Concavity = 20; // the smaller, the deeper it follows bays

private:
    std::vector<Point> CollectHullPoints(bool split_lines) const;
};

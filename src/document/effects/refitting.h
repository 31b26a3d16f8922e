// Few smooth curves in place of many points.
#pragma once

#include "document/objects/group.h"

using ShapePtr = std::unique_ptr<CVX_VornObjectShape>;

// Refits contours within a tolerance in internal units. Those that wouldn't get fewer points stay as they are.
class CVX_VornSweepSet {
public:
    // Of every object below these, measured as the page shows it. Groups of a text and its path are left alone.
    static void Build(const ObjectLinks& objects, double tolerance);
    static bool Build(CVX_VornPathList& path,
                      double tolerance); // from the untransformed positions; false for no change
};

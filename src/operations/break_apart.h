// Objects taken apart: into their contours, at selected nodes, and rid of doubled lines.
#pragma once

#include "document/effects/object_utils.h"
#include "document/effects/refitting.h"

// A shape for each contour, holes too
class CVX_VornObjectUtilsBreakApart : public CVX_VornObjectUtilsBase {
public:
    // Each source becomes a folder in its place, a member of a group one in front of that; pictures in it move there.
    // Sources without any contour stay. Returns the folders.
    ObjectLinks BreakAll();

    // A folder of the parts of the only source, which lies nowhere. The source is deleted if it has a parent.
    ObjectPtr BreakSingle();

    bool cancelled = false; // by the user: the caller puts the page back
};

// The outline cut at its selected nodes, into two shapes that lie nowhere. The object stays.
struct CVX_SplitResult {
    ShapePtr outside, between; // the nodes
};
enum class SplitError : int32_t { None = 0, IncompleteCurve = 1, TooManyNodes = 2, TooFewNodes = 4 };
SplitError SplitObject(CVX_SplitResult& result, const CVX_VornObject& object);

// A traced pen line has an outline on each side. Of two contours of one source whose bounds differ by the tolerance at
// most, in internal units, the narrower is removed.
class CVX_VornObjectUtilsRemoveDoubleLines : public CVX_VornObjectUtilsBase {
public:
    void RemoveDoubleLinesWithin(double tolerance);
};

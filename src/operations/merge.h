// Objects combined with their outlines as they are.
#pragma once

#include "document/effects/object_utils.h"

// All contours in one shape, with the look of the first source
class CVX_VornObjectUtilsMerge : public CVX_VornObjectUtilsBase {
public:
    ObjectPtr BuildMergedShape();   // lies nowhere; none without contours
    CVX_VornObject* MergeInPlace(); // of the sources, which are deleted
};

// The front object cut out of those behind it. Front and back follow the objects' `order`.
class CVX_VornObjectUtilsKnockout : public CVX_VornObjectUtilsBase {
public:
    // A folder that lies nowhere; none for fewer than two sources. The gap is in user units: a positive one is taken
    // from the objects behind, a negative one from the front object.
    ObjectPtr MakeKnockout(double gap);
};

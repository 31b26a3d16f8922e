// Objects limited to a rectangle.
#pragma once

#include "document/effects/object_utils.h"

enum class CropMode {
    Outline = 0,   // one shape with the parts of the contours that lie inside, as open lines
    KeepWhole = 1, // the area: a plain copy of what lies inside wholly, else a folder of intersections
};

// For cut jobs and exports: the object stays as it is. The result lies nowhere and may be empty. It has the object's
// look, tool settings and `order`; what the object's effects make of it is in its contours. In internal units.
ObjectPtr CropToRect(CVX_VornObject& object, const Bounds& rectangle, CropMode mode);
std::vector<ObjectPtr> CropToEach(CVX_VornObject& object, const std::vector<Bounds>& rectangles); // KeepWhole

// For the crop tool and for tiles: changes the document.
class CVX_VornObjectUtilsChop : public CVX_VornObjectUtilsBase {
public:
    // Deletes what lies outside and cuts what crosses the edges; texts become groups, and pictures are clipped. The
    // flags leave hidden and locked objects as they are. In user units. Says how many objects reach into the rectangle;
    // when none does, nothing changes.
    int ChopByRect(const Bounds& rectangle, CollectFlags flags = 0);
};

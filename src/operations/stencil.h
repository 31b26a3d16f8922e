// Strips cut through objects, and strokes made into areas. Both change the document.
#pragma once

#include "document/effects/object_utils.h"
#include "document/effects/refitting.h"

#include <map>

// A straight strip between two points, which keeps the islands of a stencil attached
class CVX_VornObjectUtilsStencilBridge : public CVX_VornObjectUtilsBase {
public:
    // In user units. A negative bridge is cut out of all sources. Another is united with what it touches of the first
    // source that it touches, in a new layer of the page. Says how many objects changed.
    int AddBridge(CVX_VornPage& page, Point from, Point to, double width, bool negative);
};

// What the strokes in and below the objects cover, by the objects that have them
using StrokeAreas = std::map<const CVX_VornObject*, ShapePtr>;
StrokeAreas FindStrokeAreas(const ObjectLinks& objects);

// Each shape in or below the object becomes a folder of itself, without its stroke, and of the area that the stroke
// covered. False for a text.
bool ConvertStrokeToPath(CVX_VornObject& object, StrokeAreas& areas);

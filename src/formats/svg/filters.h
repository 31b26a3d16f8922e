// What filters make of a drawn object: shadows, glows, blurred edges. It becomes a picture, which is printed and never
// cut; the object's outlines stay.
#pragma once

#include "document/objects/object.h"
#include "formats/svg/parser/element.h"

struct FilteredObject {
    CVX_VornObject* object = nullptr;
    vxsvgparser::CVX_SvgFilterPtr filter;
    Bounds region; // beyond which nothing is seen, in the object's coordinates
    Point unit;    // what the lengths of the steps count in
};

// The object must lie where it will be seen. False when the filter asks for what isn't known here, or for more work
// than is left, counted in pixels; nothing changes then.
bool ApplyFilter(const FilteredObject& filtered, size_t& work_left);

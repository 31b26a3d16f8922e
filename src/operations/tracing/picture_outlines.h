// Outlines for pictures, which have no contours of their own.
#pragma once

#include "document/objects/object.h"

class CVX_VornObjectImage;

ObjectPtr TraceOpaquePart(const CVX_VornObjectImage& image); // none when the picture isn't transparent anywhere
// The same, or the frame. None for what is no picture or hidden.
ObjectPtr MakePictureOutline(const CVX_VornObject& image);

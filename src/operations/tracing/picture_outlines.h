// Outlines for pictures, which have no contours of their own.
#pragma once

#include "document/objects/object.h"

class CVX_VornObjectImage;

ObjectPtr TraceOpaquePart(const CVX_VornObjectImage& image); // none when the picture isn't transparent anywhere
// The same, or the frame. None for a picture that a group clips or masks: the clipping shape is what is seen of it.
ObjectPtr MakePictureOutline(const CVX_VornObject& image);

// A soft, rounded outline around objects: they are drawn in black, blurred and traced.
#pragma once

#include "document/effects/object_utils.h"

class CVX_VornObjectUtilsBlurTrace : public CVX_VornObjectUtilsBase {
public:
    ObjectPtr Trace() const; // a group that lies nowhere; none when nothing is seen, or the picture would be too large
};

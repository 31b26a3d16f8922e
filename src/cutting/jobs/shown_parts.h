// What of a group that clips or masks is to be cut.
#pragma once

#include "document/objects/object.h"

// Shapes end where the mat shows them end: at the clip path, or where a mask hides them wholly. What covers them isn't
// cut, unless some are pictures or only printed: those stay in a group, whose outline it is. All are copies in `owned`,
// in the coordinates of the page, and are selected and ordered as the group.
void AppendShownParts(CVX_VornObject& group, ObjectLinks& out, std::vector<ObjectPtr>& owned);

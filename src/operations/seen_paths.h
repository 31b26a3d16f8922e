// The outlines that operations compute with.
#pragma once

#include "document/objects/object.h"

#include <vector>

// The paths of an object as its page shows them: those of a group that clips or masks end where its last child does,
// and pictures in it count with their outline. What had to be made for that lies nowhere, and is in `made`.
ObjectLinks GetSeenPaths(CVX_VornObject& object, std::vector<ObjectPtr>& made);
// The same of only some of its paths.
ObjectLinks GetSeenPaths(const CVX_VornObject& object, const ObjectLinks& paths, std::vector<ObjectPtr>& made);

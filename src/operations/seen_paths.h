// The outlines that operations compute with.
#pragma once

#include "document/objects/object.h"

#include <vector>

// The paths of an object as its page shows them: those of a group that clips or masks end where its last child does,
// and pictures in it count with their outline. What had to be made for that lies nowhere, and is in `made`. Hidden
// members don't count: drawings from elsewhere often have a frame that nobody sees.
ObjectLinks GetSeenPaths(CVX_VornObject& object, std::vector<ObjectPtr>& made);
ObjectLinks GetSeenPaths(const ObjectLinks& objects, std::vector<ObjectPtr>& made);
// The same of these of its paths, hidden ones too.
ObjectLinks ClipPaths(const CVX_VornObject& object, const ObjectLinks& paths, std::vector<ObjectPtr>& made);
void RemoveHidden(const CVX_VornObject& object, ObjectLinks& members); // whether it is itself hidden doesn't matter

// The outlines that operations compute with.
#pragma once

#include "document/objects/object.h"

#include <vector>

// The paths of an object as its page shows them: those of a group that clips or masks end where its last child does,
// and pictures in it count with their outline. What had to be made for that lies nowhere, and is in `made`. Hidden
// members don't count: drawings from elsewhere often have a frame that nobody sees.
ObjectLinks GetSeenPaths(CVX_VornObject& object, std::vector<ObjectPtr>& made, bool with_pictures = true);
ObjectLinks GetSeenPaths(const ObjectLinks& objects, std::vector<ObjectPtr>& made, bool with_pictures = true);
// The same of these of its paths, hidden ones too.
ObjectLinks ClipPaths(const CVX_VornObject& object, const ObjectLinks& paths, std::vector<ObjectPtr>& made,
                      bool with_pictures = true);
// Where a shape without a fill is cut off, it ends: no line is seen along the edge of what covers it.
ObjectLinks GetSeenLines(CVX_VornObject& object, std::vector<ObjectPtr>& made);
void RemoveHidden(const CVX_VornObject& object, ObjectLinks& members); // whether it is itself hidden doesn't matter

// What of a group that clips or masks is to be cut. Shapes end where the mat shows them end: at the clip path, or where
// a mask hides them wholly. What covers them isn't cut, unless some are pictures or only printed: those stay in a
// group, each with its frame. All are copies in `owned`, in the coordinates of the page, and are selected and ordered
// as the group.
void AppendSeenParts(CVX_VornObject& group, ObjectLinks& out, std::vector<ObjectPtr>& owned);

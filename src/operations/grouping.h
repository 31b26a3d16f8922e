// Groups made and dissolved, and groups whose last child clips or masks the others.
#pragma once

#include "document/objects/object.h"

// The objects leave their places for a new group that lies nowhere. The first of the list becomes its front.
ObjectPtr MakeGroup(const ObjectLinks& objects);

// Children go to the front of what their container lay in. Straight texts become folders of one-letter texts, others
// folders of shapes. Returns what stands for the objects afterwards, those that were left alone too.
ObjectLinks UngroupObjects(const ObjectLinks& objects);

// Of several objects, in the place of the one furthest back by `order`; or of one group of several. Else none.
CVX_VornObject* MakeClipPathGroup(const ObjectLinks& objects);
CVX_VornObject* MakeClipMaskGroup(const ObjectLinks& objects);
bool ReleaseClipGroups(const ObjectLinks& objects); // whether there was any

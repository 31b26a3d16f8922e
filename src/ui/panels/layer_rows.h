// The tree of a page as the rows of the layers list, and where in it dragged objects land.
#pragma once

#include "document/project/page.h"

bool IsListContainer(const CVX_VornObject& object); // its row can be opened; a text's can't

// The layers from front to back, each open container followed by what is in it.
ObjectLinks ListLayerRows(const CVX_VornPage& page);

// A gap is numbered as the row below it. Levels are depths in the tree, 0 for a layer.
int ClampDropLevel(const ObjectLinks& rows, int gap, int level); // to those that the gap offers

struct DropPlace {
    CVX_VornObject* target = nullptr;
    const CVX_VornObject* anchor = nullptr; // the child in front of which they come to lie; none: behind all
};
std::optional<DropPlace> FindDropPlace(const ObjectLinks& rows, int gap, int level); // none in what is selected

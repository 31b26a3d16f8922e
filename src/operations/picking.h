// What lies under the pointer. Points are in user units, distances in internal units.
#pragma once

#include "document/objects/object.h"
#include "geometry/path_hit.h"

// The front most object that is neither hidden nor locked. Folders are opened, groups are not. With `on_path` the point
// must lie on the object, not only in its bounds: WideOutline and OutlineIfUnfilled say how.
CVX_VornObject* FindObjectAtPoint(double x, double y, CVX_VornObject& object, std::optional<ContourFlags> on_path = {});

// The front most object whose outline passes within `reach` (in internal units), or which hides those below by its fill
CVX_VornObject* FindOutlineAtPoint(double x, double y, CVX_VornObject& object, double reach);

// Here too, `reach` is how far they may lie from the point.
CVX_VornPathPoint* PickNode(const CVX_VornPathList& path, Point at, NodeFilters filters, double reach,
                            double* distance = nullptr); // the nearest

// A node, or else a place on a segment
struct CVX_PathPick {
    CVX_VornObject* object = nullptr;
    CVX_VornPathPoint* node = nullptr;
    std::optional<CVX_PathHit> segment;
    double distance = 0;
};

std::optional<CVX_PathPick> PickObjectPath(double x, double y, CVX_VornObject& object, double reach);

// Of the nearest selected object, else of the front most one. A text on a path is picked by that path.
std::optional<CVX_PathPick> FindPathPick(double x, double y, CVX_VornPage& page, double reach);

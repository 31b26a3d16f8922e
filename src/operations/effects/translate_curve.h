// Contours sent through a mapping that bends them. All in internal units.
#pragma once

#include "geometry/path_list.h"

using PointMapping = std::function<Point(Point)>;

// Adds the images of the contours as fine polylines: lines are halved until they are shorter than 2 units, curves cut
// into pieces of half a unit, and longer ones of what is larger than any mat. Points that aren't finite, before or
// after the mapping, are left out.
void TranslatePathList(const CVX_VornPathList& source, const PointMapping& map, CVX_VornPathList& out);

void FitTranslatedCurves(CVX_VornPathList& path); // few curves in their place; corners stay

// How much larger something looks that lies by `depth` further from the eye. What comes up to the eye, or behind it,
// stays at a hundred times its size.
inline double GetMagnification(double eye_distance, double depth)
{
    return eye_distance != 0 ? 1 / std::max(1 + depth / eye_distance, 0.01) : 0;
}

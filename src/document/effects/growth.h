// Areas and lines with a margin around them.
#pragma once

#include "document/effects/polygons.h"

// A negative distance, in polygon units, takes the margin away from the areas, and lines vanish. Nothing when the user
// has cancelled.
ClipperLib::Paths Grow(const Polygons& polygons, double distance, OffsetJoin join, double miter_limit,
                       StrokeCap cap = StrokeCap::Butt);

// A band along each of them, closed or open, as wide as twice the distance
ClipperLib::Paths CoverStrokes(Polygons outlines, double distance, OffsetJoin join, double miter_limit, StrokeCap cap);

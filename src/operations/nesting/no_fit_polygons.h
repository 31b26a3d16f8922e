// Where one polygon may be moved to without meeting another. The polygons are simple and wind in the positive sense;
// the results consist of the offsets by which the part is moved.
#pragma once

#include "document/effects/polygons.h"

// Offsets inside it make the part overlap the fixed polygon, those on it make them touch. Hollows that the part can't
// reach from outside count as inside.
ClipperLib::Path GetOuterNoFitPolygon(const ClipperLib::Path& fixed, const ClipperLib::Path& part);

// Offsets inside them and on them leave the part within the bin. In a rectangle that fits exactly they have no area.
ClipperLib::Paths GetInnerNoFitPolygons(const ClipperLib::Path& bin, const ClipperLib::Path& part);

Bounds GetPolygonBounds(const ClipperLib::Path& polygon); // in its own units
ClipperLib::Path MovePolygon(ClipperLib::Path polygon, ClipperLib::IntPoint offset);
ClipperLib::Path GetLargestPolygon(const ClipperLib::Paths& polygons); // empty without any

// Polygons packed into a bin, one after the other, each where it makes the whole grow least.
#pragma once

#include "document/effects/polygons.h"

struct CVX_NestPlacement {
    int32_t rotation = 0; // about the origin, in degrees; (1, 0) goes towards (0, 1)
    Point offset;         // after that, in internal units
};

// The largest part comes first. Each is turned by the best of `rotations` equal steps. One entry for each part: none
// for those that find no room beside the others and what is taken, and for all when the user has cancelled.
std::vector<std::optional<CVX_NestPlacement>> PlaceParts(const ClipperLib::Path& bin, const ClipperLib::Paths& taken,
                                                         const ClipperLib::Paths& parts, int32_t rotations);

// What lies in what: holes in outlines, islands in holes, parts in frames.
#pragma once

#include "geometry/subpath.h"

#include <optional>
#include <vector>

// For each contour the place of the smallest closed one around it, which it may touch. Of equal contours none is around
// another, and the first is around what lies in them.
std::vector<std::optional<size_t>> FindContoursAround(const std::vector<const CVX_VornSubpath*>& contours);

// Gives every contour its role among the others.
void ClassifyNesting(const std::vector<CVX_VornSubpath*>& subpaths);

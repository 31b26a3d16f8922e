// Which contours lie inside others: holes, and islands in holes.
#pragma once

#include "geometry/subpath.h"

#include <vector>

// Gives every contour its role among the others.
void ClassifyNesting(const std::vector<CVX_VornSubpath*>& subpaths);

// Which edges of a planar graph bound the filled region.
#pragma once

#include "geometry/engine/shape.h"

#include <climits>

namespace engine {

struct EdgeWinding {
    static constexpr int Unknown = INT_MIN;

    int weight = 1; // how many contours run along the edge, less those that run back
    int leftWinding = Unknown;

    bool IsKnown() const { return leftWinding != Unknown; }
    int RightWinding() const { return leftWinding - weight; }
};

// An edge of a part that begins with nothing above it, and the edge that lies next to its left on the screen, if any.
struct EdgeNeighbour {
    int edge = -1, left = -1;
};

// Numbers the regions on both sides of every edge, which must be sorted around their points. Parts that don't hang
// together are tied by the neighbours of the lower ones; these come from top to bottom.
void ComputeWindings(const Shape& graph, std::vector<EdgeNeighbour> islands, std::vector<EdgeWinding>& windings);

// Keeps the edges between inside and outside, turned so that the inside is on their left.
void KeepOutline(Shape& graph, const std::vector<EdgeWinding>& windings, FillRule rule);

} // namespace engine

// Where the marks of a page go: the rectangle whose corners they take.
#pragma once

#include "geometry/point.h"

#include <optional>

class CVX_VornCutter;
class CVX_VornPage;
class CVX_VornProject;
class CVX_VornRegMarks;

// In inches. Distances are counted outwards, so they are negative on the paper and on the mat.
struct MarkArea {
    Bounds base;      // the design, the paper or the mat
    Bounds distances; // of the marks from its four sides
    Bounds area;
};

// Nothing when the marks are to go around a design and there is none.
std::optional<MarkArea> FindMarkArea(const CVX_VornRegMarks& marks, const CVX_VornCutter& cutter,
                                     const CVX_VornProject& project, const CVX_VornPage& page);

// Where the printer can print, on the mat as it is shown, in inches. On a horizontal mat upright paper lies turned.
Bounds GetPrintableArea(const CVX_VornProject& project);
Bounds GetRoomForMarks(const CVX_VornProject& project); // on the mat, as far as there is a printer that reaches it

Bounds Grown(const Bounds& rectangle, const Bounds& distances);

// Most machines of the Silhouette kind want a filled square in one corner.
bool WantsSquareMark(const CVX_VornCutter& cutter);

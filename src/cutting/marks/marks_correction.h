// From where the marks were found to the correction that every point of the cut gets (catalogue/sheet_placement.h).
// LayoutRegMarks comes first: it leaves in the marks where they are expected.
#pragma once

#include "geometry/point.h"

#include <span>

class CVX_VornCutter;
class CVX_VornProject;
class CVX_VornRegMarks;
struct SheetPlacement;

// By the method of the marks' family; some have none, and leave the correction as it is. Marks that coincide give the
// neutral one.
void ComputeCorrection(const CVX_VornRegMarks& marks, const CVX_VornCutter& cutter, const CVX_VornProject& project,
                       SheetPlacement& sheet);

// Whether marks were found at about the distances that were printed, and each three in the same turn: else something
// was taken for one that it isn't. A hand that slips and a printer that scales miss by less than a tenth.
bool LieAsPrinted(std::span<const Point> printed, std::span<const Point> found);
bool LieAsPrinted(const CVX_VornRegMarks& marks); // those that a sensor has measured

// Machines report the four marks in different orders. No sheet lies turned by half a right angle, so their places tell
// which is which. False when they don't lie as printed in any order.
bool SortAsPrinted(CVX_VornRegMarks& marks);

// From the marks at the top left, the top right and the bottom right, whatever their family and type
void ComputeThreePointCorrection(const CVX_VornRegMarks& marks, const CVX_VornCutter& cutter, SheetPlacement& sheet);

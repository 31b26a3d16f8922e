// From where the marks were found to the correction that every point of the cut gets (catalogue/sheet_placement.h).
#pragma once

class CVX_VornCutter;
class CVX_VornProject;
class CVX_VornRegMarks;
struct SheetPlacement;

// By the method of the marks' family; some have none, and leave the correction as it is. Marks that coincide give the
// neutral one.
void ComputeCorrection(const CVX_VornRegMarks& marks, const CVX_VornCutter& cutter, const CVX_VornProject& project,
                       SheetPlacement& sheet);

// From the marks at the top left, the top right and the bottom right, whatever their family and type
void ComputeThreePointCorrection(const CVX_VornRegMarks& marks, const CVX_VornCutter& cutter, SheetPlacement& sheet);

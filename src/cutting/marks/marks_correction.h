// From where the marks were found to the correction that every point of the next cut gets (catalogue/registration.h).
#pragma once

class CVX_VornCutter;
class CVX_VornProject;
class CVX_VornRegMarks;

// By the method of the marks' family; some have none, and leave the correction as it is. Marks that coincide give the
// neutral one.
void ComputeCorrection(const CVX_VornRegMarks& marks, const CVX_VornCutter& cutter, const CVX_VornProject& project);

// From the marks at the top left, the top right and the bottom right, whatever their family and type
void ComputeThreePointCorrection(const CVX_VornRegMarks& marks, const CVX_VornCutter& cutter);

void ResetRegistration(); // before marks are read, and before a cut without any

#pragma once

#include "geometry/point.h"

class CVX_VornObject;
class CVX_VornProject;

// Photographs come without a size that means anything: by their pixels they would cover many mats. Shrinks what was
// made of one onto the project's mat. `dpi` is the picture's own.
void FitPhotograph(CVX_VornObject& object, int dpi, const CVX_VornProject& project);

// The page that it lies on fits the mat, too.
void ShrinkOntoMat(CVX_VornObject& object, const CVX_VornProject& project, Point page = {});

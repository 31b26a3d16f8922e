// Turning the mat, as one step of the history.
#pragma once

#include "document/project/project.h"

// With the objects of all pages, or without. Earlier steps rely on where they were.
void TurnMat(CVX_VornProject& project, MatOrientation orientation, bool with_objects, std::wstring_view step_name);

// Turning the mat together with what lies on it, as one step of the history.
#pragma once

#include "document/project/project.h"

// The objects of all pages move, and earlier steps rely on where they were.
void TurnMatWithObjects(CVX_VornProject& project, MatOrientation orientation, std::wstring_view step_name);

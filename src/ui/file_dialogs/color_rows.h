// Lists whose rows begin with a color.
#pragma once

#include "ui/toolkit/controls/list_view.h"

// In place of the rows that it has: a swatch and "#RRGGBB" for each. Red is in the lowest byte.
void FillWithColors(CVX_ControlListView& list, const std::vector<uint32_t>& colors);

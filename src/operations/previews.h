// A step of a contour over the objects that a small preview shows.
#pragma once

#include "document/objects/preview_list.h"

// In red, where a drawing of the list shows it. Without one, only the list's fit is renewed.
void DrawPathPreview(CVX_VornPreviewList& list, const CVX_VornPathCommand* step, CVX_GraphicsContext& context,
                     const CVX_Rect& area);

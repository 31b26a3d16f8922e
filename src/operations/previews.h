// Objects as a job cuts them, and single contours and steps over them, fitted into a small area.
#pragma once

#include "document/objects/preview_list.h"

void DrawCutJobPreview(CVX_VornPreviewList& list, const CutJobKey* job, CVX_GraphicsContext& context,
                       const CVX_Rect& area, DrawFlags flags);

// Where a drawing of the list shows them. Without one, only the list's fit is renewed.
void DrawPathPreview(CVX_VornPreviewList& list, const CVX_VornPathCommand* step, CVX_GraphicsContext& context,
                     const CVX_Rect& area); // in red
void DrawSubpathPreview(CVX_VornPreviewList& list, const CVX_VornSubpath* contour, uint32_t color,
                        CVX_GraphicsContext& context, const CVX_Rect& area);

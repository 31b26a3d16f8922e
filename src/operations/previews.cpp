#include "operations/previews.h"

#include "imaging/graphics_context.h"

void DrawPathPreview(CVX_VornPreviewList& list, const CVX_VornPathCommand* step, CVX_GraphicsContext& context,
                     const CVX_Rect& area)
{
    DrawFitted(context, list.FitInto(area), [&] {
        context.SetSourceRgb(0x0000FF);
        if (step)
            step->Draw(context);
    });
}

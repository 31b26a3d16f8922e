#include "operations/previews.h"

#include "imaging/graphics_context.h"

void DrawCutJobPreview(CVX_VornPreviewList& list, const CutJobKey* job, CVX_GraphicsContext& context,
                       const CVX_Rect& area, DrawFlags flags)
{
    DrawFitted(context, list.FitInto(area), [&] {
        for (CVX_VornObject* object : list.objects) {
            if (CVX_VornObject* cut = object->GetCutObjectForJob(0, job))
                cut->Draw(context, flags);
        }
    });
}

void DrawPathPreview(CVX_VornPreviewList& list, const CVX_VornPathCommand* step, CVX_GraphicsContext& context,
                     const CVX_Rect& area)
{
    DrawFitted(context, list.FitInto(area), [&] {
        context.SetSourceRgb(0x0000FF);
        if (step)
            step->Draw(context);
    });
}

void DrawSubpathPreview(CVX_VornPreviewList& list, const CVX_VornSubpath* contour, uint32_t color,
                        CVX_GraphicsContext& context, const CVX_Rect& area)
{
    DrawFitted(context, list.FitInto(area), [&] {
        context.SetSourceRgb(color);
        if (contour)
            contour->Stroke(context);
    });
}

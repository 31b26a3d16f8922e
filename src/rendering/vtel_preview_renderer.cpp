/*
 * Draws the first page's objects, fitted onto a plain background or a white sheet, and can save
 * that drawing as a thumbnail.
 */
#include "rendering/vtel_preview_renderer.h"

#include "document/objects/preview_list.h"
#include "document/project/project.h"
#include "imaging/graphics_context.h"

void CVX_VornVtelPreviewRenderer::Draw(const CVX_VornProject& project, CVX_GraphicsContext& context) const
{
    constexpr int Margin = 4;
    CVX_Rect area = {0, 0, context.Width(), context.Height()};
    const auto shrink = [&] {
        area = {area.left + Margin, area.top + Margin, area.right - Margin, area.bottom - Margin};
    };
    context.FillAll(background);
    shrink();
    if (framed) {
        context.FillRect(area, 0xFFFFFF);
        // Keeps the design off the sheet's edge: on 240 pixels the sheet spans 4 to 236 and the
        // objects get 8 to 232.
        shrink();
    }
    // A project without pages still gets its background and sheet.
    if (project.Pages().empty())
        return;
    CVX_VornPreviewList list;
    CollectLeafObjectsOf(list.objects, project.Pages().front()->Root(), false);
    DrawObjectListPreview(list, context, area, flags);
}

bool RenderProjectPreview(const CVX_VornProject& project, const CVX_FilePath& png)
{
    constexpr int Size = 240;
    CVX_GraphicsContext context;
    if (!context.Create(Size, Size, SurfaceKind::Picture))
        return false;
    CVX_VornVtelPreviewRenderer().Draw(project, context);
    return context.SaveThumbnailPng(png);
}

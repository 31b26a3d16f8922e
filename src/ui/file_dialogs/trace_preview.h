// A picture, and over it the outlines that were traced from it.
#pragma once

#include "document/pictures/picture_surfaces.h"
#include "imaging/image.h"
#include "ui/design_dialogs/previews/scrollable_preview.h"

class TracePreview : public CVX_VornControlObjectPreviewScrollable {
public:
    // Both stay the caller's. The picture has 32 bits, and was perhaps made ready to be drawn.
    void SetPicture(const CVX_Image& picture, PictureSurfaces surfaces);
    void SetOutlines(CVX_VornObject* outlines);
    void SetLook(int opacity_percent, bool show_nodes);

    void ZoomToPicture() { ZoomTo(GetExtent()); }

    TVX_Event<uint32_t> color_event; // of the pixel that was clicked

private:
    Bounds GetExtent() const override;
    void DrawGround(CVX_GraphicsContext& context) override;
    void DrawOverlay(CVX_GraphicsContext& context) override;
    void OnLButtonDown(int x, int y, UINT keys) override;
    void OnLButtonUp(int x, int y, UINT keys) override;

    const CVX_Image* picture_ = nullptr;
    Bounds place_; // of the picture, in internal units
    PictureSurfaces surfaces_;
    CVX_VornObject* outlines_ = nullptr;
    double opacity_ = 0.5;
    bool show_nodes_ = false;
    POINT pressed_;
};

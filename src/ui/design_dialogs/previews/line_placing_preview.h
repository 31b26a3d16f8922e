// A preview in which the user places lines across or down, and moves them.
#pragma once

#include "ui/design_dialogs/previews/object_preview.h"

// Places are in inches.
class LinePlacingPreview : public CVX_VornControlObjectPreview {
public:
    using CVX_VornControlObjectPreview::CVX_VornControlObjectPreview;

protected:
    enum class Line { None, Horizontal, Vertical };

    virtual Line FindLineAt(Point place) const = 0; // for the cursor
    virtual Line BeginLine(Point place) = 0;        // that follows the pointer from now on
    virtual void EndLine(Point place) = 0;

    void DrawOverlay(CVX_GraphicsContext& context) override;

private:
    void OnLButtonDown(int x, int y, UINT keys) override;
    void OnMouseMove(int x, int y, UINT keys) override;
    void OnLButtonUp(int x, int y, UINT keys) override;
    void OnCaptureLost() override;
    bool OnSetCursor() override;
    Point PlaceOf(POINT pixel);

    Line dragged_ = Line::None;
    POINT pointer_;
};

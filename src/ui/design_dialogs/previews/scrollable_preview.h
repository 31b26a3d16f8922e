// A picture of objects that the user zooms, and moves by dragging or by scroll bars. It owns no object.
#pragma once

#include "ui/design_dialogs/previews/object_preview.h"
#include "ui/toolkit/controls/scroll_view.h"

class CVX_VornControlObjectPreviewScrollable : public CVX_ControlScrollViewContent {
public:
    explicit CVX_VornControlObjectPreviewScrollable(
        const wchar_t* window_class = L"WNDCLASS_VORN_OBJECT_PREVIEW_SCROLLABLE");

    void AttachBars(const CVX_Dialog& dialog, ItemId vertical_id, ItemId horizontal_id);
    void SetObjects(const ObjectLinks& objects, Flags<PreviewFlag> flags = 0); // and zooms to them
    void ReplaceObjects(const ObjectLinks& objects);                           // the view stays

    // Pixels for an internal unit; always above 0
    double GetZoom() const { return zoom_; }
    void ZoomIn();
    void ZoomOut();
    void ZoomToObjects();
    void ZoomTo(const Bounds& area);

    // Places in internal units
    const Bounds& GetObjectsBounds() const { return bounds_; }
    PreviewFit GetFit() const;
    Point PixelToDocument(POINT pixel) const;

    SIZE GetContentSize() const override;
    void Refresh() override;

protected:
    virtual Bounds GetExtent() const;                      // all that can be scrolled to
    virtual void DrawGround(CVX_GraphicsContext& context); // these two in pixels
    virtual void DrawOverlay(CVX_GraphicsContext&) {}      // Invalidate is enough when it has changed

    void OnPaint(HDC dc) override;
    void OnSize(int width, int height) override;
    void OnLButtonDown(int x, int y, UINT keys) override;
    void OnMouseMove(int x, int y, UINT keys) override;
    void OnLButtonUp(int x, int y, UINT keys) override;
    void OnCaptureLost() override { drag_anchor_.reset(); }

    int border_ = 0; // pixels round the extent

private:
    void SetZoom(double zoom, Point center);
    Point GetCenter() const;

    CVX_ControlScrollView view_;
    CVX_ControlScrollBar vertical_, horizontal_;
    ObjectLinks objects_;
    Bounds bounds_;
    Flags<PreviewFlag> flags_;
    double zoom_ = 1;
    std::optional<Bounds> fitted_; // what stays in view when the size changes
    std::optional<POINT> drag_anchor_;
    LatePicture picture_{*this};
};

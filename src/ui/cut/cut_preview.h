// The mat in its machine, with the job where it will be cut.
#pragma once

#include "cutting/catalogue/cutter_settings.h"
#include "document/objects/object.h"
#include "imaging/graphics_context.h"
#include "ui/toolkit/scroll_view.h"

class CVX_VornControlCutPreview_Cutter;
class CVX_VornCutJobList;
class CVX_VornDevice;
class CVX_VornProject;

// What the preview shows. The selection and the mirrors are the job list's, the cut mode is the model's.
class CVX_VornControlCutPreviewData {
public:
    CVX_VornControlCutPreviewData(CVX_VornCutJobList& list, CVX_VornDevice& its_device) : jobs(list), device(its_device)
    {
    }

    // Those of the enabled colors; with a tool, only what that one cuts or draws.
    void CollectEnabledObjects(const CVX_VornCutterSettingsToolData* tool);
    void RemoveDrawObjects();
    void RemoveCutObjects();
    void KeepTool(int32_t tool);

    bool GetBounds(Bounds& out) const; // in inches; false, and all 0, when nothing counts

    ObjectLinks objects;
    bool shows_one_job = false; // of the list's: it has its place among the others
    CVX_VornCutJobList& jobs;
    CVX_VornDevice& device;
};

// In templates: own 1492 "WNDCLASS_CONTROLVORNCUTPREVIEW". It follows its size by itself, and draws when it is seen.
class CVX_VornControlCutPreview : public CVX_ControlScrollViewContent {
public:
    CVX_VornControlCutPreview(const CVX_VornProject& project, const CVX_VornControlCutPreviewData& data);
    ~CVX_VornControlCutPreview() override;

    bool Attach(int id, int vertical_bar_id, int horizontal_bar_id, const CVX_Dialog& dialog); // zoomed to the mat

    void Redraw();           // the data or the settings have changed
    void CreateMatPainter(); // another model was chosen; zooms to the mat

    void ZoomIn();
    void ZoomOut();
    void ZoomToMat();
    void ZoomToDesign();
    double GetZoom() const { return zoom_; } // pixels for an internal unit

    // Where a point of the design is shown; both in internal units, the result from the mat's top left corner.
    Point PlaceOnMat(Point point) const;
    Point MatToPixels(Point point) const;

    SIZE GetContentSize() const override;
    void Refresh() override { Redraw(); }

    CVX_ControlScrollBar vertical_bar, horizontal_bar;

protected:
    void OnPaint(HDC dc) override;
    void OnSize(int width, int height) override;
    void OnLButtonDown(int x, int y, UINT keys) override;
    void OnLButtonUp(int x, int y, UINT keys) override;
    void OnMouseMove(int x, int y, UINT keys) override;
    void OnCaptureLost() override { pan_ = Pan::Idle; }

private:
    enum class Pan { Idle, Pressed, Panning };

    bool IsPortrait() const;
    Point GetMatSize() const; // as it is shown, in internal units
    cairo_matrix_t GetJobPlacement() const;
    void ZoomAround(double zoom, Point on_mat); // which comes to lie in the middle
    void ScrollToPixel(Point position);
    Point GetMiddle() const;

    void Render();
    void DrawFeedArrows();
    void DrawRulers();

    const CVX_VornProject& project_;
    const CVX_VornControlCutPreviewData& data_;
    std::unique_ptr<CVX_VornControlCutPreview_Cutter> machine_;
    CVX_ControlScrollView view_;
    CVX_GraphicsContext buffer_;
    bool rendered_ = false;
    double zoom_ = 1;
    bool fits_mat_ = true; // until the user zooms or pans
    Pan pan_ = Pan::Idle;
    POINT last_mouse_;
};

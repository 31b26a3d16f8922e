// The mat in its machine, with the design where it will be cut.
#pragma once

#include "document/objects/object.h"
#include "imaging/graphics_context.h"
#include "ui/cut/cut_context.h"
#include "ui/cut/preview/machine_picture.h"
#include "ui/toolkit/controls/scroll_view.h"

class CVX_VornCutObjectSet;

// The objects that are shown. They belong to the page or to the set, which lasts as long as they are shown.
struct CVX_VornControlCutPreviewData {
    void KeepTool(int32_t holder);                // drops what is for the other holder
    std::optional<Bounds> GetBounds() const;      // in inches
    std::optional<Bounds> GetWholeBounds() const; // likewise; of what is moved and mirrored

    std::shared_ptr<const CVX_VornCutObjectSet> object_set;
    ObjectLinks objects;
    ObjectLinks left_out; // by the tools in their holders; shown in gray
    bool selected_only = false;
    ObjectLinks whole_cut;             // when other jobs cut the same sheet: all of it is moved and mirrored as one
    std::optional<Bounds> on_material; // of that, in internal units, once the jobs are formed
};

// Lengths are inches from the mat's top left corner as it is shown. Nothing is drawn before the window is painted.
class CVX_VornControlCutPreview : public CVX_ControlScrollViewContent {
public:
    explicit CVX_VornControlCutPreview(const CutContext& cut);

    void CreateMatPainter(); // for the model that is chosen now
    void Refresh() override; // after any change of what is shown

    void FitToView(); // the mat; with some machines, all of them
    void ZoomToMat();
    void ZoomToDesign();
    void ZoomIn();
    void ZoomOut();
    double GetZoom() const { return zoom_; } // pixels for an internal unit

    cairo_matrix_t GetJobPlacement() const; // from the page to where it is cut
    SIZE GetContentSize() const override;

    CVX_VornControlCutPreviewData data;

protected:
    void OnPaint(HDC dc) override;
    void OnSize(int width, int height) override;
    void OnLButtonDown(int x, int y, UINT keys) override;
    void OnLButtonUp(int x, int y, UINT keys) override;
    void OnMouseMove(int x, int y, UINT keys) override;
    void OnCaptureLost() override { pan_ = Pan::Idle; }

private:
    bool IsVertical() const;
    Bounds GetMat() const;
    Bounds GetScene() const; // the mat and the machine
    cairo_matrix_t GetMachinePlacement() const;
    double GetPixelsPerInch() const;
    Point GetMatCorner() const; // in the client area
    void Show(double zoom, Point inches, Point at_pixel);
    void Fit(const Bounds& inches);
    void ZoomAboutMiddle(double zoom);

    void Render();
    void DrawJob();
    void DrawFeedArrows();
    void DrawRulers(HDC dc) const;

    const CutContext cut_;
    std::optional<CVX_VornControlCutPreview_Cutter> machine_;
    double zoom_ = 1;
    bool fits_mat_ = true; // and goes on doing so when the window is sized, until the user zooms or pans

    CVX_GraphicsContext buffer_;
    bool buffer_is_stale_ = true;

    enum class Pan { Idle, Pressed, Panning } pan_ = Pan::Idle;
    POINT last_point_;
};

// The picture of a sheet with four points that the user drags, and a magnifier beside it.
#pragma once

#include "geometry/point.h"
#include "imaging/graphics_context.h"
#include "ui/toolkit/controls/scroll_view.h"

#include <array>
#include <optional>

class CVX_VornControlScanCutPreview : public CVX_ControlScrollViewContent {
public:
    enum class Handles { Corners, Marks };
    enum Corner { TopLeft, TopRight, BottomRight, BottomLeft };
    static constexpr std::array<COLORREF, 4> mark_colors = {RGB(255, 0, 0), RGB(0, 255, 0), RGB(0, 0, 255),
                                                            RGB(255, 0, 255)};

    CVX_VornControlScanCutPreview();
    void AttachParts(const CVX_Dialog& dialog, ItemId vertical_bar_id, ItemId horizontal_bar_id, ItemId magnifier_id);

    // Fitted, with the points a quarter of the way in. False for one that is too large to show.
    bool SetPicture(const CVX_Image& picture, Handles handles);
    void ShowNothing();
    Point GetPoint(Corner corner) const { return points_[corner]; } // in pixels of the picture

    double GetZoom() const { return zoom_; }
    void ZoomIn();
    void ZoomOut();
    void ZoomToFit();
    Point GetOffset() const; // of the picture's corner in the window

    SIZE GetContentSize() const override;
    void Refresh() override;

private:
    // Shows the picture's own pixels around the point that is dragged.
    class CVX_VornControlScanCutZoomPreview : public DrawnControl {
    public:
        explicit CVX_VornControlScanCutZoomPreview(const CVX_VornControlScanCutPreview& preview);
        void Show(std::optional<Point> center);

    private:
        void OnPaint(HDC dc) override;

        const CVX_VornControlScanCutPreview& preview_;
        std::optional<Point> center_;
    };

    struct Grab {
        Corner corner;
        POINT mouse; // where it was when the point was at `reference`
        Point reference;
        Point offset; // of the mouse from the point
        bool is_dragging = false;
    };

    void SetZoom(double zoom);
    Point ToPicture(int x, int y) const { return (Point(x, y) - GetOffset()) / zoom_; }
    void DrawPicture(CVX_GraphicsContext& context, Point offset, double zoom) const;
    void DrawHandles(CVX_GraphicsContext& context, Point offset, double zoom, double reach) const;

    void OnPaint(HDC dc) override;
    void OnSize(int, int) override { ZoomToFit(); }
    void OnLButtonDown(int x, int y, UINT keys) override;
    void OnMouseMove(int x, int y, UINT keys) override;
    void OnLButtonUp(int, int, UINT) override { ReleaseCapture(); }
    void OnCaptureLost() override { grab_.reset(); }

    CVX_ControlScrollView view_;
    CVX_ControlScrollBar vertical_, horizontal_;
    CVX_VornControlScanCutZoomPreview magnifier_{*this};

    CVX_GraphicsContext picture_;
    bool has_picture_ = false;
    Handles handles_ = Handles::Corners;
    std::array<Point, 4> points_{};
    std::optional<Grab> grab_;

    double zoom_ = 1;
    CVX_GraphicsContext zoomed_; // kept, since a photograph is too large to be scaled for each step of a drag
    bool is_drawn_ = false;
};

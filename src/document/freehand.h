// Strokes that are recorded while the mouse button is held, and become ordinary shapes when it is let go.
#pragma once

#include "document/group.h"

#include <span>

class CVX_VornObjectShapeFreehand {
public:
    virtual ~CVX_VornObjectShapeFreehand() = default;
    virtual void AddPoint(double x, double y);                   // in user units
    virtual std::unique_ptr<CVX_VornObjectShape> Finish() const; // none without points

    const std::vector<Point>& Points() const { return points_; } // in internal units

    double smoothing = 20; // see FitFreehandPoints

protected:
    std::vector<Point> points_;
};

enum class BrushShape : int32_t { Circle = 0, Square = 1 };

class CVX_VornObjectShapeFreehandBrush : public CVX_VornObjectShapeFreehand {
public:
    void SetBrush(BrushShape shape, double thickness); // in user units
    void AddPoint(double x, double y) override;
    std::unique_ptr<CVX_VornObjectShape> Finish() const override; // the outline of everything painted
    void DrawStroke(CVX_GraphicsContext& context) const;          // filled, in the context's color
    const Bounds& GetStrokeBounds() const { return bounds_; }

protected:
    void AddStampsToPath(CVX_GraphicsContext& context) const;

private:
    BrushShape shape_ = BrushShape::Circle;
    double diameter_ = 0;
    std::vector<Point> stamps_; // where the brush touched; their centers
    Bounds bounds_;
};

// Rubs out what it touches; inverse, it adds to it.
class CVX_VornObjectShapeFreehandErase : public CVX_VornObjectShapeFreehandBrush {
public:
    void SetEraser(BrushShape shape, double thickness, bool new_inverse);
    void DrawStroke(CVX_GraphicsContext& context) const; // leaves the path to be clipped with or filled

    bool inverse = false;
};

class CVX_VornObjectShapeFreehandLasso {
public:
    void AddPoint(double x, double y);                      // in user units
    std::unique_ptr<CVX_VornObjectShape> BuildPath() const; // closed; none for fewer than two points
    const std::vector<Point>& Points() const { return points_; }

private:
    std::vector<Point> points_;
};

// Strokes that are recorded while the mouse button is held, and become ordinary shapes when it is let go.
#pragma once

#include "document/objects/group.h"

class CVX_VornObjectShapeFreehand {
public:
    virtual ~CVX_VornObjectShapeFreehand() = default;

    virtual void AddPoint(double x, double y);                   // in user units
    virtual std::unique_ptr<CVX_VornObjectShape> Finish() const; // a smooth line; none without points
    const std::vector<Point>& Points() const { return points_; } // in internal units

    double smoothing = 20; // see FitFreehandPoints
    double fineness = 1;   // pixels to a unit, while it is drawn: what a hand can aim at isn't smoothed away

private:
    std::vector<Point> points_;
};

enum class BrushShape : int32_t { Circle = 0, Square = 1 };

// Finishes as the outline of everything that it touched.
class CVX_VornObjectShapeFreehandBrush : public CVX_VornObjectShapeFreehand {
public:
    void SetBrush(BrushShape shape, double thickness); // in user units; before the first point
    void AddPoint(double x, double y) override;
    std::unique_ptr<CVX_VornObjectShape> Finish() const override;

    void DrawStroke(CVX_GraphicsContext& context) const;      // filled in the context's color
    void AddStrokeToPath(CVX_GraphicsContext& context) const; // to be filled or clipped with, by the winding rule

private:
    using Polygons = std::vector<std::vector<Point>>;
    // What the brush touched on a part of the stroke. Two parts of the same length become one, so that there are few.
    struct Region {
        size_t steps = 0;
        Polygons polygons; // outlines one way around, holes the other
    };
    static Region Unite(const Region& a, const Region& b);

    std::vector<Point> stamp_; // the brush around the origin
    std::vector<Region> regions_;
    BrushShape shape_ = BrushShape::Circle;
    double diameter_ = 0;
};

// Finishes as the closed polygon of its points; none for fewer than two.
class CVX_VornObjectShapeFreehandLasso : public CVX_VornObjectShapeFreehand {
public:
    std::unique_ptr<CVX_VornObjectShape> Finish() const override;
};

/*
 * Checks how points collected along a drag become shapes: a smoothed open line, the outline of a
 * brush, and a closed lasso. Points are added one at a time and Finish builds a new shape from
 * them, or returns none if there are too few. Brush outlines are compared pixel by pixel with the
 * stroke as it is drawn on screen, since their nodes may vary.
 */
#include "document/objects/freehand.h"

#include "imaging/graphics_context.h"

#include <gtest/gtest.h>

namespace {

CVX_VornObjectShapeFreehandBrush MakeBrush(BrushShape shape, double thickness, const std::vector<Point>& points)
{
    CVX_VornObjectShapeFreehandBrush brush;
    brush.SetBrush(shape, thickness);
    for (const Point point : points)
        brush.AddPoint(point.x, point.y);
    return brush;
}

std::vector<Point> Ring(double radius, int points)
{
    std::vector<Point> ring;
    // The last point repeats the first, so the stroke closes into a ring. With radius 2 about (3,
    // 3) it runs from 1 to 5 and stays inside the 600 pixels used below.
    for (int i = 0; i <= points; ++i)
        ring.push_back({3 + radius * std::cos(2 * M_PI * i / points), 3 + radius * std::sin(2 * M_PI * i / points)});
    return ring;
}

// Of all pixels, those that only one of the two covers
double DifferentArea(const CVX_VornObjectShapeFreehandBrush& brush, const CVX_VornObjectShape& outline)
{
    CVX_GraphicsContext context;
    context.Create(600, 600, SurfaceKind::Picture);
    brush.DrawStroke(context);
    cairo_t* cairo = context.Cairo();
    for (const auto& subpath : outline.Path().Subpaths()) {
        cairo_move_to(cairo, subpath->FirstPoint()->x, subpath->FirstPoint()->y);
        for (const PathSegment& segment : subpath->Segments()) {
            if (segment.IsCurve())
                cairo_curve_to(cairo, segment.control1->x, segment.control1->y, segment.control2->x,
                               segment.control2->y, segment.end->x, segment.end->y);
            else
                cairo_line_to(cairo, segment.end->x, segment.end->y);
        }
    }
    // XOR clears what the stroke and the outline share, so that what stays opaque belongs to one
    // of them alone.
    cairo_set_operator(cairo, CAIRO_OPERATOR_XOR);
    cairo_fill(cairo);
    double area = 0;
    const uint8_t* pixels = cairo_image_surface_get_data(context.Surface());
    for (int i = 0; i < 600 * 600; ++i)
        area += pixels[4 * i + 3] > 160; // less is the blurred edge of both
    return area;
}

} // namespace

TEST(Strokes, LinesAreSmoothedAndStayOpen)
{
    CVX_VornObjectShapeFreehand line;
    // Without points there is no shape; a single point still makes one.
    EXPECT_FALSE(line.Finish());
    line.AddPoint(1, 1);
    EXPECT_EQ(line.Finish()->CountPoints(false), 1);
    // Finish leaves the points in place, so the line can go on growing and be finished again, as
    // it is below with other smoothing.
    for (int i = 0; i <= 100; ++i)
        line.AddPoint(1 + i / 25.0, 1 + std::sin(i / 15.0));
    const auto shape = line.Finish();
    ASSERT_EQ(shape->Path().Subpaths().size(), 1u);
    EXPECT_FALSE(shape->Path().Subpaths()[0]->closed);
    // The 101 points on a curve shrink to a handful of nodes; without smoothing many more remain.
    EXPECT_LT(shape->CountNodes(false), 8);
    EXPECT_NEAR(shape->GetWidth(), 4, 0.1);
    line.smoothing = 0;
    EXPECT_GT(line.Finish()->CountNodes(false), 20);
}

TEST(Strokes, AFreehandLineStaysNearItsStraightStretches)
{
    CVX_VornObjectShapeFreehand line;
    // Few points far apart, as from a quick drag: the curve through them must neither bulge out
    // past the corners nor cut them off.
    for (const Point corner : {Point{1, 1}, {3, 1}, {3, 3}, {1, 3}, {1, 1.2}})
        line.AddPoint(corner.x, corner.y);
    const auto shape = line.Finish();
    EXPECT_NEAR(shape->GetWidth(), 2, 0.1);
    EXPECT_NEAR(shape->GetHeight(), 2, 0.1);
}

TEST(Strokes, AFreehandLineIsAsFineAsItWasSeen)
{
    constexpr double zoom = 8;
    CVX_VornObjectShapeFreehand large, small;
    // The small line is the large one at an eighth of its size, drawn at eight times the zoom.
    // Tolerances have to shrink with it, or its waves would be smoothed away.
    small.fineness = zoom;
    for (int i = 0; i <= 60; ++i) {
        const Point at = {1 + i / 20.0, 1 + std::sin(i / 5.0) / 3};
        large.AddPoint(at.x, at.y);
        small.AddPoint(at.x / zoom, at.y / zoom);
    }
    const auto expected = large.Finish(), shape = small.Finish();
    EXPECT_EQ(shape->CountNodes(false), expected->CountNodes(false));
    EXPECT_NEAR(shape->GetHeight() * zoom, expected->GetHeight(), 1e-6);
    // The full wave is 2 / 3 high, so this makes sure that the comparison is not between two
    // flattened lines.
    EXPECT_GT(expected->GetHeight(), 0.6);
}

TEST(Strokes, AClickLeavesTheBrushItself)
{
    for (const BrushShape brush : {BrushShape::Circle, BrushShape::Square}) {
        // A click gives the same point twice, a stroke without direction. The brush itself
        // remains, 0.25 * 96 = 24 wide and with four nodes, be it circle or square.
        const auto shape = MakeBrush(brush, 0.25, {{1, 1}, {1, 1}}).Finish();
        ASSERT_EQ(shape->Path().Subpaths().size(), 1u);
        EXPECT_NEAR(shape->GetBounds().Width(), 24, 1e-9);
        EXPECT_NEAR(shape->GetBounds().Center().y, 96, 1e-9);
        EXPECT_EQ(shape->CountNodes(false), 4);
    }
    EXPECT_FALSE(MakeBrush(BrushShape::Circle, 0.25, {}).Finish());
}

TEST(Strokes, TheBrushOutlinesWhatItTouched)
{
    struct Case {
        BrushShape brush;
        double thickness;
        std::vector<Point> points;
        size_t contours;
        // An upper bound, because an outline traced step by step would match the pixels too but be
        // far too heavy to edit.
        int nodes; // at most
    };
    // Neighboring strokes are at most 1 apart, so a brush of 1 covers the space between them and a
    // single contour without holes must result. The rings, in contrast, need two: the outside and
    // the hole.
    const std::vector<Point> zigzag = {{1, 1}, {5, 1}, {1, 1.5}, {5, 2}, {1, 2.5}};
    for (const Case& each :
         {Case{BrushShape::Circle, 0.25, {{1, 1}, {4, 2}}, 1, 12},
          Case{BrushShape::Square, 0.25, {{1, 1}, {4, 2}}, 1, 8}, Case{BrushShape::Circle, 0.5, Ring(2, 90), 2, 60},
          Case{BrushShape::Square, 0.5, Ring(2, 90), 2, 120}, Case{BrushShape::Circle, 1, zigzag, 1, 40}}) {
        const auto brush = MakeBrush(each.brush, each.thickness, each.points);
        const auto shape = brush.Finish();
        EXPECT_EQ(shape->Path().Subpaths().size(), each.contours);
        EXPECT_LE(shape->CountNodes(false), each.nodes);
        // Of 360000 pixels, fewer than 20 may differ.
        EXPECT_LT(DifferentArea(brush, *shape), 20);
        // Filling closes open contours by itself, so the pixels would not show a missing closing
        // edge.
        for (const auto& subpath : shape->Path().Subpaths())
            EXPECT_TRUE(subpath->closed);
    }
}

TEST(Strokes, TheLassoCloses)
{
    CVX_VornObjectShapeFreehandLasso lasso;
    lasso.AddPoint(1, 1);
    // One point encloses nothing.
    EXPECT_FALSE(lasso.Finish());
    lasso.AddPoint(2, 1);
    lasso.AddPoint(2, 2);
    const auto loop = lasso.Finish();
    ASSERT_EQ(loop->Path().Subpaths().size(), 1u);
    EXPECT_TRUE(loop->Path().Subpaths()[0]->closed);
    // The corners are at 96 and 192. The point lies just inside the edge that only closing adds,
    // from (192, 192) back to (96, 96), and below the top.
    EXPECT_TRUE(loop->Path().HitTestPoint({180, 110}));
}

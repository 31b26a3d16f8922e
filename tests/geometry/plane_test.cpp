/*
 * Checks the plane geometry that the contours build on: matrices, segment crossings and distances,
 * a line fit and the classes of polygons. Most cases sit on a border, such as touching ends, zero
 * lengths or corners in one line.
 */
#include "geometry/matrix.h"
#include "geometry/plane.h"

#include <gtest/gtest.h>

TEST(Matrix, LatestOperationAppliesLast)
{
    CVX_Matrix3x3 matrix;
    matrix.Scale(2, 2);
    // (1, 1) is scaled to (2, 2) and then moved to (7, 9). In the other order it would be (12,
    // 16).
    matrix.Translate(5, 7);
    EXPECT_EQ(matrix.Map({1, 1}), (Point{7, 9}));
    EXPECT_EQ(InverseOf(matrix).value().Map({7, 9}), (Point{1, 1}));

    CVX_Matrix3x3 quarter_turn;
    quarter_turn.Rotate(90);
    EXPECT_NEAR(Distance(quarter_turn.Map({1, 0}), {0, -1}), 0, 1e-15);

    // The determinant is only 2^-24, yet this is a valid scale and must not be taken for singular.
    // Powers of two allow an exact comparison.
    EXPECT_EQ(InverseOf({1.0 / 4096, 0, 0, 0, 1.0 / 4096}).value().Map({1, 2}), (Point{4096, 8192}));
    // The second row is twice the first, so the determinant is 1 * 4 - 2 * 2 = 0 and there is no
    // inverse.
    EXPECT_FALSE(InverseOf({1, 2, 0, 2, 4}));
}

TEST(Matrix, TurnsInSpace)
{
    CVX_Matrix4x4 matrix;
    RotateMatrix4x4(matrix, 0, 0, 0);
    EXPECT_EQ(matrix, CVX_Matrix4x4());
    // About x, then y: the y axis goes to z, then to x.
    RotateMatrix4x4(matrix, 90, 90, 0);
    // The rows hold the images of the axes: y ends on x, and x on -z.
    EXPECT_NEAR(matrix.rows[1][0], 1, 1e-15);
    EXPECT_NEAR(matrix.rows[0][2], -1, 1e-15);
}

TEST(Plane, Segments)
{
    Point crossing;
    // Segments that only share an end point count as crossing.
    EXPECT_EQ(IntersectSegments({0, 0}, {10, 10}, {10, 10}, {20, 0}, &crossing), SegmentCrossing::Crossing);
    EXPECT_EQ(crossing, (Point{10, 10}));
    EXPECT_EQ(IntersectSegments({0, 0}, {10, 0}, {5, 1}, {5, 9}), SegmentCrossing::None);
    EXPECT_EQ(IntersectSegments({0, 0}, {10, 0}, {0, 1}, {10, 1}), SegmentCrossing::Parallel);
    EXPECT_EQ(IntersectSegments({0, 0}, {10, 0}, {5, 0}, {20, 0}), SegmentCrossing::Collinear);

    Point nearest = {1, 2};
    // The foot on the endless line would be (13, 0), at a distance of 4. It is held to the end at
    // (10, 0), which makes it 5.
    EXPECT_EQ(DistancePointToSegment({13, 4}, {0, 0}, {10, 0}, &nearest), 5);
    EXPECT_EQ(nearest, (Point{10, 0}));
    // A segment without length is treated as a point, with no division by zero.
    EXPECT_EQ(DistancePointToSegment({3, 4}, {0, 0}, {0, 0}), 5);
}

TEST(Plane, Regression)
{
    // The result holds the fitted values at the given x, not slope and offset. If all x are equal
    // there is no slope, and the values come back unchanged.
    EXPECT_EQ(FitLinearRegression(std::vector{0.0, 1.0, 2.0}, std::vector{1.0, 3.0, 5.0}),
              (std::vector{1.0, 3.0, 5.0}));
    EXPECT_EQ(FitLinearRegression(std::vector{0.0, 1.0, 2.0}, std::vector{0.0, 3.0, 0.0}),
              (std::vector{1.0, 1.0, 1.0}));
    EXPECT_EQ(FitLinearRegression(std::vector{4.0, 4.0}, std::vector{1.0, 3.0}), (std::vector{1.0, 3.0}));
}

TEST(Plane, PolygonClasses)
{
    using Points = std::vector<Point>;
    // The sign follows the cross product of successive edges: (1, 0) and (0, 1) give +1. Points in
    // one line are still convex if they go out and back once. Going back and forth more often
    // makes them NotConvexDegenerate. A repeated closing point changes nothing.
    const std::pair<Points, PolygonClass> cases[] = {
        {{}, PolygonClass::Empty},
        {{{0, 0}, {1, 0}}, PolygonClass::ConvexDegenerate},
        {{{0, 0}, {0, 0}, {0, 0}}, PolygonClass::ConvexDegenerate},
        {{{0, 0}, {1, 1}, {2, 2}}, PolygonClass::ConvexDegenerate},
        {{{0, 0}, {1, 0}, {1, 1}, {0, 1}}, PolygonClass::ConvexPositive},
        {{{0, 0}, {0, 1}, {1, 1}, {1, 0}, {0, 0}}, PolygonClass::ConvexNegative},
        {{{0, 0}, {1, 1}, {1, 0}, {0, 1}}, PolygonClass::NotConvex},
        {{{0, 0}, {4, 0}, {1, 1}, {0, 4}}, PolygonClass::NotConvex},
        // All turns to one side, but twice around
        {{{0, 5}, {3, -4}, {-5, 2}, {5, 2}, {-3, -4}}, PolygonClass::NotConvex},
        {{{0, 0}, {3, 0}, {1, 0}, {2, 0}}, PolygonClass::NotConvexDegenerate},
    };
    for (const auto& [points, expected] : cases)
        EXPECT_EQ(ClassifyPolygon(points), expected) << "polygon " << &points - &cases[0].first;
}

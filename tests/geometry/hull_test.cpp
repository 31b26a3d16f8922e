/*
 * Checks three ways to reduce a set of points: the convex hull, an outline that also follows bays,
 * and a polyline with fewer points. The outlines of clouds with an area are closed by repeating
 * their first point, so a square has five. The outline tests use area and containment, because the
 * exact course through a bay is left open.
 */
#include "geometry/hull.h"
#include "geometry/plane.h"

#include <gtest/gtest.h>

using Points = std::vector<Point>;

TEST(Hull, ConvexCornersOnly)
{
    EXPECT_TRUE(ComputeConvexHull(Points{{0, 0}, {9, 9}}).empty());
    // Coordinates are cut to whole numbers, so 10.9 becomes 10. (5, 5) inside and (5, 0) on a side
    // are no corners and drop out.
    EXPECT_EQ(ComputeConvexHull(Points{{10, 10}, {0, 10}, {5, 5}, {0, 0}, {5, 0}, {10.9, 0}}),
              (Points{{0, 0}, {10, 0}, {10, 10}, {0, 10}, {0, 0}}));
    // Cut towards zero: -3.9 becomes -3, not -4.
    EXPECT_EQ(ComputeConvexHull(Points{{3.9, 0}, {-3.9, 0}, {0, 2}})[0], (Point{-3, 0}));
    // Differences that no 32 bits hold when they are multiplied
    EXPECT_EQ(ComputeConvexHull(Points{{0, 0}, {100000, 0}, {100000, 100000}, {0, 100000}, {50000, 50000}}).size(), 5u);
}

TEST(Hull, OutlineFollowsABay)
{
    // A square cloud without its right middle
    Points cloud;
    for (int x = 0; x <= 200; x += 10) {
        for (int y = 0; y <= 200; y += 10) {
            // Leaves out x from 70 and y from 70 to 130, so the bay between the remaining points
            // measures 140 by 80.
            if (x <= 60 || y <= 60 || y >= 140)
                cloud.push_back({x + 0.25, y + 0.25});
        }
    }
    const auto area = [](const Points& outline) {
        double twice = 0;
        for (size_t i = 1; i < outline.size(); ++i)
            twice += Cross(outline[i - 1], outline[i]);
        return std::abs(twice) / 2;
    };
    // A length of 1000 exceeds any gap in the cloud, so the outline stays convex.
    const Points convex = ComputeHullOutline(cloud, 1000);
    EXPECT_EQ(convex.size(), 5u);
    EXPECT_EQ(area(convex), 200 * 200);

    const Points outline = ComputeHullOutline(cloud, 20);
    EXPECT_EQ(outline.front(), outline.back());
    EXPECT_NEAR(area(outline), 200 * 200 - 140 * 80, 2500);
    for (const Point point : cloud) {
        bool inside = false;
        for (size_t i = 1; i < outline.size(); ++i) {
            inside ^= CrossesEdge(point, outline[i - 1], outline[i]);
            // Counting crossings is unreliable for a point on the outline itself, so such points
            // are accepted by their distance.
            if (DistancePointToSegment(point, outline[i - 1], outline[i]) < 1e-9) {
                inside = true;
                break;
            }
        }
        EXPECT_TRUE(inside) << point.x << ", " << point.y;
    }
}

TEST(Hull, OutlineOfHardClouds)
{
    EXPECT_TRUE(ComputeHullOutline({}, 20).empty());
    EXPECT_EQ(ComputeHullOutline({{1, 1}, {1, 1}}, 20), (Points{{1, 1}}));
    Points row;
    // All in one row, a cloud without area.
    for (int i = 0; i < 50; ++i)
        row.push_back({i / 4.0, 3});
    EXPECT_GE(ComputeHullOutline(row, 1).size(), 3u);
    Points dense;
    // 50 by 40 points, 0.2 apart, far closer than the length of 1.
    for (int i = 0; i < 2000; ++i)
        dense.push_back({i % 50 / 5.0, i / 50 / 5.0});
    EXPECT_GE(ComputeHullOutline(dense, 1).size(), 5u);
}

TEST(Hull, SimplifiedLines)
{
    // The tolerance is 1, so an offset of 0.4 goes and one of 4 stays. For strokes that come back
    // the distance must be taken to the segment, not to the endless line: (0, 100) lies on the
    // line through (0, 0) and (0, 50), but 50 beyond the segment.
    const std::pair<Points, Points> cases[] = {
        {{{0, 0}, {5, 0.4}, {10, 0}}, {{0, 0}, {10, 0}}},
        {{{0, 0}, {5, 4}, {10, 0}}, {{0, 0}, {5, 4}, {10, 0}}},
        {{{0, 0}, {0, 5}, {0.5, 10}, {0, 20}}, {{0, 0}, {0, 20}}},
        // Strokes that come back, to their start or to the middle
        {{{0, 0}, {0, 50}, {0, 100}, {0, 50}, {0, 0}}, {{0, 0}, {0, 100}, {0, 0}}},
        {{{0, 0}, {0, 100}, {0, 50}}, {{0, 0}, {0, 100}, {0, 50}}},
    };
    for (const auto& [points, expected] : cases)
        EXPECT_EQ(SimplifyPolyline(points, 1), expected);
}

/*
 * Checks the three jobs of a Shape: keeping a graph of points and directed edges consistent,
 * resolving crossings into clean outlines under a fill rule, and offsetting such outlines with
 * different joins. Raw contours go through ResolveCrossings first; OffsetOf accepts only its
 * result, and what OffsetOf returns goes through ResolveCrossings again before it is compared.
 * Small cases are compared as text. Random ones are compared by winding numbers at sample points,
 * computed here independently of the code under test.
 */
#include "geometry/engine/shape.h"

#include "geometry/engine/path.h"

#include <gtest/gtest.h>
#include <random>
#include <sstream>

namespace engine {

namespace {

using Contour = std::vector<Point>;

// Edges refer to points by index, so each contour starts at the current number of points. For a
// second square first is 4, and the modulo closes it with the edge from 7 to 4.
Shape FromContours(const std::vector<Contour>& contours)
{
    Shape shape;
    for (const Contour& contour : contours) {
        const int first = static_cast<int>(shape.points.size()), count = static_cast<int>(contour.size());
        for (const Point point : contour)
            shape.AddPoint(point);
        for (int i = 0; i < count; ++i)
            shape.AddEdge(first + i, first + (i + 1) % count);
    }
    return shape;
}

// Its contours, each point as x,y
std::string Describe(const Shape& shape)
{
    Path path;
    shape.ToPath(path);
    std::ostringstream text;
    for (const PathDescr& command : path.commands) {
        if (command.kind == PathDescr::Close)
            text << "z ";
        else
            text << command.point.x << "," << command.point.y << " ";
    }
    return text.str();
}

Shape Clean(const Shape& source, FillRule rule)
{
    Shape result;
    EXPECT_EQ(result.ResolveCrossings(source, rule), Done);
    EXPECT_EQ(result.kind, Shape::Polygon);
    return result;
}

// With y pointing down the corners run counter-clockwise, the direction WindingAt counts as +1 and
// FillRule::Positive keeps.
Contour Square(double left, double top, double size, bool clockwise = false)
{
    Contour corners = {{left, top}, {left, top + size}, {left + size, top + size}, {left + size, top}};
    if (clockwise)
        std::reverse(corners.begin(), corners.end());
    return corners;
}

// The shoelace sum is subtracted so that counter-clockwise contours have a positive area; a square
// of side 10 gives 100.
double Area(const Shape& shape)
{
    double area = 0;
    for (const ShapeEdge& edge : shape.edges)
        area -= Cross(shape.points[edge.start], shape.points[edge.end]) / 2;
    return area;
}

// Counts the edges to the left of the point, +1 for those running down and -1 for those running
// up. Comparing with <= on both ends counts a corner at the very height of the point once, and it
// leaves out level edges, which would divide by zero.
int WindingAt(const Shape& shape, Point point)
{
    int winding = 0;
    for (const ShapeEdge& edge : shape.edges) {
        const Point a = shape.points[edge.start], b = shape.points[edge.end];
        if ((a.y <= point.y) != (b.y <= point.y) && a.x + (point.y - a.y) * (b.x - a.x) / (b.y - a.y) < point.x)
            winding += a.y < b.y ? 1 : -1;
    }
    return winding;
}

// Clamping t keeps the nearest spot between the ends of the edge. An edge without length counts as
// its start, and a shape without edges is infinitely far away.
double DistanceToOutline(const Shape& shape, Point point)
{
    double nearest = INFINITY;
    for (const ShapeEdge& edge : shape.edges) {
        const Point start = shape.points[edge.start], way = shape.points[edge.end] - start;
        const double squared = Dot(way, way);
        const double t = squared > 0 ? std::clamp(Dot(point - start, way) / squared, 0.0, 1.0) : 0;
        nearest = std::min(nearest, Distance(point, start + t * way));
    }
    return nearest;
}

} // namespace

TEST(EngineShape, KeepsItsGraphInOrder)
{
    Shape shape = FromContours({{{0, 0}, {5, 0}, {0, 5}, {-5, 0}, {0, -5}}});
    // An edge from a point to itself and one from an index that does not exist are both refused
    // with -1.
    EXPECT_EQ(shape.AddEdge(3, 3), -1);
    EXPECT_EQ(shape.AddEdge(-1, 2), -1);
    for (const int to : {1, 2, 3, 4})
        shape.AddEdge(0, to);
    shape.RemoveEdge(0); // the last edge takes its place
    // Edge 0 is now the former last one, from 0 to 4. Reversed it enters point 0, which then has
    // two edges in (both from 4) and three out (to 1, 2 and 3).
    shape.ReverseEdge(0);
    EXPECT_EQ(shape.edges[0].start, 4);
    EXPECT_EQ(shape.points[0].inDegree, 2);
    EXPECT_EQ(shape.points[0].outDegree, 3);
    EXPECT_FALSE(shape.IsBalanced());

    shape.SortEdgesAroundPoints();
    std::vector<int> around; // clockwise from the top
    int edge = shape.points[0].firstEdge;
    do {
        around.push_back(shape.edges[edge].OtherEnd(0));
        // The two ways around a point must undo each other at each edge of the ring.
        EXPECT_EQ(shape.PreviousAround(0, shape.NextAround(0, edge)), edge);
        edge = shape.NextAround(0, edge);
    } while (edge != shape.points[0].firstEdge);
    EXPECT_EQ(around, (std::vector<int>{4, 4, 1, 2, 3}));
    EXPECT_EQ(CompareEdgeDirections({1, 1}, {2, 2}, false, true), 1); // the incoming one first
}

TEST(EngineShape, SnapsToTheGrid)
{
    // The grid has 32 steps to the unit. 0.04 is 1.28 steps and becomes 1, whereas -0.04 becomes 0
    // and -0.1, which is -3.2 steps, becomes -2: negative values end one step nearer to zero than
    // the closest grid line.
    EXPECT_EQ(SnapToGrid(0.04), 0.03125);
    EXPECT_EQ(SnapToGrid(0.015), 0);
    EXPECT_EQ(SnapToGrid(-0.04), 0);
    EXPECT_EQ(SnapToGrid(-0.1), -0.0625);
}

TEST(EngineShape, ResolvesCrossings)
{
    const FillRule evenOdd = FillRule::EvenOdd, positive = FillRule::Positive;
    // EvenOdd ignores the direction of the input, and the square comes out counter-clockwise
    // either way. Positive wants a winding above 0, so clockwise contours vanish and a square
    // inside another, with winding 2, merges into it. In the case of the close side, the side has
    // y = 10.0234 at x = 5, only 0.0078 from the point at 10.03125 and so well within one step of
    // 0.03125; it is led through that point.
    const struct {
        std::vector<Contour> contours;
        FillRule rule;
        const char* expected;
    } cases[] = {
        {{Square(0, 0, 10)}, evenOdd, "0,10 10,10 10,0 0,0 z "},
        {{Square(0, 0, 10, true)}, evenOdd, "0,10 10,10 10,0 0,0 z "},
        {{Square(0, 0, 10, true)}, positive, ""},
        // A figure of eight: both loops, or only the one that runs counter-clockwise
        {{{{0, 0}, {10, 10}, {10, 0}, {0, 10}}}, evenOdd, "0,10 5,5 0,0 z 5,5 10,10 10,0 5,5 z "},
        {{{{0, 0}, {10, 10}, {10, 0}, {0, 10}}}, positive, "5,5 10,10 10,0 z "},
        // One in the other: a hole, or one region
        {{Square(0, 0, 30), Square(10, 10, 10)}, evenOdd, "0,30 30,30 30,0 0,0 z 20,10 20,20 10,20 10,10 z "},
        {{Square(0, 0, 30), Square(10, 10, 10)}, positive, "0,30 30,30 30,0 0,0 z "},
        {{Square(0, 0, 30, true), Square(10, 10, 10, true)}, positive, ""},
        // The same twice
        {{Square(0, 0, 10), Square(0, 0, 10)}, evenOdd, ""},
        {{Square(0, 0, 10), Square(0, 0, 10)}, positive, "0,10 10,10 10,0 0,0 z "},
        // There and back
        {{{{0, 0}, {10, 10}}}, evenOdd, ""},
        // A side that passes a point of another contour closely goes through it.
        {{{{0, 0}, {0, 10}, {20, 10.09375}, {20, 0}}, {{5, 10.03125}, {7, 14}, {3, 14}}},
         evenOdd,
         "0,10 5,10.0312 20,10.0938 20,0 0,0 z 5,10.0312 3,14 7,14 5,10.0312 z "},
        // Negative values move towards zero.
        {{{{-0.0625, 0}, {-0.0625, 10}, {10, 10}}}, evenOdd, "0,10 10,10 0,0 z "},
        {{}, evenOdd, ""},
    };
    for (const auto& test : cases)
        EXPECT_EQ(Describe(Clean(FromContours(test.contours), test.rule)), test.expected);
}

TEST(EngineShape, RefusesWhatItCannotClean)
{
    Shape open = FromContours({Square(0, 0, 10)});
    // One edge less leaves one point without a way out and another without a way in.
    open.RemoveEdge(0);
    // Filled beforehand, to show that a refusal empties the result rather than leaving the old
    // contents.
    Shape result = FromContours({Square(0, 0, 10)});
    EXPECT_EQ(result.ResolveCrossings(open, FillRule::EvenOdd), UnusableInput);
    EXPECT_TRUE(result.points.empty());
    // The limit is 2^26 = 67108864, itself refused with either sign; one less is accepted below.
    for (const double value : {67108864.0, -67108864.0, 1e300, double(INFINITY), double(NAN)})
        EXPECT_EQ(result.ResolveCrossings(FromContours({{{0, 0}, {9, 9}, {value, 5}}}), FillRule::EvenOdd),
                  UnusableInput);
    EXPECT_EQ(result.ResolveCrossings(FromContours({{{0, 0}, {9, 9}, {67108863, 5}}}), FillRule::EvenOdd), Done);
    EXPECT_GT(Area(result), 0);
}

// Coarse coordinates put many points on edges, dense ones many crossings into one step of the grid.
TEST(EngineShape, KeepsTheRegionsOfRandomContours)
{
    std::mt19937 random_numbers(4);
    const auto between = [&](double low, double high) {
        return std::uniform_real_distribution<double>(low, high)(random_numbers);
    };
    int compared = 0;
    for (int round = 0; round < 600; ++round) {
        // Odd rounds lie wholly on the positive side, even ones straddle zero, where snapping
        // treats the two signs differently.
        const double size = std::array{100, 8, 2}[round % 3], origin = round % 2 ? 1 : -size / 2;
        // Size 8 with whole numbers leaves 8 values per axis, so points often coincide. Size 2 on
        // the grid itself leaves 64.
        const double snap = std::array{0.0, 1.0, 1 / 32.0}[round % 3];
        std::vector<Contour> contours(1 + round % 4);
        for (Contour& contour : contours) {
            for (int i = 0; i < 3 + round % 20; ++i) {
                Point point{between(0, size), between(0, size)};
                if (snap > 0)
                    point = {std::floor(point.x / snap) * snap, std::floor(point.y / snap) * snap};
                contour.push_back(point + Point{origin, origin});
            }
        }
        const Shape source = FromContours(contours);
        for (const FillRule rule : {FillRule::EvenOdd, FillRule::Positive}) {
            const Shape clean = Clean(source, rule);
            ASSERT_TRUE(clean.IsBalanced()) << round;
            for (int i = 0; i < 20; ++i) {
                const Point point{origin + between(0, size), origin + between(0, size)};
                // Snapping may shift an outline by a few steps, so close to it inside and outside
                // can change. 0.15 is just under five steps.
                if (DistanceToOutline(source, point) < 0.15)
                    continue;
                const int winding = WindingAt(source, point);
                // Compared with 0 and not with 1, because the remainder of a negative winding is
                // -1.
                const bool inside = rule == FillRule::EvenOdd ? winding % 2 != 0 : winding > 0;
                // A clean shape winds exactly once around its inside, so the winding itself has to
                // equal 0 or 1.
                ASSERT_EQ(WindingAt(clean, point), inside) << round << ": " << point.x << "," << point.y;
                ++compared;
            }
        }
    }
    // Of 600 * 2 * 20 = 24000 sample points enough must remain after the skipping for the test to
    // mean something.
    EXPECT_GT(compared, 10000);
}

TEST(EngineShape, OffsetsCorners)
{
    const Shape square = Clean(FromContours({Square(0, 0, 100)}), FillRule::EvenOdd);
    // A positive distance grows the square. Bevel makes two points of each corner, Miter adds the
    // tip between them, which gives 8 and 12 points. Corners that shrink need no join, so Bevel
    // and Round agree at -10. At -60 the sides would have length 100 - 120, and nothing is left.
    const struct {
        double distance;
        JoinKind join;
        const char* expected;
    } cases[] = {
        {10, JoinKind::Bevel, "-10,0 -10,100 0,110 100,110 110,100 110,0 100,-10 0,-10 z "},
        {10, JoinKind::Miter,
         "-10,0 -10,100 -10,110 0,110 100,110 110,110 110,100 110,0 110,-10 100,-10 0,-10 -10,-10 z "},
        {-10, JoinKind::Bevel, "10,90 90,90 90,10 10,10 z "},
        {-10, JoinKind::Round, "10,90 90,90 90,10 10,10 z "},
        {-60, JoinKind::Miter, ""},
        {0, JoinKind::Miter, "0,100 100,100 100,0 0,0 z "},
    };
    for (const auto& test : cases) {
        Shape grown;
        ASSERT_EQ(grown.OffsetOf(square, test.distance, test.join, 160), Done);
        // Moved, since negative coordinates are snapped off by a step or two
        for (ShapePoint& point : grown.points)
            point += {1000, 1000};
        // Source and result are the same object here, so ResolveCrossings must also work in place.
        Shape& clean = grown;
        EXPECT_EQ(clean.ResolveCrossings(grown, FillRule::Positive), Done);
        for (ShapePoint& point : clean.points)
            point -= {1000, 1000};
        EXPECT_EQ(Describe(clean), test.expected);
    }
}

TEST(EngineShape, JoinsMitersAndArcs)
{
    // A square, and a spike of ten degrees that points to the right
    const Shape square = Clean(FromContours({Square(900, 900, 100)}), FillRule::EvenOdd);
    // Half of the ten degrees on each side of the axis: tan 5° * 100 is about 8.75.
    const double rise = 100 * std::tan(5 * M_PI / 180);
    const Shape spike =
        Clean(FromContours({{{1000, 1000}, {900, 1000 - rise}, {900, 1000 + rise}}}), FillRule::EvenOdd);
    // Three points within an arc make four edges, so the rounded square has 4 + 4 * 4 = 20. At
    // distance 1 the miter tip of the spike lies 1 / sin 5° = 11.47 beyond its point, below the
    // limit of 160 but above 5. A bevel reaches only sin 5°, about 0.09, beyond it.
    const struct {
        const Shape& shape;
        double distance;
        JoinKind join;
        double miterLimit, rightmost;
        size_t edges;
    } cases[] = {
        {square, 10, JoinKind::Round, 160, 1010, 20}, // three points within each arc
        {square, 0.4, JoinKind::Round, 160, 1000.4, 8}, {spike, 1, JoinKind::Miter, 160, 1011.47, 9},
        {spike, 1, JoinKind::Miter, 5, 1003.22, 9}, // cut off, the ends crosswise
        {spike, 1, JoinKind::Bevel, 5, 1000.09, 6},
    };
    for (const auto& test : cases) {
        Shape grown, clean;
        ASSERT_EQ(grown.OffsetOf(test.shape, test.distance, test.join, test.miterLimit), Done);
        EXPECT_EQ(clean.ResolveCrossings(grown, FillRule::Positive), Done);
        double rightmost = 0;
        // Points that no edge uses have a negative firstEdge and must not count towards the
        // extent.
        for (const ShapePoint& point : clean.points)
            rightmost = std::max(rightmost, point.firstEdge < 0 ? 0 : point.x);
        EXPECT_NEAR(rightmost, test.rightmost, 0.05);
        EXPECT_EQ(clean.edges.size(), test.edges);
    }
    Shape grown;
    // This square is sound and balanced, but it has not been through ResolveCrossings, and that
    // alone makes OffsetOf refuse it.
    EXPECT_EQ(grown.OffsetOf(FromContours({Square(0, 0, 9)}), 1, JoinKind::Bevel, 160), UnusableInput);
    EXPECT_TRUE(grown.points.empty());
}

} // namespace engine

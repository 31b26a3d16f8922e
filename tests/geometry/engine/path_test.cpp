/*
 * Builds paths from moves, lines, curves and closes, and checks what becomes of them: the commands
 * as stored, the polyline they flatten to, the edges made from it and the curves fitted back to
 * it. Flattening has to come first, because both ToShapeEdges and the fitting work on the
 * polyline. Paths and polylines are written out as text, so that one string in a table covers
 * order, kind and coordinates at once.
 */
#include "geometry/engine/path.h"

#include "geometry/engine/shape.h"

#include <gtest/gtest.h>
#include <sstream>

namespace engine {

namespace {

// A curve is written as its end point, start tangent and end tangent, with a trailing blank that
// shows up in the expected strings.
std::string Describe(const Path& path)
{
    std::ostringstream text;
    for (const PathDescr& command : path.commands) {
        if (command.kind == PathDescr::MoveTo || command.kind == PathDescr::LineTo)
            text << (command.kind == PathDescr::MoveTo ? "  m " : "  l ") << command.point.x << " " << command.point.y;
        if (command.kind == PathDescr::CubicTo)
            text << "  c " << command.point.x << " " << command.point.y << " " << command.startTangent.x << " "
                 << command.startTangent.y << " " << command.endTangent.x << " " << command.endTangent.y << " ";
        if (command.kind == PathDescr::Close)
            text << "  z";
    }
    return text.str();
}

std::string DescribePolyline(const Path& path)
{
    std::ostringstream text;
    for (const PolylinePoint& point : path.polyline)
        text << (point.startsSubpath ? "m" : "") << point.point.x << "," << point.point.y << " ";
    return text.str();
}

// The first AddLineTo finds no open subpath and so becomes a move; no AddMoveTo is needed.
Path Polyline(const std::vector<Point>& points)
{
    Path path;
    for (const Point point : points)
        path.AddLineTo(point);
    return path;
}

} // namespace

TEST(EnginePath, DrawsOnlyInAnOpenSubpath)
{
    Path path;
    // The calls return the index of the new command, or -1 if there was nothing to close.
    EXPECT_EQ(path.AddClose(), -1);
    EXPECT_EQ(path.AddLineTo({1, 2}), 0);
    EXPECT_EQ(path.AddCubicTo({3, 4}, {5, 6}, {7, 8}), 1);
    EXPECT_EQ(path.AddClose(), 2);
    EXPECT_EQ(path.AddClose(), -1);
    // After a close no subpath is open, so this curve turns into a move to its end point and its
    // tangents are dropped.
    EXPECT_EQ(path.AddCubicTo({9, 9}, {1, 1}, {1, 1}), 3);
    EXPECT_EQ(path.AddMoveTo({0, 0}), 4);
    EXPECT_EQ(Describe(path), "  m 1 2  c 3 4 5 6 7 8   z  m 9 9  m 0 0");
}

TEST(EnginePath, FlattensEvenly)
{
    // The steps start anew at 0 and the rest goes into a shorter last one: 10 in steps of 3 ends
    // with 9 to 10. An end that falls on a step appears once, and so does a repeated point. A step
    // of 0 or an infinite length leaves just the ends.
    const struct {
        std::vector<Point> points;
        double step;
        const char* expected;
    } cases[] = {
        {{{0, 0}, {10, 0}}, 3, "m0,0 3,0 6,0 9,0 10,0 "}, {{{0, 0}, {10, 0}}, 5, "m0,0 5,0 10,0 "},
        {{{0, 0}, {2, 0}, {2, 0}}, 5, "m0,0 2,0 "},       {{{0, 0}, {10, 0}}, 0, "m0,0 10,0 "},
        {{{0, 0}, {INFINITY, 0}}, 1, "m0,0 inf,0 "},
    };
    for (const auto& test : cases) {
        Path path = Polyline(test.points);
        path.FlattenEvenly(test.step);
        EXPECT_EQ(DescribePolyline(path), test.expected);
    }
    Path path;
    path.AddMoveTo({0, 0});
    path.AddCubicTo({16, 0}, {}, {}); // flat, but longer than four steps
    path.Flatten(1);
    EXPECT_EQ(path.polyline.size(), 2U);
    // The polyline is replaced, not extended. 16 is more than four steps of 2, so the curve is
    // halved once; the halves of 8 are not and stay whole.
    path.FlattenEvenly(2);
    EXPECT_EQ(DescribePolyline(path), "m0,0 8,0 16,0 ");
}

TEST(EnginePath, EverySubpathBecomesAClosedContour)
{
    // The edge back to the start is added only where it is needed: three points give 3 edges,
    // while a contour that already returns to its start keeps its 4. Points a millionth apart
    // count as one, and a contour of equal points leaves no edge.
    const struct {
        std::vector<Point> points;
        bool close;
        size_t edges;
    } cases[] = {
        {{{0, 0}, {0, 9}, {9, 9}, {9, 0}, {0, 0}}, false, 4},
        {{{0, 0}, {0, 9}, {9, 9}, {9, 0}}, true, 4},
        {{{0, 0}, {0, 9}, {9, 9}}, false, 3},
        {{{0, 0}, {0, 9}, {0, 9.000001}, {9, 9}}, true, 3},
        {{{5, 5}, {5, 5}}, true, 0},
        {{}, false, 0},
    };
    for (const auto& test : cases) {
        Path path = Polyline(test.points);
        if (test.close)
            path.AddClose();
        path.AddMoveTo({50, 50}); // leaves an empty subpath
        path.Flatten(1);
        Shape shape;
        path.ToShapeEdges(shape);
        EXPECT_EQ(shape.edges.size(), test.edges);
        EXPECT_TRUE(shape.IsBalanced());
    }
}

TEST(EnginePath, FitsCurves)
{
    // Two points stay a line. With three, the tangents are the steps to and from the middle point,
    // (5, 5) and (5, -5).
    const struct {
        std::vector<Point> points;
        const char* expected;
    } cases[] = {
        {{{0, 0}, {10, 0}}, "  m 0 0  l 10 0"},
        {{{0, 0}, {5, 5}, {10, 0}}, "  m 0 0  c 10 0 5 5 5 -5 "},
        {{{0, 0}, {1, 0}, {2, 0}, {3, 0}, {4, 0}}, "  m 0 0  c 4 0 4 0 4 0 "}, // evenly spaced: one curve, no line
    };
    for (const auto& test : cases) {
        Path path = Polyline(test.points);
        path.Flatten(1);
        path.FitCurvesToPolyline(0.5);
        EXPECT_EQ(Describe(path), test.expected);
    }
}

TEST(EnginePath, FittedCurvesStayNearTheirPoints)
{
    Path path;
    // The last of the 401 points falls on the first again, up to rounding.
    for (int i = 0; i <= 400; ++i)
        path.AddLineTo({200 * std::cos(i * M_PI / 200), 200 * std::sin(i * M_PI / 200)});
    path.FlattenEvenly(1);
    path.FitCurvesToPolyline(1);
    EXPECT_LE(path.commands.size(), 12U);
    // AddClose was not called; the fitting closes the path because its ends meet.
    EXPECT_EQ(path.commands.back().kind, PathDescr::Close);
    // Flattened finely again, so that the curves themselves are measured and not just their ends.
    path.Flatten(0.01);
    for (const PolylinePoint& point : path.polyline)
        EXPECT_NEAR(Length(point.point), 200, 0.5);
}

} // namespace engine

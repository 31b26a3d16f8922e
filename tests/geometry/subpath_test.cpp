/*
 * Checks a single contour: how it stores its points, closes, transforms, copies and flattens
 * itself, answers geometric questions and is sent to a machine or a display. A contour owns its
 * points and links them to itself, and callers may hold pointers to them through edits. Each point
 * has an origin and a position; transformations work out the position from the origin, so they
 * don't add up unless they are baked. Bounds may be loose while a contour is built and are exact
 * after RecomputeBounds.
 */
#include "geometry/contour_probe.h"
#include "geometry/path_list.h"

#include <gtest/gtest.h>

namespace {

using Points = std::vector<Point>;

// Returns values and not pointers, so that a state can be kept and compared after the contour has
// changed.
Points Positions(const CVX_VornSubpath& contour)
{
    Points positions;
    for (const CVX_VornPathPoint* point : contour.Points())
        positions.push_back(point->Position());
    return positions;
}

// Needs at least one point, since it begins with front(). It doesn't close the contour, even if
// the last point repeats the first.
void Polyline(CVX_VornSubpath& contour, const Points& points)
{
    contour.MoveTo(points.front());
    for (size_t i = 1; i < points.size(); ++i)
        contour.LineTo(points[i]);
}

// Every point knows its place and its contour.
void ExpectLinked(const CVX_VornSubpath& contour)
{
    const auto& points = contour.Points();
    for (size_t i = 0; i < points.size(); ++i) {
        EXPECT_EQ(points[i]->subpath, &contour);
        EXPECT_EQ(points[i]->Prev(), i > 0 ? points[i - 1] : nullptr);
        EXPECT_EQ(points[i]->Next(), i + 1 < points.size() ? points[i + 1] : nullptr);
    }
}

// Writes down what a machine would get.
class CommandLog : public ContourCommandBuilder {
public:
    void BeginBlackout() override { text += "[b "; }
    void EndBlackout() override { text += "b] "; }
    void BeginPierce() override { text += "[p "; }
    void EndPierce() override { text += "p] "; }
    int GetPassCount() const override { return passes; }
    void SetMultiCutPass(int count) override { text += "x" + std::to_string(count) + " "; }
    bool MarkPassStart(int pass) override
    {
        text += "#" + std::to_string(pass) + " ";
        return true;
    }
    void MoveTo(Point) override { text += "M "; }
    // A line without length is logged as a dot, because that is how a contour marks single points
    // for the machine.
    void LineTo(Point from, Point to) override { text += from == to ? "dot " : "L "; }
    void CurveTo(Point, Point, Point, Point) override { text += "C "; }
    void EndPath(bool closed) override { text += closed ? "closed " : "end "; }

    int passes = 1;
    std::string text;
};

} // namespace

// Contours can have many thousands of points. A new member that takes a point and the pointer to
// it over 56 bytes stops the build here.
static_assert(sizeof(CVX_VornPathPoint) + sizeof(CVX_VornPathPoint*) <= 56);

// Other code holds pointers to points while contours grow. Appending, inserting, reversing and
// moving to another contour must leave them valid.
TEST(Subpath, PointsKeepTheirAddresses)
{
    CVX_VornSubpath contour;
    contour.MoveTo({0, 0});
    CVX_VornPathPoint* first = contour.FirstPoint();
    for (int i = 1; i < 10000; ++i)
        contour.LineTo({double(i), 0});
    CVX_VornPathPoint* middle = contour.Points()[5000];
    // The new point goes between x = 16 and x = 17, and its y of 3 must widen the bounds.
    contour.InsertPointBefore(17, CVX_VornPathPoint({16.5, 3}));
    contour.Reverse();
    EXPECT_EQ(contour.LastPoint(), first);
    EXPECT_EQ(middle->Position(), (Point{5000, 0}));
    EXPECT_EQ(contour.pointBounds, (Bounds{0, 0, 9999, 3}));
    ExpectLinked(contour);

    CVX_VornSubpath target;
    target.MoveTo({7, 7});
    // The points are added behind those of the target and change their owner. The source is left
    // empty.
    contour.MovePointsTo(target);
    EXPECT_TRUE(contour.Points().empty());
    EXPECT_EQ(middle->subpath, &target);
    ExpectLinked(target);

    const Points before = Positions(target);
    target.activeNode = target.Points()[3];
    // From here on the points are looked up again by place. The active node must be the one at
    // place 3 afterwards, even if packing gives the points new addresses.
    target.Pack();
    EXPECT_EQ(Positions(target), before);
    EXPECT_EQ(target.activeNode, target.Points()[3]);
    ExpectLinked(target);
}

TEST(Subpath, QuadraticCurvesBecomeCubicOnes)
{
    CVX_VornSubpath contour;
    // Without a starting point a curve is ignored.
    contour.QuadTo({3, 3}, {6, 0});
    EXPECT_TRUE(contour.Points().empty());
    contour.MoveTo({0, 0});
    contour.QuadTo({3, 3}, {6, 0});
    // Each new handle lies two thirds of the way from its end to the quadratic control point: (3,
    // 3) * 2 / 3 = (2, 2), and from (6, 0) likewise (4, 2).
    EXPECT_EQ(Positions(contour), (Points{{0, 0}, {2, 2}, {4, 2}, {6, 0}}));
    // Loose while it is built, exact when it is computed
    EXPECT_EQ(contour.outlineBounds, (Bounds{0, 0, 6, 2}));
    // While building, the outline bounds take in the handles at y = 2. The curve itself only
    // reaches 2 * 3 / 4 = 1.5.
    contour.RecomputeBounds();
    EXPECT_EQ(contour.outlineBounds, (Bounds{0, 0, 6, 1.5}));
    EXPECT_EQ(contour.pointBounds, (Bounds{0, 0, 6, 2}));
}

TEST(Subpath, CloseMovesOrAddsTheLastNode)
{
    // A gap of 0.005 is small enough to move the last node onto the first. At 0.02 the node stays
    // and a closing line is added, so there is one point more.
    const std::pair<double, size_t> cases[] = {{0.005, 3}, {0.02, 4}};
    for (const auto& [gap, count] : cases) {
        CVX_VornSubpath contour;
        Polyline(contour, {{0, 0}, {10, 0}, {gap, 0}});
        contour.Close();
        EXPECT_TRUE(contour.closed);
        EXPECT_EQ(contour.Points().size(), count);
        EXPECT_EQ(contour.LastPoint()->Origin(), (Point{0, 0}));
    }
    CVX_VornSubpath dot;
    dot.MoveTo({1, 1});
    // A single point has nothing to close, so the flag stays off. DetectClosed, in contrast,
    // reports true for it.
    dot.Close();
    EXPECT_FALSE(dot.closed);
}

TEST(Subpath, DetectClosedByDistance)
{
    struct Case {
        Points points;
        bool closed;
        size_t count;
    };
    // The gap is judged by each coordinate: (0.4, 0.4) is 0.57 away and still closes, while 0.5 in
    // x alone is too much. Surplus nodes near the start are dropped until one closing node is
    // left, which takes the third case from six points to four.
    const Case cases[] = {
        {{{0, 0}, {9, 0}, {9, 9}, {0.4, 0.4}}, true, 4},
        {{{0, 0}, {9, 0}, {9, 9}, {0.5, 0}}, false, 4},
        {{{0, 0}, {9, 0}, {9, 9}, {0, 0}, {0, 0}, {0.05, 0}}, true, 4},
        {{{0, 0}}, true, 1},
        {{}, false, 0},
    };
    for (const Case& each : cases) {
        CVX_VornSubpath contour;
        for (const Point point : each.points)
            contour.LineTo(point);
        EXPECT_EQ(contour.DetectClosed(), each.closed);
        EXPECT_EQ(contour.closed, each.closed);
        EXPECT_EQ(contour.Points().size(), each.count);
    }
}

TEST(Subpath, DetectClosedDropsOnlyCurvesThatGoNowhere)
{
    CVX_VornSubpath contour;
    Polyline(contour, {{0, 0}, {9, 0}, {9, 9}, {0, 0}});
    // After the closing node this curve moves by only 0.3, so its three points are removed.
    contour.CurveTo({0, 0}, {0.05, 0}, {0.3, 0});
    EXPECT_TRUE(contour.DetectClosed());
    EXPECT_EQ(contour.Points().size(), 4u);

    // The way back, with a control point on its start
    CVX_VornSubpath triangle;
    Polyline(triangle, {{0, 0}, {50, 0}, {50, 50}});
    // This curve also has handles on its start, but it is the third side of the triangle. Dropping
    // it would lose the way back.
    triangle.CurveTo({50, 50}, {50, 50}, {0, 0});
    EXPECT_TRUE(triangle.DetectClosed());
    EXPECT_EQ(triangle.Points().size(), 6u);
}

TEST(Subpath, RepeatedTransformationsDontDrift)
{
    CVX_VornSubpath contour;
    Polyline(contour, {{100, 50}, {300, 50}, {300, 250.5}});
    contour.CurveTo({250, 300}, {150, 300}, {100, 50});
    const Points before = Positions(contour);
    for (int i = 0; i < 1000; ++i) {
        CVX_Matrix3x3 matrix;
        matrix.Rotate(i * 0.36);
        // Each call starts from the origins and replaces the one before. If the turns were added
        // up, rounding errors would grow over 1000 steps and the exact comparison below would
        // fail.
        contour.Transform(matrix);
    }
    contour.Transform({});
    EXPECT_EQ(Positions(contour), before);

    const CVX_Matrix3x3 doubled = {2, 0, 0, 0, 2, 0, 0, 0, 1};
    // Baking writes the result into the origins, so the identity that follows no longer brings
    // back (100, 50).
    contour.TransformBake(doubled);
    contour.Transform({});
    EXPECT_EQ(contour.FirstPoint()->Position(), (Point{200, 100}));

    // The first point is (200, 100), so the divisor is 200 / 200 + 1 = 2 and the position becomes
    // (100, 50).
    contour.TransformPerspective({1, 0, 1 / 200.0, 0, 1, 0, 0, 0, 1});
    EXPECT_EQ(contour.FirstPoint()->Position(), (Point{100, 50}));
    // Here the divisor is 200 - 200 = 0. Infinite coordinates would spoil the bounds of the whole
    // contour.
    contour.TransformPerspective({1, 0, 1, 0, 1, 0, 0, 0, -200}); // the first point lies on the horizon
    EXPECT_TRUE(std::isfinite(contour.pointBounds.Width()));

    contour.OffsetAndFlip(10, 5, 1000, true);
    // Calculated from the origin (200, 100), which the perspective left alone: 200 - 10 = 190, and
    // flipped in a height of 1000, 1000 - (100 - 5) = 905.
    EXPECT_EQ(contour.FirstPoint()->Origin(), (Point{190, 905}));
}

TEST(Subpath, Copies)
{
    CVX_VornSubpath contour;
    Polyline(contour, {{1, 0}, {5, 5}});
    contour.Transform({3, 0, 0, 0, 3, 0, 0, 0, 1});
    contour.color.red = 0.5;
    contour.FirstPoint()->selected = true;
    contour.nestingRole = NestingRole::Inner;
    // An inner contour that is to be skipped gives no copy, so callers that pass SkipInner must
    // expect null.
    EXPECT_FALSE(contour.Clone(SkipInner));

    // A plain copy keeps origins, transformed positions and the nesting role, but starts
    // unselected and with the default colour.
    const auto copy = contour.Clone();
    EXPECT_EQ(copy->FirstPoint()->Position(), (Point{3, 0}));
    EXPECT_EQ(copy->FirstPoint()->Origin(), (Point{1, 0}));
    EXPECT_FALSE(copy->FirstPoint()->selected);
    EXPECT_EQ(copy->color.red, 1);
    EXPECT_EQ(copy->nestingRole, NestingRole::Inner);
    // Baked, the transformed place becomes the origin of the copy, and its link to the
    // untransformed shape is gone.
    EXPECT_EQ(contour.Clone(BakePositions)->FirstPoint()->Origin(), (Point{3, 0}));
    ExpectLinked(*copy);

    // The opposite choice: the transformation is dropped and the colour is kept.
    const auto original = contour.CloneFromOriginal();
    EXPECT_EQ(original->FirstPoint()->Position(), (Point{1, 0}));
    EXPECT_EQ(original->color.red, 0.5);
}

TEST(Subpath, FlattensLines)
{
    struct Case {
        Points contour;
        bool split_lines;
        Points expected;
    };
    // Points too close to the last one kept are left out: 0.3 goes, 0.6 stays, and 0.9 is then
    // measured from 0.6. Splitting sets a point every 5 units and keeps the end, without repeating
    // it when the length is a multiple of 5. Sides of 4 stay whole.
    const Case cases[] = {
        {{{0, 0}, {0.3, 0}, {0.6, 0}, {0.9, 0}, {1.2, 0}}, false, {{0, 0}, {0.6, 0}, {1.2, 0}}},
        {{{0, 0}, {12, 0}}, true, {{0, 0}, {5, 0}, {10, 0}, {12, 0}}},
        {{{0, 0}, {10, 0}}, true, {{0, 0}, {5, 0}, {10, 0}}},
        {{{0, 0}, {4, 0}, {4, 4}, {0, 4}, {0, 0}}, true, {{0, 0}, {4, 0}, {4, 4}, {0, 4}, {0, 0}}},
    };
    for (const Case& each : cases) {
        CVX_VornSubpath contour;
        Polyline(contour, each.contour);
        Points flat;
        contour.FlattenByLength(flat, 5, 1, each.split_lines);
        EXPECT_EQ(flat, each.expected);
    }
    CVX_VornSubpath square;
    Polyline(square, cases[3].contour);
    // The factor of 2 applies to the result only. The sides are 8 long afterwards but are not
    // split, because the step of 5 is compared with the 4 before scaling.
    EXPECT_EQ(Positions(*square.FlattenToSubpath(5, 2, true)), (Points{{0, 0}, {8, 0}, {8, 8}, {0, 8}, {0, 0}}));
    EXPECT_FALSE(CVX_VornSubpath().FlattenToSubpath(5));
}

TEST(Subpath, FlattensCurvesAlongTheirLength)
{
    CVX_VornSubpath circle;
    circle.AddCircle({0, 0, 100, 60});
    // The width gives the diameter, so the circle reaches 50 above and below its centre at y = 30,
    // beyond the given box.
    EXPECT_EQ(circle.pointBounds, (Bounds{0, -20, 100, 80}));
    Points flat;
    const double length = circle.FlattenByLength(flat, 5, 10);
    // The length is 2 * pi * 50, measured without the factor of 10 that the points get.
    EXPECT_NEAR(length, 314.2, 0.1);
    EXPECT_NEAR(circle.GetLength(), length, 0.1);
    // A quarter is 78.5 long, which holds 15 whole steps of 5: 4 * 15 points and the start. The
    // steps stretch to 5.24, or 52.4 after scaling.
    EXPECT_EQ(flat.size(), 61u); // 15 in each quarter
    for (size_t i = 1; i < flat.size(); ++i)
        EXPECT_NEAR(Distance(flat[i - 1], flat[i]), 52, 4);
    EXPECT_EQ(flat.back(), flat.front());

    // Curves shorter than a step leave their end.
    CVX_VornSubpath tiny;
    tiny.MoveTo({0, 0});
    tiny.CurveTo({1, 0}, {3, 0}, {4, 0});
    flat.clear();
    tiny.FlattenByLength(flat, 5);
    EXPECT_EQ(flat, (Points{{0, 0}, {4, 0}}));
    EXPECT_EQ(tiny.FlattenForFitting(5), flat);

    // Coordinates without sense must not fill the memory.
    CVX_VornSubpath endless;
    Polyline(endless, {{0, 0}, {1e300, 0}});
    flat.clear();
    endless.FlattenByLength(flat, 5, 1, true);
    // Steps of 5 would need some 2e299 points. Only a limit on their number is demanded, not a
    // useful result.
    EXPECT_LT(flat.size(), 2'000'000u);
}

TEST(Subpath, ContainsAndIntersects)
{
    const auto square = [](CVX_VornSubpath& contour, Bounds box, bool close = true) {
        Polyline(contour, {{box.left, box.top}, {box.right, box.top}, {box.right, box.bottom}, {box.left, box.bottom}});
        if (close)
            contour.Close();
        // Makes the bounds exact, since the tests for containing and meeting look at the boxes
        // before the points.
        contour.RecomputeBounds();
    };
    struct Case {
        Bounds outer, inner;
        bool contains, intersects;
    };
    const Case cases[] = {
        {{0, 0, 100, 100}, {10, 10, 90, 90}, true, false},
        {{0, 0, 100, 100}, {50, 50, 150, 90}, false, true},
        {{0, 0, 100, 100}, {200, 0, 300, 100}, false, false},
        // One unit out on the right: with the other sides near the points decide, with one far away the boxes do.
        {{0, 0, 100, 100}, {5, 5, 101, 95}, false, true},
        {{0, 0, 100, 100}, {30, 5, 101, 95}, false, true},
    };
    for (const Case& each : cases) {
        CVX_VornSubpath outer, inner, open;
        square(outer, each.outer);
        square(inner, each.inner);
        square(open, each.outer, false);
        EXPECT_EQ(outer.ContainsSubpath(inner), each.contains);
        // ContainsSubpath does more than answer: it also sets the role of the contour it is given.
        EXPECT_EQ(inner.nestingRole, each.contains ? NestingRole::Inner : NestingRole::Outer);
        EXPECT_EQ(outer.IntersectsSubpath(inner), each.intersects);
        // The probe doesn't tell inside from crossing, and it must give the same answer from
        // either contour.
        EXPECT_EQ(ContourProbe(outer).Meets(inner), each.contains || each.intersects);
        EXPECT_EQ(ContourProbe(inner).Meets(outer), each.contains || each.intersects);
        // An open contour has no inside here, even with the same corners.
        EXPECT_FALSE(open.ContainsSubpath(inner));
    }

    // Edges in one line that don't touch: a square in the notch of a wide contour
    CVX_VornSubpath notched, block;
    Polyline(notched, {{0, 0}, {40, 0}, {40, 50}, {60, 50}, {60, 0}, {100, 0}, {100, 100}, {0, 100}, {0, 0}});
    Polyline(block, {{45, 0}, {55, 0}, {55, 20}, {45, 20}, {45, 0}});
    // The tops of the block and the arms lie on y = 0, from 45 to 55 against 0 to 40 and 60 to
    // 100. Lying in one line isn't enough, the edges must overlap.
    EXPECT_FALSE(notched.IntersectsSubpath(block));
    EXPECT_FALSE(ContourProbe(notched).Meets(block));
    EXPECT_TRUE(notched.ContainsPoint({20, 10}));
    EXPECT_FALSE(notched.ContainsPoint({50, 10}));

    CVX_VornSubpath bay; // its curve reaches less far than the handles
    Polyline(bay, {{0, 0}, {100, 0}, {100, 100}});
    bay.CurveTo({100, 50}, {0, 50}, {0, 100});
    // At x = 50 the curve is at y = 100 / 4 + 50 * 3 / 4 = 62.5, between these two points. Testing
    // against the handles would put 56 outside, and testing against the chord would put 70 inside.
    // The contour isn't closed, yet the side from the last point to the first counts.
    EXPECT_TRUE(bay.ContainsPoint({50, 56}));
    EXPECT_FALSE(bay.ContainsPoint({50, 70}));
    EXPECT_TRUE(bay.ContainsPoint({2, 50}));
}

TEST(Subpath, FindsTheNearestSegment)
{
    CVX_VornSubpath contour;
    Polyline(contour, {{0, 0}, {100, 0}});
    contour.CurveTo({150, 0}, {150, 100}, {100, 100});
    contour.LineTo({0, 100});
    CVX_PathHit hit;
    double distance = 0;
    ASSERT_TRUE(contour.FindNearestPoint({147, 50}, &hit, 0, &distance));
    EXPECT_TRUE(hit.segment.IsCurve());
    // The middle of the curve is at x = 100 / 4 + 150 * 3 / 4 = 137.5, and 147 - 137.5 = 9.5.
    EXPECT_NEAR(distance, 9.5, 1e-6);
    EXPECT_NEAR(hit.nearest.x, 137.5, 1e-6);
    // Close enough is enough.
    ASSERT_TRUE(contour.FindNearestPoint({50, 60}, &hit, 61));
    EXPECT_EQ(hit.segment.start, contour.FirstPoint());

    PathSegment segment;
    // The reach grows as the second argument falls: a distance of 5.9 is too far at 1 and close
    // enough at 0.5.
    EXPECT_FALSE(contour.HitTest({50, -5.9}, 1, &segment, 4));
    EXPECT_TRUE(contour.HitTest({50, -5.9}, 0.5, &segment, 4));
    EXPECT_TRUE(contour.HitTest({50, 101}, 1, nullptr, 4));
    // The point is 1 away from the last line and far from the rest, so SkipLast turns the hit into
    // a miss.
    EXPECT_FALSE(contour.HitTest({50, 101}, 1, nullptr, 4, SkipLast));
    EXPECT_FALSE(CVX_VornSubpath().FindNearestPoint({0, 0}, nullptr, 1));
}

TEST(Subpath, ReachesTheMachineInPasses)
{
    const auto same = [](Point point) { return point; };
    CVX_VornSubpath square, open, dots;
    Polyline(square, {{0, 0}, {9, 0}, {9, 9}, {0, 9}});
    square.Close();
    Polyline(open, {{0, 0}, {9, 0}});
    open.CurveTo({9, 5}, {5, 9}, {0, 9});
    Polyline(dots, {{0, 0}, {9, 0}});
    dots.pierce = true;
    CVX_VornSubpath dot;
    dot.MoveTo({0, 0});
    dot.pierce = true;

    struct Case {
        CVX_VornSubpath& contour;
        int passes;
        std::string expected;
    };
    CVX_VornSubpath empty;
    // The mark of a pass comes after the first line of its round. A closed contour runs on without
    // a new move: the square gives 1 + 4 + 3 lines, twice its four sides. An open one ends and
    // moves back to its start for each pass. With pierce set, each node becomes a dot of its own.
    // An empty contour sends nothing and still succeeds.
    const Case cases[] = {
        {square, 2, "x2 M L #1 L L L L #2 L L L closed "},
        {open, 2, "x2 M L #1 C end M L #2 C end "},
        {dots, 1, "[p x1 M dot #0 M dot end p] "},
        {dot, 1, "[p x1 M dot #0 end p] "},
        {empty, 1, ""},
    };
    for (const Case& each : cases) {
        CommandLog log;
        log.passes = each.passes;
        EXPECT_TRUE(each.contour.SendToCommandBuilder(same, log));
        EXPECT_EQ(log.text, each.expected);
    }
    CommandLog log;
    square.nestingRole = NestingRole::Inner;
    square.pierce = true;
    square.SendToCommandBuilder(same, log);
    // Blackout begins before pierce and also ends before it, so the two pairs overlap instead of
    // nesting.
    EXPECT_TRUE(log.text.starts_with("[b [p ") && log.text.ends_with("b] p] ")) << log.text;
    // Without a mapping for the points nothing can be sent, and the call says so.
    EXPECT_FALSE(square.SendToCommandBuilder(nullptr, log));
}

TEST(Subpath, CommandsForDisplay)
{
    CVX_VornSubpath contour;
    // Loose control points at either end must not reach the display, so seven points give just a
    // move, a line and a curve.
    contour.AppendPoint(CVX_VornPathPoint({-5, -5}, PointKind::Control)); // nothing leads to it
    contour.LineTo({0, 0});
    contour.LineTo({9, 0});
    contour.CurveTo({9, 5}, {5, 9}, {0, 9});
    contour.AppendPoint(CVX_VornPathPoint({1, 1}, PointKind::Control)); // nor does this one lead anywhere
    std::vector<CVX_VornPathCommand> commands;
    contour.ToPathCommands(commands);
    ASSERT_EQ(commands.size(), 3u);
    EXPECT_EQ(commands[0].kind, CVX_VornPathCommand::Move);
    EXPECT_EQ(commands[0].end, (Point{0, 0}));
    EXPECT_EQ(commands[1].kind, CVX_VornPathCommand::Line);
    EXPECT_EQ(commands[2].kind, CVX_VornPathCommand::Cubic);
    // A command carries its own start, the end of the one before it, so it can be used without
    // looking back.
    EXPECT_EQ(commands[2].start, (Point{9, 0}));
}

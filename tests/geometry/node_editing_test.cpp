/*
 * Checks how contours change under editing: node modes, deleted points, dragged segments and pen
 * drawing. Contours are built from short point lists, edited, and compared point by point, handles
 * included. Inserted or dropped handles shift the places in Points(), so code that needs a node
 * after an edit holds a pointer or reference to it. The pen tests go through CVX_VornPathList,
 * because the list holds the contour being drawn and must let go of it when the pen ends. Segment
 * drags take the pointer in user units, while the contours use internal ones.
 */
#include "geometry/path_list.h"
#include "geometry/units.h"

#include <gtest/gtest.h>

namespace {

using Points = std::vector<Point>;

// Besides the coordinates, this holds every edit to two rules: origin and position agree, so no
// transformation is pending, and the stored index equals the place in the contour, also after
// insertions and deletions.
void ExpectPoints(const CVX_VornSubpath& contour, const Points& expected)
{
    // A failed ASSERT leaves only this helper, not the calling test. It has to come first, because
    // the loop would read past the end of a shorter contour.
    ASSERT_EQ(contour.Points().size(), expected.size());
    for (size_t i = 0; i < expected.size(); ++i) {
        EXPECT_NEAR(contour.Points()[i]->x, expected[i].x, 1e-9) << "point " << i;
        EXPECT_NEAR(contour.Points()[i]->y, expected[i].y, 1e-9) << "point " << i;
        EXPECT_EQ(contour.Points()[i]->Origin(), contour.Points()[i]->Position());
        EXPECT_EQ(contour.Points()[i]->index, i);
    }
}

// A contour from a text: nodes, and control points marked by "c"
std::unique_ptr<CVX_VornSubpath> Contour(const std::vector<std::pair<char, Point>>& points)
{
    // Any letter other than 'c' gives a node. The result is open, and tests that need a closed
    // contour set the flag themselves.
    auto contour = std::make_unique<CVX_VornSubpath>();
    for (const auto& [kind, at] : points)
        contour->AppendPoint(CVX_VornPathPoint(at, kind == 'c' ? PointKind::Control : PointKind::Node));
    return contour;
}

} // namespace

// The middle node of two lines, 30 and 60 long, gets each mode in turn. Except for Corner, both
// lines turn into curves, so three points become seven.
TEST(NodeModes, LinesOnBothSidesBecomeCurves)
{
    struct Case {
        NodeMode mode;
        Points expected;
    };
    // Cusp puts handles at a quarter and three quarters of each line: 7.5 and 22.5 of 30, 15 and
    // 45 of 60. For Smooth the direction from (0, 0) to (30, 60) is (1, 2) / sqrt(5). The incoming
    // handle is 30 / 3 = 10 long, the outgoing one 60 / 3 = 20, which gives 20 / sqrt(5) and 40 /
    // sqrt(5). Symmetric uses 10, the shorter length, on both sides. The handles at the far ends
    // lie on their nodes.
    const Case cases[] = {
        {NodeMode::Corner, {{0, 0}, {30, 0}, {30, 60}}},
        {NodeMode::Cusp, {{0, 0}, {7.5, 0}, {22.5, 0}, {30, 0}, {30, 15}, {30, 45}, {30, 60}}},
        // Along the line from the first to the third node, each handle a third of its own line
        {NodeMode::Smooth,
         {{0, 0},
          {0, 0},
          {30 - 10 / std::sqrt(5), -20 / std::sqrt(5)},
          {30, 0},
          {30 + 20 / std::sqrt(5), 40 / std::sqrt(5)},
          {30, 60},
          {30, 60}}},
        {NodeMode::Symmetric,
         {{0, 0},
          {0, 0},
          {30 - 10 / std::sqrt(5), -20 / std::sqrt(5)},
          {30, 0},
          {30 + 10 / std::sqrt(5), 20 / std::sqrt(5)},
          {30, 60},
          {30, 60}}},
    };
    for (const Case& each : cases) {
        // SetNodeMode inserts points, so each mode needs a fresh contour in which the middle node
        // is still at place 1.
        const auto contour = Contour({{'n', {0, 0}}, {'n', {30, 0}}, {'n', {30, 60}}});
        EXPECT_TRUE(contour->SetNodeMode(*contour->Points()[1], each.mode));
        ExpectPoints(*contour, each.expected);
    }
}

// Where a handle already exists, it gives the direction and its partner is turned into line with
// it. With curves on both sides the incoming handle leads.
TEST(NodeModes, OneHandleSetsTheOther)
{
    // Curves on both sides: smooth keeps the length of the outgoing handle.
    for (const NodeMode mode : {NodeMode::Smooth, NodeMode::Symmetric}) {
        const auto contour = Contour({{'n', {0, 0}},
                                      {'c', {0, 10}},
                                      {'c', {20, 0}},
                                      {'n', {30, 0}},
                                      {'c', {30, 25}},
                                      {'c', {50, 60}},
                                      {'n', {60, 60}}});
        EXPECT_TRUE(contour->SetNodeMode(*contour->Points()[3], mode));
        // The incoming handle comes from (20, 0), so the outgoing one must point along +x. Smooth
        // keeps its length of 25, from (30, 25), and ends at 30 + 25 = 55. Symmetric takes the 10
        // of the incoming handle and ends at 40.
        EXPECT_EQ(contour->Points()[4]->Position(), mode == NodeMode::Smooth ? Point(55, 0) : Point(40, 0));
        EXPECT_EQ(contour->Points()[3]->nodeMode, mode);
    }
    // A curve followed by a line: the new handle mirrors the incoming one, 10 long, and not a
    // third of the line, which would be 20. The line becomes a curve whose second handle lies on
    // its end.
    const auto curve_line = Contour({{'n', {0, 0}}, {'c', {0, 10}}, {'c', {20, 0}}, {'n', {30, 0}}, {'n', {30, 60}}});
    EXPECT_TRUE(curve_line->SetNodeMode(*curve_line->Points()[3], NodeMode::Smooth));
    ExpectPoints(*curve_line, {{0, 0}, {0, 10}, {20, 0}, {30, 0}, {40, 0}, {30, 60}, {30, 60}});

    // The same the other way round: the outgoing handle, 20 long and pointing down, is mirrored to
    // (30, -20). The two new points in front move the node from place 1 to 3.
    const auto line_curve = Contour({{'n', {0, 0}}, {'n', {30, 0}}, {'c', {30, 20}}, {'c', {9, 60}}, {'n', {30, 60}}});
    EXPECT_TRUE(line_curve->SetNodeMode(*line_curve->Points()[1], NodeMode::Smooth));
    ExpectPoints(*line_curve, {{0, 0}, {0, 0}, {30, -20}, {30, 0}, {30, 20}, {9, 60}, {30, 60}});
}

// Changing many nodes in one call must give the same points as changing them singly in the same
// order. The order matters for neighbours such as 0, 1 and 2, since handles made for one node are
// there when the next is changed.
TEST(NodeModes, ManyNodesChangeAsOneAfterTheOther)
{
    for (const bool closed : {false, true}) {
        CVX_VornSubpath together, one_by_one;
        for (CVX_VornSubpath* contour : {&together, &one_by_one}) {
            // The first LineTo starts the contour, so the nodes have places 0 to 11. The curve
            // adds handles at 12 and 13 and a node at 14, which lies on the start. That makes the
            // closed variant a real loop.
            for (int i = 0; i < 12; ++i)
                contour->LineTo({10.0 * (i % 4), 7.0 * i});
            contour->CurveTo({1, 2}, {3, 4}, {0, 0});
            contour->closed = closed;
        }
        // The nodes are picked as pointers before anything changes. Places would no longer fit
        // after the first inserted handle.
        const auto choose = [](const CVX_VornSubpath& contour) {
            std::vector<CVX_VornPathPoint*> nodes;
            for (const size_t place : {0, 1, 2, 5, 10, 11, 14})
                nodes.push_back(contour.Points()[place]);
            return nodes;
        };
        // Both ends of the closed contour are among the chosen nodes and share one position, yet
        // each counts as changed: 7 in both variants.
        EXPECT_EQ(together.ChangeNodeModes(choose(together), NodeMode::Smooth), 7);
        for (CVX_VornPathPoint* node : choose(one_by_one))
            EXPECT_TRUE(one_by_one.SetNodeMode(*node, NodeMode::Smooth));
        std::vector<Point> expected;
        for (const CVX_VornPathPoint* point : one_by_one.Points())
            expected.push_back(point->Position());
        ExpectPoints(together, expected);
        for (size_t i = 0; i < expected.size(); ++i)
            EXPECT_EQ(together.Points()[i]->index, i);
    }
}

// Corner pulls existing handles onto the node and hides them but keeps them as points. A later
// Smooth can't recover the old handles and works them out from the neighbouring nodes.
TEST(NodeModes, CornerHidesHandlesAndSmoothFindsNewOnes)
{
    const auto contour = Contour({{'n', {0, 0}},
                                  {'c', {0, 10}},
                                  {'c', {20, 5}},
                                  {'n', {30, 0}},
                                  {'c', {30, 25}},
                                  {'c', {50, 0}},
                                  {'n', {60, 0}}});
    // The reference is used across three mode changes, which relies on points keeping their
    // addresses.
    CVX_VornPathPoint& node = *contour->Points()[3];
    EXPECT_TRUE(contour->SetNodeMode(node, NodeMode::Corner));
    EXPECT_EQ(node.Prev()->Position(), node.Position());
    EXPECT_EQ(node.Next()->Position(), node.Position());
    EXPECT_FALSE(node.Prev()->handleVisible || node.Next()->handleVisible);
    EXPECT_TRUE(contour->SetNodeMode(node, NodeMode::Smooth));
    // Both neighbours are 30 away along the x axis, so the handles are 30 / 3 = 10 long and end at
    // 20 and 40. The old ones at (20, 5) and (30, 25) have no influence.
    EXPECT_EQ(node.Prev()->Position(), (Point{20, 0}));
    EXPECT_EQ(node.Next()->Position(), (Point{40, 0}));
    EXPECT_TRUE(node.Prev()->handleVisible && node.Next()->handleVisible);
    // A control point has no mode of its own, so the call is refused.
    EXPECT_FALSE(contour->SetNodeMode(*node.Prev(), NodeMode::Smooth));
}

// In a closed contour the first and last node are one corner: a mode set on either applies to
// both, and the handles go to the two sides of the seam. In an open contour an end has only one
// neighbour.
TEST(NodeModes, EndsOfClosedAndOpenContours)
{
    const std::vector<std::pair<char, Point>> square = {
        {'n', {0, 0}}, {'n', {30, 0}}, {'n', {30, 30}}, {'n', {0, 30}}, {'n', {0, 0}}};
    for (const size_t end : {0, 4}) {
        const auto closed = Contour(square);
        closed->closed = true;
        EXPECT_TRUE(closed->SetNodeMode(*closed->Points()[end], NodeMode::Symmetric));
        // The neighbours of the corner are (0, 30) and (30, 0), so the direction is (1, -1) /
        // sqrt(2). With a length of 30 / 3 = 10, each coordinate is 10 / sqrt(2).
        const double third = 10 / std::sqrt(2);
        ExpectPoints(*closed,
                     {{0, 0}, {third, -third}, {30, 0}, {30, 0}, {30, 30}, {0, 30}, {0, 30}, {-third, third}, {0, 0}});
        EXPECT_EQ(closed->FirstPoint()->nodeMode, NodeMode::Symmetric);
        EXPECT_EQ(closed->LastPoint()->nodeMode, NodeMode::Symmetric);

        const auto open = Contour(square);
        EXPECT_TRUE(open->SetNodeMode(*open->Points()[end], NodeMode::Smooth));
        // With a single neighbour the handle lies on the line itself, a third of the way from the
        // chosen node. The other handle of the new curve rests on the far node.
        if (end == 0)
            ExpectPoints(*open, {{0, 0}, {10, 0}, {30, 0}, {30, 0}, {30, 30}, {0, 30}, {0, 0}});
        else
            ExpectPoints(*open, {{0, 0}, {30, 0}, {30, 30}, {0, 30}, {0, 30}, {0, 10}, {0, 0}});
    }
}

// The contour stops at a control point with no node behind it. Looking for the end of that curve
// must not run off the contour.
TEST(NodeModes, EndOfACurveThatWasCutOff)
{
    const auto contour = Contour({{'n', {0, 0}}, {'n', {30, 0}}, {'c', {40, 0}}});
    EXPECT_TRUE(contour->SetNodeMode(*contour->Points()[1], NodeMode::Smooth));
    // Place 2 is no longer the loose control point. Two handles were inserted in front of the
    // node, and this is the second, the mirror of (40, 0) about (30, 0).
    EXPECT_EQ(contour->Points()[2]->Position(), (Point{20, 0}));
}

// Each case gives the contour, the place to delete, whether it is closed, and what has to remain.
TEST(DeletePoint, LeavesWhatIsBeside)
{
    struct Case {
        std::vector<std::pair<char, Point>> contour;
        size_t deleted;
        bool closed;
        Points expected;
    };
    const std::vector<std::pair<char, Point>> curves = {{'n', {0, 0}}, {'c', {1, 1}}, {'c', {2, 2}}, {'n', {3, 0}},
                                                        {'c', {4, 4}}, {'c', {5, 5}}, {'n', {6, 0}}};
    const std::vector<std::pair<char, Point>> mixed = {{'n', {0, 0}}, {'n', {3, 0}}, {'c', {4, 4}},
                                                       {'c', {5, 5}}, {'n', {6, 0}}, {'n', {9, 0}}};
    const std::vector<std::pair<char, Point>> square = {
        {'n', {0, 0}}, {'n', {9, 0}}, {'n', {9, 9}}, {'n', {0, 9}}, {'n', {0, 0}}};
    // Between two curves the node goes with its own handles, and the outer ones, (1, 1) and (5,
    // 5), form one curve. At an open end the whole end segment goes. Between a line and a curve a
    // line remains. A closed contour must still end where it starts: without the last node of the
    // square the first moves to (0, 9), without the first the last moves to (9, 0).
    const Case cases[] = {
        {curves, 3, false, {{0, 0}, {1, 1}, {5, 5}, {6, 0}}}, {curves, 0, false, {{3, 0}, {4, 4}, {5, 5}, {6, 0}}},
        {curves, 6, false, {{0, 0}, {1, 1}, {2, 2}, {3, 0}}}, {mixed, 1, false, {{0, 0}, {6, 0}, {9, 0}}},
        {mixed, 4, false, {{0, 0}, {3, 0}, {9, 0}}},          {square, 2, true, {{0, 0}, {9, 0}, {0, 9}, {0, 0}}},
        {square, 4, true, {{0, 9}, {9, 0}, {9, 9}, {0, 9}}},  {square, 0, true, {{9, 0}, {9, 9}, {0, 9}, {9, 0}}},
    };
    for (const Case& each : cases) {
        const auto contour = Contour(each.contour);
        contour->closed = each.closed;
        EXPECT_TRUE(contour->DeletePoint(*contour->Points()[each.deleted]));
        ExpectPoints(*contour, each.expected);
    }
    // The last remaining node can't be deleted, so editing never leaves an empty contour here.
    const auto dot = Contour({{'n', {0, 0}}});
    EXPECT_FALSE(dot->DeletePoint(*dot->FirstPoint()));
}

TEST(SegmentDrag, CurvesFollowTheGrabbedPoint)
{
    // The parameter, and how far each control point goes for one unit of the pointer. Near an end it doesn't run away.
    const std::tuple<double, double, double> cases[] = {{0.5, 4 / 3.0, 4 / 3.0}, {0.1, 2.88, 0}};
    for (const auto& [t, first, second] : cases) {
        const auto contour = Contour({{'n', {0, 0}}, {'c', {100, 0}}, {'c', {200, 0}}, {'n', {300, 0}}});
        CVX_PathHit hit;
        // The control points are evenly spaced, so parameter t lies at x = 300 t. A limit of 0
        // makes the search go on to the true nearest point.
        contour->FindNearestPoint({t * 300, 1}, &hit, 0);
        hit.BeginSegmentDrag(Point{t * 300, 0} / InternalUnitsFactor);
        hit.DragSegment(Point{t * 300, 10} / InternalUnitsFactor);
        EXPECT_NEAR(contour->Points()[1]->y, 10 * first, 1e-6);
        EXPECT_NEAR(contour->Points()[2]->y, 10 * second, 1e-6);
    }
    // Grabbed at the very end
    const auto contour = Contour({{'n', {0, 0}}, {'c', {100, 0}}, {'c', {200, 0}}, {'n', {300, 0}}});
    // At the end itself both handles have weight 0, so dividing by the weights would give
    // infinity. The limit of 400 only demands that a move of 10 stays within reason.
    CVX_PathHit hit;
    contour->FindNearestPoint({300, 0}, &hit, 1);
    hit.BeginSegmentDrag(Point{300, 0} / InternalUnitsFactor);
    hit.DragSegment(Point{300, 10} / InternalUnitsFactor);
    EXPECT_LT(std::abs(contour->Points()[2]->y), 400);
}

// A dragged line takes both its nodes along unchanged in direction. Its start is also the closing
// node, so the last point has to follow.
TEST(SegmentDrag, LinesMoveWithTheirEnds)
{
    const auto contour = Contour({{'n', {0, 0}}, {'n', {96, 0}}, {'n', {96, 96}}, {'n', {0, 0}}});
    contour->closed = true;
    CVX_PathHit hit;
    contour->FindNearestPoint({50, 0}, &hit, 1);
    hit.BeginSegmentDrag({0.5, 0});
    // Two steps of one drag, 48 and then 96 internal units from the press. The contour must end 96
    // lower. Adding both offsets would give 144.
    hit.DragSegment({0.5, 0.5});
    hit.DragSegment({0.5, 1});
    ExpectPoints(*contour, {{0, 96}, {96, 96}, {96, 96}, {0, 96}});
}

TEST(Pen, DrawsNodeByNodeAndCloses)
{
    CVX_VornPathList list;
    CVX_VornSubpath& contour = *list.AddSubpath(std::make_unique<CVX_VornSubpath>());
    CVX_VornPathPoint& start = contour.AppendPoint(CVX_VornPathPoint({0, 0}, PointKind::Node, NodeMode::Symmetric));
    // Every later step depends on the active node set here, so a failure ends the test.
    ASSERT_TRUE(list.BeginPenEdit(start, false));
    // As the pen does: the floating end goes to the pointer, a press makes it the active node.
    const auto click = [&](Point at, bool drag, bool close = false) {
        // A contour with a single point has no floating segment yet, so there is nothing to place.
        // Otherwise the end and the handle before it go to the pointer together, and the end has
        // no visible handle of its own.
        if (CVX_VornPathPoint* handle = contour.LastPoint()->Prev()) {
            handle->Place(at);
            contour.LastPoint()->Place(at);
        }
        contour.PenBeginSegment(at, false);
        if (drag) {
            // Dragging pulls the outgoing handle 20 to the right, and the incoming one must mirror
            // it before the segment is committed.
            PenDragHandle(*contour.activeNode->Next(), at + Point{20, 0});
            EXPECT_EQ(contour.activeNode->Prev()->Position(), (at - Point{20, 0}));
        }
        return list.PenCommitSegment(drag, close);
    };
    EXPECT_FALSE(click({0, 0}, false));
    EXPECT_FALSE(click({100, 0}, false));
    EXPECT_FALSE(click({100, 100}, true));
    // Only the closing click reports that the contour is finished. The end snaps to the start,
    // while the handle placed at (0, 9) stays and bends the last curve.
    EXPECT_TRUE(click({0, 9}, false, true));
    EXPECT_EQ(list.Current(), nullptr);
    EXPECT_TRUE(contour.closed);
    // The first segment, drawn without dragging, ends up as a plain line, with no control points
    // between its nodes.
    ExpectPoints(contour, {{0, 0}, {100, 0}, {100, 0}, {80, 100}, {100, 100}, {120, 100}, {0, 9}, {0, 0}});
    EXPECT_EQ(list.Subpaths().size(), 1u);
    EXPECT_EQ(list.outlineBounds, contour.GetBounds());
}

TEST(Pen, ContinuesFromEitherEnd)
{
    CVX_VornPathList list;
    list.MoveTo({0, 0});
    list.LineTo({50, 0});
    list.LineTo({50, 50});
    CVX_VornSubpath& contour = *list.EndSubpath();
    CVX_VornPathPoint& first = *contour.FirstPoint();
    ASSERT_TRUE(list.BeginPenEdit(first, true));
    EXPECT_EQ(contour.activeNode, &first);
    // The pen adds at the end, so continuing from the first node reverses the contour. The last
    // three points are the floating segment, two handles and a node, still on top of the active
    // node.
    ExpectPoints(contour, {{50, 50}, {50, 0}, {0, 0}, {0, 0}, {0, 0}, {0, 0}});

    // The active node takes its outgoing handle along, so the handle remains on the node and the
    // segment can still become a line.
    contour.PenMoveActiveNode({-10, 5});
    EXPECT_EQ(first.Next()->Position(), (Point{-10, 5}));
    // Closing uses the floating segment for the way back to (50, 50). It has no drawn-out handles
    // and is reduced to a line.
    list.UpdateCurrentSubpath(PenEnding::Close);
    ExpectPoints(contour, {{50, 50}, {50, 0}, {-10, 5}, {50, 50}});
    EXPECT_EQ(contour.activeNode, nullptr);
    EXPECT_FALSE(first.selected);

    // The contour that the pen is on may be deleted, and its end may not add it again.
    ASSERT_TRUE(list.BeginPenEdit(*contour.LastPoint(), false));
    // Adding a shape ends the pen contour first. That contour is already in the list, so there
    // must be two contours and not three.
    list.AddRectangle({0, 0, 10, 10});
    EXPECT_EQ(list.Subpaths().size(), 2u);
    ASSERT_TRUE(list.BeginPenEdit(*contour.LastPoint(), false));
    // The list owns the contour, so the reference must not be used after this line. Current() has
    // to be cleared too, or it would point to a deleted contour.
    EXPECT_TRUE(list.Remove(&contour));
    EXPECT_EQ(list.Current(), nullptr);
    CVX_VornPathList other;
    // A list refuses a node whose contour belongs to another list.
    EXPECT_FALSE(other.BeginPenEdit(*list.Subpaths()[0]->LastPoint(), false));
}

#include "document/design.h"
#include "document/effects/dash.h"
#include "document/effects/pierce.h"
#include "document/objects/object_extras.h"
#include "document/objects/object_tree.h"
#include "document/style/line_style.h"

namespace {

// The first point starts the contour, though it is given as a line, and the contour stays open.
std::unique_ptr<CVX_VornObjectShape> MakeLines(std::initializer_list<Point> points)
{
    auto shape = std::make_unique<CVX_VornObjectShape>();
    for (const Point point : points)
        shape->Path().LineTo(point);
    shape->Path().EndSubpath();
    return shape;
}

std::vector<double> LengthsOf(const CVX_VornPathList& path)
{
    std::vector<double> lengths;
    for (const auto& subpath : path.Subpaths())
        lengths.push_back(subpath->GetLength());
    return lengths;
}

// Needs a shape whose dashes have been built, as the dash child is used without a check. A wrong
// count ends the comparison here, before any index can run past the end.
void ExpectLengths(const CVX_VornObject& source, const std::vector<double>& wanted, double tolerance = 1e-9)
{
    const std::vector<double> found = LengthsOf(source.GetDashChild()->Path());
    ASSERT_EQ(found.size(), wanted.size());
    for (size_t i = 0; i < found.size(); ++i)
        EXPECT_NEAR(found[i], wanted[i], tolerance) << i;
}

} // namespace

TEST(Dashes, RunOnAcrossNodesAndStartAnewInEachContour)
{
    // With {6, 2} on 20, dashes run from 0 to 6, 8 to 14 and 16 to 20. {3, 1, 2} is used as 3, 1,
    // 2, 2, so a round takes 8 and fits twice into 16. The unused places of the array are zero and
    // end the pattern. A dash longer than the line is cut to its length.
    const struct {
        std::array<double, 10> pattern;
        std::initializer_list<Point> points;
        std::vector<double> dashes;
    } cases[] = {
        {{6, 2}, {{0, 0}, {20, 0}}, {6, 6, 4}},
        {{6, 2}, {{0, 0}, {4, 0}, {4, 10}}, {6, 6}},  // around the corner, and from 8 to the end at 14
        {{3, 1, 2}, {{0, 0}, {16, 0}}, {3, 2, 3, 2}}, // an odd pattern repeats its last length
        {{5, -1, 5, 1}, {{0, 0}, {20, 0}}, {5, 5}},   // from a damaged file: 5, 5
        {{30, 1}, {{0, 0}, {20, 0}}, {20}},
    };
    for (const auto& each : cases) {
        CVX_VornLineStyle style;
        style.lengths = each.pattern;
        const auto shape = MakeLines(each.points);
        shape->SetDashStyle(&style, true);
        ExpectLengths(*shape, each.dashes);
    }

    // Each contour is 7 long: a dash of 6, then the rest falls into the gap.
    CVX_VornLineStyle style;
    style.lengths = {6, 2};
    const auto two = MakeLines({{0, 0}, {7, 0}});
    two->Path().MoveTo({0, 50});
    two->Path().LineTo({7, 50});
    two->Path().EndSubpath();
    two->SetDashStyle(&style, true);
    ExpectLengths(*two, {6, 6});
}

TEST(Dashes, ChainsOfShortCurvesAreCutLikeOneLine)
{
    auto chain = std::make_unique<CVX_VornObjectShape>();
    chain->Path().MoveTo({0, 0});
    // Twenty curves, each 1 long, lie on one line. A dash of 6 has to span several of them as one
    // piece, not break at every node.
    for (int i = 0; i < 20; ++i)
        chain->Path().CurveTo({i + 0.25, 0}, {i + 0.75, 0}, {i + 1.0, 0});
    chain->Path().EndSubpath();
    CVX_VornLineStyle style;
    style.lengths = {6, 2};
    chain->SetDashStyle(&style, true);
    ExpectLengths(*chain, {6, 6, 4}, 0.01);

    const auto circle = MakeCircle(1, 1, 1);
    circle->SetDashStyle(&style, true);
    double drawn = 0;
    for (const double length : LengthsOf(circle->GetDashChild()->Path()))
        drawn += length;
    // Of every 8 units 6 are drawn, hence 0.75. The last dash may be cut anywhere, so the sum can
    // be off by up to about one dash.
    EXPECT_NEAR(drawn, circle->Path().Subpaths()[0]->GetLength() * 0.75, 6);
}

TEST(Dashes, TinyLengthsDoNotHang)
{
    CVX_VornLineStyle style;
    style.lengths = {1e-9, 1e-9};
    const auto shape = MakeRectangle(0, 0, 10, 10);
    shape->SetDashStyle(&style, true);
    // Dashes this small are given up, and the whole outline of 4 × 10 comes back in one piece.
    ExpectLengths(*shape, {40 * K});
    style.lengths = {};
    shape->SetDashStyle(&style, true); // a solid style drops the dashes
    EXPECT_FALSE(shape->HasDash());
    EXPECT_FALSE(shape->GetDashChild());
}

TEST(PierceMarks, StandAlongTheOutline)
{
    const auto square = MakeRectangle(0, 0, 1, 1);
    const double spacing = 0.25;
    EXPECT_TRUE(square->SetPierceSettings(&spacing, true));
    // A perimeter of 4 at 0.25 apart makes 16 steps, and the closing point makes 17.
    EXPECT_EQ(square->GetEffectivePath().CountPoints(), 17u);
    EXPECT_TRUE(square->GetEffectivePath().Subpaths()[0]->pierce);
    // The pointer leads into the object's own settings, so they have to be read before the old
    // ones are let go.
    EXPECT_TRUE(square->SetPierceSettings(square->GetPierceSettings(), true)); // its own
    EXPECT_EQ(*square->GetPierceSettings(), 0.25);

    const CVX_LatticeSettings lattice; // an object has one effect at most
    square->SetLatticeSettings(&lattice, false);
    EXPECT_FALSE(square->GetPierceSettings());
    EXPECT_FALSE(square->GetGeneratedChild());

    const double tiny = 1e-9;
    square->SetPierceSettings(&tiny, true); // must not hang
    EXPECT_LT(square->GetEffectivePath().CountPoints(), 1000000u);
}

TEST(CutObjects, WhatReachesOutIsMarked)
{
    const auto shape = MakeRectangle(0, 0, 1, 1);
    ObjectLinks outside;
    // A shape that ends exactly on the border is not outside. One path unit further, which is 1 /
    // K here, it is.
    shape->MarkIfOutsideRect(0, 1, 0, 1, outside);
    EXPECT_TRUE(outside.empty() && !shape->IsOutsideArea());
    shape->Translate(1 / K, 0, StoreMatrix);
    shape->MarkIfOutsideRect(0, 1, 0, 1, outside);
    EXPECT_TRUE(outside.size() == 1 && shape->IsOutsideArea());
    shape->SetWeld(true);
    // The larger area would hold the shape, yet a welded shape is passed over: its mark stays and
    // the list does not grow.
    shape->MarkIfOutsideRect(0, 10, 0, 10, outside);
    EXPECT_TRUE(outside.size() == 1 && shape->IsOutsideArea());

    CVX_VornObjectGroup group;
    Add(group, MakeRectangle(0, 0, 1, 1));
    Add(group, MakeRectangle(5, 0, 1, 1));
    outside.clear();
    group.MarkIfOutsideRect(0, 3, 0, 3, outside);
    // One child reaching out marks the group, which is listed itself in place of its children.
    EXPECT_EQ(outside, ObjectLinks{&group});
}

TEST(CutObjects, StandInsGoBeforeTheObject)
{
    const auto shape = MakeRectangle(0, 0, 1, 1);
    CVX_VornObjectShape clipped, welded;
    // The tile names the job as its parent, so an object stored for the job is found through the
    // tile as well.
    const CutJobKey job, tile{&job};
    EXPECT_EQ(shape->GetCutObjectForJob(0, &tile), shape.get());

    shape->SetCutDrawType(CutDrawType::PrintCutCut);
    EXPECT_EQ(shape->GetCutObjectForJob(SkipPrintCutCut, nullptr), nullptr);
    EXPECT_EQ(shape->GetCutObjectForJob(SkipPrintCutPrint, nullptr), shape.get());

    shape->SetWeld(true);
    // A welded shape without a result yields nothing rather than its own outline, which would be
    // cut in addition to the weld. The same holds below for a shape outside the area that has no
    // clipped copy.
    EXPECT_EQ(shape->GetCutObjectForJob(0, nullptr), nullptr);
    shape->GetStandIns().weld_result = &welded;
    EXPECT_EQ(shape->GetCutObjectForJob(0, nullptr), &welded);

    ObjectLinks outside;
    shape->SetWeld(false);
    shape->MarkIfOutsideRect(2, 3, 2, 3, outside);
    EXPECT_EQ(shape->GetCutObjectForJob(0, nullptr), nullptr);
    shape->GetStandIns().clipped_copy = &clipped;
    shape->SetSelected(true, false);
    EXPECT_EQ(shape->GetCutObjectForJob(0, nullptr), &clipped);
    EXPECT_TRUE(clipped.IsSelected());

    ObjectPtr prepared = MakeRectangle(0, 0, 1, 1);
    CVX_VornObject* const for_job = prepared.get();
    shape->SetJobObject(std::move(prepared), &job);
    // The object prepared for the job goes before the clipped copy, which comes back into use when
    // the job's object is removed.
    EXPECT_EQ(shape->GetCutObjectForJob(0, &tile), for_job);
    shape->SetJobObject(nullptr, &job);
    EXPECT_EQ(shape->GetCutObjectForJob(0, &tile), &clipped);
}

TEST(CutObjects, DashesAreTakenOut)
{
    CVX_VornLineStyle style;
    style.lengths = {6, 2};
    const auto shape = MakeRectangle(0, 0, 1, 1);
    shape->SetDashStyle(&style, false);
    std::vector<ObjectPtr> extra;
    EXPECT_TRUE(shape->BuildDash(&extra));
    EXPECT_EQ(extra.size(), 1u);
    EXPECT_EQ(shape->GetCutObjectForJob(0, nullptr), shape->GetDashChild());
    // With TakeDash the caller becomes the owner, hence the smart pointer around the result.
    // Without the flag the shape keeps its dashes. Once they are taken, the shape itself is cut
    // again.
    const ObjectPtr taken(shape->GetCutObjectForJob(TakeDash, nullptr));
    EXPECT_EQ(taken->GetType(), CVX_VornObjectType::Dash);
    EXPECT_EQ(shape->GetCutObjectForJob(0, nullptr), shape.get());
}

TEST(CutObjects, BlackoutsCutTheOuterContour)
{
    const auto ring = MakeRectangle(0, 0, 4, 4);
    ring->Path().AddRectangle({K, K, 2 * K, 2 * K});
    ring->SetStrokeColor(CVX_VornColor::FromColorRef(0x0000FF));
    CVX_VornPathListReference paths;
    // The list is filled anew on each call, so its size goes from 2 to 1 to 0. Blackout drops the
    // inner rectangle, and PrintCutPrint leaves nothing to cut.
    CollectCutPaths(*ring, paths);
    ASSERT_EQ(paths.subpaths.size(), 2u);
    EXPECT_EQ(paths.subpaths[0]->color.red, 1);
    ring->SetStyle(ObjectStyle::Blackout, true);
    CollectCutPaths(*ring, paths);
    EXPECT_EQ(paths.subpaths.size(), 1u);
    ring->SetCutDrawType(CutDrawType::PrintCutPrint);
    CollectCutPaths(*ring, paths);
    EXPECT_TRUE(paths.subpaths.empty());
}

TEST(OwnContours, NodesGoInWhereTheyAreAsked)
{
    const auto line = MakeLines({{0, 0}, {100, 0}});
    line->Scale(2, 2, StoreMatrix);
    const CVX_VornSubpath& subpath = *line->Path().Subpaths()[0];
    // The line is shown from 0 to 200, so a node at 50 lies at 25 before the scaling. Stored there
    // as 50, it would jump to 100 on the refresh. The distance of the given point from the line
    // does not matter.
    ASSERT_TRUE(InsertPathPointOnSegment(50 / K, 10, subpath.Points()[0], subpath.Points()[1]));
    EXPECT_EQ(subpath.Points()[1]->Position(), (Point{50, 0}));
    line->RefreshGeometry(0); // the node stays where it is shown
    EXPECT_EQ(subpath.Points()[1]->Position(), (Point{50, 0}));
    // A point beyond the segment is held to its end.
    EXPECT_TRUE(InsertPathPointOnSegment(1000, 0, subpath.Points()[1], subpath.Points()[2]));
    EXPECT_EQ(subpath.Points()[2]->Position(), (Point{200, 0}));
    EXPECT_FALSE(InsertPathPointOnSegment(0, 0, subpath.Points()[0], nullptr));

    const auto circle = MakeCircle(1, 1, 1);
    const CVX_VornSubpath& round = *circle->Path().Subpaths()[0];
    const double length = round.GetLength();
    // The points 0 to 3 are one curve with two handles, and the spot asked for is the first
    // handle, beside the curve. Splitting a curve adds three points, 13 to 16, and must leave its
    // shape as it was.
    ASSERT_TRUE(InsertPathPointOnSegment(round.Points()[1]->x / K, round.Points()[1]->y / K, round.Points()[0],
                                         round.Points()[3]));
    EXPECT_EQ(round.Points().size(), 16u);
    EXPECT_NEAR(round.GetLength(), length, 0.1);
}

TEST(OwnContours, ImportedPagesAreTurnedOver)
{
    const auto shape = MakeLines({{30, 20}, {40, 20}});
    // The offset comes off first: x is 30 - 10 = 20. Then y is turned over within the height of
    // 100, so 100 - (20 - 5) = 85.
    shape->ApplyPageOffset(10, 5, 100, true);
    EXPECT_EQ(shape->Path().Subpaths()[0]->FirstPoint()->Position(), (Point{20, 85}));
}

// The way of the blade, and where on the material a job is cut.

#include "devices/hpgl/command_builder.h"
#include "devices/hpgl/sign_cutters.h"
#include "platform/system/text.h"
#include "testing/cutter_rig.h"
#include "testing/plotter.h"

#include <gtest/gtest.h>

namespace {

using Type = CVX_VornHpglCommand::Type;

// One builder serves a whole test, so its commands pile up and the blade keeps pointing where the
// last path left it: the order of the AddPath calls matters. The settings are declared before the
// builder because it is constructed with them.
struct HpglBuilder : testing::Test {
    HpglBuilder() { SetBlade(0, 0); }

    void SetBlade(double offset, double overcut)
    {
        tool.offset = offset;
        tool.overcut = overcut;
        builder.SetToolData(&tool);
    }
    // Needs at least one point, since the path starts with a move to points[0]. The result refers
    // into the builder's command list, so use it before adding another path.
    const hpgl::CutPoints& AddPath(const std::vector<Point>& points, bool closed = false)
    {
        builder.MoveTo(points[0]);
        for (size_t i = 1; i < points.size(); ++i)
            builder.LineTo(points[i - 1], points[i]);
        builder.EndPath(closed);
        return builder.GetCommands().back().points;
    }
    const CVX_VornHpglCommand& BeforeLast() const { return builder.GetCommands().end()[-2]; }

    CVX_VornCutterSettings settings;
    CVX_VornCutterSettingsToolData tool;
    CVX_VornHpglCommandBuilder builder{settings};
};

void ExpectPoints(const hpgl::CutPoints& found, const std::vector<Point>& wanted)
{
    ASSERT_EQ(found.size(), wanted.size());
    for (size_t i = 0; i < wanted.size(); ++i)
        EXPECT_LT(Distance(found[i].at, wanted[i]), 0.01) << i << ": " << found[i].at.x << ", " << found[i].at.y;
}

TEST_F(HpglBuilder, TinyLinesAddUp)
{
    std::vector<Point> points;
    for (int i = 0; i <= 9; ++i)
        points.push_back({i * 0.5, 0});
    // The points are 0.5 apart, and a line is cut only once enough of them have added up: 0.5 and
    // 1.0 are dropped, 1.5 is kept, then 3 and 4.5.
    ExpectPoints(AddPath(points), {{0, 0}, {1.5, 0}, {3, 0}, {4.5, 0}});
    // About 1.03 long, which is still too short, so nothing follows the move.
    AddPath({{0, 0}, {0.5, 0.9}});
    EXPECT_EQ(builder.GetCommands().back().type, Type::Move);
}

TEST_F(HpglBuilder, CurvesAreCutUpByTheirLength)
{
    const struct {
        double length;
        CurveResolution resolution;
        size_t pieces;
    } cases[] = {{200, CurveResolution::Low, 6},
                 {20, CurveResolution::Low, 3},
                 {1010, CurveResolution::Low, 20},
                 {1010, CurveResolution::Normal, 25},
                 {1010, CurveResolution::High, 50}};
    for (const auto& [length, resolution, pieces] : cases) {
        settings.curve_resolution = resolution;
        // Control points at even thirds make the curve a straight line of exactly the length in
        // the table. The number of pieces doesn't grow in proportion: at low resolution 20 gives
        // 3, 200 gives 6 and 1010 gives 20.
        builder.CurveTo({}, {length / 3, 0}, {length * 2 / 3, 0}, {length, 0});
        builder.EndPath(false);
        EXPECT_EQ(builder.GetCommands().back().points.size(), pieces + 1) << length;
    }
}

TEST_F(HpglBuilder, AClosedPathStartsWhereTheBladePointsAndIsOvercutOnceAroundAtMost)
{
    const std::vector<Point> square = {{0, 0}, {100, 0}, {100, 100}, {0, 100}, {0, 0}};
    SetBlade(0, 130);
    // The edge from {100, 0} to {100, 100} is cut first. After the full 400 around, the overcut of
    // 130 covers that edge again and 30 of the next, which ends it at {70, 100}.
    ExpectPoints(AddPath(square, true), {{100, 0}, {100, 100}, {0, 100}, {0, 0}, {100, 0}, {100, 100}, {70, 100}});
    SetBlade(0, 5000); // the blade now points to the left
    // The edge that runs left, from {100, 100}, now comes first. An overcut of 5000 stops after
    // one more round of 400, back at the starting point.
    ExpectPoints(AddPath(square, true),
                 {{100, 100}, {0, 100}, {0, 0}, {100, 0}, {100, 100}, {0, 100}, {0, 0}, {100, 0}, {100, 100}});
    ExpectPoints(AddPath({{0, 0}, {100, 0}}), {{0, 0}, {100, 0}});
}

TEST_F(HpglBuilder, TheHolderGoesAheadAndAroundCorners)
{
    SetBlade(10, 0);
    // The holder runs 10 ahead of the blade, so a cut from 0 to 100 takes it from 10 to 110. At
    // the corner it swings around {100, 0} in steps of 22 degrees: 22, 44, 66, 88 and then 90. The
    // ends of the arc are also ends of lines, hence the double points. The last edge goes straight
    // on and needs no arc.
    ExpectPoints(AddPath({{0, 0}, {100, 0}, {100, 100}, {100, 108}}), {{10, 0},
                                                                       {110, 0},
                                                                       {110, 0},
                                                                       {109.27, 3.75},
                                                                       {107.19, 6.95},
                                                                       {104.07, 9.14},
                                                                       {100.35, 9.99},
                                                                       {100, 10},
                                                                       {100, 10},
                                                                       {100, 110},
                                                                       {100, 118}});
    EXPECT_EQ(BeforeLast().type, Type::Move);

    AddPath({{0, 0}, {17, 98}}); // 10 degrees from where the blade points
    EXPECT_EQ(BeforeLast().type, Type::Move);
    AddPath({{0, 0}, {0, 100}});
    AddPath({{500, 0}, {600, 0}});
    EXPECT_EQ(BeforeLast().type, Type::CutLineStart);
    // The blade pointed along y and is about to cut along x, so it is first turned around the
    // start {500, 0}, here in steps of 20 degrees: 20, 40, 60, 80 and then 90.
    ExpectPoints(BeforeLast().points,
                 {{500, 10}, {503.42, 9.40}, {506.43, 7.66}, {508.66, 5}, {509.85, 1.74}, {510, 0}});
}

TEST_F(HpglBuilder, APenIsNeverCompensated)
{
    tool.SetHolderKind(HolderKind::Pen);
    SetBlade(10, 20);
    ExpectPoints(AddPath({{0, 0}, {0, 100}, {100, 100}, {0, 0}}, true), {{0, 0}, {0, 100}, {100, 100}, {0, 0}});
}

TEST_F(HpglBuilder, WithoutToolDataTheModelsBladeCounts)
{
    CutterRig rig(L"quorvanta");
    rig.tool().offset = 7;
    CVX_VornHpglCommandBuilder own(rig.settings());
    own.SetToolData(nullptr);
    own.LineTo({0, 0}, {100, 0});
    own.EndPath(false);
    ExpectPoints(own.GetCommands().back().points, {{7, 0}, {107, 0}});
}

// Whole jobs

SimulatedPlotter Cut(CutterRig& rig, double blade_offset = 0)
{
    // Both values are overwritten on each call, so a test that wants an overcut of its own has to
    // call rig.Cut() itself.
    rig.tool().offset = blade_offset;
    rig.tool().overcut = 0;
    rig.machine.Forget();
    EXPECT_TRUE(rig.Cut());
    // The plotter is given the same offset, so its cuts are the way of the blade and can be
    // compared with the design, although the bytes hold the way of the holder.
    return SimulatedPlotter(blade_offset).Read(rig.machine.bytes);
}

TEST(HpglJob, ALargeBladeFollowsLinesInEveryDirection)
{
    CutterRig rig(L"quorvanta");
    const Polylines design = {
        {{100, 100}, {100, 900}, {900, 900}}, {{2000, 500}, {1500, 300}}, {{3000, 900}, {3000, 100}, {3500, 800}}};
    for (const auto& line : design)
        rig.AddLinesInSteps(line);
    const SimulatedPlotter plotter = Cut(rig, 40);
    EXPECT_LT(GetFarthestDistance(plotter.cuts, design), 6);
    EXPECT_LT(GetFarthestDistance(design, plotter.cuts), 6);
    if (const char* picture = std::getenv("PLOT_PICTURE"))
        plotter.SavePicture(FromUtf8(picture));
    // The cross-check: without compensation the same corner is off by more than 30, so the limit
    // of 6 above does tell the two apart.
    EXPECT_GT(GetFarthestDistance(design, SimulatedPlotter(40).Read("U100,100;D100,900;D900,900;").cuts), 30);
}

TEST(HpglJob, TheBladeTurnsFromWhereAShortLastEdgeHasLeftIt)
{
    CutterRig rig(L"quorvanta");
    // The last edge of the first line is only 3 long, a quarter of the offset, and bends by some 9
    // degrees. The turn towards the second line has to start from the angle the blade really has,
    // not from the direction of that edge.
    const Polylines design = {{{1000, 1016}, {1100, 1000}, {1103, 1000}}, {{1300, 1200}, {1200, 1100}}};
    for (const auto& line : design)
        rig.AddLinesInSteps(line);
    EXPECT_LT(GetFarthestDistance(Cut(rig, 12).cuts, design), 3);
}

TEST(HpglJob, TheBladeTurnsWithTheForceOfWhatItIsAboutToCut)
{
    CutterRig rig(L"silverbullet");
    rig.settings().software_speed = true;
    rig.AddLinesInSteps({{1000, 1000}, {2000, 1000}}).SetCutDrawType(CutDrawType::Score);
    rig.AddLinesInSteps({{3000, 3000}, {3000, 2000}});
    Cut(rig, 12);
    // Up to the last US command only the first line may be cut. A turn sent before it would be
    // made with the force for scoring and would show up here as a second cut.
    const std::string before_the_last_force = rig.machine.bytes.substr(0, rig.machine.bytes.rfind("US"));
    EXPECT_EQ(SimulatedPlotter(12).Read(before_the_last_force).cuts.size(), 1u) << rig.machine.bytes;
}

TEST(HpglJob, CutModesPlaceIt)
{
    const Point room = {40, 40}; // for holders, of machines that know nothing below 0
    for (const auto& [brand, start] : {std::pair(L"quorvanta", Point()),
                                       {L"goldcut", room},
                                       {L"plottergeneric", room},
                                       {L"copam", room},
                                       {L"cutok", room},
                                       {L"ramtin", {}},
                                       {L"Roland", {}},
                                       {L"gccicraft", {}},
                                       {L"knkorbit", {}}}) {
        for (const MatOrientation orientation : {MatOrientation::Vertical, MatOrientation::Horizontal}) {
            SCOPED_TRACE(testing::PrintToString(brand) + std::to_string(static_cast<int>(orientation)));
            CutterRig rig(brand);
            rig.SetOrientation(orientation);
            rig.AddLinesInSteps({{3000, 2000}, {4000, 2000}, {4000, 2600}});
            // The design measures 1000 by 600. Center puts its middle at 0, so it reaches from
            // {-500, -300} to {500, 300}, whichever way the mat lies.
            for (const auto& [mode, corner] : {std::pair(CutMode::Origin, start), {CutMode::Center, {-500, -300}}}) {
                rig.jobs.choices.place = mode;
                const Bounds cut = Cut(rig).GetCutBounds();
                EXPECT_LT(Distance({cut.left, cut.top}, corner), 1.5) << cut.left << " " << cut.top;
                EXPECT_LT(Distance({cut.right, cut.bottom}, corner + Point{1000, 600}), 1.5);
            }
        }
    }
}

TEST(HpglJob, NoCornerAtTheOriginIsCutOff)
{
    for (const wchar_t* brand : {L"copam", L"plottergeneric", L"goldcut"}) {
        CutterRig rig(brand);
        rig.jobs.choices.place = CutMode::Origin;
        rig.AddLinesInSteps({{1000, 1000}, {1000, 3000}, {3000, 3000}, {3000, 1000}}, true);
        const SimulatedPlotter plotter = Cut(rig, 20);
        const Bounds cut = plotter.GetCutBounds();
        const Polylines corner = {{{cut.left, cut.top}}};
        EXPECT_LT(GetFarthestDistance(corner, plotter.cuts), 4);
        EXPECT_LT(Distance({cut.left, cut.top}, {40, 40}), 4);
    }
}

// Its axes start at the top of the mat, but in this mode the head is set on the lower left corner of the design.
TEST(HpglJob, AJanomeCutsFromTheCornerThatThePreviewShows)
{
    CutterRig rig(L"janome");
    rig.tool().offset = rig.tool().overcut = 0;
    rig.jobs.choices.place = CutMode::Origin;
    rig.AddLines({{3, 5}, {3, 4}, {5, 4}});
    ASSERT_TRUE(rig.Cut());
    // The design is in inches of 1016 steps, with y growing downwards, so {3, 5} is the lower left
    // corner and becomes 0,0. One inch up makes the first number 1016, then two inches to the
    // right make the second one 2032.
    EXPECT_TRUE(rig.machine.bytes.ends_with("U0,0;D1016,0 ,1016,2032 U0,0;!PG;")) << rig.machine.bytes;
}

TEST(HpglJob, GccPathsGrowAtBothEndsByTheOvercutOfTheList)
{
    for (const wchar_t* brand : {L"gcc", L"gccicraft"}) {
        CutterRig rig(brand);
        rig.AddLinesInSteps({{1000, 1000}, {2000, 1000}});
        EXPECT_EQ(Cut(rig).cuts, (Polylines{{{1000, 1000}, {2000, 1000}}}));
        rig.tool().overcut_index = 4; // 1 mm
        rig.machine.Forget();
        ASSERT_TRUE(rig.Cut());
        // 1 mm is 40 steps, so the line starts at 960 and ends at 2040. The plain overcut is still
        // 0 from Cut(), so this growth comes from the index alone.
        EXPECT_NE(rig.machine.bytes.find("PU960,1000;PD1000,1000;PD2000,1000;PD2040,1000;"), std::string::npos);
    }
}

TEST(HpglJob, CopiesRunInASerpentine)
{
    for (const auto& [brand, starts] :
         {std::pair(L"quorvanta", std::vector<Point>{{0, 0}, {0, 1116}, {0, 2232}, {708, 2232}, {708, 1116}, {708, 0}}),
          {L"knk_force", {{0, 0}, {708, 0}, {1416, 0}, {1416, 1116}, {708, 1116}, {0, 1116}}},
          {L"pazzlesmighty", {{0, 0}}}}) {
        CutterRig rig(brand);
        rig.settings().SetStepsPerInch(1016);
        rig.AddLinesInSteps({{0, 0}, {200.1, 100.1}});
        // At 1016 steps an inch the copies stand 200.1 + 508 = 708.1 apart in x and 100.1 + 1016 =
        // 1116.1 in y. The three run along y on the first machine and along x on the second, and
        // the next row goes back from where they ended. The third machine cuts a single copy.
        rig.jobs.copies = {.enabled = true, .across = 3, .down = 2, .column_spacing = 1, .row_spacing = 0.5};
        std::vector<Point> found;
        for (const auto& cut : Cut(rig).cuts)
            found.push_back(cut[0]);
        EXPECT_EQ(found, starts);
        EXPECT_EQ(rig.progress.position, rig.progress.range);
    }
}

TEST(HpglJob, MirroredJobsOfOneSheetStillMeet)
{
    CutterRig rig(L"quorvanta");
    rig.AddLinesInSteps({{1000, 1000}, {1000, 1200}, {1500, 1200}});
    rig.jobs.choices.mirror_horizontally = true;
    EXPECT_EQ(Cut(rig).cuts, (Polylines{{{1000, 1200}, {1000, 1000}, {1500, 1000}}}));

    CVX_VornObjectShape& other = rig.AddLinesInSteps({{1000, 2000}, {1000, 3000}});
    const JobRecord record = rig.MakeRecord();
    rig.jobs.AddJob(record.job->Clone()).objects = {&other};
    // The second shape now belongs to the other job only. The first is still mirrored within the
    // bounds of both, 1000 to 3000, so 1000 becomes 3000 and 1200 becomes 2800. Within its own
    // bounds it would end up between 1000 and 1200, as above.
    std::erase(record.job->objects, &other);
    rig.machine.Forget();
    EXPECT_TRUE(rig.device->StartJob(record, nullptr));
    EXPECT_EQ(SimulatedPlotter().Read(rig.machine.bytes).cuts, (Polylines{{{1000, 3000}, {1000, 2800}, {1500, 2800}}}));
}

TEST(HpglJob, SummaLeavesFlexCutForTheNextCopy)
{
    CutterRig rig(L"summa");
    rig.settings().software_speed = false;
    rig.AddLinesInSteps({{0, 0}, {100, 0}});
    rig.AddLinesInSteps({{0, 50}, {100.1, 50.1}}).SetCutDrawType(CutDrawType::FlexCut);
    rig.jobs.copies = {.enabled = true, .across = 2, .column_spacing = 0};
    Cut(rig);
    // The second copy lies 50.1 further on, so its plain line falls on the flex cut of the first.
    // It needs the second P0, or it would be cut with P6 still in force.
    EXPECT_EQ(rig.machine.bytes,
              "IN;PA;P0;PU0,0;PD100,0;P6;PU0,50;PD100,50;P0;PU0,50;PD100,50;P6;PU0,100;PD100,100;PU0,0; PG;");
}

TEST(HpglJob, ThePassesOfTheKnkForceGoDeeperWithTheSecondHead)
{
    CutterRig rig(L"knk_force");
    rig.AddLinesInSteps({{100, 2000}, {500, 2000}}).SetTool(1);
    CVX_VornCutterSettingsToolData& tool = *rig.settings().GetCutTool(1);
    rig.settings().SetActiveTool(1, HolderKind::Blade);
    tool.offset = tool.speed = tool.up_speed = 0;
    tool.plunge_speed = tool.lift_speed = 3;
    tool.passes = 3;
    tool.start_depth = 10;
    tool.end_depth = 40;
    Cut(rig);
    const std::string line = "U 100,222;D 500,222;";
    // Three passes from 10 to 40 are 15 apart: 310, 325 and 340. The starting depth is sent again
    // before each.
    EXPECT_EQ(rig.machine.bytes, "LED 255,255,255;tool=1; us=25; ds=25; ps=3; ls=3;dp=310;dp=310;" + line +
                                     "dp=310;dp=325;" + line + "dp=310;dp=340;" + line + "U 0,0;");
}

TEST(HpglJob, APerforationIsDots)
{
    CutterRig rig(L"quorvanta");
    rig.AddLinesInSteps({{0, 0}, {100, 0}, {200, 0}}).Path().Subpaths()[0]->pierce = true;
    // The blade goes down at each of the three points themselves: the offset of 12 is not added.
    EXPECT_EQ(Cut(rig, 12).cuts.size(), 3u);
    EXPECT_TRUE(rig.machine.bytes.ends_with("U0,0;D0,0;U100,0;D100,0;U200,0;D200,0;U0,0;@;")) << rig.machine.bytes;
}

} // namespace

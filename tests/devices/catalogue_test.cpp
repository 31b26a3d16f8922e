// Every model of the catalogue cuts a page.

#include "each_model.h"
#include "testing/plot_job.h"

#include <gtest/gtest.h>
#include <numbers>

namespace {

// A square, a circle and an "F" of 5 mm; the outlines in inches
Polylines AddDesign(CutterRig& rig)
{
    Polylines design = {{{1, 1}, {1.5, 1}, {1.5, 1.5}, {1, 1.5}}, {}, {}};
    for (const Point corner : {Point{0, 0}, {6, 0}, {6, 2}, {2, 2}, {2, 4}, {5, 4}, {5, 6}, {2, 6}, {2, 10}, {0, 10}})
        design[1].push_back(Point{2, 1.2} + corner * 0.02);
    rig.AddLines(design[0], true);
    rig.AddLines(design[1], true);
    rig.AddCircle({1.5, 2}, 0.25);
    for (int i = 0; i < 48; ++i)
        design[2].push_back(Point{1.5, 2} +
                            Point{std::cos(i * std::numbers::pi / 24), std::sin(i * std::numbers::pi / 24)} * 0.25);
    for (auto& outline : design)
        outline.push_back(outline[0]);
    return design;
}

void ExpectCut(CutterRig& rig, Polylines design)
{
    ASSERT_TRUE(rig.Cut()) << "error " << static_cast<int>(rig.device->error_code);
    for (auto& outline : design) {
        for (Point& point : outline)
            point = rig.ToSteps(point);
    }
    const SimulatedPlotter plotter = PlotJob(rig.cutter, rig.machine.bytes);
    const double tolerance = 0.15 / 25.4 * rig.settings().steps_per_inch_x;
    EXPECT_LE(GetFarthestDistance(design, plotter.cuts), tolerance) << "is left uncut";
    EXPECT_LE(GetFarthestDistance(plotter.cuts, design), tolerance) << "is cut beside the design";
    EXPECT_TRUE(!plotter.blade_down || rig.cutter.brand.key == L"gccicraft") << "only its page end lifts the blade";
    EXPECT_EQ(plotter.broken_commands, 0);
    EXPECT_FALSE(rig.machine.is_open);
}

TEST(Catalogue, EveryModelCutsTheDesignWhereItLies)
{
    for (const MatOrientation orientation : {MatOrientation::Vertical, MatOrientation::Horizontal}) {
        ForEachModel([&](CutterRig& rig) {
            rig.SetOrientation(orientation);
            ExpectCut(rig, AddDesign(rig));
        });
    }
}

TEST(Catalogue, EveryBladeBeginsAtTheOriginPoint)
{
    ForEachModel([](CutterRig& rig) {
        if (!rig.settings().capabilities.Has(Capability::CutModeList))
            return;
        rig.jobs.choices.place = CutMode::Origin;
        AddDesign(rig);
        std::vector<Point> corners;
        for (const double offset : {5, 25}) {
            rig.tool().offset = offset;
            rig.machine.Forget();
            ASSERT_TRUE(rig.Cut());
            const Bounds cut = PlotJob(rig.cutter, rig.machine.bytes).GetCutBounds();
            corners.push_back({cut.left, cut.top});
        }
        EXPECT_LT(Distance(corners[0], corners[1]), 4);
    });
}

TEST(Catalogue, NoLineLiesAStepBelowTheOriginPoint)
{
    ForEachModel([](CutterRig& rig) {
        if (!rig.settings().capabilities.Has(Capability::CutModeList) || rig.cutter.brand.id == Brand::Janome)
            return; // that one counts downwards
        rig.SetOrientation(MatOrientation::Horizontal);
        rig.jobs.choices.place = CutMode::Origin;
        rig.tool().offset = rig.tool().overcut = 0;
        for (const double corner : {1.0004, -1.4996}) { // on the mat, and beyond it
            rig.page().Root().RemoveChildren([](const CVX_VornObject&) { return true; });
            rig.AddLines({{corner, corner}, {2.0007, corner}, {2.0007, 3.0007}, {corner, 3.0007}}, true);
            rig.machine.Forget();
            ASSERT_TRUE(rig.Cut());
            const Bounds cut = PlotJob(rig.cutter, rig.machine.bytes).GetCutBounds();
            EXPECT_GE(std::min(cut.left, cut.top), 0) << corner;
        }
    });
}

TEST(Catalogue, EveryModelCutsEachMaterialWithItsOwnValues)
{
    ForEachModel([](CutterRig& rig) {
        rig.settings().software_speed = true;
        rig.job_options.by_material = true;
        rig.AddCircle({1, 1}, 0.5);
        CVX_VornObject& other = rig.AddCircle({3, 1}, 0.5);
        const auto cut_with = [&](int32_t level) {
            CVX_VornCutMaterialPreset& preset = *rig.cutter.GetMaterialPresetAt(0);
            preset.speed = preset.pressure = level;
            other.SetCutMaterialPreset(&preset);
            rig.machine.Forget();
            rig.machine.replies = UsualReplies(rig.cutter.brand.id);
            EXPECT_TRUE(rig.Cut());
            return rig.machine.bytes;
        };
        if (cut_with(2) == cut_with(3)) {
            EXPECT_GT(rig.jobs.jobs.size(), 1u); // else they share a job
        }
    });
}

TEST(Catalogue, EveryModelPerforatesWithDots)
{
    ForEachModel([](CutterRig& rig) {
        const std::vector<Point> dots = {{1, 1}, {2, 1}, {3, 1}, {3, 2}, {2, 2}, {1, 2}};
        rig.AddLines(dots, true).Path().Subpaths()[0]->pierce = true;
        ASSERT_TRUE(rig.Cut());
        const double step = rig.settings().steps_per_inch_x;
        Polylines holes;
        for (const Point dot : dots)
            holes.push_back({rig.ToSteps(dot)});
        const SimulatedPlotter plotter = PlotJob(rig.cutter, rig.machine.bytes);
        EXPECT_LT(GetFarthestDistance(plotter.cuts, holes), 0.1 * step);
        EXPECT_LT(GetFarthestDistance(holes, plotter.cuts), 0.1 * step);
    });
}

} // namespace

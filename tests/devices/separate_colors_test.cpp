// Colors that are cut one by one, each from a sheet of its own, and pen lines: laid on each other they are the mat.

#include "platform/system/text.h"
#include "testing/binary_protocols.h"
#include "testing/cutter_rig.h"
#include "testing/plot_job.h"

#include <gtest/gtest.h>

namespace {

constexpr uint32_t red = 0x0000FF, green = 0x00FF00, blue = 0xFF0000;

void Paint(CVX_VornObject& object, uint32_t color)
{
    object.SetFillColor(CVX_VornColor::FromColorRef(color));
}

// In inches: a red sheet with a hole, a green piece that fills it, something blue in the corner, and a red line
void AddDesign(CutterRig& rig)
{
    const std::vector<Point> hole = {{3, 2}, {4, 2.2}, {3.6, 3.1}};
    CVX_VornObjectShape& sheet = rig.AddLines({{1, 1}, {5, 1}, {5, 4}, {1, 4}}, true);
    sheet.Path().MoveTo(hole[0] * 96);
    for (const Point corner : {hole[1], hole[2]})
        sheet.Path().LineTo(corner * 96);
    sheet.Path().EndSubpath(Ending::Close);
    sheet.UpdateBoundsFromPath();
    Paint(sheet, red);
    Paint(rig.AddLines(hole, true), green);
    Paint(rig.AddCircle({7, 6}, 0.5), blue);
    CVX_VornObject& line = rig.AddLines({{1.5, 1.5}, {2.5, 3}, {2, 3.5}});
    Paint(line, red);
    line.SetCutDrawType(CutDrawType::Draw);
}

Polylines GetOutlines(CVX_VornPage& page)
{
    Polylines outlines;
    for (const ObjectPtr& object : page.Root().Children()) {
        for (const auto& contour : object->Path().Subpaths()) {
            std::vector<Point>& outline = outlines.emplace_back(1, contour->FirstPoint()->Position() / 96);
            for (const PathSegment& segment : contour->Segments()) {
                for (int i = 1; segment.IsCurve() && i < 16; ++i)
                    outline.push_back(segment.Bezier().PointAt(i / 16.0) / 96);
                outline.push_back(segment.end->Position() / 96);
            }
            if (contour->closed)
                outline.push_back(outline.front());
        }
    }
    return outlines;
}

TEST(SeparateColors, FitOntoEachOtherWhenTheyAreMirrored)
{
    for (int variant = 0; variant < 24; ++variant) {
        constexpr const wchar_t* brands[] = {
            L"quorvanta", L"graphtec",  L"silhouette_cameo", L"silhouette_cameo3", L"Roland",
            L"gcc",       L"knk_force", L"pazzles",          L"pazzlesvue",        L"Gerber",
            L"summa",     L"janome"};
        const wchar_t* brand = brands[variant / 2];
        SCOPED_TRACE(testing::Message() << ToUtf8(brand) << ", variant " << variant);
        CutterRig rig(brand);
        rig.SetOrientation(variant % 2 ? MatOrientation::Horizontal : MatOrientation::Vertical);
        AddDesign(rig);
        rig.tool().prompt = true; // the line is a pen's
        rig.job_options.color_mode = JobSplit::Separate;
        rig.jobs.choices.mirror_horizontally = true;
        JobRecord record = rig.MakeRecord();
        ASSERT_EQ(rig.jobs.jobs.size(), 4u);

        Polylines together, one_by_one;
        const auto cut_jobs = [&](Polylines& sheets) {
            for (const auto& job : rig.jobs.jobs) {
                record.job = job.get();
                rig.machine.Forget();
                rig.machine.replies = UsualReplies(rig.cutter.brand.id);
                ASSERT_TRUE(rig.device->StartJob(record, nullptr));
                for (std::vector<Point>& cut : PlotJob(rig.cutter, rig.machine.bytes, job->tool_kind).cuts) {
                    std::ranges::transform(cut, cut.begin(), [&](Point steps) { return rig.FromSteps(steps); });
                    sheets.push_back(std::move(cut));
                }
            }
        };
        cut_jobs(together);
        const auto& colors = rig.jobs.color_groups.GetGroups();
        for (const auto& chosen : colors) { // the others are cut another day
            for (const auto& color : colors)
                color->enabled = color == chosen;
            rig.jobs.BuildJobs(rig.job_options, rig.cutter);
            cut_jobs(one_by_one);
        }
        Polylines mat = GetOutlines(rig.page());
        const Bounds design = rig.page().Root().GetBounds();
        for (std::vector<Point>& outline : mat)
            std::ranges::transform(outline, outline.begin(), [&](Point at) {
                return Point{design.Center().x / 48 - at.x, at.y};
            });
        constexpr double tolerance = 0.15 / 25.4, every = 0.02;
        for (const Polylines& sheets : {together, one_by_one}) {
            EXPECT_LE(GetFarthestDistance(mat, sheets, every), tolerance);
            EXPECT_LE(GetFarthestDistance(sheets, mat, every), tolerance);
        }
    }
}

TEST(PenAndBlade, MeetAgainWhenEachBeginsAtTheOrigin)
{
    for (const bool mirrored : {false, true}) {
        CutterRig rig(L"quorvanta");
        rig.jobs.choices.place = CutMode::Origin;
        rig.jobs.choices.mirror_horizontally = mirrored;
        const CVX_VornObject& card = rig.AddLines({{1, 1}, {5, 1}, {5, 4}, {1, 4}}, true);
        CVX_VornObject& line = rig.AddLines({{2, 2}, {3, 2}, {3, 2.5}});
        line.SetCutDrawType(CutDrawType::Draw);
        const auto cut_with = [&](HolderKind kind) {
            rig.settings().SetActiveTool(0, kind);
            rig.machine.Forget();
            EXPECT_TRUE(rig.Cut());
            return PlotJob(rig.cutter, rig.machine.bytes, kind).GetCutBounds().Center();
        };
        const Point way = cut_with(HolderKind::Pen) - cut_with(HolderKind::Blade);
        Point on_mat = (line.GetBounds().Center() - card.GetBounds().Center()) / 96;
        if (mirrored)
            on_mat.x = -on_mat.x;
        EXPECT_LT(Distance(way, rig.ToSteps(on_mat) - rig.ToSteps({})), 5);
    }
}

// The end of a page makes the place of the head the origin.
TEST(PenAndBlade, MeetWhateverTheMachineIsToDoAtTheEnd)
{
    for (const wchar_t* brand : {L"quorvanta", L"uscutter", L"knk_force"}) {
        for (const EndAction end_action : {EndAction::Rewind, EndAction::Advance, EndAction::Nothing}) {
            SCOPED_TRACE(testing::Message() << ToUtf8(brand) << ", " << static_cast<int>(end_action));
            CutterRig rig(brand);
            rig.AddLines({{0.5, 0.5}, {11, 11.5}}).SetCutDrawType(CutDrawType::Draw);
            rig.AddCircle({7, 6}, 0.5);
            rig.tool().prompt = true;
            rig.jobs.choices.end_action = end_action;
            JobRecord record = rig.MakeRecord();
            ASSERT_EQ(rig.jobs.jobs.size(), 2u);
            Point origin;
            std::vector<Point> centers;
            double end = 0; // of the material that was used
            for (const auto& job : rig.jobs.jobs) {
                record.job = job.get();
                rig.machine.Forget();
                ASSERT_TRUE(rig.device->StartJob(record, nullptr));
                const SimulatedPlotter plotter = PlotJob(rig.cutter, rig.machine.bytes, job->tool_kind);
                centers.push_back(plotter.GetCutBounds().Center() + origin);
                end = std::max(end, rig.cutter.brand.id == Brand::KnkForce ? plotter.GetCutBounds().bottom
                                                                           : plotter.GetCutBounds().right);
                origin = origin + plotter.position;
            }
            EXPECT_LT(Distance(centers[0], rig.ToSteps({5.75, 6})), 5);
            EXPECT_LT(Distance(centers[1], rig.ToSteps({7, 6})), 30);
            if (end_action == EndAction::Advance) {
                EXPECT_GT(std::max(origin.x, origin.y), end);
            }
        }
    }
}

TEST(Advance, EndsBehindTheWorkOfBothHeads)
{
    CutterRig rig(L"knk_force");
    rig.jobs.choices.end_action = EndAction::Advance;
    rig.settings().advance_distance = 1;
    rig.settings().SetActiveTool(1, HolderKind::Blade);
    rig.AddLinesInSteps({{100, 100}, {100, 3000}});
    rig.AddLinesInSteps({{500, 2000}, {500, 4000}}).SetTool(1);
    const auto get_first_cut = [&] {
        rig.machine.Forget();
        EXPECT_TRUE(rig.Cut());
        return PlotJob(rig.cutter, rig.machine.bytes).cuts[0][0].y;
    };
    const double first = get_first_cut();
    EXPECT_NEAR(rig.settings().origin_offset_y, 4000 + 1016, 20);
    EXPECT_NEAR(get_first_cut() - first, 4000 + 1016, 20);
}

} // namespace

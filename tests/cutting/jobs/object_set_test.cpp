#include "cut_page.h"
#include "cutting/jobs/tiling.h"
#include "document/effects/effect_settings.h"
#include "document/pictures/image_object.h"
#include "document/style/line_style.h"
#include "imaging/image.h"
#include "platform/system/cancel.h"

#include <numbers>

namespace {

struct Prepared : CutPage {
    CVX_VornObject& Welded(double x, double y, double width = 2, double height = 2)
    {
        CVX_VornObject& object = Add(root, MakeRectangle(x, y, width, height));
        object.SetWeld(true);
        return object;
    }

    static CVX_VornLineStyle* Dashes() // of a quarter of an inch, and as long gaps
    {
        static CVX_VornLineStyle style = {{24, 24}, 2};
        return &style;
    }
};

TEST_F(Prepared, ShapesThatOverlapAreCutAsOneOutline)
{
    Welded(1, 1);
    Welded(2, 1);
    Welded(4.0002, 1);                     // touches them but for a rounding
    CVX_VornObject& alone = Welded(11, 5); // over the edge of the mat
    Welded(20, 1);
    Welded(21, 1);
    root.SetCutDrawType(CutDrawType::Score);

    const Recorder cut = Cut();
    ASSERT_FALSE(cut.strokes.empty());
    EXPECT_NEAR(cut.strokes[0].length, 14, 0.01);
    EXPECT_EQ(cut.strokes[0].action, 'S');
    EXPECT_NEAR(cut.Length(), 14 + 4, 0.01);
    bool weld = false;
    EXPECT_EQ(root.IsWeld(weld), Agreement::Same);
    EXPECT_TRUE(weld);

    EXPECT_NEAR(Cut({.clip = false}).Length(), 14 + 8 + 10, 0.01) << "nothing is left of the clipping before";
    EXPECT_EQ(list.object_set->Prepared()[1], &alone);
    EXPECT_NEAR(Cut({.weld = false, .clip = false}).Length(), 6 * 8, 0.01);

    root.RemoveAllChildren();
    CVX_VornObject &card = Welded(1, 1), &other = Welded(2, 1);
    other.SetDashStyle(Dashes(), false);
    card.SetDashStyle(Dashes(), false);
    EXPECT_LT(Cut().Length(), 6);
    card.SetDashStyle(nullptr, false);
    EXPECT_NEAR(Cut().Length(), 10, 0.01) << "a dashed line on a shape makes no perforation of its outline";

    const CVX_RhinestoneSettings stones = {.sizemm = 2, .spacingmm = 3};
    const double spacing = 0.1;
    card.SetRhinestoneSettings(&stones, true);
    other.SetPierceSettings(&spacing, true);
    Welded(2, 1.5);
    Cut();
    EXPECT_EQ(list.object_set->Prepared().size(), 3u) << "a union would spoil the holes of stones and needles";
}

TEST_F(Prepared, OnlyWhatGoesOntoOneSheetWithOneToolIsWelded)
{
    const CVX_VornCutMaterialPreset vinyl(L"vinyl", 1, 1, PresetType::Cut);
    CVX_VornObject &tag = Welded(1, 1, 3, 3), &name = Welded(2, 2, 3, 3);
    const auto is_welded = [&](const CVX_VornCutPrepareOptions& options) {
        list.Build(page, *cutter, options);
        return list.object_set->Prepared().size() == 1;
    };
    const struct {
        const char* what;
        std::function<void(CVX_VornObject&)> set;
        CVX_VornCutPrepareOptions apart;
    } cases[] = {
        {"color", [](auto& object) { object.SetFillColor(CVX_VornColor::FromColorRef(255)); }, {.each_color = true}},
        {"selection", [](auto& object) { object.SetSelected(true, false); }, {.selection_only = true}},
        {"material", [&](auto& object) { object.SetCutMaterialPreset(&vinyl); }, {.each_material = true}},
        {"holder", [](auto& object) { object.SetTool(1); }, {.holders = 2}},
    };
    for (const auto& [what, set, apart] : cases) {
        EXPECT_TRUE(is_welded(apart)) << what;
        set(name);
        EXPECT_FALSE(is_welded(apart)) << what;
        EXPECT_TRUE(is_welded({})) << what;
        set(tag);
    }
    EXPECT_TRUE(is_welded({.each_color = true, .by_stroke = true}));
    tag.SetCutDrawType(CutDrawType::PrintCutCut);
    EXPECT_TRUE(is_welded({})) << "the blade does both";

    name.SetCutDrawType(CutDrawType::Draw);
    EXPECT_FALSE(is_welded({}));
    tag.SetCutDrawType(CutDrawType::Draw);
    name.SetStrokeColor(CVX_VornColor::FromColorRef(255));
    EXPECT_TRUE(is_welded({}));
    EXPECT_FALSE(is_welded({.each_pen = true}));
}

TEST_F(Prepared, AWeldedShapeLosesTheLinesInItsFill)
{
    using Contours = std::vector<std::vector<Point>>;
    const Contours star = {{{1, 2}, {5, 2}, {1.8, 4.4}, {3, 0.6}, {4.2, 4.4}}};
    const Contours rows = {{{1, 1}, {4, 1}, {4, 2}, {1, 2}}, {{2, 2}, {5, 2}, {5, 3}, {2, 3}}};
    const Contours slot = {{{1, 1}, {2, 1}, {2, 2}, {2, 1}, {4, 1}, {4, 3}, {1, 3}}};
    const struct {
        const char* what;
        const Contours& contours;
        FillRule rule;
        FillType fill;
        double hidden; // inches
    } cases[] = {
        {"star", star, FillRule::Winding, FillType::Color, 5 * 0.94},
        {"star with a hole", star, FillRule::EvenOdd, FillType::Color, 0},
        {"star of lines", star, FillRule::Winding, FillType::None, 0},
        {"rows", rows, FillRule::EvenOdd, FillType::Color, 4},
        {"slot", slot, FillRule::Winding, FillType::Color, 0},
    };
    for (const auto& each : cases) {
        root.RemoveAllChildren();
        auto& shape = Add<CVX_VornObjectShape>(root);
        for (const std::vector<Point>& corners : each.contours) {
            for (const Point corner : corners)
                shape.Path().LineTo(corner * K);
            shape.Path().EndSubpath(Ending::Close);
        }
        shape.SetFillType(each.fill);
        shape.SetFillRule(each.rule);
        const double whole = Cut().Length();
        shape.SetWeld(true);
        EXPECT_NEAR(whole - Cut().Length(), each.hidden, each.hidden ? 0.05 : 0) << each.what;
    }
}

TEST_F(Prepared, PicturesShowWeldedPartsInTheirColorsAndOrder)
{
    const auto count = [&](std::initializer_list<uint32_t> colors, double second_left = 1.5) {
        root.RemoveAllChildren();
        for (const uint32_t color : colors) {
            const size_t number = root.Children().size();
            Welded(number == 1 ? second_left : 1 + 0.25 * number, 1).SetFillColor(CVX_VornColor::FromColorRef(color));
        }
        list.Build(page, *cutter, {.clip = false, .dash = false});
        return list.object_set->Prepared().size();
    };
    EXPECT_EQ(count({1, 1, 1}), 1u);
    EXPECT_EQ(count({1, 1, 2}), 2u);
    EXPECT_EQ(count({1, 2, 1}), 3u) << "the last one must not take the first one's area in front of the second";
    EXPECT_EQ(count({1, 2, 1}, 9), 2u) << "but joins it past what lies elsewhere";
}

TEST_F(Prepared, WeldedShapesShareTheirLineFill)
{
    list.choices.all_lines[0] = true;
    CVX_LineFillSettings lines = {.Spacing = 0.1};
    for (const double outline : {0.0, 10.0}) {
        root.RemoveAllChildren();
        lines.KeepOriginal = outline > 0;
        for (const double left : {1.0, 2.0})
            Welded(left, 1).SetLineFillSettings(&lines, true);
        root.SetCutDrawType(CutDrawType::Draw);
        EXPECT_NEAR(Cut().Length(), 20 * 3 + outline, 0.01);
        Welded(2.5, 1.5, 1, 1).SetCutDrawType(CutDrawType::Draw);
        EXPECT_NEAR(Cut().Length(), 20 * 3 + outline + 4, 0.01) << "a frame within takes none away";
    }
}

TEST_F(Prepared, ShapesWithoutAUnionAreCutAsTheyAre)
{
    for (int n = 0; n < 2; ++n)
        Welded(1, 1, 3, 0);
    EXPECT_GT(Cut().Length(), 2.9);
}

TEST_F(Prepared, DashesFollowWeldingAndClipping)
{
    Add(root, MakeRectangle(1, 1, 1, 1));
    Add(root, MakeRectangle(-1, 4, 2, 1));
    Welded(5, 5, 1, 1);
    Welded(5.5, 5, 1, 1);
    Welded(9, 9, 1, 1);
    root.SetDashStyle(Dashes(), true);
    const Recorder cut = Cut();
    EXPECT_NEAR(cut.Length(), (4 + 3 + 5 + 4) / 2.0, 0.02);
    for (const auto& stroke : cut.strokes)
        EXPECT_LT(stroke.length, 0.26);

    // The cut window keeps its list while the user goes on.
    root.RemoveAllChildren();
    list.Clear();
}

TEST_F(Prepared, GroupsThatClipAreCutAsTheyAreSeen)
{
    // Two squares of 2 inches, a line, and a frame over their left halves
    const auto cut = [&](ClipMode mode, double x, FillType fill, bool with_picture = false,
                         std::optional<uint32_t> mask_color = {}) {
        root.RemoveAllChildren();
        auto group = std::make_unique<CVX_VornObjectGroup>();
        group->AddChild(MakeRectangle(x, 1, 2, 2));
        group->AddChild(MakeRectangle(x, 4, 2, 2));
        group->SetFillType(fill);
        if (with_picture)
            group->AddChild(std::make_unique<CVX_VornObjectImage>());
        auto frame = std::make_unique<CVX_VornObjectShape>();
        for (const Point corner : {Point{-0.5, 0}, {1, 0}, {1, 7}, {-0.5, 7}})
            frame->Path().LineTo((corner + Point{x, 0}) * K);
        frame->Path().EndSubpath(mode == ClipMode::Path ? Ending::AsItIs : Ending::Close); // what clips is an area
        frame->SetFillType(mode == ClipMode::Path ? FillType::None : FillType::Color);
        group->AddChild(std::move(frame));
        group->SetClipMode(mode);
        if (mask_color) {
            group->Children().back()->SetStrokeType(StrokeType::None);
            group->Children().back()->SetFillColor(CVX_VornColor::FromColorRef(*mask_color));
        }
        root.AddChild(std::move(group));
        return Cut().Length();
    };
    EXPECT_NEAR(cut(ClipMode::Path, 5, FillType::Color), 2 * 6, 0.01);
    EXPECT_NEAR(cut(ClipMode::Path, 5, FillType::None), 2 * 4, 0.01) << "no line where none is seen";
    EXPECT_NEAR(cut(ClipMode::Path, 5, FillType::Color, true), 2 * 6 + 17, 0.01) << "the picture's outline";
    EXPECT_NEAR(cut(ClipMode::Mask, 5, FillType::Color), 2 * 6, 0.01);
    EXPECT_NEAR(cut(ClipMode::Mask, 5, FillType::Color, false, 0xFFFFFF), 2 * 6, 0.01);
    EXPECT_EQ(cut(ClipMode::Mask, 5, FillType::Color, false, 0), 0);
    EXPECT_NEAR(cut(ClipMode::Path, 11.5, FillType::Color), 2 * 3, 0.01) << "over the edge of the mat";
    EXPECT_NEAR(cut(ClipMode::Mask, 11.5, FillType::Color), 2 * 3, 0.01);
    EXPECT_NEAR(cut(ClipMode::Path, 11.5, FillType::Color, true), 2 * 3 + 9, 0.01);

    for (const ClipMode mode : {ClipMode::Path, ClipMode::Mask}) {
        cut(mode, 5, FillType::Color);
        root.GetChild(0)->Children().back()->SetVisible(false);
        EXPECT_EQ(Cut().Length(), 0) << "nothing is seen through a hidden frame";
    }

    cut(ClipMode::Path, 5, FillType::Color);
    root.GetChild(0)->GetChild(0)->Path().Subpaths()[0]->closed = false;
    EXPECT_NEAR(Cut().Length(), 2 * 6, 0.01) << "what the knife has left open, but filled, is seen as an area";
    const CVX_VornCutMaterialPreset vinyl(L"vinyl", 1, 1, PresetType::Cut);
    root.SetCutMaterialPreset(&vinyl);
    root.SetCutDrawType(CutDrawType::Draw);
    EXPECT_EQ(Cut().Length(), 0) << "what is drawn is left to the pen, whatever its preset is for";
}

TEST_F(Prepared, TheBoundsOfACutAreThoseOfItsLines)
{
    const auto expect_lines = [&](const char* what, double length) {
        const Recorder cut = Cut();
        ASSERT_FALSE(cut.strokes.empty()) << what;
        Bounds lines = cut.strokes[0].bounds;
        for (const auto& stroke : cut.strokes)
            lines.Include(stroke.bounds);
        const Bounds told = Scaled(list.jobs.at(0)->GetBoundsOnMaterial(), 1 / K);
        EXPECT_LT(Distance({told.left, told.top}, {lines.left, lines.top}), 0.01) << what;
        EXPECT_LT(Distance({told.right, told.bottom}, {lines.right, lines.bottom}), 0.01) << what;
        EXPECT_NEAR(cut.Length(), length, 0.1) << what;
        root.RemoveAllChildren();
    };
    const auto make_frame = [](double x, double y, double width, double height) {
        auto frame = MakeRectangle(x, y, width, height);
        frame->SetFillColor(CVX_VornColor::FromColorRef(0xFFFFFF));
        frame->SetStrokeType(StrokeType::None);
        return frame;
    };
    const auto expect_frame = [&](const char* what, ClipMode outer_mode, ClipMode mode, ObjectPtr cover,
                                  double length) {
        auto &outer = Add<CVX_VornObjectGroup>(root), &inner = Add<CVX_VornObjectGroup>(outer);
        Add<CVX_VornObjectImage>(inner);
        inner.AddChild(std::move(cover));
        inner.SetClipMode(mode);
        outer.AddChild(make_frame(1, 1, 4, 8));
        outer.SetClipMode(outer_mode);
        EXPECT_FALSE(ReachesBeyondMat(page, false)) << what;
        expect_lines(what, length);
    };
    for (const ClipMode outer : {ClipMode::Path, ClipMode::Mask}) {
        for (const ClipMode inner : {ClipMode::Path, ClipMode::Mask})
            expect_frame("a photograph is cut along its own frame, as far as that is seen", outer, inner,
                         make_frame(3, 3, 14, 2), 8);
        auto uncut = make_frame(0, 0, 9, 9);
        uncut->SetCutDrawType(CutDrawType::PrintCutPrint);
        expect_frame("what isn't cut is no frame", outer, ClipMode::Path, std::move(uncut), 24);
        expect_frame("a picture that masks is no frame", outer, ClipMode::Mask, std::make_unique<CVX_VornObjectImage>(),
                     24);
    }

    const CVX_RhinestoneSettings stones = {.sizemm = 25.4 / std::numbers::pi, .spacingmm = 25.4};
    Add(root, MakeRectangle(2, 2, 4, 2)).SetRhinestoneSettings(&stones, true);
    expect_lines("stones lie astride an outline", 12);
}

TEST_F(Prepared, FramesWithRoundedAndWithMissingCorners)
{
    auto& group = Add<CVX_VornObjectGroup>(root);
    const auto add = [&group](std::initializer_list<Point> corners) {
        CVX_VornObject& shape = Add<CVX_VornObjectShape>(group);
        for (const Point corner : corners)
            shape.Path().LineTo(corner * K);
        shape.Path().EndSubpath()->closed = true;
        shape.SetFillType(FillType::Color);
    };
    add({{2, 2}, {4, 2}, {4, 6}, {4, 4}, {2, 4}}); // a whisker has no area
    add({{1, 1}, {8, 1.000001}, {8, 8}, {1, 8}});
    group.SetClipMode(ClipMode::Path);
    EXPECT_NEAR(Cut().Length(), 8 + 2, 0.01) << "what lies inside is cut whole";

    group.SetClipMode(ClipMode::None);
    group.RemoveAllChildren();
    add({{5, 5}, {7, 5}, {7, 7}, {5, 7}});
    add({{1, 1}, {8, 1}, {1, 8}, {1, 1}});
    group.SetClipMode(ClipMode::Path);
    EXPECT_EQ(Cut().Length(), 0) << "a triangle hides it";
}

TEST_F(Prepared, WhatIsClippedIsCutInTheSameOrderEachTime)
{
    auto& group = Add<CVX_VornObjectGroup>(root);
    for (const wchar_t* name : {L"a", L"b", L"c", L"d", L"e", L"f"})
        Add(group, MakeRectangle(1, 1, 2, 2)).name = name;
    Add(group, MakeRectangle(0, 0, 2, 2));
    group.SetClipMode(ClipMode::Path);
    for (int round = 0; round < 5; ++round) { // the parts lie elsewhere in memory each time
        Cut();
        EXPECT_EQ(NamesOf(list.jobs.at(0)->objects), "abcdef");
    }
}

TEST_F(Prepared, OfAClippedPerforationTheDotsAreCutThatAreSeen)
{
    auto& group = Add<CVX_VornObjectGroup>(root);
    Add(group, MakeRectangle(1, 1, 2, 2));
    Add(group, MakeRectangle(0.5, 0.5, 1.6, 3));
    group.SetClipMode(ClipMode::Path);
    const double spacing = 0.25;
    group.SetPierceSettings(&spacing, true);
    const Recorder cut = Cut();
    EXPECT_EQ(cut.Length(), 0);
    EXPECT_NEAR(cut.strokes.size(), 9 + 4 + 4, 1);
}

TEST_F(Prepared, PrintsLeaveOutWhatIsOnlyCut)
{
    Square(L"a", 0, CutDrawType::PrintCutCut);
    Square(L"b", 0, CutDrawType::PrintCutPrint);
    Select({&Square(L"c")});
    ObjectLinks all;
    for (const ObjectPtr& object : root.Children())
        all.push_back(object.get());
    CVX_VornCutObjectSet set;
    set.AddObjects(all);
    set.Prepare({.clip = false});
    const auto collect = [&](OutputFlags flags) {
        ObjectLinks objects;
        set.CollectVisibleObjects(objects, flags);
        return NamesOf(objects);
    };
    EXPECT_EQ(collect(OutputFlag::NoPrintCutCut), "bc");
    EXPECT_EQ(collect(OutputFlag::NoPrintCutPrint), "ac");
    EXPECT_EQ(collect(OutputFlag::SelectedOnly), "c");
}

struct Tiles : Prepared {
    Recorder CutInTiles()
    {
        list.Build(page, *cutter, {});
        list.BuildJobs({}, *cutter);
        list.SplitJobsIntoTiles(page.tiling);
        list.RemoveEmptyJobs();
        return Emit();
    }

    Tiles() // four of 4 inches
    {
        page.tiling.column_count = page.tiling.row_count = 2;
        SetSingleTile(page.tiling, {0, 0, 8 * 96, 8 * 96});
        ComputeTileGrid(page.tiling);
    }
};

TEST_F(Tiles, TogetherGiveTheDesign)
{
    Tool().pressure = 13;
    Add(root, MakeRectangle(1, 1, 1, 1));
    Add(root, MakeRectangle(3, 1, 2, 1));
    Add(root, MakeCircle(4, 4, 1));
    Add(root, MakeRectangle(6, 6, 1, 1));
    Add(root, MakeRectangle(3, 6, 2, 1)).SetDashStyle(Dashes(), true);
    const double whole = Cut().Length();

    // Pieces are closed along the edges of their tiles: the bar twice, each quarter of the circle twice.
    const Recorder cut = CutInTiles();
    ASSERT_EQ(list.jobs.size(), 4u);
    EXPECT_NEAR(cut.Length(), whole + 2 + 8, 0.05);
    for (const auto& stroke : cut.strokes)
        EXPECT_EQ(stroke.pressure, 13);
    for (const auto& job : list.jobs) {
        Recorder one;
        one.steps_per_inch = cut.steps_per_inch / K;
        EmitJob(*job, project, *cutter, sheet, one);
        const CVX_Rect& tile = job->tile;
        for (const auto& stroke : one.strokes)
            EXPECT_TRUE(
                (Bounds{tile.left - 0.3, tile.top - 0.3, tile.right + 0.3, tile.bottom + 0.3}).Contains(stroke.bounds));
    }

    list.BuildJobs({}, *cutter);
    EXPECT_NEAR(Emit().Length(), whole, 1e-9) << "new jobs know nothing of the tiles";
}

TEST_F(Tiles, AreNotMadeWhenTheUserCancels)
{
    Add(root, MakeRectangle(1, 1, 6, 1));
    const CancelScope cancelled([] { return true; });
    CutInTiles();
    ASSERT_EQ(list.jobs.size(), 1u);
    EXPECT_FALSE(list.jobs[0]->tiled);
}

TEST_F(Tiles, OverlapAndKeepTheirNumbers)
{
    Add(root, MakeRectangle(1, 1, 6, 1));
    page.tiling.tiles[0].active = false;
    page.tiling.column_overlap = page.tiling.row_overlap = 0.5;
    page.tiling.column_overlap_on = true;
    EXPECT_NEAR(CutInTiles().Length(), 2 * (3.5 + 1), 0.02);
    ASSERT_EQ(list.jobs.size(), 1u);
    EXPECT_EQ(list.jobs[0]->name, L" Tile 2");
    EXPECT_EQ(list.jobs[0]->tile, (CVX_Rect{336, 0, 816, 384}));

    page.tiling.tiles[1].active = false;
    CutInTiles();
    EXPECT_FALSE(list.jobs.at(0)->tiled);
}

TEST_F(Tiles, CutOutAPhotographAlongAClipPathAroundIt)
{
    CVX_Image picture;
    picture.Allocate(72, 72, 24);
    auto& group = Add<CVX_VornObjectGroup>(root);
    auto& photograph = Add<CVX_VornObjectImage>(group);
    ASSERT_TRUE(photograph.SetPicture(picture, {}));
    photograph.SetPosition(2, 2);
    auto& clip = Add(group, MakeRectangle(1, 1, 6, 4));
    group.SetClipMode(ClipMode::Path);

    page.tiling = {};
    LayoutTiles(page.tiling, page);
    ASSERT_TRUE(SplitAllTilesAtX(page.tiling, 5)); // the second one has nothing of the photograph
    EXPECT_NEAR(CutInTiles().Length(), 2 * (6 + 4) + 2 * 4, 0.02);
    Cut();
    EXPECT_EQ(list.jobs.at(0)->GetBoundsOnMaterial(), Scaled({1, 1, 7, 5}, K)) << "where the cut begins";
    EXPECT_FALSE(ReachesBeyondMat(page, false));
    clip.SetPosition(-1, 1);
    Cut();
    EXPECT_TRUE(ReachesBeyondMat(page, false)) << "that path does, not the photograph";
}

TEST_F(Tiles, KeepPerforationsAsDots)
{
    const double spacing = 0.25;
    Add(root, MakeRectangle(3, 1, 2, 1)).SetPierceSettings(&spacing, true);
    const size_t dots = Cut().strokes.size();
    const Recorder cut = CutInTiles();
    EXPECT_EQ(cut.Length(), 0);
    EXPECT_NEAR(cut.strokes.size(), dots, 5);
}

TEST_F(Tiles, KeepWhatIsDoneWithEachLine)
{
    list.choices.all_lines[0] = true;
    for (const auto& [type, action] : {std::pair(CutDrawType::Draw, 'D'), {CutDrawType::Score, 'S'}}) {
        for (const double left : {1.0, 3.0, -1.0}) { // in one tile, in two, over the edge of the mat
            CVX_VornObject& bar = Add(root, MakeRectangle(left, 1, 2, 1));
            bar.SetCutDrawType(type);
            bar.SetWeld(true);
            bar.SetTool(1);
            const double whole = Cut().Length();
            EXPECT_NEAR(whole, left < 0 ? 3 : 6, 0.02);
            const Recorder cut = CutInTiles();
            EXPECT_NEAR(cut.Length(), whole + (left == 3 ? 2 : 0), 0.02) << left;
            for (const auto& stroke : cut.strokes)
                EXPECT_EQ(stroke.action, action) << left;
            ObjectLinks parts;
            list.jobs.at(0)->CollectCutObjects(parts);
            EXPECT_EQ(HolderOf(*parts.at(0)), 1) << left;
            list.Clear();
            bar.DetachFromParent();
        }
    }
}

} // namespace

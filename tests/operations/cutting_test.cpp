// The knife, the mirror, the crop and the stencil's bridges.
#include "document/effects/effect_settings.h"
#include "document/pictures/image_object.h"
#include "document/style/line_style.h"
#include "imaging/image.h"
#include "operations/crop.h"
#include "operations/knife.h"
#include "operations/measuring.h"
#include "operations/stencil.h"
#include "platform/system/long_work.h"

#include <random>

using Cutting = DesignPage;
using Knife = With<CVX_VornObjectUtilsKnife>;
using Mirror = With<CVX_VornObjectUtilsSymmetricalMirror>;

TEST_F(Cutting, ACutThroughNodesGivesOneHalfToEachSide)
{
    std::mt19937 random(1);
    const auto inches = [&] { return 1 + random() % 10000 / 1117.0; };
    for (int i = 0; i < 600; ++i) {
        const Point center = {inches(), inches()}, along = i % 3 == 0   ? Point{20, 0}
                                                           : i % 3 == 1 ? Point{0, 20}
                                                                        : Point{-9, 20};
        const double r = inches() / 4;
        root.RemoveAllChildren();
        auto& shape = Add(root, i % 2 ? MakeCircle(center.x, center.y, r)
                                      : MakeLine({center + Point{r, 0}, center + Point{0, r}, center - Point{r, 0},
                                                  center - Point{0, r}},
                                                 Ending::Close));
        const double area = AreaOf(shape);
        ASSERT_EQ(Knife({&shape}).CutAlongLine(center - along, center + along), 1);
        const CVX_VornObject& folder = *root.GetChild(0);
        ASSERT_EQ(folder.Children().size(), 2u);
        for (const ObjectPtr& half : folder.Children()) {
            ASSERT_EQ(half->CountSubpaths(false), 1) << i;
            ASSERT_NEAR(AreaOf(*half), area / 2, area / 500) << i;
        }
        const Point second = folder.GetChild(1)->GetBounds().Center() / K - center;
        ASSERT_GT(i % 3 == 0 ? second.y : second.x, 0) << "below, or to the right";
    }
}

TEST_F(Cutting, TheKnifeDealsThePiecesOfLettersToTheirSides)
{
    auto& group = Add<CVX_VornObjectGroup>(root);
    Add(group, MakeText(L"B8S.", 1, 1));
    group.RotateAboutCenter(5);
    const double area = AreaOf(group), length = LengthOf(group);
    EXPECT_GE(Knife({&group}).CutAlongLine({0, 2}, {20, 2}), 5);
    const CVX_VornObject& folder = *root.GetChild(0);
    EXPECT_EQ(folder.GetType(), CVX_VornObjectType::Folder);
    EXPECT_NEAR(LengthOf(folder), length, 0.01);
    EXPECT_NEAR(AreaOf(folder), area, 0.005);
    const CVX_VornObject& letters = *folder.GetChild(0);
    for (int i = 0; i < 3; ++i) {
        EXPECT_LE(letters.GetChild(i)->GetChild(0)->GetBounds().bottom, 2 * K + 1e-6);
        EXPECT_GE(letters.GetChild(i)->GetChild(1)->GetBounds().top, 2 * K - 1e-6);
    }
    EXPECT_EQ(letters.GetChild(3)->GetType(), CVX_VornObjectType::Shape);
}

TEST_F(Cutting, TheKnifeCutsOnlyWhatItReachesAndCrosses)
{
    auto& square = Add(root, MakeRectangle(1, 1, 2, 2));
    EXPECT_EQ(Knife({&square}).CutAlongLine({0, 2}, {0.9, 2}), 0);
    EXPECT_EQ(Knife({&square}).CutAlongLine({0, 1}, {5, 1}), 0) << "along an edge";
    EXPECT_EQ(Knife({&square}).CutAlongLine({0, 2}, {2, 0}), 0) << "through a corner";
    square.SetLocked(true);
    EXPECT_EQ(Knife({&square}).CutAlongLine({0, 2}, {5, 2}), 0);
    square.SetLocked(false);
    EXPECT_EQ(Knife({&square}).CutAlongLine({0, 2}, {2, 2}), 1) << "a knife that ends inside opens the shape";
    ASSERT_EQ(ContoursOf(root).size(), 1u);
    EXPECT_FALSE(ContoursOf(root)[0]->closed);
    EXPECT_EQ(ContoursOf(root)[0]->FirstPoint()->Position(), (Point{K, 2 * K}));
    EXPECT_NEAR(LengthOf(root), 8, 1e-9);
}

TEST_F(Cutting, TheMirroredHalfIsJoinedToTheKeptOne)
{
    const struct {
        MirrorMode mode;
        Bounds bounds;
        double area;
    } cases[] = {
        {MirrorMode::LeftToRight, {0, 0, 2, 4}, 7},
        {MirrorMode::RightToLeft, {-2, 0, 4, 3}, 9},
        {MirrorMode::TopToBottom, {0, 0, 4, 2}, 7},
        {MirrorMode::BottomToTop, {0, -2, 3, 4}, 9},
    };
    for (const auto& each : cases) {
        root.RemoveAllChildren();
        auto& triangle = Add(root, MakeLine({{0, 0}, {4, 0}, {0, 4}}, Ending::Close));
        EXPECT_EQ(Mirror({&triangle}).Apply({1, 1}, {each.mode}), 1);
        ExpectBounds(triangle, each.bounds);
        ASSERT_EQ(ContoursOf(triangle).size(), 1u);
        EXPECT_TRUE(ContoursOf(triangle)[0]->closed);
        EXPECT_NEAR(AreaOf(triangle), each.area, 1e-6);
    }
}

TEST_F(Cutting, TheMirrorDoublesOneSideDropsTheOtherAndNamesTheSuccessors)
{
    auto& group = Add<CVX_VornObjectGroup>(root);
    Add(group, MakeCircle(5, 5, 1));
    auto& text = Add(root, MakeText(L"O", 4.5, 8));
    auto& left = Add(root, MakeRectangle(1, 1, 1, 1));
    auto& right = Add(root, MakeRectangle(7, 1, 1, 1));
    Mirror mirror({&group, &text, &left, &right});
    EXPECT_EQ(mirror.Apply({5, 0}, {}), 3);
    EXPECT_EQ(mirror.Sources(), (ObjectLinks{root.GetChild(0), root.GetChild(1), &left}));
    EXPECT_EQ(root.Children().size(), 3u);
    ExpectBounds(left, {1, 1, 9, 2});
    EXPECT_NEAR(AreaOf(*root.GetChild(0)), 3.1416, 0.002);

    Mirror({root.GetChild(0)}).Apply({5, 0}, {.add_center_line = true});
    const CVX_VornObject* line = root.GetChild(0)->GetChild(0)->GetChild(1);
    ASSERT_TRUE(line && line->name == L"center");
    ExpectRoughBounds(*line, {5, 4, 5, 6}, 0.02);

    auto& lines = Add(root, MakeText(L"a b\nc", 1, 4));
    Mirror({&lines}).Apply({9, 0}, {});
    EXPECT_EQ(lines.Children().size(), 5u) << "the next layout keeps words and lines apart";
}

TEST_F(Cutting, ACropFollowsTheOutlineAndAddsNoEdge)
{
    const Bounds mat = {0, 0, 12 * K, 12 * K};
    const struct {
        ObjectPtr object;
        double length;
        size_t pieces;
    } cases[] = {
        {MakeRectangle(0, 11, 2, 2), 4, 1}, // starts on the border
        {MakeRectangle(-1, -1, 14, 14), 0, 0},      {MakeRectangle(0, 0, 12, 12), 48, 1},
        {MakeCircle(12, 6, 1), 3.1416, 1},          {MakeCircle(0, 0, 1), 1.5708, 1},
        {MakeLine({{-1, 14}, {2, 11}}), 1.4142, 1}, // meets the left side's line below the mat
        {MakeRectangle(-1, 5, 14, 1), 24, 2},
    };
    for (const auto& each : cases) {
        const ObjectPtr kept = CropToRect(*each.object, mat, CropMode::Outline);
        EXPECT_NEAR(LengthOf(*kept), each.length, 0.002);
        EXPECT_EQ(ContoursOf(*kept).size(), each.pieces) << each.length;
        EXPECT_TRUE(mat.Contains(kept->GetBounds())) << each.length;
    }

    const auto studded = MakeCircle(12, 6, 1);
    const CVX_RhinestoneSettings stones;
    studded->SetRhinestoneSettings(&stones, true);
    EXPECT_FALSE(CropToRect(*studded, mat, CropMode::Outline)->HasEffects()) << "no stones around the stones";
}

TEST_F(Cutting, TilesAddUp)
{
    const ObjectPtr text = Filled(MakeText(L"Bog", 1, 1), 7);
    double area = 0, length = 0;
    for (int tile = 0; tile < 16; ++tile) {
        const Point corner = Point{tile % 4 * 1.5, tile / 4 * 1.0} * K;
        const Bounds box = Bounds::Of(corner, corner + Point{1.5, 1} * K);
        const ObjectPtr piece = CropToRect(*text, box, CropMode::KeepWhole);
        area += AreaOf(*piece);
        EXPECT_TRUE(piece->Children().empty() || FillOf(*piece) == 7);
        for (const ObjectPtr& glyph : text->Children())
            length += LengthOf(*CropToRect(*glyph, box, CropMode::Outline));
    }
    EXPECT_NEAR(area, AreaOf(*text), 0.01);
    EXPECT_NEAR(length, LengthOf(*text), 0.01);

    const ObjectPtr line = MakeLine({{1, 1}, {3, 1.5}}); // closed, it runs there and back
    line->ClosePaths();
    for (const double x : {0, 2}) {
        const ObjectPtr piece = CropToRect(*line, Scaled({x, 0, x + 2, 2}, K), CropMode::KeepWhole);
        EXPECT_NEAR(piece->GetBounds().Width(), K, 0.01);
    }
}

TEST_F(Cutting, ChoppingKeepsWhatLiesInTheRectangleAndAMissChangesNothing)
{
    auto& crossing = Add(root, MakeCircle(4, 2, 1));
    crossing.RotateAboutCenter(30);
    Add(root, MakeCircle(9, 9, 1));
    Add(root, MakeText(L"HHH", 2, 1));
    auto& whole = Add(root, MakeText(L"H", 0.5, 2));
    CVX_VornObjectUtilsChop chop;
    chop.AddPageObjects(page);
    EXPECT_EQ(chop.ChopByRect({20, 20, 21, 21}), 0);
    EXPECT_EQ(root.Children().size(), 4u);
    EXPECT_EQ(chop.ChopByRect({0, 0, 4, 4}), 3);
    ASSERT_EQ(root.Children().size(), 3u);
    EXPECT_EQ(root.GetChild(2), &whole) << "still a text";
    crossing.RefreshGeometry(0);
    ExpectRoughBounds(crossing, {3, 1, 4, 3});
    EXPECT_EQ(root.GetChild(1)->GetType(), CVX_VornObjectType::Group);
    EXPECT_EQ(root.GetChild(1)->Children().size(), 2u);

    Add(root, MakeCircle(9, 9, 1)).SetVisible(false);
    Add(root, MakeCircle(9, 9, 1)).SetLocked(true);
    chop.AddPageObjects(page);
    EXPECT_EQ(chop.ChopByRect({0, 0, 4, 4}, SkipHidden | SkipLocked), 4) << "with two letters";
    EXPECT_EQ(root.Children().size(), 5u);
}

TEST_F(Cutting, APictureIsClippedToTheFrame)
{
    CVX_Image pixels;
    pixels.Allocate(40, 30, 24);
    auto& picture = Add<CVX_VornObjectImage>(root);
    picture.SetPicture(pixels, TakePictureSize);
    picture.SetSize(4, 3);
    picture.SetPosition(1, 1);
    CVX_VornObjectUtilsChop chop;
    chop.AddPageObjects(page);
    EXPECT_EQ(chop.ChopByRect({0, 0, 3, 2}), 1);
    const CVX_VornObject& group = *root.GetChild(0);
    ASSERT_EQ(group.GetClipMode(), ClipMode::Path);
    EXPECT_EQ(group.GetChild(0)->GetType(), CVX_VornObjectType::Image);
    ExpectRoughBounds(*group.GetChild(0), {1, 1, 5, 4});
    ExpectRoughBounds(*group.GetChild(1), {1, 1, 3, 2});
    chop.AddPageObjects(page);
    EXPECT_EQ(chop.ChopByRect({2, 0, 9, 9}), 1);
    EXPECT_EQ(root.GetChild(0), &group);
    ExpectRoughBounds(*group.GetChild(1), {2, 1, 3, 2}); // which is cut
}

TEST_F(Cutting, BridgesAreCutOutOrUnited)
{
    using Bridge = With<CVX_VornObjectUtilsStencilBridge>;
    auto& ring = Add(root, Filled(MakeText(L"Ol", 1, 1), 5));
    const Point center = ring.GetChild(0)->GetBounds().Center() / K;
    DoLongWork = [](const std::function<void()>&) { return false; }; // the user has cancelled it
    EXPECT_EQ(Bridge({&ring}).AddBridge(page, center, center - Point{0, 2}, 0.1, true), 0);
    DoLongWork = DoAtOnce;
    EXPECT_EQ(root.GetChild(0), &ring);
    auto& frame = Add(root, MakeRectangle(-5, -5, 20, 20));
    EXPECT_EQ(Bridge({&ring, &frame}).AddBridge(page, center, center - Point{0, 2}, 0.1, true), 1);
    EXPECT_EQ(frame.CountSubpaths(false), 1) << "the bridge crosses none of its edges";
    EXPECT_EQ(root.GetChild(0)->GetChild(0)->CountSubpaths(false), 1) << "the island hangs on";
    EXPECT_EQ(FillOf(*root.GetChild(0)), 5u);

    root.RemoveAllChildren();
    auto& pair = Add<CVX_VornObjectGroup>(root);
    Add(pair, Filled(MakeRectangle(0, 0, 1, 1), 5));
    Add(pair, Filled(MakeRectangle(2, 0, 1, 1), 5));
    EXPECT_EQ(Bridge({&pair}).AddBridge(page, {0, 5}, {3, 5}, 0.2, false), 0);
    EXPECT_EQ(Bridge({&pair}).AddBridge(page, {0.5, 0.5}, {2.5, 0.5}, 0.2, false), 2);
    EXPECT_EQ(ContoursOf(root).size(), 1u);
    EXPECT_NEAR(AreaOf(root), 2.2, 0.001);
    EXPECT_EQ(FillOf(*root.Children().back()), 5u);
}

TEST_F(Cutting, AStrokeBecomesTheBandThatItCovers)
{
    auto& square = Add(root, MakeRectangle(1, 1, 2, 2));
    square.SetStrokeWidth(0.5 * K);
    square.SetStrokeColor(CVX_VornColor::FromColorRef(9));
    const auto convert = [](CVX_VornObject& object) {
        StrokeAreas areas = FindStrokeAreas({&object});
        return ConvertStrokeToPath(object, areas);
    };
    EXPECT_TRUE(convert(square));
    const CVX_VornObject& band = *root.GetChild(0)->GetChild(1);
    EXPECT_TRUE(band.name == L" (stroke)" && !square.HasStroke() && FillOf(band) == 9);
    EXPECT_TRUE(Covers(band, {0.8, 0.8}) && Covers(band, {1.2, 2}) && !Covers(band, {1.3, 2}));

    auto& star = Add(root, MakeLine({{7, 1}, {8.2, 4.6}, {5, 2.4}, {9, 2.4}, {5.8, 4.6}}, Ending::Close));
    star.SetStrokeWidth(0.1 * K);
    star.SetStrokeOpacity(0.5);
    for (const FillRule rule : {FillRule::EvenOdd, FillRule::Winding}) {
        star.SetFillRule(rule);
        star.SetStrokeType(StrokeType::Color);
        convert(star);
        const CVX_VornObject& lines = *star.GetParent()->GetChild(1);
        EXPECT_TRUE(Covers(lines, {7, 2.38}) && Covers(lines, {7, 2.42}) && !Covers(lines, {7, 3}));
        EXPECT_EQ(ValueOf(lines, &CVX_VornObject::GetFillOpacity), 0.5);
    }
    root.RemoveChild(root.GetChild(1));

    auto& plain = Add(root, MakeRectangle(5, 1, 2, 2));
    plain.SetStrokeType(StrokeType::None);
    convert(plain);
    EXPECT_EQ(plain.GetParent(), &root) << "there is no stroke";
    root.RemoveChild(&plain);

    for (const double end : {7.0, 5.001}) { // of a line and of a dot
        auto& pin = Add(root, MakeLine({{5, 5}, {end, 5}}));
        pin.SetStrokeWidth(0.5 * K);
        pin.SetStrokeCap(StrokeCap::Round);
        convert(pin);
        const CVX_VornObject& rod = *root.GetChild(1)->Children().back();
        EXPECT_TRUE(Covers(rod, {4.8, 5}) && !Covers(rod, {4.78, 5.2})) << "the cap is round";
        EXPECT_EQ(ContoursOf(*root.GetChild(1)).size(), 1u) << "the line itself would be cut, too";
        root.RemoveChild(root.GetChild(1));
    }

    for (const Point way : {Point{0, 2}, {0, -2}, {2, 0}, {-2, 0}}) {
        auto& spike = Add(root, MakeLine({Point{5, 5} + way, {5, 5}, Point{5, 5} + way}));
        spike.SetStrokeWidth(0.5 * K);
        spike.SetStrokeJoin(StrokeJoin::Round);
        convert(spike);
        EXPECT_TRUE(Covers(*root.GetChild(1)->Children().back(), Point{5, 5} - way * 0.1)) << "its tip is round";
        root.RemoveChild(root.GetChild(1));
    }

    auto& fold = Add(root, MakeLine({{5, 5}, {7, 5}}));
    fold.Path().Subpaths().front()->closed = true; // out and back
    fold.SetStrokeWidth(0.5 * K);
    convert(fold);
    const CVX_VornObject& strip = *root.GetChild(1)->Children().back();
    EXPECT_TRUE(Covers(strip, {6, 5}) && Covers(strip, {6, 5.2}) && !Covers(strip, {6, 5.3}));
    root.RemoveChild(root.GetChild(1));

    CVX_VornLineStyle dashes;
    dashes.lengths = {10, 10};
    dashes.stroke_sz = 2;
    auto& line = Add(root, MakeLine({{0, 5}, {4, 5}}));
    line.SetDashStyle(&dashes, false);
    convert(line);
    const CVX_VornObject& dashed = *root.GetChild(1)->Children().back();
    EXPECT_GT(dashed.CountSubpaths(false), 5);
    EXPECT_NEAR(AreaOf(dashed), 2 / K, 0.2 / K);

    auto& clipped = Add<CVX_VornObjectGroup>(root);
    Add(clipped, MakeRectangle(5, 5, 2, 2)).SetStrokeType(StrokeType::None);
    Add(Add<CVX_VornObjectGroup>(clipped), MakeCircle(6, 6, 1));
    clipped.SetClipMode(ClipMode::Path);
    EXPECT_TRUE(FindStrokeAreas({&clipped}).empty()) << "of what clips no line is seen";
}

#include "document/effects/clipping.h"

#include "contours.h"
#include "document/design.h"
#include "document/effects/effect_settings.h"
#include "platform/system/cancel.h"

#include <numbers>
#include <random>

namespace {

std::unique_ptr<CVX_VornObjectShape> MakeLine(Point from, Point to)
{
    auto shape = std::make_unique<CVX_VornObjectShape>();
    shape->Path().LineTo(from * K);
    shape->Path().LineTo(to * K);
    shape->Path().EndSubpath();
    return shape;
}

} // namespace

TEST(Clipping, CombinesAreasAndLines)
{
    // Two squares that have a quarter in common; a line through each of them, from one unit outside to the middle
    const auto first = MakeRectangle(0, 0, 2, 2);
    const auto second = MakeRectangle(1, 1, 2, 2);
    first->Path().AppendCopy(&MakeLine({-1, 0.5}, {0.5, 0.5})->Path());
    second->Path().AppendCopy(&MakeLine({4, 2.5}, {2.5, 2.5})->Path());
    first->SetFillColor(CVX_VornColor::FromColorRef(0x123456));
    const struct {
        ClipOperation operation;
        double area, length;
    } cases[] = {
        {ClipOperation::Union, 7, 2},
        {ClipOperation::Intersection, 1, 0.5}, // inside the first
        {ClipOperation::SecondMinusFirst, 3, 1.5},
        {ClipOperation::FirstMinusSecond, 3, 1.5},
        {ClipOperation::Exclusion, 6, 2.5}, // outside the first
        {ClipOperation::SecondOutlineMinusFirst, 0, 6 + 1.5},
    };
    for (const auto& each : cases) {
        const ShapePtr result = ClipObjectPair(*first, *second, each.operation);
        EXPECT_NEAR(AreaOf(result->Path()), each.area, 0.001) << int(each.operation);
        EXPECT_NEAR(OpenLengthOf(result->Path()), each.length, 0.001) << int(each.operation);
        CVX_VornColor color;
        result->GetFillColor(color);
        EXPECT_EQ(color.ToColorRef(), 0x123456u);
    }
}

TEST(Clipping, AWideCutterCutsWhatIsNearAsIfTheRestWereThere)
{
    CVX_VornObjectShape comb; // of a hundred teeth, one unit wide and apart
    comb.Path().LineTo({0, -K});
    for (int tooth = 0; tooth < 100; ++tooth) {
        for (const Point corner : {Point{0, 0}, {0, 50}, {1, 50}, {1, 0}})
            comb.Path().LineTo((corner + Point{2.0 * tooth, 0}) * K);
    }
    comb.Path().LineTo({199 * K, -K});
    comb.Path().EndSubpath(Ending::Close);
    for (const auto& [x, y, left] : {std::tuple{50.0, 40.0, 3.0}, {50.5, 48.0, 6.0}, {120.0, -2.0, 4.0}})
        EXPECT_NEAR(AreaOf(ClipObjectPair(comb, *MakeRectangle(x, y, 3, 3), ClipOperation::SecondMinusFirst)->Path()),
                    left, 0.01);
}

TEST(Clipping, ManyObjectsAreCutAtOnceAsEachWouldBeAlone)
{
    std::mt19937 random(1);
    CVX_VornObjectShape scribble;
    for (int i = 0; i < 60; ++i)
        scribble.Path().LineTo(Point(random() % 900, random() % 900));
    scribble.Path().EndSubpath(Ending::Close);
    std::vector<ShapePtr> circles;
    ObjectLinks objects;
    for (int i = 0; i < 100; ++i)
        objects.push_back(circles.emplace_back(MakeCircle(i % 10, i / 10, 0.3)).get());
    for (const ClipOperation operation :
         {ClipOperation::SecondMinusFirst, ClipOperation::SecondOutlineMinusFirst, ClipOperation::Intersection}) {
        const std::vector<ShapePtr> pieces = ClipEach(scribble, objects, operation);
        for (size_t i = 0; i < objects.size(); ++i) {
            const ShapePtr alone = ClipObjectPair(scribble, *objects[i], operation);
            EXPECT_NEAR(AreaOf(pieces[i]->Path()), AreaOf(alone->Path()), 1e-4) << i;
            EXPECT_NEAR(OpenLengthOf(pieces[i]->Path()), OpenLengthOf(alone->Path()), 1e-3) << i;
        }
    }
}

TEST(Clipping, OutlinesAreCutOnlyWhereTheAreaIs)
{
    const auto circle = MakeCircle(0, 0, 1);
    const auto strip = MakeRectangle(-2, -0.5, 4, 1);
    const ShapePtr arcs = ClipObjectPair(*strip, *circle, ClipOperation::SecondOutlineMinusFirst);
    EXPECT_EQ(arcs->Path().Subpaths().size(), 2u);
    const auto top = MakeRectangle(-2, -2, 4, 1.5);
    EXPECT_EQ(ClipObjectPair(*top, *circle, ClipOperation::SecondOutlineMinusFirst)->Path().Subpaths().size(), 1u);
}

TEST(Clipping, NoPieceOfALineIsLostOrRepeated)
{
    std::mt19937 random(1);
    const auto pick = [&] { return double(random() % 20); }; // many meet in corners and run along edges
    for (int round = 0; round < 300; ++round) {
        const auto area = MakeRectangle(pick(), pick(), 1 + pick(), 1 + pick());
        area->Path().AddRectangle({pick() * K, pick() * K, (20 + pick()) * K, (20 + pick()) * K});
        CVX_VornObjectShape lines;
        for (int i = 0; i < 6; ++i)
            lines.Path().LineTo(Point{pick(), i % 3 == 2 ? lines.Path().Current()->LastPoint()->y / K : pick()} * K);
        lines.Path().EndSubpath();
        const double inside = OpenLengthOf(ClipObjectPair(*area, lines, ClipOperation::Intersection)->Path());
        const double outside = OpenLengthOf(ClipObjectPair(*area, lines, ClipOperation::SecondMinusFirst)->Path());
        EXPECT_NEAR(inside + outside, OpenLengthOf(lines.Path()), 0.01) << round;
    }
}

TEST(Clipping, HalfASquareHoldsHalfOfTheLinesAcrossIt)
{
    const Point corners[] = {{0, 0}, {10, 0}, {10, 10}, {0, 10}};
    for (const Point& missing : corners) {
        CVX_VornObjectShape half, lines;
        for (const Point& corner : corners) {
            if (&corner != &missing)
                half.Path().LineTo(corner * K);
        }
        half.Path().EndSubpath(Ending::Close);
        for (int row = 0; row < 10; ++row)
            lines.Path().AppendCopy(&MakeLine({-1, row + 0.5}, {11, row + 0.5})->Path());
        const ShapePtr inside = ClipObjectPair(half, lines, ClipOperation::Intersection);
        EXPECT_NEAR(OpenLengthOf(inside->Path()), 50, 0.01) << missing.x << " " << missing.y;
    }
}

TEST(Clipping, NothingLeftIsNotNothingToDo)
{
    const auto left = MakeRectangle(0, 0, 1, 1);
    const auto right = MakeRectangle(5, 0, 1, 1);
    CVX_VornObjectShape empty;
    const ShapePtr common = ClipObjectPair(*left, *right, ClipOperation::Intersection);
    ASSERT_TRUE(common);
    EXPECT_TRUE(common->Path().Subpaths().empty());
    EXPECT_FALSE(ClipObjectPair(empty, empty, ClipOperation::Union));
    EXPECT_FALSE(UnionObjectList({left.get()}));
}

TEST(Clipping, RepeatedContoursAndBlackouts)
{
    const auto twice = MakeRectangle(0, 0, 2, 2);
    twice->Path().AddRectangle({0, 0, 2 * K, 2 * K});
    const auto other = MakeRectangle(3, 0, 1, 1);
    EXPECT_NEAR(AreaOf(UnionObjectList({twice.get(), other.get()})->Path()), 5, 0.001);
    EXPECT_NEAR(AreaOf(ClipObjectPair(*twice, *other, ClipOperation::Union)->Path()), 1, 0.001);

    const auto ring = MakeRectangle(0, 0, 2, 2);
    ring->Path().AddRectangle({0.5 * K, 0.5 * K, 1.5 * K, 1.5 * K});
    EXPECT_NEAR(AreaOf(UnionObjectList({ring.get(), other.get()})->Path()), 4, 0.001); // though both turn the same way
    ring->SetStyle(ObjectStyle::Blackout, true);
    EXPECT_NEAR(AreaOf(UnionObjectList({ring.get(), other.get()})->Path()), 5, 0.001);

    const auto strokes = MakeRectangle(0, 0, 4, 4); // of a letter, with a hole that lies in neither
    strokes->Path().AddRectangle({2 * K, 0, 6 * K, 4 * K});
    strokes->Path().AddRectangle({1 * K, 1 * K, 5 * K, 2 * K});
    strokes->Path().Subpaths().back()->Reverse();
    const auto far = MakeRectangle(9, 0, 1, 1);
    EXPECT_NEAR(AreaOf(UnionObjectList({strokes.get(), far.get()})->Path()), 24 - 4 + 1, 0.001);
}

TEST(Clipping, AreasThatMeetBecomeOne)
{
    using Nodes = std::vector<Point>; // of a curve, and of lines
    const auto length_of = [](const CVX_VornObject& shape) {
        double length = 0;
        for (const auto& contour : shape.Path().Subpaths())
            length += contour->GetLength();
        return length;
    };
    const auto hidden = [&](const Nodes& left, const Nodes& right) {
        std::vector<ShapePtr> halves;
        for (const Nodes& nodes : {left, right}) {
            CVX_VornPathList& path = halves.emplace_back(std::make_unique<CVX_VornObjectShape>())->Path();
            path.MoveTo(nodes[0]);
            path.CurveTo(nodes[1], nodes[2], nodes[3]);
            for (const Point node : std::span(nodes).subspan(4))
                path.LineTo(node);
            path.EndSubpath(Ending::Close);
        }
        return length_of(*halves[0]) + length_of(*halves[1]) -
               length_of(*UnionObjectList({halves[0].get(), halves[1].get()}));
    };
    for (double height = 20; height < 30; ++height) {
        const auto curve = [height](double side) {
            return Nodes{{0, 0}, {side * 40, 0}, {side * 6, height}, {0, height}};
        };
        EXPECT_NEAR(hidden(curve(-1), curve(1)), 2 * height, 0.5);
        const auto lines = [height](double side) {
            return Nodes{{0, 0}, {side * 40, 0}, {side * 40, 9}, {side * 9, height}, {side * 0.4, height}, {0, height}};
        };
        EXPECT_NEAR(hidden(lines(-1), lines(1)), 2 * height, 0.5);

        const Nodes wave = {{0, 0}, {40, height}, {-40, 2 * height}, {0, 99}, {-50, 99}, {-50, 0}};
        const Nodes back = {{0, 99}, {-40, 2 * height}, {40, height}, {0, 0}, {50, 0}, {50, 99}};
        CVX_BezierSegment edge = {wave[0], wave[1], wave[2], wave[3]};
        EXPECT_NEAR(hidden(wave, back), 2 * edge.ComputeLength(), 0.5);
    }

    const auto square = MakeRectangle(0, 0, 1, 1);
    const struct {
        const char* what;
        Point place;
        size_t contours;
    } cases[] = {{"a rounding between", {1.0002, 0}, 1}, {"a gap", {1.001, 0}, 2}, {"a common corner", {1, 1}, 2}};
    for (const auto& [what, place, contours] : cases) {
        const auto other = MakeRectangle(place.x, place.y, 1, 1);
        EXPECT_EQ(UnionObjectList({square.get(), other.get()})->Path().Subpaths().size(), contours) << what;
    }

    for (int degrees = 0; degrees < 90; degrees += 5) {
        const double angle = degrees * std::numbers::pi / 180, sine = std::sin(angle), cosine = std::cos(angle);
        const auto panel = MakeRectangle(0, 0, 3, 4), tab = MakeRectangle(3, 0.5, 1, 3),
                   tip = MakeRectangle(4, 3.5, 1, 1);
        for (CVX_VornObjectShape* part : {panel.get(), tab.get(), tip.get()})
            part->Path().TransformBake({cosine, -sine, 0, sine, cosine, 0, 600, 600, 1});
        const ShapePtr united = UnionObjectList({panel.get(), tab.get(), tip.get()});
        EXPECT_EQ(united->Path().Subpaths().size(), 2u) << degrees << ": the tip has only a corner in common";
        EXPECT_NEAR(length_of(*united), (14 + 2 + 4) * K, 0.5) << degrees << ": the tab is cut off";
    }
}

TEST(Clipping, UnitesTheContoursOfAShape)
{
    auto shape = std::make_unique<CVX_VornObjectShape>();
    for (const Point corner : {Point{0, 0}, Point{2, 2}, Point{2, 0}, Point{0, 2}}) // crosses itself
        shape->Path().LineTo(corner * K);
    shape->Path().EndSubpath(Ending::Close);
    UnionObjectInPlace(*shape);
    EXPECT_EQ(shape->Path().Subpaths().size(), 2u);
    EXPECT_NEAR(AreaOf(shape->Path()), 2, 0.001);
}

TEST(Clipping, ThousandsBecomeOneAreaWithItsHolesUnlessTheUserCancels)
{
    constexpr int across = 60, count = across * across;
    std::vector<ShapePtr> diamonds; // whose tips overlap by a fifth of their distance
    ObjectLinks objects;
    for (int i = 0; i < count; ++i) {
        auto diamond = std::make_unique<CVX_VornObjectShape>();
        for (const Point tip : {Point{0.6, 0}, {0, 0.6}, {-0.6, 0}, {0, -0.6}})
            diamond->Path().LineTo((Point(i % across, i / across) + tip) * K);
        diamond->Path().EndSubpath(Ending::Close);
        objects.push_back(diamonds.emplace_back(std::move(diamond)).get());
    }
    const ShapePtr net = UnionObjectList(objects);
    EXPECT_EQ(net->Path().Subpaths().size(), 1u + (across - 1) * (across - 1));
    EXPECT_NEAR(AreaOf(net->Path()), count * 0.72 - 2 * across * (across - 1) * 0.02, 0.1);

    int asked = 0;
    const CancelScope scope([&] { return ++asked > count + 2; }); // once for each object, and then between the steps
    EXPECT_TRUE(UnionObjectList(objects)->Path().Subpaths().empty());
}

TEST(Clipping, TheUnionOfOneObjectIsLeftWhenTheUserCancels)
{
    constexpr int bars = 200; // that cross ten thousand times
    CVX_VornObjectShape grid;
    for (int i = 0; i < bars / 2; ++i) {
        grid.Path().AddRectangle({3.0 * i, 0, 3.0 * i + 1, 1.5 * bars});
        grid.Path().AddRectangle({0, 3.0 * i, 1.5 * bars, 3.0 * i + 1});
    }
    const CancelScope scope([] { return true; });
    UnionObjectInPlace(grid);
    EXPECT_TRUE(grid.Path().Subpaths().empty());
}

TEST(Clipping, DamagedGeometryDoesNoHarm)
{
    auto broken = MakeRectangle(0, 0, 1, 1);
    broken->Path().LineTo({NAN, 5});
    broken->Path().LineTo({1e300, -1e300});
    broken->Path().LineTo({3, INFINITY});
    broken->Path().EndSubpath(Ending::Close);
    const auto square = MakeRectangle(0, 0, 2, 2);
    EXPECT_TRUE(ClipObjectPair(*broken, *square, ClipOperation::Union));
    CVX_OffsetRequest request;
    request.Distance = 1e300;
    request.MiterLimit = 1e300;
    EXPECT_TRUE(OffsetObjectToShape(*broken, request));
}

TEST(Offsets, GrowShrinkAndCoverStrokes)
{
    const auto square = MakeRectangle(0, 0, 4, 4);
    const struct {
        double distance;
        OffsetJoin join;
        bool both;
        double area;
    } cases[] = {
        {0.5, OffsetJoin::Miter, false, 25},
        {0.5, OffsetJoin::Round, false, 16 + 8 + std::numbers::pi / 4},
        {0.5, OffsetJoin::Square, false, 25 - 4 * 0.25 * std::pow(std::numbers::sqrt2 - 1, 2)},
        {-0.5, OffsetJoin::Miter, false, 9},
        {-2.1, OffsetJoin::Miter, false, 0},
    };
    for (const auto& each : cases) {
        CVX_OffsetRequest request;
        request.Distance = each.distance * K;
        request.JoinKind = each.join;
        EXPECT_NEAR(AreaOf(OffsetObjectToShape(*square, request)->Path()), each.area, 0.01) << each.distance;
    }
    CVX_OffsetRequest stroke;
    stroke.Distance = 0.5 * K;
    stroke.BothSides = true;
    const ShapePtr band = OffsetObjectToShape(*square, stroke);
    EXPECT_EQ(band->Path().Subpaths().size(), 2u);
    ExpectBounds(*band, {-0.5, -0.5, 4.5, 4.5});
}

TEST(Offsets, ARingWithAGapIsADiscOnlyWhenItIsFilled)
{
    CVX_VornObjectShape ring;
    for (int i = 0; i <= 360; ++i)
        ring.Path().LineTo(Point{std::cos(i * 0.01743), std::sin(i * 0.01743)} * (10 * K));
    ring.Path().EndSubpath();
    CVX_OffsetRequest request;
    request.Distance = 0.5 * K;
    EXPECT_NEAR(AreaOf(OffsetObjectToShape(ring, request)->Path()), 346, 1);
    ring.SetFillType(FillType::None);
    EXPECT_NEAR(AreaOf(OffsetObjectToShape(ring, request)->Path()), 63, 1);
}

TEST(Refitting, FewCurvesStandForManyLines)
{
    auto circle = std::make_unique<CVX_VornObjectShape>();
    for (int i = 0; i < 200; ++i)
        circle->Path().LineTo(Point{std::cos(i * std::numbers::pi / 100), std::sin(i * std::numbers::pi / 100)} * K);
    circle->Path().EndSubpath(Ending::Close);

    CVX_VornObjectGroup group; // 10 times as large, so that the lines can be told from a circle
    CVX_VornObjectShape& enlarged =
        Add(group, std::unique_ptr<CVX_VornObjectShape>(static_cast<CVX_VornObjectShape*>(circle->Clone().release())));
    group.Scale(10, 10, StoreMatrix);
    CVX_VornSweepSet::Build(ObjectLinks{circle.get(), &group}, 0.1);
    EXPECT_LT(circle->CountNodes(false), 20);
    EXPECT_NEAR(AreaOf(circle->Path()), std::numbers::pi, 0.002);
    EXPECT_EQ(enlarged.CountNodes(false), 200);

    CVX_VornSweepSet::Build(ObjectLinks{&group}, 2);
    EXPECT_LT(enlarged.CountNodes(false), 20);
    const Bounds bounds = InUnits(enlarged.GetBounds());
    EXPECT_NEAR(bounds.left, -10, 0.02);
    EXPECT_NEAR(bounds.bottom, 10, 0.02);
}

TEST(Refitting, SmallHolesOfAnEnlargedDrawingStayRound)
{
    CVX_VornObjectGroup group;
    auto& hole = Add<CVX_VornObjectShape>(group);
    hole.Path().AddCircle({0, 0, 0.36, 0.36});
    hole.UpdateBoundsFromPath();
    group.Scale(16, 16, StoreMatrix);
    const double before = AreaOf(hole.GetEffectivePath());
    CVX_VornSweepSet::Build(ObjectLinks{&group}, 0.04);
    EXPECT_NEAR(AreaOf(hole.GetEffectivePath()) / before, 1, 0.03);
}

TEST(Refitting, MakesAnewWhatObjectsGenerate)
{
    CVX_VornObjectShape zigzag; // along the edge of a square, lower than the tolerance
    for (int i = 0; i <= 40; ++i)
        zigzag.Path().LineTo({i * K / 20, i % 2 * 20.0});
    zigzag.Path().LineTo({2 * K, 2 * K});
    zigzag.Path().LineTo({0, 2 * K});
    zigzag.Path().EndSubpath(Ending::Close);
    const CVX_LatticeSettings bars;
    zigzag.SetLatticeSettings(&bars, true);
    const double before = AreaOf(zigzag.GetEffectivePath());
    CVX_VornSweepSet::Build(ObjectLinks{&zigzag}, 15);
    const double after = AreaOf(zigzag.GetEffectivePath());
    EXPECT_GT(std::abs(after - before), 0.001);
    zigzag.SetEditStateRecursive(EditState::Resized);
    zigzag.RebuildEffects();
    EXPECT_NEAR(AreaOf(zigzag.GetEffectivePath()), after, 1e-9);
}

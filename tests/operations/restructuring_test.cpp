// Grouping, converting, joining, breaking apart and splitting; picking and counting.
#include "document/effects/effect_settings.h"
#include "document/objects/group_path.h"
#include "document/objects/object_tree.h"
#include "document/pictures/image_object.h"
#include "document/pictures/pattern_fill.h"
#include "document/style/line_style.h"
#include "imaging/image.h"
#include "operations/break_apart.h"
#include "operations/counters.h"
#include "operations/grouping.h"
#include "operations/hull.h"
#include "operations/measuring.h"
#include "operations/path_conversion.h"
#include "operations/picking.h"

#include <random>

using Restructuring = DesignPage;
using Paths = With<CVX_VornObjectUtilsPath>;

TEST_F(Restructuring, UngroupingLeavesEverythingWhereItIsSeen)
{
    auto& outer = Add<CVX_VornObjectGroup>(root);
    auto& inner = Add<CVX_VornObjectGroup>(outer);
    Add(inner, MakeCircle(1, 1, 1));
    auto& straight = Add(outer, MakeText(L"AB", 2, 2));
    auto& arched = Add(outer, MakeText(L"CD", 2, 5, TextLayout::Arched));
    auto& empty = Add<CVX_VornObjectGroupText>(outer);
    inner.RotateAboutCenter(20);
    outer.FlipHorizontal(false, 0);
    const std::vector<Point> letters = ShownPoints(straight), circle = ShownPoints(inner);

    // Taken apart in one call while outer stays, so the turn and the flip of the groups must be
    // carried over to the freed parts. An entry comes back for each object given, in that order.
    const ObjectLinks freed = UngroupObjects({&inner, &straight, &arched, &empty});
    ASSERT_EQ(freed.size(), 4u);
    EXPECT_LT(FarthestApart(ShownPoints(*freed[0]), circle), 1e-6);
    EXPECT_TRUE(freed[1]->name == L"<Text Folder>");
    dynamic_cast<CVX_VornObjectGroupText&>(*freed[1]->GetChild(1)).Layout();
    EXPECT_LT(FarthestApart(ShownPoints(*freed[1]), letters), 1e-6);
    EXPECT_EQ(freed[2]->GetChild(1)->GetType(), CVX_VornObjectType::Shape);
    EXPECT_EQ(freed[3], &empty);

    auto& below = Add<CVX_VornObjectGroup>(root);
    auto &ground = Add(below, MakeCircle(1, 1, 1)), &rest = Add(below, MakeCircle(2, 1, 1));
    auto& cover = Add(root, MakeCircle(1, 1, 2));
    UngroupObjects({&below});
    // The freed members take the group's place in the order, still below cover.
    EXPECT_EQ(ChildrenOf(root), (ObjectLinks{&outer, &ground, &rest, &cover}));
}

TEST_F(Restructuring, PathsKeepTheirPatternAndTheAreaWithinDashes)
{
    CVX_Image picture;
    picture.Allocate(8, 8, 24);
    CVX_VornPatternFill pattern;
    ASSERT_TRUE(pattern.SetFromPicture(picture));
    auto& tiled = Add(root, MakeRectangle(1, 1, 1, 1));
    tiled.SetFillType(FillType::Pattern);
    tiled.SetPatternFill(&pattern);
    tiled.Scale(2, 2, StoreMatrix);
    const CVX_VornObject* plain = Paths({&tiled}).ConvertToPaths().front();
    ASSERT_NE(plain->GetPatternObject(), nullptr);
    // The rectangle was scaled by 2, so the tiles on the plain path must be twice as wide to look
    // the same.
    EXPECT_NEAR(plain->GetPatternObject()->fill.tile_width, 2 * pattern.tile_width, 1e-9);

    CVX_VornLineStyle dashes;
    dashes.lengths = {10, 10};
    dashes.stroke_sz = 2;
    auto& dashed = Add(root, MakeRectangle(5, 1, 1, 1));
    dashed.SetDashStyle(&dashes, false);
    const CVX_VornObject* both = Paths({&dashed}).ConvertToPaths().front();
    // A filled rectangle with a dashed line turns into two objects: the area without a stroke
    // below, and the dashes above, as contours of their own.
    ASSERT_EQ(both->Children().size(), 2u);
    EXPECT_TRUE(both->GetChild(0)->HasFill() && !both->GetChild(0)->HasStroke());
    EXPECT_EQ(ValueOf(*both->GetChild(0), &CVX_VornObject::GetCutDrawType), CutDrawType::PrintCutPrint);
    EXPECT_TRUE(!both->GetChild(1)->HasFill() && both->GetChild(1)->CountSubpaths(false) > 5);
}

TEST_F(Restructuring, AFadedGroupHandsItsOpacityToItsMembers)
{
    auto& layer = Add<CVX_VornObjectGroupFolder>(root);
    for (const bool releases : {false, true}) {
        layer.RemoveAllChildren();
        auto group = std::make_unique<CVX_VornObjectGroup>();
        for (const double left : {0.0, 5.0}) {
            auto shape = std::make_unique<CVX_VornObjectShape>();
            shape->Path().AddRectangle({left, 0, left + 9, 9});
            shape->SetFillOpacity(0.5);
            group->AddChild(std::move(shape));
        }
        SetGroupOpacity(*group, 0.5, group->GetBounds());
        CVX_VornObject* faded = group.get();
        layer.AddChild(std::move(group));
        if (releases)
            EXPECT_TRUE(ReleaseClipGroups({faded}));
        else
            EXPECT_EQ(UngroupObjects({faded}).size(), 2u);
        // Releasing may keep the group while ungrouping dissolves it, so the shapes are looked for
        // at any depth.
        ObjectLinks leaves;
        layer.CollectLeaves(leaves, 0);
        ASSERT_EQ(leaves.size(), 2u);
        // 0.5 for the group times 0.5 for a member gives 0.25, which a double holds exactly, so no
        // tolerance is needed.
        for (const CVX_VornObject* leaf : leaves)
            EXPECT_EQ(ValueOf(*leaf, &CVX_VornObject::GetFillOpacity), 0.25);
    }
}

TEST_F(Restructuring, GroupsAndClipGroupsOrderTheirMembers)
{
    auto &a = Add(root, MakeCircle(1, 1, 1)), &b = Add(root, MakeCircle(2, 1, 1)), &c = Add(root, MakeCircle(3, 1, 1));
    page.NumberObjects();
    EXPECT_EQ(MakeClipPathGroup({&a}), nullptr);
    // Given as c, a, the members still come out as a, c, as they lay in root. The group takes the
    // place of a, below b.
    CVX_VornObject* clip = MakeClipMaskGroup({&c, &a});
    EXPECT_EQ(ChildrenOf(root), (ObjectLinks{clip, &b}));
    EXPECT_EQ(ChildrenOf(*clip), (ObjectLinks{&a, &c}));
    EXPECT_FALSE(ReleaseClipGroups({&b}));
    // Releasing ends the clipping but leaves the members in a plain group.
    EXPECT_TRUE(ReleaseClipGroups({clip}) && clip->name == L"<Group>" && clip->GetClipMode() == ClipMode::None);
    EXPECT_EQ(ChildrenOf(*MakeGroup({clip, &b})), (ObjectLinks{&b, clip}));
}

TEST_F(Restructuring, ConvertedObjectsLookAsBefore)
{
    auto& group = Add<CVX_VornObjectGroup>(root);
    auto& text = Add(group, MakeText(L"Oo", 1, 1));
    text.GetChild(1)->SetFillColor(CVX_VornColor::FromColorRef(3));
    text.GetChild(1)->SetStyle(ObjectStyle::Blackout, true);
    auto& on_path = Add<CVX_VornObjectGroupPath>(group);
    Add(on_path, MakeCircle(5, 5, 1));
    auto& letters = Add<CVX_VornObjectGroupTextPath>(on_path);
    on_path.SetStartLength(0);
    Type(letters, L"ll");
    group.RotateAboutCenter(30);
    const std::vector<Point> first = ShownPoints(*text.GetChild(0));
    // O gives 2 contours, the blacked-out o gives 1 without its hole, and each l gives 1: 2 + 1 +
    // 1 + 1 = 5. The circle that carries the text does not count.
    EXPECT_EQ(With<CVX_VornObjectUtilsShapeCopy>({&group}).CopyShapes()->CountSubpaths(true), 5);

    EXPECT_EQ(Paths({&group}).ConvertToPaths(), ObjectLinks{&group});
    // The letters are looked up through the group again, because the conversion may put new
    // objects in their place.
    EXPECT_LT(FarthestApart(ShownPoints(*group.GetChild(0)->GetChild(0)), first), 1e-6);
    EXPECT_EQ(FillOf(*group.GetChild(0)->GetChild(1)), 3u);
    EXPECT_EQ(group.CountSubpaths(true), 5) << "without the blackout's hole and the text's path";
}

TEST_F(Restructuring, LinesJoinWhereTheirEndsMeet)
{
    auto& a = Add(root, MakeLine({{0, 0}, {1, 0}}));
    a.Translate(1, 1, StoreMatrix);
    // Ends half a unit apart are joined, those 0.81 units apart below are not; the limit lies
    // between. The ends of a count where its translation puts them, at (1, 1) and (2, 1).
    auto& b = Add(root, MakeLine({{2 + 0.5 / K, 1}, {3, 2}}));
    auto& apart = Add(root, MakeLine({{3 + 0.81 / K, 2}, {5, 5}}));
    ObjectChangeCounter = 0;
    EXPECT_EQ(Paths({&a, &b, &apart}).JoinPaths(), 1);
    EXPECT_NE(ObjectChangeCounter, 0u);
    EXPECT_EQ(ChildrenOf(root), (ObjectLinks{&a, &apart}));
    a.RefreshGeometry(0);
    ExpectBounds(a, {1, 1, 3, 2});
    EXPECT_EQ(a.CountPoints(false), 3);

    root.RemoveAllChildren();
    std::vector<ObjectPtr> lines; // as drawings bring them: in any order and direction
    const auto corner = [](int i) {
        return 20 * Point{std::cos(i * 6.283185307 / 3000), std::sin(i * 6.283185307 / 3000)};
    };
    // An odd i swaps the ends, so every second line runs backwards: i = 1 goes from corner 2 to
    // corner 1.
    for (int i = 0; i < 3000; ++i)
        lines.push_back(MakeLine({corner(i + i % 2), corner(i + 1 - i % 2)}));
    std::ranges::shuffle(lines, std::mt19937(1));
    for (ObjectPtr& line : lines)
        root.AddChild(std::move(line));
    // Each join makes one line of two, so 3000 lines need 2999; closing the ring is not counted.
    EXPECT_EQ(Paths(ChildrenOf(root)).JoinPaths(), 2999);
    ASSERT_EQ(root.Children().size(), 1u);
    // A circle of radius 20 has 400 pi, or 1256.6; the area comes out only if the lines are joined
    // in their order around it.
    EXPECT_NEAR(AreaOf(root), 1256.6, 0.1);
}

TEST_F(Restructuring, SmallRingsStayWhole)
{
    // Two squares, closer to each other than ends may be that are joined, and a line that ends at a corner of one
    std::vector<ObjectPtr> lines;
    const Point corners[] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
    for (int side = 0; side < 4; ++side) {
        // Sizes are in units: the squares are 1 wide and 0.3 apart, within the distance at which
        // ends join. Their lines alternate in the list, so each must go to the end that meets it
        // exactly.
        for (const Point place : {Point{1.3, 0}, {0, 0}})
            lines.push_back(MakeLine({(place + corners[side]) / K, (place + corners[(side + 1) % 4]) / K}));
    }
    lines.push_back(MakeLine({{0, -0.3 / K}, {0, -1}}));
    for (ObjectPtr& line : lines)
        root.AddChild(std::move(line));
    // Three joins make a ring of four lines, twice over; the ninth line joins nothing, though its
    // end is 0.3 from a corner.
    EXPECT_EQ(Paths(ChildrenOf(root)).JoinPaths(), 6);
    ASSERT_EQ(root.Children().size(), 3u);
    for (const int square : {0, 1}) {
        const CVX_VornSubpath& ring = *root.GetChild(square)->Path().Subpaths().at(0);
        EXPECT_TRUE(ring.closed);
        EXPECT_NEAR(ring.GetBounds().Width() + ring.GetBounds().Height(), 2, 1e-6);
    }
}

TEST_F(Restructuring, BreakingApartKeepsPictures)
{
    auto& group = Add<CVX_VornObjectGroup>(root);
    group.name = L"All";
    Add(group, MakeText(L"B", 1, 1)).GetChild(0)->name = L"B";
    auto& picture = Add<CVX_VornObjectImage>(group);
    auto& alone = Add<CVX_VornObjectImage>(root);
    group.RotateAboutCenter(10);
    const std::vector<Point> before = ShownPoints(group);
    // The lone picture cannot be broken up and yields no folder, but keeps its place above the
    // group's.
    const ObjectLinks folders = With<CVX_VornObjectUtilsBreakApart>({&group, &alone}).BreakAll();
    ASSERT_EQ(folders.size(), 1u);
    EXPECT_EQ(ChildrenOf(root), (ObjectLinks{folders[0], &alone})) << "what covers what stays";
    // B has an outline and two holes, so its third contour is child 2, and the picture follows as
    // child 3.
    EXPECT_TRUE(folders[0]->name == L"All" && folders[0]->GetChild(2)->name == L"B (3)");
    EXPECT_EQ(folders[0]->GetChild(3), &picture);
    EXPECT_LT(FarthestApart(ShownPoints(*folders[0]), before), 1e-6);

    picture.DetachFromParent();
    const ObjectLinks parts = ChildrenOf(*folders[0]);
    // Parts of a single contour keep their order whatever the order they are given in, and no
    // second number is added to the name.
    EXPECT_EQ(With<CVX_VornObjectUtilsBreakApart>({parts[2], parts[0], parts[1]}).BreakAll().size(), 3u);
    EXPECT_TRUE(folders[0]->GetChild(2)->name == L"B (3)");
}

TEST_F(Restructuring, BreakingApartGivesTheSeenPartsOfClippedDrawings)
{
    for (const bool with_picture : {false, true}) {
        root.RemoveAllChildren();
        auto& group = Add<CVX_VornObjectGroup>(root);
        auto& drawing = Add<CVX_VornObjectGroup>(group);
        Add(drawing, MakeRectangle(0, 0, 2, 2));
        Add(drawing, MakeRectangle(5, 0, 2, 2));
        CVX_VornObject& frame = Add(drawing, MakeRectangle(0, 0, 9, 9));
        frame.SetVisible(false);
        if (with_picture)
            Add<CVX_VornObjectImage>(drawing);
        // The clip spans 1 to 4 both ways: of the first rectangle 1 to 2 is seen, of the second,
        // at 5 to 7, nothing.
        Add(group, MakeRectangle(1, 1, 3, 3));
        group.SetClipMode(ClipMode::Path);

        const ObjectLinks folders = With<CVX_VornObjectUtilsBreakApart>({&group}).BreakAll();
        // A picture among the clipped objects makes BreakAll return nothing and leave the group in
        // root.
        ASSERT_EQ(folders.empty(), with_picture);
        if (with_picture) {
            EXPECT_EQ(ChildrenOf(root), ObjectLinks{&group});
            continue;
        }
        ASSERT_EQ(folders[0]->Children().size(), 2u);
        EXPECT_FALSE(GetClip(*folders[0]));
        ExpectRoughBounds(*folders[0]->GetChild(0), {1, 1, 2, 2});
        EXPECT_EQ(folders[0]->GetChild(1), &frame);
    }
}

TEST_F(Restructuring, BreakingApartAddsNoLinesAndKeepsShades)
{
    auto& group = Add<CVX_VornObjectGroup>(root);
    CVX_VornObject& line = Add(group, MakeRectangle(0, 0, 2, 2));
    line.SetFillType(FillType::None);
    CVX_VornObject& cover = Add(group, MakeRectangle(1, 1, 3, 3));
    cover.SetFillColor({0.5, 0.5, 0.5});
    group.SetClipMode(ClipMode::Mask);
    // A grey cover used as a mask makes shades that cut paths cannot show, so the group stays.
    EXPECT_TRUE(With<CVX_VornObjectUtilsBreakApart>({&group}).BreakAll().empty());
    group.SetClipMode(ClipMode::Path);
    const ObjectLinks folders = With<CVX_VornObjectUtilsBreakApart>({&group}).BreakAll();
    ASSERT_EQ(folders.size(), 1u);
    ASSERT_EQ(folders[0]->Children().size(), 1u);
    const CVX_VornSubpath& seen = *folders[0]->GetChild(0)->Path().Subpaths().at(0);
    EXPECT_FALSE(seen.closed);
    // Of the outline from 0 to 2, the clip from 1 on shows half the right and half the bottom
    // edge, 1 + 1 = 2 inches in one open line.
    EXPECT_NEAR(seen.GetLength(), 2 * K, 1) << "not along the edge of the cover";
}

TEST_F(Restructuring, SplittingAtSelectedNodes)
{
    // The outline is 1 x 2, so 6 around. Between nodes 1 and 2 lies a side of 2. Node 1 alone is
    // paired with the start: 2 + 1 + 2 = 5. Nodes 0 and 4 are the same point, so 0, 2, 4 counts as
    // two nodes: 1 + 2 = 3.
    const struct {
        std::vector<int> selected;
        SplitError error;
        double between = 0;
    } cases[] = {
        {{1, 2}, SplitError::None, 2},    {{1}, SplitError::None, 5},
        {{0, 2, 4}, SplitError::None, 3}, // the last repeats the first
        {{}, SplitError::TooFewNodes},    {{1, 2, 3}, SplitError::TooManyNodes},
    };
    for (const auto& each : cases) {
        const auto shape = MakeLine({{0, 0}, {1, 0}, {1, 2}, {0, 2}}, Ending::Close);
        for (const int index : each.selected)
            shape->Path().Subpaths()[0]->Points()[index]->selected = true;
        CVX_SplitResult result;
        ASSERT_EQ(SplitObject(result, *shape), each.error);
        if (each.error == SplitError::None) {
            EXPECT_NEAR(LengthOf(*result.between), each.between, 1e-9);
            EXPECT_NEAR(LengthOf(*result.outside), 6 - each.between, 1e-9);
        }
    }
}

TEST_F(Restructuring, OfADoubledLineTheWiderStays)
{
    CVX_VornObjectShape traced;
    // In units: the first box lies 0.3 within the second, closer than the 0.5 below, and is
    // dropped although it comes first; the third is far away. Left are 40 + 40 = 80.
    for (const Bounds& box : {Bounds{0.3, 0.3, 9.7, 9.7}, {0, 0, 10, 10}, {0, 20, 10, 30}})
        traced.Path().AddRectangle(box);
    With<CVX_VornObjectUtilsRemoveDoubleLines>({&traced}).RemoveDoubleLinesWithin(0.5);
    EXPECT_NEAR(LengthOf(traced) * K, 80, 1e-9);
}

TEST_F(Restructuring, HullsSpanOrFollowABay)
{
    const auto corner = MakeLine({{0, 0}, {1, 0}, {1, 3}, {4, 3}, {4, 4}, {0, 4}}, Ending::Close);
    const With<CVX_VornObjectUtilsHull> hull({corner.get()});
    // The L has 4 + 3 = 7 square inches, and its hull adds the triangle across the bay, 3 x 3 / 2
    // = 4.5. The concave hull must stay near 7.
    EXPECT_NEAR(AreaOf(*hull.ConvexHull()), 11.5, 0.05);
    EXPECT_LT(AreaOf(*hull.ConcaveHull()), 8);
}

TEST_F(Restructuring, PickingPrefersTheFrontAndNearNodes)
{
    auto& layer = Add<CVX_VornObjectGroupFolder>(root);
    auto& square = Add(layer, MakeRectangle(1, 1, 2, 2));
    auto& line = Add(layer, MakeLine({{1, 1}, {3, 3}}));
    // The point is off the diagonal but within the line's bounds, which is enough for a pick
    // without flags. With ContourFlags the line is passed over and the square behind it is found.
    EXPECT_EQ(FindObjectAtPoint(2.5, 1.5, layer), &line);
    EXPECT_EQ(FindObjectAtPoint(2.5, 1.5, layer, ContourFlags()), &square);
    line.SetLocked(true);
    EXPECT_EQ(FindObjectAtPoint(2.5, 1.5, layer), &square);

    // Distances in units with a reach of 4: 3.5 from the corner finds the node; 5 along and 2 off
    // the edge is too far from the corner but finds the segment; a reach of 1 finds neither.
    EXPECT_NE(PickObjectPath(1 + 3.5 / K, 1, square, 4)->node, nullptr);
    EXPECT_TRUE(PickObjectPath(1 + 5 / K, 1 + 2 / K, square, 4)->segment);
    EXPECT_FALSE(PickObjectPath(1 + 5 / K, 1 + 2 / K, square, 1));
    EXPECT_FALSE(PickObjectPath(2, 2, line, 4));
    CVX_VornObjectImage picture; // whose corners are no nodes
    picture.Path().AddRectangle({0, 0, K, K});
    EXPECT_FALSE(PickObjectPath(0, 0, picture, 4));
    EXPECT_EQ(FindPathPick(3, 2, page, 4)->object, &square);
    auto& frame = Add(layer, MakeRectangle(0, 0, 9, 9)); // in front of it, and selected
    // Without a fill the frame hides nothing, even though it is in front and selected; filled, it
    // does.
    frame.SetFillType(FillType::None);
    page.selection.AddObject(&frame);
    EXPECT_EQ(FindPathPick(3, 2, page, 4)->object, &square);
    frame.SetFillType(FillType::Color);
    EXPECT_FALSE(FindPathPick(3, 2, page, 4)) << "nobody sees what lies below";
    frame.SetVisible(false);

    auto& group = Add<CVX_VornObjectGroup>(root);
    auto& member = Add(group, MakeRectangle(5, 5, 1, 1));
    // The selected group is not the answer: the pick goes down to the member whose corner lies at
    // (5, 5).
    page.selection.AddObject(&group);
    EXPECT_EQ(FindPathPick(5, 5, page, 4)->object, &member);
}

TEST_F(Restructuring, ColorsAndStonesAreCounted)
{
    auto& group = Add<CVX_VornObjectGroup>(root);
    const CVX_RhinestoneSettings stones;
    // The same circle with the same stones goes into root and into the group, so the totals for
    // root must be twice those for the group.
    for (CVX_VornObject* parent : ObjectLinks{&root, &group})
        Add(*parent, Filled(MakeCircle(1, 1, 1), 0xFF)).SetRhinestoneSettings(&stones, true);
    Add(group, MakeCircle(1, 1, 1)).SetFillType(FillType::None);
    CVX_ColorCountMap colors;
    CountObjectColors(root, colors);
    EXPECT_EQ(colors, (std::map<uint32_t, int32_t>{{0xFF, 2}}));
    CVX_StoneCountByColor counts;
    CollectStoneCounts(root, counts);
    EXPECT_GT(CountObjectStones(group), 10);
    EXPECT_EQ(counts[0xFF][stones.sizemm], 2 * CountObjectStones(group));
}

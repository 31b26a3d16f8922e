/*
 * Nests designs and measures where the parts come to lie. Most tests build a design in root and
 * call the fixture's Run, which collects the page's objects, works out places on a second thread
 * and writes them back; the moved objects are then measured. Settings are in inches, while bounds
 * and paths are in units, K to the inch. The last two tests go below the page: one calls
 * PlaceParts directly, the other compares no-fit polygons with Clipper's Minkowski sum and with
 * real overlaps.
 */
#include "operations/nesting/nest.h"
#include "operations/nesting/no_fit_polygons.h"

#include "cutting/catalogue/material_preset.h"
#include "document/objects/object_tree.h"
#include "operations/disc_picture.h"
#include "operations/measuring.h"
#include "operations/nesting/placement.h"
#include "platform/system/cancel.h"

#include <ctime>
#include <random>
#include <thread>

namespace {

// A test that calls Run in a loop keeps using the same nest, so AddPageObjects has to take the
// page as it is by then.
struct Nesting : DesignPage {
    int Run(const CVX_NestSettings& settings) // how many parts found no place
    {
        nest.AddPageObjects(page);
        nest.Configure(settings);
        // NestObjects works away from the thread that built the page. Joining at once keeps the
        // references in the lambda valid and has the result ready for the count.
        std::thread([&] { nest.NestObjects(settings); }).join();
        const int unplaced = nest.CountUnplaced();
        // What ApplyPlacements returns must be empty exactly when no part was left over.
        EXPECT_EQ(nest.ApplyPlacements().empty(), unplaced == 0);
        return unplaced;
    }

    static std::vector<Point> OutlineOf(const CVX_VornObject& part)
    {
        std::vector<Point> points;
        for (const CVX_VornSubpath* contour : ContoursOf(part))
            std::ranges::copy(Flattened(*contour), std::back_inserter(points));
        return points;
    }

    static void ExpectApart(const ObjectLinks& parts, double spacing)
    {
        for (size_t i = 0; i < parts.size(); ++i) {
            const std::vector<Point> a = OutlineOf(*parts[i]);
            for (size_t j = 0; j < i; ++j) {
                const std::vector<Point> b = OutlineOf(*parts[j]);
                // Stays infinite when no point of a comes near the bounds of b, and the pair then
                // passes the distance check at once.
                double nearest = INFINITY;
                for (const Point point : a) {
                    // The bounds enclose the part, so a point farther than the spacing from them
                    // is too far from its outline as well and is skipped. Of b every second point
                    // is taken. A spacing of 0 asks for a distance below 0.
                    for (size_t k = 0; k < b.size() && parts[j]->GetBounds().DistanceTo(point) < spacing * K; k += 2)
                        nearest = std::min(nearest, Distance(point, b[k]));
                }
                EXPECT_GT(nearest / K, spacing - 0.001) << i << " " << j;
                // Distances between outlines stay large when a small part lies deep inside a big
                // one, so a point of each is tested against the other. This needs at least one
                // point per part. A part in a hole passes, because Covers goes by even-odd.
                EXPECT_FALSE(Covers(*parts[j], a[0] / K) || Covers(*parts[i], b[0] / K));
            }
        }
    }

    CVX_VornObjectUtilsNest nest;
};

} // namespace

TEST_F(Nesting, PartsKeepTheirDistanceAndStayOnTheSheet)
{
    for (const int threshold : {10, 100}) {
        root.RemoveAllChildren();
        Add(root, MakeText(L"LTC Vjo7", 20, 20)).RotateAboutCenter(10);
        Add(root, MakeCircle(-3, 4, 0.7)).SetPivot(9, 9);
        Add(root, MakeLine({{0, 0}, {2, 0}}));
        EXPECT_EQ(Run({.FitThreshold = threshold, .MaxRotations = 7, .Ungroup = true, .AreaWidth = 7, .AreaHeight = 4}),
                  0);
        ObjectLinks parts;
        root.CollectLeaves(parts, 0);
        // A leaf without contours, such as the space, would leave OutlineOf empty and a[0] in
        // ExpectApart out of range. What remains is 7 characters, the circle and the line, 9 in
        // all.
        std::erase_if(parts, [](const CVX_VornObject* part) { return part->CountSubpaths(false) == 0; });
        ASSERT_EQ(parts.size(), 9u);
        ExpectApart(parts, 0.1);
        // The sheet of 7 x 4 less half the spacing of 0.1 at each edge, with 0.001 to spare: 7 -
        // 0.05 + 0.001 = 6.951.
        for (const CVX_VornObject* part : parts)
            EXPECT_TRUE((Bounds{0.049, 0.049, 6.951, 3.951}).Contains(InUnits(part->GetBounds())));
    }
}

TEST_F(Nesting, OutlinesCountAndBaysOnlyFromAThreshold)
{
    // An L with bounds of 4 x 4 and a bay of 3 x 3 at its right top. Its hull cuts the bay along
    // the diagonal, which leaves a triangle with legs of 3 free.
    Add(root, MakeLine({{0, 0}, {1, 0}, {1, 3}, {4, 3}, {4, 4}, {0, 4}}, Ending::Close));
    Add(root,
        MakeLine({{9, 9}, {11.5, 9}, {11.5, 11.5}}, Ending::Close)); // fits beside the hull, not beside the bounds
    CVX_NestSettings settings = {.MaxRotations = 1, .AreaWidth = 4.3, .AreaHeight = 4.3};
    EXPECT_EQ(Run(settings), 0);

    root.RemoveChild(root.GetChild(1));
    // A square of 2.5 fits into the bay of 3, spacing included, but not into the triangle beside
    // the hull, which holds a square of 1.5 at most.
    Add(root, MakeRectangle(9, 9, 2.5, 2.5));
    // The steps of Run without ApplyPlacements: the objects on the page stay put, and the same
    // parts can be nested twice with just the threshold changed.
    nest.AddPageObjects(page);
    nest.Configure(settings);
    nest.NestObjects(settings);
    EXPECT_EQ(nest.CountUnplaced(), 1);
    settings.FitThreshold = 100;
    nest.NestObjects(settings);
    EXPECT_EQ(nest.CountUnplaced(), 0);
    ExpectApart(nest.GetDisplayList(), 0.1);
}

TEST_F(Nesting, PartsAreTurnedAsTheyFitBestAndARollIsFilledInItsWidth)
{
    for (int i = 0; i < 40; ++i) // 40 x 70 mm, of which a roll of 300 mm takes 7 abreast or 4 lengthwise
        Add(root, MakeRectangle(20, 20, 40 / 25.4, 70 / 25.4));
    EXPECT_EQ(Run({.Spacing = 0, .AreaWidth = 300 / 25.4, .AreaHeight = 2000 / 25.4}), 0);
    // Upright, 40 parts need 6 rows of 7, or 6 x 70 = 420 mm; lengthwise 10 rows of 4, or 10 x 40
    // = 400 mm. The limit admits either, but no further row.
    EXPECT_LT(page.Root().GetBounds().bottom / K * 25.4, 430);
}

TEST_F(Nesting, PartsThatFillTheSheetExactlyAllFindRoom)
{
    Add(root, MakeRectangle(1, 1, 6, 9)).SetLocked(true); // drawn on a larger mat
    // The 24 squares of 1.5 start on the locked rectangle and would fill it without a gap: 4
    // abreast and 6 down make 6 x 9.
    for (int i = 0; i < 24; ++i)
        Add(root, MakeRectangle(1.2 + i * 0.1, 1.3 + i * 0.2, 1.5, 1.5));
    EXPECT_EQ(Run({.Spacing = 0, .AreaWidth = 12, .AreaHeight = 12}), 0);

    for (const auto& [across, spacing] : {std::pair{3, 0.0}, {3, 0.1}, {7, 0.1}, {11, 0.02}}) {
        for (const int threshold : {10, 100}) {
            root.RemoveAllChildren();
            // Half the spacing is kept at the sheet's edges: with 3 across and 0.1 the side is
            // 3.9, and 3 x 3.9 + 2 x 0.1 + 2 x 0.05 = 12. Nothing is left over for rounding.
            const double side = 12.0 / across - spacing;
            for (int i = 0; i < across * across; ++i)
                Add(root, MakeRectangle(i * 0.37, 20 + i * 0.71, side, side));
            EXPECT_EQ(Run({.FitThreshold = threshold, .Spacing = spacing, .AreaWidth = 12, .AreaHeight = 12}), 0)
                << across << " " << spacing << " " << threshold;
        }
    }
}

TEST_F(Nesting, PackingBeginsAtTheLeftTopAndLeavesTheFarEndOfARoll)
{
    // A side of 4.2 takes 4 unit squares, so 7 of them need two rows, which reach to 2. The second
    // case is the same roll lying on its side.
    for (const auto& [size, filled] :
         {std::pair{Point{4.2, 30}, Bounds{0, 0, 4.2, 2.1}}, {Point{30, 4.2}, Bounds{0, 0, 2.1, 4.2}}}) {
        root.RemoveAllChildren();
        for (int i = 0; i < 7; ++i)
            Add(root, MakeRectangle(3 * i, 10, 1, 1));
        EXPECT_EQ(Run({.Spacing = 0, .AreaWidth = size.x, .AreaHeight = size.y}), 0);
        // Grown after scaling, so the 0.1 is in units and not in inches.
        for (const ObjectPtr& part : root.Children())
            EXPECT_TRUE(Grown(Scaled(filled, K), 0.1).Contains(part->GetBounds())) << size.x;
    }
}

TEST_F(Nesting, WhatLiesInAnOutlineMovesWithIt)
{
    CVX_VornObject& folder = Add(root, std::make_unique<CVX_VornObjectGroupFolder>());
    CVX_VornObject& hole = Add(folder, MakeCircle(20.5, 23.5, 0.2));
    const CVX_VornObject& in_hole = Add(root, MakeCircle(20.5, 23.5, 0.1)); // another layer
    CVX_VornObject& in_bay = Add(folder, MakeCircle(22, 22, 0.2));
    CVX_VornObject& part =
        Add(folder, MakeLine({{20, 20}, {21, 20}, {21, 23}, {24, 23}, {24, 24}, {20, 24}}, Ending::Close));
    // The copies start exactly on top of the originals, so both holes lie in both outlines and
    // have to be shared out, one to each.
    CVX_VornObject& copy = Add(folder, part.Clone()); // to be spread out
    const CVX_VornObject& hole_of_copy = Add(folder, hole.Clone());
    for (const bool ungroup : {false, true}) {
        const Point in_part = hole.GetBounds().Center() - part.GetBounds().Center();
        EXPECT_EQ(Run({.Ungroup = ungroup, .AreaWidth = 9, .AreaHeight = 9}), 0);
        EXPECT_LT(part.GetLeft(), 9);
        // Lengths are compared and not vectors, because a part may have been turned.
        EXPECT_NEAR(Length(hole.GetBounds().Center() - part.GetBounds().Center()), Length(in_part), 0.001);
        EXPECT_TRUE(hole.GetBounds().Contains(in_hole.GetBounds()));
        EXPECT_TRUE(copy.GetBounds().Contains(hole_of_copy.GetBounds()));
        ExpectApart({&part, &in_bay, &copy}, 0.1);
    }
}

TEST_F(Nesting, PicturesTakeTheirRoomAndStayInTheirOutlines)
{
    CVX_VornObject& alone = AddPictureOfDisc(root);
    CVX_VornObject& sticker = AddPictureOfDisc(root);
    // Encloses the sticker once both are moved by 20; the picture left behind has no line and is
    // nested by itself.
    CVX_VornObject& line = Add(root, MakeCircle(1, 1, 1.1));
    sticker.Translate(20, 20, StoreMatrix);
    line.Translate(20, 20, StoreMatrix);
    CVX_VornObject& caption = Add(root, MakeRectangle(20.9, 20.9, 0.2, 0.2));
    caption.SetCutDrawType(CutDrawType::PrintCutPrint);
    CVX_VornObject& shape = Add(root, MakeRectangle(0.5, 0.5, 2, 2));
    EXPECT_EQ(Run({.AreaWidth = 7, .AreaHeight = 3}), 0);
    for (const CVX_VornObject* printed : {&sticker, &caption})
        EXPECT_NEAR(Distance(printed->GetBounds().Center(), line.GetBounds().Center()) / K, 0, 0.001);
    ExpectApart({&line, &shape}, 0.1);
    for (const CVX_VornObject* other : {&line, &shape})
        EXPECT_FALSE(alone.GetBounds().Overlaps(other->GetBounds()));
    EXPECT_LT(line.GetLeft(), 7);
}

TEST_F(Nesting, APictureThatBleedsBeyondItsLinesStaysWithThem)
{
    const auto print = [&](double x, double y, double width, double height) {
        CVX_VornObject& picture = Add(root, MakeRectangle(x, y, width, height));
        picture.SetCutDrawType(CutDrawType::PrintCutPrint);
        return &picture;
    };
    // With a line inside and a hole in that, and a sheet of two stickers
    const ObjectLinks sticker = {print(20, 20, 2, 2), &Add(root, MakeCircle(21, 21, 0.6)),
                                 &Add(root, MakeCircle(21.2, 21, 0.1)),
                                 &Add(root, MakeLine({{20.8, 20.8}, {20.9, 20.9}}))};
    const ObjectLinks sheet = {print(30, 20, 3, 1.5), &Add(root, MakeCircle(30.7, 20.7, 0.5)),
                               &Add(root, MakeCircle(32.2, 20.7, 0.5))};
    const CVX_VornObject& alone = Add(root, MakeRectangle(22.5, 20, 1, 1));
    EXPECT_EQ(Run({.AreaWidth = 6, .AreaHeight = 6}), 0);
    // Both lists begin with the printed picture, so parts[0] is what the lines must stay within.
    for (const ObjectLinks& parts : {sticker, sheet}) {
        EXPECT_LT(parts[0]->GetLeft(), 6);
        for (const CVX_VornObject* part : parts)
            EXPECT_TRUE(parts[0]->GetBounds().Contains(part->GetBounds()));
        EXPECT_FALSE(parts[0]->GetBounds().Overlaps(alone.GetBounds()));
    }
    EXPECT_FALSE(sticker[0]->GetBounds().Overlaps(sheet[0]->GetBounds()));
}

TEST_F(Nesting, OneLineAroundSeveralStickersStaysWholeAndAllKeepTheirPlacesInTheDesign)
{
    ObjectLinks members;
    CVX_VornObject& group = Add(root, std::make_unique<CVX_VornObjectGroup>());
    CVX_VornObject& layer = Add(root, std::make_unique<CVX_VornObjectGroupFolder>());
    auto line = std::make_unique<CVX_VornObjectShape>();
    for (int i = 0; i < 3; ++i) {
        // The first disc goes into the group and the others into root, while the line below goes
        // into the layer, so what belongs together is spread over three parents.
        members.push_back(&AddPictureOfDisc(i ? root : group));
        members.back()->Translate(20 + 5 * i, 20, StoreMatrix);
        const Bounds disc = members.back()->GetBounds();
        line->Path().AddCircle(Grown(disc, 0.1 * K));
        line->Path().AddCircle(Grown(disc, -0.9 * K)); // a hole
    }
    line->UpdateBoundsFromPath();
    line->name = L"Line";
    members.push_back(&Add(layer, std::move(line)));
    const CVX_VornObject& unselected = Add(root, MakeRectangle(30, 30, 1, 1));
    const Bounds before = layer.GetBounds();
    Select({members[1]}); // what it lies in goes where it goes, with all else that is in there
    EXPECT_EQ(Run({.MaxRotations = 1, .SelectionOnly = true, .AreaWidth = 13, .AreaHeight = 4}), 0);
    EXPECT_EQ(unselected.GetLeft(), 30);
    EXPECT_LT(layer.GetLeft(), 1);
    ASSERT_EQ(root.Children().size(), 5u);
    ASSERT_EQ(ChildrenOf(layer), (ObjectLinks{members[3]}));
    EXPECT_TRUE(members[3]->name == L"Line");
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(members[i]->GetParent(), i ? static_cast<CVX_VornObject*>(&root) : &group);
        // The line was drawn 0.1 inch outside the first disc, and the discs stand 5 apart. The
        // last 0.1 is the tolerance, in units.
        EXPECT_NEAR(members[i]->GetBounds().left - layer.GetBounds().left, (0.1 + 5 * i) * K, 0.1);
    }
    EXPECT_NEAR(layer.GetBounds().Width(), before.Width(), 0.001);
}

TEST_F(Nesting, OfAMaskedGroupOnlyWhatIsSeenTakesRoom)
{
    auto& group = Add<CVX_VornObjectGroup>(root);
    Add(group, MakeRectangle(0, 0, 4, 1));
    // The mask, as the topmost member, spans -1 to 2 both ways, so of the 4 x 1 rectangle just 2 x
    // 1 is seen, which fills the area exactly.
    Add(group, MakeRectangle(-1, -1, 3, 3)).SetFillColor(CVX_VornColor::FromColorRef(0xFFFFFF));
    group.SetClipMode(ClipMode::Mask);
    EXPECT_EQ(Run({.Spacing = 0, .AreaWidth = 2, .AreaHeight = 1}), 0);
}

TEST_F(Nesting, PartsGoAroundWhatStays)
{
    CVX_VornObject& locked = Add(root, MakeRectangle(2.5, 1.5, 2, 2));
    locked.SetLocked(true);
    CVX_VornObject& other = Add(root, MakeCircle(6.5, 2.5, 0.8));
    ObjectLinks parts;
    for (int i = 0; i < 9; ++i)
        parts.push_back(&Add(root, MakeRectangle(i, i, 0.9, 0.9)));
    Select(parts);
    EXPECT_EQ(Run({.SelectionOnly = true, .AreaCorner = {1, 1}, .AreaWidth = 8, .AreaHeight = 3}), 0);
    EXPECT_EQ(locked.GetLeft(), 2.5);
    EXPECT_NEAR(other.GetLeft(), 5.7, 0.001);
    for (const CVX_VornObject* part : parts)
        EXPECT_TRUE((Bounds{1, 1, 9, 4}).Contains(InUnits(part->GetBounds())));
    // With the obstacles in the list, the parts' distance to them is measured too.
    parts.insert(parts.end(), {&locked, &other});
    ExpectApart(parts, 0.1);
}

TEST_F(Nesting, OnASheetPartsLieAnywhere)
{
    // A sheet stays either because it is locked or because it is not selected; each round relies
    // on one of the two.
    for (const bool locked : {true, false}) {
        root.RemoveAllChildren();
        CVX_VornObject& sheet = Add(root, MakeRectangle(1, 1, 6, 6));
        sheet.SetLocked(locked);
        ObjectLinks parts;
        for (int i = 0; i < 4; ++i)
            parts.push_back(&Add(root, MakeRectangle(2 + i, 2 + i, 0.9, 0.9)));
        Select(parts);
        // Four squares of 0.9 with 0.1 between and 0.05 at the edges fill the area of 2 x 2, which
        // lies wholly on the sheet. Taken as an obstacle, the sheet would leave no room.
        EXPECT_EQ(Run({.SelectionOnly = !locked, .AreaCorner = {1, 1}, .AreaWidth = 2, .AreaHeight = 2}), 0);
        EXPECT_EQ(sheet.GetLeft(), 1);
        ExpectApart(parts, 0.1);
    }
    CVX_VornObject& beside = Add(root, MakeRectangle(20, 20, 1, 1));
    root.GetChild(0)->SetLocked(true);
    EXPECT_EQ(Run({.AreaCorner = {1, 1}, .AreaWidth = 6, .AreaHeight = 6}), 0) << "it is as large as the area";
    EXPECT_LT(beside.GetLeft(), 7);
}

TEST_F(Nesting, PartsStayOnTheLeftoverThatMostOfThemLieOn)
{
    for (const bool locked : {true, false}) {
        root.RemoveAllChildren();
        const Bounds hole = Scaled({3.1, 3.1, 4.1, 5.9}, K); // was cut out of it
        CVX_VornObject& leftover = Add(root, MakeRectangle(3, 3, 5, 3));
        leftover.Path().AddRectangle(hole);
        leftover.UpdateBoundsFromPath();
        leftover.SetLocked(locked);
        ObjectLinks parts;
        // Integer division gives two rows: i = 4 lies at 5.4, 4.2. Five of the six parts are on
        // the leftover; the sixth starts at 9, below it, and must be brought onto it.
        for (int i = 0; i < 6; ++i) // the last one lies outside
            parts.push_back(&Add(root, MakeRectangle(4.2 + i % 3 * 1.2, i < 5 ? 3.2 + i / 3 : 9, 0.8, 0.8)));
        Select(parts);
        EXPECT_EQ(Run({.SelectionOnly = !locked, .AreaWidth = 12, .AreaHeight = 12}), 0);
        for (const CVX_VornObject* part : parts) {
            EXPECT_TRUE(leftover.GetBounds().Contains(part->GetBounds()));
            EXPECT_FALSE(part->GetBounds().Overlaps(hole));
        }
        ExpectApart(parts, 0.1);
    }
}

TEST_F(Nesting, ALeftoverMayHaveCurves)
{
    CVX_VornObject& leftover = Add(root, MakeCircle(6, 6, 5));
    leftover.Path().AddCircle(Scaled({5, 5, 9, 9}, K));
    leftover.SetLocked(true);
    for (int i = 0; i < 40; ++i)
        Add(root, MakeCircle(2.5 + i % 8 * 0.2, 5 + i / 8 * 0.2, 0.4));
    const std::clock_t start = std::clock();
    EXPECT_EQ(Run({.Spacing = 0, .AreaWidth = 12, .AreaHeight = 12}), 0);
    EXPECT_LT(std::clock() - start, 5 * CLOCKS_PER_SEC) << "minutes when each part is swept along the edge";
    ObjectLinks parts = ChildrenOf(root);
    parts.erase(parts.begin());
    for (const CVX_VornObject* part : parts) {
        const Point center = part->GetBounds().Center() / K;
        // Centres of parts with radius 0.4 stay within 5 - 0.4 = 4.6 of the disc's centre and
        // beyond 2 + 0.4 = 2.4 from that of the cut-out, give or take 0.001.
        EXPECT_LT(Distance(center, {6, 6}), 4.601);
        EXPECT_GT(Distance(center, {7, 7}), 2.399);
    }
    ExpectApart(parts, 0);
}

TEST_F(Nesting, WhatLiesInALockedRingStaysThere)
{
    CVX_VornObject& ring = Add(root, MakeCircle(3, 3, 2));
    ring.Path().AddCircle(Scaled({1.5, 1.5, 4.5, 4.5}, K));
    ring.SetLocked(true);
    // Neither locked itself nor kept out by SelectionOnly: it stays because it lies in the hole of
    // the locked ring.
    const CVX_VornObject& in_ring = Add(root, MakeCircle(3, 3, 0.5));
    ObjectLinks parts = {&ring};
    for (int i = 0; i < 4; ++i)
        parts.push_back(&Add(root, MakeRectangle(i, 8, 0.9, 0.9)));
    EXPECT_EQ(Run({.AreaWidth = 12, .AreaHeight = 12}), 0);
    EXPECT_NEAR(in_ring.GetLeft(), 2.5, 0.001);
    ExpectApart(parts, 0.1);
}

TEST_F(Nesting, ABinMayHaveAnyShape)
{
    // Two arms, each 1.2 wide, meet at the right bottom. A part takes 1 with its spacing, so 3 fit
    // in the upright arm and 2 more in the other: one of the six is left.
    const ObjectPtr bin = MakeLine({{2, 0}, {3.2, 0}, {3.2, 3.2}, {0, 3.2}, {0, 2}, {2, 2}}, Ending::Close);
    for (int i = 0; i < 6; ++i)
        Add(root, MakeRectangle(20, 20, 0.9, 0.9));
    EXPECT_EQ(Run({.BinObject = bin.get()}), 1);
    ObjectLinks placed = ChildrenOf(root);
    std::erase_if(placed, [](const CVX_VornObject* part) { return part->GetLeft() > 19; });
    ASSERT_EQ(placed.size(), 5u);
    ExpectApart(placed, 0.1);
    for (const CVX_VornObject* part : placed) {
        for (const Point corner : ShownPoints(*part))
            EXPECT_TRUE(Covers(*bin, corner / K));
    }
}

TEST_F(Nesting, ArchedTextsStayWholeAndHiddenOrUnselectedObjectsStayPut)
{
    auto& arched = Add(root, MakeText(L"ab", 20, 20, TextLayout::Arched));
    auto& hidden = Add(root, MakeRectangle(20, 20, 1, 1));
    auto& other = Add(root, MakeText(L"cd", 20, 20));
    Select({&arched, &hidden});
    // Hidden after it was selected, so it must be passed over although it is in the selection, and
    // not be counted as unplaced.
    hidden.SetVisible(false);
    EXPECT_EQ(Run({.MaxRotations = 100000, .Ungroup = true, .SelectionOnly = true, .AreaWidth = 9, .AreaHeight = 9}),
              0);
    EXPECT_EQ(ChildrenOf(root), (ObjectLinks{&arched, &hidden, &other}));
    EXPECT_LT(arched.GetLeft(), 0.1);
    EXPECT_GT(std::min(hidden.GetLeft(), other.GetLeft()), 19);
}

TEST_F(Nesting, ThousandsOfLongLinesTakeNoLongerThanTheirOutline)
{
    CVX_VornObject& hatching = Add(root, MakeLine({{0, 0}, {900, 0}}));
    for (int i = 1; i < 20'000; i++) {
        // Coordinates are in units here: the lines lie 4 units apart, and with the first one from
        // MakeLine there are 20,000.
        hatching.Path().MoveTo({0, i * 4.0});
        hatching.Path().LineTo({900 * K, i * 4.0});
    }
    hatching.UpdateBoundsFromPath();
    const std::clock_t start = std::clock();
    EXPECT_EQ(Run({.AreaWidth = 1000, .AreaHeight = 1000}), 0);
    EXPECT_LT(std::clock() - start, 5 * CLOCKS_PER_SEC) << "40 s when the lines are measured point by point";
}

TEST_F(Nesting, AStoppedRunPlacesNothing)
{
    const ClipperLib::Path bin = {{0, 0}, {900, 0}, {900, 900}, {0, 900}}, part = {{0, 0}, {90, 0}, {0, 90}};
    // The same call with nobody stopping it proves that the part has room, so the failure below is
    // due to the scope alone.
    EXPECT_TRUE(PlaceParts(bin, {}, {part}, 4).at(0));
    const CancelScope stopped([] { return true; });
    EXPECT_FALSE(PlaceParts(bin, {}, {part}, 4).at(0));
}

TEST(NoFitPolygons, PartsOverlapAtNoOffsetOutsideAndTouchOnTheEdge)
{
    using namespace ClipperLib;
    std::mt19937 random(15);
    const auto make_star = [&] { // on a coarse grid, so that many edges are parallel
        ClipperLib::Path star;
        // The directions go round once by angle, so the outline does not cross itself, whatever
        // the reaches of 1000 to 4000 are.
        for (const auto [x, y] :
             {std::array{1, 0}, {2, 1}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}}) {
            const cInt reach = 1000 * cInt(1 + random() % 4);
            star.emplace_back(x * reach, y * reach);
        }
        return star;
    };
    for (int round = 0; round < 200; ++round) {
        const ClipperLib::Path fixed = make_star(), part = make_star(), edge = GetOuterNoFitPolygon(fixed, part);
        Paths sum;
        ClipperLib::Path negated;
        // The part at an offset meets the fixed one where the offset is a point of fixed minus a
        // point of part, hence the sum with the mirrored part. Its outer outline is what the edge
        // must equal.
        for (const IntPoint corner : part)
            negated.emplace_back(-corner.X, -corner.Y);
        MinkowskiSum(negated, fixed, sum, true);
        const ClipperLib::Path wanted = GetLargestPolygon(sum);
        ASSERT_NEAR(Area(edge) / Area(wanted), 1, 1e-3) << round;
        for (const IntPoint offset : edge) {
            const Polygons both = ClipPolygons(ctIntersection, {{fixed}, {}}, {MovePolygon(part, offset)});
            // On the edge the parts may touch. Rounding to whole numbers leaves slivers, so up to
            // 2e4 is allowed, a fiftieth of a grid square of 1000 x 1000.
            ASSERT_LT(Area(GetLargestPolygon(both.closed)), 2e4) << round;
        }

        // Reaches 4000 or more in each direction, against at most 4000 for the part, so the part
        // fits at offset 0 at least.
        ClipperLib::Path bin = fixed;
        for (IntPoint& corner : bin)
            corner = {4 * corner.X, 4 * corner.Y};
        for (const ClipperLib::Path& room : GetInnerNoFitPolygons(bin, part)) {
            for (const IntPoint offset : room) {
                const Polygons beyond = ClipPolygons(ctDifference, {{MovePolygon(part, offset)}, {}}, {bin});
                ASSERT_LT(Area(GetLargestPolygon(beyond.closed)), 2e4) << round;
            }
        }
    }
}

/*
 * Lays rhinestones on an owner shape and checks their number, spacing and form. A test draws the
 * owner's path, changes the settings and calls Lay, which rebuilds the stones and returns how many
 * there are. Paths are in units of 96 to the inch while the settings are in millimeters, so
 * positions are converted before they are compared. The last tests take other ways in: letters of
 * a text that carry their own stones, extreme settings, and stone shapes loaded from a folder.
 */
#include "document/effects/rhinestone.h"

#include "document/effects/stone_shapes.h"
#include "document/text/typing.h"
#include "foundation/file_path.h"
#include "testing/disk.h"

#include <gtest/gtest.h>
#include <numbers>

namespace {

constexpr double Millimeter = 96 / 25.4;

// Compares every pair and returns the smallest distance between centers in millimeters. With fewer
// than two stones the huge starting value remains, so a minimum check passes without proving
// anything; tests check the count as well where that matters.
double ClosestStones(const std::vector<Point>& stones)
{
    double closest = 1e9;
    for (size_t i = 0; i < stones.size(); ++i) {
        for (size_t j = 0; j < i; ++j)
            closest = std::min(closest, Distance(stones[i], stones[j]));
    }
    return closest / Millimeter;
}

class Stones : public testing::Test {
protected:
    size_t Lay()
    {
        // The tests edit the path directly, so the bounds have to be brought up to date before the
        // stones are laid.
        owner.UpdateBoundsFromPath();
        const bool any = stones.BuildFromOwner(owner, settings);
        EXPECT_EQ(any, !stones.stones.empty());
        return stones.stones.size();
    }

    CVX_VornObjectShape owner;
    CVX_VornObjectRhinestone stones;
    CVX_RhinestoneSettings settings; // 1.5 mm large, 2 mm apart
};

} // namespace

TEST_F(Stones, LieAlongTheOutline)
{
    EXPECT_EQ(Lay(), 0u); // nothing to lie on
    owner.Path().MoveTo({0, 0});
    owner.Path().LineTo({20 * Millimeter, 0});
    owner.Path().EndSubpath();
    // 20 mm at 2 mm apart gives 10 steps and 11 stones. Half a stone sticks out at each end, which
    // makes the whole 20 + 1.5 = 21.5 mm wide.
    EXPECT_EQ(Lay(), 11u);
    EXPECT_NEAR(stones.GetBounds().Width(), 21.5 * Millimeter, 0.01);
    ASSERT_EQ(stones.Path().Subpaths().size(), 11u);
    EXPECT_NEAR(stones.Path().Subpaths()[0]->outlineBounds.Width(), 1.5 * Millimeter, 0.01);

    // A spacing below the stone size is raised to the size: 20 / 1.5 holds 13 whole steps, hence
    // 14 stones.
    settings.spacingmm = 0.2; // they touch, no more
    EXPECT_EQ(Lay(), 14u);
    EXPECT_NEAR(ClosestStones(stones.stones), 1.5, 1e-4);
}

TEST_F(Stones, AdjustTheirDistance)
{
    // A circumference of 62.8 mm holds 31.4 steps of 2 mm. Unadjusted, a stone at 62 mm would be
    // 0.8 mm from the first and is left out. Adjusted, 31 stones stand 2.026 mm apart and 32 stand
    // 1.9625 mm apart, so Decrease is the choice that gives 32.
    const double radius = 62.8 / (2 * std::numbers::pi) * Millimeter;
    owner.Path().AddCircle({0, 0, 2 * radius, 2 * radius});
    struct Case {
        bool adjusts;
        SpacingAdjustment adjustment;
        int threshold;
        size_t count;
    };
    for (const Case& each :
         {Case{false, SpacingAdjustment::Both, 30, 31}, // the last one would touch the first
          Case{true, SpacingAdjustment::Both, 30, 31}, Case{true, SpacingAdjustment::Decrease, 30, 32},
          Case{true, SpacingAdjustment::Increase, 30, 31}}) {
        settings.aa = each.adjusts;
        settings.adjustment = each.adjustment;
        settings.threshold = each.threshold;
        EXPECT_EQ(Lay(), each.count) << int(each.adjustment) << each.adjusts;
        if (each.adjusts) {
            EXPECT_NEAR(ClosestStones(stones.stones), 62.8 / each.count, 0.02); // evenly
        }
    }
}

TEST_F(Stones, FillTheAreaWithoutItsHoles)
{
    owner.Path().AddRectangle({0, 0, 40 * Millimeter, 40 * Millimeter});
    owner.Path().AddRectangle({10 * Millimeter, 10 * Millimeter, 30 * Millimeter, 30 * Millimeter});
    settings.fill = true;
    // The outlines are 160 + 80 = 240 mm long, which makes 120 stones. The area between them is
    // 1200 mm², and 1020 is that less a strip of 0.75 mm along the outlines. In staggered rows 2
    // mm apart a stone takes about 3.46 mm², so some 415 are expected in all.
    EXPECT_NEAR(Lay(), 120 + 1020 / 3.46, 50); // along the outlines, and in the area between them
    EXPECT_GE(ClosestStones(stones.stones), 1.5 - 1e-6);
    // Half a millimeter smaller than the hole on each side, since stones centered on its outline
    // are allowed.
    const Bounds hole = {10.5 * Millimeter, 10.5 * Millimeter, 29.5 * Millimeter, 29.5 * Millimeter};
    for (const Point stone : stones.stones)
        EXPECT_FALSE(hole.Contains(stone));
}

TEST_F(Stones, FollowTheMiddleOfANarrowStroke)
{
    owner.Path().AddRectangle({0, 0, 40 * Millimeter, Millimeter}); // room for one of 1.5 mm
    for (const bool fill : {false, true}) {
        settings.fill = fill;
        EXPECT_NEAR(Lay(), 20, 2);
        // Stones on both long sides would be 1 mm apart and overlap, so a single row has to run at
        // half the height, with or without filling.
        const auto lies_beside = [](Point stone) { return std::abs(stone.y / Millimeter - 0.5) > 0.1; };
        EXPECT_EQ(std::ranges::count_if(stones.stones, lies_beside), 0);
    }

    owner.Path().Clear();
    // An L with arms 1 mm wide along both axes. In the middle of either arm the smaller coordinate
    // is 0.5, and that holds in the corner as well.
    for (const Point corner : {Point{0, 0}, {40, 0}, {40, 1}, {1, 1}, {1, 40}, {0, 40}})
        owner.Path().LineTo(corner * Millimeter);
    owner.Path().EndSubpath(Ending::Close);
    Lay();
    for (const Point stone : stones.stones) { // in the corner too
        const Point place = stone / Millimeter;
        EXPECT_NEAR(std::min(place.x, place.y), 0.5, 0.12) << place.x << ", " << place.y;
    }
}

TEST_F(Stones, FillAStrokeInEvenRows)
{
    owner.Path().AddRectangle({0, 0, 4.6 * Millimeter, 60 * Millimeter}); // room for three
    settings.fill = true;
    Lay();
    std::vector<double> middle;
    for (const Point stone : stones.stones) {
        // Leaves out the stones on the outline. What remains is the row in between, at x = 4.6 / 2
        // = 2.3.
        if (const Point place = stone / Millimeter; place.x > 0.1 && place.x < 4.5 && place.y > 0.1 && place.y < 59.9) {
            EXPECT_NEAR(place.x, 2.3, 0.1);
            middle.push_back(place.y);
        }
    }
    // Gaps can be measured between neighbors only once the row is in order along y.
    std::ranges::sort(middle);
    ASSERT_GT(middle.size(), 20u);
    int uneven = 0;
    for (size_t i = 1; i < middle.size(); ++i)
        uneven += std::abs(middle[i] - middle[i - 1] - 2) > 0.3;
    EXPECT_LE(uneven, 1) << "where the row ends";
}

TEST_F(Stones, LeaveRoomForThoseOfOverlappingLetters)
{
    CVX_VornObjectGroupText text;
    Type(text, L"ooo", Attributes(2));
    text.SetTracking(-0.2, true);
    settings.fill = true;
    text.SetRhinestoneSettings(&settings, true);
    // The stones of all letters go into one list, so that a clash between two neighboring letters
    // shows up and not just one within a letter.
    std::vector<Point> all;
    for (const ObjectPtr& letter : text.Children()) {
        const auto& laid = static_cast<CVX_VornObjectRhinestone&>(*letter->GetEffectChild(RhinestonePath)).stones;
        all.insert(all.end(), laid.begin(), laid.end());
    }
    EXPECT_GT(all.size(), 50u);
    EXPECT_GT(ClosestStones(all), 1.49);
}

TEST_F(Stones, HostileSettingsEnd)
{
    owner.Path().AddRectangle({0, 0, 1000, 1000});
    // Zero, negative, infinite and tiny values have to come to an end with a bounded number of
    // stones. Comparisons with NaN are false, so a plain test for too small a value would let it
    // through.
    for (const auto& [size, spacing] : std::vector<std::pair<double, double>>{
             {1e-9, 1e-9}, {0, 2}, {-1, 2}, {0, 0}, {INFINITY, 2}, {NAN, NAN}, {1e-12, 20}}) {
        settings.sizemm = size;
        settings.spacingmm = spacing;
        settings.fill = true;
        stones.BuildFromOwner(owner, settings);
        EXPECT_LT(stones.stones.size(), 100000u);
    }
}

TEST_F(Stones, HaveTheShapeOfTheirFile)
{
    const TemporaryFolder folder;
    for (const wchar_t* name : {L"drop.SVG", L"two.svg", L"notes.txt", L"broken.svg"})
        CVX_FilePath(folder.Path(name)).CreateEmptyFile(true);
    CVX_RhinestoneShapeSet set;
    // Stands in for the reader of SVG files: two.svg gives two shapes, broken.svg gives nothing
    // and any other name gives one.
    set.LoadFolder(CVX_FilePath(folder.Path()), [](const CVX_FilePath& file) -> ObjectPtr {
        const std::wstring name = file.GetFileName();
        if (name == L"broken.svg")
            return nullptr;
        auto group = std::make_unique<CVX_VornObjectGroup>();
        for (int i = 0; i < (name == L"two.svg" ? 2 : 1); ++i) {
            auto shape = std::make_unique<CVX_VornObjectShape>();
            shape->Path().AddRectangle({i * 10.0, 0, i * 10.0 + 5, 30});
            shape->UpdateBoundsFromPath();
            group->AddChild(std::move(shape));
        }
        return group;
    });
    // The text file and the unreadable one are left out. A group with a single shape is reduced to
    // that shape, and names are found regardless of case.
    ASSERT_EQ(set.shapes.size(), 2u);
    EXPECT_EQ(set.FindShape(L"drop.SVG")->GetType(), CVX_VornObjectType::Shape);
    EXPECT_EQ(set.FindShape(L"drop.svg"), set.shapes.front().get());

    settings.stone = set.FindShape(L"two.svg");
    ASSERT_EQ(settings.stone->GetType(), CVX_VornObjectType::Group);
    // A path this short has room for one stone. The loaded group is 15 wide and 30 high; its width
    // is what is brought to 1.5 mm, and its center goes to the start of the path.
    owner.Path().MoveTo({50, 50});
    owner.Path().LineTo({51, 50});
    owner.Path().EndSubpath();
    EXPECT_EQ(Lay(), 1u);
    EXPECT_EQ(stones.Path().Subpaths().size(), 2u);
    EXPECT_NEAR(stones.GetBounds().Width(), 1.5 * Millimeter, 1e-6);
    EXPECT_NEAR(stones.GetBounds().Center().x, 50, 1e-6);
}

/*
 * Checks the list that owns contours: building them, adding standard shapes, sorting them into
 * outer and inner ones, removing them and finding what lies under a point. Drawing calls work on a
 * current contour, which joins Subpaths() only when it is ended; that is when the owner is told
 * and the bounds grow. Nesting roles are worked out later, after additions have marked them stale.
 * Queries take flags that leave out inner contours or change how outlines count.
 */
#include "geometry/nesting.h"
#include "geometry/path_list.h"
#include "geometry/units.h"

#include <gtest/gtest.h>

namespace {

// Stands in for the object that holds the path. It counts the calls, so that tests can tell one
// report from several, and lets them switch the fill, which decides how points are hit.
class Owner final : public CVX_VornPathOwner {
public:
    void OnPathChanged() override { ++changes; }
    void RefreshTextOnPath() override { ++refreshes; }
    CVX_VornColor GetPathColor() const override
    {
        CVX_VornColor color;
        color.SetRgb(0, 0.5, 1);
        return color;
    }
    bool IsPathFilled() const override { return filled; }

    int changes = 0, refreshes = 0;
    bool filled = true;
};

// Copies the roles in list order, so that later calls that change the contours don't change the
// result.
std::vector<NestingRole> Roles(const CVX_VornPathList& list)
{
    std::vector<NestingRole> roles;
    for (const auto& subpath : list.Subpaths())
        roles.push_back(subpath->nestingRole);
    return roles;
}

} // namespace

TEST(PathList, BuildsContours)
{
    Owner owner;
    CVX_VornPathList list(&owner);
    EXPECT_EQ(list.EndSubpath(), nullptr);
    // A curve needs a point to start from. Without a current contour it is dropped, while LineTo
    // takes its point as the start.
    list.CurveTo({1, 1}, {2, 2}, {3, 3});
    EXPECT_EQ(list.Current(), nullptr);
    list.LineTo({5, 5}); // starts a contour
    list.LineTo({50, 5});
    list.QuadTo({50, 35}, {20, 35});
    EXPECT_EQ(owner.changes, 0);
    // MoveTo ends the contour before it starts the next. Closing adds a node at (5, 5), and only
    // now does the owner hear of the contour, once for all its points.
    list.MoveTo({100, 100}, Ending::Close);
    EXPECT_EQ(owner.changes, 1);
    EXPECT_TRUE(list.Subpaths()[0]->closed);
    EXPECT_EQ(list.pointBounds, (Bounds{5, 5, 50, 35}));

    // Takes out the contour begun by MoveTo. It never joined the list, so neither the count nor
    // the owner's changes move.
    const std::unique_ptr<CVX_VornSubpath> detached = list.DetachSubpath();
    EXPECT_EQ(detached->Points().size(), 1u);
    EXPECT_EQ(list.Subpaths().size(), 1u);
    EXPECT_EQ(owner.changes, 1);

    // A contour that was built point by point brings no bounds.
    auto points = std::make_unique<CVX_VornSubpath>();
    // A control point in front of the first node belongs to no curve. It is dropped on adding, so
    // the bounds end at 70 and not at 200.
    points->AppendPoint(CVX_VornPathPoint({200, 200}, PointKind::Control));
    points->AppendPoint(CVX_VornPathPoint({60, 60}));
    points->AppendPoint(CVX_VornPathPoint({70, 70}));
    list.AddSubpath(std::move(points));
    list.AddSubpath(nullptr);
    EXPECT_EQ(list.Subpaths().back()->Points().size(), 2u);
    EXPECT_EQ(list.outlineBounds, (Bounds{5, 5, 70, 70}));
    // Six points in the closed contour and two in the added one. Without the two handles 6 nodes
    // remain, and the closing node repeats the first, which leaves 5.
    EXPECT_EQ(list.CountPoints(), 8u);
    EXPECT_EQ(list.CountNodes(), 5u);
}

TEST(PathList, StandardShapes)
{
    CVX_VornPathList list;
    list.MoveTo({0, 0});
    // The next shape has to end this contour on its own: it becomes the first of five, open and
    // with two nodes.
    list.LineTo({7, 0}); // still being built
    list.AddRectangle({0, 0, 10, 5});
    list.AddRoundedRectangle({0, 0, 100, 20}, 15);
    list.AddCircle({0, 0, 10, 20});
    list.AddEllipse({0, 0, 10, 20});
    ASSERT_EQ(list.Subpaths().size(), 5u);
    struct Case {
        size_t nodes;
        Bounds outline;
    };
    // Closed shapes repeat their first node, so a rectangle has 5. AddCircle takes the width of
    // the box as diameter and keeps the centre: 10 wide around y = 10 gives 5 to 15. AddEllipse
    // fills the box.
    const Case cases[] = {
        {2, {0, 0, 7, 0}}, {5, {0, 0, 10, 5}}, {8, {0, 0, 100, 20}}, {5, {0, 5, 10, 15}}, {5, {0, 0, 10, 20}}};
    for (size_t i = 0; i < 5; ++i) {
        const CVX_VornSubpath& shape = *list.Subpaths()[i];
        EXPECT_EQ(std::ranges::count_if(shape.Points(), [](auto* point) { return !point->IsControl(); }),
                  int(cases[i].nodes));
        EXPECT_EQ(shape.GetBounds(), cases[i].outline);
        EXPECT_EQ(shape.closed, i > 0);
    }
    // Radii of 15 and 10: the height is too small
    const auto& corner = list.Subpaths()[2]->Points();
    // A radius of 15 fits the width, but a height of 20 leaves only 10. The first curve therefore
    // runs from (0, 10) to (15, 0).
    EXPECT_EQ(corner[0]->Position(), (Point{0, 10}));
    EXPECT_EQ(corner[3]->Position(), (Point{15, 0}));
}

// Roles don't alternate with depth: the circle at 40 to 60 lies in a hole and is Inner just like
// the hole. A contour alone in its list gets Only.
TEST(PathList, HolesAndIslandsAreInner)
{
    CVX_VornPathList list;
    list.AddCircle({40, 40, 60, 60});
    list.ClassifyNesting();
    EXPECT_EQ(Roles(list), (std::vector{NestingRole::Only}));
    list.AddCircle({0, 0, 100, 100});
    list.AddCircle({20, 20, 80, 80});
    list.AddCircle({200, 0, 300, 100});
    EXPECT_TRUE(list.nestingStale);
    list.ClassifyNesting();
    EXPECT_EQ(Roles(list),
              (std::vector{NestingRole::Inner, NestingRole::Outer, NestingRole::Inner, NestingRole::Outer}));

    Owner owner;
    CVX_VornPathList outer(&owner);
    // The result counts the contours gone through, 4, not the copies made, 2.
    EXPECT_EQ(outer.AppendCopy(&list, SkipInner), 4u);
    EXPECT_EQ(outer.Subpaths().size(), 2u);
    // The contour at place 0 is Inner and is skipped, and place 9 doesn't exist. Neither call
    // reports a change, so the owner counts only the two AppendCopy calls.
    EXPECT_FALSE(outer.AppendCopyAt(&list, 0, SkipInner));
    EXPECT_FALSE(outer.AppendCopyAt(&list, 9));
    // Copying a list into itself must stop at the contours it had at the start, or it would go on
    // copying its own copies.
    EXPECT_EQ(outer.AppendCopy(&outer), 2u);
    EXPECT_EQ(outer.Subpaths().size(), 4u);
    EXPECT_EQ(owner.changes, 2);

    CVX_VornPathListReference cut;
    list.owner = &owner;
    // Collecting passes on inner contours too. It gives them the owner's colour and a link to
    // their list, which they need once they are mixed with contours of other lists.
    list.CollectSubpathsInto(cut);
    EXPECT_EQ(cut.subpaths.size(), 4u);
    EXPECT_EQ(cut.subpaths[0]->color.green, 0.5);
    EXPECT_EQ(cut.subpaths[0]->ownerList, &list);
    EXPECT_EQ(cut.outlineBounds, (Bounds{0, 0, 300, 100}));

    list.RemoveInnerSubpaths();
    EXPECT_EQ(list.Subpaths().size(), 2u);
}

TEST(PathList, NestingAgreesWithEveryPair)
{
    // Rings, rings in rings and squares around them, side by side in no order, many of them twice
    CVX_VornPathList list;
    for (int i = 0; i < 180; ++i) {
        // For i = 41: x = 1517 % 40 * 50 = 1850, y = 30 and size = 10 + 2173 % 90 = 23, an ellipse
        // in the box (1827, 7, 1873, 41.5). Since 37 and 40 share no factor, every 40 shapes fill
        // all 40 columns once, and later rows overlap them.
        const double x = i * 37 % 40 * 50, y = i / 40 * 30, size = 10 + i % 120 * 53 % 90;
        const Bounds box = {x - size, y - size, x + size, y + size / 2};
        i % 3 ? list.AddEllipse(box) : list.AddRectangle(box);
    }
    list.ClassifyNesting();
    // The roles must be copied here, because ContainsSubpath, used for the comparison below, sets
    // the role of the contour it is given.
    const std::vector<NestingRole> roles = Roles(list);
    std::vector<const CVX_VornSubpath*> contours;
    for (const auto& contour : list.Subpaths())
        contours.push_back(contour.get());
    // Gives for each contour the place of the closest one around it, or nothing.
    const auto around = FindContoursAround(contours);
    const auto contains = [&](size_t outer, size_t inner) {
        return outer != inner && list.Subpaths()[outer]->ContainsSubpath(*list.Subpaths()[inner]);
    };
    int inner = 0;
    for (size_t i = 0; i < roles.size(); ++i) {
        EXPECT_EQ(roles[i] == NestingRole::Inner, around[i].has_value()) << i;
        inner += around[i].has_value();
        EXPECT_TRUE(!around[i] || contains(*around[i], i)) << i;
        // The slow check over every pair: whatever contains i must not itself lie inside the
        // contour reported as closest. If nothing was reported, nothing may contain i.
        for (size_t k = 0; k < roles.size(); ++k)
            EXPECT_FALSE(contains(k, i) && (!around[i] || contains(*around[i], k))) << k << " lies closer around " << i;
    }
    // Guards the test data: without enough nested contours the checks above would prove little.
    EXPECT_GT(inner, 10);
}

TEST(PathList, RemovingKeepsTheBounds)
{
    Owner owner;
    CVX_VornPathList list(&owner);
    list.AddRectangle({0, 0, 10, 10});
    list.AddRectangle({50, 50, 60, 60});
    // Adding the rectangles was reported too. From here on only successful removals may count.
    owner.changes = 0;
    EXPECT_FALSE(list.RemoveAt(2));
    EXPECT_FALSE(list.Remove(nullptr));
    EXPECT_TRUE(list.RemoveAt(0));
    EXPECT_EQ(list.pointBounds, (Bounds{50, 50, 60, 60}));
    EXPECT_TRUE(list.RemoveAt(0));
    // With the last contour gone the bounds return to their empty state instead of keeping the old
    // box.
    EXPECT_EQ(list.outlineBounds, Bounds());
    EXPECT_EQ(owner.changes, 2);

    list.MoveTo({3, 3});
    // Clear also drops a contour that is still being built.
    list.Clear();
    EXPECT_EQ(list.Current(), nullptr);
}

// A ring, made of a circle with a hole, and an open line below it. ClassifyNesting isn't called
// here, so the queries themselves have to see to the roles that SkipInner needs.
TEST(PathList, PointsAreHitInFillsAndOnOutlines)
{
    Owner owner;
    CVX_VornPathList list(&owner);
    list.AddCircle({0, 0, 100, 100});
    list.AddCircle({20, 20, 80, 80});
    list.MoveTo({0, 200});
    list.LineTo({100, 200});
    list.EndSubpath();
    struct Case {
        Point point;
        ContourFlags flags;
        bool filled, hit;
    };
    // Without a fill only outlines count: (10, 50) is 10 away from both circles and misses, (23,
    // 50) is 3 away from the inner one and hits. The line at y = 200 has no area, and a point 4.5
    // beside it needs WideOutline.
    const Case cases[] = {
        {{10, 50}, 0, true, true},
        {{50, 50}, 0, true, false}, // in the hole
        {{50, 50}, SkipInner, true, true},
        {{50, 204.5}, 0, true, false},
        {{50, 204.5}, WideOutline, true, true},
        {{10, 50}, OutlineIfUnfilled, true, true},
        {{10, 50}, OutlineIfUnfilled, false, false},
        {{23, 50}, OutlineIfUnfilled, false, true},
    };
    for (const Case& each : cases) {
        owner.filled = each.filled;
        EXPECT_EQ(list.HitTestPoint(each.point, each.flags), each.hit) << each.point.x << " " << each.flags.Bits();
    }

    double distance = 0;
    CVX_PathHit hit;
    EXPECT_TRUE(list.FindNearestPoint({50, 195}, &hit, 1, 0, &distance));
    EXPECT_EQ(distance, 5);
    EXPECT_EQ(hit.segment.end->subpath, list.Subpaths()[2].get());
    EXPECT_TRUE(list.HitTestSegment({50, 19}, 1, nullptr, 4));
    // The inner circle begins at y = 20, 1 away. Without it the next outline is 19 away.
    EXPECT_FALSE(list.HitTestSegment({50, 19}, 1, nullptr, 4, SkipInner));
}

TEST(PathList, FindsNodesInUserUnits)
{
    CVX_VornPathList list;
    list.AddRectangle({0, 0, 96, 96});
    const CVX_VornSubpath& square = *list.Subpaths()[0];
    double distance = 0;
    // A user unit is 96 internal ones, so 1.0625 means x = 102. The result is the corner at 96,
    // and the distance of 6 is in internal units.
    EXPECT_EQ(list.HitTestNode({1.0625, 0}, 0, &distance), square.Points()[1]);
    EXPECT_EQ(distance, 6);
    // The closing node lies on the first, and the corner is returned once: 4 and not 5.
    EXPECT_EQ(list.CollectNodesInRect(0, 0, 1, 1, 0).size(), 4u);

    list.AddCircle({960, 0, 1056, 96});
    const auto count = [&](NodeFilters flags) { return list.CollectNodesInRect(9.9, -1, 2, 3, flags).size(); };
    // The rectangle is given by corner, width and height. The circle has 4 nodes and 8 handles.
    // ShownHandles keeps the nodes and adds only handles marked as shown, and UnselectedNodes
    // leaves out the one selected below.
    EXPECT_EQ(count(0), 12u);
    EXPECT_EQ(count(NoControlPoints), 4u);
    EXPECT_EQ(count(ShownHandles), 4u);
    list.Subpaths()[1]->Points()[1]->handleShown = true;
    list.Subpaths()[1]->Points()[3]->selected = true;
    EXPECT_EQ(count(ShownHandles), 5u);
    EXPECT_EQ(count(UnselectedNodes | NoControlPoints), 3u);
}

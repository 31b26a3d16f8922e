#include "design.h"
#include "document/project/selection.h"

namespace {

// Two layers with overlapping shapes, the front one locked, and a group
struct Picking : testing::Test {
    Picking() { locked.SetLocked(true); }

    CVX_VornObjectRoot root;
    CVX_VornObjectGroupFolder& back = Add<CVX_VornObjectGroupFolder>(root);
    CVX_VornObjectShape& square = Add(back, MakeRectangle(0, 0, 2, 2));
    CVX_VornObjectShape& over_it = Add(back, MakeRectangle(1, 1, 2, 2));
    CVX_VornObjectGroup& group = Add<CVX_VornObjectGroup>(back);
    CVX_VornObjectShape& in_group = Add(group, MakeCircle(7, 7, 1));
    CVX_VornObjectGroupFolder& front = Add<CVX_VornObjectGroupFolder>(root);
    CVX_VornObjectShape& locked = Add(front, MakeRectangle(0, 0, 3, 3));
};

} // namespace

TEST_F(Picking, FindsTheFrontMostThatCanBeMoved)
{
    const struct {
        double x, y;
        unsigned flags;
        CVX_VornObject* found;
    } cases[] = {
        {0.5, 0.5, 0, &square}, {1.5, 1.5, 0, &over_it},           {7, 7, 0, &group},
        {5, 5, 0, nullptr},     {6.05, 6.05, PickOnPath, nullptr}, {7, 7, PickOnPath, &group},
    };
    for (const auto& each : cases)
        EXPECT_EQ(root.PickChild(each.x, each.y, nullptr, 0, 0, each.flags), each.found) << each.x << " " << each.flags;
    EXPECT_EQ(root.HitTestDeep(0.5, 0.5, nullptr, 0, 0, 0), &locked);
}

TEST_F(Picking, ThinObjectsAreHitNearby)
{
    CVX_VornObjectShape line;
    line.Path().MoveTo({K, 0});
    line.Path().LineTo({K, 10 * K});
    line.Path().EndSubpath();
    EXPECT_TRUE(line.HitTest(1 + 0.9 / K, 5, -2, 0));
    EXPECT_FALSE(line.HitTest(1 + 1.1 / K, 5, 0, 0));
    EXPECT_FALSE(CVX_VornObjectGroup().HitTest(0, 0, 5, 5));
}

TEST_F(Picking, RectanglesTakeWhatLiesInsideOrTouches)
{
    const struct {
        double x, y, width, height;
        unsigned flags;
        int count;
    } cases[] = {
        {0, 0, 2, 2, 0, 0}, // an object that ends on the right edge isn't inside
        {0, 0, 2.5, 2.5, 0, 1}, {2.5, 2.5, -2.5, -2.5, 0, 1},
        {-1, -1, 20, 20, 0, 4}, {2, 2, 0.1, 0.1, TouchingCounts, 3},
    };
    for (const auto& each : cases)
        EXPECT_EQ(root.SelectInRect(each.x, each.y, each.width, each.height, nullptr, each.flags), each.count);
    front.SetLocked(true);
    EXPECT_EQ(root.SelectInRect(-1, -1, 20, 20, nullptr, 0), 3);
    EXPECT_EQ(root.SelectCrossingLine(-1, 1.5, 0.5, 1.5, nullptr), 1);
    EXPECT_EQ(root.SelectCrossingLine(0.2, 0.2, 0.3, 0.3, nullptr), 1); // wholly inside
}

TEST_F(Picking, LassosMeetOutlines)
{
    CVX_VornSubpath lasso;
    lasso.AddCircle({6.5 * K, 6.5 * K, 7.5 * K, 7.5 * K});
    lasso.Close();
    EXPECT_TRUE(group.IntersectsPath(lasso)); // the lasso lies inside the circle
    EXPECT_FALSE(square.IntersectsPath(lasso));
    EXPECT_EQ(root.SelectInsidePath(lasso, nullptr, 0), 0);

    CVX_VornSubpath around;
    around.AddCircle({5 * K, 5 * K, 9 * K, 9 * K});
    around.Close();
    EXPECT_TRUE(group.IntersectsPath(around));
    EXPECT_EQ(root.SelectInsidePath(around, nullptr, 0), 1);
}

TEST_F(Picking, QuestionsAndCollectors)
{
    ObjectLinks found;
    root.CollectCuttable(found);
    EXPECT_EQ(found, (ObjectLinks{&square, &over_it, &in_group, &locked}));

    group.SetClipMode(ClipMode::Path); // is cut as one
    found.clear();
    root.CollectCuttable(found);
    EXPECT_EQ(found, (ObjectLinks{&square, &over_it, &group, &locked}));

    square.SetCutDrawType(CutDrawType::PrintCutPrint);
    over_it.SetCutDrawType(CutDrawType::PrintCutCut);
    EXPECT_FALSE(square.CanBeCut());
    EXPECT_TRUE(square.IsPrintable());
    EXPECT_FALSE(over_it.IsPrintable());

    // Hidden containers answer no, whatever their children say.
    CVX_VornObjectGroup hidden;
    hidden.SetVisible(false);
    Add(hidden, MakeRectangle(0, 0, 1, 1));
    found.clear();
    hidden.CollectVisible(found);
    hidden.CollectImages(found);
    EXPECT_TRUE(found.empty());
    EXPECT_FALSE(hidden.CanBeCut());
}

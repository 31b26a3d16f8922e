#include "document/design_page.h"

namespace {

struct PagePicking : DesignPage {
    PagePicking()
    {
        hidden.SetVisible(false);
        locked.SetLocked(true);
    }
    CVX_VornObjectGroupFolder& layer = Add<CVX_VornObjectGroupFolder>(root);
    CVX_VornObjectShape& a = Add(layer, MakeRectangle(0, 0, 1, 1));
    CVX_VornObjectShape& hidden = Add(layer, MakeRectangle(0, 0, 1, 1));
    CVX_VornObjectGroup& group = Add<CVX_VornObjectGroup>(layer);
    CVX_VornObjectShape& in_group = Add(group, MakeRectangle(2, 0, 1, 1));
    CVX_VornObjectShape& b = Add(root, MakeRectangle(4, 0, 1, 1));
    CVX_VornObjectShape& locked = Add(root, MakeRectangle(0, 0, 9, 9));
};

} // namespace

TEST_F(PagePicking, AllThatCanBeChanged)
{
    page.SelectAll(true);
    EXPECT_EQ(selection.Objects(), (ObjectLinks{&b, &group, &a}));
    EXPECT_TRUE(in_group.IsSelected());
    page.SelectAll(false);
    EXPECT_TRUE(selection.IsEmpty());
    EXPECT_EQ(page.HitTest(0.5, 0.5, 0, 0), &a);
}

TEST_F(PagePicking, OneAfterTheOther)
{
    EXPECT_EQ(page.SelectNextObject(1), &a);
    EXPECT_EQ(page.SelectNextObject(1), &group);
    Select({&in_group});
    EXPECT_EQ(page.SelectNextObject(1), &b);
    EXPECT_EQ(page.SelectNextObject(1), nullptr);
    EXPECT_EQ(selection.Objects(), ObjectLinks{&b});
    EXPECT_EQ(page.SelectNextObject(0), &group);
    selection.Clear();
    EXPECT_EQ(page.SelectNextObject(0), &b);
}

TEST_F(PagePicking, AlongALine)
{
    EXPECT_EQ(page.SelectAlongLine(-1, 0.5, 3.5, 0.5), 4); // what is refused counts too
    EXPECT_EQ(selection.Objects(), (ObjectLinks{&group, &a}));
    EXPECT_EQ(page.SelectAlongLine(2.5, -1, 2.5, 2), 1) << "drops the one that it misses";
    EXPECT_EQ(selection.Objects(), ObjectLinks{&group});
    EXPECT_FALSE(a.IsSelected());
}

TEST_F(PagePicking, InARectangle)
{
    EXPECT_EQ(page.SelectObjectsInRect(0.5, 0.5, 2, 0.1), 2);
    EXPECT_TRUE(selection.Contains(&group));
}

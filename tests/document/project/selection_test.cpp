/*
 * Checks how a page's selection takes objects in and acts on them together: moving, turning,
 * resizing, aligning, spreading, recording undo items, sending to another page and telling common
 * values. The fixture sets two grouped rectangles against one directly under the root, because a
 * change to a grouped object has to come out right on the page. Bounds are compared in units,
 * while paths and gradient points hold K times as much.
 */
#include "document/design_page.h"
#include "document/style/gradient.h"

namespace {

// The group spans 0 to 6 by 0 to 1, so its center is (3, 0.5); many numbers below follow from
// that. It is declared ahead of a and b because members are built in order and both are put into
// it.
struct Selecting : DesignPage {
    CVX_VornObjectGroup& group = Add<CVX_VornObjectGroup>(root);
    CVX_VornObjectShape& a = Add(group, MakeRectangle(0, 0, 2, 1));
    CVX_VornObjectShape& b = Add(group, MakeRectangle(4, 0, 2, 1));
    CVX_VornObjectShape& c = Add(root, MakeRectangle(0, 5, 1, 1));

    ObjectLinks Selected() const { return selection.Objects(); }
};

} // namespace

TEST_F(Selecting, NoObjectInAnother)
{
    Select({&c, &a, &b});
    // The group takes the place of a and b, which lie in it. a still counts as selected through
    // the group and is refused by itself; c is refused because it is there already.
    EXPECT_TRUE(selection.AddObject(&group));
    EXPECT_EQ(Selected(), (ObjectLinks{&c, &group}));
    EXPECT_TRUE(a.IsSelected());
    EXPECT_FALSE(selection.AddObject(&a));
    EXPECT_FALSE(selection.AddObject(&c));

    // With true, an object that is already selected is taken out, which counts as a success too.
    EXPECT_TRUE(selection.AddObject(&group, true));
    EXPECT_EQ(Selected(), ObjectLinks{&c});
    EXPECT_FALSE(a.IsSelected());

    c.SetLocked(true);
    selection.Clear();
    EXPECT_FALSE(selection.AddObject(&c));
    a.SetVisible(false);
    EXPECT_FALSE(selection.AddObject(&a));
    // The third argument lets in a hidden object that is refused otherwise.
    EXPECT_TRUE(selection.AddObject(&a, false, true));
}

TEST_F(Selecting, DeletedObjectsLeaveIt)
{
    CVX_VornSelection list; // of a tool
    list.no_marking = true;
    list.AddObject(&a);
    Select({&a, &c});
    // Not a but its group is removed. Both lists must drop a, or they would go on pointing to an
    // object that has left the page.
    root.RemoveChild(&group);
    EXPECT_EQ(Selected(), ObjectLinks{&c});
    EXPECT_TRUE(list.IsEmpty());
}

TEST_F(Selecting, MovesOnThePageNotInAGroup)
{
    // The turned group shows a upright, 1 wide and 2 tall. The moves must still go right and down
    // as the page sees it, not along the group's turned axes.
    group.RotateAboutCenter(90);
    const Bounds before = InUnits(a.GetBounds());
    Select({&a});
    selection.MoveTo(before.left + 1, before.top);
    ExpectBounds(a, {before.left + 1, before.top, before.right + 1, before.bottom});
    selection.MoveDown(2);
    ExpectBounds(a, {before.left + 1, before.top + 2, before.right + 1, before.bottom + 2});
    selection.RotateAboutCenter(90);
    EXPECT_NEAR(a.GetWidth(), 2, 1e-6);
}

TEST_F(Selecting, Nudges)
{
    const auto nudge = [&] {
        // Reset on each call, so that changes made by Select do not count as a nudge.
        ObjectChangeCounter = 0;
        selection.MoveLeft(0.5);
        return ObjectChangeCounter > 0;
    };
    EXPECT_FALSE(nudge());
    Select({&a, &c});
    EXPECT_TRUE(nudge());
}

TEST_F(Selecting, Resizes)
{
    // The start is 2 by 1. Asked for 4 by 1 with keep, the factors are 2 and 1, and the larger one
    // serves both sides: 4 by 2. For 2 by 3 they are 1 and 3, hence 6 by 3.
    const struct {
        double width, height;
        bool keep;
        double new_width, new_height;
    } cases[] = {{4, 1, true, 4, 2}, {2, 3, true, 6, 3}, {4, 3, false, 4, 3}};
    for (const auto& each : cases) {
        CVX_VornObjectShape& shape = Add(root, MakeRectangle(1, 1, 2, 1));
        shape.SetStrokeWidth(1);
        Select({&shape});
        selection.Resize(each.width, each.height, each.keep, true);
        EXPECT_NEAR(shape.GetWidth(), each.new_width, 1e-9);
        EXPECT_NEAR(shape.GetHeight(), each.new_height, 1e-9);
        double stroke = 0;
        shape.GetStrokeWidth(stroke);
        // The stroke of 1 grows by the mean of both factors: for 4 by 3 that is (2 + 3) / 2 = 2.5.
        EXPECT_NEAR(stroke, (each.new_width / 2 + each.new_height) / 2, 1e-9);
    }
    // A line has no height to scale.
    auto line = std::make_unique<CVX_VornObjectShape>();
    line->Path().MoveTo({0, 0});
    line->Path().LineTo({K, 0});
    line->Path().EndSubpath();
    Select({&Add(root, std::move(line))});
    selection.Resize(3, 0, true, false);
    ExpectBounds(*Selected()[0], {0, 0, 3, 0});
}

TEST_F(Selecting, TurnsTogether)
{
    Select({&a, &b});
    // The pair turns about its common center, not each object about its own, so a and b trade
    // places.
    selection.RotateAboutCenter(180);
    ExpectBounds(a, {4, 0, 6, 1});
    ExpectBounds(b, {0, 0, 2, 1});
    // a lies 1 to 3 beside the center and ends 1 to 3 above it: 0.5 - 3 = -2.5 to 0.5 - 1 = -0.5.
    // The flip about y = 0 then negates these.
    selection.Rotate(90, 90);
    ExpectBounds(a, {2.5, -2.5, 3.5, -0.5});
    selection.FlipVertical(0, 0);
    ExpectBounds(a, {2.5, 0.5, 3.5, 2.5});
}

TEST_F(Selecting, LinesUp)
{
    using Operation = void (CVX_VornSelection::*)(const Bounds&);
    const struct {
        Operation align;
        Bounds a, c;
    } cases[] = {
        {&CVX_VornSelection::AlignLeft, {0, 0, 2, 1}, {0, 5, 1, 6}},
        {&CVX_VornSelection::AlignRight, {8, 0, 10, 1}, {9, 5, 10, 6}},
        {&CVX_VornSelection::AlignHorizontalCenter, {4, 0, 6, 1}, {4.5, 5, 5.5, 6}},
        {&CVX_VornSelection::AlignTop, {0, 2, 2, 3}, {0, 2, 1, 3}},
        {&CVX_VornSelection::AlignBottom, {0, 7, 2, 8}, {0, 7, 1, 8}},
        {&CVX_VornSelection::AlignVerticalCenter, {0, 4.5, 2, 5.5}, {0, 4.5, 1, 5.5}},
    };
    Select({&a, &c});
    for (const auto& each : cases) {
        // Each alignment changes one axis, so without this the other would keep what the case
        // before left there.
        a.SetPosition(0, 0);
        c.SetPosition(0, 5);
        std::invoke(each.align, selection, Bounds{0, 2, 10, 8});
        ExpectBounds(a, each.a);
        ExpectBounds(c, each.c);
    }
    Select({&a});
    ObjectChangeCounter = 0;
    selection.AlignRight(InUnits(selection.GetBounds()));
    selection.AlignHorizontalCenter(InUnits(selection.GetBounds()));
    EXPECT_EQ(ObjectChangeCounter, 0u) << "or there would be an undo step for nothing";
}

TEST_F(Selecting, Spreads)
{
    using Operation = void (CVX_VornSelection::*)(const Bounds&, bool);
    // The objects stand at 0, 5 and 1, so the third is the middle one. The outer two go to 0 and 6
    // - 1 = 5. The middle one, 2 wide, gets the mean left edge 2.5, the mean right edge 3.5 (left
    // 1.5) or the mean center 3 (left 2). Equal space is (6 - 4) / 2 = 1 per gap; in a frame of 3
    // it is (3 - 4) / 2 = -0.5, giving 0, 0.5 and 2.
    const struct {
        Operation spread;
        double to;
        std::array<double, 3> left;
    } cases[] = {
        {&CVX_VornSelection::DistributeLeft, 6, {0, 5, 2.5}},
        {&CVX_VornSelection::DistributeRight, 6, {0, 5, 1.5}},
        {&CVX_VornSelection::DistributeCenterHorizontally, 6, {0, 5, 2}},
        {&CVX_VornSelection::DistributeSpaceHorizontally, 6, {0, 5, 2}},
        {&CVX_VornSelection::DistributeSpaceHorizontally, 3, {0, 2, 0.5}}, // too little room: they overlap evenly
    };
    for (const auto& each : cases) {
        ObjectLinks objects;
        for (const auto& [x, width] : {std::pair(0, 1), {5, 1}, {1, 2}})
            objects.push_back(&Add(root, MakeRectangle(x, 0, width, 1)));
        Select(objects);
        std::invoke(each.spread, selection, Bounds{0, 0, each.to, 1}, false);
        for (size_t i = 0; i < objects.size(); ++i)
            EXPECT_NEAR(objects[i]->GetLeft(), each.left[i], 1e-9) << &each - cases << ": " << i;
    }
    Select({&c, &Add(root, MakeRectangle(0, 1, 1, 1)), &Add(root, MakeRectangle(0, 2, 1, 1))});
    // With true the outermost objects stay and the frame does not count; it would have moved c
    // down to 8. c is selected first but lies lowest, so the ends go by position.
    selection.DistributeTop({0, 0, 9, 9}, true);
    ExpectBounds(c, {0, 5, 1, 6});
    ExpectBounds(*Selected()[1], {0, 1, 1, 2});
}

TEST_F(Selecting, TransformsInsideAGroupAreRecordedWithTheGroup)
{
    group.RotateAboutCenter(90);
    Select({&a, &c});
    // Must come before the change, as it keeps the matrices to go back to. AddTransformUndoItems
    // ends what begins here.
    selection.SaveMatrices();
    EXPECT_TRUE(selection.transform_in_progress);
    selection.AlignLeft({7, 0, 9, 9});
    TestHistory history;
    selection.AddTransformUndoItems(history);
    EXPECT_EQ(history.transformed, (ObjectLinks{&group, &c}));
    EXPECT_FALSE(selection.transform_in_progress);

    // The saved matrices are those from before, the present ones those from after.
    const Bounds after = InUnits(a.GetBounds()), other = InUnits(b.GetBounds());
    // Plays the undo by hand for the group and both children. b was never aligned and must not
    // move, while a returns from 7 to 2.5, its place in the turned group.
    for (CVX_VornObject* object : {static_cast<CVX_VornObject*>(&a), static_cast<CVX_VornObject*>(&b)})
        object->SetMatrix(object->GetSavedMatrix(), StoreMatrix);
    group.SetMatrix(group.GetSavedMatrix(), StoreMatrix);
    ExpectBounds(b, other);
    EXPECT_NEAR(a.GetLeft(), 2.5, 1e-6);
    EXPECT_NEAR(after.left, 7, 1e-6);

    // Of several steps, all are undone.
    Select({&group});
    const Bounds before = InUnits(a.GetBounds());
    // Saved once for two steps; were the second alignment to save again, only that one would be
    // undone.
    selection.SaveMatrices();
    selection.AlignHorizontalCenter({0, 0, 20, 20});
    selection.AlignVerticalCenter({0, 0, 20, 20});
    selection.RestoreMatrices();
    for (const ObjectPtr& child : group.Children())
        child->SetMatrix(child->GetSavedMatrix(), StoreMatrix);
    ExpectBounds(a, before);
}

TEST_F(Selecting, GoesToAnotherPage)
{
    CVX_VornPage& other = project.AddPage(std::make_unique<CVX_VornPage>(project));
    EXPECT_FALSE(selection.SendToPage(&other, true, nullptr));
    group.Translate(1, 1, StoreMatrix);
    Select({&a});
    // With true a copy goes and the group keeps both children. No group surrounds the copy, so the
    // group's shift of 1 must be carried into its own place.
    EXPECT_TRUE(selection.SendToPage(&other, true, nullptr));
    EXPECT_EQ(group.Children().size(), 2u);
    ExpectBounds(*other.Root().GetChild(0), {1, 1, 3, 2});
    EXPECT_EQ(other.selection.Objects().size(), 1u);
    EXPECT_TRUE(selection.SendToPage(&other, false, nullptr));
    EXPECT_EQ(group.Children().size(), 1u);
    Select({&c});
    EXPECT_TRUE(selection.SendToPage(&page, false, nullptr));
    EXPECT_EQ(root.Children().size(), 2u) << "to its own page nothing is lost";
}

// What they have in common

TEST_F(Selecting, CommonValues)
{
    const CVX_VornColor red = CVX_VornColor::FromColorRef(0x0000FF), blue = CVX_VornColor::FromColorRef(0xFF0000);
    CVX_VornColor color = blue;
    EXPECT_EQ(selection.GetCommonFillColor(color), Agreement::Empty);
    EXPECT_TRUE(color.Equals(blue));

    a.SetFillColor(red);
    b.SetFillColor(blue);
    Select({&group});
    // The group is asked through its children, and the first color found, a's red, comes back with
    // Differ.
    EXPECT_EQ(selection.GetCommonFillColor(color), Agreement::Differ);
    EXPECT_TRUE(color.Equals(red));

    FillType type = FillType::None;
    EXPECT_EQ(selection.GetCommonFillType(type), Agreement::Same);
    a.SetFillType(FillType::None);
    EXPECT_EQ(selection.GetCommonFillType(type), Agreement::Differ);
    // Unlike colors, differing fill types are told by Keep and not by the first value.
    EXPECT_EQ(type, FillType::Keep);

    ClipMode mode = ClipMode::Mask;
    EXPECT_EQ(selection.GetCommonClipMode(mode), Agreement::Same);
    EXPECT_EQ(mode, ClipMode::None);
    Select({&group, &c});
    // One plain shape among them is enough for there to be no common clip mode.
    EXPECT_EQ(selection.GetCommonClipMode(mode), Agreement::Empty);

    const CVX_LatticeSettings lattice = {.gap = 0.7};
    CVX_LatticeSettings common;
    c.SetLatticeSettings(&lattice, false);
    Select({&c, &a});
    EXPECT_EQ(selection.GetCommonLatticeSettings(common), Agreement::Differ);
    EXPECT_EQ(common, lattice);
}

TEST_F(Selecting, AGradientRunsThroughAllObjects)
{
    Select({&a, &b});
    const CVX_VornGradient gradient;
    const CVX_VornGradient* common = nullptr;
    // Neither has a gradient, and that counts as agreement.
    EXPECT_EQ(selection.GetCommonGradient(common), Agreement::Same);
    selection.SetGradient(&gradient);
    // Each object gets the run of the whole pair, from a's left edge at 0 to b's right edge at 6,
    // though each is just 2 wide.
    for (CVX_VornObject* object : Selected()) {
        EXPECT_EQ(object->EditGradient()->displayed.start.x, 0);
        EXPECT_EQ(object->EditGradient()->displayed.end.x, 6 * K);
    }
    a.SetGradient(nullptr);
    EXPECT_EQ(selection.GetCommonGradient(common), Agreement::Differ);
    EXPECT_NE(common, nullptr) << "the first one that there is";

    auto& tiny = Add<CVX_VornObjectGroup>(page.Root());
    auto& shape = Add(tiny, MakeRectangle(0, 0, 100, 100));
    tiny.Scale(0.01, 0.01, StoreMatrix);
    Select({&shape});
    selection.SetGradient(&gradient);
    shape.RefreshGeometry(0);
    // On the page the shape is 100 * 0.01 = 1 unit wide, so the run must end at K; leaving out the
    // group's scale would put it off by a factor of 100.
    EXPECT_NEAR(shape.EditGradient()->displayed.end.x, K, 1e-6);
}

#include "document/design_page.h"
#include "document/objects/group_path.h"
#include "document/objects/object_operations.h"
#include "document/objects/object_tree.h"

#include <ranges>

namespace {

struct PageEdits : DesignPage {
    CVX_VornObjectGroupFolder& layer = Add<CVX_VornObjectGroupFolder>(root);
    CVX_VornObjectGroup& group = Add<CVX_VornObjectGroup>(layer);
    CVX_VornObjectShape& square = Add(group, MakeRectangle(1, 1, 2, 2));
    TestHistory history;
};

struct Text : CVX_VornObjectGroup {
    Text() : CVX_VornObjectGroup(CVX_VornObjectType::Text) {}
};

// A text along a circle, in a group that was moved
struct PathText : DesignPage {
    PathText()
    {
        group.SetStartLength(0);
        group.Translate(10, 0, StoreMatrix);
    }
    CVX_VornObjectGroupPath& group = Add<CVX_VornObjectGroupPath>(root);
    Text& text = Add<Text>(group);
    CVX_VornObjectShape& circle = Add(group, MakeCircle(2, 2, 1));
    TestHistory history;
};

} // namespace

TEST_F(PageEdits, WhatADeletionLeavesEmptyGoesToo)
{
    Select({&square});
    selection.SelectAllNodes();
    project.tool_state.pen_path = &square;
    page.DeleteSelected(nullptr, &history);
    EXPECT_TRUE(root.Children().empty());
    EXPECT_TRUE(selection.IsEmpty());
    EXPECT_TRUE(selection.nodes.IsEmpty());
    EXPECT_TRUE(project.tool_state.pen_path_dropped);
    EXPECT_EQ(history.deleted, 3);
    EXPECT_FALSE(square.IsSelected()) << "or it would come back marked";

    history.Undo();
    ASSERT_EQ(GetTopLevelObject(&square), &layer);
    ExpectBounds(square, {1, 1, 3, 3});

    Add(layer, MakeRectangle(0, 0, 1, 1));
    EXPECT_TRUE(page.DeleteObject(&square, nullptr, nullptr));
    EXPECT_EQ(layer.Children().size(), 1u);
    EXPECT_FALSE(page.DeleteObject(&root, nullptr, nullptr));
    CVX_VornObjectShape elsewhere;
    EXPECT_FALSE(page.DeleteObject(&elsewhere, nullptr, nullptr));
}

TEST_F(PathText, TextAndPathGoTogether)
{
    Add(text, MakeRectangle(0, 0, 1, 1)); // a letter
    Select({&circle, &text});
    page.DeleteSelected(nullptr, &history);
    EXPECT_TRUE(root.Children().empty());
    EXPECT_EQ(history.deleted, 1);
}

TEST_F(PathText, ThePathIsDraggedWhereThePointerGoes)
{
    group.RotateAboutCenter(90);
    Select({&circle});
    const Bounds before = InUnits(circle.GetBounds());
    selection.SaveMatrices();
    selection.MoveTo(before.left + 1, before.top);
    ExpectBounds(circle, {before.left + 1, before.top, before.right + 1, before.bottom});
    selection.RestoreMatrices();
    ExpectBounds(circle, before);
}

TEST_F(PathText, ThePathOfAnEmptyTextIsAShapeAgain)
{
    EXPECT_FALSE(circle.CanBeCut());
    EXPECT_EQ(page.DeleteEmptyContainers(root, EmptyGroups | EmptyFolders, &history), 0);
    EXPECT_EQ(page.DeleteEmptyContainers(root, EmptyTexts, &history), 1);
    ASSERT_EQ(root.Children().size(), 1u);
    const CVX_VornObject& shape = *root.GetChild(0);
    EXPECT_EQ(shape.GetType(), CVX_VornObjectType::Shape);
    EXPECT_TRUE(shape.CanBeCut());
    ExpectBounds(shape, {11, 1, 13, 3});

    history.Undo();
    ASSERT_EQ(root.Children().size(), 1u);
    EXPECT_EQ(group.GetSourceChild(), &circle);
    EXPECT_EQ(page.DeleteEmptyContainers(root, EmptyTexts, nullptr), 1) << "for good";
    EXPECT_TRUE(root.GetChild(0)->CanBeCut());
}

TEST_F(PageEdits, EmptyContainersAreCounted)
{
    CVX_VornObjectGroupFolder& folder = Add<CVX_VornObjectGroupFolder>(root);
    Add<CVX_VornObjectGroup>(folder);
    Add<CVX_VornObjectGroup>(folder);
    Add<CVX_VornObjectGroupFolder>(layer);
    EXPECT_EQ(page.DeleteEmptyContainers(root, EmptyGroups, nullptr), 2); // the folder goes with the last one
    EXPECT_EQ(root.Children().size(), 1u);
    EXPECT_EQ(page.DeleteEmptyContainers(root, EmptyFolders, nullptr), 1);
    EXPECT_EQ(layer.Children().size(), 1u);
}

TEST_F(PageEdits, NewLayersHaveColorsOfTheirOwn)
{
    for (int i = 0; i < 18; ++i)
        EXPECT_TRUE(page.AddObject(MakeRectangle(i, 0, 1, 1), true, &history));
    const auto color = [&](int index) { return root.GetChild(1 + index)->GetLayerColor(); };
    EXPECT_FALSE(color(0).Equals(color(1)));
    EXPECT_TRUE(color(0).Equals(color(17)));
    EXPECT_NEAR(color(0).red, 230 / 255.0, 1e-6);
    EXPECT_NEAR(color(0).blue, 75 / 255.0, 1e-6);
    EXPECT_EQ(history.added, 18);
    EXPECT_FALSE(page.AddObject(nullptr, false, nullptr));
}

TEST_F(PageEdits, CopiesLieWhereTheirOriginalsDo)
{
    group.Translate(5, 0, StoreMatrix);
    Select({&square, &Add(root, MakeRectangle(0, 0, 1, 1))});
    EXPECT_TRUE(page.DuplicateObject(nullptr, &history));
    ASSERT_EQ(group.Children().size(), 2u);
    ExpectBounds(*group.GetChild(1), {6, 1, 8, 3});
    EXPECT_EQ(root.Children().size(), 3u);
    EXPECT_EQ(history.added, 2);

    CVX_VornObjectShape& ground = Add(root, MakeRectangle(0, 0, 9, 9));
    CVX_VornObjectShape& name = Add(root, MakeRectangle(1, 2, 3, 4));
    Select({&name, &ground}); // as a rubber band does
    EXPECT_TRUE(page.DuplicateObject(nullptr, nullptr));
    ExpectBounds(*root.Children().back(), {1, 2, 4, 6});
}

TEST_F(PageEdits, MovedObjectsStayWhereTheyAreSeen)
{
    CVX_VornObjectGroup& turned = Add<CVX_VornObjectGroup>(root);
    CVX_VornObjectShape& inside = Add(turned, MakeRectangle(0, 0, 1, 2));
    turned.RotateAboutCenter(90);
    CVX_VornObjectShape& a = Add(root, MakeRectangle(5, 0, 1, 3));
    CVX_VornObjectShape& b = Add(turned, MakeRectangle(7, 0, 1, 3));
    const Bounds b_before = InUnits(b.GetBounds());

    Select({&b, &square, &a});
    EXPECT_TRUE(page.MoveObjects(&turned, &b)); // the anchor moves itself
    ObjectLinks order;
    for (const ObjectPtr& child : turned.Children())
        order.push_back(child.get());
    EXPECT_EQ(order, (ObjectLinks{&inside, &square, &b, &a}));
    ExpectBounds(a, {5, 0, 6, 3});
    ExpectBounds(b, b_before);
    ExpectBounds(square, {1, 1, 3, 3});
    EXPECT_EQ(root.Children().size(), 2u) << "the layer stays, its emptied group doesn't";
    EXPECT_TRUE(layer.Children().empty());
    const CVX_VornObject& new_folder = Add<CVX_VornObjectGroupFolder>(root);

    Select({&inside, &b}); // what leaves its place doesn't count
    page.MoveObjects(&turned, &b);
    EXPECT_EQ(turned.IndexOfChild(&square), 0);
    EXPECT_EQ(turned.IndexOfChild(&a), 3);
    EXPECT_GE(root.IndexOfChild(&new_folder), 0);

    // Nothing moves into itself, or into what it holds.
    Select({&turned});
    page.MoveObjects(&turned, nullptr);
    page.MoveObjects(&inside, nullptr);
    EXPECT_EQ(turned.GetParent(), &root);
    EXPECT_FALSE(page.MoveObjects(nullptr, nullptr));
}

TEST_F(PageEdits, MovingIntoASelectedLayerLeavesOnlyThatSelected)
{
    CVX_VornObjectShape& other = Add(root, MakeRectangle(0, 0, 1, 1));
    Select({&layer, &other});
    page.MoveObjects(&layer, nullptr);
    EXPECT_EQ(other.GetParent(), &layer);
    EXPECT_EQ(selection.Objects(), ObjectLinks{&layer});
}

namespace {

// Stands for the operations that these edits ask
struct Operations : PageEdits {
    ~Operations() override { ObjectOperations = CVX_ObjectOperations(); }

    inline static ObjectLinks cut, united;
};

ObjectPtr MakeTestGroup(const ObjectLinks& objects)
{
    auto group = std::make_unique<CVX_VornObjectGroup>();
    for (CVX_VornObject* object : objects | std::views::reverse)
        group->AddChild(object->DetachFromParent());
    return group;
}

} // namespace

TEST_F(Operations, ANewGroupIsSelected)
{
    ObjectOperations.MakeGroup = MakeTestGroup;
    CVX_VornObjectShape& other = Add(root, MakeRectangle(0, 0, 1, 1));
    EXPECT_FALSE(page.GroupSelection());
    const int32_t left = square.GetParent()->GetId();
    Select({&square, &other});
    EXPECT_TRUE(page.GroupSelection());
    EXPECT_FALSE(FindObjectById(root, left)) << "nothing is in it any more";
    EXPECT_EQ(selection.Objects(), ObjectLinks{root.Children().back().get()});
    EXPECT_EQ(other.GetParent(), root.Children().back().get());
}

TEST_F(Operations, GroupingChangesNothingThatCoversAnother)
{
    ObjectOperations.MakeGroup = MakeTestGroup;
    for (CVX_VornObject* parent : {static_cast<CVX_VornObject*>(&root), static_cast<CVX_VornObject*>(&layer)}) {
        CVX_VornObjectShape& face = Add(*parent, MakeRectangle(0, 0, 3, 3));
        CVX_VornObjectShape& between = Add(*parent, MakeRectangle(0, 0, 2, 2));
        CVX_VornObjectShape& eye = Add(*parent, MakeRectangle(0, 0, 1, 1));
        CVX_VornObjectShape& front = Add(*parent, MakeRectangle(0, 0, 1, 1));
        const int back = parent->IndexOfChild(&face);
        Select({&face, &eye}); // as one clicks on them
        EXPECT_TRUE(page.GroupSelection());
        CVX_VornObject* made = selection.Objects().at(0);
        EXPECT_EQ(made->IndexOfChild(&face), 0);
        EXPECT_EQ(made->IndexOfChild(&eye), 1);
        EXPECT_EQ(parent->IndexOfChild(&between), back);
        EXPECT_EQ(parent->IndexOfChild(made), back + 1);
        EXPECT_EQ(parent->IndexOfChild(&front), back + 2);
    }
}

TEST_F(Operations, TheEraserCutsWhatItTouches)
{
    ObjectOperations.SubtractFromOthers = [](CVX_VornObject& outline, const ObjectLinks& objects, bool,
                                             CVX_UndoRecorder*) {
        EXPECT_GT(outline.order, objects.back()->order);
        cut = objects;
        objects.front()->GetParent()->RemoveChild(objects.front()); // covered wholly
        return static_cast<int>(objects.size());
    };
    ObjectOperations.Unite = [](CVX_VornObject& object, ObjectPtr&&) {
        united = {&object};
        return true;
    };
    CVX_VornObjectShape& hidden = Add(layer, MakeRectangle(1, 1, 2, 2));
    hidden.SetVisible(false);
    CVX_VornObjectShape& far = Add(layer, MakeRectangle(20, 20, 1, 1));
    Text& text = Add<Text>(root);
    Add(text, MakeRectangle(2, 1, 1, 1));
    Add(text, MakeRectangle(3, 1, 1, 1));
    ObjectPtr outline = MakeCircle(2, 2, 0.7);

    EXPECT_EQ(page.UniteWithOutline(std::move(outline)), 1);
    EXPECT_EQ(united, ObjectLinks{&group}) << "in the first layer that has one, the front most";
    EXPECT_EQ(page.EraseWithOutline(*outline, false, nullptr), 2);
    EXPECT_EQ(cut, (ObjectLinks{&square, &text}));
    EXPECT_EQ(layer.GetChild(1), &far) << "the group that is empty now is gone";
}

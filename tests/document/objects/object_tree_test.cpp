/*
 * Checks the tree of objects as an owner of its children: where they are inserted and reordered,
 * how bounds, clips and layer colors pass between levels, and what happens to ids and observers
 * when objects are copied, read or deleted. Parents own their children through ObjectPtr, so a
 * reference returned by Add or AddNamed is good just as long as the object stays in the tree or is
 * owned elsewhere. Bounds are asked for straight after a change, with no call to update them.
 */
#include "document/design.h"
#include "document/objects/object_tree.h"

#include <set>

namespace {

// With names of one letter, the order of the children reads as a word that can be compared at
// once.
std::wstring NamesOf(const CVX_VornObject& parent)
{
    std::wstring names;
    for (const ObjectPtr& child : parent.Children())
        names += child->name.GetText();
    return names;
}

CVX_VornObjectShape& AddNamed(CVX_VornObject& parent, const wchar_t* name)
{
    auto& shape = Add(parent, MakeRectangle(0, 0, 1, 1));
    shape.name = name;
    return shape;
}

} // namespace

TEST(ObjectTree, InsertsWhereItIsAskedTo)
{
    CVX_VornObjectGroup group;
    AddNamed(group, L"b");
    const auto insert = [&](const wchar_t* name, int index) {
        ObjectPtr shape = MakeRectangle(0, 0, 1, 1);
        shape->name = name;
        EXPECT_TRUE(group.InsertChild(std::move(shape), index));
    };
    // Places outside the list are pulled to its ends: b becomes ab, then abd, and c at 2 makes it
    // abcd.
    insert(L"a", -5);
    insert(L"d", 100);
    insert(L"c", 2);
    EXPECT_EQ(NamesOf(group), L"abcd");
    EXPECT_FALSE(group.AddChild(nullptr));
}

TEST(ObjectTree, AnObjectCannotGetIntoItself)
{
    ObjectPtr outer = std::make_unique<CVX_VornObjectGroup>();
    auto& inner = Add<CVX_VornObjectGroup>(*outer);
    // If this were accepted, each group would own the other and nobody outside would own either. A
    // refusal must also leave the pointer filled, though it was passed with std::move.
    EXPECT_FALSE(inner.AddChild(std::move(outer)));
    ASSERT_TRUE(outer); // it stays the caller's
    EXPECT_TRUE(inner.Children().empty());
}

TEST(ObjectTree, ChildrenTakeTheirPlacesAndTheOthersKeepTheirOrder)
{
    // A place is where the child stands in the end, not a step to be carried out in turn. For {3,
    // 0} and {1, 4}, d takes 0 and b takes 4, then a, c and e fill the gaps in their old order:
    // daceb. Places past the end go last, in the order given.
    const struct {
        std::vector<std::pair<int, int>> places; // from, to
        const wchar_t* after;
    } cases[] = {
        {{{0, 4}}, L"bcdea"},           {{{4, 0}}, L"eabcd"},         {{{1, 2}}, L"acbde"},
        {{{3, 0}, {1, 4}}, L"daceb"},   {{{0, 1}, {2, 3}}, L"badce"}, {{{2, 2}}, L"abcde"},
        {{{0, 99}, {1, 99}}, L"cdeab"},
    };
    for (const auto& each : cases) {
        CVX_VornObjectGroup group;
        for (const wchar_t* name : {L"a", L"b", L"c", L"d", L"e"})
            AddNamed(group, name);
        // The numbers are turned into pointers before anything moves, so every "from" means the
        // order a to e.
        std::vector<CVX_VornObject::ChildPlace> places;
        for (const auto& [from, to] : each.places)
            places.emplace_back(group.GetChild(from), to);
        group.PlaceChildren(places);
        EXPECT_EQ(NamesOf(group), each.after);
    }
}

TEST(ObjectTree, BoundsFollowTheChildren)
{
    CVX_VornObjectRoot root;
    auto& layer = Add<CVX_VornObjectGroupFolder>(root);
    auto& group = Add<CVX_VornObjectGroup>(layer);
    auto& shape = Add(group, MakeRectangle(1, 1, 2, 2));
    Add(layer, MakeRectangle(8, 0, 1, 1));
    Add<CVX_VornObjectGroup>(layer); // an empty one at 0, 0 doesn't count
    ExpectBounds(root, {1, 0, 9, 3});

    // Now from 0 to 2 and from 5 to 7. The change has to pass through group and layer to reach the
    // root.
    shape.Translate(-1, 4, StoreMatrix);
    ExpectBounds(root, {0, 0, 9, 7});
    group.RemoveChild(&shape);
    // An emptied group has empty bounds, not its last ones, and the root shrinks to the shape that
    // is left.
    ExpectBounds(group, {});
    ExpectBounds(root, {8, 0, 9, 1});

    // The path is changed after the shape was added and nobody reports it, yet the root has to
    // know.
    Add(group, MakeRectangle(0, 0, 1, 1)).Path().AddRectangle({0, 0, 10 * K, 10 * K});
    ExpectBounds(root, {0, 0, 10, 10});
}

TEST(ObjectTree, WhatAClipHidesTakesNoRoom)
{
    CVX_VornObjectGroup group;
    Add(group, MakeRectangle(0, 0, 8, 5));
    // The last child is the one that clips. It spans 2 to 3 and 1 to 10, the shape below it ends
    // at 8 and 5, so 2 to 3 and 1 to 5 is what they share.
    auto& cover = Add(group, MakeRectangle(2, 1, 1, 9));
    group.SetClipMode(ClipMode::Path);
    ExpectBounds(group, {2, 1, 3, 5});
    // The cover now begins at 9, beyond the 8 where the other ends. With nothing in common, the
    // bounds are those of the cover itself.
    cover.Translate(7, 0, StoreMatrix); // nothing is seen
    ExpectBounds(group, {9, 1, 10, 10});
    group.SetClipMode(ClipMode::None);
    ExpectBounds(group, {0, 0, 10, 10});
    group.SetClipMode(ClipMode::Path);
    // The replacement takes over the clipping along with the place.
    group.ReplaceChild(&cover, MakeRectangle(1, 1, 1, 1));
    ExpectBounds(group, {1, 1, 2, 2});
    group.GetChild(1)->DetachFromParent();
    EXPECT_EQ(group.GetClipMode(), ClipMode::None) << "or the next one would clip in its place";
}

TEST(ObjectTree, LayersColorWhatLiesInThem)
{
    CVX_VornObjectRoot root;
    auto& layer = Add<CVX_VornObjectGroupFolder>(root);
    layer.SetLayerColor(CVX_VornColor::FromColorRef(0x0000FF));
    auto& group = Add<CVX_VornObjectGroup>(layer);
    auto& shape = Add(group, MakeRectangle(0, 0, 1, 1));

    group.SetLayerColor(CVX_VornColor::FromColorRef(0x00FF00));
    EXPECT_EQ(shape.GetLayerColor().green, 1);
    // The group's own color stands, although the layer's was set later.
    layer.SetLayerColor(CVX_VornColor::FromColorRef(0xFF0000));
    EXPECT_EQ(shape.GetLayerColor().green, 1); // folders keep theirs to themselves
    // A child that comes after the color was set gets it as well.
    auto& late = Add(group, MakeRectangle(0, 0, 1, 1));
    EXPECT_EQ(late.GetLayerColor().green, 1);
    // The root is not counted: the group has the layer above it, the shape has the layer and the
    // group.
    EXPECT_EQ(group.GetLayerDepth(), 1);
    EXPECT_EQ(shape.GetLayerDepth(), 2);
}

TEST(ObjectTree, StoredIdsAreNeverGivenAgain)
{
    CVX_VornObjectShape read;
    const int32_t stored = read.GetId() + 1000;
    read.SetId(stored);
    // Taking a stored id moves the counter past it, so a new object can't collide with one that
    // was read.
    EXPECT_GT(CVX_VornObjectShape().GetId(), stored);
    read.SetId(INT32_MAX); // from a damaged file
    // Following the largest possible id would leave no room for the next one, so the counter must
    // neither overflow nor jump near the end.
    EXPECT_GT(CVX_VornObjectShape().GetId(), 0);
    EXPECT_LT(CVX_VornObjectShape().GetId(), INT32_MAX / 2);
}

TEST(ObjectTree, ObserversHearOfEveryDeletion)
{
    // Being an observer is enough, nothing registers it by hand. It is declared outside the block
    // below, so it outlives the root and hears of its end too.
    struct Memory : CVX_ObjectObserver {
        void OnObjectDeleted(const CVX_VornObject& object) override { objects.erase(&object); }
        std::set<const CVX_VornObject*> objects;
    } memory;
    {
        CVX_VornObjectRoot root;
        auto& group = Add<CVX_VornObjectGroup>(root);
        memory.objects = {&root, &group, &Add(group, MakeRectangle(0, 0, 1, 1)), &Add<CVX_VornObjectShape>(group)};
        group.RemoveChild(group.GetChild(0));
        EXPECT_EQ(memory.objects.size(), 3u);
        // Deletes the group together with the child it still has, and both are reported, so 3
        // becomes 1: the root.
        root.RemoveAllChildren();
        EXPECT_EQ(memory.objects.size(), 1u);
    }
    EXPECT_TRUE(memory.objects.empty());
}

TEST(ObjectTree, FoldersCountAsWhatTheyHold)
{
    CVX_VornObjectRoot root;
    auto& folder = Add<CVX_VornObjectGroupFolder>(root);
    EXPECT_EQ(folder.CountObjects(), 0);
    auto& inner = Add<CVX_VornObjectGroupFolder>(folder);
    AddNamed(inner, L"a");
    AddNamed(inner, L"b");
    auto& group = Add<CVX_VornObjectGroup>(folder);
    auto& deep = AddNamed(group, L"c");
    // The inner folder counts as its two shapes, while the group is one object whatever it holds:
    // 2 + 1.
    EXPECT_EQ(folder.CountObjects(), 3);

    EXPECT_EQ(FindObjectById(root, deep.GetId()), &deep);
    // The folder directly below the root, not the group around the shape.
    EXPECT_EQ(GetTopLevelObject(&deep), &folder);
    // The deep shape gets 1 and the one in the inner folder 2. The list below names them the other
    // way round, so the order decides and not the list. The answer is the group that holds the
    // deep shape.
    int order = 0;
    for (CVX_VornObject* object : {static_cast<CVX_VornObject*>(&deep), inner.GetChild(0)})
        object->order = ++order;
    EXPECT_EQ(FindFirstInOrder({inner.GetChild(0), &deep}), &group);
}

TEST(ObjectTree, CopiesHaveTheirOwnIdsUnlessAsked)
{
    CVX_VornObjectGroup group;
    group.name = L"pair";
    group.permanent_group = true;
    auto& red = AddNamed(group, L"a");
    AddNamed(group, L"b").SetFillColor(CVX_VornColor::FromColorRef(0xFF0000));
    red.SetFillColor(CVX_VornColor::FromColorRef(0x0000FF));
    red.SetLibrary(L"shapes");

    const ObjectPtr copy = group.Clone();
    EXPECT_EQ(copy->name, L"pair");
    EXPECT_TRUE(copy->permanent_group);
    ASSERT_EQ(copy->Children().size(), 2u);
    CVX_VornColor color;
    // The children have different colors, so the group can't name one for both, but the first
    // child's red is still handed out.
    EXPECT_EQ(copy->GetFillColor(color), Agreement::Differ);
    EXPECT_EQ(color.red, 1);
    EXPECT_EQ(copy->GetChild(0)->GetLibrary(), L"shapes");
    EXPECT_NE(copy->GetId(), group.GetId());
    EXPECT_NE(copy->GetChild(1)->GetId(), group.GetChild(1)->GetId());

    // The flag reaches the children too, so a whole subtree can keep its ids.
    const ObjectPtr twin = group.Clone(CloneGeometry | CloneId);
    EXPECT_EQ(twin->GetId(), group.GetId());
    EXPECT_EQ(twin->GetChild(1)->GetId(), group.GetChild(1)->GetId());
}

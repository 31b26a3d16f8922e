#include "operations/boolean.h"

#include "document/effects/offset.h"
#include "document/objects/group_path.h"
#include "document/pictures/image_object.h"
#include "imaging/image.h"
#include "operations/clusters.h"
#include "operations/effects/shadow_layer.h"
#include "operations/measuring.h"
#include "operations/merge.h"

using Booleans = DesignPage;
using BoolOp = With<CVX_VornObjectUtilsBoolOp>;

TEST_F(Booleans, AreasAddUp)
{
    std::pair<ObjectPtr, ObjectPtr> pairs[] = {
        {MakeText(L"B8g", 1, 1), MakeCircle(3, 2, 1)},
        {MakeText(L"OO", 1, 1), MakeText(L"8&", 1.3, 1.2)},
        {MakeRectangle(1, 1, 1, 1), MakeRectangle(2, 1, 1, 1)},   // share an edge
        {MakeRectangle(1, 1, 1, 1), MakeRectangle(2, 2, 1, 1)},   // a corner
        {MakeRectangle(1, 1, 2, 2), MakeRectangle(1, 1.5, 1, 1)}, // an edge, from within
        {MakeRectangle(1, 1, 2, 2), MakeCircle(2, 2, 1)},         // four points
        {MakeCircle(2, 2, 1), MakeCircle(2, 2, 1)},
    };
    for (auto& [back, front] : pairs) {
        front->order = 1;
        const double a = AreaOf(*back), b = AreaOf(*front);
        for (const BoolOpFlags flags : {BoolOpFlags(), BoolOpFlags(RefitCurves)}) {
            const auto area = [&](auto combine) {
                const ObjectPtr result = (BoolOp({back.get(), front.get()}).*combine)(flags);
                EXPECT_TRUE(IsFinite(*result));
                return AreaOf(*result);
            };
            const double both = area(&BoolOp::Intersect), slack = 0.005 * (a + b);
            EXPECT_NEAR(area(&BoolOp::Union), a + b - both, slack);
            EXPECT_NEAR(area(&BoolOp::Exclude), a + b - 2 * both, slack);
            EXPECT_NEAR(area(&BoolOp::SubtractFront), a - both, slack);
            EXPECT_NEAR(area(&BoolOp::SubtractBack), b - both, slack);
        }
    }
}

TEST_F(Booleans, ResultsTakeThePlaceAndTheLookOfTheRightObject)
{
    constexpr uint32_t Back = 0xFF, Front = 0xFF00;
    const struct {
        ObjectPtr (CVX_VornObjectUtilsBoolOp::*combine)(BoolOpFlags);
        const wchar_t* name;
        uint32_t fill;
        int index;
    } cases[] = {
        {&BoolOp::Union, L"<Union>", Back, 1}, // the place of the one that was added first
        {&BoolOp::Intersect, L"<Intersection>", Back, 0},
        {&BoolOp::Exclude, L"<Exclude>", Front, 1},
        {&BoolOp::SubtractBack, L"<F-B>", Front, 1},
        {&BoolOp::SubtractFront, L"<B-F>", Back, 0},
    };
    for (const auto& each : cases) {
        root.RemoveAllChildren();
        auto& back = Add(root, Filled(MakeRectangle(1, 1, 2, 2), Back));
        Add(root, MakeCircle(9, 9, 1));
        auto& front = Add(root, Filled(MakeCircle(3, 3, 1), Front));
        page.NumberObjects();
        BoolOp operation({&front, &back});
        const CVX_VornObject* result = operation.PutInPlace((operation.*each.combine)({}));
        EXPECT_EQ(root.Children().size(), 2u);
        EXPECT_EQ(root.IndexOfChild(result), each.index) << each.name;
        EXPECT_TRUE(result->name == each.name);
        EXPECT_EQ(FillOf(*result), each.fill) << each.name;
    }

    root.RemoveAllChildren();
    auto& folder = Add<CVX_VornObjectGroupFolder>(root);
    BoolOp union_of_both({&Add(root, MakeRectangle(1, 1, 2, 2)), &Add(folder, MakeRectangle(2, 2, 2, 2))});
    union_of_both.PutInPlace(union_of_both.Union());
    EXPECT_EQ(root.Children().size(), 1u) << "the folder is empty";
}

TEST_F(Booleans, RefuseTheWrongNumberAndSeeNoOutlineInAPicture)
{
    auto& square = Add(root, MakeRectangle(0, 0, 1, 1));
    BoolOp one({&square});
    EXPECT_EQ(one.PutInPlace(one.Union()), nullptr);
    auto& group = Add<CVX_VornObjectGroup>(root);
    Add(group, MakeRectangle(0, 0, 1, 1));
    EXPECT_EQ(BoolOp({&group}).Union(), nullptr);
    EXPECT_EQ(one.Intersect(), nullptr);
    EXPECT_EQ(one.Status, BoolOp::Refusal::WrongNumber);

    CVX_Image pixels;
    pixels.Allocate(50, 50, 24);
    std::ranges::fill(pixels.pixels, uint8_t(0));
    auto& picture = Add<CVX_VornObjectImage>(root);
    picture.SetPicture(pixels, TakePictureSize);
    page.NumberObjects();
    EXPECT_NEAR(AreaOf(*BoolOp({&square, &picture}).SubtractFront()), 1, 1e-6);
    EXPECT_EQ(BoolOp({&square, &picture}).SubtractBack(), nullptr);
}

TEST_F(Booleans, OverlappingLettersAreNoHolesInAnExclusion)
{
    auto& letters = Add<CVX_VornObjectGroup>(root);
    Add(letters, MakeRectangle(1, 1, 2, 1));
    Add(letters, MakeRectangle(2, 1, 2, 1));
    auto& sheet = Add(root, MakeRectangle(0, 0, 5, 5));
    page.NumberObjects();
    EXPECT_NEAR(AreaOf(*BoolOp({&letters, &sheet}).Exclude()), 22, 0.01);
}

TEST_F(Booleans, ThePathOfATextIsNoPartOfIt)
{
    auto& group = Add<CVX_VornObjectGroupPath>(root);
    Add(group, MakeCircle(3, 3, 2));
    auto& text = Add<CVX_VornObjectGroupTextPath>(group);
    group.SetStartLength(K);
    Type(text, L"Hill");
    auto& sheet = Add(root, MakeRectangle(-2, -2, 12, 12));
    page.NumberObjects();
    const double letters = AreaOf(text);
    EXPECT_NEAR(AreaOf(*BoolOp({&group}).Union()), letters, 0.01);
    EXPECT_NEAR(AreaOf(*BoolOp({&group, &sheet}).Intersect()), letters, 0.01);
    EXPECT_NEAR(AreaOf(*With<CVX_VornObjectUtilsMerge>({&group}).BuildMergedShape()), letters, 0.01);
    EXPECT_FALSE(Covers(*With<CVX_VornObjectUtilsOffset>({&group}).CreateOffset({}), {3, 3}));
}

TEST_F(Booleans, OfAClippedGroupOnlyWhatIsSeenCounts)
{
    auto& group = Add<CVX_VornObjectGroup>(root);
    Add(group, MakeRectangle(0, 1, 9, 1));
    Add(group, MakeRectangle(0, 3, 9, 1));
    Add(group, MakeRectangle(2, 0, 3, 9));
    group.SetClipMode(ClipMode::Path);
    auto& sheet = Add(root, MakeRectangle(-2, -2, 12, 3.5));
    page.NumberObjects();
    EXPECT_NEAR(AreaOf(*BoolOp({&group}).Union()), 6, 0.01);
    EXPECT_NEAR(AreaOf(*BoolOp({&group, &sheet}).Intersect()), 1.5, 0.01);
    EXPECT_NEAR(AreaOf(*BoolOp({&group, &sheet}).Union()), 12 * 3.5 + 1.5 + 3, 0.01);
    EXPECT_NEAR(AreaOf(*With<CVX_VornObjectUtilsMerge>({&group}).BuildMergedShape()), 6, 0.01);
    ExpectRoughBounds(*ShadowLayerMaker({&group}).BuildShadow({.size = 0.1}, true), {1.9, 0.9, 5.1, 4.1}, 0.01);
    group.GetChild(0)->SetVisible(false);
    EXPECT_NEAR(AreaOf(*BoolOp({&group}).Union()), 3, 0.01);
    EXPECT_EQ(BoolOp({&group, &sheet}).Intersect()->CountSubpaths(true), 0) << "the hidden one stays where it is";
}

TEST_F(Booleans, HiddenMembersStayWhereTheyAre)
{
    for (const bool clips : {false, true}) {
        for (const bool merges : {false, true}) {
            root.RemoveAllChildren();
            auto& group = Add<CVX_VornObjectGroup>(root);
            Add(group, MakeRectangle(0, 0, 2, 2));
            auto& hidden = Add(group, MakeRectangle(1, 1, 6, 6));
            Add(group, MakeRectangle(0, 0, 3, 3));
            group.SetClipMode(clips ? ClipMode::Path : ClipMode::None);
            hidden.SetVisible(false);
            With<CVX_VornObjectUtilsMerge> merge({&group});
            BoolOp unite({&group});
            EXPECT_TRUE(merges ? merge.MergeInPlace() != nullptr : unite.PutInPlace(unite.Union()) != nullptr);
            EXPECT_EQ(hidden.GetParent(), &group);
            EXPECT_EQ(group.Children().size(), clips ? 3u : 2u) << "with the result, and what clips it";
            EXPECT_LT(group.GetChild(0)->GetWidth(), 3.1);
        }
    }
}

TEST_F(Booleans, OfAMaskedGroupOnlyWhatIsSeenCounts)
{
    auto& group = Add<CVX_VornObjectGroup>(root);
    Add(group, MakeRectangle(0, 0, 4, 1));
    auto& mask = Add<CVX_VornObjectGroup>(group);
    Add(mask, Filled(MakeRectangle(-1, -1, 6, 3), 0xFFFFFF));
    Add(mask, Filled(MakeRectangle(2, -1, 3, 3), 0)); // hides half
    group.SetClipMode(ClipMode::Mask);
    auto& sheet = Add(root, MakeRectangle(-2, -2, 12, 12));
    page.NumberObjects();
    EXPECT_NEAR(AreaOf(*BoolOp({&group}).Union()), 2, 0.01);
    EXPECT_NEAR(AreaOf(*BoolOp({&group, &sheet}).Intersect()), 2, 0.01);
    EXPECT_NEAR(AreaOf(*BoolOp({&group, &sheet}).SubtractBack()), 144 - 2, 0.01);
}

TEST_F(Booleans, AUnionHasAnOpenAreaAsAnAreaAndALineAsALine)
{
    auto& balloon = Add(root, MakeRectangle(1, 1, 2, 2));
    balloon.Path().Subpaths().front()->closed = false;
    auto& knot = Add(root, MakeRectangle(1.5, 2.5, 1, 1));
    auto& string = Add(root, MakeLine({{2, 2}, {2, 6}}));
    string.SetFillType(FillType::None);
    page.NumberObjects();
    const ObjectPtr united = BoolOp({&balloon, &knot, &string}).Union(FilledAreAreas);
    ASSERT_EQ(united->Children().size(), 2u);
    EXPECT_NEAR(AreaOf(*united->GetChild(0)), 4.5, 0.01);
    EXPECT_FALSE(united->GetChild(1)->HasFill());
    ExpectRoughBounds(*united->GetChild(1), {2, 3.5, 2, 6}, 0.01);

    auto& group = Add<CVX_VornObjectGroup>(root);
    Add(group, MakeRectangle(10, 0, 1, 1));
    auto& curve = Add(group, MakeLine({{12, 0}, {13, 0}, {13, 1}}));
    curve.SetFillType(FillType::None);
    page.NumberObjects();
    const ObjectPtr apart = BoolOp({&group, &knot}).Exclude(FilledAreAreas);
    ASSERT_EQ(apart->Children().size(), 2u);
    EXPECT_NEAR(AreaOf(*apart->GetChild(0)), 2, 0.01);
}

TEST_F(Booleans, TheEraserReplacesWhatItCutsAndTellsTheHistory)
{
    auto& group = Add<CVX_VornObjectGroup>(root);
    auto& covered = Add(group, MakeCircle(0, 1, 0.2));
    auto& cut = Add(group, MakeRectangle(0, 0, 2, 2));
    cut.name = L"Leaf";
    group.Translate(1, 0, StoreMatrix);
    TestHistory history;
    EXPECT_EQ(EraseFromObjects(*MakeRectangle(0, -1, 2, 4), {&covered, &cut}, true, &history), 2);
    ASSERT_EQ(group.Children().size(), 1u);
    EXPECT_TRUE(group.GetChild(0)->name == L"Leaf");
    ExpectRoughBounds(group, {2, 0, 3, 2});
    history.Undo();
    EXPECT_EQ(group.Children().size(), 2u);

    EraseFromObjects(*MakeRectangle(0, -1, 2, 4), {&cut}, false, nullptr);
    EXPECT_NEAR(LengthOf(*group.GetChild(1)), 4, 0.01) << "an open line along the old outline";
    ObjectPtr stroke = MakeCircle(1, 1, 0.5);
    covered.name = L"Dot";
    EXPECT_TRUE(UniteWithStroke(covered, std::move(stroke)));
    EXPECT_TRUE(group.GetChild(0)->name == L"Dot");
}

TEST_F(Booleans, KnockoutLeavesItsGapOnTheChosenSide)
{
    auto& back = Add(root, Filled(MakeRectangle(0, 0, 4, 4), 1));
    auto& front = Add(root, Filled(MakeRectangle(3, 1, 2, 2), 2));
    page.NumberObjects();
    for (const auto [gap, back_area, front_area] : {std::array{0.0, 14.0, 2.0}, {0.5, 11.5, 2.0}, {-0.5, 14.0, 0.5}}) {
        const ObjectPtr parts = With<CVX_VornObjectUtilsKnockout>({&front, &back}).MakeKnockout(gap);
        ASSERT_EQ(parts->Children().size(), 2u);
        EXPECT_NEAR(AreaOf(*parts->GetChild(0)), back_area, 0.01);
        EXPECT_NEAR(AreaOf(*parts->GetChild(1)), front_area, 0.01);
        EXPECT_EQ(FillOf(*parts->GetChild(1)), 2u);
    }
    EXPECT_EQ(With<CVX_VornObjectUtilsKnockout>({&front, &back}).MakeKnockout(-1.1)->Children().size(), 1u);

    CVX_VornObject& drawing = Add(root, std::make_unique<CVX_VornObjectGroupFolder>()); // as importers make them
    Add(drawing, Filled(MakeRectangle(1, 1, 1, 1), 3));
    Add(drawing, Filled(MakeRectangle(3, 1, 2, 2), 4));
    Add(drawing, MakeRectangle(0, 0, 4, 4)).SetVisible(false); // stays where it is
    page.NumberObjects();
    const ObjectPtr parts = With<CVX_VornObjectUtilsKnockout>({&back, &drawing}).MakeKnockout(0);
    ASSERT_EQ(parts->Children().size(), 2u);
    EXPECT_NEAR(AreaOf(*parts->GetChild(0)), 13, 0.01);
    ASSERT_EQ(parts->GetChild(1)->Children().size(), 2u);
    EXPECT_NEAR(AreaOf(*parts->GetChild(1)), 3, 0.01);
    EXPECT_EQ(FillOf(*parts->GetChild(1)->GetChild(1)), 4u) << "each piece keeps its color";
    root.RemoveChild(&drawing);

    const CVX_VornObject* merged = With<CVX_VornObjectUtilsMerge>({&front, &back}).MergeInPlace();
    EXPECT_EQ(root.Children().size(), 1u);
    EXPECT_EQ(merged->CountSubpaths(false), 2);
    EXPECT_EQ(FillOf(*merged), 2u);
}

TEST_F(Booleans, ObjectsThatTouchAreInOneCluster)
{
    ObjectLinks objects;
    for (unsigned i = 0, seed = 1; i < 300; ++i, seed = seed * 69069 + 1)
        objects.push_back(&Add(root, MakeRectangle((seed >> 8) % 60, (seed >> 20) % 60, 1, 1 + i % 2)));
    const std::vector<CVX_ObjectCluster> clusters = FindIntersectingShapes(objects);
    EXPECT_GT(clusters.size(), 50u);
    std::map<const CVX_VornObject*, const CVX_ObjectCluster*> cluster_of;
    for (const CVX_ObjectCluster& cluster : clusters) {
        for (const CVX_VornObject* object : cluster.Objects)
            EXPECT_TRUE(cluster_of.emplace(object, &cluster).second);
    }
    for (const CVX_VornObject* a : objects) {
        for (const CVX_VornObject* b : objects)
            ASSERT_TRUE(!a->GetBounds().Overlaps(b->GetBounds()) || cluster_of.at(a) == cluster_of.at(b));
    }

    objects.clear();
    for (int i = 0; i < 9; ++i)
        objects.push_back(&Add(root, MakeRectangle(i * 0.3, 1, 0.3, 0.3)));
    EXPECT_EQ(FindIntersectingShapes(objects).size(), 1u) << "side by side, but for their rounding";
}

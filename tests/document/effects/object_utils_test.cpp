/*
 * Runs the operations that make new objects out of chosen ones, mainly replacing and outlining, on
 * a small tree: a layer, a moved and turned group in it, and two overlapping squares in the group.
 * A test typically gives sources to an operation, has a result put into the tree and then compares
 * both the tree and the bounds. As the group has a matrix of its own, a result keeps its place
 * only if that matrix is undone on insertion.
 */
#include "document/effects/offset.h"

#include "contours.h"
#include "document/design.h"
#include "document/objects/group_path.h"
#include "document/objects/object_tree.h"
#include "document/pictures/image_object.h"
#include "document/project/page.h"
#include "document/text/typing.h"

namespace {

struct Operation : CVX_VornObjectUtilsBase {
    using CVX_VornObjectUtilsBase::ReplaceSources;
};

// A layer with a group that was moved and turned, which holds two squares
struct Turned : testing::Test {
    // The members below are made before this body runs, so the group already holds both squares
    // when it turns about its center. Their order matters: root, layer, group and squares are each
    // added to one declared earlier.
    Turned()
    {
        group.Translate(5, 0, StoreMatrix);
        group.RotateAboutCenter(90);
    }

    CVX_VornObjectRoot root;
    CVX_VornObjectGroupFolder& layer = Add<CVX_VornObjectGroupFolder>(root);
    CVX_VornObjectGroup& group = Add<CVX_VornObjectGroup>(layer);
    CVX_VornObjectShape& first = Add(group, MakeRectangle(0, 0, 2, 2));
    CVX_VornObjectShape& second = Add(group, MakeRectangle(1, 1, 2, 2));
};

} // namespace

TEST_F(Turned, LayersAreOpenedAndGroupsAreNot)
{
    CVX_VornObjectShape& hidden = Add(layer, MakeRectangle(9, 9, 1, 1));
    CVX_VornObjectShape& locked = Add(layer, MakeRectangle(9, 9, 1, 1));
    hidden.SetVisible(false);
    locked.SetLocked(true);
    // The layer is replaced by its direct children, while the group is passed on whole. Each flag
    // then drops just the one shape it names.
    const struct {
        CollectFlags flags;
        ObjectLinks leaves;
    } cases[] = {
        {0, {&group, &hidden, &locked}},
        {SkipHidden, {&group, &locked}},
        {SkipLocked, {&group, &hidden}},
    };
    for (const auto& each : cases) {
        Operation operation;
        // The null pointer is skipped, which leaves the layer as the only source.
        operation.AddObjects({&layer, nullptr}, each.flags);
        EXPECT_EQ(operation.Sources(), ObjectLinks{&layer});
        EXPECT_EQ(operation.Leaves(), each.leaves);
    }
    Operation operation;
    // A group given twice yields its paths twice; duplicates are not filtered out here.
    operation.AddObjects({&group, &group});
    EXPECT_EQ(operation.CollectPaths(0), (ObjectLinks{&first, &second, &first, &second}));
    // The picture has no path, so it is missing from the list below, which does go down into the
    // group.
    Add(layer, std::make_unique<CVX_VornObjectImage>());
    EXPECT_EQ(CollectPathBearingObjects(layer), (ObjectLinks{&first, &second, &hidden, &locked}));
}

TEST_F(Turned, ResultsStayWhereTheyAreComputed)
{
    ShapePtr united = UnionObjectList({&first, &second});
    const Bounds bounds = InUnits(united->GetBounds());
    // Kept because the move gives the ownership away, and the shape has to be recognized in the
    // tree afterwards.
    CVX_VornObjectShape* result = united.get();
    Operation operation;
    operation.AddObjects({&first, &second, &first}); // one of them twice
    EXPECT_TRUE(operation.ReplaceSources(std::move(united)));
    ASSERT_EQ(group.Children().size(), 1u);
    EXPECT_EQ(group.GetChild(0), result);
    ExpectBounds(*result, bounds);

    // The further turn moves the result, so the bounds are taken afresh. ReplaceObject has to make
    // up for the group's matrix just as ReplaceSources did.
    group.RotateAboutCenter(30);
    ShapePtr copy = UnionObjectList({result, result});
    const Bounds turned = InUnits(copy->GetBounds());
    EXPECT_TRUE(ReplaceObject(*result, std::move(copy)));
    ExpectBounds(*group.GetChild(0), turned);
}

TEST_F(Turned, AResultOutlivesSourcesThatLieInOthers)
{
    Operation operation;
    // The first square lies in a group that is a source as well. A result put in the square's
    // place would vanish with that group, so it has to end up in the layer.
    operation.AddObjects({&first, &group});
    EXPECT_TRUE(operation.ReplaceSources(MakeRectangle(0, 0, 1, 1)));
    ASSERT_EQ(layer.Children().size(), 1u);
    ExpectBounds(*layer.GetChild(0), {0, 0, 1, 1});
    EXPECT_FALSE(operation.ReplaceSources(MakeRectangle(0, 0, 1, 1))); // nothing to replace any more
}

TEST_F(Turned, PicturesStayWithWhatClipsThem)
{
    auto& picture = Add(layer, std::make_unique<CVX_VornObjectImage>());
    auto& member = Add(group, std::make_unique<CVX_VornObjectImage>());
    auto& clip = Add<CVX_VornObjectGroup>(layer);
    Add(clip, std::make_unique<CVX_VornObjectImage>());
    Add(clip, MakeRectangle(5, 5, 1, 1));
    // The clipping group stays in the layer, and so do the loose picture and the one beside the
    // squares. The three shapes outside the clip go, and the result takes the place of the first
    // of them, inside the turned group.
    clip.SetClipMode(ClipMode::Path);
    auto& shape = Add(layer, MakeRectangle(0, 0, 1, 1));
    Operation operation;
    operation.AddObjects({&picture, &group, &clip, &shape});
    ShapePtr made = MakeRectangle(3, 3, 1, 1);
    CVX_VornObject* result = made.get();
    EXPECT_TRUE(operation.ReplaceSources(std::move(made)));
    EXPECT_EQ(ChildrenOf(group), (ObjectLinks{result, &member})) << "the first source is a picture";
    EXPECT_EQ(ChildrenOf(layer), (ObjectLinks{&group, &picture, &clip}));
    ExpectBounds(*result, {3, 3, 4, 4});

    operation.AddObject(&picture);
    EXPECT_FALSE(operation.ReplaceSources(MakeRectangle(0, 0, 1, 1)));
}

TEST_F(Turned, EmptyGroupsGo)
{
    // One empty group inside another: both go, but the layer still holds the fixture's group, so
    // nothing is returned.
    Add<CVX_VornObjectGroup>(Add<CVX_VornObjectGroup>(layer));
    EXPECT_FALSE(RemoveEmptyGroups(layer));
    EXPECT_EQ(layer.Children().size(), 1u);
    group.RemoveAllChildren();
    // Now the layer itself has become empty. It is taken out of the root and handed to the caller.
    EXPECT_EQ(RemoveEmptyGroups(layer).get(), &layer);
    EXPECT_TRUE(root.Children().empty());
}

TEST_F(Turned, OneOutlineGoesAroundEverything)
{
    Add(layer, std::make_unique<CVX_VornObjectImage>());
    CVX_VornObjectUtilsOffset operation;
    operation.AddObject(&layer);
    CVX_OffsetRequest request;
    // The squares cover 4 + 4 - 1 = 7 and their union has a perimeter of 12. Six outer corners
    // less two inner ones add 4 d², so 0.5 gives 7 + 6 + 1 = 14. The smaller distance comes
    // second, which would fail if the outline were built on the previous result.
    for (const double distance : {0.5, 0.25}) {
        request.Distance = distance * K;
        const ShapePtr outline = operation.CreateOffset(request);
        EXPECT_EQ(outline->Path().Subpaths().size(), 1u);
        EXPECT_NEAR(AreaOf(outline->Path()), 7 + 12 * distance + 4 * distance * distance, 0.01);
    }
    // Sources add up. The distance is still 0.25 from the last round, too little to reach the far
    // square, which gets a contour of its own.
    operation.AddObject(&Add(layer, MakeRectangle(20, 20, 1, 1)));
    EXPECT_EQ(operation.CreateOffset(request)->Path().Subpaths().size(), 2u);
}

TEST_F(Turned, OutlinesTakeThePlacesOfTheirObjects)
{
    auto& text = Add<CVX_VornObjectGroupText>(group);
    Type(text, L"Hi");
    text.Translate(0, 1, StoreMatrix);
    text.name = L"Hi";
    text.GetChild(0)->SetFillColor(CVX_VornColor::FromColorRef(0x0000FF));
    first.SetShadowSize(0.5);
    first.SetShadowType(ShadowType::Straight, false);
    first.SetStyle(ObjectStyle::Shadow, true);
    first.SetPivot(3, 3);

    CVX_VornObjectUtilsOffset operation;
    operation.AddObject(&group);
    CVX_OffsetRequest request;
    request.Distance = 0.25 * K;
    operation.BuildPreviews(request);
    request.Distance = 0.5 * K;
    // The second set of previews takes the place of the first: two squares and two letters make
    // four, not eight.
    operation.BuildPreviews(request);
    std::vector<Bounds> previews;
    for (const CVX_VornObject* preview : operation.GetPreviews())
        previews.push_back(InUnits(preview->GetBounds()));
    ASSERT_EQ(previews.size(), 4u);
    operation.CommitPreviews();

    ASSERT_EQ(group.Children().size(), 3u);
    EXPECT_EQ(group.GetChild(0), &first);
    ExpectBounds(first, previews[0], "with a shadow");
    EXPECT_NEAR(first.GetWidth(), 4, 0.001); // the shadow and the distance, on both sides
    ExpectBounds(second, previews[1]);
    // The text has become a plain group in the same third place, with its name and the fill of its
    // first letter carried over.
    const CVX_VornObject& letters = *group.GetChild(2);
    EXPECT_EQ(letters.GetType(), CVX_VornObjectType::Group);
    EXPECT_EQ(letters.name, L"Hi");
    ExpectBounds(*letters.GetChild(0), previews[2]);
    ExpectBounds(*letters.GetChild(1), previews[3]);
    CVX_VornColor color;
    letters.GetChild(0)->GetFillColor(color);
    EXPECT_EQ(color.ToColorRef(), 0x0000FFu);
}

TEST_F(Turned, LettersAreFreeOfTheirPathOnceTheyHaveOutlinesOfTheirOwn)
{
    // Whether the text or the whole path group is chosen, the path group gives way to a plain
    // group of two letters. Both rounds use one layer, so the newest object is its last child.
    for (const bool is_text_chosen : {false, true}) {
        auto& on_path = Add<CVX_VornObjectGroupPath>(layer);
        Add(on_path, MakeCircle(3, 3, 2));
        auto& text = Add<CVX_VornObjectGroupTextPath>(on_path);
        Type(text, L"Hi");
        CVX_VornObjectUtilsOffset operation;
        operation.AddObject(is_text_chosen ? static_cast<CVX_VornObject*>(&text) : &on_path);
        CVX_OffsetRequest request;
        request.Distance = 0.1 * K;
        operation.BuildPreviews(request);
        const ObjectLinks successors = operation.CommitPreviews();
        const CVX_VornObject& letters = *layer.Children().back();
        EXPECT_EQ(successors, ObjectLinks{layer.Children().back().get()});
        EXPECT_EQ(letters.GetType(), CVX_VornObjectType::Group);
        EXPECT_EQ(letters.Children().size(), 2u);
    }
}

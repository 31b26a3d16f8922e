/*
 * Checks the bond between a text and the shape it runs along. When both are children of a path
 * group, the shape gets a guide that points to the text and the text points back to the guide;
 * changes to the shape then lead to a new layout. The bond has to survive cloning, undo and moves
 * of the group, and to end when either is detached. The remaining tests ask the guide for places,
 * directions and distances along closed and open contours.
 */
#include "document/design.h"
#include "document/objects/group_path.h"

namespace {

// A text as its path sees it
class FakeText final : public CVX_VornObjectGroup {
public:
    // The Text type is what lets the path group take this for its text. The count shows when a
    // layout was asked for, without any real letters.
    FakeText() : CVX_VornObjectGroup(CVX_VornObjectType::Text) {}
    ObjectPtr NewSameKind() const override { return std::make_unique<FakeText>(); }
    void RelayoutOnPath() override { ++layouts; }

    int layouts = 0;
};

struct TextOnPath : testing::Test {
    // Runs after the members below are made, so text and circle are already joined when the start
    // is set.
    TextOnPath() { group->SetStartLength(10); }

    std::unique_ptr<CVX_VornObjectGroupPath> group = std::make_unique<CVX_VornObjectGroupPath>();
    FakeText& text = Add<FakeText>(*group);
    CVX_VornObjectShape& circle = Add(*group, MakeCircle(2, 2, 1));
};

} // namespace

TEST_F(TextOnPath, JoinsTextAndShape)
{
    ASSERT_TRUE(circle.GetGuidePath());
    EXPECT_EQ(circle.GetGuidePath()->GetText(), &text);
    EXPECT_EQ(text.GetTextGuide(), circle.GetGuidePath());
    EXPECT_EQ(text.layouts, 1);
    EXPECT_FALSE(circle.CanBeCut() || circle.HasStroke() || circle.HasFill() || circle.IsPrintable());

    const ObjectPtr copy = group->Clone();
    // The guide of the copy has to point to the copied text. A pointer to the original would
    // dangle once that is gone.
    const CVX_VornObjectPath* guide = copy->GetChild(1)->GetGuidePath();
    ASSERT_TRUE(guide);
    EXPECT_EQ(guide->GetText(), copy->GetChild(0));
    EXPECT_EQ(guide->start_offset, 10);

    group->RemoveChild(&text);
    EXPECT_TRUE(circle.CanBeCut()) << "it is a shape again";
}

TEST_F(TextOnPath, FollowsTheShapeButNotTheGroup)
{
    const int before = text.layouts;
    group->Translate(5, 0, StoreMatrix);
    EXPECT_EQ(text.layouts, before);
    // The circle spans 1 to 3, so moving it by 1 puts its left edge at 2. The group's own shift of
    // 5 is not included, because the text is moved by it too.
    circle.Translate(1, 0, StoreMatrix);
    EXPECT_EQ(text.layouts, before + 1);
    EXPECT_NEAR(circle.GetGuidePath()->GetLeft(), 2, 1e-9); // in the coordinates that the text shares

    group->Scale(2, 2, StoreMatrix);
    const double length = circle.GetGuidePath()->GetLength();
    const int layouts = text.layouts;
    // Works the group's scaling into its children: the start goes from 10 to 20 and the contour
    // doubles.
    group->ApplyIdentity(0);
    EXPECT_EQ(text.layouts, layouts) << "letters may be stretched, which a layout would undo";
    EXPECT_NEAR(group->GetStartLength(), 20, 1e-9);
    EXPECT_NEAR(circle.GetGuidePath()->GetLength(), 2 * length, 1e-3);
}

TEST_F(TextOnPath, FollowsWhateverChangesTheShape)
{
    Point start, direction, reversed;
    circle.SaveMatrix();
    circle.Translate(1, 0, StoreMatrix);
    // The guide has to follow the restored matrix as well, back to the left edge at 2 - 1 = 1.
    circle.RestoreMatrix(); // the drag was given up
    EXPECT_NEAR(circle.GetGuidePath()->GetLeft(), 1, 1e-9);
    circle.GetGuidePath()->GetPointAtDistance(0, start, direction);
    // Reversing leaves the outline looking the same, but the text would run the other way, so the
    // guide must turn its direction.
    circle.ReversePaths();
    circle.GetGuidePath()->GetPointAtDistance(0, start, reversed);
    EXPECT_LT(Distance(reversed, -direction), 1e-9);

    const auto perforated = MakeCircle(1, 1, 1);
    const double spacing = 0.1;
    perforated->Translate(5, 0, StoreMatrix);
    perforated->SetPierceSettings(&spacing, true);
    ASSERT_TRUE(perforated->MakeGuidePath(false));
    EXPECT_NEAR(perforated->GetGuidePath()->GetLeft(), 5, 1e-9) << "along the outline, not the marks on it";
}

// As the tool does it: the guide is made first, to know where the text starts.
TEST_F(TextOnPath, BeginsOnAShapeInAMovedGroup)
{
    CVX_VornObjectGroup moved;
    auto& shape = Add(moved, MakeCircle(1, 1, 1));
    moved.Translate(3, 0, StoreMatrix);
    ASSERT_TRUE(shape.MakeGuidePath(false));
    shape.GetGuidePath()->start_offset = 30;
    auto letters = std::make_unique<FakeText>();
    // The guide keeps a plain pointer to the text, which stays valid when the ownership moves to
    // the joined group. The group's shift of 3 must survive the change of parent, and the guide's
    // start becomes that of the new group.
    shape.GetGuidePath()->SetText(letters.get());
    CVX_VornObjectGroupPath joined;
    auto& added = Add(joined, std::move(letters));
    joined.AddChild(shape.DetachFromParent());
    ASSERT_EQ(added.GetTextGuide(), shape.GetGuidePath());
    EXPECT_NEAR(added.GetTextGuide()->GetLeft(), 3, 1e-9);
    EXPECT_EQ(joined.GetStartLength(), 30);
}

TEST_F(TextOnPath, EndsWhenOneOfThemLeavesForGood)
{
    // Taking a child out for undo keeps the bond, so putting it back is enough. Detaching ends it
    // on both sides.
    ObjectPtr taken = group->TakeChild(&circle); // by the undo history
    EXPECT_TRUE(circle.GetGuidePath());
    group->AddChild(std::move(taken));
    const ObjectPtr detached = group->DetachChild(&text);
    EXPECT_FALSE(text.GetTextGuide());
    EXPECT_TRUE(circle.CanBeCut() && circle.HasFill());
}

TEST_F(TextOnPath, PlacesAlongTheContour)
{
    const CVX_VornObjectPath& guide = *circle.GetGuidePath();
    const double length = guide.GetLength();
    EXPECT_NEAR(length, 2 * 3.14159 * K, 0.5);
    Point start, end, direction;
    guide.GetPointAtDistance(0, start, direction);
    guide.GetPointAtDistance(length, end, direction);
    EXPECT_LT(Distance(start, end), 0.1);
    // A closed contour goes round: one and a quarter lengths is a quarter, and the chord of a
    // quarter circle is the radius times √2.
    guide.GetPointAtDistance(length / 4 + length, end, direction);
    EXPECT_NEAR(Distance(start, end), K * std::sqrt(2.0), 0.5);
    EXPECT_NEAR(Length(direction), 1, 1e-9);

    double distance = 0;
    // This function takes coordinates divided by K, while the distance comes back in path units. A
    // point slightly beside the contour is found; the center of the circle is too far from it.
    ASSERT_TRUE(guide.FindDistanceAtPoint((end.x + 3 / std::sqrt(2)) / K, end.y / K, distance));
    EXPECT_NEAR(distance, length / 4, 3);
    EXPECT_FALSE(guide.FindDistanceAtPoint(2, 2, distance));

    CVX_VornObjectShape line;
    line.Path().MoveTo({0, 0});
    line.Path().LineTo({100, 0});
    line.Path().EndSubpath();
    ASSERT_TRUE(line.MakeGuidePath(true));
    // An open contour goes on straight beyond its ends, so 130 on a line of 100 is a real place.
    line.GetGuidePath()->GetPointAtDistance(130, end, direction);
    EXPECT_EQ(end, (Point{130, 0}));
    line.GetGuidePath()->GetPointAtDistance(-10, end, direction);
    EXPECT_EQ(end, (Point{-10, 0}));
}

TEST(GuidePath, ACornerHasOneDirectionHoweverItsDistanceIsRounded)
{
    CVX_VornObjectShape square;
    for (const Point corner : {Point{0, 0}, {100, 0}, {100, 100}, {0, 100}})
        square.Path().LineTo(corner);
    square.Path().EndSubpath(Ending::Close);
    ASSERT_TRUE(square.MakeGuidePath(true));
    // At a corner the direction of the outgoing side holds, even just before it: 99.995 already
    // gives {0, 1}. The start has to behave alike, so -0.005, 0 and 400 all give the first side's
    // {1, 0}.
    const std::pair<double, Point> corners[] = {{0, {1, 0}}, {100, {0, 1}}, {300, {0, -1}}, {400, {1, 0}}};
    for (const auto& [distance, expected] : corners) {
        for (const double rounding : {-0.005, 0.0, 0.005}) {
            Point place, direction;
            square.GetGuidePath()->GetPointAtDistance(distance + rounding, place, direction);
            EXPECT_LT(Distance(direction, expected), 1e-6) << distance << " + " << rounding;
        }
    }
}

/*
 * Builds a small tree of shapes inside nested groups, moves and turns objects on different levels,
 * and checks where the points and bounds end up on the page. A point has an origin and a position,
 * and the world matrix, made of the object's matrix and those above it, must map one to the other.
 * Transforms given StoreMatrix go into the matrix, ApplyIdentity and CommitTopLevel hand matrices
 * down, and BakePoints puts them into the points. Many checks compare with bounds taken before the
 * first step, so the order of the steps matters.
 */
#include "document/design.h"
#include "document/objects/object_tree.h"
#include "document/style/gradient.h"

#include <functional>

namespace {

// Whether every point below is where the matrices put it.
void ExpectShownWhereMatricesSay(const CVX_VornObject& object, const char* what)
{
    // Origins are in the object's own space and positions on the page, so this one matrix must
    // account for the object and its ancestors.
    const CVX_Matrix3x3 world = object.GetWorldMatrix();
    for (const auto& subpath : object.Path().Subpaths()) {
        for (const CVX_VornPathPoint* point : subpath->Points())
            EXPECT_LT(Distance(world.Map(point->Origin()), point->Position()), 1e-6) << what;
    }
    // Filled child by child while the recursion goes down, so at the end it holds the leaves below
    // this object and its bounds can be compared with theirs.
    ObjectLinks leaves;
    for (const ObjectPtr& child : object.Children()) {
        ExpectShownWhereMatricesSay(*child, what);
        child->CollectLeaves(leaves, 0);
    }
    Bounds all;
    // Gives false if there is nothing to measure, as for a shape without children, and then the
    // bounds are not compared.
    if (GetObjectsBounds(leaves, all))
        ExpectBounds(object, all, what);
}

// A layer with a turned group that holds a shape and a moved group with another
struct Nested : testing::Test {
    // The members below are initialized in the order they are declared, parents before children,
    // so the tree is complete when the matrices are set here. The layer keeps an identity matrix.
    Nested()
    {
        outer.SetPivot(2, 2);
        outer.RotateAboutPivot(90, 90, StoreMatrix);
        inner.Translate(1, 0, StoreMatrix);
    }

    CVX_VornObjectRoot root;
    CVX_VornObjectGroupFolder& layer = Add<CVX_VornObjectGroupFolder>(root);
    CVX_VornObjectGroup& outer = Add<CVX_VornObjectGroup>(layer);
    CVX_VornObjectGroup& inner = Add<CVX_VornObjectGroup>(outer);
    CVX_VornObjectShape& shape = Add(inner, MakeRectangle(3, 2, 2, 1));
    CVX_VornObjectShape& other = Add(outer, MakeRectangle(0, 0, 1, 1));
};

} // namespace

TEST_F(Nested, PointsAreAlwaysWhereTheMatricesSay)
{
    // The steps build on each other and cannot be reordered freely. Once the shape is brought up
    // to the root, for example, the later steps on outer and layer no longer reach it.
    const struct {
        const char* name;
        std::function<void()> step;
    } steps[] = {
        {"as made", [] {}},
        {"move the shape", [&] { shape.Translate(1, 2, StoreMatrix); }},
        {"scale the inner group", [&] { inner.Scale(2, 0.5, StoreMatrix); }},
        {"move the layer", [&] { layer.Translate(-3, 1, StoreMatrix); }},
        {"insert", [&] { Add(inner, MakeCircle(1, 1, 1)); }},
        {"set a matrix",
         [&] {
             // A shear with a move: it sends (x, y) to (x + 5, x + y + 5). Right angles are lost,
             // so bounds can't be had by turning or scaling a box.
             outer.SetMatrix({1, 1, 0, 0, 1, 0, 5, 5, 1}, StoreMatrix);
         }},
        {"bring the shape up", [&] { root.AddChild(inner.DetachChild(&shape)); }},
        {"push the matrices down", [&] { outer.PushMatrixToChildren(); }},
        {"turn in place", [&] { outer.RotateAboutCenter(33); }},
        {"hand the matrices down", [&] { layer.ApplyIdentity(0); }},
        {"flip", [&] { other.FlipVertical(true, 7); }},
        {"bake", [&] { layer.ApplyIdentity(BakePoints); }},
        {"move after baking", [&] { outer.Translate(1, 1, StoreMatrix); }},
    };
    for (const auto& [name, step] : steps) {
        step();
        ExpectShownWhereMatricesSay(root, name);
    }
}

TEST_F(Nested, NothingMovesOnThePageWhenMatricesGoDown)
{
    // Taken once, so a small drift in several steps would add up and show.
    const Bounds before = InUnits(shape.GetBounds());
    const struct {
        const char* name;
        std::function<void()> step;
    } steps[] = {
        {"push", [&] { outer.PushMatrixToChildren(); }},
        {"commit", [&] { shape.CommitTopLevel(0); }},
        {"turn, and bake the inner group alone",
         [&] {
             // Two half turns of each group cancel out, but only if each turn takes its center
             // from current bounds; an old center would leave the shape displaced. Then inner is
             // baked while the groups above it keep their matrices.
             inner.RotateAboutCenter(180);
             outer.RotateAboutCenter(180);
             outer.RotateAboutCenter(180);
             inner.RotateAboutCenter(180);
             inner.ApplyIdentity(BakePoints);
         }},
        {"bake", [&] { shape.CommitTopLevel(BakePoints); }},
        {"refresh", [&] { root.RefreshGeometry(0); }},
        {"ungroup",
         [&] {
             // The children come out as owned pointers, so they can be given to the layer while
             // outer no longer lists them.
             for (ObjectPtr& child : outer.DetachAllChildren())
                 layer.AddChild(std::move(child));
         }},
    };
    for (const auto& [name, step] : steps) {
        step();
        ExpectBounds(shape, before, name);
    }
}

TEST_F(Nested, BoundsFollowWhatIsBelow)
{
    // Without the other shape, outer's bounds are those of the one shape, so they must shift
    // exactly as it does.
    outer.RemoveChild(&other);
    const Bounds before = InUnits(outer.GetBounds());
    // Takes outer's turn down to what it holds, so the move that follows goes to the right on the
    // page.
    outer.PushMatrixToChildren();
    shape.Translate(1, 0, StoreMatrix);
    ExpectBounds(outer, {before.left + 1, before.top, before.right + 1, before.bottom});
}

TEST_F(Nested, AfterCommittingMovesGoAlongThePage)
{
    const Bounds before = InUnits(shape.GetBounds());
    // Afterwards no ancestor turns the shape's moves any more, so one unit along x is one unit to
    // the right on the page.
    shape.CommitTopLevel(0);
    shape.Translate(1, 0, StoreMatrix);
    ExpectBounds(shape, {before.left + 1, before.top, before.right + 1, before.bottom});
}

TEST_F(Nested, CopiesOfGroupsCanBeCommittedToo)
{
    const ObjectPtr copy = outer.Clone();
    // inner was added to outer first and the shape is inner's first child, so this is the shape's
    // counterpart.
    const CVX_VornObject& copied_shape = *copy->GetChild(0)->GetChild(0);
    // The copy has no parent. It still lies where the original does because the layer, which was
    // not copied, has an identity matrix.
    ExpectBounds(copied_shape, InUnits(shape.GetBounds()));
    // The copied group gives its matrix to its children and ends up with an identity; the copied
    // shape must not move by that.
    copy->ApplyIdentity(0);
    EXPECT_EQ(copy->GetMatrix(), CVX_Matrix3x3());
    ExpectBounds(copied_shape, InUnits(shape.GetBounds()));
}

TEST_F(Nested, CopiesOfInnerObjectsHaveOnlyTheirOwnMatrix)
{
    const ObjectPtr copy = shape.Clone();
    // The rectangle as it was made: 3 + 2 = 5 and 2 + 1 = 3. The turn of outer and the move of
    // inner belong to the ancestors and are lost with them.
    ExpectBounds(*copy, {3, 2, 5, 3});
    copy->TransformGeometry(shape.GetAncestorMatrix(), StoreMatrix);
    ExpectBounds(*copy, InUnits(shape.GetBounds()));
}

TEST_F(Nested, ATransformThatIsNotStoredIsOnlyShown)
{
    const Bounds before = InUnits(shape.GetBounds());
    // Once on the shape itself and once on a group above it, since the shape must also drop what
    // an ancestor merely showed.
    for (CVX_VornObject* object : {static_cast<CVX_VornObject*>(&shape), static_cast<CVX_VornObject*>(&outer)}) {
        object->Translate(5, 5, 0);
        EXPECT_NE(InUnits(shape.GetBounds()).left, before.left);
        // Works the positions out again from the stored matrices, which never took in the move by
        // 5, so the shape returns.
        layer.ApplyIdentity(0);
        ExpectBounds(shape, before);
    }
}

TEST_F(Nested, RefreshingIsNoChange)
{
    ObjectChangeCounter = 0;
    root.RefreshGeometry(0);
    // outer's matrix does go down to its children here, but nothing moves on the page, so it must
    // not count as a change. The same holds for a move by zero.
    outer.ApplyIdentity(0);
    outer.Translate(0, 0, StoreMatrix);
    EXPECT_EQ(ObjectChangeCounter, 0u);
    // Shows that the counter does react, or the zero above would prove nothing.
    shape.Translate(1, 0, StoreMatrix);
    EXPECT_NE(ObjectChangeCounter, 0u);
}

TEST_F(Nested, TheStateBeforeADragComesBack)
{
    // Saving on a group must cover what lies below it: each time it is the shape's bounds and
    // stroke that are compared, whichever object was dragged.
    for (CVX_VornObject* object : {static_cast<CVX_VornObject*>(&shape), static_cast<CVX_VornObject*>(&outer),
                                   static_cast<CVX_VornObject*>(&layer)}) {
        const Bounds before = InUnits(shape.GetBounds());
        object->SaveMatrix();
        object->Translate(3, 4, StoreMatrix);
        object->Scale(2, 2, StoreMatrix);
        object->ScaleStrokeWidth(2);
        object->RestoreMatrix();
        ExpectBounds(shape, before);
        // Starts at 0 so that a call which fills in nothing fails the check. Without the restore,
        // the scaling above would leave 2 instead of 1.
        double width = 0;
        shape.GetStrokeWidth(width);
        EXPECT_EQ(width, 1);
    }
}

TEST_F(Nested, GradientsStayWithTheirObject)
{
    CVX_VornGradient gradient;
    shape.SetGradient(&gradient, &shape.GetBounds());
    // The axis runs through the middle, from the left edge of the bounds to the right one.
    const auto axis_in_shape = [&] {
        const CVX_VornGradient* held = nullptr;
        shape.GetGradient(held);
        const CVX_VornPathPoint* corner = shape.Path().Subpaths()[0]->FirstPoint();
        // Measured from the first point of the path, so a move that takes shape and gradient along
        // equally cancels out.
        return std::pair(held->displayed.start - corner->Position(), held->displayed.end - corner->Position());
    };
    const auto before = axis_in_shape();
    // These are moves, commits and a change of parent. A turn or a scaling would change the
    // offsets even of a gradient that follows correctly. The shape is baked before it leaves its
    // groups, so it loses no turn with them.
    const std::function<void()> steps[] = {[&] { shape.Translate(1, 1, StoreMatrix); },
                                           [&] { outer.Translate(2, 0, StoreMatrix); },
                                           [&] { layer.Translate(0, 1, 0); },
                                           [&] { shape.CommitTopLevel(0); },
                                           [&] { outer.Translate(1, 0, StoreMatrix); },
                                           [&] { shape.CommitTopLevel(BakePoints); },
                                           [&] { root.AddChild(inner.DetachChild(&shape)); }};
    int number = 0;
    for (const auto& step : steps) {
        step();
        const auto now = axis_in_shape();
        EXPECT_LT(Distance(now.first, before.first), 1e-6) << number;
        EXPECT_LT(Distance(now.second, before.second), 1e-6) << number;
        ++number;
    }
}

TEST(ObjectTransforms, SizesKeepWhatTheyAreAskedTo)
{
    // Each case starts from 2 by 2. With the ratio kept, asking for 4 by 1 follows the changed
    // width and gives 4 by 4, while 2 by 1 leaves the width as it is, so the height decides and
    // gives 1 by 1. A width of 0 keeps the old one, and a negative one mirrors.
    const struct {
        double width, height;
        bool keep;
        double new_width, new_height;
    } cases[] = {
        {4, 1, false, 4, 1}, {4, 1, true, 4, 4}, {2, 1, true, 1, 1}, {0, 3, false, 2, 3}, {-2, 2, false, 2, 2},
    };
    for (const auto& each : cases) {
        const auto shape = MakeRectangle(1, 1, 2, 2);
        shape->SetKeepAspectRatio(each.keep);
        shape->SetSize(each.width, each.height);
        EXPECT_DOUBLE_EQ(shape->GetWidth(), each.new_width);
        EXPECT_DOUBLE_EQ(shape->GetHeight(), each.new_height);
    }
    const auto mirrored = MakeRectangle(1, 1, 2, 2);
    mirrored->SetSize(-2, 2);
    // -2 asked of a width of 2 is a factor of -1. The sign lives in the matrix, while GetWidth
    // stays positive.
    EXPECT_EQ(mirrored->GetMatrix().m00, -1);
}

TEST(ObjectTransforms, TurningAndFlipping)
{
    const auto shape = MakeRectangle(10, 1, 4, 2);
    // Mirrors at x = 20, so the edges 10 and 14 go to 30 and 26.
    shape->FlipHorizontal(true, 20);
    ExpectBounds(*shape, {26, 1, 30, 3});
    // With false the 0 is not taken as the axis, which would put the shape at -3 to -1. It flips
    // about its own middle, so the bounds stay.
    shape->FlipVertical(false, 0);
    ExpectBounds(*shape, {26, 1, 30, 3});
    // The center is (28, 2). Turned, 4 by 2 becomes 2 by 4, from 27 to 29 and from 0 to 4.
    shape->RotateAboutCenter(90);
    ExpectBounds(*shape, {27, 0, 29, 4});

    const auto point = MakeRectangle(2, 1, 1, 1);
    point->SetPivot(1, 1);
    point->RotateAboutPivot(90, 90, StoreMatrix);
    const Point corner = point->Path().Subpaths()[0]->FirstPoint()->Position() / K;
    EXPECT_NEAR(corner.x, 1, 1e-9); // a unit to the right of the pivot went above it
    EXPECT_NEAR(corner.y, 0, 1e-9);
}

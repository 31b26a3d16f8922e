#include "document/design_page.h"

namespace {

struct ChosenNodes : DesignPage {
    CVX_VornObjectShape& square = Add(root, MakeRectangle(0, 0, 1, 1));
    CVX_VornObjectShape& line = Add(root, MakeLine());
    CVX_VornNodeSelection& nodes = selection.nodes;

    static std::unique_ptr<CVX_VornObjectShape> MakeLine()
    {
        auto shape = std::make_unique<CVX_VornObjectShape>();
        for (const double x : {5, 6, 7})
            shape->Path().LineTo({x * K, 0});
        shape->Path().EndSubpath();
        return shape;
    }
    static CVX_VornSubpath& ContourOf(CVX_VornObject& object) { return *object.Path().Subpaths().front(); }
    void Choose(CVX_VornObject& object, size_t point, AddNodeFlags flags = 0)
    {
        CVX_VornSubpath& contour = ContourOf(object);
        nodes.AddNode(object, *contour.Points()[point], contour, flags);
    }
};

} // namespace

TEST_F(ChosenNodes, GroupsFollowEditedShadows)
{
    auto& group = Add<CVX_VornObjectGroup>(root);
    CVX_VornObjectShape& shape = Add(group, MakeRectangle(0, 0, 1, 1));
    shape.SetStyle(ObjectStyle::Shadow, true);
    const double left = group.GetLeft();
    Select({&group});
    selection.SelectAllNodes();
    nodes.MoveBy(2, 0);
    EXPECT_NEAR(group.GetLeft(), left + 2, 1e-9);
}

TEST_F(ChosenNodes, AClosedContourStaysClosed)
{
    Choose(square, 0);
    Choose(square, 4); // the same place
    ASSERT_EQ(nodes.Nodes().size(), 1u);
    nodes.MoveBy(-1, -1);
    const CVX_VornSubpath& contour = ContourOf(square);
    EXPECT_EQ(contour.FirstPoint()->Position(), (Point{-K, -K}));
    EXPECT_EQ(contour.LastPoint()->Position(), (Point{-K, -K}));
    ExpectBounds(square, {-1, -1, 1, 1});
    Choose(square, 0, ToggleNode);
    EXPECT_TRUE(nodes.IsEmpty());
    EXPECT_FALSE(contour.LastPoint()->selected);
}

TEST_F(ChosenNodes, HandlesLeaveTheirNode)
{
    CVX_VornObjectShape& circle = Add(root, MakeCircle(0, 0, 1));
    const std::vector<CVX_VornPathPoint*>& points = ContourOf(circle).Points();
    Choose(circle, 1, NodesOnly);
    EXPECT_TRUE(nodes.IsEmpty());

    // The handle behind the first node; the one on its other side lies before the last.
    ContourOf(circle).SetNodeMode(*points[0], NodeMode::Symmetric);
    const Point node = points[0]->Position(), handle = points[1]->Position();
    Choose(circle, 1);
    nodes.MoveBy(0.5, 0);
    EXPECT_EQ(points[0]->Position(), node);
    EXPECT_EQ(points[1]->Position(), (handle + Point{0.5 * K, 0}));
    const Point opposite = points[points.size() - 2]->Position();
    EXPECT_NEAR(Distance(opposite, 2 * node - points[1]->Position()), 0, 1e-9);

    EXPECT_EQ(nodes.MakeSelectedCorners(), 1);
    nodes.MoveBy(0.5, 0);
    EXPECT_EQ(points[points.size() - 2]->Position(), opposite);

    nodes.DropPressedPoints();
    nodes.MoveBy(0, 1);
    EXPECT_EQ(points[0]->Position(), (node + Point{0, K}));
    EXPECT_EQ(points[points.size() - 2]->Position(), (opposite + Point{0, K})) << "handles follow their node";
}

TEST_F(ChosenNodes, Deleting)
{
    Choose(line, 0);
    Choose(line, 1);
    Choose(square, 1);
    ObjectLinks emptied;
    std::set<CVX_VornSubpath*> changed;
    EXPECT_EQ(nodes.DeleteSelected(emptied, changed), 3);
    EXPECT_EQ(emptied, ObjectLinks{&line});
    EXPECT_EQ(changed, std::set<CVX_VornSubpath*>{&ContourOf(square)});
    EXPECT_TRUE(nodes.IsEmpty());
    EXPECT_EQ(square.CountNodes(false), 3);

    Select({&square});
    selection.SelectAllNodes();
    EXPECT_EQ(nodes.Nodes().size(), 3u);
    EXPECT_EQ(nodes.ConvertSelectedNodes(NodeMode::Smooth), 3);
    nodes.DeleteSelected(emptied, changed);
    EXPECT_TRUE(square.IsEmpty());
}

TEST_F(ChosenNodes, InARectangle)
{
    CVX_VornObjectGroup& group = Add<CVX_VornObjectGroup>(root);
    group.AddChild(line.DetachFromParent());
    Select({&square, &group});
    selection.SelectNodesInRect(0.5, -1, 6, 1.5);
    EXPECT_EQ(nodes.Nodes().size(), 3u);
    nodes.Clear();
    ContourOf(line).Points()[2]->selected = true; // as undo leaves it
    selection.ReselectFlaggedNodes({&ContourOf(line)});
    EXPECT_EQ(nodes.Nodes().size(), 1u);
}

TEST_F(ChosenNodes, WhatIsDeletedByOthersIsForgotten)
{
    Choose(line, 1);
    Choose(square, 1);
    Choose(square, 2);
    const PathSegment segment = *ContourOf(line).Segments().begin();
    const CVX_PathHit hit = {segment, segment.start->Position(), {}, 0, {}};
    nodes.SetActiveSegment(&line, &hit);
    EXPECT_NE(nodes.GetActiveSegment(), nullptr);

    ContourOf(square).DeletePoint(*ContourOf(square).Points()[1]);
    root.RemoveChild(&line);
    EXPECT_EQ(nodes.GetActiveSegment(), nullptr);
    EXPECT_EQ(nodes.MoveBy(1, 0), 1);
    square.ClearPath();
    EXPECT_EQ(nodes.MoveBy(1, 0), 0);
    nodes.Clear();
}

#include "resources/strings/general.h"
#include "testing/disk.h"
#include "ui/canvas/on_the_mat.h"
#include "ui/workspace/edit_scope.h"

using DrawingTools = OnTheMat;
using Nodes = std::vector<Point>;

TEST_F(DrawingTools, EachShapeFillsItsDrag)
{
    const struct {
        Tool tool;
        Point from, to;
        UINT modifiers;
        Bounds bounds;
        int nodes;
    } cases[] = {
        {Tool::ShapeRect, {4, 4}, {1, 2}, 0, {1, 2, 4, 4}, 4},
        {Tool::ShapeRect, {4, 4}, {1, 2}, MOD_SHIFT, {1, 2, 4, 5}, 4},
        {Tool::ShapeCircle, {1, 1}, {3, 2}, 0, {1, 1, 3, 2}, 4},
        {Tool::ShapeTriangle, {1, 1}, {3, 2}, MOD_SHIFT, {1, 1, 3, 3}, 3},
        {Tool::ShapeRectRounded, {1, 1}, {4, 2}, 0, {1, 1, 4, 2}, 8},
        {Tool::ShapePolygon, {2, 2}, {3, 2}, 0, {1, 1, 3, 1 + std::sqrt(3)}, 6}, // placed by its box
        {Tool::ShapePolygon, {2, 2}, {2, 3}, 0, {1, 1, 1 + std::sqrt(3), 3}, 6},
        {Tool::ShapeStar, {2, 2}, {3, 2}, 0, {1, 1, 3, 3}, 8},
        {Tool::ShapeArrow, {2, 1}, {4, 4}, 0, {1, 1, 3, 4}, 7},
    };
    GetPreferences().shape_poly_corners = 6;
    GetPreferences().shape_star_pts = 4;
    GetDefaultStyle().fill_color = CVX_VornColor::FromColorRef(0x00C000);
    for (const auto& test : cases) {
        SCOPED_TRACE(&test - cases);
        Use(test.tool);
        ExpectUndoable([&] {
            DragAlong(test.from, test.to, test.modifiers);
            ExpectBounds(*Layers().at(0), test.bounds);
            ExpectNothingStale();
        });
        ASSERT_EQ(Layers().size(), 1u);
        EXPECT_EQ(Layers()[0]->CountNodes(true), test.nodes);
        CVX_VornColor fill;
        Layers()[0]->GetFillColor(fill);
        EXPECT_EQ(fill.ToColorRef() == 0x00C000, test.tool != Tool::ShapeArrow);
        EXPECT_EQ(UndoName(), L"Add shape");
        Command(command::Undo);
    }
}

TEST_F(DrawingTools, ADragThatIsTooShortAddsNothing)
{
    for (const Tool tool : {Tool::ShapeRect, Tool::ShapeCircle, Tool::ShapeTriangle, Tool::ShapeRectRounded,
                            Tool::ShapePolygon, Tool::ShapeStar, Tool::ShapeSpiral}) {
        Use(tool);
        ClickAt({2, 2});
        DragPixels({300, 300}, {303, 297});
        DragPixels({300, 300}, {301, 300});
    }
    GetPreferences().spiral_inner_radius = 2;
    DragAlong({3, 3}, {4, 3});
    EXPECT_EQ(Steps(), 0u);
}

TEST_F(DrawingTools, OptionsReachTheShapeThatWasJustDrawn)
{
    Use(Tool::ShapePolygon);
    HoldAlong({{3, 3}, {3, 4}});
    Press(VK_ESCAPE); // ends it as a release does
    LetGo();
    const Point first_corner = NodesOf(*Layers().at(0))[0];
    GetPreferences().shape_poly_corners = 1'000'000'000;
    canvas.GetCurrentTool().OnOptionsChanged();
    Press(VK_LEFT);
    EXPECT_EQ(Layers()[0]->CountNodes(true), 50);
    EXPECT_EQ(NodesOf(*Layers()[0])[0], first_corner);
    EXPECT_EQ(Steps(), 1u);
    ExpectNothingStale();
    const Design with_corners = DescribeProject();
    Command(command::Undo);
    Command(command::Redo);
    EXPECT_EQ(DescribeProject(), with_corners);

    Command(command::Undo);
    DragAlong({3, 3}, {3, 4});
    if (EditScope edit{window, text::Fill, Record::Appearance})
        edit.Selection().SetFillType(FillType::None);
    if (EditScope edit{window, text::MoveObject, Record::Transforms})
        edit.Selection().Resize(4, 4, false, false);
    const Point corner = {Layers()[0]->GetLeft(), Layers()[0]->GetTop()};
    GetPreferences().shape_poly_corners = 4;
    ExpectUndoable([&] { canvas.GetCurrentTool().OnOptionsChanged(); });
    EXPECT_EQ(Layers()[0]->CountNodes(true), 4);
    EXPECT_TRUE(AreNear({Layers()[0]->GetLeft(), Layers()[0]->GetTop()}, corner, 0.01));
    EXPECT_NEAR(Layers()[0]->GetWidth(), 4, 0.01);
    Command(command::Undo);
    GetPreferences().shape_poly_corners = 6;
    canvas.GetCurrentTool().OnOptionsChanged();
    EXPECT_EQ(Layers()[0]->CountNodes(true), 6) << "also after undo";

    Press(VK_DELETE);
    canvas.GetCurrentTool().OnOptionsChanged();
    EXPECT_TRUE(Layers().empty());
}

TEST_F(DrawingTools, CornersAreAsRoundAsTypedWhateverTheSizeBecame)
{
    Use(Tool::ShapeRectRounded);
    DragAlong({1, 1}, {3, 2});
    if (EditScope edit{window, text::MoveObject, Record::Transforms}) {
        edit.Selection().Resize(4, 6, false, false);
        edit.Selection().RotateAboutCenter(90);
    }
    GetPreferences().shape_rrect_radius = 0.5;
    canvas.GetCurrentTool().OnOptionsChanged();
    const CVX_VornObject& card = *Layers().at(0);
    const Bounds& box = card.GetBounds();
    EXPECT_TRUE(AreNear(Point{box.Width(), box.Height()} / K, {6, 4}, 0.01));
    for (const Point node : NodesOf(card)) {
        const Point to_edge = {std::min(node.x - box.left / K, box.right / K - node.x),
                               std::min(node.y - box.top / K, box.bottom / K - node.y)};
        EXPECT_NEAR(to_edge.x + to_edge.y, 0.5, 0.001) << "one of them is 0";
    }
}

TEST_F(DrawingTools, ASpiralIsAFewUnfilledCurvesHoweverItsTurnsNarrow)
{
    Use(Tool::ShapeSpiral);
    DragAlong({3, 3}, {4, 3});
    const Nodes nodes = NodesOf(*Layers().at(0));
    EXPECT_EQ(nodes.front(), (Point{3, 3}));
    EXPECT_TRUE(AreNear(nodes.back(), {4, 3}, 0.02));
    EXPECT_LT(nodes.size(), 30u);
    EXPECT_FALSE(Layers()[0]->HasFill());

    GetPreferences().spiral_divergence = 0.1;
    canvas.GetCurrentTool().OnOptionsChanged();
    EXPECT_LT(Layers()[0]->CountNodes(true), 1000);

    Command(command::FlipVertical);
    GetPreferences().spiral_inner_radius = 2;
    canvas.GetCurrentTool().OnOptionsChanged();
    EXPECT_GT(Layers()[0]->CountNodes(true), 0) << "an inner radius beyond the spiral leaves it as it is";
}

TEST_F(DrawingTools, PencilAndBrushFollowTheHand)
{
    Use(Tool::DrawFreehand);
    ExpectUndoable([&] {
        HoldAlong({{1, 1}, {2, 1.5}, {3, 1.5}, {4, 1}});
        ExpectNothingStale();
        LetGo();
    });
    EXPECT_EQ(NodesOf(*Layers().at(0)).back(), (Point{4, 1}));
    EXPECT_FALSE(Layers()[0]->HasFill());
    ClickAt({5, 5});
    EXPECT_EQ(Layers().size(), 1u) << "nobody would see a line without length";

    canvas.DeselectAll();
    GetDefaultStyle().stroke_type = StrokeType::None;
    DragAlong({1, 6}, {4, 6});
    EXPECT_TRUE(Layers().back()->HasStroke()) << "or nobody would see it";
    Command(command::Undo);

    Use(Tool::DrawBrush);
    ClickAt({5, 5});
    ExpectBounds(*Layers().at(1), {4.875, 4.875, 5.125, 5.125});
    HoldAlong({{1, 3}, {3, 3}, {3, 5}, {1, 5}, {1, 3}});
    ExpectNothingStale();
    LetGo();
    EXPECT_EQ(Layers().at(2)->CountSubpaths(true), 2) << "an outline and its hole";
}

TEST_F(DrawingTools, ShapesAreCutAndLinesByHandStayForThePen)
{
    const auto draw = [&](Tool tool) {
        Use(tool);
        DragAlong({1, 1}, {4, 3});
        const CVX_VornObject& drawn = *Layers().back();
        return std::tuple(ValueOf(drawn, &CVX_VornObject::GetCutDrawType),
                          ValueOf(drawn, &CVX_VornObject::GetStrokeType),
                          ValueOf(drawn, &CVX_VornObject::GetStrokeColor).ToColorRef());
    };
    CVX_VornObject& name = AddRectangle(5, 5, 1, 1);
    name.SetStrokeColor(CVX_VornColor::FromColorRef(0xFF0000));
    name.SetStrokeType(StrokeType::Pen);
    name.SetCutDrawType(CutDrawType::Draw);
    const uint32_t color = ValueOf(name, &CVX_VornObject::GetStrokeColor).ToColorRef();
    for (const Tool shape : {Tool::ShapeRect, Tool::ShapeSpiral}) {
        Select({&name});
        EXPECT_EQ(draw(Tool::DrawFreehand), std::tuple(CutDrawType::Draw, StrokeType::Pen, color));
        EXPECT_EQ(draw(shape), std::tuple(CutDrawType::Cut, StrokeType::Color, color));
    }
    name.SetCutDrawType(CutDrawType::Cut);
    Select({&name});
    EXPECT_EQ(draw(Tool::ShapeRect), std::tuple(CutDrawType::Cut, StrokeType::Color, color)) << "with no pen's line";
    for (const int pages : {0, 1}) { // a new project, and an opened one
        CVX_VornObject& last = *Layers().back();
        last.SetStrokeType(StrokeType::Pen);
        last.SetCutDrawType(CutDrawType::Draw);
        Select({&last});
        auto next = std::make_unique<CVX_VornProject>();
        for (int i = 0; i < pages; ++i)
            next->AddPage(std::make_unique<CVX_VornPage>(*next));
        window.AddProject(std::move(next));
        EXPECT_EQ(draw(Tool::DrawFreehand), std::tuple(CutDrawType::Cut, StrokeType::Color, color)) << pages;
    }
}

TEST_F(DrawingTools, WhatIsBeingDrawnIsSeenOverABlackShape)
{
    AddRectangle(1, 1, 4, 4).SetFillColor(CVX_VornColor::FromColorRef(0));
    for (const Tool tool : {Tool::ShapeRect, Tool::DrawFreehand, Tool::Draw, Tool::Ruler}) {
        Use(tool);
        if (tool == Tool::Draw)
            ClickAt({2, 2});
        HoldAlong({{2, 2}, {2.5, 2}, {4, 2}});
        int seen = 0;
        for (int y = -2; y <= 2; ++y)
            seen += ColorAt(At({3, 2}, {0, y})) != 0;
        EXPECT_GT(seen, 0) << static_cast<int>(tool);
        Press(VK_ESCAPE);
        LetGo();
    }
}

// ---- The pen ----

struct Pen : OnTheMat {
    Pen() { Use(Tool::Draw); }

    void ClickAll(const Nodes& places)
    {
        for (const Point place : places)
            ClickAt(place);
    }
    CVX_VornObject& Drawn() const { return *Layers().back(); }
    CVX_VornSubpath& Contour() const { return *Drawn().Path().Subpaths().at(0); }
};

TEST_F(Pen, ClicksMakeStraightLines)
{
    const struct {
        UINT key, modifiers;
        Nodes nodes;
    } endings[] = {{VK_RETURN, 0, {{1, 1}, {3, 1}, {3, 2}}},
                   {VK_ESCAPE, 0, {{1, 1}, {3, 1}, {3, 2}}},
                   {VK_RETURN, MOD_SHIFT, {{1, 1}, {3, 1}, {3, 2}, {1, 1}}}};
    for (const auto& ending : endings) {
        ExpectUndoable([&] {
            ClickAll({{1, 1}, {3, 1}, {3, 2}});
            Hover({5, 5});
            Hover({2, 4});
            ExpectNothingStale();
            Press(ending.key, ending.modifiers);
        });
        EXPECT_EQ(NodesOf(Drawn()), ending.nodes);
        EXPECT_EQ(Contour().Points().size(), ending.nodes.size());
        window.DeleteSelectionAndRefresh();
    }
    const size_t steps = Steps();
    ClickAt({1, 1});
    Press(VK_ESCAPE);
    EXPECT_EQ(Steps(), steps);
    EXPECT_TRUE(Layers().empty()) << "one node is no path";
}

TEST_F(Pen, ADoubleClickIsOneNodeAndOneStep)
{
    ClickAt({1, 1});
    Advance(1000);
    DoubleClick(Mat(), Hover({3, 1}).x, Hover({3, 1}).y);
    EXPECT_EQ(Steps(), 2u);
    Press(VK_RETURN);
    EXPECT_EQ(NodesOf(Drawn()), (Nodes{{1, 1}, {3, 1}}));
}

TEST_F(Pen, DragsPullOutEvenHandlesAndTheFirstNodeCloses)
{
    ExpectUndoable([&] {
        DragAlong({1, 2}, {1, 1});
        DragAlong({3, 2}, {3, 3});
        const POINT beside_first = Hover({1 + 1 / K, 2});
        DragPixels(beside_first, {beside_first.x, beside_first.y - 48});
    });
    EXPECT_EQ(Project().tool_state.pen_path, nullptr);
    Nodes points;
    for (const CVX_VornPathPoint* point : Contour().Points())
        points.push_back(Point{std::round(point->x), std::round(point->y)} / K);
    EXPECT_EQ(points, (Nodes{{1, 2}, {1, 1}, {3, 1}, {3, 2}, {3, 3}, {1, 2.5}, {1, 2}}));
    EXPECT_TRUE(Contour().closed);
}

TEST_F(Pen, AnOpenLineIsSeenWhereShapesHaveNoStroke)
{
    GetDefaultStyle().stroke_type = StrokeType::None;
    ExpectUndoable([&] {
        ClickAll({{1, 1}, {3, 1}});
        EXPECT_TRUE(Drawn().HasStroke());
        ClickAll({{3, 2}, {1, 1}});
        EXPECT_FALSE(Drawn().HasStroke()) << "closed, it is seen by its fill";
    });
}

TEST_F(Pen, ClicksOnThePathAddAndRemoveNodes)
{
    ClickAll({{1, 1}, {3, 1}, {3, 3}, {5, 3}, {3, 1}, {4, 3}});
    Press(VK_DOWN, MOD_SHIFT);
    ClickAt({7, 3.25}, MOD_SHIFT);
    Press(VK_RETURN);
    const Nodes nodes = NodesOf(Drawn());
    ASSERT_EQ(nodes.size(), 5u);
    EXPECT_EQ(Nodes(nodes.begin(), nodes.end() - 1), (Nodes{{1, 1}, {3, 3}, {4, 3}, {5, 3.104}}));
    EXPECT_EQ(nodes.back().y, 3.104);

    ExpectUndoable([&] { ClickAt({2, 2}); });
    EXPECT_EQ(UndoName(), L"Add node");
    ExpectUndoable([&] { ClickAt({3, 3}); });
    EXPECT_EQ(UndoName(), L"Delete nodes");
    EXPECT_EQ(NodesOf(Drawn())[1], (Point{2, 2}));
    EXPECT_EQ(NodesOf(Drawn())[2], (Point{4, 3}));
}

TEST_F(Pen, GoesOnFromEitherEndOfAPathThatWasMoved)
{
    ClickAll({{1, 1}, {2, 2}});
    Use(Tool::Arrow);
    ExpectUndoable([&] {
        DragAlong({1.25, 1.25}, {2.25, 1.25});
        Use(Tool::Draw);
        ClickAll({{2, 1}, {4, 1}});
        Press(VK_RETURN);
    });
    EXPECT_EQ(NodesOf(Drawn()), (Nodes{{3, 2}, {2, 1}, {4, 1}}));
}

TEST_F(Pen, UndoTakesNodesBackAndThePenGoesOn)
{
    ClickAll({{1, 1}, {3, 1}, {3, 3}, {1, 1}});
    Use(Tool::Arrow);
    Press('Z', MOD_CONTROL);
    Press('Z', MOD_CONTROL);
    ClickAt({5, 2});
    Command(command::Undo);
    Command(command::Redo);
    ClickAt({5, 4});
    Press(VK_RETURN);
    EXPECT_EQ(NodesOf(Drawn()), (Nodes{{1, 1}, {3, 1}, {5, 2}, {5, 4}}));
}

TEST_F(Pen, RedoWithNothingToRedoLeavesNoLonePoint)
{
    ClickAt({1, 1});
    Command(command::Redo);
    Use(Tool::Arrow);
    EXPECT_TRUE(Layers().empty());

    for (const bool leaves_first : {false, true}) {
        Use(Tool::Draw);
        ClickAt({1, 1});
        Press(VK_RIGHT);
        Press(VK_RIGHT);
        if (leaves_first)
            Use(Tool::Arrow);
        Command(command::Undo);
        Use(Tool::Arrow);
        EXPECT_TRUE(Layers().empty()) << leaves_first;
    }
}

TEST_F(Pen, ALookElsewhereLeavesWhatCanBeRedone)
{
    const Nodes nodes = {{1, 1}, {3, 1}, {3, 3}};
    ClickAll(nodes);
    NewProject();
    Use(Tool::Draw);
    ClickAll(nodes);
    window.ActivateProject(0);
    Command(command::Undo);
    Command(command::Undo);
    window.ActivateProject(1);
    window.ActivateProject(0);
    for (size_t step = 0; step < nodes.size(); ++step)
        Command(command::Redo);
    ASSERT_EQ(Layers().size(), 1u);
    EXPECT_EQ(NodesOf(Drawn()), nodes);
}

TEST_F(Pen, ItsLineCanBeSelectedFromFarAway)
{
    ClickAll({{1, 1}, {4, 1}});
    Use(Tool::Arrow);
    Zoom(0.36);
    ClickAt({2, 3});
    EXPECT_EQ(canvas.CountSelected(), 0);
    ClickAt({2, 1 + 3 / K / 0.36});
    EXPECT_EQ(canvas.CountSelected(), 1);
    Use(Tool::TextPath);
    ClickAt({2, 1 + 3 / K / 0.36});
    EXPECT_NE(Drawn().GetType(), CVX_VornObjectType::Shape) << "a text runs along it";
}

TEST_F(Pen, CtrlLendsTheNodeTool)
{
    ExpectUndoable([&] {
        ClickAll({{1, 1}, {3, 1}, {3, 3}});
        DragAlong({3, 1}, {4, 1}, MOD_CONTROL);
        DragAlong({3, 3}, {4, 3}, MOD_CONTROL);
        ClickAt({1, 3});
        Press(VK_RETURN);
    });
    EXPECT_EQ(NodesOf(Drawn()), (Nodes{{1, 1}, {4, 1}, {4, 3}, {1, 3}}));
}

TEST_F(Pen, CommandsNeverSeeTheFloatingSegment)
{
    ClickAll({{1, 1}, {3, 1}});
    Hover({5, 5});
    Command(command::ZoomIn);
    EXPECT_NE(Project().tool_state.pen_path, nullptr);
    Command(command::Copy);
    Command(command::PasteInPlace);
    EXPECT_EQ(NodesOf(*Layers().at(1)), (Nodes{{1, 1}, {3, 1}}));
}

TEST_F(Pen, SavingDoesNotEndThePath)
{
    const TemporaryFolder folder;
    ClickAll({{1, 1}, {3, 1}});
    Hover({5, 5});
    NextFile(folder.Path(L"a.plenar"));
    Command(command::SaveProject);
    ClickAt({3, 3});
    EXPECT_EQ(Layers().size(), 1u);
    EXPECT_EQ(NodesOf(*Layers()[0]).back(), (Point{3, 3}));
    EXPECT_TRUE(CVX_FilePath(folder.Path(L"a.plenar")).Exists());

    Press(VK_RETURN);
    ClickAt({5, 5});
    Command(command::SaveProject);
    EXPECT_TRUE(History().HasUnsavedChanges());
    ClickAt({6, 5});
    EXPECT_EQ(NodesOf(*Layers().at(1)), (Nodes{{5, 5}, {6, 5}}));
}

// ---- The node tool ----

struct NodeTool : OnTheMat {
    NodeTool()
    {
        AddRectangle(0, 1, 2, 2);
        DragAlong({1, 2}, {2, 2}); // it has a matrix
        Use(Tool::ArrowNode);
    }
    Nodes Corners() const { return NodesOf(*Layers().at(0)); }
};

TEST_F(NodeTool, DragsNodesAndSegments)
{
    ExpectUndoable([&] { DragAlong({1, 1}, {0.5, 0.5}); });
    EXPECT_EQ(UndoName(), L"Move nodes");
    ExpectUndoable([&] { DragAlong({3, 2}, {4, 2}); });
    EXPECT_EQ(UndoName(), L"Move segment");
    EXPECT_EQ(Corners(), (Nodes{{0.5, 0.5}, {4, 1}, {4, 3}, {1, 3}, {0.5, 0.5}}));

    DragAlong({0.5, 2.5}, {5, 3.5}); // around the lower two
    ClickAt({4, 1}, MOD_SHIFT);
    ClickAt({1, 3}, MOD_SHIFT);
    EXPECT_EQ(Steps(), 4u);
    HoldAlong({{4, 3}, {5, 3}});
    Press(VK_ESCAPE); // keeps them there
    LetGo();
    Press(VK_DOWN, MOD_SHIFT);
    EXPECT_EQ(Corners(), (Nodes{{0.5, 0.5}, {5, 1.1}, {5, 3.1}, {1, 3}, {0.5, 0.5}}));
    ExpectNothingStale();
}

TEST_F(NodeTool, TheMenuIsAboutTheNodeUnderTheMouse)
{
    ClickAt({1, 1});
    WhenIdle([] { Press(VK_ESCAPE); });
    Click(Mat(), At({3, 1}).x, At({3, 1}).y, MK_RBUTTON);
    const auto& chosen = Selection().nodes.Nodes();
    ASSERT_EQ(chosen.size(), 1u);
    EXPECT_TRUE(AreNear(chosen.begin()->node->Position(), Point{3, 1} * K, 0.01));
}

TEST_F(NodeTool, HandlesAreShownForAsManyNodesAsCanBeToldApart)
{
    const auto count_handles = [&] {
        RunMessages();
        int count = 0;
        for (const ObjectPtr& shape : Layers()) {
            for (const auto& contour : shape->Path().Subpaths())
                count += std::ranges::count_if(contour->Points(), [](auto* point) { return point->handleShown; });
        }
        return count;
    };
    for (int i = 0; i < 400; i++)
        window.AddObject(MakeCircle(1 + i % 40 * 0.2, 4 + i / 40 * 0.2, 0.1));
    Command(command::SelectAll);
    EXPECT_EQ(count_handles(), 0);
    DragAlong({0.85, 5}, {2.1, 3.5});
    EXPECT_GT(count_handles(), 100);
}

TEST_F(NodeTool, ReachesAsManyPixelsAtEveryZoom)
{
    using enum CVX_VornCursorKind;
    Layers()[0]->SetFillType(FillType::None);
    for (const double zoom : {0.15, 0.36, 1.0, 4.0, 20.0}) {
        window.SetZoom(zoom, 3, 1);
        const double pixel = 1 / K / zoom;
        Layers()[0]->SetStrokeWidth(1 / zoom);
        this->Select({});
        Use(Tool::Arrow);
        for (const int beside : {-2, 2}) {
            Hover({3 + beside * pixel, 1 + 10 * pixel});
            EXPECT_EQ(canvas.GetCursorKind(), Move) << zoom;
        }
        Hover({3 - 10 * pixel, 1 + 10 * pixel});
        EXPECT_EQ(canvas.GetCursorKind(), CVX_VornCursorKind::Select) << zoom;
        Layers()[0]->SetStrokeWidth(20 / zoom);
        Hover({3 - 9 * pixel, 1 + 10 * pixel});
        EXPECT_EQ(canvas.GetCursorKind() == Move, zoom > 1) << "on a broad line, " << zoom;
        for (const auto& [tool, on_node, on_segment, off] :
             {std::tuple{Tool::ArrowNode, OverNode, OverSegment, Nodes}, {Tool::Draw, PenRemove, PenAdd, PenStart}}) {
            Use(tool);
            Hover({3 + 3 * pixel, 1});
            EXPECT_EQ(canvas.GetCursorKind(), on_node) << zoom;
            Hover({3 + 3 * pixel, 1 + 8 * pixel});
            EXPECT_EQ(canvas.GetCursorKind(), on_segment) << zoom;
            Hover({3 + 8 * pixel, 1});
            EXPECT_EQ(canvas.GetCursorKind(), off) << zoom;
        }
    }
    Use(Tool::ArrowNode);
    Tap(Mat(), At({3, 1}).x + 10, At({3, 1}).y);
    EXPECT_EQ(Selection().nodes.Nodes().size(), 1u) << "a finger aims less well";
}

TEST_F(NodeTool, DeletesNodesAndWhatIsLeftWithoutAny)
{
    Press(VK_DELETE);
    Press(VK_LEFT);
    EXPECT_EQ(Steps(), 2u) << "none is chosen";
    ClickAt({3, 1});
    ExpectUndoable([&] { Press(VK_DELETE); });
    EXPECT_EQ(Corners(), (Nodes{{1, 1}, {3, 3}, {1, 3}, {1, 1}}));

    Command(command::SelectAll);
    Command(command::Undo); // replaces the objects whose nodes were chosen
    Press(VK_LEFT);
    Command(command::SelectAll);
    ExpectUndoable([&] { Press(VK_BACK); });
    EXPECT_TRUE(Layers().empty());
}

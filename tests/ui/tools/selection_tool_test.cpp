#include "ui/canvas/on_the_mat.h"

struct SelectionTool : OnTheMat {
    CVX_VornObject& box = AddRectangle(2, 2, 2, 1);
};

TEST_F(SelectionTool, SelectsByClickAndRubberBand)
{
    CVX_VornObject& other = AddRectangle(5, 2, 1, 1);
    ClickAt({3, 2.5});
    EXPECT_EQ(Selection().Objects(), ObjectLinks{&box});
    ClickAt({5.5, 2.5}, MOD_SHIFT);
    EXPECT_EQ(Selection().Objects(), (ObjectLinks{&box, &other}));
    for (const UINT modifiers : {0u, +MOD_SHIFT}) {
        ClickAt({3, 2.5}, modifiers);
        EXPECT_EQ(Selection().Objects(), (ObjectLinks{&box, &other})) << "they may be dragged next";
    }
    ClickAt({1, 5}, MOD_SHIFT);
    EXPECT_TRUE(Selection().IsEmpty());

    DragAlong({1, 1}, {6, 4}); // the right edge of the other one lies on the band's
    EXPECT_EQ(Selection().Objects(), ObjectLinks{&box});
    DragAlong({7, 5}, {5.5, 2.5}, MOD_SHIFT);
    EXPECT_EQ(Selection().Objects(), ObjectLinks{&other});

    box.SetFillType(FillType::None);
    ClickAt({3, 2.5});
    EXPECT_TRUE(Selection().IsEmpty()) << "without a fill only the outline counts";
    Press(VK_TAB, MOD_SHIFT);
    EXPECT_EQ(Selection().Objects(), ObjectLinks{&other});
    box.SetLineFillSettings(&CurrentLineFillSettings, true);
    ClickAt({3, 2.5});
    EXPECT_EQ(Selection().Objects(), ObjectLinks{&box}) << "and the lines that are seen in it";
    EXPECT_EQ(Steps(), 2u);
}

TEST_F(SelectionTool, AHandThatSlipsInAClickMovesNothing)
{
    CVX_VornObject& front = AddRectangle(2.5, 2.25, 1, 0.5);
    for (const CVX_VornToolType tool : {CVX_VornToolType::Arrow, CVX_VornToolType::ArrowNode}) {
        window.SetTool(tool);
        const size_t steps = Steps();
        Select({});
        DragPixels(At({2, 2.5}), At({2, 2.5}, {1, 2}));
        EXPECT_EQ(Selection().Objects(), ObjectLinks{&box});
        Select({});
        DragPixels(At({3, 2.5}), At({3, 2.5}, {1, 2}));
        EXPECT_EQ(Selection().Objects(), ObjectLinks{&front}) << "and chooses nothing else";
        EXPECT_EQ(Steps(), steps);
    }
}

TEST_F(SelectionTool, TheMenuIsAboutTheObjectUnderTheMouse)
{
    CVX_VornObject& other = AddRectangle(5, 2, 1, 1);
    const auto open_menu = [&](Point at) {
        WhenIdle([] { Press(VK_ESCAPE); });
        Click(Mat(), At(at).x, At(at).y, MK_RBUTTON);
    };
    open_menu({3, 2.5});
    EXPECT_EQ(Selection().Objects(), ObjectLinks{&box});
    Select({&box, &other});
    open_menu({3, 2.5});
    open_menu({8, 8});
    EXPECT_EQ(Selection().Objects(), (ObjectLinks{&box, &other}));
    AddRectangle(2.5, 2.2, 0.5, 0.5);
    Select({&box});
    open_menu({2.75, 2.5});
    EXPECT_EQ(Selection().Objects(), ObjectLinks{&box}) << "also below another one";
}

TEST_F(SelectionTool, EachHandleHasItsRole)
{
    const struct {
        GripMode style;
        Point on;     // the frame
        POINT beside; // in pixels
        Point way;
        UINT modifiers;
        Bounds result;
        const wchar_t* step;
    } cases[] = {
        {GripMode::Basic, {3, 2.5}, {}, {1, 0.5}, 0, {3, 2.5, 5, 3.5}, L"Move object"},
        {GripMode::Basic, {3, 2.5}, {}, {1.5, 0.625}, MOD_SHIFT, {3.625, 2, 5.625, 3}, L"Move object"}, // 22.6 degrees
        {GripMode::Basic, {2, 2}, {-16, -16}, {1, 1}, 0, {3, 3, 5, 4}, L"Move object"},
        {GripMode::Basic, {3, 2}, {0, -16}, {1, 1}, 0, {2, 3, 4, 4}, L"Move object"},
        {GripMode::Basic, {2, 2.5}, {-16, 0}, {1, 1}, 0, {3, 2, 5, 3}, L"Move object"},
        {GripMode::Basic, {4, 2.5}, {16, 0}, {1, 1}, 0, {2, 2, 5, 3}, L"Scale object"},
        {GripMode::Basic, {4, 2.5}, {16, 0}, {1, 0}, MOD_SHIFT, {2, 2, 5, 3.5}, L"Scale object"},
        {GripMode::Basic, {4, 2.5}, {16, 0}, {-3, 0}, 0, {2, 2, 2.005, 3}, L"Scale object"},
        {GripMode::Basic, {3, 3}, {0, 16}, {1, 1}, 0, {2, 2, 4, 4}, L"Scale object"},
        {GripMode::Basic, {4, 3}, {16, 16}, {0.5, 0.5}, MOD_ALT, {1.5, 1.75, 4.5, 3.25}, L"Scale object"},
        {GripMode::Basic, {4, 2}, {24, -24}, {-0.5, 2}, 0, {2.5, 1.5, 3.5, 3.5}, L"Rotate object"},
        {GripMode::Basic, {4, 2}, {24, -24}, {-0.75, 2}, MOD_SHIFT, {2.5, 1.5, 3.5, 3.5}, L"Rotate object"},
        {GripMode::Advanced, {2, 2}, {}, {-1, -0.5}, 0, {1, 1.5, 4, 3}, L"Move object"},
        {GripMode::Advanced, {4, 2}, {}, {2, 0}, MOD_SHIFT, {2, 1, 6, 3}, L"Rotate object"},
        {GripMode::Advanced, {2, 2}, {-6, -6}, {1.625, -0.5}, 0, {2.5, 1.5, 3.5, 3.5}, L"Move object"},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(&test - cases);
        GetPreferences().grip_mode = test.style;
        ExpectUndoable(
            [&] { DragPixels(At(test.on, test.beside), At(test.on + test.way, test.beside), test.modifiers); });
        ExpectBounds(box, test.result);
        EXPECT_EQ(UndoName(), test.step);
        Command(command::Undo);
    }
}

TEST_F(SelectionTool, TheZoneBeyondASideSkews)
{
    GetPreferences().grip_mode = GripMode::Advanced;
    MoveMouse(Mat(), At({3, 2}).x, At({3, 2}).y - 5);
    EXPECT_EQ(canvas.GetCursorKind(), CVX_VornCursorKind::SkewTop);
    DragPixels(At({3, 2}, {0, -5}), At({3.5, 2}, {0, -5}));
    const std::vector<Point> corners = NodesOf(box);
    EXPECT_EQ(corners[0].y, corners[1].y);
    EXPECT_GT(corners[0].x, corners[3].x + 0.3);

    Command(command::Undo);
    DragPixels(At({3, 2}, {0, -5}), At({5, 2.5}));
    EXPECT_GT(box.GetHeight(), 0.01) << "a quarter turn doesn't flatten it for good";
}

TEST_F(SelectionTool, NothingIsRecordedForAPressOrAfterEscape)
{
    const Design before = DescribeProject();
    ClickAt({3, 2.5});
    HoldAlong({{3, 2.5}, {5, 5}});
    EXPECT_EQ(box.GetLeft(), 4);
    EXPECT_EQ(window.GetStatus().tool, L"4.00,4.50 (2.00 x 1.00)");
    Press(VK_DELETE);
    Press(VK_ESCAPE);
    LetGo(MOD_ALT);
    EXPECT_EQ(DescribeProject(), before);
    EXPECT_EQ(Steps(), 1u);
    ExpectNothingStale();
}

TEST_F(SelectionTool, AltLeavesACopyAndPutsTheOriginalBack)
{
    ExpectUndoable([&] { DragAlong({3, 2.5}, {3, 4.5}, MOD_ALT); });
    ASSERT_EQ(Layers().size(), 2u);
    ExpectBounds(box, {2, 2, 4, 3});
    ExpectBounds(*Layers()[1], {2, 4, 4, 5});
    EXPECT_EQ(Selection().Objects(), ObjectLinks{Layers()[1].get()});
    EXPECT_EQ(Steps(), 2u);
    EXPECT_EQ(UndoName(), L"Paste");

    ClickAt({3, 4.5}, MOD_ALT);
    EXPECT_EQ(Layers().size(), 2u) << "a copy that nobody sees would be cut, too";
}

TEST_F(SelectionTool, EachArrowKeyIsAStepAndTakesEffectsAlong)
{
    const double spacing = 0.1;
    box.SetPierceSettings(&spacing, true);
    ExpectUndoable([&] {
        Press(VK_RIGHT);
        Press(VK_UP);
        EXPECT_NEAR(box.GetGeneratedChild()->GetBounds().left, 2.1 * K, 0.5);
        ExpectNothingStale();
    });
    ExpectBounds(box, {2.1, 1.9, 4.1, 2.9});
    Select({});
    Press(VK_LEFT);
    EXPECT_EQ(Steps(), 3u);
}

TEST_F(SelectionTool, SnapsToTheGridThenToGuidelinesThenToObjects)
{
    AddRectangle(6.3125, 5.3125, 0.5, 0.5);
    auto guideline = std::make_unique<CVX_VornGuideline>();
    guideline->kind = GuidelineKind::Vertical;
    guideline->x = 4.375;
    Page().guidelines.Add(std::move(guideline));
    const auto drop_at = [&](Point top_left) {
        Select({&box});
        DragAlong({3, 2.5}, top_left + Point{1, 0.5});
        const Point place = NodesOf(box)[0];
        Command(command::Undo);
        return place;
    };
    EXPECT_EQ(drop_at({4.3125 + 4 / K, 4.3125 - 4 / K}), (Point{4.313, 4.313})) << "its right and bottom edges";
    Command(command::SnapToGuidelines);
    EXPECT_EQ(drop_at({4.3125, 4.25}), (Point{4.375, 4.25})) << "a hit in one direction ends the search";
    Command(command::SnapToGrid);
    EXPECT_EQ(drop_at({4.3125, 4.0625}), (Point{4.313, 4}));
    EXPECT_EQ(drop_at({0.9375, 1.5}), (Point{1, 1.5}));

    Command(command::SnapToGrid);
    Command(command::SnapToGuidelines);
    DragPixels(At({4, 2.5}, {16, 0}), At({6.25, 2.5}, {16, 0}));
    ExpectBounds(box, {2, 2, 6.3125, 3});
}

TEST_F(SelectionTool, FeedbackLeavesNothingBehind)
{
    AddRectangle(6, 5, 1, 1).SetStrokeWidth(30);
    canvas.Redraw();
    Hover({3, 2.5});
    Hover({1, 1});
    ExpectNothingStale("hovered");
    HoldAlong({{1, 1}, {5, 4}, {2, 6}, {1.5, 1.5}});
    ExpectNothingStale("rubber band");
    LetGo();
    HoldAlong({{6.5, 5.5}, {2.5, 5.5}, {4.5, 1}});
    LetGo();
    ExpectNothingStale("moved");
}

TEST_F(SelectionTool, ScrollingAndZoomingInMidDragLeaveNothingBehind)
{
    HoldAlong({{3, 2.5}, {4, 3}});
    window.SetScrollPosition(60, 90);
    Hover({5, 3.5});
    TurnWheel(Mat(), canvas.GetCursorPos().x, canvas.GetCursorPos().y, 1, MOD_CONTROL);
    Hover({6, 4});
    ExpectNothingStale("while it is held");
    LetGo();
    ExpectNothingStale("afterwards");
}

TEST_F(SelectionTool, AQuickHandLosesNothing)
{
    const auto drag_at_once = [&](Point from, Point to) { Drag(Mat(), Aim(from), Aim(to), 0); };
    ClickAt({3, 2.5});
    drag_at_once({3, 2.5}, {4, 3.5});
    ExpectBounds(box, {3, 3, 5, 4});

    Use(Tool::DrawFreehand);
    const size_t before = Page().Root().Children().size();
    for (int stroke = 0; stroke < 8; stroke++)
        drag_at_once({6, 2}, {7, 2.5 + stroke * 0.1});
    EXPECT_EQ(Page().Root().Children().size(), before + 8);
}

TEST_F(SelectionTool, FingersScaleAndTurnTheSelectionOrZoom)
{
    canvas.OnZoomGestureBegin({300, 300});
    canvas.OnScaleGesture(3);
    canvas.OnScaleGesture(2);
    canvas.OnGestureEnd({300, 300});
    ExpectBounds(box, {1, 1.5, 5, 3.5});
    canvas.OnRotateGestureBegin({300, 300});
    canvas.OnRotateGesture(std::acos(0));
    canvas.OnGestureEnd({300, 300});
    ExpectBounds(box, {2, 0.5, 4, 4.5});
    EXPECT_EQ(Steps(), 3u);

    canvas.OnTap(At({6, 6}), 0);
    canvas.OnZoomGestureBegin({300, 300});
    canvas.OnScaleGesture(2);
    canvas.OnGestureEnd({300, 300});
    EXPECT_EQ(canvas.GetZoom(), 2);
}

TEST_F(SelectionTool, ATapEndsADragOfTheMouseAsItsReleaseWould)
{
    PressMouse(Mat(), At({3, 2.5}).x, At({3, 2.5}).y);
    MoveMouse(Mat(), At({4, 3.5}).x, At({4, 3.5}).y);
    canvas.OnTap(At({8, 8}), 0);
    ExpectBounds(box, {3, 3, 5, 4});
    EXPECT_EQ(Steps(), 2u);
    ExpectNothingStale();
    LetGo();
    Command(command::Undo);
    ExpectBounds(box, {2, 2, 4, 3});
}

// Through the platform layer, as the screen and the touchpad report them.
TEST_F(SelectionTool, RealFingersSelectDragPinchAndOpenTheMenu)
{
    const auto touch_pixel = [&](TouchPhase phase, uintptr_t finger, POINT at) {
        TouchScreen(Mat(), phase, finger, at.x, at.y);
    };
    const auto touch = [&](TouchPhase phase, uintptr_t finger, Point at) { touch_pixel(phase, finger, At(at)); };
    const auto pinch = [&](Point first, Point second, Point first_end, Point second_end) {
        const POINT ends[] = {At(first_end), At(second_end)}; // the view may move
        touch(TouchPhase::Begin, 1, first);
        touch(TouchPhase::Begin, 2, second);
        touch_pixel(TouchPhase::Move, 1, ends[0]);
        touch_pixel(TouchPhase::Move, 2, ends[1]);
        touch_pixel(TouchPhase::End, 2, ends[1]);
        touch_pixel(TouchPhase::End, 1, ends[0]);
    };
    Tap(Mat(), At({6, 6}).x, At({6, 6}).y);
    EXPECT_TRUE(Selection().IsEmpty());
    const Point before = canvas.ScreenToDocument({300, 300});
    pinch({4, 6}, {5, 6}, {3.5, 6}, {5.5, 6});     // nothing is selected: the view
    EXPECT_NEAR(canvas.GetZoom(), 2 * 0.93, 0.01); // a hand that only moves slips a little
    EXPECT_EQ(Steps(), 1u);
    Zoom(1);
    EXPECT_TRUE(AreNear(canvas.ScreenToDocument({300, 300}), before, 1e-9));

    Advance(1000);
    Tap(Mat(), At({3, 2.5}).x, At({3, 2.5}).y);
    EXPECT_TRUE(Selection().Contains(&box));
    touch(TouchPhase::Begin, 1, {3, 2.5});
    touch(TouchPhase::Move, 1, {4, 3.5});
    touch(TouchPhase::End, 1, {4, 3.5});
    ExpectBounds(box, {3, 3, 5, 4});
    touch(TouchPhase::Begin, 1, {3.5, 3.5}); // the first finger slips before the second one comes
    touch(TouchPhase::Move, 1, {3.7, 3.5});
    touch(TouchPhase::Begin, 2, {4.5, 3.5});
    touch(TouchPhase::End, 2, {4.5, 3.5});
    touch(TouchPhase::End, 1, {3.7, 3.5});
    ExpectBounds(box, {3, 3, 5, 4});
    pinch({3.5, 3.5}, {4.5, 3.5}, {4, 3}, {4, 4}); // nearly a quarter turn
    EXPECT_NEAR(box.GetHeight(), 2.07, 0.01);
    EXPECT_NEAR(box.GetWidth(), 1.16, 0.01);
    EXPECT_EQ(Steps(), 3u);
    pinch({4, 3}, {4, 4}, {5, 4}, {5, 5}); // both together: it moves, and keeps its size
    EXPECT_NEAR(box.GetHeight(), 2.07, 0.01);
    EXPECT_NEAR(box.GetLeft() + box.GetWidth() / 2, 5, 0.02);

    PinchTouchpad(Mat(), TouchPhase::Begin, {At({5, 4.5})});
    PinchTouchpad(Mat(), TouchPhase::Move, {At({5, 4.5}), 2});
    PinchTouchpad(Mat(), TouchPhase::End, {At({5, 4.5}), 2});
    EXPECT_NEAR(box.GetHeight(), 2.07 * 2 * 0.93, 0.02);
    EXPECT_EQ(Steps(), 5u);

    touch(TouchPhase::Begin, 1, {5, 4.5});
    bool opened = false;
    WhenIdle([&] {
        opened = GetCapture() && GetCapture() != Mat();
        Press(VK_ESCAPE);
    });
    Advance(700);
    touch(TouchPhase::End, 1, {5, 4.5});
    EXPECT_TRUE(opened) << "the menu of a finger that stays";
}

TEST_F(SelectionTool, TheLassoCatchesWhatItEnclosesOrWithShiftCrosses)
{
    CVX_VornObject& crossed = AddRectangle(4.5, 2, 1, 1);
    Use(Tool::SelectLasso);
    for (const auto& [modifiers, caught] : {std::pair{0u, &box}, {+MOD_SHIFT, &crossed}}) {
        HoldAlong({{1, 1}, {5, 1}, {5, 4}, {1, 4}});
        ExpectNothingStale();
        LetGo(modifiers);
        EXPECT_EQ(Selection().Objects(), ObjectLinks{caught});
    }
    ClickAt({3, 2.5});
    EXPECT_TRUE(Selection().IsEmpty());
}

TEST_F(SelectionTool, TheMagnifiersZoomByClickAndRectangle)
{
    Use(Tool::Zoom);
    DragPixels({300, 300}, {308, 309});
    EXPECT_DOUBLE_EQ(canvas.GetZoom(), 1.2);
    Click(Mat(), 300, 300, MK_LBUTTON, MOD_ALT);
    EXPECT_DOUBLE_EQ(canvas.GetZoom(), 0.96);

    Zoom(1);
    HoldAlong({{1, 1}, {3, 3}, {1, 1}});
    LetGo();
    HoldAlong({{1, 1}, {3, 3}});
    Press(VK_ESCAPE);
    LetGo();
    EXPECT_EQ(canvas.GetZoom(), 1);
    DragAlong({4, 4}, {5, 6});
    EXPECT_DOUBLE_EQ(canvas.GetZoom(), canvas.GetHeight() / (2 * K));
    EXPECT_TRUE(AreNear(canvas.GetClientCentre(), {4.5, 5}, 0.01));

    Zoom(0.22);
    Use(Tool::ZoomOut);
    Click(Mat(), 300, 300);
    EXPECT_EQ(canvas.GetZoom(), 0.2);
}

#include "ui/canvas/on_the_mat.h"

#include "ui/workspace/edit_scope.h"
#include "undo/project_action.h"
#include "undo/undo_items.h"
#include <chrono>
#include <thread>

using Canvas = OnTheMat;

constexpr COLORREF White = 0xFFFFFF, Board = 0x5A5A5A, Around = 0x363636;

TEST(MatView, LaysTheMatOutInWholeUnits)
{
    EXPECT_EQ((MatView{12, 12, 1, {}, {}}.Origin()), (POINT{72, 72}));
    EXPECT_EQ((MatView{12, 12, 2.5, {}, {}}.Origin()), (POINT{102, 102}));
    EXPECT_EQ((MatView{12, 12, 1, {}, {1352, 1000}}.Origin()), (POINT{110, 72}))
        << "in the middle, where there is room";
    EXPECT_EQ((MatView{11.99, 11.04, 1, {}, {}}.GetLayoutSize()), (SIZE{1192, 1096}));
    const MatView view = {12, 12, 2.5, {30, 40}, {}};
    EXPECT_EQ(view.DocumentToScreen({1, 2}), (Point{312, 542}));
    EXPECT_EQ(view.ScreenToDocument({312, 542}), (Point{1, 2}));
}

TEST_F(Canvas, ShowsTheMatAsTheProjectAndThePreferencesHaveIt)
{
    EXPECT_EQ(canvas.GetContentSize(), (SIZE{1296, 1296}));
    EXPECT_EQ(ColorAt({40, 300}), Around);
    EXPECT_EQ(ColorAt({55, 300}), Board);
    EXPECT_EQ(ColorAt(At({1.5, 1.5})), White);
    EXPECT_EQ(ColorAt(At({1, 1.5})), Board) << "a minor line";
    EXPECT_EQ(ColorAt(At({6, 1.5})), 0u) << "a major line";

    for (const double distance : {0.0, -1.0, 1e-9}) {
        GetPreferences().user_grid_hdistance = distance;
        canvas.Redraw(RedrawFlag::Mat);
        EXPECT_EQ(ColorAt(At({1, 1.5})), White) << distance;
    }
    GetPreferences().user_grid_hdistance = 0.5;
    canvas.Redraw(RedrawFlag::Mat);
    EXPECT_EQ(ColorAt(At({1, 1.8})), 0u);
    EXPECT_EQ(ColorAt(At({1 + 1 / 12.0, 1.8})), Board);
    GetPreferences().user_grid_hsubdivisions = 12;
    canvas.Redraw(RedrawFlag::Mat);
    EXPECT_EQ(ColorAt(At({1, 1.8})), 0u);
    EXPECT_EQ(ColorAt(At({1 + 1 / 12.0, 1.8})), White) << "lines so close would hide the design";
    GetPreferences().user_grid_hdistance = 0;
    GetPreferences().show_page_color = true;
    Page().SetColor(CVX_VornColor::FromColorRef(0x123456));
    canvas.Redraw(RedrawFlag::Mat);
    EXPECT_EQ(ColorAt(At({1.5, 1.5})), 0x123456u);

    window.SetMatSize(12000, 24000);
    EXPECT_EQ(canvas.GetView().width, 12) << "upright";
    EXPECT_EQ(canvas.GetView().height, 24);
}

TEST_F(Canvas, EdgesAreSmooth)
{
    AddRectangle(1.25, 1.25, 0.5 + 0.25 / K, 0.5); // its stroke covers three quarters of a pixel
    Select({});
    EXPECT_NE(ColorAt(At({1.75, 1.5})), White);
    EXPECT_NE(ColorAt(At({1.75, 1.5})), ColorAt(At({1.5, 1.5})));
}

TEST_F(Canvas, DrawsTheFarEndOfTheLongestMatAtTheLargestZoom)
{
    window.SetMatSize(12000, 1'200'000);
    GetPreferences().show_mat_cake_circles = true;
    window.SetZoom(99, 11.9, 1199.99);
    EXPECT_EQ(ColorAt(At({11.9, 1199.99})), White);
    EXPECT_EQ(ColorAt(At({11.9, 1200.001})), Board);
}

TEST_F(Canvas, ScrollingShiftsWhatIsDrawnAndFillsInTheRest)
{
    for (int i = 0; i < 12; ++i)
        window.AddObject(MakeCircle(i, 11 - i * 0.8, 1.3));
    Page().guidelines_shown = true;
    auto guideline = std::make_unique<CVX_VornGuideline>();
    guideline->y = 4.3;
    Page().guidelines.Add(std::move(guideline));
    Zoom(2);
    for (const POINT to : {POINT{0, 37}, {131, 37}, {300, 500}, {283, 401}, {0, 0}, {1100, 1300}}) {
        window.SetScrollPosition(to.x, to.y);
        ExpectNothingStale();
    }
}

TEST_F(Canvas, AGroupIsDrawnWhereItWasMovedTo)
{
    AddRectangle(1, 1, 1, 1);
    AddRectangle(2, 2, 1, 1);
    Command(command::SelectAll);
    Command(command::Group);
    if (EditScope edit{window, L"Move", Record::Transforms})
        edit.Selection().SetLeft(5);
    ExpectNothingStale();
}

TEST_F(Canvas, UndoBringsThePagesColorBack)
{
    GetPreferences().show_page_color = true;
    canvas.Redraw(RedrawFlag::Mat);
    if (EditScope edit{window, L"Color", Record::Items}) {
        edit.Action()->AddItem(std::make_unique<CVX_UndoActionItem_Vorn_EditPage>(Page()));
        Page().SetColor(CVX_VornColor::FromColorRef(0x123456));
        edit.MarkChanged();
    }
    window.OnPagesChanged();
    EXPECT_EQ(ColorAt(At({1.5, 1.5})), 0x123456u);
    Command(command::Undo);
    EXPECT_EQ(ColorAt(At({1.5, 1.5})), White);
}

TEST_F(Canvas, GoesOnWhileAPageIsDrawnThatTakesLong)
{
    constexpr COLORREF lines = 0x888888;
    constexpr Point among_them = {2.25, 2.25};
    const auto comes = [&](bool has_lines) {
        const auto is_there = [&] { return (ColorAt(At(among_them)) == lines) == has_lines; };
        for (int tries = 0; tries < 2000 && !is_there(); ++tries) {
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
            Advance(20);
        }
        return is_there();
    };
    auto zigzag = std::make_unique<CVX_VornObjectShape>();
    for (int i = 0; i < 60'000; ++i)
        zigzag->Path().LineTo(Point{2.0 + i % 2, 2 + i / 60'000.0} * K);
    zigzag->Path().EndSubpath();
    window.AddObject(std::move(zigzag));
    Select({});
    EXPECT_TRUE(comes(true));
    CVX_VornObject& cover = AddRectangle(2.1, 2.1, 0.3, 0.3);
    cover.SetFillColor(CVX_VornColor::FromColorRef(0));
    Select({});
    canvas.Redraw();
    EXPECT_TRUE(comes(false));

    COLORREF seen = 0;
    for (COLORREF step = 1; step < 500 && seen == 0; ++step) { // a hand that is faster than the drawing
        cover.SetFillColor(CVX_VornColor::FromColorRef(step));
        canvas.RedrawChanges();
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
        Advance(20);
        seen = ColorAt(At(among_them));
    }
    EXPECT_GT(seen, 0u) << "nothing is shown before it rests";

    Zoom(2);
    EXPECT_TRUE(comes(false)) << "as it was seen before";
    Command(command::Undo);
    window.SetScrollPosition(50, 60);
    EXPECT_TRUE(comes(true));

    Project().AddPage(std::make_unique<CVX_VornPage>(Project()));
    window.SelectPage(1);
    EXPECT_EQ(ColorAt(At(among_them)), White);
    window.SelectPage(0);
    EXPECT_TRUE(comes(true));
}

TEST_F(Canvas, ZoomStaysWithinItsBoundsOnEveryRoad)
{
    canvas.ZoomToRect({96, 96, 97, 97});
    EXPECT_LT(canvas.GetZoom(), 100);
    EXPECT_EQ(canvas.GetZoom(), Project().mat_zoom);
    Zoom(1);
    canvas.ZoomToRect({96, 96, 96, 96});
    EXPECT_EQ(canvas.GetZoom(), 1);

    for (const auto& [modifiers, zoom] : {std::pair{MOD_ALT, 1.1}, {MOD_CONTROL, 1.2}, {MOD_SHIFT, 1.2}}) {
        TurnWheel(Mat(), 300, 300, 1, modifiers);
        EXPECT_NEAR(canvas.GetZoom(), zoom, 1e-9);
    }
}

TEST_F(Canvas, TemporaryObjectsOfTheUpperListStandForTheSelection)
{
    AddRectangle(1.2, 1.2, 0.6, 0.6);
    ObjectPtr preview = MakeRectangle(3.2, 1.2, 0.6, 0.6);
    const POINT on_handle = At({1.8, 1.8}, {14, 20});
    EXPECT_NE(ColorAt(on_handle), White);

    canvas.AddTemporaryObject(preview.get(), TemporaryList::Upper);
    EXPECT_EQ(ColorAt(At({1.3, 1.3})), White);
    EXPECT_EQ(ColorAt(on_handle), White);
    EXPECT_NE(ColorAt(At({3.3, 1.3})), White);

    preview.reset();
    EXPECT_EQ(ColorAt(At({3.3, 1.3})), White);
    EXPECT_NE(ColorAt(At({1.3, 1.3})), White);
}

TEST_F(Canvas, WhatADialogShowsOfIntricateObjectsIsDrawnLater)
{
    const ObjectPtr disc = MakeIntricateDisc(RGB(255, 0, 0));
    canvas.AddTemporaryObject(disc.get(), TemporaryList::Upper);
    Picture(window.GetWindow());
    EXPECT_TRUE(canvas.IsDrawingLater());
    ExpectColorSoon(Mat(), At({2, 2}).x, At({2, 2}).y, RGB(255, 0, 0));
    canvas.ClearTemporaryObjects();
    ExpectNothingStale();
}

TEST_F(Canvas, APreviewTakesNoInputAndEndsWithEscapeOrAnotherTool)
{
    AddRectangle(1.2, 1.2, 0.6, 0.6);
    bool left = false;
    canvas.BeginPreview({[](CVX_GraphicsContext&) {}, [&] { left = true; }});
    EXPECT_EQ(ColorAt(At({1.3, 1.3})), White);
    EXPECT_EQ(ColorAt(At({3, 1.5})), White) << "no grid";
    DragAlong({1.5, 1.5}, {3, 3});
    EXPECT_EQ(Steps(), 1u);
    Type(L"h");
    EXPECT_TRUE(left);
    EXPECT_EQ(ColorAt(At({3, 1.5})), Board);

    canvas.BeginPreview({[](CVX_GraphicsContext&) {}, {}});
    canvas.Focus();
    Press(VK_ESCAPE);
    EXPECT_EQ(ColorAt(At({3, 1.5})), Board);
}

// ---- Guide lines ----

TEST_F(Canvas, GuidelinesComeOutOfTheRulersAndGoBackIn)
{
    const auto &level = Page().guidelines.Horizontal(), &upright = Page().guidelines.Vertical();
    Page().guidelines_shown = false;
    DragPixels({300, 10}, At({2, 2.5}));
    EXPECT_TRUE(level.empty());

    Page().guidelines_shown = true;
    DragPixels({300, 19}, {400, 21});
    EXPECT_TRUE(level.empty()) << "two pixels are no drag";
    DragPixels({300, 10}, At({2, 2.5}));
    DragPixels({10, 10}, At({3.5, 1})); // the corner is the left ruler's
    ASSERT_EQ(level.size(), 1u);
    ASSERT_EQ(upright.size(), 1u);
    EXPECT_DOUBLE_EQ(level[0]->y, 2.5);
    EXPECT_DOUBLE_EQ(upright[0]->x, 3.5);
    ExpectNothingStale();

    DragPixels({10, At({0, 2.5}).y + 1}, At({1, 4.5}));
    EXPECT_DOUBLE_EQ(level[0]->y, 4.5);
    level[0]->locked = true;
    DragPixels({10, At({0, 4.5}).y}, {10, 5});
    EXPECT_EQ(level.size(), 1u);
    DragPixels({At({3.5, 0}).x, 10}, {19, 200});
    EXPECT_TRUE(upright.empty());
    EXPECT_EQ(Steps(), 0u);
}

// ---- The stack of tools ----

TEST_F(Canvas, LettersChooseToolsUnlessTheyAreTyped)
{
    const std::pair<const wchar_t*, Tool> cases[] = {
        {L"a", Tool::ArrowNode}, {L"T", Tool::ArrowNode}, {L"h", Tool::Hand}, {L"p", Tool::Draw},
        {L"z", Tool::Zoom},      {L"v", Tool::Arrow},     {L"t", Tool::Text}, {L"v", Tool::Text}};
    for (const auto& [letter, tool] : cases) {
        Type(letter);
        EXPECT_EQ(Project().tool_state.tool_type, tool) << letter;
    }
}

TEST_F(Canvas, SpaceLendsTheHandUntilItsDragIsOver)
{
    Zoom(2);
    HoldKey(VK_SPACE);
    EXPECT_EQ(canvas.GetToolType(), Tool::Hand);
    PressMouse(Mat(), 400, 400);
    MoveMouse(Mat(), 370, 390);
    ReleaseKey(VK_SPACE);
    MoveMouse(Mat(), 360, 450);
    EXPECT_EQ(canvas.GetView().scroll, (POINT{40, 0}));
    LetGo();
    EXPECT_EQ(Project().tool_state.tool_type, Tool::Arrow);

    Use(Tool::Crop);
    HoldKey(VK_SPACE);
    EXPECT_EQ(canvas.GetToolType(), Tool::Crop);
}

TEST_F(Canvas, AToolLentByAKeyGoesBackWhenItsReleaseWasMissed)
{
    Use(Tool::Zoom);
    HoldKey(VK_CONTROL, MOD_CONTROL);
    EXPECT_EQ(canvas.GetToolType(), Tool::Arrow);
    MoveMouse(Mat(), 300, 300);
    EXPECT_EQ(canvas.GetToolType(), Tool::Zoom);
}

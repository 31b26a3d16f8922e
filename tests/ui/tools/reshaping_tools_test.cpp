#include "document/pictures/image_object.h"
#include "imaging/image.h"
#include "ui/canvas/on_the_mat.h"

using Nodes = std::vector<Point>;

struct Reshaping : OnTheMat {
    Reshaping() { AddRectangle(2, 2, 2, 2); }

    CVX_VornObject& First() const { return *Layers().at(0); }
};

TEST_F(Reshaping, KnifeEraserAndBridgeCutWhatTheyCrossAndNothingElse)
{
    const std::pair<Tool, const wchar_t*> tools[] = {
        {Tool::Cut, L"Knife"}, {Tool::Erase, L"Erase"}, {Tool::StencilBridge, L"Stencil bridge"}};
    for (const auto& [tool, step] : tools) {
        SCOPED_TRACE(step);
        Use(tool);
        DragAlong({5, 1}, {5, 5});
        First().SetLocked(true);
        DragAlong({3, 1}, {3, 5});
        First().SetLocked(false);
        EXPECT_EQ(Steps(), 1u);

        ExpectUndoable([&] { DragAlong({3, 1}, {3, 5}); });
        EXPECT_GE(Page().Root().CountSubpaths(true), 2);
        EXPECT_EQ(UndoName(), step);
        Command(command::Undo);
    }
    HoldAlong({{3, 1}, {5, 5}, {3, 5}});
    ExpectNothingStale();
    Press(VK_ESCAPE);
    LetGo();
    EXPECT_EQ(Steps(), 1u) << "Escape drops a bridge";
}

TEST_F(Reshaping, TheEraserShowsTheMatOrAddsToWhatItTouches)
{
    Use(Tool::Erase);
    HoldAlong({{1, 2.5}, {5, 2.5}});
    EXPECT_EQ(ColorAt(At({3.5, 2.5})), 0xFFFFFFu);
    LetGo();
    Command(command::Undo);

    GetPreferences().erase_inverse = true;
    GetPreferences().erase_shape = 1;
    ExpectUndoable([&] { DragAlong({3, 3}, {5, 3}); });
    EXPECT_EQ(Layers().size(), 1u);
    EXPECT_NEAR(First().GetWidth(), 3.125, 0.02);
}

TEST_F(Reshaping, AFilledHalfIsAnAreaForThePointerAndTheEraser)
{
    auto half = MakeRectangle(5, 2, 1, 1); // as the knife leaves it: open along the cut
    auto contour = std::make_unique<CVX_VornSubpath>();
    contour->MoveTo(Point{5, 2} * K);
    contour->LineTo(Point{8, 2} * K);
    contour->LineTo(Point{8, 5} * K);
    half->Path().Clear();
    half->Path().AddSubpath(std::move(contour));
    half->RefreshGeometry(0);
    half->SetFillType(FillType::Color);
    half->SetFillColor(CVX_VornColor::FromColorRef(0x0000FF));
    window.AddObject(std::move(half));
    Selection().Clear();
    Use(Tool::Arrow);
    ClickAt({7.2, 3});
    EXPECT_EQ(Selection().Objects().size(), 1u);
    canvas.DeselectAll();
    const POINT along_the_cut = At({6.6, 3.4});
    ASSERT_EQ(ColorAt(along_the_cut), 0x0000FFu);
    Use(Tool::Erase);
    DragAlong({7.6, 1.5}, {8.4, 2.3});
    EXPECT_EQ(ColorAt(along_the_cut), 0x0000FFu);
}

TEST_F(Reshaping, EraserAndKnifeLeavePhotographsAlone)
{
    CVX_Image pixels;
    pixels.Allocate(384, 384, 24);
    auto photograph = std::make_unique<CVX_VornObjectImage>();
    photograph->SetPicture(pixels, WriteSideFiles | TakePictureSize);
    photograph->Translate(1, 1, StoreMatrix);
    window.AddObject(std::move(photograph));
    Command(command::SendToBack);
    for (const bool is_clipped : {false, true}) {
        if (is_clipped) {
            Use(Tool::Crop);
            DragAlong({1.5, 1.5}, {4.5, 4.5});
            Press(VK_RETURN);
        }
        const Design before = DescribeProject();
        for (const Tool tool : {Tool::Erase, Tool::Cut}) {
            Use(tool);
            DragAlong({1, 1.8}, {6, 1.8});
            EXPECT_EQ(DescribeProject(), before);
            ExpectUndoable([&] { DragAlong({1, 3}, {6, 3}); });
            Command(command::Undo);
        }
    }
}

TEST_F(Reshaping, CropWaitsForEnter)
{
    Use(Tool::Crop);
    const Design before = DescribeProject();
    DragAlong({5, 5}, {6, 6});
    Press(VK_RETURN);
    DragPixels(At({3, 3}), At({3, 3}, {5, 5}));
    Press(VK_RETURN);
    EXPECT_EQ(DescribeProject(), before) << "beside everything, and too small to be a frame";
    EXPECT_EQ(Steps(), 1u);

    DragAlong({1, 1}, {2, 3});
    DragAlong({5, 5}, {6, 6});     // outside: nothing
    DragAlong({1, 2}, {3, 2});     // the left side, through the right one
    DragAlong({2.5, 2}, {3, 2.5}); // all of it
    ExpectUndoable([&] { Press(VK_RETURN); });
    ExpectBounds(First(), {2.5, 2, 3.5, 3.5});
    EXPECT_EQ(UndoName(), L"Knife");
}

TEST_F(Reshaping, AWholeDistortionIsOneStepInPerspective)
{
    window.AddObject(MakeRectangle(2, 2, 1, 1)); // its far corner is the center
    Command(command::SelectAll);
    Use(Tool::Distort);
    ExpectUndoable([&] {
        DragAlong({2, 2}, {2.5, 2});
        DragAlong({4, 2}, {3.5, 2});
        DragAlong({3, 3.5}, {4, 3.5});
        Press(VK_DOWN); // ends the distortion, and is a step of its own
    });
    EXPECT_EQ(Steps(), 4u);
    EXPECT_EQ(NodesOf(First()), (Nodes{{3.5, 2.1}, {4.5, 2.1}, {5, 4.1}, {3, 4.1}, {3.5, 2.1}}));
    EXPECT_EQ(NodesOf(*Layers()[1])[2], (Point{4, 2.767})) << "where the diagonals cross";
}

TEST_F(Reshaping, PicturesKeepTheirShapeInDistortAndGoAlong)
{
    CVX_Image pixels;
    pixels.Allocate(192, 192, 24);
    auto picture = std::make_unique<CVX_VornObjectImage>();
    picture->SetPicture(pixels, WriteSideFiles | TakePictureSize);
    picture->Translate(4, 2, StoreMatrix);
    window.AddObject(std::move(picture));
    Command(command::SelectAll);
    Use(Tool::Distort);
    DragPixels(At({3, 3}), At({3, 3}));
    Use(Tool::Arrow);
    EXPECT_EQ(Steps(), 2u) << "a mere click";
    Use(Tool::Distort);
    ExpectUndoable([&] {
        DragAlong({3, 3}, {3.5, 3.5});
        DragAlong({3.5, 3.5}, {4, 4});
        Use(Tool::Arrow);
    });
    ExpectBounds(First(), {3, 3, 5, 5});
    ExpectBounds(*Layers()[1], {5, 3, 7, 5});
    Use(Tool::Distort);
    DragAlong({7, 5}, {9, 6});
    Use(Tool::Arrow);
    EXPECT_NEAR(Layers()[1]->GetWidth(), 2, 0.01);
}

TEST_F(Reshaping, DistortStopsShortOfWhatCannotBeMapped)
{
    Use(Tool::Distort);
    DragAlong({2, 2}, {5, 5});
    const Point corner = NodesOf(First())[0];
    EXPECT_TRUE(AreNear(corner, {3, 3}, 0.02));
    EXPECT_LT(corner.x, 3);
    Command(command::Undo);
    ExpectBounds(First(), {2, 2, 4, 4});

    auto line = std::make_unique<CVX_VornObjectShape>();
    line->Path().MoveTo({1 * K, 5 * K});
    line->Path().LineTo({3 * K, 5 * K});
    line->Path().EndSubpath();
    window.AddObject(std::move(line));
    DragAlong({2, 5}, {2, 6});
    DragAlong({3, 6}, {4, 5});
    EXPECT_EQ(NodesOf(*Layers().at(1)), (Nodes{{1, 6}, {4, 6}}));
}

TEST_F(Reshaping, TheEyedropperGivesTheSelectionALook)
{
    First().SetFillColor(CVX_VornColor::FromColorRef(0x0000FF));
    First().SetStrokeColor(CVX_VornColor::FromColorRef(0x00FF00));
    CVX_VornObject& target = AddRectangle(5, 2, 1, 1);
    const auto look = [&] {
        CVX_VornColor fill, stroke;
        target.GetFillColor(fill);
        target.GetStrokeColor(stroke);
        return std::pair(fill.ToColorRef(), stroke.ToColorRef());
    };
    target.SetStrokeColor({});
    Use(Tool::EyeDropper);
    DragAlong({3, 3}, {1, 1});
    EXPECT_EQ(Steps(), 2u);
    GetPreferences().dropper_sample = DropperSample::Fill;
    ExpectUndoable([&] { DragAlong({1, 1}, {3, 3}); });
    EXPECT_EQ(look(), std::pair(0x0000FFu, 0u));
    ClickAt({3, 3});
    EXPECT_EQ(Steps(), 3u) << "it has that fill already";
    GetPreferences().dropper_sample = DropperSample::StrokeAndFill;
    ClickAt({3, 3});
    EXPECT_EQ(look(), std::pair(0x0000FFu, 0x00FF00u));

    First().SetStrokeType(StrokeType::Pen);
    First().SetCutDrawType(CutDrawType::Draw);
    ClickAt({3, 3});
    EXPECT_EQ(ValueOf(target, &CVX_VornObject::GetCutDrawType), CutDrawType::Cut) << "that isn't a look";
    First().SetStrokeType(StrokeType::Color);

    CVX_VornObject& member = AddRectangle(7, 2, 1, 1);
    member.SetFillColor(CVX_VornColor::FromColorRef(0xFF0000));
    member.SetStrokeColor({});
    Select({&First(), &member});
    Command(command::Group);
    Select({&target});
    ClickAt({7.5, 2.5});
    EXPECT_EQ(look(), std::pair(0xFF0000u, 0u));

    CVX_Image pixels;
    pixels.Allocate(192, 192, 24);
    std::fill_n(pixels.Row(0), pixels.Stride() * 96, uint8_t(200)); // light above, dark below
    auto picture = std::make_unique<CVX_VornObjectImage>();
    picture->SetPicture(pixels, WriteSideFiles | TakePictureSize);
    picture->Translate(8, 4, StoreMatrix);
    window.AddObject(std::move(picture));
    Select({&target});
    ClickAt({9, 4.5});
    EXPECT_EQ(look(), std::pair(0xC8C8C8u, 0u)) << "the stroke stays";
    pixels.Allocate(192, 192, 32);
    std::ranges::fill(pixels.pixels, uint8_t(0));
    dynamic_cast<CVX_VornObjectImage&>(*Layers().back()).SetPicture(pixels, WriteSideFiles);
    ClickAt({9, 4.5});
    EXPECT_EQ(look(), std::pair(0xFFFFFFu, 0u)) << "nothing is seen of it";
}

TEST_F(Reshaping, LinesSetGradientsAndMeasure)
{
    const CVX_VornGradient gradient;
    Selection().SetGradient(&gradient);
    Selection().SetFillType(FillType::Gradient);
    Use(Tool::Gradient);
    DragAlong({2, 3}, {3, 4});
    EXPECT_EQ(First().EditGradient()->displayed.end, Point({3 * K, 4 * K}));

    Point way;
    canvas.on_measurement = [&](Point from, Point to) { way = to - from; };
    Use(Tool::Ruler);
    DragAlong({1, 1}, {4, 5});
    EXPECT_EQ(way, (Point{3, 4}));
    DragAlong({1, 1}, {4, 2.25}, MOD_SHIFT);
    EXPECT_EQ(way, (Point{3.25, 0}));
    canvas.on_measurement = nullptr;
    EXPECT_EQ(Steps(), 2u); // the rectangle and its gradient
}

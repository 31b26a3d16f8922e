#include "document/design.h"
#include "document/effects/effect_settings.h"
#include "document/objects/canvas.h"
#include "document/objects/drawing.h"
#include "document/objects/preview_list.h"
#include "document/project/tile_settings.h"
#include "document/style/gradient.h"
#include "document/style/line_style.h"
#include "imaging/graphics_context.h"

namespace {

constexpr uint32_t Red = 0x0000FF, Green = 0x00FF00, Blue = 0xFF0000, White = 0xFFFFFF, Black = 0;

// Shows a square inch, one pixel to a unit, on white.
class ObjectDrawing : public testing::Test {
protected:
    void Draw(CVX_VornObject& object, DrawFlags flags, const CVX_VornColor* fill = nullptr,
              const CVX_VornColor* stroke = nullptr)
    {
        context.Create(96, 96, SurfaceKind::Picture);
        context.FillAll(White);
        object.Draw(context, flags, fill, stroke);
    }
    uint32_t ColorAt(int x, int y, const CVX_GraphicsContext* of = nullptr) const
    {
        const CVX_GraphicsContext& picture = of ? *of : context;
        cairo_surface_flush(picture.Surface());
        const uint8_t* pixel = cairo_image_surface_get_data(picture.Surface()) + y * picture.GetStride() + 4 * x;
        return pixel[2] | pixel[1] << 8 | pixel[0] << 16;
    }
    int Brightness(int x, int y) const { return ColorAt(x, y) & 255; }

    CVX_GraphicsContext context;
};

std::unique_ptr<CVX_VornObjectShape> MakeSquare(double x, double y, double size, uint32_t fill, uint32_t stroke = Black)
{
    auto square = MakeRectangle(x, y, size, size);
    square->SetFillColor(CVX_VornColor::FromColorRef(fill));
    square->SetStrokeColor(CVX_VornColor::FromColorRef(stroke));
    square->SetStrokeWidth(4);
    return square;
}

} // namespace

TEST_F(ObjectDrawing, FlagsChooseWhatIsPainted)
{
    const CVX_VornColor blue = CVX_VornColor::FromColorRef(Blue);
    struct {
        const char* what;
        DrawFlags flags;
        FillType fill;
        StrokeType stroke;
        CutDrawType cut;
        uint32_t inside, edge;
    } const cases[] = {
        {"both", DrawStrokes | DrawFills, FillType::Color, StrokeType::Color, CutDrawType::Cut, Green, Red},
        {"no fill", DrawStrokes | DrawFills, FillType::None, StrokeType::Color, CutDrawType::Cut, White, Red},
        {"no stroke", DrawStrokes | DrawFills, FillType::Color, StrokeType::None, CutDrawType::Cut, Green, Green},
        {"given colors", DrawStrokes | DrawFills | FillWithColor | StrokeWithColor, FillType::Color, StrokeType::None,
         CutDrawType::Cut, Blue, Blue},
        {"scored", DrawStrokes | DrawFills | SkipScored, FillType::Color, StrokeType::Color, CutDrawType::Score, White,
         White},
        {"not selected", DrawStrokes | DrawFills | DrawSelectedOnly, FillType::Color, StrokeType::Color,
         CutDrawType::Cut, White, White},
        {"cut preview", DrawCutPreview | KeepLineWidth, FillType::Color, StrokeType::None, CutDrawType::Cut, White,
         Red},
        {"drawn", DrawCutPreview | KeepLineWidth | CutRedDrawBlue, FillType::Color, StrokeType::Color,
         CutDrawType::Draw, White, Blue},
        {"printed", DrawCutPreview, FillType::Color, StrokeType::None, CutDrawType::PrintCutPrint, Green, Green},
    };
    for (const auto& test : cases) {
        const auto square = MakeSquare(0.25, 0.25, 0.5, Green, Red);
        square->SetFillType(test.fill);
        square->SetStrokeType(test.stroke);
        square->SetCutDrawType(test.cut);
        Draw(*square, test.flags, &blue, &blue);
        EXPECT_EQ(ColorAt(48, 48), test.inside) << test.what;
        EXPECT_EQ(ColorAt(24, 48), test.edge) << test.what;
        EXPECT_EQ(ColorAt(10, 48), White) << test.what;
    }
}

TEST_F(ObjectDrawing, TranslucencyFadesFillsOnly)
{
    const auto square = MakeSquare(0.25, 0.25, 0.5, Black);
    const double before = std::exchange(ObjectDrawTranslucency, 0.5);
    Draw(*square, DrawStrokes | DrawFills | DrawTranslucent);
    EXPECT_NEAR(Brightness(48, 48), 128, 1);
    EXPECT_EQ(Brightness(24, 48), 0);

    CVX_VornObjectGroup group; // its mask doesn't fade it once more
    group.AddChild(square->Clone());
    Add(group, MakeSquare(0, 0, 1, White));
    group.SetClipMode(ClipMode::Mask);
    Draw(group, DrawStrokes | DrawFills | DrawTranslucent);
    EXPECT_NEAR(Brightness(48, 48), 128, 1);
    ObjectDrawTranslucency = before;
}

TEST_F(ObjectDrawing, ThinLinesStayVisible)
{
    const auto square = MakeRectangle(0, 0.5 + 0.5 / 96, 10, 10);
    square->SetFillType(FillType::None);
    square->SetStrokeColor(CVX_VornColor::FromColorRef(Black));
    square->SetStrokeWidth(0.01);
    Draw(*square, DrawStrokes | DrawFills);
    EXPECT_EQ(Brightness(48, 48), 0);

    square->SetBlendMode(BlendMode::Screen); // which leaves white as it is
    Draw(*square, DrawStrokes | DrawFills);
    EXPECT_EQ(Brightness(48, 48), 255);
    Draw(*square, DrawOutlines);
    EXPECT_EQ(Brightness(48, 48), 0);
}

TEST_F(ObjectDrawing, OutlinesAreSeenWithoutAStroke)
{
    for (const auto& [fill, outline] : {std::pair(Green, Green), {White, Black}}) {
        const auto square = MakeSquare(0.25, 0.25, 0.5, fill, White);
        square->SetStrokeType(StrokeType::None);
        Draw(*square, DrawStrokes | DrawOutlines | KeepLineWidth);
        EXPECT_EQ(ColorAt(48, 48), White);
        EXPECT_EQ(ColorAt(24, 48), outline);
    }
}

TEST_F(ObjectDrawing, DashesLeaveGaps)
{
    CVX_VornLineStyle style;
    style.lengths = {20, 10};
    const auto square = MakeSquare(0.25, 0.25, 0.5, White, Red); // begins at its top left corner
    square->SetDashStyle(&style, false);
    Draw(*square, DrawStrokes);
    const uint32_t top[] = {ColorAt(34, 24), ColorAt(49, 24), ColorAt(64, 24)};
    EXPECT_EQ(std::ranges::count(top, White), 1);
}

TEST_F(ObjectDrawing, AGuideIsSeenWhereItIsEdited)
{
    const auto square = MakeSquare(0.25, 0.25, 0.5, Green, Red);
    square->MakeGuidePath(false);
    Draw(*square, DrawStrokes | DrawFills);
    EXPECT_EQ(ColorAt(24, 48), White);
    Draw(*square, DrawOutlines | KeepLineWidth);
    EXPECT_EQ(ColorAt(24, 48), Red);
}

TEST_F(ObjectDrawing, PerforationsStandForTheirObject)
{
    const auto square = MakeSquare(0.25, 0.25, 0.5, Green, Red);
    square->SetStrokeWidth(6);
    const double spacing = 0.25;
    square->SetPierceSettings(&spacing, true);
    ASSERT_TRUE(square->GetGeneratedChild());
    CVX_VornObjectShape as_path;
    as_path.Path().AppendCopy(&square->GetGeneratedChild()->Path());
    square->CopyProperties(as_path, CopyFill | CopyStroke);
    for (CVX_VornObject* object : ObjectLinks{square.get(), &as_path}) {
        Draw(*object, DrawStrokes | DrawFills);
        EXPECT_EQ(ColorAt(48, 48), White);
        EXPECT_EQ(ColorAt(24, 48), Red);
        EXPECT_EQ(ColorAt(24, 36), White);
        object->SetStrokeType(StrokeType::None);
        Draw(*object, DrawStrokes | DrawFills);
        EXPECT_EQ(ColorAt(24, 48), Green) << "instead of the area, which isn't seen";
        object->SetStrokeType(StrokeType::Color);
    }
    Draw(*square, DrawStrokes | DrawFills | DrawSourceItself);
    EXPECT_EQ(ColorAt(48, 48), Green);
    EXPECT_EQ(ColorAt(24, 36), Red);
}

TEST_F(ObjectDrawing, TheLastChildClipsOrMasks)
{
    CVX_VornObjectGroup group;
    Add(group, MakeSquare(0, 0, 1, Green));
    auto& last = Add(group, MakeSquare(0, 0, 0.5, White));
    last.Path().AddRectangle({12, 12, 36, 36}); // a hole
    last.SetStrokeType(StrokeType::None);
    for (const ClipMode mode : {ClipMode::Path, ClipMode::Mask}) {
        group.SetClipMode(mode);
        Draw(group, DrawStrokes | DrawFills);
        EXPECT_EQ(ColorAt(8, 8), Green);
        EXPECT_EQ(ColorAt(24, 24), White);
        EXPECT_EQ(ColorAt(72, 72), White);
    }
    last.SetFillColor(CVX_VornColor::FromColorRef(0x00FF00)); // less bright
    Draw(group, DrawStrokes | DrawFills);
    EXPECT_NEAR(Brightness(8, 8), 255 * (1 - 0.7152), 1);

    CVX_VornObjectGroup masked; // black hides what white would show
    Add(masked, MakeSquare(0, 0, 1, Green));
    auto& mask = Add<CVX_VornObjectGroup>(masked);
    Add(mask, MakeSquare(0, 0, 1, White));
    Add(mask, MakeSquare(0, 0, 0.5, Black));
    masked.SetClipMode(ClipMode::Mask);
    Draw(masked, DrawStrokes | DrawFills);
    EXPECT_EQ(ColorAt(24, 24), White);
    EXPECT_EQ(ColorAt(72, 72), Green);

    group.SetClipMode(ClipMode::Path);
    last.SetFillRule(FillRule::Winding); // both contours run the same way
    Draw(group, DrawStrokes | DrawFills);
    EXPECT_EQ(ColorAt(24, 24), Green);

    CVX_VornObjectGroup outer; // clipped by what the group's own clip leaves
    outer.SetClipMode(ClipMode::Path);
    Add(outer, MakeSquare(0, 0, 1, Red));
    auto& clip = Add<CVX_VornObjectGroup>(outer);
    clip.AddChild(group.Clone());
    clip.GetChild(0)->GetChild(0)->Translate(0.25, 0, StoreMatrix);
    Draw(outer, DrawStrokes | DrawFills);
    EXPECT_EQ(ColorAt(8, 8), White);
    EXPECT_EQ(ColorAt(40, 8), Red);
    EXPECT_EQ(ColorAt(72, 72), White);
    Add(clip, MakeSquare(0.7, 0.7, 0.2, White)); // which the group's clip leaves alone
    Draw(outer, DrawStrokes | DrawFills);
    EXPECT_EQ(ColorAt(40, 8), Red);
    EXPECT_EQ(ColorAt(72, 72), Red);

    for (int i = 0; i < 100; ++i) // many points make no difference
        last.Path().AddRectangle({500.0 + i, 500, 1, 1});
    last.SetFillRule(FillRule::EvenOdd);
    Draw(group, DrawStrokes | DrawFills);
    EXPECT_EQ(ColorAt(8, 8), Green);
    EXPECT_EQ(ColorAt(24, 24), White);
    EXPECT_EQ(ColorAt(72, 72), White);
    EXPECT_EQ(context.save_depth, 0);
    EXPECT_FALSE(cairo_has_current_point(context.Cairo()));
    EXPECT_EQ(cairo_get_fill_rule(context.Cairo()), CAIRO_FILL_RULE_EVEN_ODD);
}

TEST_F(ObjectDrawing, MarksShowTheHandlesOfSelectedNodes)
{
    const auto circle = MakeCircle(0.5, 0.5, 0.25);
    CVX_VornSubpath& contour = *circle->Path().Subpaths()[0];
    contour.FirstPoint()->selected = true;
    contour.FirstPoint()->Next()->handleShown = false;
    CVX_VornPathPoint* stale = contour.Points()[5];
    ASSERT_TRUE(stale->IsControl());
    stale->handleShown = true;
    const CVX_VornColor red = CVX_VornColor::FromColorRef(Red);
    Draw(*circle, DrawNodeMarks, nullptr, &red);
    EXPECT_TRUE(contour.FirstPoint()->Next()->handleShown);
    EXPECT_FALSE(stale->handleShown);
    const Point node = contour.Points()[6]->Position();
    EXPECT_EQ(ColorAt(static_cast<int>(node.x) + 1, static_cast<int>(node.y) + 1), Red);
    EXPECT_EQ(ColorAt(48, 48), White);

    contour.Points()[6]->selected = true;
    Draw(*circle, DrawNodeMarks, nullptr, &red);
    for (const CVX_VornPathPoint* chosen : {contour.FirstPoint(), contour.Points()[6]})
        EXPECT_EQ(ColorAt(static_cast<int>(chosen->x), static_cast<int>(chosen->y)), White);
}

TEST_F(ObjectDrawing, PreviewsFillTheirAreaInTheMiddle)
{
    const auto wide = MakeRectangle(5, 7, 2, 1);
    wide->SetFillColor(CVX_VornColor::FromColorRef(Red));
    wide->SetStrokeType(StrokeType::None);
    const auto hidden = MakeRectangle(50, 50, 1, 1);
    hidden->SetVisible(false);
    CVX_VornPreviewList list;
    CollectLeafObjects(list.objects, {wide.get(), hidden.get()}, false);
    ASSERT_EQ(list.objects.size(), 1u);

    const auto expect_rows = [&](int first, int last) {
        EXPECT_EQ(ColorAt(100, first), Red);
        EXPECT_EQ(ColorAt(100, last), Red);
        EXPECT_EQ(ColorAt(100, first - 1), White);
        EXPECT_EQ(ColorAt(100, last + 1), White);
        EXPECT_EQ(ColorAt(0, 100), Red);
        EXPECT_EQ(ColorAt(199, 100), Red);
    };
    context.Create(200, 200, SurfaceKind::Picture);
    context.FillAll(White);
    DrawObjectListPreview(list, context, {0, 0, 200, 200}, DrawStrokes | DrawFills);
    EXPECT_NEAR(list.fit.scale, 200 / 192.0, 1e-9);
    expect_rows(50, 149);
    context.FillAll(White);
    wide->DrawPreview(context, {0, 0, 200, 200}, nullptr, 0);
    expect_rows(50, 149);

    // With tiles, their area is what fills the preview.
    CVX_VornTileSettings tiling;
    tiling.tiles = {{{480, 672, 672, 768}}, {{480, 768, 672, 864}}};
    list.tiling = &tiling;
    context.FillAll(White);
    DrawObjectListPreview(list, context, {0, 0, 200, 200}, DrawStrokes | DrawFills);
    EXPECT_EQ(ColorAt(100, 0), Red);
    EXPECT_EQ(ColorAt(100, 101), White);
}

TEST_F(ObjectDrawing, GroupsThatClipAreShownWhole)
{
    CVX_VornObjectRoot root;
    auto& layer = Add<CVX_VornObjectGroupFolder>(root);
    auto& plain = Add<CVX_VornObjectGroup>(layer);
    auto& shape = Add(plain, MakeRectangle(0, 0, 1, 1));
    auto& clipping = Add<CVX_VornObjectGroup>(layer);
    Add(clipping, MakeRectangle(0, 0, 1, 1));
    clipping.SetClipMode(ClipMode::Path);
    ObjectLinks found;
    CollectLeafObjectsOf(found, root, false);
    EXPECT_EQ(found, (ObjectLinks{&shape, &clipping}));
}

TEST_F(ObjectDrawing, ThumbnailsFollowChangesBelow)
{
    CVX_VornObjectGroup group;
    auto& square = Add(group, MakeSquare(3, 3, 2, Red));
    square.SetStrokeType(StrokeType::None);
    const double before = std::exchange(ObjectDrawTranslucency, 1);
    const auto center = [&] { return ColorAt(13, 13, &group.GetThumbnail()); };
    EXPECT_EQ(center(), Red);
    square.SetFillColor(CVX_VornColor::FromColorRef(Green));
    EXPECT_EQ(center(), Green);
    square.SetVisible(false);
    EXPECT_EQ(center(), White);
    EXPECT_EQ(group.GetThumbnail().Width(), 26);
    square.SetVisible(true);
    EXPECT_EQ(center(), Green);
    group.SetVisible(false); // what is hidden keeps its look
    EXPECT_EQ(center(), Green);

    const auto bar = MakeRectangle(0, 0, 20, 0.5); // as thin as the letters of a long text
    bar->SetFillColor(CVX_VornColor::FromColorRef(Red));
    EXPECT_GT(ColorAt(13, 12, &bar->GetThumbnail()) & 255, 200U) << "red, not as dark as its line";

    const auto stones = MakeSquare(0, 0, 12, Red);
    stones->SetStrokeType(StrokeType::None);
    const CVX_RhinestoneSettings settings;
    stones->SetRhinestoneSettings(&settings, true);
    EXPECT_LT(ColorAt(13, 2, &stones->GetThumbnail()) >> 16, 100U) << "red all along the edge";
    ObjectDrawTranslucency = before;
}

TEST_F(ObjectDrawing, ContoursOutOfViewStillReachIn)
{
    const auto shape = MakeSquare(-5, -5, 20, Green, Red); // around the view
    shape->Path().AddRectangle({-100, 0, -30, 96});
    shape->Path().AddRectangle({500, 500, 510, 510});
    shape->SetStrokeWidth(80);
    Draw(*shape, DrawFills | DrawStrokes);
    EXPECT_EQ(ColorAt(5, 48), Red);
    EXPECT_EQ(ColorAt(48, 48), Green);
    shape->SetStrokeWidth(2147483647);
    shape->SetStrokeJoin(StrokeJoin::Round);
    Draw(*shape, DrawFills | DrawStrokes);
    EXPECT_EQ(ColorAt(48, 48), Red);
}

/*
 * Draws previews into pictures in memory and compares single pixels with the colour that the
 * geometry puts there. The test shapes have a plain fill and no stroke, and the sheets start out
 * white, so a pixel that reads white was left alone or painted as paper. Test points keep a few
 * pixels away from the edges they are about, unless the edge itself is tested. Between them the
 * tests cover one tile, the layout of tiles over a design, the mat with its grid and margins, and
 * the picture of a whole document, which is also saved and loaded again.
 */
#include "document/project/project.h"
#include "document/project/tile_settings.h"
#include "imaging/codecs/image_png.h"
#include "rendering/mat_preview_renderer.h"
#include "rendering/object_previews.h"
#include "rendering/vtel_preview_renderer.h"
#include "testing/disk.h"

#include <gtest/gtest.h>

namespace {

constexpr double K = InternalUnitsFactor;
// Red sits in the lowest byte and blue in the highest, the order in which ColorAt puts its result
// together.
constexpr uint32_t Red = 0x0000FF, Green = 0x00FF00, Blue = 0xFF0000, White = 0xFFFFFF, Black = 0;

uint32_t ColorAt(const CVX_GraphicsContext& context, int x, int y)
{
    // Rows are a stride apart, which may be more than four bytes times the width. Within a pixel
    // blue comes first and red third, so the bytes are swapped to match the constants above.
    // Nothing checks x and y against the size.
    const uint8_t* pixel = cairo_image_surface_get_data(context.Surface()) + y * context.GetStride() + 4 * x;
    return pixel[2] | pixel[1] << 8 | pixel[0] << 16;
}

ObjectPtr MakeRectangle(double x, double y, double width, double height, uint32_t color)
{
    auto shape = std::make_unique<CVX_VornObjectShape>();
    // The path takes two corners, not a corner and a size. Arguments are in inches and K turns
    // them into internal units.
    shape->Path().AddRectangle({x * K, y * K, (x + width) * K, (y + height) * K});
    shape->SetFillColor(CVX_VornColor::FromColorRef(color));
    shape->SetStrokeType(StrokeType::None);
    return shape;
}

struct Sheet : CVX_GraphicsContext {
    Sheet(int width, int height)
    {
        Create(width, height, SurfaceKind::Picture);
        FillAll(White);
    }
};

} // namespace

// Half an inch of overlap on both sides makes the tile reach from -0.5 to 1.5 inches. Over 200
// pixels that is 100 to the inch, so the design, which begins at 0, starts at pixel 50: 45 is
// still white and 55 is red. The overlap of rows has a size too but isn't switched on, so the
// height stays one inch.
TEST(Previews, ATileShowsWhatItCuts)
{
    const ObjectPtr design = MakeRectangle(0, 0, 4, 1, Red);
    const CVX_VornTilingData_Tile tile = {{0, 0, 96, 96}};
    CVX_VornTileSettings tiling;
    tiling.column_overlap = tiling.row_overlap = 0.5;
    tiling.column_overlap_on = true;

    Sheet sheet(200, 100); // the tile is two inches wide with its overlaps
    DrawObjectsInTileRect({design.get()}, tile, tiling, sheet, {0, 0, 200, 100});
    EXPECT_EQ(ColorAt(sheet, 45, 50), White);
    EXPECT_EQ(ColorAt(sheet, 55, 50), Red);
    EXPECT_EQ(ColorAt(sheet, 199, 50), Red);

    Sheet narrow(200, 100); // nothing lies beside it
    // Now the tile is one inch square in a sheet twice as wide. It keeps its proportions and is
    // centred, from 50 to 150, so 160 stays white although the design goes on there.
    tiling.column_overlap_on = false;
    DrawObjectsInTileRect({design.get()}, tile, tiling, narrow, {0, 0, 200, 100});
    EXPECT_EQ(ColorAt(narrow, 100, 50), Red);
    EXPECT_EQ(ColorAt(narrow, 160, 50), White);
}

TEST(Previews, TilesLieOverTheDesign)
{
    CVX_VornTileSettings tiling;
    for (int i = 0; i < 3; ++i)
        tiling.tiles.push_back({{96 * i, 0, 96 * (i + 1), 96}});
    tiling.tiles[1].active = false;
    tiling.current_tile = 2;
    tiling.column_overlap = 0.25;
    tiling.column_overlap_on = true;
    CVX_VornPreviewList list;
    list.tiling = &tiling;
    // Four pixels to a unit: tiles meet at 384 and 768, and an overlap of a quarter inch is 24
    // units or 96 pixels.
    Sheet sheet(288 * 4, 96 * 4);
    DrawObjectListPreview(list, sheet, {0, 0, 288 * 4, 96 * 4}, DrawStrokes | DrawFills);
    DrawTileLayout(list, sheet);
    // Looks at ten rows and at the pixel columns on both sides of x, since a line may have gaps
    // and may be blended over two columns.
    const auto has = [&](uint32_t color, int x) { // somewhere around a column
        for (int y = 100; y < 110; ++y) {
            for (int near = x - 1; near <= x; ++near) {
                const uint32_t found = ColorAt(sheet, near, y);
                const uint32_t others = found & ~color;
                // The wanted channel must hold something while the other two stay below 140. White
                // fails, as its other channels are 255; a line half mixed with white, with others
                // near 127, passes.
                if ((found & color) != 0 && std::max({others & 255, others >> 8 & 255, others >> 16}) < 140)
                    return true;
            }
        }
        return false;
    };
    EXPECT_EQ(ColorAt(sheet, 192, 50), White);
    // The middle of the second tile, which is inactive, is darkened.
    EXPECT_LT(ColorAt(sheet, 384 + 192, 50) & 255, 60u); // isn't cut
    EXPECT_TRUE(has(Red, 384));
    // The current tile is the third, and its left side lies at 768.
    EXPECT_TRUE(has(Green, 768));
    EXPECT_TRUE(has(Blue, 384 + 96)); // the first tile reaches over the second
    EXPECT_TRUE(has(Blue, 768 - 96));
    EXPECT_TRUE(has(Blue, 288 * 4)); // lines on a side go on once there was one
    EXPECT_FALSE(has(Blue, 192));
}

TEST(Previews, TheMatHasItsGrid)
{
    CVX_VornProject project;
    CVX_VornMatPreviewRenderer renderer;
    renderer.scale = 0.5;
    renderer.no_margins = true;
    // The mat is measured in whole inches: 12.7 counts as 12, and 12 * 96 * 0.5 gives 576 pixels.
    // Grid lines are then 48 apart, with a black one in the middle at column 6.
    ASSERT_TRUE(renderer.Render(12.7, 6, true, project));
    const CVX_GraphicsContext& mat = renderer.context;
    EXPECT_EQ(mat.Width(), 576);
    EXPECT_EQ(mat.Height(), 288);
    for (int column = 1; column < 12; ++column)
        EXPECT_EQ(ColorAt(mat, 48 * column, 130), column == 6 ? Black : 0x5A5A5A) << column;
    // Halfway between two lines, and row 130 lies between the horizontal ones at 96 and 144.
    EXPECT_EQ(ColorAt(mat, 24, 130), White);

    // With false the sides change places, so the width comes from the 6 inches: 6 * 48 = 288.
    ASSERT_TRUE(renderer.Render(12, 6, false, project));
    EXPECT_EQ(renderer.context.Width(), 288);
    // At this scale it would be 57600 pixels wide, so the renderer has to reduce it.
    ASSERT_TRUE(renderer.Render(1200, 1200, true, project)); // the largest there is
    EXPECT_LE(renderer.context.Width(), 8000);

    renderer.scale = 1;
    renderer.no_margins = false;
    ASSERT_TRUE(renderer.Render(2, 2, true, project));
    // A margin of 72 pixels on each side joins the two inches of mat.
    EXPECT_EQ(renderer.context.Width(), 2 * 96 + 2 * 72);
    EXPECT_EQ(ColorAt(renderer.context, 5, 5), White);
    // Draws into the context that Render left behind, so it needs a Render before it. The margin,
    // white until now, turns dark.
    renderer.DrawMat(project);
    EXPECT_EQ(ColorAt(renderer.context, 5, 5), 0x363636u);
}

TEST(Previews, ADocumentIsKnownByItsFirstPage)
{
    CVX_VornProject project;
    CVX_GraphicsContext surface;
    surface.Create(240, 240, SurfaceKind::Picture);
    CVX_VornVtelPreviewRenderer renderer;
    renderer.Draw(project, surface); // without any page
    EXPECT_EQ(ColorAt(surface, 0, 0), 0x363636u);
    EXPECT_EQ(ColorAt(surface, 120, 120), White);

    // The second page differs in colour alone, so green in the picture would mean that the wrong
    // page was taken.
    for (const uint32_t color : {Red, Green}) {
        auto page = std::make_unique<CVX_VornPage>(project);
        page->AddObject(MakeRectangle(5, 5, 2, 1, color), false, nullptr);
        project.AddPage(std::move(page));
    }
    renderer.Draw(project, surface);
    // The rectangle lies far from the page's corner and yet reaches nearly to the side of the
    // picture: the view is fitted to the objects. Being twice as wide as high, it leaves row 30
    // free.
    EXPECT_EQ(ColorAt(surface, 10, 120), Red);
    EXPECT_EQ(ColorAt(surface, 120, 30), White);
    renderer.framed = false;
    renderer.background = Blue;
    renderer.Draw(project, surface);
    // Without the frame the drawing starts exactly at pixel 4, and the given background shows
    // outside it.
    EXPECT_EQ(ColorAt(surface, 4, 120), Red);
    EXPECT_EQ(ColorAt(surface, 3, 120), Blue);

    const TemporaryFolder folder;
    const CVX_FilePath file(folder.Path(L"preview.png"));
    EXPECT_TRUE(RenderProjectPreview(project, file));
    CVX_ImagePng saved;
    ASSERT_TRUE(saved.LoadFile(file));
    EXPECT_EQ(saved.width, 240);
    // The folder doesn't exist and isn't created, so saving has to report failure.
    EXPECT_FALSE(RenderProjectPreview(project, CVX_FilePath(folder.Path(L"missing/preview.png"))));
}

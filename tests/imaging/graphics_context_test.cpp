/*
 * Draws on small surfaces and compares single pixels with values worked out by hand. Contexts are
 * read back through CopyToImage, which yields red, green, blue and alpha with the colors already
 * multiplied by alpha; bitmaps are read straight from their memory, where a pixel is one 32-bit
 * number with alpha on top. The tests also call methods on contexts and bitmaps that hold no
 * surface yet, which must do no harm. Saved files go into a temporary folder and come back through
 * the PNG reader.
 */
#include "imaging/graphics_context.h"

#include "geometry/point.h"
#include "imaging/codecs/image_bmp.h"
#include "imaging/codecs/image_png.h"
#include "imaging/fixtures.h"
#include "imaging/gdi_font.h"
#include "imaging/offscreen_bitmap.h"

#include <gtest/gtest.h>

namespace {

// Color arguments hold red in the lowest byte, unlike the pixels in bitmap memory, where the same
// red reads 0xFFFF0000.
constexpr uint32_t Red = 0x0000FF, Blue = 0xFF0000, White = 0xFFFFFF;

// Copies the whole surface for one pixel, which is fine at these sizes.
Bytes PixelOf(const CVX_GraphicsContext& context, int x, int y)
{
    CVX_Image image;
    context.CopyToImage(image);
    return Pixel(image, x, y);
}

// The columns that text or lines have touched.
std::pair<int, int> DrawnColumns(const CVX_GraphicsContext& context)
{
    CVX_Image image;
    context.CopyToImage(image);
    // Start values that any hit replaces; an empty surface gives {width, -1}.
    int first = image.width, last = -1;
    for (int y = 0; y < image.height; ++y)
        for (int x = 0; x < image.width; ++x)
            if (Pixel(image, x, y)[3] > 100) {
                // The alpha limit of 100 leaves out the faint fringes of antialiased edges.
                first = std::min(first, x);
                last = std::max(last, x);
            }
    return {first, last};
}

} // namespace

TEST(GraphicsContext, KeepsASurfaceOfTheSameSize)
{
    CVX_GraphicsContext context;
    context.FillAll(Red); // nothing there yet
    // A size of 0 is raised to 1 instead of being refused.
    ASSERT_TRUE(context.Create(0, 0, SurfaceKind::Picture));
    EXPECT_EQ(SIZE(context.Width(), context.Height()), SIZE(1, 1));
    context.FillAll(Red);
    // The size is the same, so the red pixel drawn before must survive although another kind is
    // asked for.
    ASSERT_TRUE(context.Create(1, 1, SurfaceKind::Window));
    EXPECT_EQ(context.BitsPerPixel(), 32);
    EXPECT_EQ(PixelOf(context, 0, 0), Bytes({255, 0, 0, 255}));
    // An unknown kind fails, but the new size is already stored. The fill after it runs without a
    // usable surface.
    EXPECT_FALSE(context.Create(5, 6, SurfaceKind(9)));
    EXPECT_EQ(context.Width(), 5);
    context.FillRect({0, 0, 5, 6}, Red);
    // Cairo image surfaces end at 32,767 pixels a side.
    EXPECT_FALSE(context.Create(40'000, 10, SurfaceKind::Picture));
    // Succeeds without providing any pixels, so the copy below has to fail.
    EXPECT_TRUE(context.Create(10, 10, SurfaceKind::Nothing));
    context.FillAll(Red);
    CVX_Image image;
    EXPECT_FALSE(context.CopyToImage(image));
}

TEST(GraphicsContext, FillsAreas)
{
    CVX_GraphicsContext context;
    context.Create(40, 40, SurfaceKind::Picture);
    context.FillRect({0, 0, 20, 20}, Red);
    // Covers the right half of column 20, so blue and alpha both come out as 128 there.
    context.FillRectF({20.5, 0, 22, 20}, Blue);
    EXPECT_EQ(PixelOf(context, 19, 19), Bytes({255, 0, 0, 255}));
    EXPECT_EQ(PixelOf(context, 20, 5), Bytes({0, 0, 128, 128}));
    // Right and bottom edges are exclusive: row 19 is the last red one.
    EXPECT_EQ(PixelOf(context, 0, 20), Bytes({0, 0, 0, 0}));
    context.Clear();
    EXPECT_EQ(PixelOf(context, 10, 10), Bytes({0, 0, 0, 0}));
    context.FillRoundedRect({0, 0, 40, 40}, 15, Red);
    EXPECT_EQ(PixelOf(context, 0, 0)[3], 0);
    EXPECT_EQ(PixelOf(context, 39, 39)[3], 0);
    EXPECT_EQ(PixelOf(context, 20, 0)[3], 255);

    context.Clear();
    cairo_pattern_t* gradient = cairo_pattern_create_linear(0, 0, 40, 0);
    cairo_pattern_add_color_stop_rgb(gradient, 0, 0, 0, 0);
    cairo_pattern_add_color_stop_rgb(gradient, 1, 1, 1, 1);
    // This path has to outlive the choice of the gradient, because Clip then takes its area from
    // it. Without the clip, FillAll would turn row 30 red as well.
    cairo_rectangle(context.Cairo(), 0, 0, 40, 20);
    context.SetGradientSource(gradient, true);
    context.Clip(false);
    context.FillAll(Red);
    context.Restore();
    cairo_pattern_destroy(gradient);
    // One Restore must undo the clip and leave no saved state open.
    EXPECT_EQ(context.save_depth, 0);
    EXPECT_EQ(PixelOf(context, 20, 10), Bytes({255, 0, 0, 255})); // the kept path is the clip path
    EXPECT_EQ(PixelOf(context, 20, 30)[3], 0);
}

TEST(GraphicsContext, ExchangesPixelsWithPictures)
{
    for (const SurfaceKind kind : {SurfaceKind::Picture, SurfaceKind::Window}) {
        CVX_GraphicsContext context;
        context.Create(30, 20, kind);
        context.FillAll(Blue);
        const CVX_Image picture = MakePicture(20, 10, 24), gray = MakePicture(2, 2, 8);
        context.DrawImage(picture, 15, 12);
        context.DrawImage(gray, 0, 0, true);
        CVX_Image image;
        ASSERT_TRUE(context.CopyToImage(image));
        // The picture starts at (15, 12), so the surface corner (29, 19) shows its pixel (14, 7);
        // the rest is cut off. A 24-bit picture is drawn opaque, hence the 255.
        Bytes expected = Pixel(picture, 14, 7);
        expected.push_back(255);
        EXPECT_EQ(Pixel(image, 29, 19), expected);
        EXPECT_EQ(Pixel(image, 14, 19), Bytes({0, 0, 255, 255}));
        EXPECT_EQ(Pixel(image, 1, 0)[0], Pixel(gray, 1, 1)[0]); // its last row first
    }
    CVX_GraphicsContext context;
    context.Create(1, 1, SurfaceKind::Picture);
    // Three equal color bytes make the test independent of the channel order in cairo's memory.
    const Bytes premultiplied = {64, 64, 64, 128};
    std::copy(premultiplied.begin(), premultiplied.end(), cairo_image_surface_get_data(context.Surface()));
    // Cairo has to be told about pixels written behind its back.
    cairo_surface_mark_dirty(context.Surface());
    EXPECT_EQ(PixelOf(context, 0, 0), premultiplied);
    // CreateImage divides the alpha out again: 64 * 255 / 128 = 127.5, cut to 127.
    EXPECT_EQ(Pixels(*context.CreateImage()), Bytes({127, 127, 127, 128}));
}

TEST(GraphicsContext, SavesPngFilesThatLookLikeTheSurface)
{
    TemporaryFolder folder;
    const CVX_FilePath path(folder.Path(L"a.png"));
    CVX_ImagePng read;
    CVX_GraphicsContext context;
    context.Create(4, 3, SurfaceKind::Picture);
    context.SetSourceRgba(Red, 0.5);
    cairo_paint(context.Cairo());
    context.dpi_x = context.dpi_y = 300;
    // The origin cuts off the column and the row before it, so 4 x 3 is saved as 3 x 2.
    context.origin = {1, 1};
    ASSERT_TRUE(context.SavePng(path));
    ASSERT_TRUE(read.LoadFile(path));
    EXPECT_EQ(SIZE(read.width, read.height), SIZE(3, 2));
    EXPECT_EQ(Pixel(read, 0, 0), Bytes({128, 0, 0, 128})); // premultiplied once, not twice
    // PNG counts pixels per meter: 300 dpi is stored as 11,811, or 299.9994 dpi, so the way back
    // has to round.
    EXPECT_EQ(read.dpiX, 300);

    CVX_GraphicsContext opaque;
    opaque.Create(3, 1, SurfaceKind::Window);
    opaque.FillAll(Blue);
    ASSERT_TRUE(opaque.SavePng(path));
    ASSERT_TRUE(read.LoadFile(path));
    // A window surface is saved without alpha, three bytes a pixel.
    EXPECT_EQ(Pixels(read), Bytes({0, 0, 255, 0, 0, 255, 0, 0, 255}));
}

TEST(GraphicsContext, SavesThumbnails)
{
    TemporaryFolder folder;
    const CVX_FilePath path(folder.Path(L"a.png"));
    const struct {
        SIZE surface, thumbnail;
        // Only the first surface is larger than its thumbnail; the others keep their size and must
        // not be sharpened.
        bool sharpened;
    } cases[] = {{{480, 300}, {240, 150}, true}, {{240, 100}, {240, 100}, false}, {{100, 50}, {100, 50}, false}};
    for (const auto& [surface, thumbnail, sharpened] : cases) {
        CVX_GraphicsContext context;
        context.Create(surface.cx, surface.cy, SurfaceKind::Picture);
        context.FillAll(0x505050);
        context.FillRect({surface.cx / 2, 0, surface.cx, surface.cy}, 0xA0A0A0);
        ASSERT_TRUE(context.SaveThumbnailPng(path));
        CVX_ImagePng read;
        ASSERT_TRUE(read.LoadFile(path));
        EXPECT_EQ(SIZE(read.width, read.height), thumbnail);
        // The second column right of the edge between the two grays. Sharpening overshoots there
        // and makes it brighter than 0xA0; an untouched picture has exactly 0xA0.
        EXPECT_EQ(Pixel(read, thumbnail.cx / 2 + 1, 9)[0] > 0xA0, sharpened) << surface.cx;
    }
}

TEST(GraphicsContext, AlignsText)
{
    CVX_GdiFont font;
    EXPECT_EQ(font.GetSize(), 12);
    ASSERT_TRUE(font.SetSize(20));
    EXPECT_EQ(font.GetSize(), 20);
    std::pair<int, int> columns[3];
    for (int i = 0; i < 3; ++i) {
        // A fresh context for each alignment, so that the columns belong to one drawing.
        CVX_GraphicsContext context;
        context.Create(200, 40, SurfaceKind::Picture);
        context.SelectFont(font);
        context.DrawText(L"HIH", {0, 0, 200, 30}, TextAlignment(i));
        columns[i] = DrawnColumns(context);
    }
    EXPECT_LT(columns[0].first, 5);
    // Centered text leaves equal margins, so its first and last column add up to about the width
    // of 200.
    EXPECT_NEAR(columns[1].first + columns[1].second, 200, 6);
    EXPECT_GT(columns[2].second, 195);
    EXPECT_GT(columns[0].second - columns[0].first, 25);
}

TEST(GraphicsContext, CopiesToOtherSurfaces)
{
    CVX_GraphicsContext source, target;
    source.Create(10, 10, SurfaceKind::Window);
    source.FillAll(Blue);
    source.FillRect({5, 5, 10, 10}, Red);
    target.Create(20, 20, SurfaceKind::Picture);
    CVX_GraphicsContext().PaintRectTo(target); // has no surface: the target stays, and can be drawn on
    // Target position, source position, size: source (4, 4) lands on (8, 8) and is blue, (5, 5)
    // lands on (9, 9) and is red. Three pixels from 8 end at 10, so (11, 11) stays empty.
    source.PaintRegionTo(target, 8, 8, 4, 4, 3, 3);
    EXPECT_EQ(PixelOf(target, 8, 8), Bytes({0, 0, 255, 255}));
    EXPECT_EQ(PixelOf(target, 9, 9), Bytes({255, 0, 0, 255}));
    EXPECT_EQ(PixelOf(target, 11, 11)[3], 0);

    CVX_OffscreenBitmap bitmap;
    ASSERT_TRUE(bitmap.Create(20, 20, 24));
    bitmap.Clear(White);
    // Bitmap pixel (2, 2) must show red, which the source has only from (5, 5) on.
    source.BlitToDC(5, 5, bitmap.Context(), 1, 1, 2, 2);
    const auto pixel = [&](int x, int y) {
        BITMAP rows;
        GetObjectW(bitmap.Bitmap(), rows);
        // Pending drawing must reach the memory before it is read. Pixels take four bytes even
        // though 24 bits were asked for.
        GdiFlush(bitmap.Bitmap(), true);
        uint32_t value = 0;
        std::memcpy(&value, static_cast<uint8_t*>(rows.bmBits) + y * rows.bmWidthBytes + 4 * x, 4);
        return value;
    };
    EXPECT_EQ(pixel(0, 0), 0xFFFFFFFFu);
    EXPECT_EQ(pixel(2, 2), 0xFFFF0000u);

    CVX_GraphicsContext page; // a printer's, or any other device context
    ASSERT_TRUE(page.Create(20, 20, SurfaceKind::PrinterPage, bitmap.Context()));
    page.FillRect({19, 0, 20, 1}, Blue);
    // The page draws into the bitmap's device context and is released before the bitmap is read.
    page.Release();
    EXPECT_EQ(pixel(19, 0), 0xFF0000FFu);
    // A printer page cannot do without a device context.
    EXPECT_FALSE(page.Create(20, 20, SurfaceKind::PrinterPage));
}

TEST(OffscreenBitmap, TakesPicturesAndColors)
{
    CVX_OffscreenBitmap bitmap;
    bitmap.FillRectColor({0, 0, 1, 1}, Red); // nothing there yet
    // Zero and negative sizes are raised to 1 as well.
    ASSERT_TRUE(bitmap.Create(0, -3, 32));
    EXPECT_EQ(SIZE(bitmap.Width(), bitmap.Height()), SIZE(1, 1));
    ASSERT_TRUE(bitmap.Create(4, 4, 32));
    bitmap.Clear(0x646464);
    bitmap.FillRectColor({0, 2, 1, 3}, Blue);
    CVX_ImageBmp image;
    image.Allocate(1, 3, 32);
    // One opaque pixel, one at 51 / 255 = 20 percent and one fully transparent, from top to
    // bottom.
    const Bytes pixels = {200, 0, 50, 255, 200, 0, 50, 51, 9, 9, 9, 0};
    std::copy(pixels.begin(), pixels.end(), image.pixels.begin());

    const auto pixel = [&](int x, int y) {
        const cairo_surface_t* surface = GetBitmapSurface(bitmap.Bitmap());
        GdiFlush(bitmap.Bitmap(), true);
        uint32_t value = 0;
        // A row of four pixels takes 16 bytes.
        std::memcpy(&value, cairo_image_surface_get_data(const_cast<cairo_surface_t*>(surface)) + 16 * y + 4 * x, 4);
        return value;
    };
    image.AlphaBlendToDC(bitmap, 1, 0);
    EXPECT_EQ(pixel(1, 0), 0xFFC80032u);
    // 20 percent of (200, 0, 50) over 80 percent of 100 gives (120, 80, 90), which is 78 50 5A.
    EXPECT_EQ(pixel(1, 1), 0xFF78505Au);
    EXPECT_EQ(pixel(1, 2), 0xFF646464u);
    EXPECT_EQ(pixel(0, 2), 0xFF0000FFu);
    image.CopyToDC(bitmap, 2, 2); // upside down, and its last row lies outside
    // CopyToDC ignores alpha: the pixel with alpha 0 arrives opaque.
    EXPECT_EQ(pixel(2, 2), 0xFF090909u);
    EXPECT_EQ(pixel(2, 3), 0xFFC80032u);

    HBITMAP swatch = MakePicture(10, 2, 24).CreateDib24(15, 3);
    BITMAP rows;
    ASSERT_TRUE(GetObjectW(swatch, rows));
    const auto* first = static_cast<const uint32_t*>(rows.bmBits);
    // The 10 columns are centered in 15 with (15 - 10) / 2 = 2 white ones before them, so the
    // picture fills columns 2 to 11 and column 12 is white again.
    EXPECT_EQ(first[1], 0xFFFFFFFFu);
    EXPECT_EQ(first[2], 0xFF003264u); // red 0, green 50, blue 100
    EXPECT_EQ(first[12], 0xFFFFFFFFu);
    // The caller owns the bitmap, and its memory is readable only until here.
    DeleteObject(swatch);
}

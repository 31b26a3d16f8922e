/*
 * Runs bitmap tracers over small generated pictures and checks the outlines, colour layers,
 * palettes and SVG text that come out. The helpers paint rectangles into an image, trace it and
 * reduce the result to something easy to compare: left edges of subpaths, a share of wrong pixels
 * or a list of colours. The tracer classes return a status and leave their shape in a result
 * member, while TracePicture hands back outlines and palette together. Tests that need a file
 * write it into a temporary folder, then read its text or import it again.
 */
#include "formats/svg/importer.h"
#include "imaging/codecs/image_jpg.h"
#include "imaging/graphics_context.h"
#include "imaging/image.h"
#include "operations/tracing/picture_trace.h"
#include "operations/tracing/tracer.h"
#include "testing/disk.h"

#include <gtest/gtest.h>

namespace {

// The ground value goes into each byte, not each pixel, so a picture of 24 or 32 bits comes out
// grey, with its fourth byte, if it has one, set to the same value.
CVX_Image Picture(int width, int height, int bits = 8, int ground = 255)
{
    CVX_Image image;
    image.Allocate(width, height, bits);
    std::ranges::fill(image.pixels, ground);
    return image;
}

// Right and bottom are exclusive: {10, 10, 20, 20} covers pixels 10 to 19 both ways. Nothing is
// clipped, so the area must lie within the image.
void Paint(CVX_Image& image, const CVX_Rect& area, int value)
{
    for (int y = area.top; y < area.bottom; ++y)
        std::fill_n(image.Row(y) + area.left * image.BytesPerPixel(), area.Width() * image.BytesPerPixel(), value);
}

CVX_TraceParams Whole(const CVX_Image& image)
{
    CVX_TraceParams params;
    params.SetCrop(0, 0, image.width, image.height);
    return params;
}

// A status other than Traced marks the test as failed but does not stop it. The result is moved
// out because the tracer is usually a temporary that ends with the call.
ObjectPtr Trace(const CVX_Image& image, const CVX_TraceParams& params, CVX_TraceBitmap4&& tracer = {})
{
    EXPECT_EQ(tracer.Trace(image, {}, params), Traced);
    return std::move(tracer.result);
}

// The edges keep the order of the subpaths, so comparing the list checks the order of the outlines
// as well as their places.
std::vector<int> LeftEdges(const CVX_VornObject& shape)
{
    std::vector<int> edges;
    for (const auto& subpath : shape.Path().Subpaths())
        edges.push_back(static_cast<int>(std::lround(subpath->GetBounds().left)));
    return edges;
}

// Of the picture's dark pixels, how many the object gets wrong when it is drawn
double ShareMissed(CVX_VornObject& object, const CVX_Image& image)
{
    CVX_GraphicsContext context;
    context.Create(image.width, image.height, SurfaceKind::Mask);
    object.Draw(context, DrawFills);
    // Cairo may still hold back drawing, so the surface is flushed before its bytes are read
    // directly.
    cairo_surface_flush(context.Surface());
    const uint8_t* drawn = cairo_image_surface_get_data(context.Surface());
    double dark = 0, wrong = 0;
    for (int y = 0; y < image.height; ++y) {
        for (int x = 0; x < image.width; ++x) {
            // The first byte of a pixel is enough because the pictures compared here are grey.
            const bool is_dark = image.Row(y)[x * image.BytesPerPixel()] < 128;
            dark += is_dark;
            // The two scales run opposite ways: dark is a low value in the picture, while covered
            // is a high value in the mask. Light pixels that were drawn over count as wrong too,
            // so the share can exceed 1.
            wrong += is_dark != (drawn[y * context.GetStride() + x] >= 128);
        }
    }
    // The picture needs at least one dark pixel, or there is nothing to divide by.
    return wrong / dark;
}

// Of the logo as a JPG
std::vector<PaletteColor> FindLayerColors(const CVX_Image& logo)
{
    CVX_ImageJpg read;
    // Going through a lossy JPG is the point: it scatters slightly wrong colours around the edges,
    // which the search for layers must not take for colours of their own.
    EXPECT_TRUE(LoadJpegFromMemory(read, *EncodeJpeg(logo, {.quality = 60})));
    CVX_Image picture;
    picture.Allocate(read.width, read.height, 32);
    CopyPixels(read.pixels.data(), 24, picture.pixels.data(), 32, size_t(read.width) * read.height);
    CVX_TraceParams params;
    params.mode = TraceMode::ColorLayers;
    return TracePicture(picture, params, {}).palette;
}

// Rings around (100, 60), from 1 to 255 in brightness and about 44 pixels apart (7 times 2 pi).
// The centre is off the middle on purpose: turned upside down it would lie near y 139, and a
// comparison with the source would fail.
CVX_Image Waves(int bits)
{
    CVX_Image image = Picture(300, 200, bits);
    for (int y = 0; y < image.height; ++y) {
        for (int x = 0; x < image.width; ++x)
            Paint(image, {x, y, x + 1, y + 1}, int(128 + 127 * std::sin(std::hypot(x - 100, y - 60) / 7)));
    }
    return image;
}

} // namespace

TEST(Tracing, TheTraceCoversItsSource)
{
    const CVX_Image image = Waves(8);
    EXPECT_LT(ShareMissed(*Trace(image, Whole(image)), image), 0.03);
}

TEST(Tracing, HolesComeBeforeWhatLiesInThem)
{
    CVX_Image image = Picture(130, 60);
    // The values 127 and 128 sit on either side of the threshold: the first is traced as dark, the
    // second becomes a hole.
    Paint(image, {2, 2, 100, 50}, 127);
    Paint(image, {10, 10, 40, 40}, 128);
    Paint(image, {20, 20, 30, 30}, 0);
    Paint(image, {60, 10, 90, 40}, 255);
    Paint(image, {110, 2, 125, 20}, 0);
    Paint(image, {120, 55, 121, 56}, 0); // a speck
    CVX_TraceParams params = Whole(image);
    // The outer edge at 2 comes first, then both of its holes at 10 and 60, then the island at 20
    // inside the first hole, and last the separate shape at 110. The speck of one pixel is left
    // out.
    EXPECT_EQ(LeftEdges(*Trace(image, params)), (std::vector{2, 10, 60, 20, 110}));

    // The island stands 10 pixels away from the edge of its hole on each side, within the
    // tolerance of 11, and is dropped. The holes lie just as close to the outer edge, 8 to 10
    // pixels, yet they stay.
    params.doubleLineTolerance = 11;
    EXPECT_EQ(LeftEdges(*Trace(image, params)), (std::vector{2, 10, 60, 110}));

    // The crop may reach past the picture. The shape at 110 is 5 pixels from the crop's left edge,
    // and the resolution of 144 doubles that to 10.
    params.SetCrop(105, 0, 999, 30);
    params.resolution = 144;
    EXPECT_EQ(LeftEdges(*Trace(image, params)), std::vector{10});
    // An empty crop gives an object without paths, but an empty image gives no object at all. The
    // status is Traced in both cases, so callers have to check the pointer.
    params.SetCrop(0, 0, 0, 0);
    EXPECT_TRUE(Trace(image, params)->IsEmpty());
    EXPECT_FALSE(Trace({}, params));
}

TEST(Tracing, MasksAndHulls)
{
    CVX_Image image = Picture(60, 40, 8, 0);
    // Both 0 and 1 would be dark by the usual threshold. With an exact mask the value 1 stands out
    // from the ground of 0, and just the square is traced.
    Paint(image, {10, 10, 20, 20}, 1);
    CVX_TraceParams params = Whole(image);
    params.exactMask = true;
    EXPECT_EQ(LeftEdges(*Trace(image, params)), std::vector{10});

    image = Picture(60, 40);
    params.mode = TraceMode::OutlineHull;
    EXPECT_TRUE(Trace(image, params)->IsEmpty());
    Paint(image, {10, 10, 20, 20}, 0);
    Paint(image, {30, 10, 40, 20}, 0);
    const ObjectPtr hull = Trace(image, params);
    // One hull spans both squares. It runs through the outermost dark pixels themselves, hence 39
    // and 19 rather than the exclusive edges 40 and 20.
    EXPECT_EQ(hull->GetBounds(), (Bounds{10, 10, 39, 19}));
    EXPECT_TRUE(hull->Path().Subpaths().at(0)->closed);
}

TEST(Tracing, ColorLayers)
{
    CVX_Image image = Picture(90, 30, 24, 200);
    Paint(image, {0, 0, 30, 30}, 10);
    Paint(image, {30, 0, 60, 30}, 100);
    CVX_TraceParams params = Whole(image);
    // The colour tracer takes its layers from the image's palette and refuses a picture that has
    // none.
    EXPECT_EQ(CVX_TraceBitmap4Color().Trace(image, {}, params), TraceWithoutPalette);
    image.palette = {{1, 2, 3}, {10, 10, 10}, {100, 100, 100}, {200, 200, 200}}; // the first is nowhere
    // Captures by reference, so each call traces with the parameters as they stand at that moment.
    const auto layers = [&] {
        std::wstring text;
        // The group is held by the loop's own variable; without it the children would be walked
        // after their owner was gone.
        for (const ObjectPtr group = Trace(image, params, CVX_TraceBitmap4Color());
             const ObjectPtr& layer : group->Children()) {
            CVX_VornColor color;
            layer->GetFillColor(color);
            // The low byte is enough to tell greys apart. The absolute value keeps a left edge a
            // hair below zero from printing as "-0".
            text += Format(L"%s:%d %.0f-%.0f ", layer->name.GetText(), color.ToColorRef() & 255,
                           std::abs(layer->GetBounds().left), layer->GetBounds().right);
        }
        return text;
    };
    // By default layers are stacked and the last one is dropped: 200 is missing, and 100 reaches
    // from 0 to 60, beneath the layer of 10, though it shows just from 30 to 60.
    EXPECT_EQ(layers(), L"1:100 0-60 2:10 0-30 ");
    params.stackLayers = params.dropLastLayer = false;
    // Index 2 of the palette is the grey 100. Without it, and unstacked, 200 and 10 each keep
    // their own third of the picture.
    params.colourMask[2] = false;
    EXPECT_EQ(layers(), L"1:200 60-90 2:10 0-30 ");

    const TemporaryFolder folder;
    const CVX_FilePath file(folder.Path(L"layers.svg"));
    params.writeSvg = true;
    EXPECT_EQ(CVX_TraceBitmap4Color().Trace(image, file, params), Traced);
    EXPECT_NE(file.ReadAll()->find("fill:#C8C8C8;stroke:#C8C8C8;"), std::string::npos);
    EXPECT_EQ(CVX_VornObjectImporterSvg().Import(file)->GetChild(0)->Children().size(), 2u);
}

TEST(Tracing, AScanInTwoColorsBecomesTwoLayers)
{
    CVX_GraphicsContext context;
    context.Create(300, 200, SurfaceKind::Picture);
    context.FillAll(0xECF3F6);
    cairo_t* cairo = context.Cairo();
    cairo_arc(cairo, 80.3, 90.6, 60, 0, 2 * M_PI);
    context.SetSourceRgb(0x2D1EBE);
    cairo_fill(cairo);
    context.SetSourceRgb(0x181619);
    cairo_arc(cairo, 220.4, 80.2, 50, 0, 2 * M_PI);
    cairo_fill(cairo);
    cairo_set_line_width(cairo, 2.5); // as thin as lettering
    for (int i = 0; i < 12; ++i) {
        cairo_move_to(cairo, 20.3 + 20 * i, 170);
        cairo_line_to(cairo, 27.3 + 20 * i, 190);
    }
    cairo_stroke(cairo);
    CVX_Image scan;
    ASSERT_TRUE(context.CopyToImage(scan));
    uint32_t state = 1;
    // The fixed seed gives the same noise on each run. The top three bits make 0 to 7, so a byte
    // shifts by -4 to 3. The sum is unsigned and may wrap, but clamping it as an int turns 0 - 4
    // back into -4 and then 0.
    for (uint8_t& each : scan.pixels) // noise
        each = static_cast<uint8_t>(std::clamp<int>(each + ((state = state * 1664525 + 1013904223) >> 29) - 4, 0, 255));

    CVX_TraceParams params;
    params.mode = TraceMode::ColorLayers;
    params.stackLayers = false;
    const PictureTrace traced = TracePicture(scan, params, {});
    ASSERT_TRUE(traced.outlines);
    EXPECT_EQ(traced.palette.size(), 3u) << "with the paper";
    ASSERT_EQ(traced.outlines->Children().size(), 2u);
    // Two discs and twelve strokes make 14. A stroke torn apart, two grown together or a sliver
    // along an edge would change the sum.
    EXPECT_EQ(traced.outlines->GetChild(0)->CountSubpaths(false) + traced.outlines->GetChild(1)->CountSubpaths(false),
              14);
}

TEST(Tracing, NoiseOfAJpgGivesNoColorTwice)
{
    // Orange and the lighter one differ by just 8, 13 and 6, so a search that merges noise too
    // eagerly would make them one.
    const std::array<uint8_t, 3> paper = {255, 255, 255}, orange = {233, 84, 32}, lighter = {241, 97, 38};
    CVX_Image logo = Picture(300, 300, 24);
    for (int y = 0; y < 300; ++y) {
        for (int x = 0; x < 300; ++x) {
            const double away = std::hypot(x - 150, y - 150);
            std::ranges::copy(away > 140 ? paper : away > 70 ? orange : lighter, logo.Row(y) + 3 * x);
        }
    }
    EXPECT_EQ(FindLayerColors(logo).size(), 3u) << "two that are alike stay two";
}

TEST(Tracing, EdgesTakeNoColorFromALogo)
{
    CVX_Image logo = Picture(300, 300, 24);
    const auto paint = [&](const CVX_Rect& area, const std::array<uint8_t, 3>& color) {
        for (int y = area.top; y < area.bottom; ++y) {
            for (int x = area.left; x < area.right; ++x)
                std::ranges::copy(color, logo.Row(y) + 3 * x);
        }
    };
    paint({10, 10, 145, 200}, {6, 79, 140});
    paint({155, 10, 290, 200}, {190, 33, 40});
    paint({10, 210, 290, 290}, {36, 151, 72});
    // The grey patch lies across two coloured areas and the white gap between them. With the white
    // ground that makes five colours, and blends along the edges may not add a sixth or push the
    // grey out.
    paint({110, 120, 190, 170}, {205, 205, 205});
    const std::vector<PaletteColor> colors = FindLayerColors(logo);
    EXPECT_EQ(colors.size(), 5u);
    EXPECT_TRUE(std::ranges::any_of(
        colors, [](PaletteColor color) { return std::abs(color.red - 205) < 5 && std::abs(color.green - 205) < 5; }));
}

TEST(Tracing, SvgText)
{
    CVX_Image image = Picture(20, 22);
    Paint(image, {0, 0, 20, 20}, 0);
    Paint(image, {4, 4, 16, 16}, 255);
    CVX_TraceParams params = Whole(image);
    params.writeSvg = true;
    // With no rounding of corners the path holds straight lines alone, which makes its text
    // predictable.
    params.alphaMax = 0;
    const TemporaryFolder folder;
    const CVX_FilePath file(folder.Path(L"trace.svg"));
    ASSERT_EQ(CVX_TraceBitmap4().Trace(image, file, params), Traced);
    const std::string text = *file.ReadAll();
    // The path starts at the middle of the left side, (0, 10). Closing returns there, so the move
    // by 16 begins the hole at (16, 10), and the hole runs the opposite way round.
    EXPECT_EQ(text.substr(text.find(" width=")),
              " width=\"20pt\" height=\"22pt\" viewBox=\"0 0 20 22\"\n >\n<g transform=\"scale(1.000000,1.000000)\"\n"
              "fill=\"#000000\" stroke=\"none\">\n<path d=\"M0.000 10.000 l0.000 -10.000 10.000 0.000 10.000 0.000 "
              "0.000 10.000 0.000 10.000 -10.000 0.000 -10.000 0.000 0.000 -10.000 z m16.000 0.000 l0.000 -6.000 "
              "-6.000 0.000 -6.000 0.000 0.000 6.000 0.000 6.000 6.000 0.000 6.000 0.000 0.000 -6.000 z \"/>\n"
              "</g>\n</svg>\n");

    const FullDisk full(100);
    EXPECT_EQ(CVX_TraceBitmap4().Trace(image, file, params), TraceNotWritten);
    EXPECT_EQ(CVX_TraceBitmap().Trace(image, file, params), TraceNotWritten);
    // A write that fails must leave the earlier file as it was, not a shortened one.
    EXPECT_EQ(file.ReadAll(), text);
}

TEST(Tracing, AFileComesBackUprightInPixels)
{
    const TemporaryFolder folder;
    const CVX_FilePath file(folder.Path(L"trace.svg"));
    for (const int bits : {8, 24, 32}) {
        const CVX_Image image = Waves(bits);
        ASSERT_EQ(CVX_TraceBitmap().Trace(image, file, {}), Traced);
        const ObjectPtr read = CVX_VornObjectImporterSvg().Import(file, ImportFlag::KeepPosition);
        // A point comes back from the import as 4/3 units, so 300 pixels arrive 400 wide and 0.75
        // brings them to 300 again.
        read->Scale(0.75, 0.75, StoreMatrix); // a pixel is a point
        EXPECT_LT(ShareMissed(*read, image), 0.03) << bits;
    }
}

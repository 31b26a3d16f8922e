/*
 * Renders small SVG drawings to pictures and checks size and colour at chosen pixels. Render keeps
 * its result in picture, and Shows reads from there, so it reports on the latest rendering or
 * import. The tests cover orientation, cropping, dashes, shadows, registration marks and the file
 * formats. Resolution and look carry over from one step to the next within a test, so the order of
 * the steps matters.
 */
#include "document/pictures/picture_files.h"
#include "document/style/line_style.h"
#include "formats/export/exported_page.h"
#include "formats/export/image_export.h"
#include "imaging/graphics_context.h"
#include "imaging/image.h"
#include "imaging/readers/media_importer_registry.h"

namespace {

class ImageExport : public ExportedPage {
protected:
    // At 96 pixels per inch one SVG unit is one pixel, so probes can use the numbers from the
    // drawing.
    ImageExport() { options.resolution = 96; }

    std::pair<int, int> Render() // the size; 0 when it fails
    {
        CVX_GraphicsContext surface;
        picture = RenderPage(project, page, options, surface) ? *surface.CreateImage() : CVX_Image();
        return {picture.width, picture.height};
    }

    // Compares as many channels as color has: three values leave a fourth channel unchecked. A
    // difference of up to 3 passes, so 252 counts as 255. The pixel must lie within the picture.
    testing::AssertionResult Shows(int x, int y, std::vector<int> color) const
    {
        for (size_t i = 0; i < color.size(); ++i) {
            if (const int value = picture.Row(y)[x * picture.BytesPerPixel() + i]; std::abs(value - color[i]) > 3)
                return testing::AssertionFailure() << "channel " << i << " is " << value;
        }
        return testing::AssertionSuccess();
    }

    CVX_VornObject& Red() { return Add("<rect x='96' y='96' width='192' height='96' fill='red'/>"); }

    CVX_Image picture;
    PictureExportOptions& look = options.picture;
};

TEST_F(ImageExport, ShowsTheMatAsItLiesInTheMachine)
{
    project.SetMatSize(6, 4);
    Red();
    // 4 by 6 inches at 96 per inch. Red lies at x 96 to 288 and y 96 to 192, so the first probe
    // hits it and the second is below it.
    EXPECT_EQ(Render(), std::pair(384, 576));
    EXPECT_TRUE(Shows(280, 100, {255, 0, 0, 255}));
    EXPECT_TRUE(Shows(280, 280, {255, 255, 255, 255}));

    project.mat_orientation = MatOrientation::Horizontal;
    look.transparent = true;
    // The size stays, but the page is turned by a quarter. Red now covers x 192 to 288 and y 96 to
    // 288.
    EXPECT_EQ(Render(), std::pair(384, 576));
    EXPECT_TRUE(Shows(200, 280, {255, 0, 0, 255}));
    EXPECT_TRUE(Shows(180, 100, {0, 0, 0, 0}));

    // Given in inches on the page before it is turned: 1 wide and 0.5 high there becomes 48 by 96
    // pixels.
    look.limit = Bounds{1, 1, 2, 1.5};
    EXPECT_EQ(Render(), std::pair(48, 96));
    EXPECT_TRUE(Shows(5, 5, {255, 0, 0}));

    // Would need 24000 by 36000 pixels, which RenderPage is expected to refuse.
    options.resolution = 6000;
    look.limit.reset();
    EXPECT_EQ(Render(), std::pair(0, 0));
}

TEST_F(ImageExport, CropsToWhatIsPrintedOrSelected)
{
    look.crop = true;
    look.border_x = look.border_y = 0.25;
    options.resolution = 300;
    // Nothing is on the page yet, so there is nothing to crop to and rendering fails.
    EXPECT_EQ(Render(), std::pair(0, 0));
    Red().SetSelected(true, true);
    Add("<rect x='500' width='9' height='9'/>").SetCutDrawType(CutDrawType::PrintCutCut);
    // Red is 2 by 1 inches, and a border of 0.25 on both sides makes 2.5 by 1.5, or 750 by 450
    // pixels. The small square with its cut type must not widen this.
    EXPECT_EQ(Render(), std::pair(750, 450));

    Add("<rect x='500' width='9' height='9'/>");
    options.selectedOnly = true;
    project.mat_orientation = MatOrientation::Horizontal;
    EXPECT_EQ(Render(), std::pair(450, 750));
    // The border is 75 pixels wide, so x = 80 is just inside red and x = 70 just outside.
    EXPECT_TRUE(Shows(80, 670, {255, 0, 0}) && Shows(70, 670, {255, 255, 255}));

    look.drop_shadow = true;
    look.shadow_x = -0.5;
    // Half an inch of shadow offset is 150 pixels and adds to the width, although the page is
    // turned: the offset applies to the finished picture.
    EXPECT_EQ(Render(), std::pair(450 + 150 + 7, 750 + 30 + 7));
    EXPECT_TRUE(Shows(230, 80, {255, 0, 0}) && Shows(150, 400, {128, 128, 128}));
}

TEST_F(ImageExport, ADashedOutlineHasItsFill)
{
    project.SetMatSize(4, 4);
    CVX_VornLineStyle dashes{{48, 48}, 2, true};
    CVX_VornObject& red = Red();
    red.SetStrokeType(StrokeType::Color);
    red.SetStrokeColor({});
    red.SetStrokeWidth(8);
    red.SetDashStyle(&dashes, true);
    Render();
    EXPECT_TRUE(Shows(235, 150, {255, 0, 0}));
    // Both probes lie two pixels inside the right edge at 288, where the stroke covers the fill.
    // In the gap the red has to show through.
    EXPECT_TRUE(Shows(286, 100, {0, 0, 0}) && Shows(286, 170, {255, 0, 0})) << "a dash and a gap";
    EXPECT_TRUE(red.GetDashChild()) << "for the next cut";
}

TEST_F(ImageExport, ShadowsAreTranslucentAndSoft)
{
    // Boxes of 9, 9 and 11 have variances of about 6.7, 6.7 and 10. Their sum of 23.3 is close to
    // 25, that of a Gaussian with sigma 5.
    EXPECT_EQ(GetBlurBoxSizes(5), (std::array{9, 9, 11}));
    project.SetMatSize(4, 4);
    Red();
    Add("<rect x='96' y='96' width='96' height='96' fill='lime'/>");
    look.drop_shadow = true;
    look.shadow_color = CVX_VornColor::FromColorRef(0xFF8000);
    Render();
    // The colour value holds blue in its high byte, so the shadow is (0, 128, 255). Half of it
    // over white gives (128, 191, 255), and further out it fades.
    EXPECT_TRUE(Shows(310, 150, {128, 191, 255}));
    EXPECT_TRUE(Shows(336, 150, {195, 225, 255}));
    EXPECT_TRUE(Shows(215, 150, {255, 0, 0}));

    look.shadow_per_object = true;
    Render();
    // Lime lies above red and now casts its own shadow on it: half of (255, 0, 0) and half of (0,
    // 128, 255) give (128, 64, 128).
    EXPECT_TRUE(Shows(215, 150, {128, 64, 128}));
    EXPECT_TRUE(Shows(170, 150, {0, 255, 0}));
}

TEST_F(ImageExport, MarksAreDrawnWhenAskedFor)
{
    UseCutterWithMarks();
    Red();
    // Renders anew and counts channel bytes below 200, not pixels. White adds nothing, so a larger
    // mat doesn't raise the count by itself.
    const auto count_ink = [&] {
        Render();
        return std::ranges::count_if(picture.pixels, [](uint8_t value) { return value < 200; });
    };
    const auto without = count_ink();
    options.withRegMarks = true;
    const auto with_marks = count_ink();
    EXPECT_GT(with_marks, without + 300);
    look.mark_guide_lines = true;
    project.SetMatSize(24, 24);
    EXPECT_GT(count_ink(), with_marks + 100);
}

TEST_F(ImageExport, EveryFormatComesBackWithItsResolution)
{
    RegisterMediaImporters();
    project.SetMatSize(4, 4);
    options.resolution = 48;
    Red();
    for (const PictureFormat format :
         {PictureFormat::Png, PictureFormat::Jpeg, PictureFormat::Bmp, PictureFormat::Tiff}) {
        // The four formats share one file name, so the format comes from the constructor and each
        // round overwrites the last.
        ASSERT_TRUE(CVX_VornImageExport(format).Export(project, &page, file, options));
        ASSERT_TRUE(PictureFiles::ImportPictureFile(file, picture));
        EXPECT_EQ(picture.width, 192);
        // At 48 per inch red covers x 48 to 144 and y 48 to 96. Both probes are well away from its
        // edges, where JPEG would blur the colours.
        EXPECT_TRUE(Shows(100, 72, {255, 0, 0}) && Shows(100, 150, {255, 255, 255})) << int(format);
        // BMP stores whole pixels per metre, and 48 per inch is 1889.76, so the exact value can't
        // come back.
        EXPECT_TRUE(format == PictureFormat::Bmp || picture.dpiX == 48) << int(format);
    }
}

} // namespace

#include "cutting/catalogue/reg_marks.h"
#include "cutting/marks/marks_in_pictures.h"
#include "cutting/marks/marks_layout.h"
#include "document/design_page.h"
#include "foundation/user_folders.h"
#include "imaging/codecs/image_png.h"
#include "imaging/graphics_context.h"
#include "imaging/readers/media_importer_registry.h"
#include "testing/cutters.h"
#include "testing/disk.h"
#include "testing/photographs.h"

namespace {

TEST(IScan, FindsTheWorkAreaInPhotographs)
{
    RegisterMediaImporters();
    ASSERT_TRUE(CreateProductTempFolder());
    const std::pair<TiltedCamera, double> photos[] = {{{0, 0}, 2}, {{-3, 0}, 2}, {{5, 0.08}, 2}, {{2, -0.1}, 3.2}};
    for (const auto& [camera, pixels_per_mm] : photos) {
        SCOPED_TRACE(camera.degrees);
        const ObjectPtr found = ReadIScanImage(camera.Photograph(DrawIScanMat(pixels_per_mm)));
        ASSERT_TRUE(found);
        ExpectBounds(*found->GetChild(0), {20 / 25.4, 20 / 25.4, 283 / 25.4, 283 / 25.4});
        CVX_ImagePng work_area;
        ASSERT_TRUE(work_area.LoadFile(GetTempFilePath(L"iscan.png", true)));
        EXPECT_LT(Distance(FindRedSpot(work_area) * 263, {205, 55}), 1) << "millimetres";
    }

    const CVX_Image mat = DrawIScanMat(2);
    EXPECT_FALSE(ReadIScanImage(DrawIScanMat(2, false)));
    EXPECT_FALSE(ReadIScanImage(DrawIScanMat(2, true, 335))) << "a frame that is too short";
    EXPECT_FALSE(ReadIScanImage({}));
    const FullDisk full(100);
    EXPECT_FALSE(ReadIScanImage(mat)) << "the picture of the reading before is still there";
}

TEST(CameraView, TheMiddleOfAMarkIsFoundHoweverTheSheetLiesAndItsLinesAre)
{
    constexpr double pixels_per_mm = 21;
    for (const double millimeters : {0.15, 0.5, 1.5}) {
        for (const double degrees : {-10, 0, 10}) {
            const Point truly = {211, 163};
            CVX_GraphicsContext context;
            context.Create(480, 360, SurfaceKind::Picture);
            context.FillAll(0xE8E8E8);
            cairo_t* cairo = context.Cairo();
            cairo_translate(cairo, truly.x, truly.y);
            cairo_rotate(cairo, degrees / 180 * M_PI);
            cairo_scale(cairo, pixels_per_mm, pixels_per_mm);
            cairo_set_source_rgb(cairo, 0.1, 0.1, 0.1);
            cairo_set_line_width(cairo, millimeters);
            for (const Point node : {Point{5, 0}, {0, 0}, {0, 5}})
                cairo_line_to(cairo, node.x, node.y);
            cairo_stroke(cairo);
            const CVX_Image photo = *context.CreateImage();
            Point corner;
            ASSERT_TRUE(FindStrongestCorner(photo, corner));
            EXPECT_LT(Distance(FindMiddleOfCorner(photo, corner), truly), 0.1 * pixels_per_mm)
                << millimeters << " mm, " << degrees;
        }
    }
}

using PrintedSheet = DesignPage;

TEST_F(PrintedSheet, IsFoundByItsMarksAndStraightened)
{
    CVX_VornObject& spot = Add(root, MakeRectangle(2, 2, 0.25, 0.25));
    spot.SetFillColor(CVX_VornColor::FromColorRef(0x0000FF));
    Add(root, MakeRectangle(1.5, 1.5, 3, 4));
    CVX_VornRegMarks marks(RegMarksFamily::KnkForce);
    marks.type = 3;
    marks.SetThickness(0.5);
    const CVX_VornRegMarksLayout layout = LayoutRegMarks(marks, *StartCutter(L"knk_force"), project, page);
    CVX_GraphicsContext context;
    context.Create(6 * 96, 7 * 96, SurfaceKind::Picture);
    context.FillAll(0xFFFFFF);
    spot.Draw(context, DrawFills);
    layout.DrawForPrint(context);
    const TiltedCamera camera = {4, 0.1};
    const CVX_Image photo = camera.Photograph(*context.CreateImage());

    // The machine's camera sees a patch around the place where a mark should be.
    const auto find = [&](double x, double y) {
        const Point truly = camera.ToPhoto(Point{x, y} * K, photo);
        const POINT origin = {int(truly.x) - 21, int(truly.y) - 33};
        CVX_Image patch;
        patch.Allocate(56, 56, 24);
        for (int row = 0; row < patch.height; ++row)
            std::copy_n(photo.Row(origin.y + row) + 3 * origin.x, patch.Stride(), patch.Row(row));
        Point corner;
        EXPECT_TRUE(FindStrongestCorner(patch, corner));
        corner += Point(origin.x, origin.y);
        EXPECT_LT(Distance(corner, truly), 5);
        return corner;
    };
    const TemporaryFolder folder;
    const auto [left, top, right, bottom] = marks.area;
    CVX_VornRectifyParams params = {find(left, top),
                                    find(right, top),
                                    find(left, bottom),
                                    find(right, bottom),
                                    3.5,
                                    4.5,
                                    72,
                                    CVX_FilePath(folder.Path(L"sheet.png"))};
    ASSERT_TRUE(RectifyImage(photo, params));
    CVX_ImagePng sheet;
    ASSERT_TRUE(sheet.LoadFile(params.output_file));
    EXPECT_EQ(std::pair(sheet.width, sheet.height), std::pair(252, 324));
    EXPECT_LT(Distance(FindRedSpot(sheet), {0.875 / 3.5, 0.875 / 4.5}), 0.01);

    params.output_file = CVX_FilePath(folder.Path(L"missing/sheet.jpg"));
    EXPECT_FALSE(RectifyImage(photo, params));
    context.FillAll(0xFFFFFF);
    Point corner = {50, 50};
    EXPECT_FALSE(FindStrongestCorner(*context.CreateImage(), corner));
    EXPECT_EQ(corner, Point(50, 50));
}

} // namespace

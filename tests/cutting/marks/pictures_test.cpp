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

namespace {

// Looks at a picture from its middle, turned and from the side.
struct Camera {
    double degrees = 0, tilt = 0;

    Point ToSheet(Point seen, const CVX_Image& picture) const
    {
        const Point middle = Point(picture.width, picture.height) / 2, at = seen - middle;
        const double angle = degrees * M_PI / 180, depth = 1 + tilt * at.y / picture.height;
        const Point turned = {at.x * std::cos(angle) - at.y * std::sin(angle),
                              at.x * std::sin(angle) + at.y * std::cos(angle)};
        return middle + turned / depth;
    }

    Point ToPhoto(Point on_sheet, const CVX_Image& picture) const
    {
        Point seen = on_sheet;
        for (int step = 0; step < 50; ++step)
            seen += on_sheet - ToSheet(seen, picture);
        return seen;
    }

    CVX_Image Photograph(const CVX_Image& picture) const
    {
        CVX_Image photo;
        photo.Allocate(picture.width, picture.height, 24);
        for (int y = 0; y < photo.height; ++y) {
            uint8_t* out = photo.Row(y);
            for (int x = 0; x < photo.width; ++x, out += 3) {
                const Point at = ToSheet(Point(x, y), picture);
                const uint8_t* in = picture.Row(std::clamp(int(at.y + 0.5), 0, picture.height - 1));
                std::copy_n(in + 4 * std::clamp(int(at.x + 0.5), 0, picture.width - 1), 3, out);
            }
        }
        return photo;
    }
};

// The i-scan mat on a table, with a red spot in its work area
CVX_Image DrawMat(double pixels_per_mm, bool all_marks = true)
{
    CVX_GraphicsContext context;
    context.Create(int(430 * pixels_per_mm), int(490 * pixels_per_mm), SurfaceKind::Picture);
    context.FillAll(0x707070);
    cairo_scale(context.Cairo(), pixels_per_mm, pixels_per_mm);
    cairo_translate(context.Cairo(), 60, 60);
    context.FillRectF({-12, -12, 319, 384}, 0xFFFFFF);
    std::vector<Point> marks = {{0, 0}, {100, 0}, {200, 0}, {307, 0}, {0, 186}, {307, 186}, {0, 372}, {307, 372}};
    if (all_marks)
        marks.push_back({150, 372});
    for (const Point at : marks)
        context.FillRectF({at.x - 3, at.y - 3, at.x + 3, at.y + 3}, 0);
    context.FillRectF({12, 59, 295, 342}, 0xA0A0A0);
    context.FillRectF({22 + 200, 69 + 50, 22 + 210, 69 + 60}, 0x0000FF);
    return *context.CreateImage();
}

Point FindRedSpot(const CVX_Image& image) // its middle, in parts of the picture
{
    Point sum;
    int count = 0;
    for (int y = 0; y < image.height; ++y) {
        for (int x = 0; x < image.width; ++x) {
            const uint8_t* pixel = image.Row(y) + x * image.BytesPerPixel();
            if (pixel[0] > 200 && pixel[2] < 80) {
                sum += Point((x + 0.5) / image.width, (y + 0.5) / image.height);
                ++count;
            }
        }
    }
    return sum / count;
}

TEST(IScan, FindsTheWorkAreaInPhotographs)
{
    RegisterMediaImporters();
    ASSERT_TRUE(CreateProductTempFolder());
    const std::pair<Camera, double> photos[] = {{{0, 0}, 2}, {{-3, 0}, 2}, {{5, 0.08}, 2}, {{2, -0.1}, 3.2}};
    for (const auto& [camera, pixels_per_mm] : photos) {
        SCOPED_TRACE(camera.degrees);
        const ObjectPtr found = ReadIScanImage(camera.Photograph(DrawMat(pixels_per_mm)));
        ASSERT_TRUE(found);
        ExpectBounds(*found->GetChild(0), {20 / 25.4, 20 / 25.4, 283 / 25.4, 283 / 25.4});
        CVX_ImagePng work_area;
        ASSERT_TRUE(work_area.LoadFile(GetTempFilePath(L"iscan.png", true)));
        EXPECT_LT(Distance(FindRedSpot(work_area) * 263, {205, 55}), 1) << "millimetres";
    }

    const CVX_Image mat = DrawMat(2);
    EXPECT_FALSE(ReadIScanImage(DrawMat(2, false)));
    EXPECT_FALSE(ReadIScanImage({}));
    const FullDisk full(100);
    EXPECT_FALSE(ReadIScanImage(mat)) << "the picture of the reading before is still there";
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
    const Camera camera = {4, 0.1};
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

/*
 * Draws a green bar and a path step across it into an off-screen picture, then reads single pixels
 * to see that the step covers the bar.
 */
#include "operations/previews.h"

#include "imaging/graphics_context.h"
#include "imaging/image.h"
#include "operations/measuring.h"

TEST(Previews, AStepLiesOverItsObject)
{
    const auto bar = Filled(MakeRectangle(5, 5, 2, 1), 0x00FF00);
    const CVX_VornPathCommand step = {CVX_VornPathCommand::Line, Point{5, 5.505} * K, {}, {}, Point{7, 5.505} * K};
    CVX_VornPreviewList list;
    list.objects = {bar.get()};
    CVX_GraphicsContext context;
    context.Create(200, 200, SurfaceKind::Picture);
    context.FillAll(0);
    DrawObjectListPreview(list, context, {0, 0, 200, 200}, DrawFills);
    DrawPathPreview(list, &step, context, {0, 0, 200, 200});

    const std::unique_ptr<CVX_Image> picture = context.CreateImage();
    // At 100 pixels an inch the bar fills rows 50 to 150 and the step falls in row 100. Byte 400
    // is the red of pixel 100, at 4 bytes each.
    const auto red_and_green = [&](int y) { return std::pair<int, int>(picture->Row(y)[400], picture->Row(y)[401]); };
    EXPECT_EQ(red_and_green(48), std::pair(0, 0));
    EXPECT_EQ(red_and_green(52), std::pair(0, 255));
    EXPECT_EQ(red_and_green(100), std::pair(255, 0));
}

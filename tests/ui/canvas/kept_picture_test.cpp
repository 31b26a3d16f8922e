#include "ui/canvas/kept_picture.h"

#include <gtest/gtest.h>

// cairo may take a hundred times as long for a shape when the clip is more than a box.
TEST(KeptPicture, WhatIsOutOfDateIsDrawnInAFewBoxes)
{
    constexpr int areas = 12;
    const auto area = [](int i) { return CVX_Rect{20 * i, 13 * i, 20 * i + 30, 13 * i + 9}; };
    KeptPicture picture;
    picture.SetSize({300, 200});
    picture.Update([](CVX_GraphicsContext& context) { context.FillAll(0x000000); });
    for (int i = 0; i < areas; ++i)
        picture.Invalidate(area(i));
    int boxes = 0;
    picture.UpdateInBoxes([&](CVX_GraphicsContext& context) {
        cairo_rectangle_list_t* clip = cairo_copy_clip_rectangle_list(context.Cairo());
        EXPECT_EQ(clip->num_rectangles, 1);
        cairo_rectangle_list_destroy(clip);
        context.FillAll(0xFFFFFF);
        ++boxes;
    });
    EXPECT_LE(boxes, 6);
    EXPECT_TRUE(picture.IsUpToDate());
    cairo_surface_flush(picture.context.Surface());
    for (int i = 0; i < areas; ++i) {
        const uint8_t* row =
            cairo_image_surface_get_data(picture.context.Surface()) + (area(i).top + 4) * picture.context.GetStride();
        EXPECT_EQ(row[4 * (area(i).left + 15)], 0xFF) << i;
    }
}

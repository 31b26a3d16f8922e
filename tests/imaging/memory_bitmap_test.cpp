/*
 * Checks that a memory bitmap can be created, replaced, drawn on and destroyed repeatedly.
 */
#include "imaging/memory_bitmap.h"

#include "platform/drawing/drawing.h"

#include <gtest/gtest.h>

TEST(MemoryBitmap, HoldsWhatIsDrawn)
{
    CVX_MemoryBitmap bitmap;
    EXPECT_TRUE(bitmap.Destroy());
    EXPECT_FALSE(bitmap.Create(0, 5));
    ASSERT_TRUE(bitmap.Create(5, 5));
    // Replaces the 5 x 5 bitmap without a Destroy in between.
    ASSERT_TRUE(bitmap.Create(4, 3));
    FillRect(bitmap.GetContext(), {0, 0, 4, 1}, static_cast<HBRUSH>(GetStockObject(WHITE_BRUSH)));
    BITMAP pixels;
    ASSERT_TRUE(GetObjectW(bitmap.GetBitmap(), pixels));
    GdiFlush(bitmap.GetBitmap(), true);
    EXPECT_EQ(pixels.bmWidth, 4);
    EXPECT_EQ(pixels.bmHeight, 3);
    // Only row 0 was filled; the mask leaves out the top byte, which holds no color.
    EXPECT_EQ(*static_cast<uint32_t*>(pixels.bmBits) & 0xFFFFFF, 0xFFFFFFu) << "the first row is the top";
    EXPECT_TRUE(bitmap.Destroy());
    EXPECT_TRUE(bitmap.Destroy());
}

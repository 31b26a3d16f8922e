/*
 * Checks the drawing functions by looking at single pixels and measured sizes. A Sheet joins a
 * 32-bit bitmap to a context. Tests draw through dc and read back through At, which flushes first,
 * or through GetInk, which finds the bounds of all that was drawn. Since a fresh sheet is black,
 * any other colour counts as ink.
 */
#include "platform/drawing/drawing.h"

#include <cairo.h>
#include <gtest/gtest.h>

namespace {

// A bitmap with a context on it.
struct Sheet {
    // The members are set up in the order of their declaration, not of this list. pixels has to
    // stand before bitmap, or its nullptr would wipe out the address that CreateDIBSection has
    // just stored there.
    Sheet(int width, int height) : columns(width), bitmap(CreateDIBSection(width, height, &pixels))
    {
        previous = SelectObject(dc, bitmap);
        // Text then leaves the ground between its letters alone, so GetInk measures the letters
        // and not a filled box.
        SetBkMode(dc, TRANSPARENT);
    }
    ~Sheet()
    {
        // The old bitmap goes back first, so that the context no longer holds ours when both are
        // deleted.
        SelectObject(dc, previous);
        DeleteDC(dc);
        DeleteObject(bitmap);
    }
    uint32_t At(int x, int y)
    {
        // Must come before the read, or drawing that is still held back would be missed. The
        // second argument is true before reading, while CopiesKeepColoursAndEdges passes false
        // after writing pixels itself.
        GdiFlush(bitmap, true);
        // Rows follow each other without a gap, so y * columns + x finds the pixel. The mask drops
        // the highest byte, which is no part of the colour.
        return static_cast<uint32_t*>(pixels)[y * columns + x] & 0xFFFFFF;
    }
    // The smallest rectangle that holds all that isn't black.
    RECT GetInk(int rows)
    {
        // Starts inside out, so that the first pixel found sets all four sides. On a black sheet
        // it stays so and counts as empty. Right and bottom lie one past the last pixel, as usual
        // for a RECT.
        RECT ink{columns, rows, 0, 0};
        for (int y = 0; y < rows; ++y) {
            for (int x = 0; x < columns; ++x) {
                if (At(x, y))
                    ink = {std::min(ink.left, x), std::min(ink.top, y), std::max(ink.right, x + 1),
                           std::max(ink.bottom, y + 1)};
            }
        }
        return ink;
    }

    int columns;
    void* pixels = nullptr;
    HDC dc = CreateCompatibleDC();
    HBITMAP bitmap, previous;
};

HBRUSH WhiteBrush()
{
    return static_cast<HBRUSH>(GetStockObject(WHITE_BRUSH));
}

TEST(Drawing, AreasAndLinesCoverWholePixels)
{
    Sheet sheet(20, 20);
    FrameRect(sheet.dc, {2, 3, 12, 9}, WhiteBrush());
    EXPECT_EQ(sheet.GetInk(20), (RECT{2, 3, 12, 9}));
    EXPECT_EQ(sheet.At(2, 3), 0xFFFFFFu);
    // The frame is one pixel thick, so the next pixel inward is still black.
    EXPECT_EQ(sheet.At(3, 4), 0u);

    const HPEN pen = CreatePen(PS_SOLID, 1, RGB(255, 0, 0));
    SelectObject(sheet.dc, pen);
    MoveToEx(sheet.dc, 0, 15);
    // The end point isn't drawn: the line covers 0 to 9 and leaves 10 black. The row above must
    // stay black too, which shows that a pen of 1 isn't smeared over two rows.
    LineTo(sheet.dc, 10, 15);
    EXPECT_EQ(sheet.At(0, 15), 0xFF0000u);
    EXPECT_EQ(sheet.At(9, 15), 0xFF0000u);
    EXPECT_EQ(sheet.At(10, 15), 0u);
    EXPECT_EQ(sheet.At(5, 14), 0u);
    DeleteObject(pen);
}

TEST(Drawing, AFocusRectangleDrawnTwiceIsGone)
{
    Sheet sheet(20, 20);
    DrawFocusRect(sheet.dc, {1, 1, 19, 19});
    EXPECT_EQ(sheet.At(1, 1), 0xFFFFFFu);
    // The rectangle inverts what is under it, so drawing it again restores the ground.
    DrawFocusRect(sheet.dc, {1, 1, 19, 19});
    EXPECT_TRUE(sheet.GetInk(20).IsEmpty());
}

TEST(Drawing, AContextGoesOnWithAnObjectThatIsDeleted)
{
    Sheet sheet(8, 8);
    const HFONT font = CreateFontIndirectW({.lfHeight = -20});
    const HFONT previous = SelectObject(sheet.dc, font);
    const SIZE size = GetTextExtentPoint32W(sheet.dc, L"Text");
    // The font is still selected. Its handle is dead from here on, as the second call shows, but
    // the context goes on measuring with it and names it once more when another font is selected.
    EXPECT_TRUE(DeleteObject(font));
    EXPECT_FALSE(DeleteObject(font));
    EXPECT_EQ(GetTextExtentPoint32W(sheet.dc, L"Text"), size);
    EXPECT_EQ(SelectObject(sheet.dc, previous), font);
    EXPECT_EQ(SelectObject(sheet.dc, font), nullptr);
    EXPECT_FALSE(DeleteObject(GetStockObject(DEFAULT_GUI_FONT)));
}

TEST(Drawing, CopiesKeepColoursAndEdges)
{
    Sheet from(4, 4), to(16, 16);
    // The two left columns are red and the two right ones blue, all with a highest byte of 0.
    for (int i = 0; i < 16; ++i)
        static_cast<uint32_t*>(from.pixels)[i] = i % 4 < 2 ? 0x00FF0000 : 0x000000FF; // alpha is nothing here
    GdiFlush(from.bitmap, false);
    // Starts at column 1 of the source, so the copy holds one red and one blue column. Column 3 of
    // the target lies outside it and stays black.
    EXPECT_TRUE(BitBlt(to.dc, 1, 1, 2, 2, from.dc, 1, 0));
    EXPECT_EQ(to.At(1, 1), 0xFF0000u);
    EXPECT_EQ(to.At(2, 1), 0x0000FFu);
    EXPECT_EQ(to.At(3, 1), 0u);
    // Each source column becomes four wide: red fills 0 to 7 and blue 8 to 15. The colours on both
    // sides of the edge must be pure, without a blend between them.
    EXPECT_TRUE(StretchBlt(to.dc, 0, 8, 16, 8, from.dc, 0, 0, 4, 4));
    EXPECT_EQ(to.At(7, 8), 0xFF0000u);
    EXPECT_EQ(to.At(8, 15), 0x0000FFu);
    EXPECT_EQ(to.At(0, 7), 0u);
}

TEST(Drawing, FontSizesAreThoseOfLettersOrLines)
{
    Sheet sheet(8, 8);
    const auto measure = [&](int height) {
        const HFONT font = CreateFontIndirectW({.lfHeight = height, .lfFaceName = L"Arial"});
        const HFONT previous = SelectObject(sheet.dc, font);
        const TEXTMETRICW metrics = GetTextMetricsW(sheet.dc);
        SelectObject(sheet.dc, previous);
        DeleteObject(font);
        return metrics;
    };
    // A positive height is that of the whole line. A negative one is that of the letters alone, so
    // the same number gives a taller line.
    EXPECT_NEAR(measure(40).tmHeight, 40, 1);
    EXPECT_GT(measure(-40).tmHeight, 43);
    // The dialogs' units are made from it.
    EXPECT_EQ(GetTextMetricsW(sheet.dc).tmHeight, 13);
}

TEST(Drawing, TextsAreWrappedAlignedAndCut)
{
    Sheet sheet(200, 60);
    SetTextColor(sheet.dc, RGB(255, 255, 255));
    const SIZE plain = GetTextExtentPoint32W(sheet.dc, L"Save");
    RECT area{0, 0, 200, 60};
    // The & marks the letter after it and takes up no room, so the size equals that of plain
    // "Save". DT_CALCRECT shrinks the area to the text and draws nothing.
    EXPECT_EQ(DrawTextW(sheet.dc, L"&Save", area, DT_CALCRECT | DT_SINGLELINE), plain.cy);
    EXPECT_EQ(area, (RECT{0, 0, plain.cx, plain.cy}));

    DrawTextW(sheet.dc, L"Save", RECT{0, 0, 200, 60}, DT_SINGLELINE | DT_RIGHT | DT_VCENTER);
    const RECT ink = sheet.GetInk(60);
    // Two pixels are allowed, because letters don't fill their cells to the edge.
    EXPECT_NEAR(ink.right, 200, 2);
    EXPECT_NEAR((ink.top + ink.bottom) / 2, 30, 2);

    // The width is given and the height is to be found: wrapping keeps to 60 pixels and makes the
    // area at least three lines high.
    area = {0, 0, 60, 0};
    DrawTextW(sheet.dc, L"several words in a narrow place", area, DT_CALCRECT | DT_WORDBREAK);
    EXPECT_GE(area.bottom, 3 * plain.cy);
    EXPECT_LE(area.right, 60);
}

} // namespace

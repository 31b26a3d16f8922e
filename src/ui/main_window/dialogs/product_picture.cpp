/*
 * Paints the program's picture into a bitmap, scaled to the wanted width, and writes the version
 * and two lines of text over it.
 */
#include "ui/main_window/dialogs/product_picture.h"

#include "foundation/version.h"
#include "imaging/gdi_font.h"
#include "platform/system/format.h"
#include "platform/system/resource.h"
#include "platform/windows/pictures.h"
#include "resources/pictures.h"
#include "resources/strings/general.h"

bool DrawProductPicture(CVX_OffscreenBitmap& bitmap, int width, POINT text_place)
{
    const SIZE size = GetPictureSize(picture::Splash);
    if (size.cx == 0)
        return false;
    width = width > 0 ? width : size.cx;
    // The height follows the width in proportion: a picture of 720 x 576 drawn 360 wide becomes
    // 288 high.
    if (!bitmap.Create(width, size.cy * width / size.cx, 32))
        return false;
    DrawPicture(bitmap.Context(), picture::Splash, {0, 0, bitmap.Width(), bitmap.Height()});

    CVX_GdiFont font;
    font.SetSize(10);
    font.SelectIntoContext(bitmap.Context());
    SetTextColor(bitmap.Context(), RGB(0, 0, 0));
    constexpr int line_height = 14;
    // text_place counts in pixels of the finished bitmap and is not scaled with the picture, so
    // callers choose it for their width.
    int y = text_place.y - font.GetSize();
    for (const std::wstring& line : {Format(L"VERSION %d.%03d", program_version_major, program_version_minor),
                                     ProgramText(text::Quorvanta), ProgramText(text::DesignAndCuttingForCraftAnd)}) {
        TextOutW(bitmap.Context(), text_place.x, y, line);
        y += line_height;
    }
    return true;
}

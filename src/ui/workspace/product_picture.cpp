/*
 * Makes a bitmap of the product picture, scaled to the wanted width, and writes the version and
 * two resource texts on it. It returns false when the picture can't be read or the bitmap can't be
 * made.
 */
#include "ui/workspace/product_picture.h"

#include "foundation/version.h"
#include "imaging/codecs/image_png.h"
#include "imaging/gdi_font.h"
#include "platform/system/format.h"
#include "platform/windows/resource.h"

bool DrawProductPicture(CVX_OffscreenBitmap& bitmap, int width, POINT text_place)
{
    const auto bytes = FindResourceData(L"GFXX", 498);
    CVX_ImagePng picture;
    if (!picture.LoadFromMemory({reinterpret_cast<const char*>(bytes.data()), bytes.size()}))
        return false;
    // A width of 0 or less keeps the picture's own size. Otherwise the height follows: 600 by 400
    // at width 300 becomes 200 high.
    if (width > 0 && width != picture.width)
        picture.Resize(width, picture.height * width / picture.width, true);
    if (!bitmap.Create(picture.width, picture.height, 32))
        return false;
    picture.AlphaBlendToDC(bitmap, 0, 0);

    CVX_GdiFont font;
    font.SetSize(10);
    font.SelectIntoContext(bitmap.Context());
    SetTextColor(bitmap.Context(), RGB(0, 0, 0));
    constexpr int line_height = 14;
    int y = text_place.y - font.GetSize();
    for (const std::wstring& line : {Format(L"VERSION %d.%03d", program_version_major, program_version_minor),
                                     LoadText(61030).value_or(L""), LoadText(61031).value_or(L"")}) {
        TextOutW(bitmap.Context(), text_place.x, y, line);
        y += line_height;
    }
    return true;
}

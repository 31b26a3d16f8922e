/*
 * Holds one GDI font with its description; Recreate replaces both together, and only once the new
 * font exists.
 */
#include "imaging/gdi_font.h"

CVX_GdiFont::CVX_GdiFont()
{
    GetObjectW(GetDefaultFont(), description_);
    description_.lfFaceName = L"Arial";
    SetSize(12);
}

bool CVX_GdiFont::SetSize(int pixels)
{
    LOGFONTW description = description_;
    // Negative means the height of the letters, without the leading above them: 12 is stored as
    // -12.
    description.lfHeight = -pixels;
    return Recreate(description);
}

int CVX_GdiFont::GetSize() const
{
    return -description_.lfHeight;
}

void CVX_GdiFont::SelectIntoContext(HDC context) const
{
    SelectObject(context, font_);
}

bool CVX_GdiFont::Recreate(const LOGFONTW& description)
{
    HFONT font = CreateFontIndirectW(description);
    if (!font)
        return false;
    if (font_)
        DeleteObject(font_);
    font_ = font;
    description_ = description;
    return true;
}

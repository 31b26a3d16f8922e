#include "imaging/gdi_font.h"

#include <cmath>

CVX_GdiFont::CVX_GdiFont()
{
    HDC screen = CreateCompatibleDC();
    dpi_ = GetDeviceCaps(screen, LOGPIXELSY);
    DeleteDC(screen);
    GetObjectW(GetDefaultFont(), description_);
    description_.lfFaceName = L"Arial";
    SetSize(12);
}

bool CVX_GdiFont::SetSize(int pixels)
{
    LOGFONTW description = description_;
    description.lfHeight = -static_cast<int>(std::lround(pixels * dpi_ / 96.0));
    return Recreate(description);
}

int CVX_GdiFont::GetSize() const
{
    return static_cast<int>(0.5 - description_.lfHeight * 96.0 / dpi_);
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

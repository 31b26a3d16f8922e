#include "ui/main_window/dialogs/about_box.h"

#include "resources/strings/general.h"
#include "ui/main_window/dialogs/product_picture.h"

void CVX_XAppAboutBox::OnInitDialog()
{
    constexpr int width = 720;
    SetBackgroundColor(RGB(255, 255, 255));
    SetTextById(text::AboutQuorvantaPLENAR);
    SetWidth(width);
    if (DrawProductPicture(picture_, width, {20, 220}))
        SetHeight(picture_.Height());
    CenterInWindow(nullptr);
}

void CVX_XAppAboutBox::OnPaint(HDC dc)
{
    BitBlt(dc, 0, 0, picture_.Width(), picture_.Height(), picture_.Context(), 0, 0);
}

bool CVX_XAppAboutBox::OnLButtonDown(int, int, UINT)
{
    EndModal(IDOK);
    return true;
}

/*
 * Shows a start window with a picture drawn once and a line of progress text painted over it.
 * OnInitDialog prepares the bitmap, and OnPaint copies it before writing the text, which also
 * wipes the previous line.
 */
#include "ui/main_window/dialogs/splash_screen.h"

#include "platform/system/resource.h"
#include "resources/dialogs/main_window.h"
#include "ui/main_window/dialogs/product_picture.h"

namespace {

constexpr SIZE window_size{720, 576};
constexpr POINT version_place{20, 480}, progress_place{20, 534};

} // namespace

bool CVX_XAppSplashScreen::Show()
{
    if (!CreateModeless(dialog::splash::Template, nullptr))
        return false;
    CVX_Window::Show();
    Update();
    return true;
}

void CVX_XAppSplashScreen::OnInitDialog()
{
    SetWidth(window_size.cx);
    SetHeight(window_size.cy);
    CenterInWindow(nullptr);
    DrawProductPicture(picture_, 0, version_place);
}

void CVX_XAppSplashScreen::OnPaint(HDC dc)
{
    BitBlt(dc, 0, 0, picture_.Width(), picture_.Height(), picture_.Context(), 0, 0);
    SelectObject(dc, GetDefaultFont());
    SetBkMode(dc, TRANSPARENT);
    SetTextColor(dc, RGB(0, 0, 0));
    TextOutW(dc, progress_place.x, progress_place.y, progress_text_);
}

void CVX_XAppSplashScreen::SetProgressText(std::wstring_view text)
{
    progress_text_ = text;
    // The area reaches to the window's lower right corner, so a longer old text vanishes too.
    // Update paints at once, without waiting for the message loop.
    Invalidate(CVX_Rect{progress_place.x, progress_place.y, window_size.cx, window_size.cy});
    Update();
}

void CVX_XAppSplashScreen::SetProgressTextById(TextId string_id)
{
    SetProgressText(ProgramText(string_id));
}

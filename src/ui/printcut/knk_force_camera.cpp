#include "ui/printcut/knk_force_camera.h"

#include "cutting/marks/marks_in_pictures.h"
#include "imaging/image.h"
#include "platform/drawing/theme.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double enlargement = 1.5;
constexpr double steps_per_pixel = 20.0 / 7; // of the camera

} // namespace

void CVX_VornControlKnkForcePrint2CutCamera::LoadPicture(CVX_Image picture)
{
    Clear();
    picture.Resize(static_cast<int>(picture.width * enlargement), static_cast<int>(picture.height * enlargement),
                   false);
    if (picture.IsEmpty() || !picture_.Create(picture.width, picture.height, 32))
        return;
    picture.CopyToDC(picture_, 0, 0);
    crosshair_ = GetMiddle();
    if (FindStrongestCorner(picture, crosshair_))
        crosshair_ = FindMiddleOfCorner(picture, crosshair_);
}

void CVX_VornControlKnkForcePrint2CutCamera::Clear()
{
    picture_.Release();
    Invalidate();
}

void CVX_VornControlKnkForcePrint2CutCamera::MoveCrosshair(Point pixels)
{
    const Point wanted = crosshair_ + pixels, size = GetMiddle() * 2;
    crosshair_ = {std::clamp(wanted.x, 0.0, size.x), std::clamp(wanted.y, 0.0, size.y)};
    Invalidate();
}

Point CVX_VornControlKnkForcePrint2CutCamera::GetCorrection() const
{
    return (crosshair_ - GetMiddle()) / enlargement * steps_per_pixel;
}

POINT CVX_VornControlKnkForcePrint2CutCamera::GetPicturePlace() const
{
    return {(GetWidth() - picture_.Width()) / 2, (GetHeight() - picture_.Height()) / 2};
}

void CVX_VornControlKnkForcePrint2CutCamera::OnLButtonDown(int x, int y, UINT)
{
    const POINT place = GetPicturePlace();
    MoveCrosshair(Point{1.0 * x - place.x, 1.0 * y - place.y} - crosshair_);
}

void CVX_VornControlKnkForcePrint2CutCamera::OnPaint(HDC dc)
{
    constexpr COLORREF red = RGB(0xFF, 0x43, 0x43);
    constexpr int arm = 12, half_width = 2;
    theme::FillArea(dc, GetClientRect(), theme::Gray(0xFF));
    if (!HasPicture())
        return;
    const POINT place = GetPicturePlace();
    BitBlt(dc, place.x, place.y, picture_.Width(), picture_.Height(), picture_.Context(), 0, 0);
    const int x = place.x + static_cast<int>(std::lround(crosshair_.x));
    const int y = place.y + static_cast<int>(std::lround(crosshair_.y));
    theme::FillArea(dc, {x - arm, y - half_width, x + arm + 1, y + half_width + 1}, red);
    theme::FillArea(dc, {x - half_width, y - arm, x + half_width + 1, y + arm + 1}, red);
}

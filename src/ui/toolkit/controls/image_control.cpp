#include "ui/toolkit/controls/image_control.h"

#include "imaging/image.h"
#include "platform/drawing/theme.h"

#include <cstddef>

CVX_ControlImage::CVX_ControlImage() : DrawnControl(L"WNDCLASS_CONTROLIMAGE")
{
    takes_focus_ = false;
}

CVX_Control::Kind CVX_ControlImage::GetKind() const
{
    Kind kind = DrawnControl::GetKind();
    kind.extended_style = WS_EX_CLIENTEDGE;
    return kind;
}

void CVX_ControlImage::SetImage(const CVX_Image& image)
{
    FillColor(background_);
    if (!picture_.Create(image.width, image.height, 32))
        return;
    picture_size_ = {image.width, image.height};
    picture_.Clear(ground_);
    image.AlphaBlendToDC(picture_, 0, 0);
}

bool CVX_ControlImage::SetBitmapDimmed(HBITMAP bitmap)
{
    constexpr int brightness = 25; // of 255
    BITMAP source;
    if (!GetObjectW(bitmap, source) || !picture_.Create(source.bmWidth, source.bmHeight, 32))
        return false;
    picture_size_ = {source.bmWidth, source.bmHeight};
    const HDC dc = CreateCompatibleDC();
    SelectObject(dc, bitmap);
    picture_.Clear(RGB(0, 0, 0));
    AlphaBlend(picture_.Context(), 0, 0, source.bmWidth, source.bmHeight, dc, 0, 0, source.bmWidth, source.bmHeight,
               brightness);
    DeleteDC(dc);
    Invalidate();
    return true;
}

void CVX_ControlImage::FillColor(const CVX_VornColor& color)
{
    ground_ = color.ToColorRef();
    picture_.Release();
    picture_size_ = {};
    Invalidate();
}

CVX_Rect CVX_ControlImage::GetImageRect() const
{
    return FitImage(picture_size_, GetSize());
}

void CVX_ControlImage::OnPaint(HDC dc)
{
    theme::FillArea(dc, GetClientRect(), ground_);
    const CVX_Rect place = GetImageRect();
    SetStretchBltMode(dc, HALFTONE);
    if (!place.IsEmpty())
        StretchBlt(dc, place.left, place.top, place.Width(), place.Height(), picture_.Context(), 0, 0, picture_size_.cx,
                   picture_size_.cy);
}

CVX_Rect FitImage(SIZE picture, SIZE room)
{
    const auto scale = [](int length, int to, int from) { return static_cast<int>(double(length) * to / from + 0.5); };
    if (room.cx < picture.cx)
        picture = {room.cx, scale(picture.cy, room.cx, picture.cx)};
    if (room.cy < picture.cy)
        picture = {scale(picture.cx, room.cy, picture.cy), room.cy};
    const int left = room.cx / 2 - picture.cx / 2, top = room.cy / 2 - picture.cy / 2;
    return {left, top, left + picture.cx, top + picture.cy};
}

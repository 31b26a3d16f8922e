// What the camera of the KNK Force saw, with a crosshair that is to lie on the corner of the mark.
#pragma once

#include "geometry/point.h"
#include "imaging/offscreen_bitmap.h"
#include "ui/toolkit/drawn_control.h"

class CVX_Image;

class CVX_VornControlKnkForcePrint2CutCamera : public DrawnControl {
public:
    CVX_VornControlKnkForcePrint2CutCamera() : DrawnControl(L"WNDCLASS_CONTROLVORNKNKFORCECAMERA") {}

    void LoadPicture(CVX_Image picture); // the crosshair goes to its strongest corner
    void Clear();
    void MoveCrosshair(Point pixels);

    bool HasPicture() const { return picture_.Context(); }
    Point GetCorrection() const; // from its middle to the crosshair, in steps to the right and down

private:
    void OnPaint(HDC dc) override;
    void OnLButtonDown(int x, int y, UINT keys) override;
    bool WantsKey(UINT) const override { return false; }

    Point GetMiddle() const { return Point{1.0 * picture_.Width(), 1.0 * picture_.Height()} / 2; }
    POINT GetPicturePlace() const;

    CVX_OffscreenBitmap picture_; // enlarged
    Point crosshair_;             // in its pixels
};

// A picture in a dialog, made smaller to fit and never larger.
#pragma once

#include "foundation/color.h"
#include "imaging/offscreen_bitmap.h"
#include "ui/toolkit/drawn_control.h"

class CVX_Image;

class CVX_ControlImage : public DrawnControl {
public:
    CVX_ControlImage();

    void SetImage(const CVX_Image& image);
    bool SetBitmapDimmed(HBITMAP bitmap); // darkened to a tenth; false without a bitmap
    void FillColor(const CVX_VornColor& color);
    void ClearImage() { FillColor(background_); }
    void SetBackgroundColor(const CVX_VornColor& color) { background_ = color; } // of the next picture
    CVX_Rect GetImageRect() const;                                               // where the picture is drawn

protected:
    Kind GetKind() const override;
    void OnPaint(HDC dc) override;

private:
    CVX_OffscreenBitmap picture_;
    SIZE picture_size_; // 0: there is none
    CVX_VornColor background_;
    COLORREF ground_ = 0;
};

// In the middle of the room; smaller when it has to be, never larger.
CVX_Rect FitImage(SIZE picture, SIZE room);

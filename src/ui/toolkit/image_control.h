// A picture in a dialog, made smaller to fit and never larger.
#pragma once

#include "foundation/color.h"
#include "foundation/memory_bitmap.h"
#include "ui/toolkit/drawn_control.h"

class CVX_Image;

class CVX_ControlImage : public DrawnControl {
public:
    CVX_ControlImage();

    void SetImage(const CVX_Image& image);
    bool SetBitmapDimmed(HBITMAP bitmap); // darkened to a tenth; false without a bitmap
    void FillColor(const CVX_VornColor& color);
    void ClearImage(); // the background colour
    void SetBackgroundColor(const CVX_VornColor& color);

    CVX_Rect GetImageRect() const { return place_; } // where the picture is drawn

protected:
    bool OnAttach() override;
    void OnPaint(HDC dc) override;
    void OnSize(int width, int height) override;
    Kind GetKind() const override;

private:
    void SetPicture(SIZE size);

    CVX_MemoryBitmap picture_;
    SIZE picture_size_;
    CVX_Rect place_;
    CVX_VornColor background_;
};

// In the middle of the room; smaller when it has to be.
CVX_Rect FitImage(SIZE picture, SIZE room);
// The same, but made as wide as the room first.
CVX_Rect FitImageToWidth(SIZE picture, SIZE room);

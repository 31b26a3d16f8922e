// Controls that show a gradient, and let the user add, drag and remove its stops.
#pragma once

#include "document/style/gradient.h"
#include "foundation/event.h"
#include "ui/toolkit/drawn_control.h"

class CVX_VornControlFillGradient : public DrawnControl {
public:
    explicit CVX_VornControlFillGradient(const CVX_VornGradient& gradient);

    bool draws_linear = false; // whatever the gradient's kind is

private:
    void OnPaint(HDC dc) override;

    const CVX_VornGradient& gradient_;
};

// A marker for each stop. A click beside them adds one; dragging one off below removes it.
class CVX_VornControlFillGradientSlider : public DrawnControl {
public:
    explicit CVX_VornControlFillGradientSlider(CVX_VornGradient& gradient);

    GradientStop* GetSelectedStop() const; // or none
    void SelectStop(int index);            // -1: none
    void Reverse();                        // the same stop stays selected

    TVX_Event<CVX_VornControlFillGradientSlider&> change_event; // the stops, or which of them is selected

private:
    void OnPaint(HDC dc) override;
    void OnLButtonDown(int x, int y, UINT keys) override;
    void OnMouseMove(int x, int y, UINT keys) override;
    void OnLButtonUp(int x, int y, UINT keys) override;
    void OnCaptureLost() override;

    int GetMarkerX(const GradientStop& stop) const;
    float GetOffsetAt(int x) const;
    int HitTestStop(int x) const;
    void SortStops();

    CVX_VornGradient& gradient_;
    int selected_ = -1;
    std::optional<int> press_x_; // while a marker is held
    bool dragging_ = false, removal_pending_ = false;
};

// The bar between two panes, with which the user gives one of them more room.
#pragma once

#include "platform/drawing/theme.h"
#include "ui/toolkit/drawn_control.h"

class CVX_ControlSplitBar : public DrawnControl {
public:
    enum class Orientation { Horizontal, Vertical }; // an upright bar divides left from right
    static constexpr COLORREF ground = theme::Gray(0x20);
    explicit CVX_ControlSplitBar(Orientation orientation);

    bool Create(const CVX_Rect& area, CVX_Window parent);
    bool IsDragging() const { return dragging_; }

protected:
    virtual void OnDrag(int /*x*/, int /*y*/) {} // moves the panes; client coordinates of the bar
    POINT GetDragStart() const { return drag_start_; }

    void OnPaint(HDC dc) override;
    void OnLButtonDown(int x, int y, UINT keys) override;
    void OnMouseMove(int x, int y, UINT keys) override;
    void OnLButtonUp(int x, int y, UINT keys) override;
    void OnCaptureLost() override;
    bool OnSetCursor() override;

private:
    Orientation orientation_;
    bool dragging_ = false;
    POINT drag_start_;
};

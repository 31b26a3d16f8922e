// A control that shows a part of something larger, and the scroll bars beside it.
#pragma once

#include "ui/toolkit/controls/scroll_bar.h"
#include "ui/toolkit/drawn_control.h"

class CVX_ControlScrollView;

class CVX_ControlScrollViewContent : public DrawnControl {
public:
    using DrawnControl::DrawnControl;

    void SetScrollView(CVX_ControlScrollView& view);
    CVX_ControlScrollView* GetScrollView() const { return view_; }

    // All of it: pixels across, rows of the view's height down.
    virtual SIZE GetContentSize() const = 0;
    // The user has moved a scroll bar.
    virtual void ScrollTo(int x, int y);
    // The position or the size has changed.
    virtual void Refresh() { Invalidate(); }

    CVX_Rect GetVisibleRect() const { return GetClientRect(); }
    POINT GetScrollPos() const; // 0, 0 without a view

protected:
    bool OnMouseWheel(int turn, UINT keys) override;

private:
    CVX_ControlScrollView* view_ = nullptr;
    int wheel_rest_ = 0; // what fine wheels have turned short of a pixel or row
};

// Keeps content and bars in step. It has no window of its own; all three live as long as their dialog.
class CVX_ControlScrollView {
public:
    void SetContent(CVX_ControlScrollViewContent& content) { content_ = &content; }
    void SetBars(CVX_ControlScrollBar* vertical, CVX_ControlScrollBar* horizontal = nullptr);
    void SetRowHeight(int pixels) { row_height_ = pixels; } // vertical positions count rows; 1: pixels
    int GetRowHeight() const { return row_height_; }

    POINT GetScrollRange() const; // the largest position
    POINT GetScrollPos() const;
    void UpdateScrollBars(int x, int y); // after a change of size or position; the content is drawn anew
    void UpdateScrollBars();             // stays where it is, as far as there is room
    void SetScrollPos(int x, int y);     // the bars alone
    void OnScrolled();                   // a bar was moved
    void Show(bool shown);

private:
    int GetVisibleRows() const;

    CVX_ControlScrollViewContent* content_ = nullptr;
    CVX_ControlScrollBar* vertical_ = nullptr;
    CVX_ControlScrollBar* horizontal_ = nullptr;
    int row_height_ = 1;
    POINT position_; // where there is no bar
};

// What edit boxes, lists and trees share: a dark ground with an edge, and scroll bars when there is more to see.
#pragma once

#include "platform/controls/private/control.h"

class Field : public Control {
public:
    using Control::Control;
    LRESULT OnMessage(UINT message, WPARAM first, LPARAM second) override;

protected:
    // The size of everything that could be seen, in pixels. Bars appear and go by it.
    void SetContentSize(SIZE size);
    SIZE PageSize() const; // of what is seen at once
    POINT Offset() const { return offset_; }
    void ScrollTo(POINT offset);
    void ScrollToShow(const RECT& part); // in coordinates of the content

    virtual bool HasBars() const { return true; }
    theme::State GetState() const override;    // lists are dark on every ground
    virtual int FixedTop() const { return 0; } // a header that doesn't scroll
    virtual SIZE LineSize() const { return {theme::RowHeight, theme::RowHeight}; }
    virtual void OnScrolled() { Redraw(); }

    // Fills the ground and selects font and text colour.
    void DrawFieldGround(HDC dc, const RECT& area);

private:
    void UpdateBars();
    void ShowBar(HWND& bar, bool vertical, bool shown, const RECT& place);
    void SetBar(HWND bar, int whole, int page, int position);
    void OnBar(HWND bar, UINT request);
    bool OnWheel(UINT message, int turn);
    void PaintEdge();
    void RedrawEdge();

    SIZE content_;
    POINT offset_;
    HWND vertical_ = nullptr, horizontal_ = nullptr;
    bool updating_ = false;
    int wheel_rest_ = 0;
};

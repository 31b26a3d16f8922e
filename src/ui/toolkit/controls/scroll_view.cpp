#include "ui/toolkit/controls/scroll_view.h"

#include <algorithm>

// ---- The content ----

void CVX_ControlScrollViewContent::SetScrollView(CVX_ControlScrollView& view)
{
    view_ = &view;
    view.SetContent(*this);
}

void CVX_ControlScrollViewContent::ScrollTo(int x, int y)
{
    if (view_)
        view_->UpdateScrollBars(x, y);
}

POINT CVX_ControlScrollViewContent::GetScrollPos() const
{
    return view_ ? view_->GetScrollPos() : POINT();
}

bool CVX_ControlScrollViewContent::OnMouseWheel(int turn, UINT)
{
    constexpr int rows = 3, pixels = 48; // for a notch
    if (!view_ || !view_->GetScrollRange().y)
        return false;
    wheel_rest_ -= turn * (view_->GetRowHeight() > 1 ? rows : pixels);
    const int distance = wheel_rest_ / WHEEL_DELTA;
    wheel_rest_ -= distance * WHEEL_DELTA;
    const POINT position = GetScrollPos();
    ScrollTo(position.x, std::clamp(position.y + distance, 0, view_->GetScrollRange().y));
    return true;
}

// ---- The view ----

void CVX_ControlScrollView::SetBars(CVX_ControlScrollBar* vertical, CVX_ControlScrollBar* horizontal)
{
    if (vertical == vertical_ && horizontal == horizontal_)
        return; // a dialog that is opened again
    vertical_ = vertical;
    horizontal_ = horizontal;
    for (CVX_ControlScrollBar* bar : {vertical, horizontal}) {
        if (bar)
            bar->position_event.AddHandler([this](long) { OnScrolled(); });
    }
}

int CVX_ControlScrollView::GetVisibleRows() const
{
    const int height = content_->GetVisibleRect().Height();
    if (row_height_ <= 1)
        return height;
    // A row that is cut off can still be scrolled to.
    return height / row_height_ - (height % row_height_ ? 1 : 0);
}

POINT CVX_ControlScrollView::GetScrollRange() const
{
    if (!content_)
        return {};
    const SIZE size = content_->GetContentSize();
    return {std::max(0, size.cx - content_->GetVisibleRect().Width()), std::max(0, size.cy - GetVisibleRows())};
}

POINT CVX_ControlScrollView::GetScrollPos() const
{
    return {horizontal_ ? horizontal_->GetPos() : position_.x, vertical_ ? vertical_->GetPos() : position_.y};
}

void CVX_ControlScrollView::SetScrollPos(int x, int y)
{
    const POINT range = GetScrollRange();
    position_ = {std::clamp(x, 0, range.x), std::clamp(y, 0, range.y)};
    if (horizontal_)
        horizontal_->SetPos(position_.x);
    if (vertical_)
        vertical_->SetPos(position_.y);
}

void CVX_ControlScrollView::UpdateScrollBars(int x, int y)
{
    const POINT range = GetScrollRange();
    if (horizontal_)
        horizontal_->SetRange(range.x, content_ ? content_->GetVisibleRect().Width() : 0);
    if (vertical_)
        vertical_->SetRange(range.y, content_ ? GetVisibleRows() : 0);
    SetScrollPos(x, y);
    if (content_)
        content_->Refresh();
}

void CVX_ControlScrollView::UpdateScrollBars()
{
    const POINT position = GetScrollPos();
    UpdateScrollBars(position.x, position.y);
}

void CVX_ControlScrollView::OnScrolled()
{
    if (!content_)
        return;
    const POINT position = GetScrollPos();
    content_->ScrollTo(position.x, position.y);
}

void CVX_ControlScrollView::Show(bool shown)
{
    for (CVX_Control* part : {static_cast<CVX_Control*>(content_), static_cast<CVX_Control*>(vertical_),
                              static_cast<CVX_Control*>(horizontal_)}) {
        if (part)
            part->Show(shown);
    }
}

#include "ui/toolkit/controls/slider_with_box.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr UINT read_box_message = WM_APP; // after the box has handled a key

} // namespace

bool SliderWithBox::Attach(const CVX_Dialog& dialog, ItemId slider_id, ItemId box_id, const Range& range)
{
    if (!slider_.Attach(slider_id, dialog) || !box_.Attach(box_id, dialog))
        return false;
    box_.AddLittleArrows(range.minimum, range.maximum, range.step);
    box_.change_event.Clear();
    box_.change_event.AddHandler([this](CVX_ControlEditBox*) { TakeFromBox(); });
    SetRange(range);
    return true;
}

void SliderWithBox::SetRange(const Range& range)
{
    range_ = range;
    range_.maximum = std::max(range.minimum, range.maximum);
    box_.SetInputFilter(range.minimum < 0 ? InputFilter::SignedDecimal : InputFilter::Decimal);
    box_.SetSteps(range_.minimum, range_.maximum, range.step);
    box_.SetDecimals(range.decimals);
    SendMessageW(slider_.GetWindow(), TBM_SETRANGEMAX, true,
                 std::lround((range_.maximum - range.minimum) / range.step));
    SetValue(value_);
}

void SliderWithBox::SetValue(double value)
{
    value_ = std::clamp(value, range_.minimum, range_.maximum);
    ShowInSlider();
    ShowInBox();
}

void SliderWithBox::Enable(bool enabled)
{
    slider_.Enable(enabled);
    box_.Enable(enabled);
}

void SliderWithBox::Show(bool shown)
{
    slider_.Show(shown);
    box_.Show(shown);
}

void SliderWithBox::ShowInSlider()
{
    SendMessageW(slider_.GetWindow(), TBM_SETPOS, true, std::lround((value_ - range_.minimum) / range_.step));
}

void SliderWithBox::ShowInBox()
{
    shown_ = FormatDecimals(value_, 1, range_.decimals);
    if (box_.GetText() != shown_)
        box_.SetText(shown_);
}

void SliderWithBox::TakeFromSlider()
{
    const auto position = SendMessageW(slider_.GetWindow(), TBM_GETPOS);
    if (position == std::lround((value_ - range_.minimum) / range_.step))
        return; // a typed value between two steps stays
    SetValue(range_.minimum + static_cast<double>(position) * range_.step);
    change_event.FireToAll(value_);
}

void SliderWithBox::TakeFromBox()
{
    const std::optional<double> typed = box_.GetDouble();
    if (std::exchange(shown_, box_.GetText()) == box_.GetText() || !typed)
        return;
    const double before = std::exchange(value_, std::clamp(*typed, range_.minimum, range_.maximum));
    ShowInSlider();
    if (value_ != before)
        change_event.FireToAll(value_);
}

void SliderWithBox::Slider::OnNotify(NMHDR& notice)
{
    if (notice.code == TBN_MOVED)
        pair_.TakeFromSlider();
}

std::optional<LRESULT> SliderWithBox::Box::OnMessage(UINT message, WPARAM first, LPARAM second)
{
    if (message == WM_CHAR || message == WM_KEYDOWN || message == WM_CONTEXTMENU)
        PostMessageW(GetWindow(), read_box_message);
    if (message == read_box_message || message == WM_KILLFOCUS)
        pair_.TakeFromBox();
    if (message == WM_KILLFOCUS)
        pair_.ShowInBox();
    return CVX_ControlEditBox::OnMessage(message, first, second);
}

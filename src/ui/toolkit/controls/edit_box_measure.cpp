#include "ui/toolkit/controls/edit_box_measure.h"

#include "foundation/wide_buffer.h"
#include "platform/system/text.h"

#include <array>
#include <cmath>

namespace {

struct UnitInfo {
    const wchar_t* suffix;
    double length; // in millimetres; 0: none
};

constexpr std::array<UnitInfo, 8> units = {{
    {L"", 0},
    {L"in", 25.4},
    {L"mm", 1},
    {L"cm", 10},
    {L"pt", 25.4 / 72},
    {L"%", 0},
    {L"m", 1000},
    {L"ft", 12 * 25.4},
}};

const UnitInfo& InfoOf(MeasureUnit unit)
{
    return units[static_cast<size_t>(unit)];
}

} // namespace

// ---- Showing ----

bool CVX_ControlEditBoxMeasure::ShowValue(double value, int width, int decimals)
{
    if (!CVX_ControlEditBox::SetText(FormatDecimals(value, width, decimals) + L' ' + InfoOf(unit_).suffix))
        return false;
    value_ = value;
    return true;
}

bool CVX_ControlEditBoxMeasure::SetValue(double value, int width, int decimals)
{
    width_ = width;
    decimals_ = decimals;
    return ShowValue(value, width, decimals);
}

bool CVX_ControlEditBoxMeasure::SetInt(int value)
{
    if (!CVX_ControlEditBox::SetText(Format(L"%d %s", value, InfoOf(unit_).suffix)))
        return false;
    value_ = value;
    return true;
}

bool CVX_ControlEditBoxMeasure::SetText(std::wstring_view text)
{
    CVX_ControlEditBox::SetText(text);
    return ShowValue(GetValue().value_or(ParseLeadingNumber(text) ? value_ : 0), width_, decimals_);
}

void CVX_ControlEditBoxMeasure::SetUnit(MeasureUnit unit, bool convert)
{
    if (unit == unit_)
        return;
    const std::optional<double> value = convert ? GetValue() : std::nullopt;
    const MeasureUnit before = std::exchange(unit_, unit);
    if (value)
        ShowValue(ConvertToCurrentUnit(*value, before), width_, decimals_);
}

void CVX_ControlEditBoxMeasure::OnGotFocus()
{
    // A press that brings the focus also places the caret: then all is selected when the button is let go.
    selects_on_release_ = GetKeyState(VK_LBUTTON) < 0;
    if (!selects_on_release_)
        PostMessageW(GetWindow(), EM_SETSEL, 0, -1);
}

std::optional<LRESULT> CVX_ControlEditBoxMeasure::OnMessage(UINT message, WPARAM first, LPARAM second)
{
    if (message == WM_LBUTTONUP && std::exchange(selects_on_release_, false)) {
        int from = 0, to = 0;
        SendMessageW(GetWindow(), EM_GETSEL, reinterpret_cast<WPARAM>(&from), reinterpret_cast<LPARAM>(&to));
        if (from == to) // the user hasn't marked a part
            PostMessageW(GetWindow(), EM_SETSEL, 0, -1);
    }
    return CVX_ControlEditBox::OnMessage(message, first, second);
}

// ---- Reading ----

std::optional<double> CVX_ControlEditBoxMeasure::GetValue() const
{
    const std::wstring text = GetText();
    std::wstring_view rest;
    const std::optional<double> number = ParseLeadingNumber(text, &rest);
    if (!number || !ReadNumber())
        return std::nullopt;
    const MeasureUnit typed = ParseUnitSuffix(rest);
    if (unit_ == MeasureUnit::Percent && typed != MeasureUnit::None && typed != unit_)
        return std::nullopt;
    const double value = ConvertToCurrentUnit(*number, typed);
    return std::isfinite(value) ? std::optional(value) : std::nullopt;
}

MeasureUnit CVX_ControlEditBoxMeasure::ParseUnitSuffix(std::wstring_view text)
{
    while (!text.empty() && IsWhiteSpace(text.front()))
        text.remove_prefix(1);
    while (!text.empty() && IsWhiteSpace(text.back()))
        text.remove_suffix(1);
    for (size_t i = 1; i < units.size(); i++) {
        if (EqualsIgnoreCase(text, units[i].suffix))
            return static_cast<MeasureUnit>(i);
    }
    for (const wchar_t* inch : {L"\"", L"inch", L"inches"}) {
        if (EqualsIgnoreCase(text, inch))
            return MeasureUnit::Inch;
    }
    return MeasureUnit::None;
}

double CVX_ControlEditBoxMeasure::ConvertToCurrentUnit(double value, MeasureUnit typed) const
{
    const bool is_length = unit_ >= MeasureUnit::Inch && unit_ <= MeasureUnit::Point;
    if (typed == unit_ || typed == MeasureUnit::None || !is_length)
        return value;
    if (typed == MeasureUnit::Percent)
        return value / 100 * value_;
    return value * InfoOf(typed).length / InfoOf(unit_).length;
}

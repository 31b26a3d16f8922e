#include "ui/toolkit/controls/edit_box.h"

#include "foundation/wide_buffer.h"
#include "platform/system/text.h"
#include "ui/toolkit/dialog.h"

#include <algorithm>
#include <cmath>
#include <cwctype>
#include <utility>

namespace {

constexpr int arrows_width = 16, arrows_range = 32000;

std::wstring_view Trim(std::wstring_view text)
{
    while (!text.empty() && IsWhiteSpace(text.front()))
        text.remove_prefix(1);
    while (!text.empty() && IsWhiteSpace(text.back()))
        text.remove_suffix(1);
    return text;
}

bool IsDigit(wchar_t character)
{
    return character >= L'0' && character <= L'9';
}

} // namespace

// ---- The arrows ----

bool CVX_ControlLittleArrows::CreateArrows()
{
    if (!CreateIn(box_.GetWindow(), {}, {}, {}, {UPDOWN_CLASS, UDS_ALIGNRIGHT}))
        return false;
    FollowBox();
    SendMessageW(GetWindow(), UDM_SETRANGE, 0, MakeLong(arrows_range, 0));
    return true;
}

void CVX_ControlLittleArrows::FollowBox()
{
    const SIZE room = box_.GetSize();
    SetRect({room.cx - arrows_width, 0, room.cx, room.cy});
}

void CVX_ControlLittleArrows::OnNotify(NMHDR& notice)
{
    if (notice.code == UDN_DELTAPOS)
        box_.Spin(reinterpret_cast<const NMUPDOWN&>(notice).iDelta > 0 ? 1 : -1);
}

void CVX_ControlEditBox::AddLittleArrows(double minimum, double maximum, double step)
{
    SetSteps(minimum, maximum, step);
    arrows_ = std::make_unique<CVX_ControlLittleArrows>(*this);
    arrows_->CreateArrows();
}

void CVX_ControlEditBox::SetSteps(double minimum, double maximum, double step)
{
    minimum_ = minimum;
    maximum_ = maximum;
    step_ = step;
}

void CVX_ControlEditBox::Spin(int direction)
{
    const double change = direction > 0 ? step_ : -step_;
    const auto step = [&](double value, double by) {
        return by > 0 ? std::min(value + by, maximum_) : std::max(value + by, minimum_);
    };
    if (filter_ == InputFilter::SignedInteger || filter_ == InputFilter::Integer) {
        if (const std::optional<int> value = GetInt())
            SetInt(static_cast<int>(step(*value, std::trunc(change))));
    } else if (filter_ == InputFilter::SignedDecimal || filter_ == InputFilter::Decimal) {
        if (const std::optional<double> value = GetDouble())
            SetDouble(step(*value, change), decimals_ == 0 ? 1 : 0, decimals_);
    }
    const HWND window = GetWindow();
    if (listener_)
        listener_->OnValueChanged(0, *this);
    if (FindControl(window) == this) // it may have ended with its dialog
        change_event.FireToAll(this);
}

// ---- Values ----

std::optional<double> ParseLeadingNumber(std::wstring_view text, std::wstring_view* rest)
{
    size_t at = 0;
    const auto take_digits = [&] {
        const size_t from = at;
        while (at < text.size() && IsDigit(text[at]))
            at++;
        return at > from;
    };
    while (at < text.size() && IsWhiteSpace(text[at]))
        at++;
    const size_t start = at;
    if (at < text.size() && (text[at] == L'-' || text[at] == L'+'))
        at++;
    bool has_digits = take_digits();
    if (at < text.size() && (text[at] == L'.' || text[at] == L',')) { // some languages write a comma
        at++;
        has_digits |= take_digits();
    }
    if (has_digits && at < text.size() && (text[at] == L'e' || text[at] == L'E')) {
        const size_t mantissa_end = at++;
        if (at < text.size() && (text[at] == L'-' || text[at] == L'+'))
            at++;
        if (!take_digits())
            at = mantissa_end;
    }
    if (rest)
        *rest = text.substr(has_digits ? at : 0);
    if (!has_digits)
        return std::nullopt;
    std::wstring number(text.substr(start, at - start));
    std::replace(number.begin(), number.end(), L',', L'.');
    const std::optional<double> value = ParseNumber(number);
    return value && std::isfinite(*value) ? value : std::nullopt;
}

std::wstring FormatDecimals(double value, int width, int decimals)
{
    std::wstring format = L"%";
    if (width)
        format += std::to_wstring(width);
    if (width || decimals)
        format += L'.' + std::to_wstring(decimals);
    const std::wstring text = Format(format + L'f', value);
    const bool is_zero = text.find_first_not_of(L" -.0") == text.npos; // "-0.00" looks like a fault
    return is_zero ? Format(format + L'f', 0.0) : text;
}

bool CVX_ControlEditBox::SetInt(int value)
{
    return SetTextFormat(L"%d", value);
}

bool CVX_ControlEditBox::SetDouble(double value, int width, int decimals)
{
    return SetText(FormatDecimals(value, width, decimals));
}

std::optional<double> CVX_ControlEditBox::ReadNumber() const
{
    const std::wstring text = GetText();
    std::wstring_view rest;
    const std::optional<double> number = ParseLeadingNumber(text, &rest);
    return IsSuffixAllowed(Trim(rest)) ? number : std::nullopt;
}

bool CVX_ControlEditBox::IsSuffixAllowed(std::wstring_view suffix) const
{
    return suffix.empty() || suffix == L"%" || suffix == L"°";
}

std::optional<int> CVX_ControlEditBox::GetInt() const
{
    const std::optional<double> value = ReadNumber();
    if (!value)
        return std::nullopt;
    return static_cast<int>(std::clamp(std::trunc(*value), -2147483648.0, 2147483647.0));
}

// ---- Keys ----

void CVX_ControlEditBox::SetInputFilter(InputFilter filter)
{
    filter_ = filter;
    WatchMessages();
}

void CVX_ControlEditBox::ReportTo(CVX_Dialog& dialog, EnterKey enter)
{
    listener_ = &dialog;
    enter_ = enter;
    WatchMessages();
}

bool CVX_ControlEditBox::TakesEnter() const
{
    return listener_ && enter_ != EnterKey::Confirms && !(GetWindowLongPtrW(GetWindow(), GWL_STYLE) & ES_WANTRETURN);
}

std::optional<LRESULT> CVX_ControlEditBox::OnMessage(UINT message, WPARAM first, LPARAM second)
{
    switch (message) {
    case WM_SETFOCUS: OnGotFocus(); return std::nullopt;
    case WM_GETDLGCODE: {
        const auto* key = reinterpret_cast<const MSG*>(second);
        if (key && key->wParam == VK_RETURN && TakesEnter())
            return DLGC_WANTALLKEYS | DLGC_HASSETSEL;
        return std::nullopt;
    }
    case WM_KEYDOWN:
        if (first == VK_TAB)
            PostMessageW(GetParent().GetWindow(), WM_NEXTDLGCTL, GetKeyState(VK_SHIFT) < 0);
        else if (first == VK_RETURN && TakesEnter())
            PostMessageW(GetParent().GetWindow(), WM_NEXTDLGCTL, VK_RETURN);
        return std::nullopt;
    case WM_CHAR:
        if (first >= L' ')
            OnTyped();
        if (OnChar(static_cast<wchar_t>(first)))
            return 0;
        return std::nullopt;
    case WM_LBUTTONDBLCLK: double_clicked_ = true; return std::nullopt;
    case WM_LBUTTONUP:
        if (std::exchange(double_clicked_, false) && arrows_)
            PostMessageW(GetWindow(), EM_SETSEL, 0, -1); // a number and its unit are one value
        return std::nullopt;
    case WM_SIZE:
        if (arrows_)
            arrows_->FollowBox();
        return std::nullopt;
    case WM_ENABLE:
        if (arrows_)
            arrows_->Enable(first != 0);
        return std::nullopt;
    default: return std::nullopt;
    }
}

bool CVX_ControlEditBox::OnChar(wchar_t character)
{
    // Keys that are no text, and some signs: "50%" can be written in every box.
    constexpr std::wstring_view always_allowed = L"\b\r\n\t#$%&'(";
    if (filter_ == InputFilter::None || GetKeyState(VK_CONTROL) < 0 ||
        always_allowed.find(character) != always_allowed.npos || IsCharAllowed(character))
        return false;
    MessageBeep();
    return true;
}

bool CVX_ControlEditBox::IsCharAllowed(wchar_t character) const
{
    const std::wstring text = GetText();
    int from = 0, to = 0;
    SendMessageW(GetWindow(), EM_GETSEL, reinterpret_cast<WPARAM>(&from), reinterpret_cast<LPARAM>(&to));
    const bool is_letter = ToLower(character) != ToUpper(character) || std::iswalpha(static_cast<wint_t>(character));
    // What is selected will be replaced.
    const std::wstring kept = text.substr(0, from) + text.substr(to);
    const bool is_free_point = (character == L'.' || character == L',') && kept.find_first_of(L".,") == kept.npos;
    switch (filter_) {
    case InputFilter::None:
    case InputFilter::Any: return true;
    case InputFilter::Letters: return is_letter;
    case InputFilter::SignedInteger: return IsDigit(character) || (character == L'-' && kept.find(L'-') == kept.npos);
    case InputFilter::Integer: return IsDigit(character);
    case InputFilter::SignedDecimal: return IsDigit(character) || character == L'-' || is_free_point;
    case InputFilter::Decimal: return IsDigit(character) || is_free_point;
    case InputFilter::Identifier: return is_letter || character == L'_' || (IsDigit(character) && from > 0);
    }
    return true;
}

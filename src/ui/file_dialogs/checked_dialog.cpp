#include "ui/file_dialogs/checked_dialog.h"

#include "resources/strings/dialogs.h"
#include "ui/toolkit/message_box.h"

ValueBox& CheckedDialog::Limit(const Range& range)
{
    constexpr double slack = 1e-9; // a limit that is typed in other units comes back a little off
    ranges_.push_back(range);
    return range.box->Within(range.minimum - slack, range.maximum + slack).Required().Confirming();
}

ValueBox& CheckedDialog::Whole(ItemId id, int& value, int minimum, int maximum)
{
    const ValueBox::Steps range = {double(minimum), double(maximum), 1};
    return Limit({&Number(id, value).Arrows(range), range.minimum, range.maximum, false});
}

ValueBox& CheckedDialog::Decimal(ItemId id, double& value, ValueBox::Steps range, int decimals)
{
    return Limit({&Number(id, value, decimals).Arrows(range), range.minimum, range.maximum, false});
}

ValueBox& CheckedDialog::Inches(ItemId id, double& inches, double minimum, double maximum)
{
    const Range range = {&Length(id, inches), minimum, maximum, true};
    ShowInUnits(range);
    return Limit(range);
}

void CheckedDialog::ShowInUnits(const Range& range) const
{
    const double factor = UnitFactor(units_), step = units_ == MatUnits::Millimeters ? 0.5 : 0.05;
    range.box->SetUnit(MeasureUnitOf(units_), factor, 3).Arrows({range.minimum * factor, range.maximum * factor, step});
    range.box->Show();
}

void CheckedDialog::SetUnits(MatUnits units)
{
    units_ = units;
    for (const Range& range : ranges_) {
        if (range.is_length)
            ShowInUnits(range);
    }
}

bool CheckedDialog::ControlsToData()
{
    if (DesignDialog::ControlsToData())
        return true;
    CVX_Window wrong = GetFocused();
    for (const Range& range : ranges_) {
        if (range.box->Box() != wrong)
            continue;
        const double factor = range.is_length ? UnitFactor(units_) : 1;
        ShowErrorMessageById(*this, text::InvalidInput, text::PleaseEnterANumberFromTo, wrong.GetLabel(),
                             Format(L"%g", range.minimum * factor), Format(L"%g", range.maximum * factor));
        wrong.Focus();
    }
    return false;
}

// An edit box for lengths and percentages: "12.50 mm". The user may type another unit, or a percentage of the value.
#pragma once

#include "ui/toolkit/controls/edit_box.h"

enum class MeasureUnit { None, Inch, Millimeter, Centimeter, Point, Percent, Meter, Foot };

// All values are in the box's unit.
class CVX_ControlEditBoxMeasure : public CVX_ControlEditBox {
public:
    // With `convert` the value shown is given in the new unit; else the text stays until the next value.
    void SetUnit(MeasureUnit unit, bool convert = false);

    bool SetValue(double value, int width, int decimals);
    bool SetInt(int value) override;
    bool SetText(std::wstring_view text) override; // as if the user had typed it
    bool Refresh() { return SetValue(value_, width_, decimals_); }

    // Nothing for an empty box, for text that is no number with a known unit or none, and for a length in a percentage
    // box.
    std::optional<double> GetValue() const;

    bool SetDouble(double value, int width, int decimals) override { return SetValue(value, width, decimals); }
    std::optional<double> GetDouble() const override { return GetValue(); }

    static MeasureUnit ParseUnitSuffix(std::wstring_view text); // None when it isn't one

protected:
    void OnGotFocus() override; // selects all
    std::optional<LRESULT> OnMessage(UINT message, WPARAM first, LPARAM second) override;
    bool IsCharAllowed(wchar_t) const override { return true; }
    bool IsSuffixAllowed(std::wstring_view suffix) const override
    {
        return suffix.empty() || ParseUnitSuffix(suffix) != MeasureUnit::None;
    }

private:
    double ConvertToCurrentUnit(double value, MeasureUnit typed) const;
    bool ShowValue(double value, int width, int decimals);

    MeasureUnit unit_ = MeasureUnit::Inch;
    int width_ = 0, decimals_ = 0;
    double value_ = 0; // shown last: what percentages refer to
    bool selects_on_release_ = false;
};

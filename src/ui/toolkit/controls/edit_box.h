// Edit boxes for texts and numbers, with a filter for what is typed and arrows that step a number.
#pragma once

#include "foundation/event.h"
#include "platform/system/format.h"
#include "ui/toolkit/control.h"

#include <memory>

enum class InputFilter {
    None, // a plain edit box
    Any,
    Letters,
    SignedInteger,
    Integer,
    SignedDecimal,
    Decimal,
    Identifier, // letters, digits and "_", no digit in front
};

enum class EnterKey {
    MovesOn,  // to the next control
    Confirms, // presses the default button
};

class CVX_ControlEditBox;

// The arrows at the right in an edit box.
class CVX_ControlLittleArrows : public CVX_Control {
public:
    explicit CVX_ControlLittleArrows(CVX_ControlEditBox& box) : box_(box) {}
    bool CreateArrows();
    void FollowBox(); // after it got another size

protected:
    void OnNotify(NMHDR& notice) override;

private:
    CVX_ControlEditBox& box_;
};

class CVX_ControlEditBox : public CVX_Control {
public:
    // ---- Setting it up, once it has its window ----

    void SetInputFilter(InputFilter filter);
    // The dialog's OnValueChanged hears of new values: when the box loses the focus, which Enter may bring about, and
    // when the arrows change it.
    void ReportTo(CVX_Dialog& dialog, EnterKey enter = EnterKey::MovesOn);
    void AddLittleArrows(double minimum, double maximum, double step); // they need a filter for numbers
    void SetSteps(double minimum, double maximum, double step);
    void SetDecimals(int decimals) { decimals_ = decimals; } // after a step of the arrows

    // ---- Values ----

    template<class... Arguments>
    bool SetTextFormat(std::wstring_view format, const Arguments&... arguments)
    {
        return SetText(Format(format, arguments...));
    }
    virtual bool SetInt(int value);
    virtual bool SetDouble(double value, int width, int decimals);

    // Nothing when the box is empty, or its text can't be read whole as a finite number.
    std::optional<int> GetInt() const;
    virtual std::optional<double> GetDouble() const { return ReadNumber(); }
    int GetIntValue() const { return GetInt().value_or(0); }
    double GetDoubleValue() const { return ReadNumber().value_or(0); }

    void Spin(int direction); // +1 or -1

    TVX_Event<CVX_ControlEditBox*> change_event; // after each step of the arrows, for others than the dialog

protected:
    Kind GetKind() const override { return {WC_EDIT, WS_TABSTOP | WS_BORDER | ES_AUTOHSCROLL, WS_EX_CLIENTEDGE}; }
    std::optional<LRESULT> OnMessage(UINT message, WPARAM first, LPARAM second) override;

    virtual void OnGotFocus() {}
    virtual void OnTyped() {} // a character, before it is in the text
    virtual bool IsCharAllowed(wchar_t character) const;
    virtual bool IsSuffixAllowed(std::wstring_view suffix) const; // behind the number
    std::optional<double> ReadNumber() const;                     // whatever its suffix means

private:
    bool TakesEnter() const;        // else it presses the dialog's default button
    bool OnChar(wchar_t character); // true: swallowed

    InputFilter filter_ = InputFilter::None;
    CVX_Dialog* listener_ = nullptr;
    EnterKey enter_ = EnterKey::MovesOn;
    std::unique_ptr<CVX_ControlLittleArrows> arrows_;
    double minimum_ = 0, maximum_ = 100, step_ = 1;
    int decimals_ = 2;
    bool double_clicked_ = false; // the button is still held
};

// The number at the beginning of a text, as people write it: "2.5 mm", "2,5". `rest` gets what stands behind it.
std::optional<double> ParseLeadingNumber(std::wstring_view text, std::wstring_view* rest = nullptr);

// As "%width.decimalsf". Without decimals: none when there is a width, else six.
std::wstring FormatDecimals(double value, int width, int decimals);

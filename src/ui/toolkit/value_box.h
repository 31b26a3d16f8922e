// A number box that is bound to a value of a dialog's settings.
#pragma once

#include "ui/toolkit/controls/edit_box_measure.h"
#include "ui/toolkit/controls/slider.h"

#include <functional>

// The value changes only when the user has edited the box: what is shown rounded stays exact. Limits count in the
// value's own unit (inches for lengths), steps in the unit that is shown.
class ValueBox {
public:
    struct Binding {
        std::function<double()> get;
        std::function<void(double)> set;
    };
    struct Steps {
        double minimum, maximum, step;
    };
    enum class Reading { Untouched, Changed, Unreadable, Refused };

    // The box shows the value times `factor`. Without decimals it takes whole numbers.
    ValueBox(CVX_Dialog& dialog, ItemId id, Binding binding, MeasureUnit unit, double factor, int decimals);

    // ---- Setting it up ----

    ValueBox& Arrows(Steps steps); // unless they go below 0, no minus can be typed
    ValueBox& Arrows(Steps inches, Steps millimeters, Steps centimeters);
    ValueBox& SetUnit(MeasureUnit unit, double factor, int decimals); // for a box that was made with one
    ValueBox& Decimals(int decimals);
    ValueBox& Slider(ItemId id, int minimum, int maximum, double value_of_step = 1);
    ValueBox& OnChange(std::function<void()> handler); // after the value has been stored

    // What becomes of a typed value; several rules apply in their order.
    ValueBox& Rule(std::function<std::optional<double>(double)> rule); // none refuses
    ValueBox& Positive();
    ValueBox& NotNegative();
    ValueBox& Within(double minimum, double maximum);
    ValueBox& Clamped(double minimum, double maximum);
    ValueBox& ClampedToArrows();
    ValueBox& Restoring();  // leaving the box with a refused value shows the stored one again
    ValueBox& Required();   // text that is no number keeps the dialog open, instead of being passed over
    ValueBox& Confirming(); // Enter is OK, instead of moving on

    // ---- Using it ----

    void Show();
    Reading Read(); // a disabled box counts as untouched
    Reading ReadSlider();
    bool IsEdited() const { return box_->GetText() != shown_text_; }
    bool Stops(Reading reading) const; // whether the dialog can't go on with that
    bool IsRestoring() const { return restoring_; }

    CVX_ControlEditBox& Box() const { return *box_; }
    bool HasSlider(const CVX_Control& control) const { return control == slider_; }

private:
    void Show(int decimals);
    Reading Store(double value);

    CVX_Dialog& dialog_;
    const Binding binding_;
    MeasureUnit unit_;
    double factor_;
    int decimals_;
    bool is_whole_;
    std::unique_ptr<CVX_ControlEditBox> box_;
    CVX_ControlSlider slider_;
    double value_of_step_ = 1;
    Steps steps_{-1, 1, 1};
    std::vector<std::function<std::optional<double>(double)>> rules_;
    std::function<void()> on_change_;
    bool restoring_ = false, required_ = false, has_arrows_ = false;
    std::wstring shown_text_;
    int shown_position_ = 0;
};

/*
 * Carries a number between a setting and an edit box, with a slider if wanted. Show writes the
 * setting times factor_ and remembers the text and slider position that result; Read and
 * ReadSlider compare with these to tell whether the user changed something. A new value goes
 * through Store, which applies the rules, saves it, shows it again and then calls the handler.
 */
#include "ui/toolkit/value_box.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double largest_number = 1e6; // also fits an int when it has been scaled to internal units

// So that 0.25, typed in a box with one decimal, doesn't come back as 0.2
int DecimalsToShow(double number, int decimals)
{
    constexpr int most = 3;
    // For 0.25 and one decimal the remainder to 0.1 is 0.05, so a second is added; to 0.01 it is
    // practically 0, which gives 2. A third never comes out even and stops at 3 decimals.
    while (decimals < most && std::abs(std::remainder(number, std::pow(10, -decimals))) > 1e-9)
        decimals++;
    return decimals;
}

} // namespace

ValueBox::ValueBox(CVX_Dialog& dialog, ItemId id, Binding binding, MeasureUnit unit, double factor, int decimals)
    : dialog_(dialog), binding_(std::move(binding)), unit_(unit), factor_(factor), decimals_(decimals),
      is_whole_(decimals == 0)
{
    if (unit == MeasureUnit::None) {
        box_ = std::make_unique<CVX_ControlEditBox>();
    } else {
        auto measure = std::make_unique<CVX_ControlEditBoxMeasure>();
        measure->SetUnit(unit);
        box_ = std::move(measure);
    }
    box_->Attach(id, dialog);
    box_->SetInputFilter(is_whole_ ? InputFilter::SignedInteger : InputFilter::SignedDecimal);
    box_->SetDecimals(6); // a step isn't rounded before it is stored
    box_->ReportTo(dialog);
}

// ---- Setting it up ----

ValueBox& ValueBox::Arrows(Steps steps)
{
    steps_ = steps;
    if (steps.minimum >= 0)
        box_->SetInputFilter(is_whole_ ? InputFilter::Integer : InputFilter::Decimal);
    // The arrows are added by the first call only; later ones just change their limits and step.
    if (std::exchange(has_arrows_, true))
        box_->SetSteps(steps.minimum, steps.maximum, steps.step);
    else
        box_->AddLittleArrows(steps.minimum, steps.maximum, steps.step);
    return *this;
}

ValueBox& ValueBox::Arrows(Steps inches, Steps millimeters, Steps centimeters)
{
    return Arrows(unit_ == MeasureUnit::Millimeter   ? millimeters
                  : unit_ == MeasureUnit::Centimeter ? centimeters
                                                     : inches);
}

ValueBox& ValueBox::SetUnit(MeasureUnit unit, double factor, int decimals)
{
    // Throws std::bad_cast for a box that was made with MeasureUnit::None, before any field has
    // changed.
    dynamic_cast<CVX_ControlEditBoxMeasure&>(*box_).SetUnit(unit);
    unit_ = unit;
    factor_ = factor;
    is_whole_ = decimals == 0;
    return Decimals(decimals);
}

ValueBox& ValueBox::Decimals(int decimals)
{
    decimals_ = decimals;
    return *this;
}

ValueBox& ValueBox::Slider(ItemId id, int minimum, int maximum, double value_of_step)
{
    slider_.Attach(id, dialog_);
    slider_.SetRange(minimum, maximum);
    value_of_step_ = value_of_step;
    return *this;
}

ValueBox& ValueBox::OnChange(std::function<void()> handler)
{
    on_change_ = std::move(handler);
    return *this;
}

ValueBox& ValueBox::Rule(std::function<std::optional<double>(double)> rule)
{
    rules_.push_back(std::move(rule));
    return *this;
}

ValueBox& ValueBox::Positive()
{
    return Rule([](double value) { return value > 0 ? std::optional(value) : std::nullopt; });
}

ValueBox& ValueBox::NotNegative()
{
    return Within(0, HUGE_VAL);
}

ValueBox& ValueBox::Within(double minimum, double maximum)
{
    return Rule(
        [=](double value) { return value >= minimum && value <= maximum ? std::optional(value) : std::nullopt; });
}

ValueBox& ValueBox::Clamped(double minimum, double maximum)
{
    return Rule([=](double value) { return std::clamp(value, minimum, maximum); });
}

ValueBox& ValueBox::ClampedToArrows()
{
    // Turns shown units into the setting's own: arrows up to 254 with a factor of 25.4 clamp at
    // 10. The limits are fixed here, so Arrows and SetUnit must come before, and later calls of
    // them don't move these.
    return Clamped(steps_.minimum / factor_, steps_.maximum / factor_);
}

ValueBox& ValueBox::Restoring()
{
    restoring_ = true;
    return *this;
}

ValueBox& ValueBox::Required()
{
    required_ = true;
    return *this;
}

ValueBox& ValueBox::Confirming()
{
    box_->ReportTo(dialog_, EnterKey::Confirms);
    return *this;
}

// ---- Using it ----

void ValueBox::Show()
{
    const bool is_first = shown_text_.empty();
    // The first time, the number is rounded to decimals_. From then on a box with decimals shows
    // up to three where the value needs them.
    Show(is_first || is_whole_ ? decimals_ : DecimalsToShow(binding_.get() * factor_, decimals_));
}

void ValueBox::Show(int decimals)
{
    const double value = binding_.get();
    box_->SetDouble(value * factor_ + 0.0, 1, decimals); // adding 0 takes the sign off -0
    shown_text_ = box_->GetText();
    // The cast cuts off the fraction, and 0.29 / 0.01 comes out just below 29; the tiny factor
    // lifts it over, so the slider stands at 29 and not 28. The clamp keeps the cast within an
    // int.
    slider_.SetPos(static_cast<int>(std::clamp(value / value_of_step_ * (1 + 1e-9), -largest_number, largest_number)));
    // Read back, because the slider holds the position within its range; otherwise a value beyond
    // it would look like a move by the user.
    shown_position_ = slider_.GetPos();
}

ValueBox::Reading ValueBox::Read()
{
    if (!IsEdited() || !box_->IsEnabled())
        return Reading::Untouched;
    const std::optional<double> typed = box_->GetDouble();
    if (!typed)
        return Reading::Unreadable;
    // Checked in the shown unit, before the factor is taken out.
    if (std::abs(*typed) > largest_number)
        return Reading::Refused;
    return Store((is_whole_ ? std::trunc(*typed) : *typed) / factor_);
}

ValueBox::Reading ValueBox::ReadSlider()
{
    // Slider steps count in the setting's own unit, so factor_ plays no part.
    return slider_.GetPos() == shown_position_ ? Reading::Untouched : Store(slider_.GetPos() * value_of_step_);
}

ValueBox::Reading ValueBox::Store(double value)
{
    for (const auto& rule : rules_) {
        const std::optional<double> accepted = rule(value);
        // A refusal leaves the setting and the typed text as they were, so the box still counts as
        // edited.
        if (!accepted)
            return Reading::Refused;
        value = *accepted;
    }
    const bool differs = value != binding_.get();
    if (differs)
        binding_.set(value);
    // Also when the value is the same, so that the text gets its usual form and no longer counts
    // as edited. It comes before the handler, which thus finds the box up to date.
    Show();
    if (differs && on_change_)
        on_change_();
    return differs ? Reading::Changed : Reading::Untouched;
}

bool ValueBox::Stops(Reading reading) const
{
    return reading == Reading::Refused || (reading == Reading::Unreadable && required_);
}

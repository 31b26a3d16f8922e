/*
 * Ties the controls of an options panel to settings through pairs of functions: show copies the
 * setting into the control, store reads the control back. The Add methods attach a control to an
 * item of the panel's window, which must exist by then, and append its tie. A notification goes to
 * Store, which finds the tie by item id, runs its store function and then shows all ties again.
 */
#include "ui/main_window/bars/option_section.h"

#include "ui/workspace/lengths.h"

#include <algorithm>

using Section = CVX_VornFooterSectionUI;

template<class Control>
std::shared_ptr<Control> Section::Bind(ItemId item)
{
    auto control = std::make_shared<Control>();
    control->Attach(item, *this);
    return control;
}

void Section::AddBox(const Box& box, Getter get, Setter set)
{
    const bool has_unit = box.shown == Shown::Length || box.shown == Shown::Fraction;
    const auto measure = has_unit ? Bind<CVX_ControlEditBoxMeasure>(box.item) : nullptr;
    // Both pointers share one control when there is a unit; without one, measure stays null and
    // show skips the unit.
    const std::shared_ptr<CVX_ControlEditBox> edit = has_unit ? measure : Bind<CVX_ControlEditBox>(box.item);
    // Decimals go before the sign: a box from -360 to 360 without decimals gets SignedInteger, but
    // with decimals it would get Decimal.
    edit->SetInputFilter(box.decimals      ? InputFilter::Decimal
                         : box.minimum < 0 ? InputFilter::SignedInteger
                                           : InputFilter::Integer);
    edit->SetDecimals(box.decimals);
    edit->AddLittleArrows(box.minimum, box.maximum, box.step);
    edit->ReportTo(*this);

    struct Last {
        std::wstring text;
        double factor = 1;
    };
    // Shared, because show and store are separate closures that both outlive this call and must
    // see the same text and factor.
    const auto last = std::make_shared<Last>(); // shown
    const auto show = [=, this] {
        const bool is_length = box.shown == Shown::Length;
        last->factor = is_length ? UnitFactor(workspace_.GetUnits()) : box.shown == Shown::Fraction ? 100 : 1;
        if (measure)
            measure->SetUnit(is_length ? MeasureUnitOf(workspace_.GetUnits()) : MeasureUnit::Percent);
        if (box.decimals)
            edit->SetDouble(get() * last->factor, 0, box.decimals);
        else
            edit->SetTextFormat(box.shown == Shown::Zoom ? L"%d %%" : L"%d", static_cast<int>(get()));
        last->text = edit->GetText();
    };
    const auto store = [=] { // a box that was only passed through leaves the setting unrounded
        // The factor is the one the text was shown with: a fraction of 0.5 is shown as 50, and 25
        // typed over it is stored as 0.25. Text that gives no number stores nothing.
        if (const std::optional<double> value = edit->GetDouble(); value && edit->GetText() != last->text)
            set(*value / last->factor);
    };
    ties_.push_back({edit, show, store});
}

void Section::AddSlider(ItemId item, int minimum, int maximum, Getter get, Setter set)
{
    const auto slider = Bind<CVX_ControlSlider>(item);
    slider->SetRange(minimum, maximum);
    // The small addition keeps the cast from losing a step: 0.29 * 100 comes out just below 29 and
    // would be cut to 28.
    ties_.push_back({slider, [=] { slider->SetPos(static_cast<int>(get() + 1e-6)); }, [=] { set(slider->GetPos()); }});
}

void Section::AddList(ItemId item, std::initializer_list<TextId> string_ids, Getter get, Setter set)
{
    const auto list = Bind<CVX_ControlDropList>(item);
    for (const TextId string_id : string_ids)
        list->AddStringById(string_id);
    const auto store = [=] {
        if (list->GetCurSel() >= 0)
            set(list->GetCurSel());
    };
    ties_.push_back({list, [=] { list->SetCurSel(static_cast<int>(get())); }, store, Notice::Chosen});
}

void Section::AddCheckBox(ItemId item, bool& setting, std::function<void()> on_change)
{
    const auto box = Bind<CVX_ControlCheckBox>(item);
    // The setting is caught by reference and must outlive the panel; on_change is copied, and runs
    // once the new state is stored.
    const auto store = [=, &setting] {
        setting = box->IsChecked();
        if (on_change)
            on_change();
    };
    ties_.push_back({box, [=, &setting] { box->SetChecked(setting); }, store, Notice::Clicked});
}

void Section::AddButton(ItemId item, IconId icon, TextId tooltip, std::function<void()> action)
{
    const auto button = Bind<CVX_ControlButton>(item);
    button->SetIconById(icon);
    if (ties_.empty())
        tooltips_.CreateTooltipWindow(*this);
    tooltips_.AddTooltipById(*button, tooltip);
    ties_.push_back({button, [] {}, std::move(action), Notice::Clicked});
}

void Section::DataToControls()
{
    for (const Tie& tie : ties_)
        tie.show();
}

bool Section::Store(ItemId item, std::optional<Notice> notice)
{
    const auto tie = std::ranges::find(ties_, item, [](const Tie& one) { return one.control->GetId(); });
    // Edit boxes and sliders are tied without a notice and pass none here, so a command from them
    // does not match; lists answer to Chosen, check boxes and buttons to Clicked.
    if (tie == ties_.end() || tie->notice != notice || storing_) // a message box takes a box's focus
        return false;
    storing_ = true;
    tie->store();
    DataToControls();
    storing_ = false;
    return true;
}

bool Section::OnValueChanged(int, CVX_Control& control)
{
    return Store(control.GetId());
}

bool Section::OnSlide(SliderMove, CVX_Control& control)
{
    return Store(control.GetId());
}

bool Section::OnCommand(ItemId id, Notice notice)
{
    if (!Store(id, notice))
        return false;
    FocusCanvas();
    return true;
}

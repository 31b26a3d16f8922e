#include "ui/toolkit/bound_dialog.h"

#include "ui/toolkit/controls/color_button.h"
#include "ui/toolkit/controls/drop_list.h"

#include <algorithm>

void BoundDialog::OnInitDialog()
{
    first_size_ = GetSize();
    tooltips_.CreateTooltipWindow(*this);
    CVX_Dialog::OnInitDialog();
}

// ---- Binding ----

ValueBox::Binding BoundDialog::Bind(double& value)
{
    return {[&value] { return value; }, [&value](double typed) { value = typed; }};
}

ValueBox& BoundDialog::Value(ItemId id, ValueBox::Binding value, MeasureUnit unit, double factor, int decimals)
{
    return boxes_.emplace_back(HolderOf(id), id, std::move(value), unit, factor, decimals);
}

ValueBox& BoundDialog::Number(ItemId id, double& value, int decimals)
{
    return Value(id, Bind(value), MeasureUnit::None, 1, decimals);
}

ValueBox& BoundDialog::Number(ItemId id, int& value)
{
    return Value(id, {[&value] { return value; }, [&value](double typed) { value = static_cast<int>(typed); }},
                 MeasureUnit::None, 1, 0);
}

template<class Control>
Control& BoundDialog::AddItem(ItemId id, Notice notice, Handler on_change)
{
    auto owned = std::make_unique<Control>();
    Control& control = *owned;
    control.Attach(id, HolderOf(id));
    items_[id] = {std::move(owned), notice, {}, {}, std::move(on_change)};
    return control;
}

void BoundDialog::Check(ItemId id, bool& value, Handler on_change)
{
    auto& box = AddItem<CVX_ControlCheckBox>(id, Notice::Clicked, std::move(on_change));
    items_[id].show = [&] { box.SetChecked(value); };
    items_[id].read = [&] { value = box.IsChecked(); };
}

void BoundDialog::Color(ItemId id, CVX_VornColor& color, Handler on_change)
{
    auto& button = AddItem<CVX_ControlColorButton>(id, Notice::Clicked, std::move(on_change));
    items_[id].show = [&] { button.SetColor(color); };
    items_[id].read = [&] { color = button.GetColor(); };
}

void BoundDialog::Text(ItemId id, std::wstring& text, Handler on_change)
{
    auto& box = AddItem<CVX_ControlEditBox>(id, Notice::Edited, std::move(on_change));
    items_[id].show = [&] {
        if (box.GetText() != text)
            box.SetText(std::wstring(text));
    };
    items_[id].read = [&] { text = box.GetText(); };
}

void BoundDialog::Button(ItemId id, Handler on_press, IconId icon_id, TextId tip_id)
{
    auto& button = AddItem<CVX_ControlButton>(id, Notice::Clicked, std::move(on_press));
    if (icon_id != 0)
        button.SetIconById(icon_id);
    if (tip_id != 0)
        tooltips_.AddTooltipById(button, tip_id);
}

void BoundDialog::Modes(const std::vector<Mode>& toggles, int& index)
{
    const auto show_all = [this, toggles] {
        for (const Mode& toggle : toggles)
            ShowSetting(toggle.id);
    };
    for (int mode = 0; mode < std::ssize(toggles); mode++) {
        const ItemId id = toggles[mode].id;
        auto& button = AddItem<CVX_ControlButtonSticky>(id, Notice::Clicked, show_all);
        button.SetIcon(toggles[mode].icon_id);
        items_[id].show = [&button, &index, mode] { button.SetChecked(index == mode); };
        items_[id].read = [&index, mode] { index = mode; };
    }
}

void BoundDialog::BindChoice(ItemId id, const std::vector<TextId>& text_ids, std::function<int()> get,
                             std::function<void(int)> set, Handler on_change)
{
    auto& list = AddItem<CVX_ControlDropList>(id, Notice::Chosen, std::move(on_change));
    for (const TextId text_id : text_ids)
        list.AddStringById(text_id);
    items_[id].show = [&list, get] { list.SetCurSel(get()); };
    items_[id].read = [&list, set] { set(std::max(list.GetCurSel(), 0)); };
}

void BoundDialog::DataToControls()
{
    for (ValueBox& box : boxes_)
        box.Show();
    for (const auto& [id, item] : items_) {
        if (item.show)
            item.show();
    }
}

bool BoundDialog::ControlsToData()
{
    for (ValueBox& box : boxes_) {
        const ValueBox::Reading reading = box.Read();
        if (reading == ValueBox::Reading::Changed)
            OnSettingChanged(box.Box().GetId());
        if (box.Stops(reading)) {
            FocusItem(box.Box().GetId());
            box.Box().SelectAll();
            return false;
        }
    }
    return true;
}

// ---- Items ----

void BoundDialog::ShowSetting(ItemId id)
{
    for (ValueBox& box : boxes_) {
        if (box.Box().GetId() == id)
            box.Show();
    }
    if (const auto found = items_.find(id); found != items_.end() && found->second.show)
        found->second.show();
}

void BoundDialog::ShowItems(std::initializer_list<ItemId> ids, bool shown)
{
    for (const ItemId id : ids)
        Item(id).Show(shown);
}

void BoundDialog::EnableItems(std::initializer_list<ItemId> ids, bool enabled)
{
    for (const ItemId id : ids)
        Item(id).Enable(enabled);
}

void BoundDialog::Anchor(std::initializer_list<ItemId> ids, Flags<anchor::Kind> kind, double factor_x, double factor_y)
{
    for (const ItemId id : ids)
        anchors_.Add(Item(id), kind, factor_x, factor_y);
}

// ---- What the user does ----

bool BoundDialog::OnCommand(ItemId id, Notice notice)
{
    const auto found = items_.find(id);
    if (found == items_.end() || found->second.notice != notice)
        return CVX_Dialog::OnCommand(id, notice);
    const BoundItem& item = found->second;
    if (item.read)
        item.read();
    if (item.on_change)
        item.on_change();
    if (item.read)
        OnSettingChanged(id);
    return true;
}

bool BoundDialog::OnValueChanged(int, CVX_Control& control)
{
    for (ValueBox& box : boxes_) {
        if (box.Box() != control)
            continue;
        const ValueBox::Reading reading = box.Read();
        if (reading == ValueBox::Reading::Changed)
            OnSettingChanged(control.GetId());
        else if (reading == ValueBox::Reading::Refused && box.IsRestoring())
            box.Show();
        return true;
    }
    return false;
}

bool BoundDialog::OnSlide(SliderMove, CVX_Control& control)
{
    for (ValueBox& box : boxes_) {
        if (!box.HasSlider(control))
            continue;
        if (box.ReadSlider() == ValueBox::Reading::Changed)
            OnSettingChanged(box.Box().GetId());
        return true;
    }
    return false;
}

void BoundDialog::OnSize(int width, int height)
{
    anchors_.ApplyControlAnchors(std::max<int>(width - first_size_.cx, 0), std::max<int>(height - first_size_.cy, 0));
}

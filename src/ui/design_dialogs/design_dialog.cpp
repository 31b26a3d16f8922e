#include "ui/design_dialogs/design_dialog.h"

#include "ui/toolkit/controls/color_button.h"
#include "ui/toolkit/controls/drop_list.h"

namespace {

constexpr uintptr_t preview_timer = 0x5052;

} // namespace

DesignDialog::DesignDialog(CVX_VornWorkspaceUI& workspace, int template_id)
    : workspace_(workspace), canvas_preview_(workspace.GetMatUI()), template_id_(template_id)
{
    workspace.NotifyTools();
}

int DesignDialog::Run(HWND owner)
{
    const int result = DoModal(template_id_, owner ? owner : workspace_.GetWindow());
    if (edit_) // the program is ending
        edit_->Revert();
    return result == IDOK ? IDOK : IDCANCEL;
}

void DesignDialog::OnInitDialog()
{
    first_size_ = GetClientSize();
    tooltips_.CreateTooltipWindow(GetWindow());
    CVX_Dialog::OnInitDialog();
    if (const HWND first = GetNextDlgTabItem(GetWindow(), nullptr, false); GetClassNameW(first) == WC_EDIT)
        SendMessageW(first, EM_SETSEL, 0, -1); // what is typed replaces its value
}

void DesignDialog::Finish(int result)
{
    CancelPreview();
    canvas_preview_.Clear();
    if (edit_ && result == IDOK)
        edit_->Commit();
    else if (edit_)
        edit_->Revert();
    edit_.reset();
    EndModal(result);
}

// ---- Binding ----

ValueBox::Binding DesignDialog::Bind(double& value)
{
    return {[&value] { return value; }, [&value](double typed) { value = typed; }};
}

ValueBox& DesignDialog::Value(int id, ValueBox::Binding value, MeasureUnit unit, double factor, int decimals)
{
    return boxes_.emplace_back(HolderOf(id), id, std::move(value), unit, factor, decimals);
}

ValueBox& DesignDialog::Length(int id, ValueBox::Binding inches)
{
    const MatUnits units = workspace_.GetUnits();
    return Value(id, std::move(inches), MeasureUnitOf(units), UnitFactor(units), 3);
}

ValueBox& DesignDialog::Length(int id, double& inches)
{
    return Length(id, Bind(inches));
}

ValueBox& DesignDialog::Number(int id, double& value, int decimals)
{
    return Value(id, Bind(value), MeasureUnit::None, 1, decimals);
}

ValueBox& DesignDialog::Number(int id, int& value)
{
    return Value(id, {[&value] { return value; }, [&value](double typed) { value = static_cast<int>(typed); }},
                 MeasureUnit::None, 1, 0);
}

template<class Control>
Control& DesignDialog::AddItem(int id, int notification, Handler on_change)
{
    auto owned = std::make_unique<Control>();
    Control& control = *owned;
    control.Attach(id, HolderOf(id));
    items_[id] = {std::move(owned), notification, {}, {}, std::move(on_change)};
    return control;
}

void DesignDialog::Check(int id, bool& value, Handler on_change)
{
    auto& box = AddItem<CVX_ControlCheckBox>(id, BN_CLICKED, std::move(on_change));
    items_[id].show = [&] { box.SetChecked(value); };
    items_[id].read = [&] { value = box.IsChecked(); };
}

void DesignDialog::Color(int id, CVX_VornColor& color, Handler on_change)
{
    auto& button = AddItem<CVX_ControlColorButton>(id, BN_CLICKED, std::move(on_change));
    items_[id].show = [&] { button.SetColor(color); };
    items_[id].read = [&] { color = button.GetColor(); };
}

void DesignDialog::Text(int id, std::wstring& text, Handler on_change)
{
    auto& box = AddItem<CVX_ControlEditBox>(id, EN_CHANGE, std::move(on_change));
    items_[id].show = [&] {
        if (box.GetText() != text)
            box.SetText(std::wstring(text));
    };
    items_[id].read = [&] { text = box.GetText(); };
}

void DesignDialog::Button(int id, Handler on_press, int icon_id, int tip_id)
{
    auto& button = AddItem<CVX_ControlButton>(id, BN_CLICKED, std::move(on_press));
    if (icon_id != 0)
        button.SetIconById(icon_id);
    if (tip_id != 0)
        tooltips_.AddTooltipById(button.GetWindow(), tip_id);
}

void DesignDialog::Modes(const std::vector<Mode>& toggles, int& index)
{
    const auto show_all = [this, toggles] {
        for (const Mode& toggle : toggles)
            ShowSetting(toggle.id);
    };
    for (int mode = 0; mode < std::ssize(toggles); mode++) {
        const int id = toggles[mode].id;
        auto& button = AddItem<CVX_ControlButtonSticky>(id, BN_CLICKED, show_all);
        button.SetIcon(toggles[mode].icon_id);
        items_[id].show = [&button, &index, mode] { button.SetChecked(index == mode); };
        items_[id].read = [&index, mode] { index = mode; };
    }
}

void DesignDialog::BindChoice(int id, const std::vector<int>& text_ids, std::function<int()> get,
                              std::function<void(int)> set, Handler on_change)
{
    auto& list = AddItem<CVX_ControlDropList>(id, CBN_SELCHANGE, std::move(on_change));
    for (const int text_id : text_ids)
        list.AddStringById(text_id);
    items_[id].show = [&list, get] { list.SetCurSel(get()); };
    items_[id].read = [&list, set] { set(std::max(list.GetCurSel(), 0)); };
}

void DesignDialog::DataToControls()
{
    for (ValueBox& box : boxes_)
        box.Show();
    for (const auto& [id, item] : items_) {
        if (item.show)
            item.show();
    }
}

bool DesignDialog::ControlsToData()
{
    for (ValueBox& box : boxes_) {
        const ValueBox::Reading reading = box.Read();
        if (reading == ValueBox::Reading::Changed)
            OnSettingChanged(box.Box().GetId());
        if (box.Stops(reading)) {
            FocusItem(box.Box().GetId());
            SendMessageW(box.Box().GetWindow(), EM_SETSEL, 0, -1);
            return false;
        }
    }
    return true;
}

// ---- Items ----

void DesignDialog::ShowSetting(int id)
{
    for (ValueBox& box : boxes_) {
        if (box.Box().GetId() == id)
            box.Show();
    }
    if (const auto found = items_.find(id); found != items_.end() && found->second.show)
        found->second.show();
}

void DesignDialog::ShowItems(std::initializer_list<int> ids, bool shown)
{
    for (const int id : ids)
        ShowWindow(FindItem(id), shown ? SW_SHOW : SW_HIDE);
}

void DesignDialog::EnableItems(std::initializer_list<int> ids, bool enabled)
{
    for (const int id : ids)
        EnableWindow(FindItem(id), enabled);
}

void DesignDialog::SetItemText(int id, std::wstring_view text)
{
    SetWindowTextW(FindItem(id), text);
}

void DesignDialog::Anchor(std::initializer_list<int> ids, unsigned kind, double factor_x, double factor_y)
{
    for (const int id : ids)
        anchors_.AddWindowAnchor(FindItem(id), kind, factor_x, factor_y);
}

// ---- Previews and the document ----

void DesignDialog::RequestPreview()
{
    SetTimer(GetWindow(), preview_timer, 1); // timers come after all input
}

void DesignDialog::CancelPreview()
{
    KillTimer(GetWindow(), preview_timer);
}

void DesignDialog::UpdatePreview()
{
    if (!ControlsToData())
        return;
    CancelPreview();
    Preview();
}

EditScope& DesignDialog::Edit(int name_id, Record record)
{
    return Edit(ProgramText(name_id), record);
}

EditScope& DesignDialog::Edit(std::wstring_view name, Record record)
{
    return edit_ ? *edit_ : edit_.emplace(workspace_, name, record);
}

// ---- What the user does ----

bool DesignDialog::OnCommand(int id, int notification)
{
    if (id == IDOK && notification == BN_CLICKED) {
        if (ControlsToData() && Apply())
            Finish(IDOK);
        return true;
    }
    if (id == IDCANCEL && notification == BN_CLICKED) {
        OnCancel();
        Finish(IDCANCEL);
        return true;
    }
    const auto found = items_.find(id);
    if (found == items_.end() || found->second.notification != notification)
        return false;
    const Item& item = found->second;
    if (item.read)
        item.read();
    if (item.on_change)
        item.on_change();
    if (item.read)
        OnSettingChanged(id);
    return true;
}

bool DesignDialog::OnValueChanged(int, CVX_Control& control)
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

bool DesignDialog::OnHScroll(int, CVX_Control& control)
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

bool DesignDialog::OnClose()
{
    return OnCommand(IDCANCEL, BN_CLICKED);
}

void DesignDialog::OnSize(int width, int height)
{
    anchors_.ApplyControlAnchors(std::max<int>(width - first_size_.cx, 0), std::max<int>(height - first_size_.cy, 0));
}

bool DesignDialog::PreTranslateMessage(const MSG& message)
{
    if (message.message != WM_TIMER || message.wParam != preview_timer)
        return false;
    CancelPreview();
    Preview();
    return true;
}

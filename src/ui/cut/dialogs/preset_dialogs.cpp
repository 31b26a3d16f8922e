#include "ui/cut/dialogs/preset_dialogs.h"

#include "foundation/language.h"
#include "resources/dialogs/cut_panes.h"
#include "resources/strings/cutting.h"
#include "ui/toolkit/closing_rows.h"
#include "ui/toolkit/controls/button.h"
#include "ui/toolkit/controls/edit_box.h"
#include "ui/toolkit/dialog.h"
#include "ui/toolkit/message_box.h"

#include <deque>

namespace {

using Material = CVX_VornCutMaterialPreset;
using Materials = CVX_VornCutMaterialPresetManager;
using Blade = CVX_VornBladePreset;

// Of material presets and blade presets, which call their values alike
template<class Preset>
std::wstring FormatOffset(const CVX_VornCutterSettings& settings, const Preset& preset)
{
    return Format(L"%.2f mm", preset.fields & Preset::Offset
                                  ? settings.StepsToUnitsX(preset.offset, LengthUnit::Millimeter)
                                  : settings.GetOffsetIndexMm(preset.offset_index));
}

template<class Preset>
std::wstring FormatOvercut(const CVX_VornCutterSettings& settings, const Preset& preset)
{
    return Format(L"%.2f mm", preset.fields & Preset::Overcut
                                  ? settings.StepsToUnitsX(preset.overcut, LengthUnit::Millimeter)
                                  : settings.GetOvercutIndexMm(preset.overcut_index));
}

class PresetDialog : public CVX_Dialog {
protected:
    void ShowRow(ItemId label, ItemId value, bool shown, const std::wstring& text)
    {
        Item(value).SetText(text);
        for (const ItemId id : {label, value})
            Item(id).Show(shown);
    }

    // After the rows
    void ShowName(ItemId box, const std::wstring& name, ItemId type_text, PresetType type)
    {
        Item(type_text).SetText(ProgramText(type == PresetType::Draw ? text::Draw : text::Cut));
        ClosingRows rows;
        rows.Take(*this);
        SetHeight(GetScreenRect().Height() - rows.Close());
        name_.Attach(box, *this);
        name_.SetText(name);
        name_.Focus();
    }

    bool ReadName(std::wstring& name)
    {
        name = name_.GetText();
        if (name.empty())
            ShowErrorMessageById(*this, text::Error, text::PleaseEnterAValidNameFor);
        return !name.empty();
    }

    bool MayReplace(const std::wstring& name)
    {
        return ShowMessageBoxById({*this, MB_YESNO | MB_ICONWARNING}, text::ReplacePreset,
                                  text::APresetCalledAlreadyExists, name) == IDYES;
    }

private:
    CVX_ControlEditBox name_;
};

class CVX_VornCutAddPreset4Dialog final : public PresetDialog {
public:
    CVX_VornCutAddPreset4Dialog(const CVX_VornCutter& cutter, Materials& presets, Material& preset)
        : cutter_(cutter), presets_(presets), preset_(preset)
    {
    }

private:
    using enum dialog::add_preset::Item;
    struct Row {
        CVX_ControlCheckBox check;
        Material::Fields fields;
    };

    void AddRow(ItemId check, ItemId value, Material::Fields fields, const std::wstring& text)
    {
        Row& row = rows_.emplace_back();
        row.fields = preset_.fields & fields;
        row.check.Attach(check, *this);
        const bool has_any = !!row.fields;
        row.check.SetChecked(has_any);
        ShowRow(check, value, has_any, text);
    }

    void DataToControls() override
    {
        const CVX_VornCutterSettings& settings = cutter_.GetSettings();
        const auto number = [](int32_t value) { return Format(L"%d", value); };
        AddRow(Speed, SpeedText, Material::Speed, cutter_.FormatSpeed(preset_.speed));
        AddRow(Pressure, PressureText, Material::Pressure, cutter_.FormatPressure(preset_.pressure));
        AddRow(UpSpeed, UpSpeedText, Material::UpSpeed, cutter_.FormatSpeed(preset_.up_speed));
        AddRow(Blade, BladeText, Material::Blade, TranslateName(preset_.blade));
        AddRow(Offset, OffsetText, Material::Offset | Material::OffsetIndex, FormatOffset(settings, preset_));
        AddRow(Overcut, OvercutText, Material::Overcut | Material::OvercutIndex, FormatOvercut(settings, preset_));
        AddRow(Passes, PassesText, Material::Passes, number(preset_.passes));
        AddRow(Quality, QualityText, Material::Quality, TranslateName(settings.GetQualityNameAt(preset_.quality)));
        AddRow(Depth, DepthText, Material::StartDepth | Material::EndDepth,
               Format(L"%d, %d", preset_.start_depth, preset_.end_depth));
        AddRow(PlungeSpeed, PlungeSpeedText, Material::PlungeSpeed, number(preset_.plunge_speed));
        AddRow(LiftSpeed, LiftSpeedText, Material::LiftSpeed, number(preset_.lift_speed));
        AddRow(BladeDepth, BladeDepthText, Material::BladeDepth, number(preset_.blade_depth + 1));
        ShowName(Name, ProposeName(), Type, preset_.type);
    }

    // Also as the list shows it, unless the user has had one of that name already
    bool IsStandard(const std::wstring& name) const
    {
        const bool is_own = presets_.FindInLists(name, Materials::user_list);
        for (int index = 0; !is_own && index < presets_.GetFirstUserIndex(); ++index) {
            if (TranslateName(presets_.GetAt(index)->name) == name)
                return true;
        }
        return presets_.FindByName(name) || presets_.GetOwner().FindByName(name);
    }

    // The chosen preset's, when it is the user's own
    std::wstring ProposeName() const
    {
        const std::wstring& chosen = preset_.name;
        const size_t first = chosen.find_first_not_of(L"< "), last = chosen.find_last_not_of(L"> ");
        if (!IsStandard(chosen) || first == chosen.npos)
            return chosen;
        const std::wstring base = chosen.substr(first, last + 1 - first);
        std::wstring name = base;
        for (int number = 2; IsStandard(name) || presets_.FindInLists(name, Materials::user_list); ++number)
            name = Format(L"%s %d", base, number);
        return name;
    }

    bool ControlsToData() override
    {
        if (!ReadName(preset_.name))
            return false;
        preset_.fields = 0;
        for (const Row& row : rows_)
            preset_.fields |= FlagIf(row.check.IsChecked(), row.fields);
        if (IsStandard(preset_.name)) {
            ShowErrorMessageById(*this, text::Error, text::AStandardPresetCalledAlreadyExists, preset_.name);
            return false;
        }
        return !presets_.FindInLists(preset_.name, Materials::user_list) || MayReplace(preset_.name);
    }

    const CVX_VornCutter& cutter_;
    Materials& presets_;
    Material& preset_;
    std::deque<Row> rows_;
};

class CVX_VornCutAddBladePreset4Dialog final : public PresetDialog {
public:
    CVX_VornCutAddBladePreset4Dialog(CVX_VornCutterSettings& settings, Blade& preset)
        : settings_(settings), preset_(preset)
    {
    }

private:
    using enum dialog::add_blade_preset::Item;

    void DataToControls() override
    {
        ShowRow(OffsetLabel, Offset, preset_.fields.Has(Blade::Offset | Blade::OffsetIndex),
                FormatOffset(settings_, preset_));
        ShowRow(OvercutLabel, Overcut, preset_.fields.Has(Blade::Overcut | Blade::OvercutIndex),
                FormatOvercut(settings_, preset_));
        ShowName(Name, preset_.name, Type, preset_.type);
    }

    bool ControlsToData() override
    {
        return ReadName(preset_.name) &&
               (!settings_.GetBladePresetManager().FindUserByName(preset_.name) || MayReplace(preset_.name));
    }

    CVX_VornCutterSettings& settings_;
    Blade& preset_;
};

} // namespace

bool RunAddPresetDialog(CVX_Window owner, const CVX_VornCutter& cutter, Materials& presets, Material& preset)
{
    return CVX_VornCutAddPreset4Dialog(cutter, presets, preset).DoModal(dialog::add_preset::Template, owner) == IDOK;
}

bool RunAddBladePresetDialog(CVX_Window owner, CVX_VornCutterSettings& settings, Blade& preset)
{
    return CVX_VornCutAddBladePreset4Dialog(settings, preset).DoModal(dialog::add_blade_preset::Template, owner) ==
           IDOK;
}

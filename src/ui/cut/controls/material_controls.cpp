#include "ui/cut/controls/material_controls.h"

#include "cutting/catalogue/model_class.h"
#include "cutting/catalogue/preset_lists.h"
#include "foundation/language.h"
#include "foundation/settings/preferences.h"
#include "resources/dialogs/cut_panes.h"
#include "resources/icons.h"
#include "resources/strings/cut_panes.h"
#include "resources/strings/cutting.h"
#include "ui/cut/controls/choice_lists.h"
#include "ui/toolkit/dialog.h"

#include <algorithm>
#include <cmath>

namespace {

using Controls = CVX_VornCutSettingsMaterialControls4;
using Settings = CVX_VornCutterSettings;
using Tool = CVX_VornCutterSettingsToolData;
using Material = CVX_VornCutMaterialPreset;
using Blade = CVX_VornBladePreset;

// The rows of the machines with a depth axis are named in the second template.
using enum dialog::general_pane::Item;
using enum dialog::general_pane_of_knk_force::Item;

// A value that tools and material presets have in common, and the capability that brings its control
struct Value {
    bool IsOffered(const CVX_VornCutter& cutter) const
    {
        return cutter.GetCapabilities().Has(capability) || cutter.GetCapabilities2().Has(capability2);
    }

    Flags<Capability> capability;
    Flags<Capability2> capability2;
    Material::Field field;
    int32_t Tool::*tool;
    int32_t Material::*preset;
};

constexpr struct {
    ItemId label, slider, text, stepper;
    Value value;
} slider_rows[] = {
    {SpeedLabel,
     SpeedSlider,
     SpeedText,
     SpeedStepper,
     {Capability::SpeedSlider, {}, Material::Speed, &Tool::speed, &Material::speed}},
    {PressureLabel,
     PressureSlider,
     PressureText,
     PressureStepper,
     {Capability::PressureSlider, {}, Material::Pressure, &Tool::pressure, &Material::pressure}},
    {UpSpeedLabel,
     UpSpeedSlider,
     UpSpeedText,
     UpSpeedStepper,
     {{}, Capability2::UpSpeedSlider, Material::UpSpeed, &Tool::up_speed, &Material::up_speed}},
};
constexpr size_t pressure_row = 1;

constexpr struct {
    ItemId label, list;
    int32_t first; // the value of the first entry
    void (Settings::*fill)(TextList&) const;
    Value value;
} list_rows[] = {
    // clang-format off
    {PassesLabel, PassesList, 1, nullptr,
     {Capability::PassesList, {}, Material::Passes, &Tool::passes, &Material::passes}},
    {StartDepthLabel, StartDepthList, 1, &Settings::FillDepthList,
     {{}, Capability2::DepthLists, Material::StartDepth, &Tool::start_depth, &Material::start_depth}},
    {EndDepthLabel, EndDepthList, 1, &Settings::FillDepthList,
     {{}, Capability2::DepthLists, Material::EndDepth, &Tool::end_depth, &Material::end_depth}},
    {QualityLabel, QualityList, 0, &Settings::FillQualityList,
     {Capability::QualityList, {}, Material::Quality, &Tool::quality, &Material::quality}},
    {BladeDepthLabel, BladeDepthList, 0, &Settings::FillHolderNumberList,
     {{}, Capability2::BladeDepthList, Material::BladeDepth, &Tool::blade_depth, &Material::blade_depth}},
    {CutSpeedLabel, CutSpeedList, 1, &Settings::FillHeadSpeedList,
     {{}, Capability2::CutSpeedList, Material::Speed, &Tool::speed, &Material::speed}},
    {MoveSpeedLabel, MoveSpeedList, 1, &Settings::FillHeadSpeedList,
     {{}, Capability2::UpSpeedList, Material::UpSpeed, &Tool::up_speed, &Material::up_speed}},
    {PlungeSpeedLabel, PlungeSpeedList, 1, &Settings::FillHeadSpeedList,
     {{}, Capability2::PlungeLiftLists, Material::PlungeSpeed, &Tool::plunge_speed, &Material::plunge_speed}},
    {LiftSpeedLabel, LiftSpeedList, 1, &Settings::FillHeadSpeedList,
     {{}, Capability2::PlungeLiftLists, Material::LiftSpeed, &Tool::lift_speed, &Material::lift_speed}},
    // clang-format on
};
constexpr size_t start_depth_row = 1, end_depth_row = 2;

// Offset and overcut: typed as a length, or else chosen from a list
constexpr struct {
    ItemId label, list, box;
    Capability box_capability;
    Material::Field field;
    double Tool::*steps;
    int32_t Material::*preset_steps;
    double (Settings::*get_mm)(const Tool&) const;
    void (Settings::*fill)(TextList&) const;
    Value index;
} length_rows[] = {
    // clang-format off
    {OffsetLabel, OffsetList, OffsetBox, Capability::OffsetBox, Material::Offset, &Tool::offset, &Material::offset,
     &Settings::GetToolOffsetMm, &Settings::FillOffsetList,
     {Capability::OffsetList, {}, Material::OffsetIndex, &Tool::offset_index, &Material::offset_index}},
    {OvercutLabel, OvercutList, OvercutBox, Capability::OvercutBox, Material::Overcut, &Tool::overcut, &Material::overcut,
     &Settings::GetToolOvercutMm, &Settings::FillOvercutList,
     {Capability::OvercutList, {}, Material::OvercutIndex, &Tool::overcut_index, &Material::overcut_index}},
    // clang-format on
};

// What a new owner can't know, for the label and its control
constexpr struct {
    ItemId item;
    TextId text;
} tips[] = {
    {BladeLabel, text::TheBladeOrPenThatIs},
    {BladeList, text::TheBladeOrPenThatIs},
    {PassesLabel, text::HowOftenEachLineIsCut},
    {PassesList, text::HowOftenEachLineIsCut},
    {UpSpeedLabel, text::HowFastTheHeadMovesWhile},
    {UpSpeedSlider, text::HowFastTheHeadMovesWhile},
    {MoveSpeedLabel, text::HowFastTheHeadMovesWhile},
    {MoveSpeedList, text::HowFastTheHeadMovesWhile},
    {OvercutLabel, text::HowFarTheBladeCutsOn},
    {OvercutList, text::HowFarTheBladeCutsOn},
    {OvercutBox, text::HowFarTheBladeCutsOn},
    {OffsetLabel, text::HowFarTheTipOfThe},
    {OffsetList, text::HowFarTheTipOfThe},
    {OffsetBox, text::HowFarTheTipOfThe},
};

TextList GetPassesTexts()
{
    TextList texts = LoadTexts({text::Off, text::TwoTimes, text::ThreeTimes, text::FourTimes, text::FiveTimes,
                                text::Six, text::Seven, text::Eight, text::Nine, text::Ten});
    for (int passes = 11; passes <= 20; ++passes)
        texts.push_back(Format(L"%d", passes));
    return texts;
}

HolderKind KindOf(PresetType type)
{
    return type == PresetType::Draw ? HolderKind::Pen : HolderKind::Blade;
}

} // namespace

Controls::CVX_VornCutSettingsMaterialControls4(CVX_Dialog& host, CVX_VornProject& project, CVX_VornCutter& cutter)
    : host_(host), project_(project), cutter_(cutter)
{
}

// ---- Setting up ----

void Controls::BindControls()
{
    static_assert(std::tuple_size_v<decltype(sliders_)> == std::size(slider_rows));
    static_assert(std::tuple_size_v<decltype(lists_)> == std::size(list_rows));
    static_assert(std::tuple_size_v<decltype(lengths_)> == std::size(length_rows));
    const auto attach = [&](ListRow& row, ItemId label, ItemId list) {
        row.label.Attach(label, host_);
        row.list.Attach(list, host_);
    };
    attach(holders_, HolderLabel, HolderList);
    attach(line_types_, LineTypeLabel, LineTypeList);
    attach(materials_, MaterialLabel, MaterialList);
    attach(blades_, BladeLabel, BladeList);
    if (blades_.list.HasWindow()) { // without it the number may be another list's
        line_usage_.Attach(LineUsageList, host_);
        prompt_pen_color_.Attach(PromptPenColor, host_);
    }

    tooltips_.CreateTooltipWindow(host_);
    const auto attach_button = [&](CVX_ControlButton& button, ItemId id, IconId icon, TextId tip) {
        if (!button.Attach(id, host_))
            return;
        button.SetIconById(icon);
        tooltips_.AddTooltipById(button, tip);
    };
    attach_button(add_material_, AddMaterial, icon::AddPreset, text::SaveAsAPreset);
    attach_button(delete_material_, DeleteMaterial, icon::DeletePreset, text::DeleteThisPreset);
    attach_button(add_blade_, AddBlade, icon::AddPreset, text::SaveAsABladePreset);
    attach_button(delete_blade_, DeleteBlade, icon::DeletePreset, text::DeleteThisPreset);
    for (const auto& [id, tip] : tips)
        tooltips_.AddTooltipById(host_.Item(id), tip);

    for (size_t row = 0; row < sliders_.size(); ++row) {
        sliders_[row].label.Attach(slider_rows[row].label, host_);
        sliders_[row].slider.Attach(slider_rows[row].slider, host_);
        sliders_[row].text.Attach(slider_rows[row].text, host_);
        sliders_[row].stepper.Attach(slider_rows[row].stepper, host_);
    }
    for (size_t row = 0; row < lists_.size(); ++row)
        attach(lists_[row], list_rows[row].label, list_rows[row].list);
    for (size_t row = 0; row < lengths_.size(); ++row) {
        attach(lengths_[row], length_rows[row].label, length_rows[row].list);
        CVX_ControlEditBoxMeasure& box = lengths_[row].box;
        if (!box.Attach(length_rows[row].box, host_))
            continue;
        if (lengths_[row].list.HasWindow())
            box.SetRect(lengths_[row].list.GetRectInParent());
        box.SetInputFilter(InputFilter::Decimal);
        box.SetUnit(MeasureUnit::Millimeter);
        box.AddLittleArrows(0, longest_step_mm, 0.05);
        box.ReportTo(host_);
    }
    bound_ = true;
    UpdateControls();
}

void Controls::UpdateControls()
{
    Settings& settings = GetSettings();
    if (Has(Capability::MaterialControls) && !Has(Capability::SoftwareSpeed)) // there is no other way to set them
        settings.software_speed = true;
    const auto fill = [&](ListRow& row, void (Settings::*get_texts)(TextList&) const) {
        TextList texts;
        (settings.*get_texts)(texts);
        FillList(row.list, texts);
    };
    fill(holders_, &Settings::FillHolderList);
    FillList(line_types_.list, LoadTexts({text::Cut, text::DrawPen}));
    for (size_t row = 0; row < sliders_.size(); ++row) {
        const LevelRange range = row == pressure_row ? cutter_.GetPressureRange() : cutter_.GetSpeedRange();
        sliders_[row].slider.SetRange(range.minimum, range.maximum);
    }
    for (size_t row = 0; row < lists_.size(); ++row) {
        if (list_rows[row].fill)
            fill(lists_[row], list_rows[row].fill);
        else
            FillList(lists_[row].list, GetPassesTexts());
    }
    for (size_t row = 0; row < lengths_.size(); ++row)
        fill(lengths_[row], length_rows[row].fill);
    tool_ = nullptr; // it may be another model's
    ShowRows();
}

// ---- Showing ----

Tool* Controls::GetToolOf(int32_t holder)
{
    if (trial && holder >= 0 && holder < std::ssize(trial->tools))
        return &trial->tools[holder];
    return GetSettings().GetActiveTool(holder);
}

CVX_VornCutMaterialPresetManager& Controls::GetMaterials(int32_t holder, bool tried) const
{
    return tried ? trial->materials[std::clamp(holder, 0, 1)] : GetSettings().GetMaterialPresets(holder);
}

CVX_VornBladePresetManager& Controls::GetBlades(int32_t holder, bool tried) const
{
    return tried ? trial->blades[std::clamp(holder, 0, 1)] : GetSettings().GetBladePresets(holder);
}

void Controls::LoadToolData()
{
    if (!bound_)
        return;
    if (!trial)
        GetSettings().SetCurrentTool(initial_holder);
    ShowToolData(GetToolOf(initial_holder));
}

void Controls::ShowToolData(Tool* tool)
{
    if (!tool)
        return;
    tool_ = tool;
    holder_ = trial && trial->FindHolder(*tool) == 1 ? 1 : tool->holder;
    if (trial)
        trial->TakeOwnPresets(*tool);
    if (Has(Capability::MaterialControls)) {
        ShowMaterialPreset();
        BringLevelsIntoRange();
    }
    if (Has(Capability::BladePresetList)) {
        ShowBladePreset();
        ShowLineUsage();
    }
    ShowValues();
    ShowRows();
    if (on_tool_shown)
        on_tool_shown();
}

void Controls::ShowMaterialPreset()
{
    CVX_VornCutMaterialPresetManager& materials = GetMaterials();
    if (trial)
        materials.ShowPresetsOf(GetSavedMaterials());
    TextList names;
    listed_materials_.clear();
    for (int index = 0; Material* preset = materials.GetAt(index); ++index) {
        if (tool_kind_locked && KindOf(preset->type) != tool_->holder_kind)
            continue;
        listed_materials_.push_back(preset);
        names.push_back(TranslateName(preset->name));
    }
    FillList(materials_.list, names);

    const Material* preset = tool_->GetMaterialPreset();
    if (!preset || KindOf(preset->type) != tool_->holder_kind)
        tool_->SetMaterialPreset(IsPen() ? materials.FindFirstDraw() : &materials.custom_cut);
    int index = materials.IndexOf(tool_->GetMaterialPreset());
    if (index < 0) // the other holder's
        materials.FindMatchingOrCustom(tool_->GetMaterialPreset(), 0, &index);
    const Material& shown = materials.SelectAt(index);
    materials_.list.SetCurSel(FindPosition(listed_materials_, [&](const Material& own) { return &own == &shown; }));
}

Material* Controls::GetChosenMaterial() const
{
    const int row = materials_.list.GetCurSel();
    return row < 0 ? nullptr : listed_materials_.at(row);
}

// Some models start with levels that their sliders don't reach. What a slider shows is what the machine gets: the level
// that meant the same to it, else the nearest.
void Controls::BringLevelsIntoRange()
{
    const Material* preset = tool_->GetMaterialPreset();
    for (size_t row = 0; preset && preset->custom && row < sliders_.size(); ++row) {
        const bool is_pressure = row == pressure_row;
        const auto [least, most] = is_pressure ? cutter_.GetPressureRange() : cutter_.GetSpeedRange();
        int32_t& level = tool_->*slider_rows[row].value.tool;
        if (!slider_rows[row].value.IsOffered(cutter_) || (level >= least && level <= most))
            continue;
        level = std::clamp(is_pressure ? cutter_.DeviceToPressure(cutter_.PressureToDevice(level))
                                       : cutter_.DeviceToSpeed(cutter_.SpeedToDevice(level)),
                           least, most);
        (IsPen() ? GetMaterials().custom_draw : GetMaterials().custom_cut).*slider_rows[row].value.preset = level;
    }
}

void Controls::ShowBladePreset()
{
    CVX_VornBladePresetManager& blades = GetBlades();
    if (trial)
        trial->TakeOwnPresets(*tool_); // a material preset may have brought one of the model's
    const Blade* preset = tool_->GetBladePreset();
    if (!preset || KindOf(preset->type) != tool_->holder_kind || (IsPen() && blades.IndexOf(preset) < 0)) {
        Blade* default_cut = blades.GetDefaultCut() ? blades.GetDefaultCut() : &blades.custom_cut;
        tool_->SetBladePreset(IsPen() ? &blades.GetDefaultDrawOrCustom() : default_cut);
    }
    TextList names;
    GetSettings().FillBladePresetList(names);
    const int index = blades.IndexOf(tool_->GetBladePreset());
    if (index == std::ssize(names)) // values set by hand, on a model that has no presets of the user's
        names.push_back(TranslateName(blades.custom_cut.name));
    FillList(blades_.list, names);
    blades_.list.SetCurSel(index);
    blades.SetCurrent(tool_->GetBladePreset());
}

void Controls::ShowLineUsage()
{
    prompt_pen_color_.SetChecked(GetSettings().prompt_pen_color);
    if (IsPen()) {
        FillList(line_usage_, LoadTexts({text::DrawDrawLines, text::DrawDrawCutLines}));
        return line_usage_.SetCurSel(tool_->force_cut_draw);
    }
    if (tool_->prompt)
        tool_->force_cut_draw = false;
    FillList(line_usage_, LoadTexts({text::BladePenPrompt, text::CutCutLines, text::CutCutDrawLines}));
    line_usage_.SetCurSel(tool_->prompt ? 0 : tool_->force_cut_draw ? 2 : 1);
}

void Controls::ShowValues()
{
    holders_.list.SetCurSel(holder_);
    line_types_.list.SetCurSel(IsPen());
    for (size_t row = 0; row < sliders_.size(); ++row) {
        const int32_t level = tool_->*slider_rows[row].value.tool;
        sliders_[row].slider.SetPos(level);
        sliders_[row].text.SetText(row == pressure_row ? cutter_.FormatPressure(level) : cutter_.FormatSpeed(level));
    }
    for (size_t row = 0; row < lists_.size(); ++row) {
        const int32_t value = tool_->*list_rows[row].value.tool;
        lists_[row].list.SetCurSel(std::max(value, list_rows[row].first - 1) - list_rows[row].first);
    }
    for (size_t row = 0; row < lengths_.size(); ++row) {
        lengths_[row].box.SetValue((GetSettings().*length_rows[row].get_mm)(*tool_), 0, 2);
        lengths_[row].list.SetCurSel(tool_->*length_rows[row].index.tool);
    }
}

void Controls::ShowRows()
{
    const auto show = [](ListRow& row, bool shown) {
        row.label.Show(shown);
        row.list.Show(shown);
    };
    const bool materials = Has(Capability::MaterialControls), blades = Has(Capability::BladePresetList);
    const Material* material = tool_ ? tool_->GetMaterialPreset() : nullptr;
    const Blade* blade = tool_ ? tool_->GetBladePreset() : nullptr;
    show(holders_, materials && tool_list_allowed && GetSettings().GetToolCount() >= 2);
    show(line_types_, materials && cut_line_type_allowed);
    show(materials_, materials);
    add_material_.Show(materials);
    delete_material_.Show(materials && material && !material->locked);
    show(blades_, blades);
    add_blade_.Show(blades && !IsPen() && GetSettings().model.more.user_blades);
    delete_blade_.Show(blades && blade && !blade->locked);
    line_usage_.Show(blades);
    prompt_pen_color_.Show(blades && tool_ && (IsPen() || tool_->prompt || GetPreferences().cutmpreset));

    for (size_t row = 0; row < sliders_.size(); ++row) {
        const bool shown = materials && slider_rows[row].value.IsOffered(cutter_);
        sliders_[row].label.Show(shown);
        sliders_[row].slider.Show(shown);
        sliders_[row].text.Show(shown);
        sliders_[row].stepper.Show(shown && !read_only);
    }
    const bool one_pass = tool_ && tool_->passes <= 1;
    lists_[start_depth_row].label.SetTextById(one_pass ? text::CuttingDepth : text::StartDepth);
    for (size_t row = 0; row < lists_.size(); ++row)
        show(lists_[row], list_rows[row].value.IsOffered(cutter_) && !(row == end_depth_row && one_pass));
    for (size_t row = 0; row < lengths_.size(); ++row) {
        const bool box = !IsPen() && Has(length_rows[row].box_capability);
        const bool list = !IsPen() && !box && length_rows[row].index.IsOffered(cutter_);
        lengths_[row].label.Show(box || list);
        lengths_[row].box.Show(box);
        lengths_[row].list.Show(list);
    }
    UpdateEnabling();
}

void Controls::EnableSliders(bool enabled)
{
    sliders_enabled_ = enabled;
    UpdateEnabling();
}

void Controls::UpdateEnabling()
{
    const bool editable = enabled_ && !read_only;
    holders_.list.Enable(enabled_ && !tool_list_locked);
    for (CVX_Control* control :
         std::initializer_list<CVX_Control*>{&line_types_.list, &materials_.list, &blades_.list, &line_usage_,
                                             &add_material_, &delete_material_, &add_blade_, &delete_blade_})
        control->Enable(editable);
    for (SliderRow& row : sliders_) {
        row.slider.Enable(editable && sliders_enabled_);
        row.stepper.Enable(editable && sliders_enabled_);
    }
    for (ListRow& row : lists_)
        row.list.Enable(editable);
    for (LengthRow& row : lengths_) {
        row.list.Enable(editable);
        row.box.Enable(editable);
    }
}

// ---- What the dialog hands on ----

bool Controls::SaveControls()
{
    for (const LengthRow& row : lengths_) // all else is stored as it changes
        OnMeasureChanged(row.box);
    return true;
}

bool Controls::OnCommand(ItemId id, Notice notice)
{
    if (!tool_ || !host_.Item(id).HasWindow())
        return false;
    switch (id) {
    case AddMaterial: AddMaterialPreset(); return true;
    case DeleteMaterial: DeleteMaterialPreset(); return true;
    case AddBlade: AddBladePreset(); return true;
    case DeleteBlade: DeleteBladePreset(); return true;
    case PromptPenColor:
        GetSettings().prompt_pen_color = prompt_pen_color_.IsChecked();
        ShowToolData(tool_);
        return true;
    }

    const auto is_chosen = [&](const CVX_ControlDropList& list) {
        return notice == Notice::Chosen && list.HasWindow() && list.GetId() == id && list.GetCurSel() >= 0;
    };
    const auto find_chosen = [&](const auto& rows) {
        return std::ranges::find_if(rows, is_chosen, &ListRow::list) - rows.begin();
    };
    if (is_chosen(holders_.list)) {
        OnToolSelected();
    } else if (is_chosen(line_types_.list)) {
        SwitchToolKind(line_types_.list.GetCurSel() ? HolderKind::Pen : HolderKind::Blade);
    } else if (is_chosen(materials_.list)) {
        OnMaterialSelected();
    } else if (is_chosen(blades_.list)) {
        OnHolderSelected();
    } else if (is_chosen(line_usage_)) {
        OnLineUsageChanged();
    } else if (const size_t row = find_chosen(lists_); row < lists_.size()) {
        OnListChanged(row);
    } else if (const size_t length = find_chosen(lengths_); length < lengths_.size()) {
        OnLengthListChanged(length);
    } else {
        return false;
    }
    ShowToolData(tool_);
    return true;
}

bool Controls::OnSliderScroll(const CVX_Control& slider)
{
    for (size_t row = 0; tool_ && row < sliders_.size(); ++row) {
        if (&slider == &sliders_[row].slider) {
            OnSliderChanged(row);
            return true;
        }
    }
    return false;
}

bool Controls::OnStepperClick(ItemId id, int direction)
{
    for (size_t row = 0; row < sliders_.size(); ++row) {
        if (id == slider_rows[row].stepper) {
            sliders_[row].slider.MoveBy(direction < 1 ? -1 : 1);
            return OnSliderScroll(sliders_[row].slider);
        }
    }
    return false;
}

bool Controls::OnMeasureChanged(const CVX_Control& box)
{
    for (size_t row = 0; tool_ && row < lengths_.size(); ++row) {
        if (&box == &lengths_[row].box) {
            OnLengthBoxChanged(row);
            return true;
        }
    }
    return false;
}

// ---- Editing ----

void Controls::SwitchToolKind(HolderKind kind)
{
    if (kind == tool_->holder_kind)
        return;
    if (trial)
        return tool_->SetHolderKind(kind);
    GetSettings().SetActiveTool(holder_, kind);
    tool_ = GetSettings().GetActiveTool(holder_);
}

// With the tool's values and its blade, which stay as they are.
void Controls::TakeCustomPreset()
{
    Material& custom = IsPen() ? GetMaterials().custom_draw : GetMaterials().custom_cut;
    tool_->StoreToMaterialPreset(&custom, false);
    custom.SetHolder(tool_->GetBladePreset());
    tool_->RememberMaterialPreset(&custom);
}

// A preset that says nothing about a value stays the tool's.
void Controls::FollowEdit(Material::Field field, bool preset_has_the_value)
{
    const Material* preset = tool_->GetMaterialPreset();
    if (preset && (preset->custom || (preset->fields & field && !preset_has_the_value)))
        TakeCustomPreset();
}

// The blade preset that has the tool's offset and overcut, else the custom one.
void Controls::TakeMatchingBlade()
{
    CVX_VornBladePresetManager& blades = GetBlades();
    Blade& custom = IsPen() ? blades.custom_draw : blades.custom_cut;
    Blade probe = tool_->GetBladePreset() ? *tool_->GetBladePreset() : custom;
    tool_->StoreToBladePreset(&probe);
    Blade* match = blades.FindMatching(&probe);
    if (!match)
        tool_->StoreToBladePreset(&custom);
    tool_->RememberBladePreset(match ? match : &custom);

    const Material* preset = tool_->GetMaterialPreset();
    FollowEdit(Material::Blade, preset && preset->blade == tool_->GetBladePreset()->name);
}

void Controls::OnToolSelected()
{
    const int32_t holder = holders_.list.GetCurSel();
    if (holder < 0 || holder >= GetSettings().GetToolCount())
        return;
    if (!trial)
        GetSettings().SetCurrentTool(holder);
    tool_ = GetToolOf(holder);
}

void Controls::OnMaterialSelected()
{
    Material* preset = GetChosenMaterial();
    if (!preset)
        return;
    SwitchToolKind(KindOf(preset->type));
    if (preset == tool_->GetMaterialPreset())
        return;
    tool_->SetMaterialPreset(preset);
}

void Controls::OnHolderSelected()
{
    Blade* blade = GetBlades().GetAt(blades_.list.GetCurSel());
    if (!blade)
        return;
    SwitchToolKind(KindOf(blade->type));
    if (Has(Capability::MaterialControls))
        ShowMaterialPreset(); // the other kind's record may have none yet, and that brings a blade of its own
    if (blade == tool_->GetBladePreset())
        return;
    tool_->SetBladePreset(blade);
    const Material* preset = tool_->GetMaterialPreset();
    FollowEdit(Material::Blade, preset && preset->blade == blade->name);
    FollowEdit(Material::Offset, preset && preset->offset == tool_->offset);
}

void Controls::OnLineUsageChanged()
{
    const int entry = line_usage_.GetCurSel();
    tool_->force_cut_draw = entry == line_usage_.GetCount() - 1;
    if (!IsPen())
        tool_->prompt = entry == 0;
}

void Controls::OnSliderChanged(size_t row)
{
    const Value& value = slider_rows[row].value;
    const int32_t level = sliders_[row].slider.GetPos();
    if (std::exchange(tool_->*value.tool, level) == level)
        return;
    (IsPen() ? GetMaterials().custom_draw : GetMaterials().custom_cut).fields |= value.field;
    TakeCustomPreset();
    ShowToolData(tool_);
}

void Controls::OnListChanged(size_t row)
{
    const Value& value = list_rows[row].value;
    const int32_t chosen = lists_[row].list.GetCurSel() + list_rows[row].first;
    if (std::exchange(tool_->*value.tool, chosen) == chosen)
        return;
    const Material* preset = tool_->GetMaterialPreset();
    FollowEdit(value.field, preset && preset->*value.preset == chosen);
}

void Controls::OnLengthListChanged(size_t row)
{
    const Value& value = length_rows[row].index;
    const int32_t chosen = lengths_[row].list.GetCurSel();
    if (std::exchange(tool_->*value.tool, chosen) == chosen)
        return;
    TakeMatchingBlade();
    const Material* preset = tool_->GetMaterialPreset();
    FollowEdit(value.field, preset && preset->*value.preset == chosen);
}

void Controls::OnLengthBoxChanged(size_t row)
{
    constexpr double longest_mm = 1000, shown_precision = 0.00501;
    const auto& length = length_rows[row];
    CVX_ControlEditBoxMeasure& box = lengths_[row].box;
    if (!box.HasVisibleStyle() || read_only)
        return;
    const double before = (GetSettings().*length.get_mm)(*tool_);
    const double typed = box.GetValue().value_or(before);
    const double steps = std::round(GetSettings().UnitsToStepsX(typed, LengthUnit::Millimeter));
    if (typed < 0 || typed > longest_mm || std::abs(typed - before) < shown_precision ||
        steps == tool_->*length.steps) {
        box.SetValue(before, 0, 2);
        return;
    }
    tool_->*length.steps = steps;
    TakeMatchingBlade();
    const Material* preset = tool_->GetMaterialPreset();
    FollowEdit(length.field, preset && preset->*length.preset_steps == steps);
    ShowToolData(tool_);
}

// The tool's values, as far as there are controls for them
Material Controls::DescribeMaterial() const
{
    Material preset;
    preset.name = materials_.list.GetCurSelText();
    preset.type = IsPen() ? PresetType::Draw : PresetType::Cut;
    const auto carry = [&](const Value& value) {
        if (!value.IsOffered(cutter_))
            return;
        preset.fields |= value.field;
        preset.*value.preset = tool_->*value.tool;
    };
    for (const auto& row : slider_rows)
        carry(row.value);
    for (const auto& row : list_rows)
        carry(row.value);
    for (const auto& row : length_rows) {
        if (Has(row.box_capability)) {
            preset.fields |= row.field;
            preset.*row.preset_steps = static_cast<int32_t>(std::clamp(tool_->*row.steps + 0.5, 0.0, 1e9));
        } else {
            carry(row.index);
        }
    }
    if (Has(Capability::BladePresetList) && tool_->GetBladePreset() != &GetBlades().custom_cut)
        preset.SetHolder(tool_->GetBladePreset());
    return preset;
}

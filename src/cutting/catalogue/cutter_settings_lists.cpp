// What a model offers to choose from.

#include "cutting/catalogue/cutter_settings.h"
#include "cutting/catalogue/model_class.h"
#include "foundation/language.h"
#include "platform/system/format.h"

#include <algorithm>

namespace {

// In the order of FillCommandLanguageList
constexpr CommandLanguage languages[] = {CommandLanguage::Gpgl, CommandLanguage::Hpgl};
constexpr int hpgl_row = 1;

constexpr struct {
    int32_t steps_per_inch;
    const wchar_t* text;
} step_sizes[] = {
    {254, L"254 (0.10 mm)"}, {508, L"508 (0.05 mm)"}, {1016, L"1016 (0.025 mm)"}, {2032, L"2032 (0.010 mm)"}};

void Fill(TextList& list, std::span<const ChoiceRow> choices)
{
    list.clear();
    for (const ChoiceRow& choice : choices)
        list.push_back(TranslateName(choice.text));
}

std::wstring DescribeBlade(const CVX_VornCutterSettings& settings, const CVX_VornBladePreset& blade)
{
    using Blade = CVX_VornBladePreset;
    const std::wstring name = TranslateName(blade.name);
    const auto in_mm = [&](int32_t steps) { return settings.StepsToUnitsX(steps, LengthUnit::Millimeter); };
    if (blade.fields & Blade::Offset) {
        return blade.fields & Blade::Overcut
                   ? Format(L"%s (%.2f mm, %.2f mm)", name, in_mm(blade.offset), in_mm(blade.overcut))
                   : Format(L"%s (%.2f mm)", name, in_mm(blade.offset));
    }
    if (!(blade.fields & Blade::OffsetIndex))
        return name;
    const double offset = settings.GetOffsetIndexMm(blade.offset_index);
    return blade.fields & Blade::OvercutIndex
               ? Format(L"%s (%.2f mm, %.2f mm)", name, offset, settings.GetOvercutIndexMm(blade.overcut_index))
               : Format(L"%s (%.2f mm)", name, offset);
}

} // namespace

// Presets

void CVX_VornCutterSettings::FillBladePresetList(TextList& list)
{
    list.clear();
    CVX_VornBladePresetManager& presets = GetBladePresetManager();
    const auto describe = [&](const CVX_VornBladePreset& blade) {
        return model.more.blade_values ? DescribeBlade(*this, blade) : TranslateName(blade.name);
    };
    for (int index = 0; const CVX_VornBladePreset* blade = presets.GetBuiltInAt(index); ++index)
        list.push_back(describe(*blade));
    if (!model.more.user_blades)
        return;
    list.push_back(TranslateName(presets.custom_cut.name));
    for (int index = 0; const CVX_VornBladePreset* blade = presets.GetUserAt(index); ++index)
        list.push_back(describe(*blade));
}

// Values of a tool

void CVX_VornCutterSettings::FillHolderList(TextList& list) const
{
    list.clear();
    for (const wchar_t* holder : model.more.holders) {
        if (holder)
            list.push_back(TranslateName(holder));
    }
}

void CVX_VornCutterSettings::FillNumberList(TextList& list, int32_t count)
{
    list.clear();
    for (int32_t number = 1; number <= count; ++number)
        list.push_back(Format(L"%d", number));
}

void CVX_VornCutterSettings::FillHolderNumberList(TextList& list) const
{
    FillNumberList(list, model.more.depth_count);
}

void CVX_VornCutterSettings::FillOffsetList(TextList& list) const
{
    Fill(list, model.more.offsets);
}

void CVX_VornCutterSettings::FillOvercutList(TextList& list) const
{
    Fill(list, model.more.overcuts);
}

void CVX_VornCutterSettings::FillQualityList(TextList& list) const
{
    Fill(list, model.more.qualities);
}

void CVX_VornCutterSettings::FillDepthList(TextList& list) const
{
    list.clear();
}

void CVX_VornCutterSettings::FillHeadSpeedList(TextList& list) const
{
    list.clear();
}

// Command language and step size

void CVX_VornCutterSettings::FillCommandLanguageList(TextList& list) const
{
    list.clear();
    if (feature_flags.Has(Feature::LanguageList))
        list = {L"GPGL", L"HPGL"};
}

int CVX_VornCutterSettings::GetCommandLanguageRow() const
{
    return command_language == CommandLanguage::Hpgl ? hpgl_row : 0;
}

void CVX_VornCutterSettings::ApplyCommandLanguage(int row)
{
    if (feature_flags.Has(Feature::LanguageList) && row >= 0 && row < static_cast<int>(std::size(languages)))
        command_language = languages[row];
}

void CVX_VornCutterSettings::FillStepSizeList(TextList& list) const
{
    list.clear();
    for (const auto& size : step_sizes) {
        if (feature_flags.Has(Feature::StepSizeList))
            list.push_back(size.text);
    }
}

static int FindStepSizeRow(int32_t steps)
{
    const auto* found = std::ranges::find(step_sizes, steps, [](const auto& size) { return size.steps_per_inch; });
    return found == std::end(step_sizes) ? 0 : static_cast<int>(found - step_sizes);
}

int CVX_VornCutterSettings::GetStepSizeRow() const
{
    return FindStepSizeRow(steps_per_inch);
}

// HPGL has the same steps on every machine.
int CVX_VornCutterSettings::GetUsualStepSizeRow(int language_row) const
{
    constexpr int32_t hpgl_steps = 1016;
    return FindStepSizeRow(language_row == hpgl_row ? hpgl_steps : model.reset->steps_per_inch.general);
}

void CVX_VornCutterSettings::ApplyStepSize(int row)
{
    if (feature_flags.Has(Feature::StepSizeList) && row >= 0 && row < static_cast<int>(std::size(step_sizes)))
        SetStepsPerInch(step_sizes[row].steps_per_inch);
}

std::vector<int32_t> CVX_VornCutterSettings::GetCutLineTypes() const
{
    std::vector<int32_t> types = {0, 1, 3, 4, 5}; // Cut, Draw, PrintCutCut, PrintCutPrint, ColorLayerKeyCut
    if (model.more.cut_line_type >= 0)
        types.push_back(model.more.cut_line_type);
    return types;
}

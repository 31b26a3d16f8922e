#include "ui/cut/dialogs/cutter_settings_dialog.h"

#include "document/project/project.h"
#include "foundation/app_folders.h"
#include "foundation/language.h"
#include "resources/dialogs/cut_panes.h"
#include "resources/strings/cutting.h"
#include "ui/cut/controls/choice_lists.h"
#include "ui/cut/controls/mark_controls.h"
#include "ui/cut/cut_hooks.h"
#include "ui/toolkit/closing_rows.h"
#include "ui/toolkit/controls/slider.h"
#include "ui/toolkit/controls/static_text.h"
#include "ui/toolkit/dialog.h"
#include "ui/toolkit/message_box.h"
#include "ui/workspace/lengths.h"

#include <algorithm>
#include <cmath>

namespace {

using Settings = CVX_VornCutterSettings;

// Those of the machines that have settings of their own are named in the second template.
using enum dialog::cutter_settings::Item;
using enum dialog::settings_of_eclips::Item;

// The items of each feature, with their labels
const struct {
    Flags<Feature> features;
    std::vector<ItemId> items;
} feature_items[] = {
    {Feature::Resolution, {UnitsLabel, Units, ResolutionXLabel, ResolutionX, ResolutionYLabel, ResolutionY}},
    {Feature::BaudRate, {BaudLabel, Baud}},
    {Feature::LanguageList, {LanguageLabel, Language}},
    {Feature::StepSizeList, {StepSizeLabel, StepSize}},
    {Feature::CurveResolution, {CurvesLabel, Curves}},
    {Feature::CommSpeed, {CommSpeedLabel, CommSpeed}},
    {Feature::SecondTool | Feature::OriginOffset, {OffsetXLabel, OffsetX}},
    {Feature::SecondTool, {ToolOffsetYLabel, ToolOffsetY, SurfaceHeightLabel, SurfaceHeight}},
    {Feature::OriginOffset, {OriginOffsetYLabel, OriginOffsetY}},
    {Feature::JogSteps, {JogFrame, JogNormalLabel, JogNormal, JogFastLabel, JogFast}},
    {Feature::ScoringPressure, {ScoringPressureLabel, ScoringPressure, ScoringPressureText}},
    {Feature::PreviewSpeed, {PreviewSpeedLabel, PreviewSpeed, PreviewSpeedText}},
    {Feature::MoveSpeed, {UseMoveSpeed, MoveSpeed, MoveSpeedText}},
    {Feature::SimpleSpeed, {SimpleSpeed}},
    {Feature::UpdateFirmware, {UpdateFirmware}},
};

constexpr struct {
    Feature feature;
    ItemId slider, text;
    int32_t Settings::*level;
} slider_rows[] = {
    {Feature::ScoringPressure, ScoringPressure, ScoringPressureText, &Settings::scoring_pressure},
    {Feature::PreviewSpeed, PreviewSpeed, PreviewSpeedText, &Settings::preview_speed},
    {Feature::MoveSpeed, MoveSpeed, MoveSpeedText, &Settings::move_speed},
};
constexpr size_t pressure_row = 0, move_speed_row = 2;

constexpr int32_t baud_rates[] = {4800, 9600, 14400, 19200, 28800, 38400, 57600, 115200};
constexpr int usual_baud_row = 1;

int32_t ToInteger(double value)
{
    return static_cast<int32_t>(std::clamp(value, -1e9, 1e9));
}

class CVX_VornCutterSettingsDialog final : public CVX_Dialog {
public:
    explicit CVX_VornCutterSettingsDialog(const CutContext& cut)
        : cut_(cut), settings_(cut.GetSettings()), marks_(*this, settings_, cut.project.mat_units)
    {
    }

private:
    bool Has(Feature feature) const { return settings_.feature_flags.Has(feature); }

    double StepsPerUnit(LengthUnit unit) const
    {
        return unit == LengthUnit::Steps ? 1 : settings_.steps_per_inch / (unit == LengthUnit::Millimeter ? 25.4 : 1);
    }
    double StepsPerProjectUnit() const { return settings_.steps_per_inch / UnitFactor(cut_.project.mat_units); }
    double ReadSteps(const CVX_ControlEditBox& box, LengthUnit unit) const
    {
        return box.GetDoubleValue() * StepsPerUnit(unit);
    }

    // ---- Showing ----

    void BindControls() override
    {
        const auto attach_list = [&](CVX_ControlDropList& list, ItemId id, const TextList& texts) {
            list.Attach(id, *this);
            FillList(list, texts);
        };
        TextList rates, languages, step_sizes;
        for (const int32_t rate : baud_rates)
            rates.push_back(Format(L"%d", rate));
        settings_.FillCommandLanguageList(languages);
        settings_.FillStepSizeList(step_sizes);
        attach_list(units_, Units, {TranslateName(L"inch"), L"mm", L"HP-GL"});
        attach_list(baud_, Baud, rates);
        attach_list(language_, Language, languages);
        attach_list(step_size_, StepSize, step_sizes);
        attach_list(curve_resolution_, Curves, LoadTexts({text::Low, text::Normal, text::High}));
        attach_list(comm_speed_, CommSpeed, LoadTexts({text::Slow, text::Normal, text::Fast}));

        const auto attach_box = [&](CVX_ControlEditBox& box, ItemId id, InputFilter filter) {
            if (box.Attach(id, *this))
                box.SetInputFilter(filter);
        };
        attach_box(resolution_x_, ResolutionX, InputFilter::Decimal);
        attach_box(resolution_y_, ResolutionY, InputFilter::Decimal);
        attach_box(offset_x_, OffsetX, InputFilter::SignedDecimal);
        attach_box(offset_y_, Has(Feature::OriginOffset) ? ItemId(OriginOffsetY) : ToolOffsetY,
                   InputFilter::SignedDecimal);
        attach_box(surface_height_, SurfaceHeight, InputFilter::Integer);
        attach_box(jog_normal_, JogNormal, InputFilter::Decimal);
        attach_box(jog_fast_, JogFast, InputFilter::Decimal);
        for (CVX_ControlEditBoxMeasure* box : {&offset_x_, &offset_y_, &jog_normal_, &jog_fast_})
            box->SetUnit(Has(Feature::OriginOffset) ? MeasureUnit::Millimeter : MeasureUnitOf(cut_.project.mat_units));

        simple_speed_.Attach(SimpleSpeed, *this);
        use_move_speed_.Attach(UseMoveSpeed, *this);
        for (size_t row = 0; row < sliders_.size(); ++row) {
            const CVX_VornCutter& cutter = cut_.GetCutter();
            const LevelRange range = row == pressure_row ? cutter.GetPressureRange() : cutter.GetSpeedRange();
            sliders_[row].Attach(slider_rows[row].slider, *this);
            sliders_[row].SetRange(range.minimum, range.maximum);
            slider_texts_[row].Attach(slider_rows[row].text, *this);
        }
        marks_.BindControls();
    }

    void InitControls() override
    {
        for (const auto& [features, items] : feature_items) {
            for (const ItemId id : items)
                Item(id).Show(settings_.feature_flags.Has(features));
        }
        ClosingRows rows;
        rows.Take(*this);
        SetHeight(GetScreenRect().Height() - rows.Close());
        CenterInWindow(GetParent());
    }

    void DataToControls() override
    {
        step_size_.SetCurSel(settings_.GetStepSizeRow());
        ShowResolution(settings_.steps_per_inch_x, settings_.steps_per_inch_y);
        const double steps_per_unit = StepsPerProjectUnit();
        offset_x_.SetValue(settings_.second_tool_offset_x / steps_per_unit, 0, 4);
        offset_y_.SetValue(settings_.second_tool_offset_y / steps_per_unit, 0, 4);
        if (Has(Feature::OriginOffset))
            ShowOriginOffset();
        surface_height_.SetInt(settings_.tool_surface_height);
        jog_normal_.SetValue(settings_.jog_steps[JogStep::Normal] / steps_per_unit, 0, 4);
        jog_fast_.SetValue(settings_.jog_steps[JogStep::Fast] / steps_per_unit, 0, 4);

        const auto* rate = std::ranges::find(baud_rates, settings_.port_settings.baud);
        baud_.SetCurSel(rate == std::end(baud_rates) ? usual_baud_row : static_cast<int>(rate - baud_rates));
        language_.SetCurSel(settings_.GetCommandLanguageRow());
        curve_resolution_.SetCurSel(static_cast<int>(settings_.curve_resolution));
        comm_speed_.SetCurSel(static_cast<int>(settings_.comm_speed));
        simple_speed_.SetChecked(settings_.simple_speed);
        use_move_speed_.SetChecked(settings_.use_move_speed);
        for (size_t row = 0; row < sliders_.size(); ++row)
            sliders_[row].SetPos(settings_.*slider_rows[row].level);
        ShowSliders();
        marks_.DataToControls();
    }

    void ShowResolution(double steps_x, double steps_y)
    {
        units_.SetCurSel(static_cast<int>(unit_));
        const wchar_t* format = unit_ == LengthUnit::Steps ? L"%.0f" : L"%.3f";
        resolution_x_.SetTextFormat(format, steps_x / StepsPerUnit(unit_));
        resolution_y_.SetTextFormat(format, steps_y / StepsPerUnit(unit_));
    }

    void ShowOriginOffset()
    {
        double x = 0, y = 0;
        settings_.GetOriginOffset(x, y, LengthUnit::Millimeter);
        offset_x_.SetValue(x, 0, 2);
        offset_y_.SetValue(y, 0, 2);
    }

    void ShowSliders()
    {
        const CVX_VornCutter& cutter = cut_.GetCutter();
        for (size_t row = 0; row < sliders_.size(); ++row) {
            const int level = sliders_[row].GetPos();
            slider_texts_[row].SetText(row == pressure_row ? cutter.FormatPressure(level) : cutter.FormatSpeed(level));
        }
        sliders_[move_speed_row].Enable(use_move_speed_.IsChecked());
    }

    // ---- Storing ----

    bool ControlsToData() override
    {
        if (step_size_.GetCurSel() != settings_.GetStepSizeRow())
            ChangeStepSize();
        if ((Has(Feature::Resolution) && !StoreResolution()) || !marks_.ControlsToData() ||
            (Has(Feature::OriginOffset) && !StoreOriginOffset()))
            return false;
        StoreLengths();
        if (Has(Feature::BaudRate) && baud_.GetCurSel() >= 0)
            settings_.port_settings.baud = baud_rates[baud_.GetCurSel()];
        settings_.ApplyCommandLanguage(language_.GetCurSel());
        if (Has(Feature::CurveResolution) && curve_resolution_.GetCurSel() >= 0)
            settings_.curve_resolution = static_cast<CurveResolution>(curve_resolution_.GetCurSel());
        if (Has(Feature::CommSpeed) && comm_speed_.GetCurSel() >= 0)
            settings_.comm_speed = static_cast<enum CommSpeed>(comm_speed_.GetCurSel());
        for (size_t row = 0; row < sliders_.size(); ++row) {
            if (Has(slider_rows[row].feature))
                settings_.*slider_rows[row].level = sliders_[row].GetPos();
        }
        if (Has(Feature::MoveSpeed))
            settings_.use_move_speed = use_move_speed_.IsChecked();
        if (Has(Feature::SimpleSpeed))
            settings_.simple_speed = simple_speed_.IsChecked();
        if (!cut_.GetCutter().SavePrefs(GetAppFolderSet().prefs))
            ShowErrorMessageById(*this, text::Error, text::TheCuttersSettingsCouldNotBe);
        return true;
    }

    // Resolutions that are shown in steps follow, or the design would be cut at another size.
    void ChangeStepSize()
    {
        const double before = settings_.steps_per_inch;
        const double x = ReadSteps(resolution_x_, unit_), y = ReadSteps(resolution_y_, unit_);
        settings_.ApplyStepSize(step_size_.GetCurSel());
        if (unit_ == LengthUnit::Steps)
            ShowResolution(x * settings_.steps_per_inch / before, y * settings_.steps_per_inch / before);
    }

    bool StoreResolution()
    {
        const double x = std::round(ReadSteps(resolution_x_, unit_)), y = std::round(ReadSteps(resolution_y_, unit_));
        const auto accepts = [&](double steps, CVX_Control& box, TextId text) {
            if (steps >= 10 && steps <= 3000)
                return true;
            ShowErrorMessageById(*this, text::InvalidInput, text);
            box.Focus();
            return false;
        };
        if (!accepts(x, resolution_x_, text::TheXValueIsNotValid) ||
            !accepts(y, resolution_y_, text::TheYValueIsNotValid))
            return false;
        settings_.steps_per_inch_x = ToInteger(x);
        settings_.steps_per_inch_y = ToInteger(y);
        return true;
    }

    bool StoreOriginOffset()
    {
        constexpr int farthest = 40; // millimeters
        const double x = offset_x_.GetValue().value_or(0), y = offset_y_.GetValue().value_or(0);
        if (std::abs(x) > farthest || std::abs(y) > farthest) {
            ShowErrorMessageById(*this, text::Error,
                                 std::abs(x) > farthest ? text::TheBladeOriginXOffsetMust
                                                        : text::TheBladeOriginYOffsetMust,
                                 -farthest, farthest);
            ShowOriginOffset();
            return false;
        }
        settings_.SetOriginOffset(x, y, LengthUnit::Millimeter);
        return true;
    }

    void StoreLengths()
    {
        const auto steps = [&](const CVX_ControlEditBoxMeasure& box) {
            return box.GetValue().value_or(0) * StepsPerProjectUnit();
        };
        if (Has(Feature::SecondTool)) {
            settings_.second_tool_offset_x = ToInteger(std::round(steps(offset_x_)));
            settings_.second_tool_offset_y = ToInteger(std::round(steps(offset_y_)));
            settings_.tool_surface_height = std::clamp(surface_height_.GetIntValue(), 1, Settings::lowest_surface);
        }
        if (Has(Feature::JogSteps)) {
            // What the four decimals have dropped, or each saving would take a step away
            const double shown_precision = 0.00005 * StepsPerProjectUnit();
            settings_.jog_steps[JogStep::Normal] = ToInteger(std::max(steps(jog_normal_), 0.0) + shown_precision);
            settings_.jog_steps[JogStep::Fast] = ToInteger(std::max(steps(jog_fast_), 0.0) + shown_precision);
        }
    }

    // ---- What the user does ----

    bool OnCommand(ItemId id, Notice notice) override
    {
        if (id == Units && notice == Notice::Chosen) {
            const double x = ReadSteps(resolution_x_, unit_), y = ReadSteps(resolution_y_, unit_);
            unit_ = static_cast<LengthUnit>(std::max(units_.GetCurSel(), 0));
            ShowResolution(x, y);
        } else if (id == Language && notice == Notice::Chosen) {
            const int row = language_.GetCurSel();
            step_size_.SetCurSel(row == settings_.GetCommandLanguageRow() ? settings_.GetStepSizeRow()
                                                                          : settings_.GetUsualStepSizeRow(row));
        } else if (id == SetDefaults) {
            settings_.ResetToDefaults(Settings::ResetByUser);
            if (CVX_VornRegMarks* marks = settings_.GetRegMarks())
                marks->ResetDefaults();
            unit_ = LengthUnit::Inch;
            DataToControls();
            if (Has(Feature::StepSizeList)) // the language stays
                step_size_.SetCurSel(settings_.GetUsualStepSizeRow(language_.GetCurSel()));
        } else if (id == IDCANCEL) {
            static_cast<CutterValues&>(settings_) = before_;
            return CVX_Dialog::OnCommand(id, notice);
        } else if (id == UseMoveSpeed) {
            ShowSliders();
        } else if (id == UpdateFirmware) {
            RunFirmwareUpdate(cut_, *this);
        } else if (!marks_.OnCommand(id, notice)) {
            return CVX_Dialog::OnCommand(id, notice);
        }
        return true;
    }

    bool OnSlide(SliderMove, CVX_Control&) override
    {
        ShowSliders();
        return true;
    }

    bool OnValueChanged(int, CVX_Control& control) override { return marks_.OnValueChanged(control); }
    bool OnClose() override { return OnCommand(IDCANCEL, Notice::Clicked); }

    const CutContext cut_;
    Settings& settings_;
    const CutterValues before_ = settings_; // the defaults and the marks' values are set at once
    LengthUnit unit_ = LengthUnit::Inch;    // of the resolution
    MarkControls marks_;
    CVX_ControlDropList units_, baud_, language_, step_size_, curve_resolution_, comm_speed_;
    CVX_ControlEditBox resolution_x_, resolution_y_, surface_height_;
    CVX_ControlEditBoxMeasure offset_x_, offset_y_; // of the origin, or else of the second tool
    CVX_ControlEditBoxMeasure jog_normal_, jog_fast_;
    CVX_ControlCheckBox simple_speed_, use_move_speed_;
    std::array<CVX_ControlSlider, std::size(slider_rows)> sliders_;
    std::array<CVX_ControlStaticText, std::size(slider_rows)> slider_texts_;
};

} // namespace

std::unique_ptr<CVX_Dialog> CreateCutterSettingsDialog(const CutContext& cut)
{
    return std::make_unique<CVX_VornCutterSettingsDialog>(cut);
}

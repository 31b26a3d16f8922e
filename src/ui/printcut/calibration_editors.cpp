// The dialogs in which the offsets of a calibration are set by hand.
#include "cutting/catalogue/cutter_brand.h"
#include "cutting/catalogue/model_settings.h"
#include "devices/hpgl/foison.h"
#include "foundation/language.h"
#include "resources/icons.h"
#include "resources/strings/cutting.h"
#include "ui/cut/cut_errors.h"
#include "ui/design_dialogs/hint_pane.h"
#include "ui/printcut/machine_dialogs.h"
#include "ui/toolkit/controls/button.h"
#include "ui/toolkit/controls/drop_list.h"
#include "ui/toolkit/controls/edit_box.h"
#include "ui/toolkit/controls/static_text.h"
#include "ui/toolkit/message_box.h"

#include <algorithm>
#include <cstdlib>

namespace {

class CalibrationEditor : public CVX_Dialog {
protected:
    using enum dialog::calibrate_laser_values::Item;

    explicit CalibrationEditor(const CutContext& cut) : cut_(cut), settings_(cut.GetSettings()) {}

    virtual void ShowDefaults() = 0;

    virtual void LoadHint()
    {
        const Brand brand = cut_.GetCutter().brand.id;
        hints_.ShowPage(L"hpgl/CalibrateEdit", brand == Brand::BossKut    ? L"intro_gazelle"
                                               : brand == Brand::KnkForce ? L"intro_knkforce"
                                               : brand == Brand::KnkOrbit ? L"intro_knkorbit"
                                                                          : L"intro");
    }

    virtual void StoreValues(Steps offset)
    {
        settings_.laser_offset_x = offset.x;
        settings_.laser_offset_y = offset.y;
    }

    bool OnCommand(ItemId id, Notice notice) override
    {
        if (id == SetDefaults)
            ShowDefaults();
        return id == SetDefaults || CVX_Dialog::OnCommand(id, notice);
    }

    const CutContext cut_;
    CVX_VornCutterSettings& settings_;
    HintPane hints_;

private:
    void OnInitDialog() override
    {
        hints_.Attach(Hints, *this);
        LoadHint();
        CVX_Dialog::OnInitDialog();
    }

    bool OnClose() override { return OnCommand(IDCANCEL, Notice::Clicked); }
};

class CVX_VornHpglCalibrateEditDialog : public CalibrationEditor {
public:
    explicit CVX_VornHpglCalibrateEditDialog(const CutContext& cut) : CalibrationEditor(cut) {}

protected:
    virtual const wchar_t* GetNameOfSteps() const { return L"HP-GL"; }
    virtual Steps GetValues() const { return {settings_.laser_offset_x, settings_.laser_offset_y}; }

private:
    void BindControls() override
    {
        units_.Attach(Units, *this);
        x_.Attach(X, *this);
        y_.Attach(Y, *this);
        x_.SetInputFilter(InputFilter::SignedDecimal);
        y_.SetInputFilter(InputFilter::SignedDecimal);
    }

    void InitControls() override
    {
        for (const wchar_t* name : {L"inch", L"mm", GetNameOfSteps()})
            units_.AddString(TranslateName(name));
        units_.SetCurSel(static_cast<int>(unit_));
    }

    void DataToControls() override { ShowValues(GetValues().x, GetValues().y); }
    void ShowDefaults() override { ShowValues(settings_.default_laser_offset_x, settings_.default_laser_offset_y); }

    // What is missing stays as it was typed.
    void ShowValues(std::optional<int32_t> x, std::optional<int32_t> y)
    {
        const wchar_t* format = unit_ == LengthUnit::Steps ? L"%.0f" : L"%.3f";
        if (x)
            x_.SetTextFormat(format, settings_.StepsToUnitsX(*x, unit_));
        if (y)
            y_.SetTextFormat(format, settings_.StepsToUnitsY(*y, unit_));
    }

    std::optional<int32_t> ReadX() const
    {
        const std::optional<double> value = x_.GetDouble();
        return value ? std::optional(RoundHalfAway(settings_.UnitsToStepsX(*value, unit_))) : std::nullopt;
    }

    std::optional<int32_t> ReadY() const
    {
        const std::optional<double> value = y_.GetDouble();
        return value ? std::optional(RoundHalfAway(settings_.UnitsToStepsY(*value, unit_))) : std::nullopt;
    }

    bool OnCommand(ItemId id, Notice notice) override
    {
        if (id != Units || notice != Notice::Chosen)
            return CalibrationEditor::OnCommand(id, notice);
        const std::optional<int32_t> x = ReadX(), y = ReadY();
        unit_ = LengthUnit(std::max(units_.GetCurSel(), 0));
        ShowValues(x, y);
        return true;
    }

    bool ControlsToData() override
    {
        constexpr int32_t farthest = 4000; // steps
        const auto is_valid = [](std::optional<int32_t> steps) { return steps && std::abs(*steps) <= farthest; };
        const std::optional<int32_t> x = ReadX(), y = ReadY();
        if (!is_valid(x) || !is_valid(y)) {
            ShowErrorMessageById(*this, text::InvalidInput,
                                 is_valid(x) ? text::TheYValueIsNotValid : text::TheXValueIsNotValid);
            return false;
        }
        StoreValues({*x, *y});
        return true;
    }

    LengthUnit unit_ = LengthUnit::Inch;
    CVX_ControlDropList units_;
    CVX_ControlEditBox x_, y_;
};

// ---- Machines that read the marks: the offset is that of their sensor ----

class CVX_VornFoisonAutoMarkCalibrateEditDialog : public CVX_VornHpglCalibrateEditDialog {
public:
    using CVX_VornHpglCalibrateEditDialog::CVX_VornHpglCalibrateEditDialog;

private:
    void LoadHint() override { hints_.ShowPage(L"hpgl/AutoMarkCalibrateEdit", L"intro"); }
};

class CVX_VornHobbyCutAutoMarkCalibrateEditDialog : public CVX_VornFoisonAutoMarkCalibrateEditDialog {
public:
    using CVX_VornFoisonAutoMarkCalibrateEditDialog::CVX_VornFoisonAutoMarkCalibrateEditDialog;

private:
    void StoreValues(Steps offset) override
    {
        CalibrationEditor::StoreValues(offset);
        cut_.device.OpenForControl(&cut_.project);
        cut_.device.Close();
    }
};

class CVX_VornSilhouetteCalibrateEditDialog : public CVX_VornHpglCalibrateEditDialog {
public:
    using CVX_VornHpglCalibrateEditDialog::CVX_VornHpglCalibrateEditDialog;

private:
    void LoadHint() override { hints_.ShowPage(L"silhouette/CalibrateEdit", L"intro"); }
    const wchar_t* GetNameOfSteps() const override { return L"GP-GL"; }
    Steps GetValues() const override { return {settings_.origin_offset_x, settings_.origin_offset_y}; }

    void StoreValues(Steps offset) override
    {
        settings_.origin_offset_x = offset.x;
        settings_.origin_offset_y = offset.y;
    }
};

// ---- The Zing Orbit keeps the values itself. They are read from it, nudged, and written back ----

class CVX_VornKnkOrbitCalibrateEditDialog : public CalibrationEditor {
public:
    explicit CVX_VornKnkOrbitCalibrateEditDialog(const CutContext& cut)
        : CalibrationEditor(cut), machine_(dynamic_cast<CVX_VornDeviceKnkOrbit&>(cut.device)),
          kept_(dynamic_cast<CVX_VornCutterSettings_KnkOrbit&>(settings_).calibration)
    {
    }

private:
    using enum dialog::calibrate::Item;

    static constexpr double step_mm = 0.025;
    static constexpr struct {
        ItemId button;
        IconId icon;
        ItemId difference_text;
        Steps way;
    } arrows[] = {{Up, icon::NudgeUp, UpText, {0, -1}},
                  {Left, icon::NudgeLeft, LeftText, {-1, 0}},
                  {Right, icon::NudgeRight, RightText, {1, 0}},
                  {Down, icon::NudgeDown, DownText, {0, 1}}};

    void InitControls() override
    {
        for (size_t i = 0; i < buttons_.size(); ++i) {
            buttons_[i].Attach(arrows[i].button, *this);
            buttons_[i].SetIconById(arrows[i].icon);
        }
        values_text_.Attach(Values, *this);
        values_text_.SetTextById(text::NA);
        Item(IDOK).Focus();
        MakeReady();
        ShowDifferences();
    }

    // True once the machine has told its values.
    bool MakeReady()
    {
        if (values_)
            return true;
        if (!session_open_) {
            if (!machine_.OpenForControl(&cut_.project)) {
                ReportCutError(machine_, *this);
                return false;
            }
            machine_.BeginSession();
            session_open_ = true;
        }
        values_ = machine_.ReadCalibration();
        reference_ = values_.value_or(Steps());
        ShowValues();
        return values_.has_value();
    }

    void ShowValues()
    {
        if (values_)
            values_text_.SetTextFormat(L"%.3f, %.3f mm", values_->x * step_mm, values_->y * step_mm);
    }

    void ShowDifferences()
    {
        const Steps moved = values_.value_or(reference_) - reference_;
        for (const auto& arrow : arrows) {
            const int32_t steps = moved.x * arrow.way.x + moved.y * arrow.way.y;
            Item(arrow.difference_text).SetText(steps > 0 ? Format(L"%.3f mm", steps * step_mm) : L"0.0 mm");
        }
    }

    void ShowDefaults() override
    {
        if (values_)
            values_ = {kept_.machine_x, kept_.machine_y};
        ShowValues();
    }

    bool OnCommand(ItemId id, Notice notice) override
    {
        const auto arrow = std::ranges::find_if(arrows, [id](const auto& each) { return each.button == id; });
        if (arrow != std::end(arrows)) {
            if (MakeReady())
                *values_ += arrow->way;
        } else if (id == Apply) {
            reference_ = values_.value_or(reference_);
            ShowValues();
        } else {
            return CalibrationEditor::OnCommand(id, notice);
        }
        ShowDifferences();
        return true;
    }

    bool ControlsToData() override
    {
        if (!values_ || !machine_.WriteCalibration(*values_)) {
            ShowErrorMessageById(*this, text::Error, text::CouldNotCommunicateToTheCutter);
            return false;
        }
        StoreValues({}); // the machine allows for them by itself
        kept_.pending = true;
        kept_.x = values_->x;
        kept_.y = values_->y;
        return true;
    }

    CVX_VornDeviceKnkOrbit& machine_;
    PointerCalibration& kept_;
    bool session_open_ = false;
    std::optional<Steps> values_;
    Steps reference_; // from which the differences count
    std::array<CVX_ControlButton, 4> buttons_;
    CVX_ControlStaticText values_text_;
};

} // namespace

void RegisterCalibrationEditors()
{
    using enum CutDialog;
    SetCutDialogFactory(CalibrateEdit, MakeCutDialog<CVX_VornHpglCalibrateEditDialog>);
    SetCutDialogFactory(KnkOrbitCalibrateEdit, MakeCutDialog<CVX_VornKnkOrbitCalibrateEditDialog>);
    SetCutDialogFactory(SilhouetteCalibrateEdit, MakeCutDialog<CVX_VornSilhouetteCalibrateEditDialog>);
    SetCutDialogFactory(FoisonAutoMarkCalibrateEdit, MakeCutDialog<CVX_VornFoisonAutoMarkCalibrateEditDialog>);
    SetCutDialogFactory(HobbyCutAutoMarkCalibrateEdit, MakeCutDialog<CVX_VornHobbyCutAutoMarkCalibrateEditDialog>);
}

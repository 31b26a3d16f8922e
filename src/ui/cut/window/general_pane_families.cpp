// The General tabs of machines with controls of their own.

#include "cutting/catalogue/cutter_brand.h"
#include "cutting/catalogue/model_settings.h"
#include "document/project/project.h"
#include "resources/dialogs/cut_panes.h"
#include "resources/strings/cut_panes.h"
#include "resources/strings/cutting.h"
#include "ui/cut/controls/choice_lists.h"
#include "ui/cut/cut_hooks.h"
#include "ui/cut/window/general_pane.h"
#include "ui/workspace/lengths.h"

namespace {

using General = CVX_VornCutSettings2Pane_General4;

// Adds lists for firmware, cut or draw mode and paper mode to the common tab. The firmware is
// stored as soon as it is chosen, the other two only in ControlsToData.
class CVX_VornCutSettings2Pane_General4_Emalto final : public General {
public:
    using General::General;

private:
    using Settings = CVX_VornCutterSettings_Pembrolin;
    using enum dialog::general_pane_of_emalto::Item;

    DialogId GetTemplate() const override { return dialog::general_pane_of_emalto::Template; }
    // Looks the settings up on each call, since choosing another model can change which ones are
    // current. The cast is to a reference, so settings of another type throw std::bad_cast instead
    // of giving null.
    Settings& GetSettings() const { return dynamic_cast<Settings&>(cut_.GetSettings()); }

    void BindControls() override
    {
        // Set ahead of the base call, which binds material_, so that the limit is in place by
        // then.
        material_.longest_step_mm = 100;
        General::BindControls();
        firmware_.Attach(Firmware, *this);
        cut_draw_.Attach(CutDraw, *this);
        paper_mode_.Attach(PaperMode, *this);
        // The row doubles as the flag: row 0 is false and row 1 is true for second_firmware.
        FillList(firmware_, {L"1.x", L"2.x"});
        // These rows and those of the paper mode are cast straight to their enums, so the texts
        // must keep the enums' order.
        FillList(cut_draw_, LoadTexts({text::Normal, text::CutAll, text::DrawAll}));
        FillList(paper_mode_, LoadTexts({text::TrayPullPaperFromTray, text::FrontRollFeedPaperInManually}));
    }

    void DataToControls() override
    {
        General::DataToControls();
        firmware_.SetCurSel(GetSettings().second_firmware);
        cut_draw_.SetCurSel(static_cast<int>(GetSettings().cut_draw_mode));
        paper_mode_.SetCurSel(static_cast<int>(GetSettings().paper_mode));
    }

    bool ControlsToData() override
    {
        if (!General::ControlsToData())
            return false;
        // A list without a selection returns a negative row, which is raised to 0, the first mode.
        GetSettings().cut_draw_mode = static_cast<Settings::CutDrawMode>(std::max(cut_draw_.GetCurSel(), 0));
        GetSettings().paper_mode = static_cast<Settings::PaperMode>(std::max(paper_mode_.GetCurSel(), 0));
        return true;
    }

    bool OnCommand(ItemId id, Notice notice) override
    {
        // Does not return here: the base still gets the command and decides whether it counts as
        // handled.
        if (id == Firmware && notice == Notice::Chosen)
            GetSettings().second_firmware = firmware_.GetCurSel() == 1;
        return General::OnCommand(id, notice);
    }

    CVX_ControlDropList firmware_, cut_draw_, paper_mode_;
};

// The common tab on a template of its own, with one more button that closes the window to replace
// the tool.
class CVX_VornCutSettings2Pane_General4_KnkForce final : public General {
public:
    using General::General;

private:
    DialogId GetTemplate() const override { return dialog::general_pane_of_knk_force::Template; }

    bool OnCommand(ItemId id, Notice notice) override
    {
        if (id != end_code::ReplaceTool)
            return General::OnCommand(id, notice);
        // The button's id is also the code the window ends with, after the values have been
        // stored.
        LeaveWith(id);
        return true;
    }
};

// Adds the orbit mode, with a diameter and a motor switch that are visible only outside the normal
// mode. Edits go to the settings first, and ShowMode then redraws the controls from there, so the
// settings remain the one source of what is shown.
class CVX_VornCutSettings2Pane_General4_KnkOrbit final : public General {
public:
    using General::General;

private:
    using Settings = CVX_VornCutterSettings_KnkOrbit;
    using enum dialog::general_pane_of_knk_orbit::Item;

    DialogId GetTemplate() const override { return dialog::general_pane_of_knk_orbit::Template; }
    Settings& GetSettings() const { return dynamic_cast<Settings&>(cut_.GetSettings()); }
    bool IsTurning() const { return GetSettings().orbit_mode != Settings::OrbitMode::Normal; }

    void BindControls() override
    {
        General::BindControls();
        mode_.Attach(Mode, *this);
        diameter_label_.Attach(DiameterLabel, *this);
        diameter_.Attach(Diameter, *this);
        motor_.Attach(EnableMotor, *this);
        // The row is cast to OrbitMode, so the texts must keep the order of that enum.
        FillList(mode_, LoadTexts({text::Normal, text::Orbit, text::Cylinder}));
        diameter_.SetInputFilter(InputFilter::Decimal);
        diameter_.SetUnit(MeasureUnitOf(cut_.project.mat_units));
        diameter_.ReportTo(*this);
    }

    void DataToControls() override
    {
        General::DataToControls();
        ShowMode();
    }

    void ShowMode()
    {
        mode_.SetCurSel(static_cast<int>(GetSettings().orbit_mode));
        diameter_.SetValue(GetSettings().diameter * UnitFactor(cut_.project.mat_units), 0, 3);
        motor_.SetChecked(GetSettings().motor_enabled);
        diameter_label_.Show(IsTurning());
        diameter_.Show(IsTurning());
        motor_.Show(IsTurning());
    }

    bool ControlsToData() override
    {
        if (!General::ControlsToData())
            return false;
        const std::optional<double> diameter = diameter_.GetValue();
        // In the normal mode the diameter is not checked at all. Unreadable text passes too and
        // leaves the stored diameter as it was.
        if (!IsTurning() || !diameter)
            return true;
        // Zero or less is not stored, and the false result tells the caller that the tab was
        // refused. With a unit factor of 25.4, an entry of 50.8 is stored as 2.
        if (*diameter > 0)
            GetSettings().diameter = *diameter / UnitFactor(cut_.project.mat_units);
        return *diameter > 0;
    }

    bool OnCommand(ItemId id, Notice notice) override
    {
        // With no row selected, the command falls through to the base class.
        if (id == Mode && notice == Notice::Chosen && mode_.GetCurSel() >= 0)
            GetSettings().orbit_mode = static_cast<Settings::OrbitMode>(mode_.GetCurSel());
        else if (id == EnableMotor)
            GetSettings().motor_enabled = motor_.IsChecked();
        else
            return General::OnCommand(id, notice);
        ShowMode();
        return true;
    }

    bool OnValueChanged(int value, CVX_Control& control) override
    {
        if (&control != &diameter_)
            return General::OnValueChanged(value, control);
        // While editing, zero or less becomes 0.01 in the stored unit, without conversion. With a
        // factor of 25.4 the box then shows 0.254. Unreadable text is replaced by the stored
        // value.
        if (const std::optional<double> diameter = diameter_.GetValue())
            GetSettings().diameter = *diameter > 0 ? *diameter / UnitFactor(cut_.project.mat_units) : 0.01;
        ShowMode();
        return true;
    }

    CVX_ControlDropList mode_;
    CVX_Control diameter_label_;
    CVX_ControlEditBoxMeasure diameter_;
    CVX_ControlCheckBox motor_;
};

// Uses the common template with a cutting mat box added, and runs its test cut from the open
// window instead of leaving it.
class CVX_VornCutSettings2Pane_General_Silhouette4 final : public General {
public:
    using General::General;

private:
    using enum dialog::general_pane::Item;

    void BindControls() override
    {
        General::BindControls();
        use_mat_.Attach(UseCuttingMat, *this);
        // The base class neither attaches nor shows this box, so it is made visible here.
        use_mat_.Show();
    }

    void DataToControls() override
    {
        General::DataToControls();
        use_mat_.SetChecked(cut_.GetSettings().use_cutting_mat);
    }

    bool OnCommand(ItemId id, Notice notice) override
    {
        if (id == UseCuttingMat)
            cut_.GetSettings().use_cutting_mat = use_mat_.IsChecked();
        return General::OnCommand(id, notice);
    }

    // For other brands the choice is ignored. OnModelChanged still refills the tab afterwards,
    // which puts the list back on the cutter's own model.
    void SelectModel(int32_t row) override
    {
        if (cut_.GetCutter().brand.id == Brand::SilhouetteCameo4)
            General::SelectModel(row);
    }

    // Replaces the lookup in the machine families. The TestCut capability is still needed for the
    // button to appear.
    bool HasTestCut() const override { return true; }
    void OnTestCutButton() override
    {
        // Stores first, so that the speed and pressure below include the latest edits. A refusal
        // does not stop the test cut, but having no tool shown does.
        ControlsToData();
        if (const CVX_VornCutterSettingsToolData* tool = GetShownTool())
            RunSilhouetteTestCut(cut_, *this, tool->speed, tool->pressure);
    }

    CVX_ControlCheckBox use_mat_;
};

} // namespace

// Picks the class by the brand at the time of the call. Exact brands are tried first, then the
// Silhouette group, and whatever is left gets the common tab.
std::unique_ptr<CutPane> CreateGeneralPane(CutPaneHost& host)
{
    const Brand brand = host.GetCut().GetCutter().brand.id;
    switch (brand) {
    case Brand::Pembrolin: return std::make_unique<CVX_VornCutSettings2Pane_General4_Emalto>(host);
    case Brand::KnkForce: return std::make_unique<CVX_VornCutSettings2Pane_General4_KnkForce>(host);
    case Brand::KnkOrbit: return std::make_unique<CVX_VornCutSettings2Pane_General4_KnkOrbit>(host);
    default: break;
    }
    if (IsSilhouette(brand))
        return std::make_unique<CVX_VornCutSettings2Pane_General_Silhouette4>(host);
    return std::make_unique<General>(host);
}

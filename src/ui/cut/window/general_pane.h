// The first tab of the cut window: the machine, where it cuts, and with what.
#pragma once

#include "resources/dialogs/cut_panes.h"
#include "ui/cut/controls/connection_controls.h"
#include "ui/cut/controls/material_controls.h"
#include "ui/cut/window/cut_pane.h"
#include "ui/toolkit/closing_rows.h"

// Its rows are those of the model's capabilities. Families with controls of their own derive from it.
class CVX_VornCutSettings2Pane_General4 : public CutPane {
public:
    explicit CVX_VornCutSettings2Pane_General4(CutPaneHost& host);

    DialogId GetTemplate() const override { return dialog::general_pane::Template; }
    const CVX_VornCutterSettingsToolData* GetShownTool() const { return material_.GetShownTool(); }

    void DataToControls() override;
    bool ControlsToData() override;
    bool OnValueChanged(int value, CVX_Control& control) override;
    bool OnStep(ItemId id, int direction) override { return material_.OnStepperClick(id, direction); }

protected:
    void BindControls() override;
    bool OnCommand(ItemId id, Notice notice) override;
    bool OnSlide(SliderMove, CVX_Control& slider) override { return material_.OnSliderScroll(slider); }

    virtual void SelectModel(int32_t row) { cut_.GetCutter().SetCurrentModel(row); }
    virtual bool HasTestCut() const; // some models promise one and have none
    virtual void OnTestCutButton() { LeaveWith(end_code::TestCut); }
    void LeaveWith(int code); // whatever is wrong with the values

    CutPaneHost& host_;
    const CutContext& cut_;
    CVX_VornCutSettingsMaterialControls4 material_;
    ClosingRows rows_;

private:
    // What decides which objects the preview shows, and the notes above it
    struct ShownTool {
        const CVX_VornCutterSettingsToolData* tool = nullptr;
        bool takes_all_lines = false, prompts = false, prompts_for_pens = false;
        friend bool operator==(const ShownTool&, const ShownTool&) = default;
    };

    bool Has(Capability capability) const { return cut_.GetSettings().capabilities.Has(capability); }
    void ShowModel();
    void ShowSwitches();
    void ShowEndAction();
    void StoreSwitches(); // those that are offered
    void StorePages();
    void StoreEndAction();
    void OnModelChanged();
    void OnToolDataShown();
    bool OnListChanged(ItemId id);

    ConnectionControls connection_;
    CVX_ControlGroupBox cutter_frame_;
    CVX_ControlDropList models_, cut_modes_, end_actions_;
    CVX_ControlButton settings_, test_connection_, test_cut_;
    CVX_Control cut_mode_label_, end_action_label_, pages_label_;
    CVX_ControlEditBoxMeasure advance_;
    CVX_ControlEditBox pages_;
    CVX_ControlCheckBox software_speed_, selection_only_, mirror_horizontally_, mirror_vertically_;
    ShownTool previewed_;
    Tooltips tooltips_;
};

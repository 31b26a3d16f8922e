// A dialog with the material and tool controls in one of its frames.
#pragma once

#include "resources/dialogs/cut.h"
#include "ui/cut/controls/material_controls.h"
#include "ui/cut/cut_context.h"
#include "ui/toolkit/closing_rows.h"
#include "ui/toolkit/dialog.h"

class ToolDialog : public CVX_Dialog {
protected:
    explicit ToolDialog(const CutContext& cut) : cut_(cut), controls_(*this, cut.project, cut.GetCutter()) {}

    void BindControls() override
    {
        controls_.on_tool_shown = [this] { OnToolDataShown(); };
        rows_.Take(*this, dialog::job_of_knk_force::Settings); // the frame has this number in each template
        controls_.BindControls();
        const CVX_VornCutterSettings& settings = cut_.GetSettings();
        controls_.EnableSliders(settings.software_speed || !settings.capabilities.Has(Capability::SoftwareSpeed));
    }
    virtual void OnToolDataShown() { rows_.Close(); }

    bool OnSlide(SliderMove, CVX_Control& slider) override { return controls_.OnSliderScroll(slider); }
    bool OnStep(ItemId id, int direction) override { return controls_.OnStepperClick(id, direction); }
    bool OnValueChanged(int, CVX_Control& box) override { return controls_.OnMeasureChanged(box); }

    const CutContext cut_;
    CVX_VornCutSettingsMaterialControls4 controls_;

private:
    ClosingRows rows_;
};

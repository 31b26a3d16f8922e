// The base of the print-and-cut dialogs.
#pragma once

#include "resources/strings/general.h"
#include "ui/cut/controls/material_controls.h"
#include "ui/printcut/machine_control_dialog.h"
#include "ui/toolkit/capture.h"
#include "ui/toolkit/closing_rows.h"
#include "ui/toolkit/controls/button.h"

inline constexpr uint32_t mark_search_deadline = 10 * 60'000; // milliseconds: some machines take minutes

// Adds Print, Calibrate, Prev and Next, and how to cut as far as the template has controls for that. While it is open
// the marks are switched on, and no correction of an earlier sheet holds.
class PrintCutDialog : public MachineControlDialog {
protected:
    using enum dialog::print_and_cut::Item;

    PrintCutDialog(const CutContext& cut, std::wstring_view hint_folder,
                   std::unique_ptr<CVX_VornControlBladeMover> pad = nullptr);
    ~PrintCutDialog() override;

    virtual void Start() = 0; // shows the first step
    virtual void OnPrev() {}  // Next is OnOk
    virtual std::wstring_view GetIntroPage() const { return L"intro"; }

    void ShowStep(std::wstring_view hint_page, TextId next_text);
    void ShowIntro(TextId next_text = text::Next); // there is no way back, and the pad is off
    void HideItem(ItemId item) const { Item(item).Show(false); }

    bool ControlsToData() override; // and forms the jobs; false after a message
    bool OnCommand(ItemId id, Notice notice) override;
    void OnCancel() override;

    CVX_VornRegMarks& marks_;
    bool offers_software_speed_; // as the model says, unless a brand always does
    bool shows_pad_ = true;      // else the hints take its room
    CVX_ControlButton prev_, next_;
    CVX_WebCamera live_camera_; // hidden, unless a dialog starts it

private:
    void InitDialogContent() final;
    void CloseRows();
    void ShowMarksOnMat(bool show);
    bool OnSlide(SliderMove, CVX_Control& slider) override { return material_.OnSliderScroll(slider); }
    bool OnStep(ItemId id, int direction) override { return material_.OnStepperClick(id, direction); }
    bool OnValueChanged(int, CVX_Control& box) override { return material_.OnMeasureChanged(box); }

    CVX_VornCutSettingsMaterialControls4 material_;
    const bool showed_marks_; // before it was opened
    CVX_ControlCheckBox software_speed_;
    ClosingRows rows_;
    int full_height_ = 0; // with all rows; 0 when the template has none
};

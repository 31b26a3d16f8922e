// How one tool of the current model cuts or draws: presets, speed, pressure, blade. A group of controls in a dialog.
#pragma once

#include "cutting/catalogue/cutter.h"
#include "ui/cut/controls/tool_trial.h"
#include "ui/toolkit/controls/button.h"
#include "ui/toolkit/controls/drop_list.h"
#include "ui/toolkit/controls/edit_box_measure.h"
#include "ui/toolkit/controls/slider.h"
#include "ui/toolkit/controls/static_text.h"
#include "ui/toolkit/controls/tooltips.h"

#include <functional>

class CVX_VornProject;

// A member of its dialog, whose template has the rows of general_pane or general_pane_of_knk_force, or some of them.
// The model's capabilities say which are shown; ClosingRows closes the gaps. Each edit goes into the tool's record at
// once, and moves the tool to the custom preset when its own preset says otherwise.
class CVX_VornCutSettingsMaterialControls4 {
public:
    using Tool = CVX_VornCutterSettingsToolData;

    CVX_VornCutSettingsMaterialControls4(CVX_Dialog& host, CVX_VornProject& project, CVX_VornCutter& cutter);

    // Set before BindControls. The tool list, "Tool:" in the window, is that of the holders.
    bool tool_list_allowed = true, cut_line_type_allowed = true;
    bool tool_list_locked = false, read_only = false;
    bool tool_kind_locked = false;       // a pen stays a pen, and gets no presets to cut with
    int32_t initial_holder = 0;          // that LoadToolData shows
    ToolTrial* trial = nullptr;          // shown and edited in place of the model's settings
    double longest_step_mm = 5;          // of offset and overcut: where their arrows end
    std::function<void()> on_tool_shown; // values, or the rows that are shown, have changed

    // From the dialog's BindControls, DataToControls and ControlsToData
    void BindControls();   // all rows, and UpdateControls
    void UpdateControls(); // ranges, lists and rows: again when the model has changed
    void LoadToolData();
    bool SaveControls();

    // From its OnCommand, OnSlide, OnStep and OnValueChanged. False: not one of these controls.
    bool OnCommand(ItemId id, Notice notice);
    bool OnSliderScroll(const CVX_Control& slider);
    bool OnStepperClick(ItemId id, int direction);
    bool OnMeasureChanged(const CVX_Control& box);

    void ShowToolData(Tool* tool); // null changes nothing
    Tool* GetShownTool() const { return tool_; }
    void EnableSliders(bool enabled);

private:
    using Material = CVX_VornCutMaterialPreset;
    using Blade = CVX_VornBladePreset;

    struct SliderRow {
        CVX_Control label;
        CVX_ControlSlider slider;
        CVX_ControlStaticText text;
        CVX_ControlStepper stepper;
    };
    struct ListRow {
        CVX_Control label;
        CVX_ControlDropList list;
    };
    struct LengthRow : ListRow { // a box or a list
        CVX_ControlEditBoxMeasure box;
    };

    CVX_VornCutterSettings& GetSettings() const { return cutter_.GetSettings(); }
    // Presets with what is chosen and set by hand
    CVX_VornCutMaterialPresetManager& GetMaterials(int32_t holder, bool tried) const;
    CVX_VornCutMaterialPresetManager& GetMaterials() const { return GetMaterials(holder_, trial != nullptr); }
    CVX_VornBladePresetManager& GetBlades(int32_t holder, bool tried) const;
    CVX_VornBladePresetManager& GetBlades() const { return GetBlades(holder_, trial != nullptr); }
    // The model's lists
    CVX_VornCutMaterialPresetManager& GetSavedMaterials() const { return GetMaterials(holder_, false); }
    bool Has(Capability capability) const { return cutter_.GetCapabilities().Has(capability); }
    bool IsPen() const { return tool_ && tool_->holder_kind == HolderKind::Pen; }

    // Showing
    Tool* GetToolOf(int32_t holder);
    void ShowMaterialPreset();
    Material* GetChosenMaterial() const;
    void BringLevelsIntoRange();
    void ShowBladePreset();
    void ShowLineUsage();
    void ShowValues();
    void ShowRows();
    void UpdateEnabling();

    // Editing
    void SwitchToolKind(HolderKind kind);
    void TakeCustomPreset();
    void FollowEdit(CVX_VornCutMaterialPreset::Field field, bool preset_has_the_value);
    void TakeMatchingBlade();
    void OnToolSelected(); // another holder
    void OnMaterialSelected();
    void OnHolderSelected(); // another blade preset
    void OnLineUsageChanged();
    void OnSliderChanged(size_t row);
    void OnListChanged(size_t row);
    void OnLengthBoxChanged(size_t row);
    void OnLengthListChanged(size_t row);

    // The user's presets
    void AddMaterialPreset();
    void DeleteMaterialPreset();
    void AddBladePreset();
    void DeleteBladePreset();
    Material DescribeMaterial() const;
    void UpdatePresets();

    CVX_Dialog& host_;
    CVX_VornProject& project_;
    CVX_VornCutter& cutter_;
    Tool* tool_ = nullptr;
    int32_t holder_ = 0;                      // its own
    std::vector<Material*> listed_materials_; // by their rows
    bool bound_ = false;
    bool enabled_ = true, sliders_enabled_ = true;

    ListRow holders_, line_types_, materials_, blades_;
    CVX_ControlButton add_material_, delete_material_, add_blade_, delete_blade_;
    CVX_ControlDropList line_usage_;
    CVX_ControlCheckBox prompt_pen_color_;
    std::array<SliderRow, 3> sliders_;
    std::array<ListRow, 9> lists_;
    std::array<LengthRow, 2> lengths_;
    Tooltips tooltips_;
};

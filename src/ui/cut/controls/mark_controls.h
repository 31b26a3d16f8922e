// The registration marks of a model, in the cutter settings: their layout, place and size.
#pragma once

#include "cutting/catalogue/cutter_settings.h"
#include "foundation/settings/mat_sizes.h"
#include "ui/toolkit/controls/button.h"
#include "ui/toolkit/controls/drop_list.h"
#include "ui/toolkit/controls/edit_box_measure.h"

// A member of its dialog. Values take effect as they are entered.
class MarkControls {
public:
    MarkControls(CVX_Dialog& host, CVX_VornCutterSettings& settings, MatUnits units)
        : host_(host), settings_(settings), units_(units)
    {
    }

    void BindControls(); // and hides what the model lacks
    void DataToControls();
    bool ControlsToData(); // false, after a message, when a value is out of range

    // False: not one of these controls
    bool OnCommand(ItemId id, Notice notice);
    bool OnValueChanged(const CVX_Control& control);

private:
    struct Segments {
        CVX_ControlCheckBox used;
        CVX_ControlEditBoxMeasure step;
    };

    bool HasMarks() const;
    void ShowSizes();
    void ShowSegments();
    bool StoreSize(size_t row);
    void StoreSegments();
    void StoreSensitivity();

    CVX_Dialog& host_;
    CVX_VornCutterSettings& settings_;
    const MatUnits units_;
    std::vector<int32_t> layouts_; // as the list shows them

    CVX_ControlDropList layout_list_, offset_type_;
    std::array<CVX_ControlEditBoxMeasure, 3> sizes_;
    std::array<Segments, 2> segments_;
    CVX_ControlEditBox sensitivity_;
};

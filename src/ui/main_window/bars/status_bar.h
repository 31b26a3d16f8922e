// The strip at the bottom of the main window: the zoom, where the pointer is, and the name of the tool.
#pragma once

#include "ui/main_window/bars/bar.h"
#include "ui/toolkit/controls/drop_list.h"
#include "ui/toolkit/controls/edit_box.h"
#include "ui/toolkit/controls/static_text.h"

class CVX_VornStatusBarUI : public Bar {
public:
    explicit CVX_VornStatusBarUI(CVX_VornWorkspaceUI& workspace);

    void DataToControls() override; // the zoom
    bool OnValueChanged(int value, CVX_Control& control) override;

protected:
    void BindControls() override;
    void InitControls() override;
    bool OnCommand(ItemId id, Notice notice) override;

private:
    void OnChanges(Changes changes);

    CVX_ControlEditBox zoom_;
    CVX_ControlDropList presets_;
    CVX_ControlStaticText message_, tool_;
    ChangeWatch watch_;
};

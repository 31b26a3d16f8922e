// The large buttons at the top of the main window. Each is a command of the menus.
#pragma once

#include "ui/main_window/bars/bar.h"
#include "ui/toolkit/controls/tooltips.h"
#include "ui/toolkit/program_icon.h"

#include <map>

class CVX_VornQuickbarUI : public Bar {
public:
    explicit CVX_VornQuickbarUI(CVX_VornWorkspaceUI& workspace);

protected:
    void InitControls() override;
    void DataToControls() override;
    bool OnCommand(ItemId id, Notice notice) override;
    bool OnDrawItem(ItemId id, const DrawnItem& item) override;
    void OnSize(int width, int height) override;

private:
    std::map<int, ProgramIcon> icons_; // by command
    Tooltips tooltips_;
    ChangeWatch watch_;
};

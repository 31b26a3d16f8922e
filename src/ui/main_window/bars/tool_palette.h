// The column of tools at the left of the main window. A button stands for one tool, or for a group whose list flies
// out on a long press or a right click.
#pragma once

#include "ui/main_window/bars/bar.h"
#include "ui/toolkit/controls/tooltips.h"

class CVX_VornToolsButton;
class CVX_VornToolsFlyout;

class CVX_VornToolsPanel : public Bar {
public:
    static constexpr int flyout_id = 261; // in the main window

    explicit CVX_VornToolsPanel(CVX_VornWorkspaceUI& workspace);
    ~CVX_VornToolsPanel() override;

    // For its buttons
    void SelectToolType(CVX_VornToolType tool);
    void FocusBeside(const CVX_VornToolsButton& button, int direction);
    void ShowFlyout(CVX_VornToolsButton& button);
    void OnFlyoutClosed() { FocusCanvas(); }
    Tooltips& GetTooltips() { return tooltips_; }

protected:
    void BindControls() override;
    void OnPaint(HDC) override {}
    void OnSize(int width, int height) override;

private:
    void ShowCurrentTool();

    Tooltips tooltips_;
    std::vector<std::unique_ptr<CVX_VornToolsButton>> buttons_;
    std::unique_ptr<CVX_VornToolsFlyout> flyout_;
    ChangeWatch watch_;
};

// The column of tools at the left of the main window. A button stands for one tool, or for a group whose list flies
// out on a long press or a right click.
#pragma once

#include "ui/main_window/bars/bar.h"
#include "ui/toolkit/controls/tooltips.h"

class CVX_VornToolsButton;
class CVX_VornToolsFlyout;

// The buttons, which no template has
namespace palette_item {
enum Item : int {
    SelectButton = 1693,
    LassoButton = 1089,
    NodesButton = 1695,
    TextButton = 1078,
    PenButton = 1081,
    FreehandButton = 1087,
    BrushButton = 1085,
    EraserButton = 1088,
    ShapesButton = 1090,
    DropperButton = 1082,
    GradientButton = 1940,
    KnifeButton = 1083,
    DistortButton = 1091,
    BridgeButton = 1092,
    ZoomButton = 1694,
    RulerButton = 1084,
    HandButton = 1079,
    Flyout = 261, // in the main window
};
void NamesItem(Item);
} // namespace palette_item

class CVX_VornToolsPanel : public Bar {
public:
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

// What the main window shows while no project is open, and the projects that were found again after a crash.
#pragma once

#include "ui/toolkit/controls/image_control.h"
#include "ui/workspace/workspace.h"

class CVX_VornWelcomeUI;

// Covers the main window with a dark picture of itself, and has the welcome screen in its middle.
class CVX_VornTransparentBgUI : public CVX_Dialog {
public:
    explicit CVX_VornTransparentBgUI(CVX_VornWorkspaceUI& workspace);
    ~CVX_VornTransparentBgUI() override;

    void Enter();
    void Leave();
    void TakeStill(); // of the bars and the canvas, which must be shown

protected:
    void BindControls() override;
    void OnSize(int width, int height) override;

private:
    CVX_VornWorkspaceUI& workspace_;
    CVX_ControlImage picture_;
    std::unique_ptr<CVX_VornWelcomeUI> welcome_;
};

void ShowRecoveredProjects(CVX_VornWorkspaceUI& workspace); // and opens the one that is chosen

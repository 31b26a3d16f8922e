// "Preview" on the Cutter menu: the canvas shows what a cut of the page would make, and a small window chooses what of
// it.
#pragma once

#include "cutting/jobs/cut_object_set.h"
#include "cutting/marks/marks_layout.h"
#include "ui/toolkit/window.h"

class CVX_VornPreviewOptionsDialog4;
class CVX_VornWorkspaceUI;

// The canvas leaves the mode when a tool is chosen, and before the page is changed or left.
class CutPreviewMode {
public:
    // `bars`: the items of the main window that take no input meanwhile
    CutPreviewMode(CVX_VornWorkspaceUI& workspace, std::vector<ItemId> bars);
    ~CutPreviewMode();

    void OnCutPreview(); // of the current page

private:
    void EnterCutPreviewMode();
    void LeaveCutPreviewMode();
    void EnableBars(bool enabled);
    void RenderCutPreview(CVX_GraphicsContext& context) const;

    CVX_VornWorkspaceUI& workspace_;
    const std::vector<ItemId> bars_;
    const std::unique_ptr<CVX_VornPreviewOptionsDialog4> options_;
    std::vector<CVX_Window> hidden_windows_;

    CVX_VornCutObjectSet cut_set_;
    ObjectLinks visible_objects_;
    CVX_VornRegMarksLayout marks_;
};

// All that stands round the canvas, but for the properties panel.
#pragma once

#include "ui/main_window/bars/quick_bar.h"
#include "ui/main_window/bars/status_bar.h"
#include "ui/main_window/bars/tab_bars.h"
#include "ui/main_window/bars/tool_options.h"
#include "ui/main_window/bars/tool_palette.h"
#include "ui/toolkit/controls/menu_button.h"

// Builds the controls around the canvas as plain members over one workspace, which must outlive
// them. The reference stands first because the members below take it in their initializers, and
// members are initialized in the order of their declaration.
struct Bars {
    explicit Bars(CVX_VornWorkspaceUI& owner) : workspace(owner) {}

    CVX_VornWorkspaceUI& workspace;
    CVX_VornQuickbarUI quick_bar{workspace};
    CVX_VornFooterUI tool_options{workspace};
    CVX_VornToolsPanel tools{workspace};
    CVX_VornStatusBarUI status_bar{workspace};
    CVX_VornControlProjectBar project_bar{workspace};
    CVX_VornControlPageBar page_bar{workspace};
    CVX_VornMenuButton menu_button{};
};

// A named arrangement of the main window, which the user saved.
#pragma once

#include "foundation/settings/mat_sizes.h"
#include "platform/system/rect.h"

#include <cstdint>
#include <string>
#include <vector>

struct CVX_VornWorkspaceLayout {
    CVX_VornWorkspaceLayout(); // named "My Workspace", in the user's language

    std::wstring name;

    MatUnits mat_units = MatUnits::Inches;
    MatOrientation mat_orientation = MatOrientation::Vertical;
    int32_t mat_width = 1200, mat_height = 1200; // hundredths of an inch

    CVX_Rect library_window{150, 100, 550, 400};
    bool library_shown = false;
    CVX_Rect main_window{50, 50, 450, 450};
    bool main_maximized = false;

    struct PanelSection {
        int32_t section = 0, height = 0;
    };
    std::vector<PanelSection> panel_sections; // of the properties panel
};

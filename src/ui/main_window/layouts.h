// Where the main window and the library window stand: the two layouts that are built in, and those that the user saved.
#pragma once

class CVX_VornWorkspaceDialog;
struct CVX_VornWorkspaceLayout;

// Values of the preference current_workspace
inline constexpr int basic_layout = 0, advanced_layout = 1, first_saved_layout = 100;

void ApplyCurrentLayout(CVX_VornWorkspaceDialog& window); // the one that the preferences name, where the user left it
void ResetToLayout(CVX_VornWorkspaceDialog& window, int built_in_layout);
void FillLayoutRecord(const CVX_VornWorkspaceDialog& window, CVX_VornWorkspaceLayout& layout); // all but its name

// Saving the arrangement of the windows under a name, and renaming and deleting what was saved.
#pragma once

class CVX_VornWorkspaceDialog;

void OnSaveWorkspace(CVX_VornWorkspaceDialog& window);
void OnManageWorkspaces(CVX_VornWorkspaceDialog& window);

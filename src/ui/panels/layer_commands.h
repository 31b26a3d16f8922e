// What the Layer menu and the buttons of the layers section do with the current page.
#pragma once

class CVX_VornObject;
class CVX_VornWorkspaceUI;

void AddLayerFolder(CVX_VornWorkspaceUI& workspace);
void DuplicateLayer(CVX_VornWorkspaceUI& workspace);
void RemoveEmptyLayers(CVX_VornWorkspaceUI& workspace);
void ShowLayerProperties(CVX_VornWorkspaceUI& workspace, CVX_VornObject* object = nullptr); // else of the selection

// These make no undo step.
void ShowAllLayers(CVX_VornWorkspaceUI& workspace, bool show);
void ToggleAllLayersVisible(CVX_VornWorkspaceUI& workspace);
void LockAllLayers(CVX_VornWorkspaceUI& workspace, bool lock);
void ToggleAllLayersLocked(CVX_VornWorkspaceUI& workspace);

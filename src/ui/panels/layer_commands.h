// What the Layer menu and the buttons of the layers section do with the current page.
#pragma once

#include "document/objects/object.h"
#include "platform/system/resource_ids.h"

#include <functional>

class CVX_VornWorkspaceUI;

void AddLayerFolder(CVX_VornWorkspaceUI& workspace);
void DuplicateLayer(CVX_VornWorkspaceUI& workspace);
void RemoveEmptyLayers(CVX_VornWorkspaceUI& workspace);
void ShowLayerProperties(CVX_VornWorkspaceUI& workspace, CVX_VornObject* object = nullptr); // else of the selection

// One undo step, which takes back what the change does to visibility, lock and layer color of the objects and of all
// below them. What is hidden or locked then is no longer selected. The tools have finished before.
void ChangeLabels(CVX_VornWorkspaceUI& workspace, TextId name, const ObjectLinks& objects,
                  const std::function<void(CVX_VornObject&)>& change);

void ShowAllLayers(CVX_VornWorkspaceUI& workspace, bool show);
void ToggleAllLayersVisible(CVX_VornWorkspaceUI& workspace);
void LockAllLayers(CVX_VornWorkspaceUI& workspace, bool lock);
void ToggleAllLayersLocked(CVX_VornWorkspaceUI& workspace);

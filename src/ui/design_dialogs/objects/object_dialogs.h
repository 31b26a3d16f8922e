// The dialogs of commands for the selected objects. Each needs a current page.
#pragma once

class CVX_VornWorkspaceUI;

void OnMoveObjects(CVX_VornWorkspaceUI& workspace);
void OnRotateObjects(CVX_VornWorkspaceUI& workspace);
void OnScaleObjects(CVX_VornWorkspaceUI& workspace);

void OnDuplicate(CVX_VornWorkspaceUI& workspace);
void OnDuplicateRotated(CVX_VornWorkspaceUI& workspace);

void OnSimplify(CVX_VornWorkspaceUI& workspace);
void OnPathDetails(CVX_VornWorkspaceUI& workspace);
void OnWeeding(CVX_VornWorkspaceUI& workspace);

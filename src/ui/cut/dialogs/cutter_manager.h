// "Manage My Cutters": the user's own machines, chosen from the catalogue.
#pragma once

class CVX_VornWorkspaceUI;

void ShowCutterManager(CVX_VornWorkspaceUI& workspace);

// The dialogs that ask for the size of a mat or of its material. Each does what the user has confirmed.
#pragma once

class CVX_VornWorkspaceUI;

void AskForNewProject(CVX_VornWorkspaceUI& workspace);
void AskForMatSize(CVX_VornWorkspaceUI& workspace); // these two: of the current project
void AskForMaterialSize(CVX_VornWorkspaceUI& workspace);

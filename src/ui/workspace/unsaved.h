// Changes that are saved with the project and are no undo step: guidelines, tiles, the mat's size.
#pragma once

class CVX_VornWorkspaceUI;

// Closing the current project then asks whether to save it, and the next copy for recovery has its current page.
void MarkUnsaved(CVX_VornWorkspaceUI& workspace);

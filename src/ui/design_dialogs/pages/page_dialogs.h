// The dialogs of commands for pages. Each needs a current page.
#pragma once

#include "ui/toolkit/window.h"

class CVX_VornWorkspaceUI;

bool OnAddPage(CVX_VornWorkspaceUI& workspace); // whether the user did
void OnPageProperties(CVX_VornWorkspaceUI& workspace);
void OnSendLayerToPage(CVX_VornWorkspaceUI& workspace);
void OnEditGuidelines(CVX_VornWorkspaceUI& workspace);

enum class TilingEnd { Done, PagesMade, Export }; // the last asks the caller to export the tiles
TilingEnd RunTilingDialog(CVX_VornWorkspaceUI& workspace);
void EditTilesOnly(CVX_VornWorkspaceUI& workspace, CVX_Window owner); // before a cut: no export and no new pages

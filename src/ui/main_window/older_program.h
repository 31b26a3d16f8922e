// Hands the current page to Vornatel 2, the older program of this family.
#pragma once

#include "foundation/file_path.h"
#include "foundation/hook.h"

class CVX_VornPage;
class CVX_VornWorkspaceUI;

inline Hook<bool(CVX_VornPage& page, const CVX_FilePath& file)> ExportForOlderProgram{"ExportForOlderProgram"};

bool SendToOlderProgram(CVX_VornWorkspaceUI& workspace); // tells the user when the program isn't installed

// Files of the user's: they may be large, far away or damaged.
#pragma once

#include "foundation/file_path.h"
#include "ui/toolkit/window.h"

// Its name, and the system's reason; when the system has none, the file is damaged or of an unknown kind.
void ShowUnreadableFile(CVX_Window owner, const CVX_FilePath& file);

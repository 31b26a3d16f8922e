// Asks for a project to open or a file to import, with a preview of the file that is marked.
#pragma once

#include "foundation/file_path.h"
#include "platform/system/types.h"
#include "ui/toolkit/window.h"

#include <optional>

// Each begins in the folder of its last choice. Nothing when the user cancels.
std::optional<CVX_FilePath> ChooseProjectToOpen(CVX_Window owner);
std::optional<CVX_FilePath> ChooseFileToImport(CVX_Window owner);

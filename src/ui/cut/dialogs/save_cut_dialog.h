// "Save to USB Drive": a cut goes to a file instead of the machine.
#pragma once

#include "ui/cut/cut_context.h"

// Asks for folder and name, and gives the driver the path and whether marks are added. False when it is cancelled.
bool RunSaveCutDialog(CVX_VornDevice& device, HWND owner);

bool AskToReplaceFile(const CVX_FilePath& file, HWND owner);

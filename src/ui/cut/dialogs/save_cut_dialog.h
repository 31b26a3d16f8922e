// "Save to USB Drive": a cut goes to a file instead of the machine.
#pragma once

#include "ui/cut/cut_context.h"

// Asks for folder and name, and whether marks are added, for the record of the cut. False when it is cancelled.
bool RunSaveCutDialog(const CutContext& cut, CVX_Window owner);

bool AskToReplaceFile(const CVX_FilePath& file, CVX_Window owner);

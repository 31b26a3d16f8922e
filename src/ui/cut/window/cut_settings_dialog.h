// "Cut Settings", the cut window: the panes beside the preview, and the buttons that say what the controller does next.
#pragma once

#include "ui/cut/cut_context.h"

class CVX_Dialog;

std::unique_ptr<CVX_Dialog> CreateCutSettingsDialog(const CutContext& cut);

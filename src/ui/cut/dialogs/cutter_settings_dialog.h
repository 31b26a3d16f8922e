// The settings of the machine itself: resolution, line, registration marks.
#pragma once

#include "ui/cut/cut_context.h"

class CVX_Dialog;

std::unique_ptr<CVX_Dialog> CreateCutterSettingsDialog(const CutContext& cut);

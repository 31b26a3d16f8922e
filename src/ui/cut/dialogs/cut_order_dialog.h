// In which order the paths of a job are cut.
#pragma once

#include "ui/cut/cut_context.h"

void RunCutOrderDialog(const CutContext& cut, CVX_Window owner);

// "GCC Test Cut": the tool's values are tried on a small figure before they are kept.
#pragma once

#include "ui/cut/cut_context.h"

class CVX_Dialog;

std::unique_ptr<CVX_Dialog> CreateTestCutDialog(const CutContext& cut);

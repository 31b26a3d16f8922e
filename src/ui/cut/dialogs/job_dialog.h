// The window before each job of a cut that has several, or needs a pen.
#pragma once

#include "ui/cut/cut_context.h"

class ToolTrial;

// Asks about the job at `position` in the list. Returns end_code::CutJob, SkipJob or Stop; only with CutJob does the
// job take the values.
int RunJobDialog(const CutContext& cut, int position, ToolTrial& trial);

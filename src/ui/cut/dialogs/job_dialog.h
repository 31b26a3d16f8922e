// The window before each job of a cut that has several, or needs a pen.
#pragma once

#include "ui/cut/cut_context.h"

class ToolTrial;

// For the job at that place of the list: end_code::CutJob, SkipJob or Stop. The job takes the values only with CutJob.
int RunJobDialog(const CutContext& cut, int position, ToolTrial& trial);

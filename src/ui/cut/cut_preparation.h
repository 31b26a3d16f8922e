// From the current page and the preferences to what is cut.
#pragma once

#include "cutting/jobs/cut_object_set.h"

class CVX_VornProject;
struct CutContext;

CVX_VornCutPrepareOptions GetCutPrepareOptions(const CVX_VornProject& project);

// Prepares the objects of the current page and groups them; FormCutJobs makes jobs of the groups.
void BuildCutJobs(const CutContext& cut, bool clip_to_mat);
// Tiles are cut from the whole design, and what is cut by itself isn't welded. Says whether it had to build again; the
// choices among the colors stay.
bool UpdateCutJobs(const CutContext& cut, bool clip_to_mat);

// From the current page and the preferences to what is cut.
#pragma once

#include "cutting/jobs/cut_object_set.h"

class CVX_VornProject;
struct CutContext;

CVX_VornCutPrepareOptions GetCutPrepareOptions(const CVX_VornProject& project);

// Prepares the objects of the current page and groups them; FormCutJobs makes jobs of the groups.
void BuildCutJobs(const CutContext& cut, bool clip_to_mat);
// Tiles are cut from the whole design. Builds again when it must; the choices among the colors stay.
void SetClipToMat(const CutContext& cut, bool clip_to_mat);

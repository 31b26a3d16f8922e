// From the current page and the preferences to what is cut.
#pragma once

#include "cutting/jobs/cut_object_set.h"

class CVX_VornProject;
class CVX_VornCutJobList;
class CVX_VornCutterSettings;
struct CutContext;

CVX_VornCutPrepareOptions GetCutPrepareOptions(const CVX_VornProject& project);

// Gives a model the list's choices to mirror and to cut the selection only, and takes back those that it can't do.
void ApplySwitches(CVX_VornCutJobList& jobs, CVX_VornCutterSettings& settings);

// Prepares the objects of the current page and groups them; FormCutJobs makes jobs of the groups.
void BuildCutJobs(const CutContext& cut, bool clip_to_mat);
// Tiles are cut from the whole design. Builds again when it must; the choices among the colors stay.
void SetClipToMat(const CutContext& cut, bool clip_to_mat);

// From the current page and the preferences to what is cut.
#pragma once

#include "cutting/jobs/cut_object_set.h"

class CVX_VornPage;
class CVX_VornProject;
class CVX_Window;
struct CutChoices;
struct CutContext;

CVX_VornCutPrepareOptions GetCutPrepareOptions(const CVX_VornProject& project);

bool OffersTiles(const CVX_VornPage& page); // the cut window, for this design
// The one rule: whatever the windows of this cut don't offer for its machine and design has its default.
CutChoices GetCutChoices(const CutContext& cut);

// Prepares the objects of the current page and groups them; FormCutJobs makes jobs of the groups.
void BuildCutJobs(const CutContext& cut);
// After the user has chosen something. Says whether it had to build again; the choices among the colors stay.
bool UpdateCutJobs(const CutContext& cut);
// Forms the jobs from the colors and presets as they are chosen. False, after a message, when there is nothing to cut.
bool FormCutJobs(const CutContext& cut, CVX_Window owner);

#include "ui/cut/cut_preparation.h"

#include "cutting/jobs/cut_job_list.h"
#include "document/project/project.h"
#include "foundation/settings/preferences.h"
#include "resources/strings/cutting.h"
#include "ui/cut/cut_context.h"
#include "ui/toolkit/cursors.h"
#include "ui/toolkit/message_box.h"

#include <utility>

CVX_VornCutPrepareOptions GetCutPrepareOptions(const CVX_VornProject& project)
{
    const CVX_VornPreferences& preferences = GetPreferences();
    CVX_VornCutPrepareOptions options = {.area = project.GetDisplayedCutArea(),
                                         .simplify_threshold = preferences.auto_simplify_thresh / 100.0,
                                         .simplify = preferences.auto_simplify,
                                         .each_color = preferences.cutcolor_j,
                                         .by_stroke = preferences.cutcolor_c == CutColor::Stroke,
                                         .each_material = preferences.cutmpreset};
    if (const CVX_VornCutter* cutter = GetCurrentCutter()) {
        options.each_pen = cutter->GetSettings().prompt_pen_color;
        options.holders = cutter->GetSettings().GetToolCount();
    }
    return options;
}

static CVX_VornCutPrepareOptions GetOptions(const CutContext& cut, bool clip_to_mat)
{
    CVX_VornCutPrepareOptions options = GetCutPrepareOptions(cut.project);
    options.clip = clip_to_mat;
    options.selection_only = cut.jobs.cut_selection_only;
    return options;
}

void BuildCutJobs(const CutContext& cut, bool clip_to_mat)
{
    cut.jobs.color_groups.SetUseStrokeColor(GetPreferences().cutcolor_c == CutColor::Stroke);
    cut.jobs.Build(*cut.project.GetCurrentPage(), cut.GetCutter(), GetOptions(cut, clip_to_mat));
}

bool UpdateCutJobs(const CutContext& cut, bool clip_to_mat)
{
    CVX_VornCutJobList& jobs = cut.jobs;
    if (jobs.GetOptions() == GetOptions(cut, clip_to_mat))
        return false;
    const WaitCursor wait;
    const auto objects = jobs.object_set; // the groups point into it
    const CUT_COLOR_GROUPS groups = std::exchange(jobs.color_groups, {});
    BuildCutJobs(cut, clip_to_mat);
    jobs.color_groups.TakeChoices(groups);
    return true;
}

bool FormCutJobs(const CutContext& cut, CVX_Window owner)
{
    UpdateCutJobs(cut, cut.jobs.IsClipped());
    const CVX_VornPreferences& preferences = GetPreferences();
    const auto split = [](bool separate) { return separate ? JobSplit::Separate : JobSplit::Single; };
    cut.project.cut_order.use_material_presets = preferences.cutmpreset;
    const CVX_VornCutJobOptions options = {.color_mode = split(preferences.cutcolor_j),
                                           .material_mode = split(preferences.cutmpreset_j),
                                           .by_material = preferences.cutmpreset};
    if (cut.jobs.BuildJobs(options, cut.GetCutter()) > 0 && cut.jobs.HasCutObjects())
        return true;
    ShowErrorMessageById(owner, text::Error, text::ThereAreNoShapesToCut);
    return false;
}

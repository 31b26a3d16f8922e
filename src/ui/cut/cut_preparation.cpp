#include "ui/cut/cut_preparation.h"

#include "cutting/jobs/cut_job_list.h"
#include "document/project/project.h"
#include "foundation/settings/preferences.h"
#include "resources/strings/cutting.h"
#include "ui/cut/cut_context.h"
#include "ui/toolkit/cursors.h"
#include "ui/toolkit/message_box.h"
#include "ui/workspace/all_commands.h"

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

bool OffersTiles(const CVX_VornPage& page)
{
    return HasAllCommands() || ReachesBeyondMat(page, false);
}

CutChoices GetCutChoices(const CutContext& cut)
{
    using enum Capability;
    CVX_VornCutterSettings& settings = cut.GetSettings();
    const CVX_VornPreferences& preferences = GetPreferences();
    const CVX_VornPage& page = *cut.project.GetCurrentPage();
    const CutTicks& ticks = cut.project.cut_ticks;
    const bool printed = cut.record.mode == JobMode::PrintAndCut;
    const Flags<Capability> can = !printed || cut.print_cut.was_in_cut_window ? settings.capabilities : 0;

    CutChoices choices = {.each_color = preferences.cutcolor_j,
                          .by_material = preferences.cutmpreset,
                          .each_material = preferences.cutmpreset_j};
    choices.selection_only = ticks.selection_only && can.Has(SelectionOnly) && !page.selection.IsEmpty();
    if (can.Has(EndActionList))
        choices.end_action = settings.end_action;
    if (can.Has(BladePresetList))
        choices.each_pen = settings.prompt_pen_color;
    for (const int32_t holder : {0, 1}) {
        if (const CVX_VornCutterSettingsToolData* tool = settings.GetActiveTool(holder)) // every window shows a pen
            choices.all_lines[holder] =
                tool->force_cut_draw && (can.Has(BladePresetList) || tool->GetHolderKind() == HolderKind::Pen);
    }
    if (printed) // it lies on its sheet as it was printed
        return choices;
    choices.mirror_horizontally = ticks.mirror_horizontally && can.Has(Mirror);
    choices.mirror_vertically = ticks.mirror_vertically && can.Has(Mirror);
    choices.tiles = ticks.tiles && !cut.record.laser_preview && OffersTiles(page);
    choices.orbit = settings.orbit_mode;
    if (can.Has(CutModeList))
        choices.place = settings.cut_mode;
    return choices;
}

static CVX_VornCutPrepareOptions GetOptions(const CutContext& cut)
{
    const CutChoices& choices = cut.jobs.choices;
    CVX_VornCutPrepareOptions options = GetCutPrepareOptions(cut.project);
    options.clip = !choices.tiles; // they are cut from the whole design
    options.selection_only = choices.selection_only;
    options.each_color = choices.each_color && cut.record.mode == JobMode::Plain; // a print is one sheet
    options.each_pen = choices.each_pen;
    return options;
}

void BuildCutJobs(const CutContext& cut)
{
    cut.jobs.color_groups.SetUseStrokeColor(GetPreferences().cutcolor_c == CutColor::Stroke);
    cut.jobs.Build(*cut.project.GetCurrentPage(), cut.GetCutter(), GetOptions(cut));
}

bool UpdateCutJobs(const CutContext& cut)
{
    CVX_VornCutJobList& jobs = cut.jobs;
    jobs.choices = GetCutChoices(cut);
    if (jobs.GetOptions() == GetOptions(cut))
        return false;
    const WaitCursor wait;
    const auto objects = jobs.object_set; // the groups point into it
    const CUT_COLOR_GROUPS groups = std::exchange(jobs.color_groups, {});
    BuildCutJobs(cut);
    jobs.color_groups.TakeChoices(groups);
    return true;
}

bool FormCutJobs(const CutContext& cut, CVX_Window owner)
{
    UpdateCutJobs(cut);
    const CutChoices& choices = cut.jobs.choices;
    const auto split = [](bool separate) { return separate ? JobSplit::Separate : JobSplit::Single; };
    cut.project.cut_order.use_material_presets = choices.by_material;
    const CVX_VornCutJobOptions options = {.color_mode = split(choices.each_color),
                                           .material_mode = split(choices.each_material),
                                           .by_material = choices.by_material};
    if (cut.jobs.BuildJobs(options, cut.GetCutter()) > 0 && cut.jobs.HasCutObjects())
        return true;
    ShowErrorMessageById(owner, text::Error, text::ThereAreNoShapesToCut);
    return false;
}

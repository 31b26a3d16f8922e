#include "ui/cut/offered_choices.h"

#include "cutting/catalogue/hidden_choices.h"
#include "cutting/catalogue/model_settings.h"
#include "cutting/jobs/cut_job_list.h"
#include "ui/cut/cut_ui.h"
#include "ui/workspace/all_commands.h"

bool OffersTiles(const CVX_VornCutJobList& jobs)
{
    return HasAllCommands() || jobs.ReachesBeyondMat(false);
}

template<class Value>
static void Offer(Value& choice, bool offered, std::type_identity_t<Value> usual)
{
    if (offered)
        GetHiddenChoices().GiveBack(&choice);
    else
        GetHiddenChoices().Hide(choice, usual);
}

void OfferedChoices::Update(const CutContext& cut, Flags<CutRoad> road)
{
    using enum Capability;
    using Orbit = CVX_VornCutterSettings_KnkOrbit;
    CVX_VornCutJobList& jobs = cut.jobs;
    CVX_VornCutterSettings& settings = cut.GetSettings();
    const bool printed = road.Has(CutRoad::PrintAndCut), traced = road.Has(CutRoad::LaserPreview);
    cut_window_was_shown_ = cut_window_was_shown_ || !printed;
    const Flags<Capability> can = cut_window_was_shown_ ? settings.capabilities : 0;

    Offer(jobs.cut_selection_only, can.Has(SelectionOnly), false);
    Offer(jobs.mirror_horizontally, can.Has(Mirror), false);
    Offer(jobs.mirror_vertically, can.Has(Mirror), false);
    Offer(jobs.tiles, !printed && !traced && OffersTiles(jobs), false);
    Offer(settings.end_action, can.Has(EndActionList), EndAction::Rewind);
    Offer(settings.cut_mode, !printed && can.Has(CutModeList), CutMode::Wysiwyg);
    Offer(settings.prompt_pen_color, can.Has(BladePresetList), true);
    if (auto* orbit = dynamic_cast<Orbit*>(&settings))
        Offer(orbit->orbit_mode, !printed, Orbit::OrbitMode::Normal);
    for (int32_t holder = 0; holder < settings.GetToolCount(); ++holder) {
        for (CVX_VornCutterSettingsToolData* tool : {settings.GetCutTool(holder), settings.GetDrawTool(holder)})
            Offer(tool->force_cut_draw, can.Has(BladePresetList), false);
    }
    if (can.Has(MaterialControls) && !can.Has(SoftwareSpeed))
        settings.software_speed = true;
}

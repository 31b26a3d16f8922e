#include "foundation/settings/preferences.h"
#include "ui/canvas/control_mat.h"
#include "ui/design_dialogs/pages/page_dialogs.h"
#include "ui/main_window/main_window.h"
#include "ui/workspace/unsaved.h"

#include <algorithm>

namespace {

// ---- Zoom ----

void ZoomAboutCenter(MainWindow& window, double zoom)
{
    const Point center = window.GetMatUI().GetViewCentre();
    window.SetZoom(zoom, center.x, center.y);
}

template<bool in>
void OnZoomStep(MainWindow& window)
{
    ZoomAboutCenter(window, window.GetMatUI().GetNextZoom(in));
}

void OnActualSize(MainWindow& window)
{
    ZoomAboutCenter(window, 1);
}

void OnZoomSelection(MainWindow& window)
{
    constexpr double margin = 48;
    const Bounds bounds = window.GetSelection()->GetBounds();
    if (bounds.left == bounds.right || bounds.top == bounds.bottom)
        return window.OnFitToWindow();
    window.GetMatUI().ZoomToRect(
        {bounds.left - margin, bounds.top - margin, bounds.right + margin, bounds.bottom + margin});
    window.Notify(Change::Zoom);
}

// ---- Switches ----

using Switch = bool PreferenceValues::*;

template<Switch value>
bool IsOn(const CommandState&)
{
    return GetPreferences().*value;
}

template<Switch value>
void Toggle(MainWindow& window)
{
    GetPreferences().*value ^= true;
    window.RedrawMat(RedrawFlag::Mat);
    window.Notify(Change::Switches);
}

template<Switch value>
void ToggleSnapping(MainWindow& window)
{
    GetPreferences().*value ^= true;
    window.ApplySnapPreferences();
}

template<Switch value>
void ToggleBar(MainWindow& window)
{
    GetPreferences().*value ^= true;
    window.LayOut();
    window.Notify(Change::Switches);
}

bool SnapsToObjects(const CommandState& state)
{
    return state.page && GetPreferences().snap_obj;
}

template<Switch value>
constexpr Command DisplaySwitch(ItemId id)
{
    return {id, Toggle<value>, when::Page, IsOn<value>};
}

template<Switch value>
constexpr Command SnapSwitch(ItemId id, when::Condition enabled = when::Page)
{
    return {id, ToggleSnapping<value>, enabled, IsOn<value>};
}

// ---- Guidelines and rulers ----

template<bool shown>
void ShowGuidelines(MainWindow& window)
{
    GetPreferences().show_guidelines = DefaultGuidelinesShown = window.GetCurrentPage()->guidelines_shown = shown;
    window.RedrawMat();
    window.Notify(Change::Switches);
}

template<bool locked>
void LockGuidelines(MainWindow& window)
{
    const CVX_VornGuidelineList& guidelines = window.GetCurrentPage()->guidelines;
    for (const auto* list : {&guidelines.Horizontal(), &guidelines.Vertical()}) {
        for (const std::unique_ptr<CVX_VornGuideline>& guideline : *list)
            if (std::exchange(guideline->locked, locked) != locked)
                MarkUnsaved(window);
    }
    window.RedrawMat();
}

void OnClearGuidelines(MainWindow& window)
{
    window.NotifyTools();
    CVX_VornGuidelineList& guidelines = window.GetCurrentPage()->guidelines;
    if (guidelines.Horizontal().empty() && guidelines.Vertical().empty())
        return;
    guidelines.RemoveAllHorizontal();
    guidelines.RemoveAllVertical();
    MarkUnsaved(window);
    window.RedrawMat();
}

template<MatUnits units>
void OnRulerUnitsCommand(MainWindow& window)
{
    window.GetCurrentProject()->mat_units = units;
    window.OnMatChanged();
}

template<MatUnits units>
constexpr Command RulerUnits(ItemId id)
{
    return {id, OnRulerUnitsCommand<units>, when::Page,
            [](const CommandState& state) { return state.project && state.project->mat_units == units; }};
}

using P = PreferenceValues;
constexpr Command commands[] = {
    {command::ZoomIn, OnZoomStep<true>},
    {command::ZoomOut, OnZoomStep<false>},
    {command::ZoomSelection, OnZoomSelection},
    {command::FitToWindow, [](MainWindow& window) { window.OnFitToWindow(); }},
    {command::ActualSize, OnActualSize},
    {command::NextPane, [](MainWindow& window) { window.GoToPane(1); }, when::Always},
    {command::PreviousPane, [](MainWindow& window) { window.GoToPane(-1); }, when::Always},

    DisplaySwitch<&P::outlines_only>(command::ShowOutlinesOnly),
    DisplaySwitch<&P::show_grid>(command::ShowGrid),
    DisplaySwitch<&P::show_mat_cake_circles>(command::ShowMatCakeCircles),
    DisplaySwitch<&P::show_rulers>(command::ShowRulers),
    {command::ToggleToolbar, ToggleBar<&P::show_toolbar>},
    {command::ToggleStatusBar, ToggleBar<&P::show_statusbar>},

    SnapSwitch<&P::snap_grid>(command::SnapToGrid),
    SnapSwitch<&P::snap_guide>(command::SnapToGuidelines),
    SnapSwitch<&P::snap_obj>(command::SnapToObjectBounds),
    SnapSwitch<&P::snap_objc>(command::SnapToObjectCenter, SnapsToObjects),
    SnapSwitch<&P::snap_objl>(command::SnapToSubLayers, SnapsToObjects),

    {command::ShowGuidelines, ShowGuidelines<true>},
    {command::HideGuidelines, ShowGuidelines<false>},
    {command::LockGuidelines, LockGuidelines<true>},
    {command::UnlockGuidelines, LockGuidelines<false>},
    {command::ClearGuidelines, OnClearGuidelines},
    {command::EditGuidelines, Open<OnEditGuidelines>},

    RulerUnits<MatUnits::Inches>(command::RulerInches),
    RulerUnits<MatUnits::Centimeters>(command::RulerCentimeters),
    RulerUnits<MatUnits::Millimeters>(command::RulerMillimeters),
};

} // namespace

CommandTable ViewCommands()
{
    return commands;
}

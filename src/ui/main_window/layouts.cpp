#include "ui/main_window/layouts.h"

#include "foundation/settings/preferences.h"
#include "ui/canvas/control_mat.h"
#include "ui/library/library_window.h"
#include "ui/main_window/main_window.h"
#include "ui/panels/panel.h"

#include <algorithm>

namespace {

constexpr int usual_title = 28, highest_title = 40; // what the desktop adds on top of a window's place

void PlaceWindow(MainWindow& window, const CVX_Rect& place, bool maximized)
{
    const bool is_shown = window.IsVisible();
    if (is_shown)
        window.Restore();
    window.FitRectToMonitor(place, true);
    GetPreferences().main_window_maximized = maximized;
    if (is_shown && maximized)
        window.Maximize();
}

// Inside the work area. Without a place of its own it lies in the canvas' lower left corner: there it covers neither
// the panels nor the middle of the mat; where that takes more room than there is, it stays closed.
void PlaceLibraryWindow(MainWindow& window, CVX_Rect place, bool shown)
{
    constexpr int least_width = 400, least_height = 220, height = 300;
    if (place.IsEmpty()) {
        const CVX_Rect canvas = window.GetMatUI().GetScreenRect();
        shown = shown && canvas.Width() >= 2 * least_width; // else the user opens it
        place = {canvas.left, canvas.bottom - std::clamp(canvas.Height() / 2 - highest_title, least_height, height),
                 canvas.left + std::max(canvas.Width() / 2 - highest_title, least_width), canvas.bottom};
    }
    MONITORINFO monitor;
    if (GetMonitorInfoW(MonitorFromRect(place, MONITOR_DEFAULTTONEAREST), monitor)) {
        const CVX_Rect& work = monitor.rcWork;
        const SIZE size = {std::min(place.Width(), work.Width()), std::min(place.Height(), work.Height())};
        const int left = std::clamp(place.left, work.left, work.right - size.cx);
        const int top = std::clamp(place.top, work.top, work.bottom - size.cy);
        place = {left, top, left + size.cx, top + size.cy};
    }
    CVX_VornMyLibraryDialog& library = window.GetMyLibraryDialog();
    library.FitRectToMonitor(place, false);
    GetPreferences().shapes_window_shown = shown;
    if (window.IsVisible() && shown)
        library.ShowInactive();
    else if (window.IsVisible())
        library.CVX_Window::Show(false);
    window.Notify(Change::Switches);
}

void PlaceDefaultWindows(MainWindow& window)
{
    const CVX_VornPreferences& preferences = GetPreferences();
    if (!preferences.main_window.IsEmpty())
        return PlaceWindow(window, preferences.main_window, preferences.main_window_maximized);
    const CVX_Rect work = window.GetWorkArea();
    const int room = work.Height() - highest_title;
    const int width = std::clamp(work.Width(), 680, 1400), height = std::clamp(room, 400, 1400);
    const int left = work.left + work.Width() / 2 - width / 2;
    const int top = work.top + usual_title + std::max(room - height, 0) / 2;
    const bool fills_screen = width == work.Width() && height == room;
    PlaceWindow(window, {left, top, left + width, top + height}, fills_screen);
}

// Its own places count only once a built-in layout has cleared those of the last run.
void ApplySavedLayout(MainWindow& window, const CVX_VornWorkspaceLayout& layout)
{
    const CVX_Rect& last_place = GetPreferences().main_window;
    if (last_place.Width() > 0) {
        PlaceWindow(window, last_place, false);
        PlaceLibraryWindow(window, GetPreferences().shapes_window, GetPreferences().shapes_window_shown);
    } else {
        PlaceWindow(window, layout.main_window, layout.main_maximized);
        PlaceLibraryWindow(window, layout.library_window, layout.library_shown);
    }
    window.GetPanel().LoadLayout(layout);
}

} // namespace

void ApplyCurrentLayout(MainWindow& window)
{
    CVX_VornPreferences& preferences = GetPreferences();
    const int saved = preferences.current_workspace - first_saved_layout;
    if (saved >= 0 && saved < std::ssize(preferences.workspace_layouts))
        return ApplySavedLayout(window, preferences.workspace_layouts[saved]);
    if (preferences.current_workspace != basic_layout)
        preferences.current_workspace = advanced_layout;
    PlaceDefaultWindows(window);
    PlaceLibraryWindow(window, preferences.shapes_window, preferences.shapes_window_shown);
    if (preferences.current_workspace == basic_layout)
        window.GetPanel().RelayoutGroups();
    else
        window.GetPanel().SplitOffLayers();
}

void ResetToLayout(MainWindow& window, int built_in_layout)
{
    CVX_VornPreferences& preferences = GetPreferences();
    preferences.current_workspace = built_in_layout;
    preferences.main_window = preferences.shapes_window = {};
    preferences.shapes_window_shown = true;
    ApplyCurrentLayout(window);
}

void FillLayoutRecord(const MainWindow& window, CVX_VornWorkspaceLayout& layout)
{
    if (const CVX_VornProject* project = window.GetCurrentProject()) {
        layout.mat_units = project->mat_units;
        layout.mat_orientation = project->mat_orientation;
        layout.mat_width = project->mat_wu / 10;
        layout.mat_height = project->mat_hu / 10;
    }
    layout.library_window = window.GetMyLibraryDialog().GetNormalRect();
    layout.library_shown = window.GetMyLibraryDialog().IsShown();
    layout.main_window = window.GetNormalRect();
    window.GetPanel().SaveLayout(layout);
    layout.main_maximized = window.IsMaximized();
}

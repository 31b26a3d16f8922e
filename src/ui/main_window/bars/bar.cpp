/*
 * Gives the bars a raised edge, canvas focus and access to the zoom of the current project.
 */
#include "ui/main_window/bars/bar.h"

#include "ui/canvas/control_mat.h"

Bar::Bar(CVX_VornWorkspaceUI& workspace, COLORREF ground) : workspace_(workspace)
{
    SetBackgroundColor(ground);
}

void Bar::OnPaint(HDC dc)
{
    constexpr COLORREF light = theme::Gray(0x80), dark = theme::Gray(0x32);
    const auto [width, height] = GetSize();
    theme::FillArea(dc, {0, 0, width, 1}, light);
    theme::FillArea(dc, {0, 0, 1, height}, light);
    // Painted after the light edges, so the top right and bottom left corners are dark.
    theme::FillArea(dc, {0, height - 1, width, height}, dark);
    theme::FillArea(dc, {width - 1, 0, width, height}, dark);
}

void Bar::FocusCanvas() const
{
    workspace_.GetMatUI().Focus();
}

void Bar::ZoomTo(double zoom) const
{
    // Passing the present centre keeps the same spot in the middle while zooming.
    const Point center = workspace_.GetMatUI().GetViewCentre();
    workspace_.SetZoom(zoom, center.x, center.y);
}

int Bar::GetZoomPercent() const
{
    const CVX_VornProject* project = workspace_.GetCurrentProject();
    // Fractions are cut off, and without a project the answer is 100.
    return project ? static_cast<int>(project->mat_zoom * 100 + 1e-6) : 100; // 0.29 * 100 is just below 29
}

// What the strips along the main window's edges have in common.
#pragma once

#include "ui/workspace/workspace.h"

class Bar : public CVX_Dialog {
public:
    Bar(CVX_VornWorkspaceUI& workspace, COLORREF ground);

protected:
    void OnPaint(HDC dc) override; // a light edge at the top and left, a dark one at the bottom and right
    void OnSize(int, int) override { Invalidate(); }
    bool OnClose() override { return true; }

    void FocusCanvas() const; // so that keys go on to reach the tools; a box that is left hands in its value
    void ZoomTo(double zoom) const;
    int GetZoomPercent() const;

    CVX_VornWorkspaceUI& workspace_;
};

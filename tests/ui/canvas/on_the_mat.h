// A user's hands on the canvas of the real main window. Places are in inches on the mat, which is shown at 100 %.
#pragma once

#include "testing/main_window.h"

using Tool = CVX_VornToolType;

struct OnTheMat : MainWindowTest {
    OnTheMat()
    {
        MoveWindow(window.GetWindow(), 0, 0, 1400, 900);
        RunMessages();
        Zoom(1);
        canvas.Focus();
    }

    void Zoom(double zoom)
    {
        window.SetZoom(zoom, 0, 0);
        RunMessages();
    }
    void Use(Tool tool)
    {
        window.SetTool(tool);
        RunMessages();
    }

    HWND Mat() const { return canvas.GetWindow(); }
    POINT At(Point at, POINT offset = {}) const
    {
        const POINT pixel = PixelOf(at.x, at.y);
        return {pixel.x + offset.x, pixel.y + offset.y};
    }

    // These aim with the tip of the cursor, wherever that lies from the pointer.
    POINT Aim(Point at) const
    {
        const POINT offset = GetHotOffset(canvas.GetCursorKind());
        return At(at, {-offset.x, -offset.y});
    }
    POINT Hover(Point at, UINT modifiers = 0)
    {
        MoveMouse(Mat(), Aim(at).x, Aim(at).y, modifiers);
        MoveMouse(Mat(), Aim(at).x, Aim(at).y, modifiers); // the cursor may have changed
        return Aim(at);
    }
    void ClickAt(Point at, UINT modifiers = 0)
    {
        const POINT pixel = Hover(at, modifiers);
        Click(Mat(), pixel.x, pixel.y, MK_LBUTTON, modifiers);
    }
    void DragPixels(POINT from, POINT to, UINT modifiers = 0)
    {
        Advance(1000); // no double click
        Drag(Mat(), from, to, modifiers);
    }
    void DragAlong(Point from, Point to, UINT modifiers = 0)
    {
        const POINT start = Hover(from, modifiers);
        DragPixels(start, Aim(to), modifiers);
    }
    void HoldAlong(const std::vector<Point>& way) // the button stays down
    {
        const POINT start = Hover(way.front());
        Advance(1000);
        PressMouse(Mat(), start.x, start.y);
        for (const Point at : way)
            Hover(at);
    }
    void LetGo(UINT modifiers = 0)
    {
        const POINT at = canvas.GetCursorPos();
        ReleaseMouse(Mat(), at.x, at.y, MK_LBUTTON, modifiers);
    }

    COLORREF ColorAt(POINT pixel) const { return PixelAt(Mat(), pixel.x, pixel.y); }
    size_t Steps() const { return History().GetIndex(); }
};

inline std::vector<Point> NodesOf(const CVX_VornObject& object, size_t contour = 0) // in inches
{
    std::vector<Point> nodes;
    for (const CVX_VornPathPoint* point : object.Path().Subpaths().at(contour)->Points()) {
        if (!point->IsControl())
            nodes.push_back({std::round(point->x / K * 1000) / 1000, std::round(point->y / K * 1000) / 1000});
    }
    return nodes;
}

inline void PrintTo(Point point, std::ostream* out)
{
    *out << "(" << point.x << ", " << point.y << ")";
}

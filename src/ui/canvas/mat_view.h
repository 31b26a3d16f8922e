// Where the mat lies in the canvas, and the ways between the document and the window.
#pragma once

#include "geometry/point.h"
#include "geometry/units.h"
#include "platform/system/rect.h"

// Points of the document are in user units, those of the window in pixels of its client area. Around the cutting area
// lie a band with ticks, a plain border, and a margin that holds the rulers.
struct MatView {
    static constexpr int RulerSize = 20;
    static constexpr int Margin = 52;
    static constexpr int FitMargin = Margin + RulerSize; // what a fitted mat leaves free, on both sides together

    int Border() const { return static_cast<int>(8 * zoom); }
    int Band() const { return static_cast<int>(12 * zoom); }
    POINT Origin() const; // of the cutting area, before scrolling: a mat that fits stands in the middle
    bool Fits(double length, int size) const; // one way; then there is nothing to scroll
    double PixelsPerUnit() const { return InternalUnitsFactor * zoom; }
    int WholeWidth() const { return static_cast<int>(width + 0.95); }
    int WholeHeight() const { return static_cast<int>(height + 0.95); }
    SIZE GetLayoutSize() const; // the board, in whole units
    CVX_Rect GetClientRect() const { return {0, 0, client.cx, client.cy}; }

    Point DocumentToScreen(Point point) const;
    Point ScreenToDocument(Point pixel) const;
    Bounds MatRectToScreen(const Bounds& internal) const;              // from internal units
    CVX_Rect GetPixelsOf(const Bounds& internal, double margin) const; // that it touches in the window
    Bounds GetInternalAreaOf(const CVX_Rect& pixels) const;
    bool IsAsLargeAs(const MatView& other) const; // they differ in nothing but the scroll position

    double width = 12, height = 6; // of the mat as it is shown
    double zoom = 1;
    POINT scroll;
    SIZE client;
};

inline Point ToPoint(POINT pixel)
{
    return {static_cast<double>(pixel.x), static_cast<double>(pixel.y)};
}

// Where contours go when they are cut or drawn.
#pragma once

#include "geometry/point.h"

// Gets a contour as commands for a machine, in the machine's own coordinates.
class ContourCommandBuilder {
public:
    virtual ~ContourCommandBuilder() = default;

    // Around a contour that lies inside another one, and around a perforated one
    virtual void BeginBlackout() = 0;
    virtual void EndBlackout() = 0;
    virtual void BeginPierce() = 0;
    virtual void EndPierce() = 0;

    // How often the tool in use goes over a contour
    virtual int GetPassCount() const = 0;
    virtual void SetMultiCutPass(int passes) = 0;
    // Marks the latest line or curve with the pass; false when there is none since the last move.
    virtual bool MarkPassStart(int pass) = 0;

    virtual void MoveTo(Point point) = 0;
    virtual void LineTo(Point from, Point to) = 0;
    virtual void CurveTo(Point from, Point control1, Point control2, Point to) = 0;
    virtual void EndPath(bool closed) = 0;
};

// Gets a contour as the current path of a drawing.
class ContourDrawing {
public:
    virtual ~ContourDrawing() = default;

    virtual void MoveTo(Point point) = 0;
    virtual void LineTo(Point point) = 0;
    virtual void CurveTo(Point control1, Point control2, Point to) = 0;
    virtual void AddRectangle(Point corner, double width, double height) = 0;

    // Both use the path up.
    virtual void Stroke() = 0;
    virtual void Fill() = 0;

    virtual double GetScale() const = 0; // pixels in a unit
};

// What objects generate their effects from. Each object keeps a copy.
#pragma once

#include "foundation/flags.h"

#include <cstdint>
#include <memory>

class CVX_VornObject;
class CVX_VornObjectShape;

// How the distance of the stones may change so that they fit the outline
enum class SpacingAdjustment : int32_t { Both = 0, Decrease = 1, Increase = 2 };

struct CVX_RhinestoneSettings {
    double sizemm = 1.5;
    double spacingmm = 2;
    int32_t threshold = 30; // percent by which the distance may change
    SpacingAdjustment adjustment = SpacingAdjustment::Both;
    bool fill = false;                     // stones cover the area too
    bool aa = false;                       // the distance is adjusted
    const CVX_VornObject* stone = nullptr; // a stone shape; without one the first of the program's set

    friend bool operator==(const CVX_RhinestoneSettings&, const CVX_RhinestoneSettings&) = default;
};

// In which directions the bars of a lattice run
enum class LatticeBar { HorizontalBars = 1, VerticalBars = 2 };
using enum LatticeBar;

// Lengths are in user units, angles in degrees.
struct CVX_LatticeSettings {
    double bar_width = 0.1;
    double gap = 0.3;
    double angle = 30;    // of the vertical bars
    double rotate = 0;    // of the whole grid
    bool inverse = false; // the bars are cut out of the object
    Flags<LatticeBar> lines = HorizontalBars | VerticalBars;

    // The grid clipped to the object; none when nothing is left.
    std::unique_ptr<CVX_VornObjectShape> MakeLattice(CVX_VornObject& object) const;
    // The bars of one direction over an area in user units.
    std::unique_ptr<CVX_VornObjectShape> MakeGrid(double left, double top, double width, double height,
                                                  bool vertical) const;

    friend bool operator==(const CVX_LatticeSettings&, const CVX_LatticeSettings&) = default;
};

struct CVX_LineFillSettings {
    double Angle = 0;            // of the first lines, in degrees
    double Spacing = 0.05;       // in user units
    int32_t CrosshatchCount = 0; // further directions
    bool Alternate = false;      // every other line runs the opposite way
    bool KeepOriginal = false;   // the outline is cut too

    // The lines of all directions, clipped to the object, which loses its fill: the lines stand for it.
    std::unique_ptr<CVX_VornObjectShape> MakeLineFill(CVX_VornObject& object) const;

    friend bool operator==(const CVX_LineFillSettings&, const CVX_LineFillSettings&) = default;
};

inline CVX_LineFillSettings CurrentLineFillSettings = {.Alternate = true}; // what new line fills start with

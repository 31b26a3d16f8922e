// How the sheet of a cut lies in the machine: as the user turned it, and as its registration marks were found.
#pragma once

#include "geometry/point.h"

#include <array>

// What the reading of the marks says: scaled and turned around a center, then moved.
struct RegistrationCorrection {
    double scale_x = 1, scale_y = 1;
    double rotation = 0;  // degrees
    Point center, offset; // inches
};

// Four marks where they were printed and where they were found: top left, top right, bottom left, bottom right, in
// inches. All zero: no four marks were read.
struct RegistrationQuad {
    static constexpr double steps_per_inch = 1016; // whatever the machine's are

    std::array<Point, 4> source, target;
};

struct SheetPlacement {
    bool turned = false;                  // the page lies at a right angle to the machine's usual one
    double mat_width = 6, mat_height = 6; // inches
    RegistrationCorrection correction = {};
    RegistrationQuad quad = {};

    void ForgetMarks() // before they are read, and before a cut without any
    {
        correction = {};
        quad = {};
    }
};

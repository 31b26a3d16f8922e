// How the sheet lies in the machine: as the user turned it, and as its registration marks were found. One job runs at a
// time, so there is one of each in the program.
#pragma once

#include "geometry/point.h"

#include <array>

// The page as it lies on the mat. The cut controller sets it before each job.
struct CutRotation {
    double angle = 0;                     // 0, or a page that is turned by 90 degrees
    double mat_width = 6, mat_height = 6; // inches
};
inline CutRotation cut_rotation;

inline void SetCutRotation(double angle, double mat_width, double mat_height)
{
    cut_rotation = {angle, mat_width, mat_height};
}

// What the reading of the marks says: scaled and turned around a centre, then moved. Drivers reset it before they read
// marks.
struct RegistrationCorrection {
    double scale_x = 1, scale_y = 1;
    double rotation = 0;  // degrees
    Point center, offset; // inches
};
inline RegistrationCorrection registration_correction;

// Four marks where they were printed and where they were found: top left, top right, bottom left, bottom right, in
// inches. All zero: no four marks were read.
struct RegistrationQuad {
    static constexpr double steps_per_inch = 1016; // whatever the machine's are

    std::array<Point, 4> source, target;
};
inline RegistrationQuad registration_quad;

// What a cut was asked for: what its windows offer for this machine and design as the user has chosen it, all else as
// usual. The cut controller makes it (ui/cut/cut_preparation.h); whoever cuts or shows the cut reads it.
#pragma once

#include "cutting/catalogue/cutter_settings.h"

struct CutChoices {
    bool selection_only = false;
    bool mirror_horizontally = false, mirror_vertically = false; // as the user sees the mat
    bool tiles = false;
    CutMode place = CutMode::Wysiwyg;
    EndAction end_action = EndAction::Rewind;
    CutterValues::OrbitMode orbit = CutterValues::OrbitMode::Normal;

    bool each_color = false;    // has a job of its own
    bool by_material = false;   // each object is cut with its own preset
    bool each_material = false; // has a job of its own, also on machines that can join them
    bool each_pen = true;       // is asked for
    bool all_lines[2] = {};     // by holder: its tool cuts what is to be drawn, or draws what is to be cut
};

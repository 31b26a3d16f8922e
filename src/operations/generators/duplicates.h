// Copies of objects in a grid, or turned about a point. The first ones lie where their sources do, so the copies take
// the sources' place. They lie nowhere yet. Lengths are in user units.
#pragma once

#include "document/objects/object.h"

struct CVX_GridDuplicateSettings {
    int32_t rows = 1, columns = 1;
    double horizontal_gap = 0, vertical_gap = 0;
    bool make_group = false;
};

struct CVX_RotatedDuplicateSettings {
    enum class Anchor : int32_t { Start = 0, Middle = 1, End = 2 }; // of all objects, from the left or from the top

    int32_t copies = 1;
    double angle_step = 0;
    bool step_given = false; // else the copies share a whole turn
    bool counterclockwise = false;
    Anchor horizontal_anchor = Anchor::Middle, vertical_anchor = Anchor::Middle;
    Point pivot_offset;
    bool make_group = false;
};

// False, and nothing is added, without objects, and for more copies than anybody can use.
bool DuplicateObjects(const ObjectLinks& objects, std::vector<ObjectPtr>& out,
                      const CVX_GridDuplicateSettings& settings);
bool DuplicateObjectsRotated(const ObjectLinks& objects, std::vector<ObjectPtr>& out,
                             const CVX_RotatedDuplicateSettings& settings);

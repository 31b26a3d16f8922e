// Copies of objects along a path: turned with it, or bent by it.
#pragma once

#include "document/effects/object_utils.h"

// Lengths are in user units.
struct CVX_ObjectOnPathSettings {
    enum class Repeat : int32_t { Count = 0, FillLength = 1 };
    enum class Edge : int32_t { Top = 0, Middle = 1, Bottom = 2 };
    enum class CutAway : int32_t { Nothing = 0, Outside = 1, Inside = 2 };

    Repeat RepeatMode = Repeat::Count;
    int32_t Count = 0;               // of repeats after the first copy
    Edge Alignment = Edge::Middle;   // that lies on the path
    CutAway Crop = CutAway::Nothing; // of the path's own area
    double StartOffset = 0;
    double Spacing = 0;
    double Offset = 0; // to the left of the path
    bool FollowOrientation = true;
    bool StretchToLength = false; // with a count
    bool WarpToPath = false;
    bool Weld = false;
    bool ReversePath = false;
};

// The first source is the path, of one contour; the others are what is placed.
class CVX_VornObjectUtilsObjectOnPath : public CVX_VornObjectUtilsBase {
public:
    // Lies nowhere. None when there is nothing to place, no room for a copy, or more copies than anybody can use.
    ObjectPtr PlaceOnPath(const CVX_ObjectOnPathSettings& settings) const;
};

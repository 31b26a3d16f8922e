// The builders of what objects generate from themselves. See also the settings in effect_settings.h.
#pragma once

#include "document/group.h"
#include "document/pierce.h"

std::unique_ptr<CVX_VornObjectPierce> MakePierceObject(double spacing, CVX_VornObject& object); // none when it fails

struct CVX_OffsetRequest {
    int32_t JoinKind = 2;   // 0 square, 1 rounded, else mitred
    double Distance = 1;    // in internal units; negative ones lead inwards
    double MiterLimit = 10; // as a multiple of the distance
    double Tolerance = 0.1;
    bool FitCurves = true;
    bool SkipInnerSubpaths = false;
    bool SkipLocked = false, SkipHidden = false;
};

class CVX_VornObjectUtilsOffset {
public:
    // The outline of one object, from its untransformed points.
    std::unique_ptr<CVX_VornObjectShape> OffsetObject(CVX_VornObject& object, const CVX_OffsetRequest& request);
};

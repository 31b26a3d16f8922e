// Objects cut along a straight line: by the knife, and by the axis of the symmetrical mirror. Both change the document,
// and leave hidden and locked objects alone. Texts that are cut become shapes, groups in which something is cut become
// folders. Points are in user units.
#pragma once

#include "document/effects/object_utils.h"

// An object that is cut becomes a folder with a shape for each side, which hold its contours as open pieces. Pictures
// stay whole, clipped ones too.
class CVX_VornObjectUtilsKnife : public CVX_VornObjectUtilsBase {
public:
    int CutAlongLine(Point from, Point to); // how many contours were cut
};

enum class MirrorMode : int32_t { LeftToRight = 0, RightToLeft = 1, TopToBottom = 2, BottomToTop = 3 };

struct CVX_MirrorSettings {
    MirrorMode mode = MirrorMode::LeftToRight;
    bool add_center_line = false;
};

// One half stays, and its mirror image takes the place of the other, joined to it. Objects of which nothing is left are
// deleted. Copies for a preview need a container to lie in.
class CVX_VornObjectUtilsSymmetricalMirror : public CVX_VornObjectUtilsBase {
public:
    // The axis runs upright or level through the center. Says how many contours it cut. The sources are what stands for
    // the old ones afterwards.
    int Apply(Point center, const CVX_MirrorSettings& settings);
};

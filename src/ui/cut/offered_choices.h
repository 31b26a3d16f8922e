// The one rule for the choices of a cut: whatever its window doesn't offer for this machine and design has its default.
// What the user had chosen comes back when a window offers it again, and when the cut ends.
#pragma once

#include "foundation/flags.h"

class CVX_VornCutJobList;
struct CutContext;
enum class CutRoad : uint32_t;

bool OffersTiles(const CVX_VornCutJobList& jobs); // the cut window, for this design

class OfferedChoices {
public:
    void Update(const CutContext& cut, Flags<CutRoad> road = 0); // when a window opens, or its machine has changed

private:
    bool cut_window_was_shown_ = false; // what was chosen there holds for print and cut, too
};

// A scroll bar that stands by itself and moves by itself.
#pragma once

#include "foundation/event.h"
#include "ui/toolkit/control.h"

class CVX_ControlScrollBar : public CVX_Control {
public:
    // Upright, or lying.
    bool CreateInWindow(CVX_Window parent, ItemId id, const CVX_Rect& area, bool vertical = true);

    // From 0 to the maximum. With a page, how much is seen at once, the thumb is as long as that.
    void SetRange(int maximum, int page = 0);
    int GetMaximum() const;
    bool SetPos(int position); // false outside the range
    int GetPos() const;
    int ScrollBy(int delta); // how far it went

    void SetLineStep(int step) { line_step_ = step; }
    void SetPageStep(int step) { page_step_ = step; }

    // A request of the user's (SB_ values). False when it is none for this bar.
    bool OnScrollRequest(UINT request);

    TVX_Event<long> position_event; // the user has moved it

private:
    int line_step_ = 1;
    int page_step_ = 0; // 0: as far as the bar is high
};

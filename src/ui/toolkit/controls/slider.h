// A value that is dragged, and one that goes up and down by steps.
#pragma once

#include "foundation/event.h"
#include "ui/toolkit/control.h"

// Moves reach the dialog's OnSlide, also while the thumb is dragged.
class CVX_ControlSlider : public CVX_Control {
public:
    void SetRange(int minimum, int maximum);
    void SetPos(int position);
    int GetPos() const;
    void MoveBy(int delta) { SetPos(GetPos() + delta); }

protected:
    Kind GetKind() const override { return {TRACKBAR_CLASS, WS_TABSTOP}; }
};

// Two arrows. Each press reaches the dialog's OnStep, or the event when the arrows stand in no dialog.
class CVX_ControlStepper : public CVX_Control {
public:
    int GetDirection() const { return direction_; } // of the last step: +1 up, -1 down

    TVX_Event<CVX_ControlStepper*> step_event;

protected:
    bool OnAttach() override;
    void OnNotify(NMHDR& notice) override;

private:
    int direction_ = 0;
};

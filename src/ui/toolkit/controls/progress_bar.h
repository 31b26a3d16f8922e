// How far a piece of work is.
#pragma once

#include "ui/toolkit/control.h"

class CVX_ControlProgressBar : public CVX_Control {
public:
    void SetMarquee(bool on); // runs without positions
    void SetRange(int minimum, int maximum);
    void SetPos(int position);

protected:
    Kind GetKind() const override { return {PROGRESS_CLASS}; }
};

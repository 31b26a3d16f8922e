// A touchpad sends many small turns where a wheel sends one notch.
#pragma once

#include "platform/windows/window.h"

class WheelNotches {
public:
    // The whole notches that this turn completes; above 0: away from the user.
    int Add(int turn)
    {
        rest_ = (turn > 0) == (rest_ > 0) ? rest_ + turn : turn;
        const int notches = rest_ / WHEEL_DELTA;
        rest_ -= notches * WHEEL_DELTA;
        return notches;
    }

private:
    int rest_ = 0;
};

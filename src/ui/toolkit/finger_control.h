// The base of controls for fingers too.
#pragma once

#include "platform/windows/touch.h"
#include "ui/toolkit/drawn_control.h"
#include "ui/toolkit/timer.h"

// One finger taps or drags, and opens the context menu when it stays where it is; a double tap is a double click. Two
// fingers, on the screen or a touchpad, are a pinch: they scale, turn and move at once.
class FingerControl : public DrawnControl {
public:
    using DrawnControl::DrawnControl;

    // In client pixels, with the MK_ bits of the keys that are held
    virtual void OnTap(POINT pixel, UINT keys) = 0;
    virtual void OnTouchDown(POINT pixel, UINT keys) = 0;
    virtual void OnTouchMove(POINT pixel, UINT keys) = 0;
    virtual void OnTouchUp(POINT pixel, UINT keys) = 0;
    virtual void OnTouchDropped(POINT pixel, UINT keys) = 0; // instead, when it was to be a pinch
    virtual void OnPinchBegin(POINT center) = 0;
    virtual void OnPinch(const Pinch& pinch) = 0;
    virtual void OnPinchEnd(POINT center) = 0;

    std::vector<POINT> GetPassedPixels() const; // since the last move of the mouse or finger, before the one now
    bool IsTouched() const { return !fingers_.empty(); }

protected:
    std::optional<LRESULT> OnMessage(UINT message, WPARAM first, LPARAM second) override;

private:
    struct Finger {
        uintptr_t id;
        POINT start, now;
    };
    enum class Course { Waiting, Dragging, Pinching, Over }; // Over: until all fingers are gone

    void OnFinger(TouchPhase phase, const Touch& touch);
    void OnFingerDown(const Touch& touch);
    void OnFingerMoved(const Finger& finger);
    void OnFingerGone(const Finger& finger, bool cancelled);
    void OnHeld();
    void PassOnPinch(TouchPhase phase, const Pinch& pinch);
    Pinch MeasurePinch() const;

    std::vector<Finger> fingers_;
    Course course_ = Course::Over;
    Timer hold_timer_{*this, [this] { OnHeld(); }};
    uint64_t down_time_ = 0; // of the first finger
    uint64_t tap_time_ = 0;  // of the tap that may become a double one
    POINT tap_point_;
};

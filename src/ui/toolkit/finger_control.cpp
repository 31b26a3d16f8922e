#include "ui/toolkit/finger_control.h"

#include "platform/system/clock.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

namespace {

constexpr int LongestTap = 8; // pixels that a finger may slip
constexpr int HoldTime = 600, DoubleTapTime = 400;
constexpr int PinchTime = 300; // in which the second finger follows the first one
constexpr int DoubleTapDistance = 24;

bool IsNear(POINT a, POINT b, int distance)
{
    return std::abs(a.x - b.x) <= distance && std::abs(a.y - b.y) <= distance;
}

UINT GetHeldKeys()
{
    return (GetKeyState(VK_SHIFT) < 0 ? UINT{MK_SHIFT} : 0) | (GetKeyState(VK_CONTROL) < 0 ? UINT{MK_CONTROL} : 0);
}

// A hand that only moves also turns and scales a little.
double BeyondSlip(double value, double slip)
{
    return std::abs(value) <= slip ? 0 : value - std::copysign(slip, value);
}

} // namespace

std::vector<POINT> FingerControl::GetPassedPixels() const
{
    std::vector<POINT> pixels = GetPassedPoints();
    for (POINT& pixel : pixels)
        pixel = ScreenToClient(GetWindow(), pixel);
    return pixels;
}

std::optional<LRESULT> FingerControl::OnMessage(UINT message, WPARAM first, LPARAM second)
{
    if (message == WM_TOUCH)
        OnFinger(static_cast<TouchPhase>(first), *reinterpret_cast<const Touch*>(second));
    else if (message == WM_PINCH)
        PassOnPinch(static_cast<TouchPhase>(first), *reinterpret_cast<const Pinch*>(second));
    else
        return DrawnControl::OnMessage(message, first, second);
    return 1;
}

void FingerControl::OnFinger(TouchPhase phase, const Touch& touch)
{
    if (phase == TouchPhase::Begin)
        return OnFingerDown(touch);
    const auto found = std::ranges::find(fingers_, touch.finger, &Finger::id);
    if (found == fingers_.end())
        return;
    found->now = touch.point;
    if (phase == TouchPhase::Move)
        return OnFingerMoved(*found);
    const Finger gone = *found;
    OnFingerGone(gone, phase == TouchPhase::Cancel);
    std::erase_if(fingers_, [&](const Finger& finger) { return finger.id == gone.id; });
}

void FingerControl::OnFingerDown(const Touch& touch)
{
    fingers_.push_back({touch.finger, touch.point, touch.point});
    if (fingers_.size() == 1) {
        Focus();
        course_ = Course::Waiting;
        down_time_ = GetTickCount64();
        hold_timer_.Once(HoldTime);
    } else if (fingers_.size() == 2 && course_ != Course::Over) {
        hold_timer_.Stop();
        if (course_ == Course::Dragging && GetTickCount64() - down_time_ <= PinchTime)
            OnTouchDropped(fingers_.front().now, GetHeldKeys());
        else if (course_ == Course::Dragging)
            OnTouchUp(fingers_.front().now, GetHeldKeys());
        for (Finger& finger : fingers_)
            finger.start = finger.now;
        course_ = Course::Pinching;
        PassOnPinch(TouchPhase::Begin, MeasurePinch());
    }
}

void FingerControl::OnFingerMoved(const Finger& finger)
{
    if (course_ == Course::Waiting && !IsNear(finger.now, finger.start, LongestTap)) {
        hold_timer_.Stop();
        course_ = Course::Dragging;
        OnTouchDown(finger.start, GetHeldKeys() | MK_LBUTTON);
    }
    if (course_ == Course::Dragging)
        OnTouchMove(finger.now, GetHeldKeys() | MK_LBUTTON);
    else if (course_ == Course::Pinching)
        PassOnPinch(TouchPhase::Move, MeasurePinch());
}

void FingerControl::OnFingerGone(const Finger& finger, bool cancelled)
{
    hold_timer_.Stop();
    const Course course = std::exchange(course_, Course::Over);
    if (course == Course::Dragging)
        return OnTouchUp(finger.now, GetHeldKeys());
    if (course == Course::Pinching)
        return PassOnPinch(TouchPhase::End, MeasurePinch());
    if (course != Course::Waiting || cancelled)
        return;
    const uint64_t now = GetTickCount64();
    if (now - tap_time_ > DoubleTapTime || !IsNear(finger.start, tap_point_, DoubleTapDistance)) {
        tap_time_ = now;
        tap_point_ = finger.start;
        return OnTap(finger.start, GetHeldKeys());
    }
    tap_time_ = 0;
    OnLButtonDblClk(finger.start.x, finger.start.y, GetHeldKeys() | MK_LBUTTON);
    OnLButtonUp(finger.start.x, finger.start.y, GetHeldKeys());
}

void FingerControl::OnHeld()
{
    const POINT at = fingers_.front().now;
    course_ = Course::Over;
    OnRButtonDown(at.x, at.y, GetHeldKeys());
    OnRButtonUp(at.x, at.y, GetHeldKeys());
}

Pinch FingerControl::MeasurePinch() const
{
    const Finger &a = fingers_[0], &b = fingers_[1];
    const auto length = [](POINT from, POINT to) { return std::max(std::hypot(to.x - from.x, to.y - from.y), 1.0); };
    const auto angle = [](POINT from, POINT to) { return std::atan2(to.y - from.y, to.x - from.x); };
    return {{(a.now.x + b.now.x) / 2, (a.now.y + b.now.y) / 2},
            length(a.now, b.now) / length(a.start, b.start),
            std::remainder(angle(a.now, b.now) - angle(a.start, b.start), 2 * std::numbers::pi)};
}

void FingerControl::PassOnPinch(TouchPhase phase, const Pinch& pinch)
{
    constexpr double SlipOfScale = 0.07, SlipOfTurn = 0.08;
    if (phase == TouchPhase::Begin)
        return OnPinchBegin(pinch.center);
    if (phase != TouchPhase::Move)
        return OnPinchEnd(pinch.center);
    OnPinch({pinch.center, std::exp(BeyondSlip(std::log(std::max(pinch.scale, 0.01)), SlipOfScale)),
             BeyondSlip(pinch.turn, SlipOfTurn)});
}

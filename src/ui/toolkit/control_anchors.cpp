#include "ui/toolkit/control_anchors.h"

#include <utility>

namespace {

CVX_Rect GetPlace(HWND window)
{
    return ScreenToClient(GetParent(window), GetWindowRect(window));
}

CVX_Rect Follow(const CONTROL_ANCHOR& entry, CVX_Rect place, double dx, double dy)
{
    const auto follow = [](int& from, int& to, double growth, bool moves, bool grows) {
        const int length = to - from;
        if (moves) {
            from = static_cast<int>(from + growth);
            to = from + length;
        }
        if (grows)
            to = static_cast<int>(to + growth);
    };
    follow(place.left, place.right, dx * entry.factor_x, entry.kind & anchor::MoveX, entry.kind & anchor::GrowWidth);
    follow(place.top, place.bottom, dy * entry.factor_y, entry.kind & anchor::MoveY, entry.kind & anchor::GrowHeight);
    return place;
}

void Place(HWND window, const CVX_Rect& place)
{
    MoveWindow(window, place.left, place.top, place.Width(), place.Height());
}

} // namespace

void ControlAnchors::AddWindowAnchor(HWND window, unsigned kind, double factor_x, double factor_y)
{
    anchors_.push_back({window, GetPlace(window), kind, factor_x, factor_y});
}

void ControlAnchors::ApplyControlAnchors(int dx, int dy)
{
    for (const CONTROL_ANCHOR& entry : anchors_)
        Place(entry.window, Follow(entry, entry.place, dx, dy));
}

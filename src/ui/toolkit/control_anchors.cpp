#include "ui/toolkit/control_anchors.h"

namespace {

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
    follow(place.left, place.right, dx * entry.factor_x, entry.kind.Has(anchor::MoveX),
           entry.kind.Has(anchor::GrowWidth));
    follow(place.top, place.bottom, dy * entry.factor_y, entry.kind.Has(anchor::MoveY),
           entry.kind.Has(anchor::GrowHeight));
    return place;
}

} // namespace

void ControlAnchors::Add(CVX_Window window, Flags<anchor::Kind> kind, double factor_x, double factor_y)
{
    anchors_.push_back({window, window.GetRectInParent(), kind, factor_x, factor_y});
}

void ControlAnchors::ApplyControlAnchors(int dx, int dy)
{
    for (CONTROL_ANCHOR& entry : anchors_)
        entry.window.SetRect(Follow(entry, entry.place, dx, dy));
}

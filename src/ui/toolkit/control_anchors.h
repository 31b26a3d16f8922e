// What happens to a dialog's controls when the dialog changes its size.
#pragma once

#include "foundation/flags.h"
#include "ui/toolkit/window.h"

#include <vector>

namespace anchor {

// May be combined. A control that both moves and grows moves its far edge twice as far.
enum class Kind : uint32_t {
    MoveX = 1, // follows the right edge
    MoveY = 2, // follows the bottom edge
    GrowWidth = 4,
    GrowHeight = 8,
};
using enum Kind;

} // namespace anchor

struct CONTROL_ANCHOR {
    CVX_Window window{};
    CVX_Rect place; // when the entry was made
    Flags<anchor::Kind> kind;
    double factor_x = 1, factor_y = 1; // how much of the dialog's growth counts
};

class ControlAnchors {
public:
    void Add(CVX_Window window, Flags<anchor::Kind> kind, double factor_x = 1, double factor_y = 1);
    void Clear() { anchors_.clear(); }

    // For dialogs: how much larger the client area is than when the entries were made, at least 0.
    void ApplyControlAnchors(int dx, int dy);

private:
    std::vector<CONTROL_ANCHOR> anchors_;
};
